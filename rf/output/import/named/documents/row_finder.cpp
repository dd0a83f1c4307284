#include "rf/output/import/named/documents/row_finder.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/documents/path_names.h"
#include "rf/output/import/named/documents/sparse_row.h"
#include "rf/output/import/named/name_mapping.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

// Each element of a document offers values to the columns of a table. Those that fill most columns are the rows:
//
//     <order><no>7</no>                                       offers no;   order_no to what is inside
//         <customer><id>5</id><name>Ann</name></customer>             customer_id, customer_name
//         <address><city>Ulm</city></address>                         city
//         <item><sku>A1</sku></item><item><sku>B2</sku></item>        nothing: there are several
//
// A column takes what is called like it. By its own name alone comes what stands in the row itself, or in a part of it
// such as the address. The customer is a thing, as its id says: what is said of it has to be called "customer name".
// What is said around the rows holds for each of them. The nearest value counts, and of two that are as near none.
class RowFinder {
public:
    RowFinder(const RFFilePaths& paths, const RFNamedRows::Columns& columns)
        : m_paths(paths.all), m_known(columns), m_names(paths, columns),
          m_hasTables(std::ranges::any_of(m_paths, &RFFilePath::isTable)) {
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            const uint32_t above = m_paths[path].above;
            m_isMark[path] = !m_paths[path].isAttribute && (m_isMark[above] || m_isField[above]);
            m_isField[path] = !m_isMark[path] && holdsValue(path);
            if (m_isField[path] && m_names.column(path) != kNoColumn)
                m_filled[above].insert(m_names.column(path));
        }
        for (uint32_t path = 1; path < m_paths.size(); ++path)
            m_isThing[path] = !m_isMark[path] && isThing(path);
        for (uint32_t path = uint32_t(m_paths.size()) - 1; path > 0; --path)
            if (!m_paths[path].repeats && !m_paths[path].below.empty())
                for (const auto& [column, offer] : offersOf(path, Taker::around))
                    take(m_inner[m_paths[path].above], column,
                         {offer.fields, offer.distance + 1, offer.isCalled, offer.isOpen});
        for (uint32_t path = 0; path < m_paths.size(); ++path)
            m_inwards.push_back(m_paths[path].below.empty() ? Offers() : offersOf(path, Taker::inside));
    }

    RFRowPaths find() {
        RFRowPaths found{.row = findRow(),
                         .fields = std::vector(m_paths.size(), kNone),
                         .isRead = std::vector<bool>(m_paths.size()),
                         .isOfEntry = std::vector<bool>(m_paths.size())};
        RFNameList names;
        if (found.row != kNone) {
            Offers offers = offersTo(found.row);
            std::erase_if(offers, [](const auto& offer) { return offer.second.isOpen; });
            readOffers(offers, names, found);
            readSides(offers, names, found);
            readEntry(offers, found);
            listForeign(offers, found);
        } else if (!isPlaceOfRowsEmpty(0)) { // no name fits, which whoever maps them says
            for (uint32_t path = 1; path < m_paths.size(); ++path)
                if (m_isField[path])
                    names.numberOf(m_paths[path].name);
        }
        found.names = std::move(names.names);
        if (found.row != kNone || found.names.empty())
            listOthers(0, found);
        return found;
    }

