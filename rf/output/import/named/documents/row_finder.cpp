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
        if (m_found.row != kNone) {
            RFOffers::ByColumn offers = m_offers.to(m_found.row);
            std::erase_if(offers, [](const auto& offer) { return offer.second.isOpen; });
            for (const auto& [column, offer] : offers)
                if (offer.fields.size() > 1)
                    m_found.inTurn[column] = namesOf(offer.fields);
            readOffers(offers);
            readSides();
            readEntry(offers);
            listForeign(offers);
            if (m_paths[m_found.row].isOwnGroup && !m_isFilled) // a report without rows writes its outermost header
                return RFRowPaths();
        } else if (!isPlaceOfRowsEmpty(0) && !isListAlone()) { // so that the import can say that no name fits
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
        if (m_offers.of(path).empty())
            return {};
        const auto isTelling = [this](const auto& known) {
            return known.second.isCalled || rfPlainName(m_paths[known.second.fields[0]].name) != u"id";
        };
        return {size_t(std::ranges::count_if(m_offers.to(path, RFOffers::Around::ofItAlone), isTelling)),
                m_offers.names.isLikeTable(path), size_t(std::ranges::count_if(m_offers.to(path), isTelling))};
    }

    bool mayBeRow(uint32_t path) const {
        return m_offers.isField(path) ? m_paths[path].repeats && m_paths[path].above == 0
                                      : !m_offers.holdsOwnGroups(path);
    }

    // Of elements that fit alike, the outermost is the row: an order is one row, however many parts it has.
    uint32_t findRow() const {
        std::vector<Fit> fits(m_paths.size());
        uint32_t best = 0, named = 0; // there is none at 0
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            fits[path] = mayBeRow(path) ? fitOf(path) : Fit();
            if (fits[path] > fits[best])
                best = path;
            if (fits[path].isNamed && fits[path] > fits[named] && m_offers.names.isOfList(path))
                named = path;
        }
        const Fit root = fitOf(0); // what it says is mostly about the document
        if (root.alone > fits[best].alone || (root.isNamed && named == 0 && root.alone > 0))
            return isPlaceOfRowsEmpty(0) ? kNone : innermostIn(0);
        if (best == 0 || isPlaceOfRowsEmpty(best))
            return kNone;
        if (named != 0 && m_offers.isInside(best, named))
            return named == best ? innermostIn(best) : named; // what lies inside an order belongs to it
        uint32_t rival = fits[best].isNamed ? kNone : otherRowAround(best);
        for (uint32_t path = 1; path < m_paths.size(); ++path)
            if ((path == named || fits[path] == fits[best]) && !m_offers.isInside(path, best))
                rival = path;
        if (rival != kNone)
            refuse({best, rival});
        return isBalance(best) ? kNone : innermostIn(best);
    }

    // On a day without entries a bank tells its balances, which are meant where a column takes their type or date.
    bool isBalance(uint32_t row) const {
        return m_paths[row].name == u"Bal" && std::ranges::all_of(m_offers.of(row), [this](const auto& known) {
                   const std::u16string& name = m_paths[known.second.fields[0]].name;
                   return name == u"Amt" || name == u"Ccy" || name == u"CdtDbtInd";
               });
    }

    // Whether the list of rows is empty, as in {"orders": [], "total": 0}. What stands around it is no row then.
    bool isPlaceOfRowsEmpty(uint32_t row) const {
        bool isEmpty = false;
        for (uint32_t path = 1; path < m_paths.size() && !m_offers.names.isOfList(row); ++path) {
            const RFFilePath& element = m_paths[path];
            const bool isNamed = !element.isAttribute && m_offers.names.isLikeTable(path),
                       isFilled = element.hasText || element.hasElements || element.hasAttributes;
            if (isNamed && isFilled)
                return false;
            isEmpty |= !isFilled && (isNamed || element.saysNothing);
        }
        return isEmpty;
    }

    // {"total": 0, "orders": []}, whatever the table is called.
    bool isListAlone() const {
        return m_paths[0].below.size() + 1 == m_paths.size() &&
               std::ranges::any_of(
                   m_paths, [](const RFFilePath& path) { return path.isJson && !path.hasElements && !path.hasText; });
    }

    // Another element that may be the row as well, so that the file must be refused. The only customer of an order may
    // fit best, though the order has fields that the customer lacks. In a list without a telling name, a product may
    // have variants with all of its fields, or a customer addresses, which would lose the customer's id and name.
    uint32_t otherRowAround(uint32_t row) const {
        const RFOffers::ByColumn offers = m_offers.of(row);
        uint32_t around = m_paths[row].above;
        while (around != 0 && !(m_offers.names.isOfList(row) ? m_paths[around].above == 0 : m_offers.isThing(around)))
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
        const bool fitsAsWell = (hasIdentity && shared > 0) || lost > 1 || lost + own + shared > offers.size(),
                   mayBeRow = m_offers.names.isOfList(row) ? m_paths[around].saysNothing && fitsAsWell : own > 0;
        return mayBeRow ? around : kNone;
    }

    // A column of the select that is called by its list may decide: select total as "line_items total".
    std::u16string selectFor(uint32_t row) const {
        for (const auto& [column, offer] : m_offers.of(row)) {
            const std::u16string name = nameOf(offer.fields[0], 1);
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
            if (select.empty())
                select = selectFor(row);
        }
        const std::u16string way =
            u". Save one alone" + (!select.empty() ? u", or let a select decide, as in: " + select
                                   : isClear       ? u", or name the file after the table"
                                                   : u"");
        throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                               u"it has several lists of rows with such names: " + rfListOfNames(names) + way);
    }

    // Where all fields that fit stand in an inner element, that is the row: not each customer has an order. The id of a
    // bank's statement does not count, as it is not that of the only payment in it.
    uint32_t innermostIn(uint32_t row) const {
        const bool isAlone = row != 0 && !m_offers.names.isOfList(row);
        uint32_t inner = kNone;
        for (const auto& [column, offer] : m_offers.of(row)) {
            const uint32_t field = offer.fields[0];
            if (offer.isOpen || (isAlone && m_offers.isIdentity(field)))
                continue;
            if (inner == kNone)
                inner = field == row ? row : m_paths[field].above;
            while (!m_offers.isInside(field, inner))
                inner = m_paths[inner].above;
        }
        for (uint32_t path = inner; path != kNone && path != row; path = m_paths[path].above)
            if (m_offers.isThing(path) || m_offers.holdsRecord(path))
                inner = m_paths[path].above;
        return inner == kNone ? row : inner;
    }

    // ---- What is read, and what is told ----

    // At level 1 with the name of its group, at 2 with that of the group around it.
    std::u16string nameOf(uint32_t path, int level) const {
        uint32_t group = path;
        for (; level > 0 && group != 0; --level)
            group = m_paths[group].above;
        const std::u16string &name = m_paths[path].name, &around = m_paths[group].name;
        return group == path || around.empty() ? name : around + u' ' + name;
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
        m_isFilled |= m_paths[path].hasText || m_paths[path].isAttribute;
        for (uint32_t group = path; group != kNone; group = m_paths[group].above)
            m_isRead[group] = true;
        while (!m_offers.isInside(m_found.row, path))
            path = m_paths[path].above;
        m_found.isRecord[path] = true;
    }

    // In the order of the document
    void readOffers(const RFOffers::ByColumn& offers) {
        std::map<uint32_t, const RFOffer*> inOrder;
        for (const auto& [column, offer] : offers)
            for (const uint32_t field : offer.fields)
                inOrder[field] = &offer;
        for (const auto& [field, offer] : inOrder) {
            const uint32_t first = offer->fields[0]; // a day and a moment fill one column in turn
            read(field, numberOf(offer->isCalled ? m_offers.names.called(first) : m_paths[first].name));
        }
    }

    // <Amt>5</Amt><CdtDbtInd>DBIT</CdtDbtInd>: whether an amount was taken is said beside it, or around.
    void readSides() {
        for (uint32_t path = uint32_t(m_paths.size()) - 1; path > 0; --path) // the nearest one comes first
            if (m_paths[path].hasText && m_paths[path].isSide && m_isRead[m_paths[path].above] &&
                m_found.fields[path] == kNone)
                read(path, numberOf(nameOf(path, !m_offers.isInside(path, m_found.row))));
    }

    // The amount of a bank's entry is read as well, for entries without payments:
    // <Ntry><Amt>9</Amt><CdtDbtInd>DBIT</CdtDbtInd><TxDtls><Amt>4</Amt></TxDtls><TxDtls>...
    void readEntry(const RFOffers::ByColumn& offers) {
        const auto isSign = [this](uint32_t field) { return m_offers.isField(field) && m_paths[field].isSide; };
        uint32_t entry = m_found.row;
        while (entry != 0 && (entry == m_found.row || std::ranges::none_of(m_paths[entry].below, isSign)))
            entry = m_paths[entry].above;
        if (entry == 0)
            return;
        for (const auto& [column, offer] : offers)
            for (const uint32_t field : m_paths[entry].below)
                if (m_columns.isAmount(column) && m_offers.isField(field) &&
                    m_paths[field].name == m_paths[offer.fields[0]].name) {
                    m_found.entry = entry;
                    m_found.isOfEntry[field] = true;
                    read(field, m_found.fields[offer.fields[0]]);
                }
    }

    // Lists what is not read. A group is listed by its name alone.
    void listOthers(uint32_t around) {
        for (const uint32_t path : m_paths[around].below)
            if (m_isRead[path] || m_offers.isInside(m_found.row, path))
                listOthers(path);
            else if (!m_offers.isMark(path) && !m_paths[path].name.empty() &&
                     !(around == 0 && m_paths[path].isAttribute))
                m_found.leftOut.push_back(nameOf(path, around != m_found.row && around != 0));
    }

    // Fields that fit a column which nothing else fills, by their own name or by that of their group. Keys are left
    // out, as the database may fill them.
    void listForeign(const RFOffers::ByColumn& filled) {
        std::map<int, std::vector<uint32_t>> fields;
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            const uint32_t group = m_paths[path].above;
            if (!m_offers.isField(path) || m_found.fields[path] != kNone || m_paths[group].name.empty())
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
                                       isOnce(paths[0])};
        }
    }

    // Whether a row has no more than one.
    bool isOnce(uint32_t path) const {
        for (; !m_offers.isInside(m_found.row, path); path = m_paths[path].above)
            if (m_paths[path].repeats)
                return false;
        return true;
    }

    // Names a field with the nearest group that tells it apart: both cities stand in an address, one in the seller's.
    std::vector<std::u16string> namesOf(std::span<const uint32_t> fields) const {
        constexpr int kFarthest = 4;
        std::vector<std::u16string> names;
        for (const uint32_t field : fields) {
            int level = 1;
            const auto isAlike = [&](uint32_t other) {
                return other != field && nameOf(other, level) == nameOf(field, level);
            };
            while (level < kFarthest && std::ranges::any_of(fields, isAlike))
                ++level;
            names.push_back(nameOf(field, level));
        }
        return names;
    }

    const RFFilePaths& m_document;
    const std::vector<RFFilePath>& m_paths;
    const RFNamedRows::Columns& m_columns;
    const RFOffers m_offers;
    RFRowPaths m_found{m_paths.size()};
    std::unordered_map<std::u16string, uint32_t> m_numbers; // of the names
    std::vector<bool> m_isRead = m_found.isRecord;          // by path: it is a field that is read, or has one inside
    bool m_isFilled = false;                                // there is a value to read
    bool m_isTrial = false;                                 // of an answer, which needs no advice
};

} // namespace

RFRowPaths rfFindRows(const RFFilePaths& paths, const RFNamedRows::Columns& columns) {
    return paths.all.empty() ? RFRowPaths() : RowFinder(paths, columns).find();
}
