#include "rf/output/import/named/documents/row_finder.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/documents/offers.h"
#include "rf/output/import/named/name_mapping.h"

#include <algorithm>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

class RowFinder {
public:
    RowFinder(const RFFilePaths& paths, const RFNamedRows::Columns& columns)
        : m_document(paths), m_paths(paths.all), m_columns(columns), m_offers(paths, columns) {}

    RFRowPaths find() {
        const auto [row, rival] = choose();
        if (rival != kNone)
            refuse({row, rival});
        if ((row == kNone || m_paths[row].count == 1) && hasGrid())
            throw RFUnreadableFile(RF_IMPORT_BAD_XML, u"its values have places and no names, as in a spreadsheet. "
                                                      u"Make a CSV of it, as docs/importing.md shows");
        m_found.row = row;
        if (row != kNone) {
            RFOffers::ByColumn offers = m_offers.to(row);
            std::erase_if(offers, [](const auto& offer) { return offer.second.isOpen; });
            readOffers(offers);
            readSides(offers);
            readEntry(offers);
            listForeign(offers);
        } else if (!isListEmpty(0)) { // all fields are listed, so that the import can say that no name fits
            std::set<std::u16string_view> known;
            for (uint32_t path = 1; path < m_paths.size(); ++path)
                if (m_offers.isField(path) && known.insert(m_paths[path].name).second)
                    m_found.names.push_back(m_paths[path].name);
        }
        if (row != kNone || m_found.names.empty())
            listOthers(0);
        return std::move(m_found);
    }

private:
    // ---- Which elements are the rows ----

    struct Fit {
        size_t own = 0; // columns that it fills for itself alone; an id says nothing of what it is
        bool isNamed = false, isRepeated = false;
        size_t all = 0;
        auto operator<=>(const Fit&) const = default;
    };

    Fit fitOf(uint32_t path) const {
        const bool mayBeRow = m_offers.hasTables       ? m_paths[path].isTable
                              : m_offers.isField(path) ? m_paths[path].repeats && m_paths[path].above == 0
                                                       : true;
        if (!mayBeRow)
            return {};
        Fit fit = {0, m_offers.names.isLikeTable(path), isRepeated(path)};
        bool hasField = false;
        for (const auto& [column, offer] : m_offers.to(path)) {
            fit.own += !isId(offer) && !offer.isShared;
            fit.all += !isId(offer);
            hasField |= offer.isInside();
        }
        return hasField ? fit : Fit();
    }

    bool isId(const RFOffer& offer) const {
        return !offer.isCalled && rfPlainName(m_paths[offer.fields[0]].name) == u"id";
    }

    // Unlike what the whole document has once
    bool isRepeated(uint32_t path) const {
        while (path != kNone && !m_offers.isOfList(path))
            path = m_paths[path].above;
        return path != kNone;
    }

    struct Choice {
        uint32_t row = kNone, rival = kNone; // which may be the rows as well
    };

    // The elements that fill most columns are the rows, and of those that fill as many the outermost: an order is one
    // row, however many parts it has. What is called like the table is it instead where it lies around, or fills more.
    Choice choose() const {
        std::vector<Fit> fits, called; // by path; those around others come first
        for (uint32_t path = 0; path < m_paths.size(); ++path) {
            fits.push_back(fitOf(path));
            called.push_back(fits.back().isNamed ? fits.back() : Fit());
        }
        const auto best = uint32_t(std::ranges::max_element(fits) - fits.begin()),
                   named = uint32_t(std::ranges::max_element(called) - called.begin());
        if (fits[best] == Fit() || isListEmpty(best))
            return {};
        if (called[named] != Fit()) {
            const bool isInside = m_document.isAround(best, named);
            if (m_offers.hasTables || m_document.isAround(named, best) ||
                (isInside && fits[named].all > fits[best].all))
                return {named};
            if (!isInside)
                return {best, named};
        }
        for (uint32_t other = best + 1; other < m_paths.size(); ++other)
            if (fits[other] == fits[best] && !m_document.isAround(best, other))
                return {best, other};
        const uint32_t around = fits[best].isNamed ? kNone : otherAround(best);
        return around == kNone ? Choice{innermostIn(best)} : Choice{best, around};
    }

