#include "rf/output/import/named/documents/row_finder.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/documents/offers.h"
#include "rf/output/import/named/name_mapping.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

// The elements that fill most columns are the rows. Where two fit alike, what is called like the table is, and else the
// file is refused.
class RowFinder {
public:
    RowFinder(const RFFilePaths& paths, const RFNamedRows::Columns& columns)
        : m_document(paths), m_paths(paths.all), m_columns(columns), m_offers(paths, columns) {}

    RFRowPaths find() {
        m_found.row = findRow();
        if (m_found.row == kNone) { // a table may have nothing but its key
            m_countsIds = true;
            m_found.row = findRow();
            if (m_found.row != kNone && !m_offers.isOfList(m_found.row))
                m_found.row = kNone;
        }
        if (m_found.row != kNone) {
            RFOffers::ByColumn offers = m_offers.to(m_found.row);
            std::erase_if(offers, [](const auto& offer) { return offer.second.isOpen; });
            addNamed(offers);
            for (const auto& [column, offer] : offers)
                if (offer.fields.size() > 1)
                    m_found.inTurn[column] = namesOf(offer.fields);
            readOffers(offers);
            readSides(offers);
            readEntry(offers);
            listForeign(offers);
        } else if (!isPlaceOfRowsEmpty(0)) { // all fields are listed, so that the import can say that no name fits
            for (uint32_t path = 1; path < m_paths.size(); ++path)
                if (m_offers.isField(path))
                    numberOf(m_paths[path].name);
        }
        if (m_found.row != kNone || m_found.names.empty())
            listOthers(0);
        return std::move(m_found);
    }

private:
    // ---- Which elements are the rows ----

    struct Fit {
        size_t alone = 0; // columns that are filled for no other row; an id says nothing of what the row is
        bool isNamed = false;
        size_t all = 0;
        auto operator<=>(const Fit&) const = default;
    };

    Fit fitOf(uint32_t path) const {
        const auto count = [this](const RFOffers::ByColumn& offers) {
            return size_t(std::ranges::count_if(offers, [this](const auto& known) {
                const RFOffer& offer = known.second;
                return m_countsIds || offer.isCalled || rfPlainName(m_paths[offer.fields[0]].name) != u"id";
            }));
        };
        if (m_offers.of(path).empty())
            return {};
        return {count(m_offers.to(path, RFOffers::Around::ofItAlone)), m_offers.names.isLikeTable(path),
                count(m_offers.to(path))};
    }

    bool mayBeRow(uint32_t path) const {
        if (m_offers.hasTables)
            return m_paths[path].isTable;
        return m_offers.isField(path) ? m_paths[path].repeats && m_paths[path].above == 0
                                      : !m_offers.holdsOwnGroups(path);
    }