private:
    // ---- What is offered ----

    struct Offer {
        std::vector<uint32_t> fields; // of which a row has one
        int distance;                 // from the row
        bool isCalled;                // by more than its own name
        bool isOpen = false;          // others are as near
    };
    using Offers = std::map<int, Offer>; // by column
    static constexpr int kAround = 1 << 10;

    void take(Offers& offers, int column, const Offer& offer) const {
        const auto [found, isNew] = offers.try_emplace(column, offer);
        Offer& known = found->second;
        if (isNew || offer.distance > known.distance)
            return;
        if (offer.distance < known.distance)
            known = offer;
        else if (areInTurn(m_paths[offer.fields[0]].above, m_paths[known.fields[0]].above))
            known.fields.insert(known.fields.end(), offer.fields.begin(), offer.fields.end());
        else
            known.isOpen = true;
    }

    // A bank names who pays or who is paid, and seldom both.
    bool areInTurn(uint32_t group, uint32_t other) const {
        const uint32_t around = m_paths[group].above;
        return group == other || (around != kNone && around == m_paths[other].above &&
                                  m_paths[group].count + m_paths[other].count <= m_paths[around].count);
    }

    // Of the fields of an element, and of the groups in it: to itself as a row, to a record around it, or to rows
    // inside of it, which have an id and a name of their own.
    enum class Taker : uint8_t { itself, around, inside };
    Offers offersOf(uint32_t path, Taker taker) const {
        const bool isForeign = taker == Taker::around && m_isThing[path];
        Offers offers;
        for (const auto& [column, offer] : m_inner[path])
            if (offer.isCalled || !isForeign)
                take(offers, column, offer);
        const auto takeField = [&](uint32_t field) {
            const int own = m_names.column(field), called = m_names.calledColumn(field);
            const bool isHidden = isForeign || (taker == Taker::inside && isIdentity(field) && !holdsOwnGroups(path));
            if (m_isField[field] && called != kNoColumn && (own == kNoColumn || taker != Taker::itself))
                take(offers, called, {{field}, 0, true});
            else if (m_isField[field] && own != kNoColumn && !isHidden)
                take(offers, own, {{field}, 0, false});
        };
        if (taker == Taker::itself)
            takeField(path);
        for (const uint32_t field : m_paths[path].below)
            if (!m_paths[field].repeats || (taker != Taker::inside && path != 0))
                takeField(field);
        return offers;
    }

    // With what is said around it: of it alone, or of others as well. A customer is none of the rows of its order.
    Offers offersTo(uint32_t row, bool isAlone = false) const {
        Offers offers = offersOf(row, Taker::itself);
        bool isOneOfRows = true;
        for (uint32_t inner = row, distance = kAround; inner != 0 && !m_hasTables; ++distance) {
            if (isAlone && m_paths[inner].repeats)
                break;
            isOneOfRows &= isOfList(inner) || !m_isThing[inner];
            inner = m_paths[inner].above;
            for (const auto& [column, offer] : m_inwards[inner])
                if (offer.isCalled || (isOneOfRows && inner != 0))
                    take(offers, column, {offer.fields, int(distance), offer.isCalled, offer.isOpen});
        }
        return offers;
    }

    // ---- What an element is ----

    // <remark lang="de"/> is a remark without a text, unlike <price value="5"/>. A text may have marks in it:
    // <name>Chair<br/>red</name>.
    bool holdsValue(uint32_t path) const {
        const RFFilePath& element = m_paths[path];
        if (element.isWhole || element.isTable || isOwnGroup(path))
            return element.isWhole;
        const int column = m_names.column(path);
        const bool isKnown =
            column != kNoColumn && (element.hasText || std::ranges::none_of(element.below, [&](uint32_t inner) {
                                        return m_names.calledColumn(inner) == column;
                                    }));
        return element.hasElements ? element.hasText && isKnown
                                   : element.hasText || !element.hasAttributes || (isKnown && !element.repeats);
    }

    // "sales_group1", as we write the groups of sales.
    bool isOwnGroup(uint32_t path) const { return m_paths[path].name.starts_with(m_groupMark); }

    bool isOfList(uint32_t path) const { return isOwnGroup(path) || m_names.isOfList(path); }

    // What tells one thing from another.
    bool isIdentity(uint32_t field) const {
        const std::u16string name = rfPlainName(m_paths[field].name);
        return name == u"id" || name == u"name" || (m_names.column(field) > 0 && m_known.isKey(m_names.column(field)));
    }

    // Services that keep records of any kind put what is in them beside their ids: {"id": 7, "attributes": {...}}.
    bool holdsRecord(uint32_t group) const {
        const std::u16string& name = m_paths[group].name;
        return name == u"attributes" || name == u"properties" || name == u"_source";
    }

    bool isThing(uint32_t path) const {
        if (m_hasTables || isOfList(path))
            return !m_hasTables || m_paths[path].isTable;
        return std::ranges::any_of(m_paths[path].below, [&](uint32_t field) {
            return (isIdentity(field) && !holdsRecord(path)) || isSaidAround(field, path);
        });
    }

    // <group><price>5</price><article><price>7</price>...: they are two things.
    bool isSaidAround(uint32_t field, uint32_t group) const {
        const int column = m_isField[field] ? m_names.column(field) : kNoColumn;
        for (uint32_t around = group; column != kNoColumn && around != 0 && (around == group || !m_isThing[around]);) {
            around = m_paths[around].above;
            if (m_filled[around].contains(column))
                return true;
        }
        return false;
    }

    bool isInside(uint32_t path, uint32_t other) const {
        while (path != kNone && path != other)
            path = m_paths[path].above;
        return path == other;
    }

    // ---- Which elements are the rows ----

    struct Fit {
        size_t alone = 0; // columns that are filled for no other row; an id says nothing of what the row is
        bool isNamed = false;
        size_t all = 0;
        auto operator<=>(const Fit&) const = default;
    };

    Fit fitOf(uint32_t path) const {
        const auto count = [this](const Offers& offers) {
            return size_t(std::ranges::count_if(offers, [this](const auto& known) {
                const Offer& offer = known.second;
                return offer.isCalled || rfPlainName(m_paths[offer.fields[0]].name) != u"id";
            }));
        };
        if (offersOf(path, Taker::itself).empty())
            return {};
        return {count(offersTo(path, true)), m_names.isLikeTable(path), count(offersTo(path))};
    }

    bool mayBeRow(uint32_t path) const {
        if (m_hasTables)
            return m_paths[path].isTable;
        return m_isField[path] ? m_paths[path].repeats && m_paths[path].above == 0
                               : !m_isMark[path] && !m_paths[path].below.empty() && !holdsOwnGroups(path);
    }
    bool holdsOwnGroups(uint32_t path) const {
        return std::ranges::any_of(m_paths[path].below, [this](uint32_t below) { return isOwnGroup(below); });
    }

    // Of those that fit alike the outermost: an order is one row, however many parts it has.
    uint32_t findRow() const {
        uint32_t best = kNone, rival = kNone, named = kNone;
        Fit most, mostNamed;
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            const Fit fit = mayBeRow(path) ? fitOf(path) : Fit();
            if (fit > most) {
                most = fit;
                best = path;
                rival = kNone;
            } else if (fit == most && best != kNone && !isInside(path, best)) {
                rival = path;
            }
            if (fit.isNamed && fit > mostNamed && (isOfList(path) || m_hasTables)) {
                mostNamed = fit;
                named = path;
            }
        }
        const Fit root = m_hasTables ? Fit() : fitOf(0); // what it says is mostly about the document
        if (root.alone > most.alone || (root.isNamed && named == kNone && root.alone > 0))
            best = named = 0;
        if (best == kNone || isPlaceOfRowsEmpty(best))
            return kNone;
        if (named != kNone && named != best && (m_hasTables || isInside(best, named)))
            return named;
        if (named != kNone && !isInside(named, best))
            rival = named;
        if (rival == kNone && named != best && !most.isNamed)
            rival = otherRowAround(best);
        if (rival != kNone && named != best)
            refuse({best, rival});
        return innermostIn(best);
    }

    // {"orders": [], "total": 0}: nobody stands there, and what is said around is no order.
    bool isPlaceOfRowsEmpty(uint32_t row) const {
        bool isEmpty = false;
        for (uint32_t path = 1; path < m_paths.size() && (row == 0 || !isOfList(row)); ++path) {
            const RFFilePath& element = m_paths[path];
            const bool isNamed = !element.isAttribute && m_names.isLikeTable(path),
                       isFilled = element.hasText || element.hasElements || element.hasAttributes ||
                                  m_names.column(path) != kNoColumn;
            if (isNamed && isFilled)
                return false;
            isEmpty |= !isFilled && (isNamed || element.saysNothing);
        }
        return isEmpty;
    }

    // The only customer of an order fits best, and the order has what the customer lacks. Or a product in [...] has
    // variants, which have all that it has: neither is called anything that tells.
    uint32_t otherRowAround(uint32_t row) const {
        const Offers offers = offersOf(row, Taker::itself);
        uint32_t around = m_paths[row].above;
        const auto isOutermost = [&] { return m_paths[around].above == 0 || around == 0; };
        while (around != 0 && !(isOfList(row) ? isOutermost() : m_isThing[around]))
            around = m_paths[around].above;
        size_t shared = 0, own = 0;
        bool hasIdentity = false;
        for (const uint32_t field : m_paths[around].below) {
            hasIdentity |= isIdentity(field);
            if (m_isField[field] && m_names.column(field) != kNoColumn && !isIdentity(field))
                ++(offers.contains(m_names.column(field)) ? shared : own);
        }
        if (isOfList(row))
            return m_paths[around].saysNothing && hasIdentity && shared > 0 && own == 0 ? around : kNone;
        return own > 0 ? around : kNone;
    }

    [[noreturn]] void refuse(std::initializer_list<uint32_t> rows) const {
        std::vector<std::u16string> names;
        std::u16string way = u". Save one alone";
        for (const uint32_t row : rows) {
            names.push_back(m_paths[row].name.empty() ? u"the outermost" : m_paths[row].name);
            if (m_paths[row].saysNothing)
                way += u", or name the file after the table";
        }
        throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, (m_hasTables ? u"it has the rows of several tables: "
                                                                 : u"it has several lists of rows with such names: ") +
                                                        rfListOfNames(names) + way);
    }

    // Where all that fits stands further in, the records are there: not each customer has an order. The id of a bank's
    // statement is not that of the only payment in it.
    uint32_t innermostIn(uint32_t row) const {
        const bool isAlone = row != 0 && !isOfList(row);
        uint32_t inner = kNone;
        for (const auto& [column, offer] : offersOf(row, Taker::itself)) {
            const uint32_t field = offer.fields[0];
            if (offer.isOpen || (isAlone && m_paths[field].above == row && isIdentity(field)))
                continue;
            if (inner == kNone)
                inner = field == row ? row : m_paths[field].above;
            while (!isInside(field, inner))
                inner = m_paths[inner].above;
        }
        for (uint32_t path = inner; path != kNone && path != row; path = m_paths[path].above)
            if (m_isThing[path] || m_isField[path] || holdsRecord(path))
                inner = m_paths[path].above;
        return inner == kNone ? row : inner;
    }

    // ---- What is read, and what is told ----

    std::u16string nameOf(uint32_t path, bool withGroup) const {
        const std::u16string &name = m_paths[path].name, &group = m_paths[m_paths[path].above].name;
        return withGroup && !group.empty() ? group + u' ' + name : name;
    }

    void read(uint32_t path, size_t number, RFRowPaths& found) const {
        found.fields[path] = uint32_t(number);
        for (; path != kNone; path = m_paths[path].above)
            found.isRead[path] = true;
    }

    // Those around the row come first, as in the document.
    void readOffers(const Offers& offers, RFNameList& names, RFRowPaths& found) const {
        std::map<std::pair<bool, uint32_t>, const Offer*> inOrder;
        for (const auto& [column, offer] : offers)
            for (const uint32_t field : offer.fields)
                inOrder[{offer.distance < kAround, field}] = &offer;
        for (const auto& [place, offer] : inOrder) {
            const uint32_t first = offer->fields[0]; // a day and a moment fill one column in turn
            if (found.fields[place.second] == kNone)
                read(place.second, names.numberOf(offer->isCalled ? m_names.called(first) : m_paths[first].name),
                     found);
        }
    }

    // <Amt>5</Amt><CdtDbtInd>DBIT</CdtDbtInd>: whether an amount was taken is said beside it, or around.
    void readSides(const Offers& offers, RFNameList& names, RFRowPaths& found) const {
        for (const auto& [column, offer] : offers)
            for (uint32_t path = offer.fields[0]; path != 0; path = m_paths[path].above)
                for (const uint32_t beside : m_paths[m_paths[path].above].below)
                    if (m_isField[beside] && m_paths[beside].hasText && m_paths[beside].isSide &&
                        m_names.column(beside) == kNoColumn && found.fields[beside] == kNone)
                        read(beside, names.numberOf(nameOf(beside, !isInside(beside, found.row))), found);
    }

    // <Ntry><Amt>9</Amt><CdtDbtInd>DBIT</CdtDbtInd><TxDtls><Amt>4</Amt></TxDtls><TxDtls>...
    void readEntry(const Offers& offers, RFRowPaths& found) const {
        const auto isSide = [this](uint32_t field) { return m_isField[field] && m_paths[field].isSide; };
        uint32_t entry = found.row;
        while (entry != 0 && (entry == found.row || std::ranges::none_of(m_paths[entry].below, isSide)))
            entry = m_paths[entry].above;
        for (const uint32_t field : m_paths[entry].below) {
            const auto offer = offers.find(m_isField[field] ? m_names.column(field) : kNoColumn);
            if (entry == 0 || offer == offers.end() || !m_known.isAmount(offer->first))
                continue;
            found.entry = entry;
            found.isOfEntry[field] = true;
            read(field, found.fields[offer->second.fields[0]], found);
        }
    }

    // Groups by their name alone. What a database says besides is about its tables.
    void listOthers(uint32_t around, RFRowPaths& found) const {
        for (const uint32_t path : m_paths[around].below)
            if (found.isRead[path] || (found.row != kNone && isInside(found.row, path)))
                listOthers(path, found);
            else if (!m_isMark[path] && !(m_hasTables && !m_paths[path].isTable) &&
                     !(around == 0 && m_paths[path].isAttribute))
                found.leftOut.push_back(nameOf(path, around != found.row && around != 0));
    }

    // What fits a column by its own name or by that of its group, where nothing else does. A key is the database's to
    // fill.
    void listForeign(const Offers& filled, RFRowPaths& found) const {
        std::map<int, std::vector<uint32_t>> fields;
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            const uint32_t group = m_paths[path].above;
            if (!m_isField[path] || found.fields[path] != kNone || m_paths[group].name.empty())
                continue;
            for (const int column : {m_names.column(path), m_names.calledColumn(path), m_names.column(group)})
                if (column > 0 && !filled.contains(column) && !m_known.isKey(column) && mayBelongTo(found.row, group)) {
                    fields[column].push_back(path);
                    break;
                }
        }
        for (auto& [column, paths] : fields) {
            std::ranges::stable_partition(paths, [&](uint32_t path) { return isInside(path, found.row); });
            constexpr size_t kMostTold = 8;
            found.foreign[column] = {namesOf(std::span(paths).first(std::min(paths.size(), kMostTold))),
                                     isOnceIn(found.row, paths[0])};
        }
    }

    // It is in the row, or there is one for all rows.
    bool mayBelongTo(uint32_t row, uint32_t group) const { return isInside(group, row) || isOnceIn(row, group); }
    bool isOnceIn(uint32_t row, uint32_t path) const {
        for (; !isInside(row, path); path = m_paths[path].above)
            if (m_paths[path].repeats)
                return false;
        return true;
    }

    // Each with the nearest group that tells it apart: both cities stand in an address, one of them of the seller.
    std::vector<std::u16string> namesOf(std::span<const uint32_t> fields) const {
        constexpr int kFarthest = 4;
        const auto nameWithGroup = [this](uint32_t field, int level) {
            uint32_t group = field;
            for (; level > 0 && group != 0; --level)
                group = m_paths[group].above;
            return m_paths[group].name + u' ' + m_paths[field].name;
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

    const std::vector<RFFilePath>& m_paths;
    const RFNamedRows::Columns& m_known;
    const RFPathNames m_names;
    const bool m_hasTables;
    const std::u16string m_groupMark = m_paths[0].name + u"_group";

    // By path
    std::vector<bool> m_isField = std::vector<bool>(m_paths.size()), m_isMark = m_isField, m_isThing = m_isField;
    std::vector<std::set<int>> m_filled = std::vector<std::set<int>>(m_paths.size()); // columns, by its own fields
    std::vector<Offers> m_inner = std::vector<Offers>(m_paths.size());                // of the groups in it
    std::vector<Offers> m_inwards;                                                    // to the rows in it
};

} // namespace

RFRowPaths rfFindRows(const RFFilePaths& paths, const RFNamedRows::Columns& columns) {
    return paths.all.empty() ? RFRowPaths() : RowFinder(paths, columns).find();
}