    // Whether the list of rows is empty, as in {"orders": [], "total": 0}. What stands around it is no row then. A
    // report with groups and no rows writes its outermost header all the same.
    bool isListEmpty(uint32_t row) const {
        const auto hasText = [this](const auto& known) { return m_paths[known.second.fields[0]].hasText; };
        bool isEmpty = isBalance(row) || (row != 0 && !m_paths[row].isJson && m_paths[row].count == 1 &&
                                          std::ranges::none_of(m_offers.to(row), hasText));
        for (uint32_t path = 1; path < m_paths.size() && !m_offers.isOfList(row); ++path) {
            const RFFilePath& element = m_paths[path];
            const bool isNamed = !element.isAttribute && m_offers.names.isLikeTable(path),
                       isFilled = element.hasText || element.hasElements || element.hasAttributes;
            if (isNamed && isFilled) {
                const auto isInside = [&](const auto& known) {
                    return m_document.isAround(path, known.second.fields[0]);
                };
                if (element.hasElements && !m_offers.names.isLikeTable(row) &&
                    std::ranges::none_of(m_offers.to(row), isInside)) // {"rates": {"USD": 1.08}}
                    throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                                           u"it has " + element.name + u", but no name there fits a column");
                return false;
            }
            isEmpty |= !isFilled && (isNamed || element.saysNothing);
        }
        return isEmpty;
    }

    // Rows of equal elements: <tr><td>1</td><td>Ann</td></tr><tr>...
    bool hasGrid() const {
        const auto isCell = [this](uint32_t path) { return m_paths[path].isAttribute || m_paths[path].hasSeveral; };
        return std::ranges::any_of(m_paths, [&](const RFFilePath& line) {
            return line.count > 1 && !line.isJson && line.hasElements && std::ranges::all_of(line.below, isCell);
        });
    }

    // A bank's statement without entries has balances, whose amounts are not meant unless their day or type is, too.
    bool isBalance(uint32_t row) const {
        constexpr std::u16string_view kOfAmount[] = {u"Amt", u"Ccy", u"CdtDbtInd"};
        return m_paths[row].name == u"Bal" && std::ranges::all_of(m_offers.to(row), [&](const auto& known) {
                   return std::ranges::count(kOfAmount, m_paths[known.second.fields[0]].name) > 0;
               });
    }

    // A list without a telling name may hold products with their variants, or customers with addresses, which would
    // lose the customer's id and name. Where the rows take nothing from around, that may be the row as well.
    uint32_t otherAround(uint32_t row) const {
        const bool isOfList = m_offers.isOfList(row);
        uint32_t around = m_paths[row].above;
        while (around != kNone && around != 0 && !(isOfList ? m_paths[around].above == 0 : m_offers.isThing(around)))
            around = m_paths[around].above;
        if (around == kNone || around == 0 || (isOfList && !m_paths[around].saysNothing))
            return kNone;
        const RFOffers::ByColumn inner = m_offers.to(row), outer = m_offers.to(around);
        const auto own = std::ranges::count_if(inner, [](const auto&known) { return known.second.isInside(); }),
                   lost = std::ranges::count_if(
                       outer, [&](const auto&known) { return m_paths[known.second.fields[0]].above == around; });
        return lost > 1 && (own == std::ssize(inner) || lost > own) ? around : kNone;
    }

    // Where all fields that fit stand in an inner element, that is the row: not each customer has an order. The id of a
    // bank's statement does not count, as it is not that of the only payment in it.
    uint32_t innermostIn(uint32_t row) const {
        const bool isAlone = row != 0 && !m_offers.isOfList(row);
        uint32_t inner = kNone;
        for (const auto& [column, offer] : m_offers.to(row)) {
            const uint32_t field = offer.fields[0], group = field == row ? row : m_paths[field].above;
            if (offer.isOpen || !offer.isInside() || (isAlone && group == row && m_offers.isIdentity(field)))
                continue;
            // The row of a "tax amount" is what has the tax.
            const uint32_t owner = offer.isCalled && group != row ? m_paths[group].above : group;
            if (inner == kNone)
                inner = owner;
            while (!m_document.isAround(inner, owner))
                inner = m_paths[inner].above;
        }
        return inner == kNone ? row : inner;
    }

    [[noreturn]] void refuse(std::initializer_list<uint32_t> rows) const {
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
        throw RFSeveralLists(RF_IMPORT_BAD_NAMES,
                             (m_offers.hasTables ? u"it has the rows of several tables: "
                                                 : u"it has several lists of rows with such names: ") +
                                 rfListOfNames(names) + way);
    }

    // A column of the select that is called by its list may decide: select total as "line_items total".
    std::u16string selectFor(uint32_t row) const {
        for (const auto& [column, offer] : m_offers.to(row)) {
            const std::u16string name = nameOf(offer.fields[0], 1);
            if (m_paths[offer.fields[0]].above != row || isId(offer) || m_columns.isKey(column))
                continue;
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
            if (const Choice other = RowFinder(m_document, called).choose(); other.row == row && other.rival == kNone)
                return m_columns.selectAs(column, name);
        }
        return {};
    }

    // ---- What is read, and what is told ----

    std::u16string nameOf(uint32_t path, int groups) const {
        std::u16string name = m_paths[path].name;
        for (path = m_paths[path].above; groups > 0 && path != kNone; --groups, path = m_paths[path].above)
            if (!m_paths[path].name.empty())
                name.insert(0, m_paths[path].name + u' ');
        return name;
    }

    // With their groups, and where two are alike then, with all: both cities stand in an address, one in the seller's.
    std::vector<std::u16string> namesOf(std::span<const uint32_t> fields) const {
        constexpr int kAll = 4;
        std::vector<std::u16string> names;
        for (const uint32_t field : fields) {
            const auto isAlike = [&](uint32_t other) { return nameOf(other, 1) == nameOf(field, 1); };
            names.push_back(nameOf(field, std::ranges::count_if(fields, isAlike) > 1 ? kAll : 1));
        }
        return names;
    }

    void read(uint32_t path, const std::u16string& name) {
        const auto known = std::ranges::find(m_found.names, name);
        m_found.fields[path] = uint32_t(known - m_found.names.begin());
        if (known == m_found.names.end())
            m_found.names.push_back(name);
        for (; path != kNone; path = m_paths[path].above)
            m_isRead[path] = true;
    }

    void readOffers(const RFOffers::ByColumn& offers) {
        std::map<uint32_t, const RFOffer*> inOrder; // of the document
        for (const auto& [column, offer] : offers) {
            for (const uint32_t field : offer.fields)
                inOrder[field] = &offer;
            if (offer.fields.size() > 1)
                m_found.inTurn[column] = namesOf(offer.fields);
        }
        for (const auto& [field, offer] : inOrder) {
            const uint32_t first = offer->fields[0]; // a day and a moment fill one column in turn
            read(field, offer->isCalled ? m_offers.names.called(first) : m_paths[first].name);
        }
    }

    // <Amt>5</Amt><CdtDbtInd>DBIT</CdtDbtInd>: whether an amount was taken is said beside it, or around.
    void readSides(const RFOffers::ByColumn& offers) {
        for (const auto& [column, offer] : offers)
            for (uint32_t path = offer.fields[0]; path != 0; path = m_paths[path].above)
                for (const uint32_t beside : m_paths[m_paths[path].above].below)
                    if (m_offers.isField(beside) && m_paths[beside].hasText && m_paths[beside].isSide &&
                        m_found.fields[beside] == kNone)
                        read(beside, nameOf(beside, m_document.isAround(m_found.row, beside) ? 0 : 1));
    }

    // The amount of a bank's entry is read as well, for entries without payments:
    // <Ntry><Amt>9</Amt><CdtDbtInd>DBIT</CdtDbtInd><TxDtls><Amt>4</Amt></TxDtls><TxDtls>...
    void readEntry(const RFOffers::ByColumn& offers) {
        uint32_t entry = m_found.row;
        while (entry != 0 && (entry == m_found.row || !m_offers.holdsSide(entry)))
            entry = m_paths[entry].above;
        if (entry == 0)
            return;
        for (const auto& [column, offer] : offers)
            for (const uint32_t field : m_paths[entry].below)
                if (m_columns.isAmount(column) && m_paths[field].name == m_paths[offer.fields[0]].name) {
                    m_found.entry = entry;
                    m_found.isOfEntry[field] = true;
                    read(field, m_found.names[m_found.fields[offer.fields[0]]]);
                }
    }

    // Lists what is not read. A group is listed by its name alone, and remarks of a database about its tables are not.
    void listOthers(uint32_t around) {
        for (const uint32_t path : m_paths[around].below)
            if (m_isRead[path])
                listOthers(path);
            else if (!m_offers.isMark(path) && !(m_offers.hasTables && !m_paths[path].isTable) &&
                     !(around == 0 && m_paths[path].isAttribute)) {
                m_found.leftOut.push_back(nameOf(path, around != m_found.row && around != 0));
                if (around == m_found.row && m_offers.isField(path) && m_paths[path].hasText && m_paths[path].isDay)
                    m_found.daysLeftOut.push_back(m_found.leftOut.back());
            }
    }

    // Fields that fit a column which nothing else fills, by their own name or by that of their group. Keys are left
    // out, as the database may fill them.
    void listForeign(const RFOffers::ByColumn& filled) {
        constexpr size_t kMostTold = 8;
        std::map<int, std::vector<uint32_t>> fields;
        for (uint32_t path = 1; path < m_paths.size(); ++path)
            for (const int column : {m_offers.names.column(path), m_offers.names.calledColumn(path),
                                     m_offers.names.column(m_paths[path].above)})
                if (column > 0 && m_offers.isField(path) && m_found.fields[path] == kNone && !filled.contains(column) &&
                    !m_columns.isKey(column) && fields[column].size() < kMostTold) {
                    fields[column].push_back(path);
                    break;
                }
        for (const auto& [column, paths] : fields)
            m_found.foreign[column] = {namesOf(paths), mayBeNamed(paths[0], column)};
    }

    // Whether a select can ask for the field: a row has no more than one, and it is not the total of an order, that no
    // name makes the total of each item. Services put single things into a list: "names": [{"family": "Lee"}].
    bool mayBeNamed(uint32_t path, int column) const {
        if (!m_document.isAround(m_found.row, path) &&
            (m_columns.isAmount(column) || m_paths[m_paths[path].above].saysNothing))
            return false;
        while (!m_document.isAround(path, m_found.row) && !m_paths[path].hasSeveral)
            path = m_paths[path].above;
        return m_document.isAround(path, m_found.row);
    }

    const RFFilePaths& m_document;
    const std::vector<RFFilePath>& m_paths;
    const RFNamedRows::Columns& m_columns;
    const RFOffers m_offers;
    RFRowPaths m_found{m_paths.size()};
    std::vector<bool> m_isRead = std::vector<bool>(m_paths.size()); // by path: a field that is read, or has one inside
};

} // namespace

RFRowPaths rfFindRows(const RFFilePaths& paths, const RFNamedRows::Columns& columns) {
    return paths.all.empty() ? RFRowPaths() : RowFinder(paths, columns).find();
}