    // Of elements that fit alike, the outermost is the row: an order is one row, however many parts it has.
    uint32_t findRow() const {
        uint32_t best = kNone, rival = kNone, named = kNone;
        Fit most, mostNamed;
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            const Fit fit = mayBeRow(path) ? fitOf(path) : Fit();
            if (fit > most) {
                most = fit;
                best = path;
                rival = kNone;
            } else if (fit == most && !m_offers.isInside(path, best)) {
                rival = path;
            }
            if (fit.isNamed && fit > mostNamed && (m_offers.isOfList(path) || m_offers.hasTables)) {
                mostNamed = fit;
                named = path;
            }
        }
        const Fit root = m_offers.hasTables ? Fit() : fitOf(0); // what it says is mostly about the document
        if (root.alone > most.alone || (root.isNamed && named == kNone && root.alone > 0))
            best = named = 0;
        if (best == kNone || isPlaceOfRowsEmpty(best))
            return kNone;
        if (named == best)
            return innermostIn(best);
        if (named != kNone && (m_offers.hasTables || m_offers.isInside(best, named)))
            return named; // what lies inside an order belongs to it
        if (named != kNone && !m_offers.isInside(named, best))
            rival = named;
        if (rival == kNone && !most.isNamed)
            rival = otherRowAround(best);
        if (rival != kNone)
            refuse({best, rival});
        return innermostIn(entryOfBank(best));
    }

    // The rows of a bank statement are its entries, even in a file where no statement has more than one:
    // <Stmt><Id>7</Id><Bal>...</Bal><Ntry>...</Ntry></Stmt>.
    uint32_t entryOfBank(uint32_t row) const {
        const auto entry = std::ranges::find(m_paths, u"Ntry", &RFFilePath::name);
        const auto path = uint32_t(entry - m_paths.begin());
        const bool isWanted = entry != m_paths.end() && m_offers.isInside(path, row) &&
                              std::ranges::any_of(m_offers.of(row), [&](const auto& known) {
                                  return m_offers.isInside(known.second.fields[0], path);
                              });
        return isWanted ? path : row;
    }

    // Whether a bank statement has no entries. Its balances have amounts, too, but are only meant where a column takes
    // their type or date.
    bool isStatementEmpty(uint32_t row) const {
        const auto balance = std::ranges::find(m_paths, u"Bal", &RFFilePath::name);
        if (balance == m_paths.end() || std::ranges::count(m_paths, u"Ntry", &RFFilePath::name) > 0)
            return false;
        bool hasAmount = row == 0;
        for (const auto& [column, offer] : m_offers.of(row)) {
            const std::u16string& name = m_paths[offer.fields[0]].name;
            const bool isAmount = name == u"Amt" || name == u"Ccy" || name == u"CdtDbtInd";
            if (!isAmount && m_offers.isInside(offer.fields[0], uint32_t(balance - m_paths.begin())))
                return false;
            hasAmount |= isAmount;
        }
        return hasAmount;
    }

    // Whether the list of rows is empty, as in {"orders": [], "total": 0}. What stands around it is no row then.
    bool isPlaceOfRowsEmpty(uint32_t row) const {
        bool isEmpty = isStatementEmpty(row);
        for (uint32_t path = 1; path < m_paths.size() && !m_offers.isOfList(row); ++path) {
            const RFFilePath& element = m_paths[path];
            const bool isNamed = !element.isAttribute && m_offers.names.isLikeTable(path),
                       isFilled = element.hasText || element.hasElements || element.hasAttributes ||
                                  m_offers.names.column(path) != kNoColumn;
            if (isNamed && isFilled)
                return false;
            isEmpty |= !isFilled && (isNamed || element.saysNothing);
        }
        return isEmpty;
    }

    // Another element that may be the row as well, so that the file must be refused. The only customer of an order may
    // fit best, though the order has fields that the customer lacks. In a list without a telling name, a product may
    // have variants with all of its fields, or a customer addresses, which would lose the customer's id and name.
    uint32_t otherRowAround(uint32_t row) const {
        const RFOffers::ByColumn offers = m_offers.of(row);
        uint32_t around = m_paths[row].above;
        while (around != 0 && !(m_offers.isOfList(row) ? m_paths[around].above == 0 : m_offers.isThing(around)))
            around = m_paths[around].above;
        size_t shared = 0, own = 0, lost = 0;
        bool hasIdentity = false;
        for (const uint32_t field : m_paths[around].below) {
            const int column = m_offers.isField(field) ? m_offers.names.column(field) : kNoColumn;
            const bool isIdentity = m_offers.isIdentity(field), isShared = offers.contains(column);
            hasIdentity |= isIdentity;
            if (column != kNoColumn && !(isIdentity && isShared))
                ++(isShared ? shared : isIdentity ? lost : own);
        }
        if (m_offers.isOfList(row)) {
            const bool hasAll = hasIdentity && shared > 0 && own == 0,
                       fitsBetter = lost > 1 || (lost > 0 && lost + own + shared > offers.size());
            return m_paths[around].saysNothing && (hasAll || fitsBetter) ? around : kNone;
        }
        return own > 0 ? around : kNone;
    }

    // A column of the select that is called by its list may decide: select total as "line_items total".
    std::u16string selectFor(uint32_t row) const {
        for (const auto& [column, offer] : m_offers.of(row)) {
            const std::u16string name = nameOf(offer.fields[0], true);
            RFNamedRows::Columns called = m_columns;
            called.find = [&, column = column](std::span<const std::u16string> names) {
                std::vector<int> found = m_columns.find(names);
                for (size_t i = 0; i < names.size(); ++i)
                    if (rfPlainName(names[i]) == rfPlainName(name))
                        found[i] = column;
                    else if (found[i] == column)
                        found[i] = kNoColumn;
                return found;
            };
            if (m_paths[offer.fields[0]].above != row || m_columns.isKey(column))
                continue;
            RowFinder other(m_document, called);
            other.m_isTrial = true;
            try {
                if (const RFRowPaths found = other.find(); found.row == row && found.foreign.empty())
                    return m_columns.selectAs(column, name);
            } catch (const RFUnreadableFile&) { // it is as open as before
            }
        }
        return {};
    }

    [[noreturn]] void refuse(std::initializer_list<uint32_t> rows) const {
        if (m_isTrial)
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, {});
        std::vector<std::u16string> names;
        std::u16string select;
        bool isClear = false;
        for (const uint32_t row : rows) {
            names.push_back(m_paths[row].name.empty() ? u"the outermost" : m_paths[row].name);
            isClear |= m_paths[row].saysNothing && !m_columns.table.empty();
            if (select.empty() && !m_offers.hasTables)
                select = selectFor(row);
        }
        const std::u16string way =
            u". Save one alone" + (!select.empty() ? u", or let a select decide, as in: " + select
                                   : isClear       ? u", or name the file after the table"
                                                   : u"");
        throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                               (m_offers.hasTables ? u"it has the rows of several tables: "
                                                   : u"it has several lists of rows with such names: ") +
                                   rfListOfNames(names) + way);
    }

    // Where all fields that fit stand in an inner element, that is the row: not each customer has an order. The id of a
    // bank's statement does not count, as it is not that of the only payment in it.
    uint32_t innermostIn(uint32_t row) const {
        const bool isAlone = row != 0 && !m_offers.isOfList(row);
        uint32_t inner = kNone;
        for (const auto& [column, offer] : m_offers.of(row)) {
            const uint32_t field = offer.fields[0];
            if (offer.isOpen || (isAlone && m_paths[field].above == row && m_offers.isIdentity(field)))
                continue;
            if (inner == kNone)
                inner = field == row ? row : m_paths[field].above;
            while (!m_offers.isInside(field, inner))
                inner = m_paths[inner].above;
        }
        for (uint32_t path = inner; path != kNone && path != row; path = m_paths[path].above)
            if (m_offers.isThing(path) || m_offers.isField(path) || m_offers.holdsRecord(path))
                inner = m_paths[path].above;
        return inner == kNone ? row : inner;
    }

    // ---- What is read, and what is told ----

    // What the select names is taken from anywhere in the row, or from the outermost fields, if it is there once.
    void addNamed(RFOffers::ByColumn& offers) const {
        std::map<int, std::vector<uint32_t>> fields;
        const auto isCalled = [this](uint32_t path) { return m_offers.names.column(path) <= 0; };
        for (uint32_t path = 1; path < m_paths.size(); ++path)
            if (const int column = isCalled(path) ? m_offers.names.calledColumn(path) : m_offers.names.column(path);
                column > 0 && m_offers.isField(path) && m_columns.isNamed(column) &&
                (m_paths[path].above == 0 || m_offers.isInside(path, m_found.row)))
                fields[column].push_back(path);
        for (const auto& [column, paths] : fields)
            if (paths.size() == 1 && isOnce(paths[0]))
                offers.try_emplace(column, RFOffer{paths, 0, isCalled(paths[0])});
            else if (const auto offer = offers.find(column);
                     offer != offers.end() && isOneOfSeveral(offer->second, paths))
                offers.erase(offer); // it is asked about
    }

    // A field in a part of the row, such as its shop, while another part has one that is called the same.
    bool isOneOfSeveral(const RFOffer& offer, std::span<const uint32_t> paths) const {
        const auto isRival = [&](uint32_t path) { return std::ranges::count(offer.fields, path) == 0 && isOnce(path); };
        return !offer.isCalled && offer.distance < RFOffer::kAround && m_paths[offer.fields[0]].above != m_found.row &&
               std::ranges::any_of(paths, isRival);
    }

    std::u16string nameOf(uint32_t path, bool withGroup) const {
        const std::u16string &name = m_paths[path].name, &group = m_paths[m_paths[path].above].name;
        return withGroup && !group.empty() ? group + u' ' + name : name;
    }

    // In the order in which they are met
    uint32_t numberOf(const std::u16string& name) {
        const auto [found, isNew] = m_numbers.try_emplace(name, uint32_t(m_numbers.size()));
        if (isNew)
            m_found.names.push_back(name);
        return found->second;
    }

    void read(uint32_t path, uint32_t number) {
        m_found.fields[path] = number;
        for (; path != kNone; path = m_paths[path].above)
            m_found.isRead[path] = true;
    }

    // Fields around the row come first, as in the document.
    void readOffers(const RFOffers::ByColumn& offers) {
        std::map<std::pair<bool, uint32_t>, const RFOffer*> inOrder;
        for (const auto& [column, offer] : offers)
            for (const uint32_t field : offer.fields)
                inOrder[{offer.distance < RFOffer::kAround, field}] = &offer;
        for (const auto& [place, offer] : inOrder) {
            const uint32_t first = offer->fields[0]; // a day and a moment fill one column in turn
            if (m_found.fields[place.second] == kNone)
                read(place.second, numberOf(offer->isCalled ? m_offers.names.called(first) : m_paths[first].name));
        }
    }

    // <Amt>5</Amt><CdtDbtInd>DBIT</CdtDbtInd>: whether an amount was taken is said beside it, or around.
    void readSides(const RFOffers::ByColumn& offers) {
        for (const auto& [column, offer] : offers)
            for (uint32_t path = offer.fields[0]; path != 0; path = m_paths[path].above)
                for (const uint32_t beside : m_paths[m_paths[path].above].below)
                    if (m_offers.isField(beside) && m_paths[beside].hasText && m_paths[beside].isSide &&
                        m_offers.names.column(beside) == kNoColumn && m_found.fields[beside] == kNone)
                        read(beside, numberOf(nameOf(beside, !m_offers.isInside(beside, m_found.row))));
    }

    // The amount of a bank's entry is read as well, for entries without payments:
    // <Ntry><Amt>9</Amt><CdtDbtInd>DBIT</CdtDbtInd><TxDtls><Amt>4</Amt></TxDtls><TxDtls>...
    void readEntry(const RFOffers::ByColumn& offers) {
        const auto isSide = [this](uint32_t field) { return m_offers.isField(field) && m_paths[field].isSide; };
        uint32_t entry = m_found.row;
        while (entry != 0 && (entry == m_found.row || std::ranges::none_of(m_paths[entry].below, isSide)))
            entry = m_paths[entry].above;
        for (const uint32_t field : m_paths[entry].below) {
            const auto offer = std::ranges::find_if(offers, [&](const auto& known) {
                return m_columns.isAmount(known.first) && m_paths[known.second.fields[0]].name == m_paths[field].name;
            });
            if (entry == 0 || offer == offers.end())
                continue;
            m_found.entry = entry;
            m_found.isOfEntry[field] = true;
            read(field, m_found.fields[offer->second.fields[0]]);
        }
    }

    // Lists what is not read. A group is listed by its name alone, and remarks of a database about its tables are not.
    void listOthers(uint32_t around) {
        for (const uint32_t path : m_paths[around].below)
            if (m_found.isRead[path] || m_offers.isInside(m_found.row, path))
                listOthers(path);
            else if (!m_offers.isMark(path) && !(m_offers.hasTables && !m_paths[path].isTable) &&
                     !(around == 0 && m_paths[path].isAttribute))
                m_found.leftOut.push_back(nameOf(path, around != m_found.row && around != 0));
    }

    // Fields that fit a column which nothing else fills, by their own name or by that of their group. Keys are left
    // out, as the database may fill them.
    void listForeign(const RFOffers::ByColumn& filled) {
        std::map<int, std::vector<uint32_t>> fields;
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            const uint32_t group = m_paths[path].above;
            const bool isSum = m_offers.names.column(path) > 0 && m_columns.isAmount(m_offers.names.column(path));
            if (!m_offers.isField(path) || m_found.fields[path] != kNone || (m_paths[group].name.empty() && !isSum))
                continue;
            for (const int column :
                 {m_offers.names.column(path), m_offers.names.calledColumn(path), m_offers.names.column(group)})
                if (column > 0 && !filled.contains(column) && !m_columns.isKey(column) &&
                    (m_offers.isInside(group, m_found.row) || isOnce(group))) {
                    fields[column].push_back(path);
                    break;
                }
        }
        for (auto& [column, paths] : fields) {
            std::ranges::stable_partition(paths, [&](uint32_t path) { return m_offers.isInside(path, m_found.row); });
            constexpr size_t kMostTold = 8;
            m_found.foreign[column] = {namesOf(std::span(paths).first(std::min(paths.size(), kMostTold))),
                                       m_paths[paths[0]].above != 0 && isOnce(paths[0])};
        }
    }

    // Whether a row has no more than one. Services put it into a list all the same: "names": [{"family": "Lee"}].
    bool isOnce(uint32_t path) const {
        const bool isPart = m_offers.isInside(path, m_found.row);
        for (; !m_offers.isInside(m_found.row, path); path = m_paths[path].above)
            if (isPart ? m_paths[path].hasSeveral : m_paths[path].repeats)
                return false;
        return true;
    }

    // Names a field with the nearest group that tells it apart: both cities stand in an address, one in the seller's.
    std::vector<std::u16string> namesOf(std::span<const uint32_t> fields) const {
        constexpr int kFarthest = 4;
        const auto nameWithGroup = [this](uint32_t field, int level) {
            std::u16string name = m_paths[field].name;
            for (uint32_t group = m_paths[field].above; level > 0 && group != kNone;
                 --level, group = m_paths[group].above)
                if (const std::u16string& title = m_offers.names.titleOf(group); !title.empty())
                    name.insert(0, title + u' ');
            return name;
        };
        std::vector<std::u16string> names;
        for (const uint32_t field : fields) {
            int level = 1;
            const auto isAlike = [&](uint32_t other) {
                return other != field && nameWithGroup(other, level) == nameWithGroup(field, level);
            };
            while (level < kFarthest && std::ranges::any_of(fields, isAlike))
                ++level;
            names.push_back(nameWithGroup(field, level));
        }
        return names;
    }

    const RFFilePaths& m_document;
    const std::vector<RFFilePath>& m_paths;
    const RFNamedRows::Columns& m_columns;
    const RFOffers m_offers;
    RFRowPaths m_found{m_paths.size()};
    std::unordered_map<std::u16string, uint32_t> m_numbers; // of the names
    bool m_countsIds = false;
    bool m_isTrial = false; // of an answer, which needs no advice
};

} // namespace

RFRowPaths rfFindRows(const RFFilePaths& paths, const RFNamedRows::Columns& columns) {
    return paths.all.empty() ? RFRowPaths() : RowFinder(paths, columns).find();
}
