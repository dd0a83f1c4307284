#include "rf/output/import/named/file_paths.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/name_mapping.h"
#include "rf/output/import/named/sparse_row.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

// "orders" and "order", in any language: a list is called like what it holds, but for the ending.
bool isListOf(std::u16string_view list, std::u16string_view one) {
    constexpr size_t kShortest = 3, kLongestEnding = 3;
    const size_t stem = one.size() - 1;
    return one.size() >= kShortest && list.size() >= one.size() && list.size() <= stem + kLongestEnding &&
           ShrEqualsIgnoringCase(list.substr(0, stem), one.substr(0, stem));
}

// "order" of "orders", in whatever language that goes.
std::vector<std::u16string> singularsOf(const std::u16string& list) {
    constexpr size_t kShortest = 3, kLongestEnding = 2;
    std::vector<std::u16string> singulars = {list};
    if (list.ends_with(u"ies"))
        singulars.push_back(list.substr(0, list.size() - 3) + u'y');
    for (size_t length = list.size(); length > kShortest && list.size() - length < kLongestEnding;)
        singulars.push_back(list.substr(0, --length));
    return singulars;
}

bool namesItsRecord(std::u16string_view field) {
    const std::u16string plain = rfPlainName(field);
    return plain == u"id" || plain == u"name";
}

// Services that keep records of any kind put what is in them beside what they say of each, such as its id.
bool holdsRecord(std::u16string_view group) {
    return group == u"attributes" || group == u"properties" || group == u"_source";
}

// A record is an element of a list, or what says by itself which one it is: the customer in an order has an id or a
// name. Any other group is a part of the record around it, as an address is. A column takes what its row has, and else
// what a record around several rows says of them all. What lies in other records has to be called by its group:
// "customer name".
class RowFinder {
public:
    RowFinder(const std::vector<RFFilePath>& paths, const RFNamedRows::Columns* columns)
        : m_paths(paths), m_hasTables(std::ranges::any_of(paths, &RFFilePath::isTable)), m_known(columns),
          m_table(columns ? columns->table : u"") {
        findColumns();
        for (uint32_t path = 1; path < paths.size(); ++path) {
            const uint32_t above = paths[path].above;
            m_isMark[path] = !paths[path].isAttribute && (m_isMark[above] || m_isField[above]);
            m_isField[path] = !m_isMark[path] && holdsValue(path);
            if (m_isField[path] && isKnown(path))
                m_fields[above].push_back(path);
        }
        for (uint32_t path = 1; path < paths.size(); ++path)
            m_isRecord[path] = !m_isMark[path] && !paths[path].below.empty() && isRecord(path);
        for (uint32_t path = uint32_t(paths.size()) - 1; path > 0; --path) {
            if (!m_fields[path].empty() || !m_groups[path].empty())
                m_groups[paths[path].above].push_back(path);
            m_leadsToCalled[paths[path].above] = m_leadsToCalled[paths[path].above] || m_leadsToCalled[path];
        }
        for (std::vector<uint32_t>& groups : m_groups)
            std::ranges::stable_partition(groups, [this](uint32_t group) { return m_leadsToCalled[group]; });
    }

    RFRowPaths find() {
        RFRowPaths found{.row = isWithoutRows() ? kNone
                                : m_isByPlace   ? rowByPlace()
                                                : bestRow(),
                         .fields = std::vector(m_paths.size(), kNone),
                         .isRead = std::vector<bool>(m_paths.size())};
        RFNameList names, leftOut;
        if (found.row == kNone) {
            for (uint32_t path = 1; path < m_paths.size(); ++path)
                if (isField(path) && isKnown(path) && m_paths[path].hasText)
                    leftOut.numberOf(m_paths[path].name);
            found.distant.unread = std::move(leftOut.names);
            return found;
        }
        std::vector<Source> sources = nearestOf(sourcesOf(found.row));
        std::ranges::sort(sources, {}, [](const Source& source) { return std::pair(!source.isShared(), source.path); });
        std::set<int> filled;
        for (const Source& source : sources) {
            const std::u16string &own = m_paths[source.path].name,
                                 &name = source.isCalled ? m_calls[source.path].name : own;
            read(source.path, names.numberOf(name), found);
            filled.insert(source.column);
            if (name != own || m_isByPlace || isGroupName(found.row))
                continue;
            if (source.isShared())
                found.distant.shared.push_back(name);
            else if (source.distance > 1)
                found.distant.inner.push_back(nameOf(source.path, 1));
        }
        addOthers(0, found.row == 0, found, names, leftOut);
        if (!m_isByPlace)
            addForeign(filled, found);
        found.names = std::move(names.names);
        found.distant.unread = std::move(leftOut.names);
        return found;
    }

private:
    struct Source {
        uint32_t path;
        int column;
        bool isCalled; // by more than its own name
        int distance;  // from the row: of several for one column the nearest counts
        bool isShared() const { return distance >= kAround; }
    };
    // Columns that a record fills: with its own fields, and with those of the records around it.
    struct Fit {
        bool isNamed = false; // like the table
        bool hasKey = false;  // of the table, and not just an "id", which others have as well
        size_t own = 0, all = 0;
        auto operator<=>(const Fit&) const = default;
    };
    static constexpr int kAround = 1 << 10;

    void findColumns() {
        RFNameList names;
        for (uint32_t path = 0; path < m_paths.size(); ++path) {
            names.numberOf(m_paths[path].name);
            for (const std::u16string& call : callsFor(path))
                names.numberOf(call);
        }
        const std::vector<int> found = m_known ? m_known->find(names.names) : std::vector<int>();
        m_isByPlace = std::ranges::all_of(found, [](int column) { return column == kNoColumn; });
        for (uint32_t path = 0; path < m_paths.size(); ++path) {
            const size_t own = names.numberOf(m_paths[path].name);
            m_columns[path] = m_isByPlace ? int(own) : found[own];
            if (m_isByPlace)
                continue;
            if (m_columns[path] >= 0 && hasNameOfGroup(path))
                m_calls[path] = {m_columns[path], m_paths[path].name};
            for (const std::u16string& call : callsFor(path))
                if (const int column = found[names.numberOf(call)]; column >= 0 && !isCalled(path))
                    m_calls[path] = {column, call};
        }
        for (uint32_t path = 0; path < m_paths.size(); ++path)
            m_leadsToCalled[path] = isCalled(path);
    }

    // The names that a column may have for it, besides its own: the "customer name" of a customer, the "order id" of
    // one of the "orders", and "customer" itself for the only thing that is said of one.
    std::vector<std::u16string> callsFor(uint32_t path) const {
        const uint32_t group = m_paths[path].above, outer = group == kNone ? kNone : m_paths[group].above;
        std::vector<std::u16string> calls;
        if (group == kNone || titleOf(group).empty())
            return calls;
        for (const std::u16string& name : singularsOf(titleOf(group)))
            calls.push_back(name + u' ' + m_paths[path].name);
        if (outer != kNone && !titleOf(outer).empty())
            calls.push_back(titleOf(outer) + u' ' + calls[0]);
        if (m_paths[group].below.size() == 1 && !m_paths[group].repeats && !namesItsRecord(titleOf(group)))
            calls.push_back(titleOf(group));
        return calls;
    }
    bool isCalled(uint32_t path) const { return m_calls[path].column != kNoColumn; }
    const std::u16string& titleOf(uint32_t path) const {
        return m_paths[path].title.empty() ? m_paths[path].name : m_paths[path].title;
    }

    // The order_no of an order is called by its group already.
    bool hasNameOfGroup(uint32_t path) const {
        const uint32_t group = m_paths[path].above;
        const std::u16string name = rfPlainName(m_paths[path].name);
        return group != kNone && !titleOf(group).empty() &&
               std::ranges::any_of(singularsOf(rfPlainName(titleOf(group))),
                                   [&](const std::u16string& one) { return name.starts_with(one); });
    }

    bool isKnown(uint32_t path) const { return m_columns[path] != kNoColumn || isCalled(path); }
    bool isField(uint32_t path) const { return m_isField[path]; }

    // With those of the groups around it: "customer name".
    std::u16string nameOf(uint32_t path, int groups = 0) const {
        std::u16string name = m_paths[path].name;
        for (; groups > 0 && (path = m_paths[path].above) != kNone && !m_paths[path].name.empty(); --groups)
            name = m_paths[path].name + u' ' + name;
        return name;
    }

    bool isInside(uint32_t path, uint32_t other) const {
        while (path != kNone && path != other)
            path = m_paths[path].above;
        return path == other;
    }

    // "sales_group1", as we write the groups of sales: the innermost are the rows, also when they are empty.
    bool isGroupName(uint32_t path) const { return m_paths[path].name.starts_with(m_groupMark); }
    bool hasGroups(uint32_t path) const {
        return std::ranges::any_of(m_paths[path].below, [this](uint32_t below) { return isGroupName(below); });
    }

    // A text may have marks in it: <name>Chair<br/>red</name>.
    bool holdsValue(uint32_t path) const {
        const RFFilePath& element = m_paths[path];
        if (element.isWhole || element.isTable || isGroupName(path))
            return element.isWhole;
        return element.hasElements ? element.hasText && isKnown(path) : element.hasText || !element.hasAttributes;
    }

    // Lists of XML may have one element alone: <items><item>...</item></items>.
    bool isOfList(uint32_t path) const {
        const RFFilePath& element = m_paths[path];
        return element.repeats || isGroupName(path) || isListOf(m_paths[element.above].name, element.name);
    }

    bool isRecord(uint32_t path) const {
        if (m_hasTables)
            return m_paths[path].isTable;
        if (isOfList(path) || m_isByPlace)
            return isOfList(path);
        const bool isPart = holdsRecord(m_paths[path].name);
        const auto names = [&](uint32_t field) {
            return (namesItsRecord(m_paths[field].name) && (!isPart || rfPlainName(m_paths[field].name) == u"id")) ||
                   (m_fields[path].size() > 1 && isField(field) && m_columns[field] > 0 &&
                    m_known->isKey(m_columns[field]));
        };
        return (isNamedLikeTable(path) && !m_fields[path].empty()) || std::ranges::any_of(m_paths[path].below, names) ||
               repeatsFieldAround(path);
    }

    // <group><price>5</price><article><price>7</price>...: they are two records.
    bool repeatsFieldAround(uint32_t path) const {
        for (uint32_t around = path; around != 0 && (around == path || !m_isRecord[around]);) {
            around = m_paths[around].above;
            for (const uint32_t field : m_fields[path])
                for (const uint32_t other : m_fields[around])
                    if (m_columns[field] != kNoColumn && m_columns[field] == m_columns[other])
                        return true;
        }
        return false;
    }

    std::vector<Source> sourcesOf(uint32_t row) const {
        std::vector<Source> sources;
        if (isField(row) && m_columns[row] != kNoColumn)
            sources.push_back({row, m_columns[row], false, 0});
        addSources(sources, row, kNone, 1, true);
        bool isOfAll = true; // a customer is none of the rows of its order
        for (uint32_t inner = row, distance = kAround; inner != 0 && !m_hasTables; ++distance) {
            const uint32_t around = m_paths[inner].above;
            isOfAll &= around != 0 && (isOfList(inner) || !m_isRecord[inner]);
            addSources(sources, around, inner, int(distance), isOfAll);
            inner = around;
        }
        return sources;
    }

    // Of an element and of the groups in it, up to the next records. Those have to be called.
    void addSources(std::vector<Source>& sources, uint32_t element, uint32_t except, int distance, bool isOwn) const {
        struct Group {
            uint32_t path;
            int distance;
            bool isOwn;
        };
        const bool isShared = distance >= kAround, takesNames = !isShared || m_isByPlace || isGroupName(except);
        std::vector<Group> groups = {{element, distance, isOwn}};
        for (size_t i = 0; i < groups.size(); ++i) {
            const Group group = groups[i];
            for (const uint32_t field : m_fields[group.path]) {
                if (m_paths[field].repeats && (isShared || group.path == 0))
                    continue;
                const bool fits = group.isOwn && m_columns[field] != kNoColumn &&
                                  (takesNames || !namesItsRecord(m_paths[field].name));
                if (isCalled(field) && (i > 0 || isShared || !fits))
                    sources.push_back({field, m_calls[field].column, true, group.distance});
                else if (fits)
                    sources.push_back({field, m_columns[field], false, group.distance});
            }
            for (const uint32_t inner : m_groups[group.path])
                if (isShared && !m_leadsToCalled[inner])
                    break;
                else if (inner != except && !m_paths[inner].repeats)
                    groups.push_back({inner, group.distance + 1, group.isOwn && !isShared && !m_isRecord[inner]});
        }
    }

    // Where two groups are as near, such as the addresses of an order, neither is certain.
    std::vector<Source> nearestOf(std::vector<Source> sources) const {
        struct Nearest {
            int distance;
            uint32_t group;
            bool isUnclear = false;
        };
        std::map<int, Nearest> nearest; // by column
        for (const auto& [path, column, isCalled, distance] : sources) {
            const uint32_t group = m_paths[path].above;
            Nearest& known = nearest.try_emplace(column, distance, group).first->second;
            if (distance < known.distance)
                known = {distance, group};
            known.isUnclear |= distance == known.distance && group != known.group;
        }
        std::erase_if(sources, [&](const Source& source) {
            const Nearest& known = nearest.at(source.column);
            return source.distance > known.distance || known.isUnclear;
        });
        return sources;
    }

    Fit fitOf(uint32_t row) const {
        std::set<int> own, all;
        bool hasKey = false;
        for (const Source& source : nearestOf(sourcesOf(row))) {
            all.insert(source.column);
            if (source.isShared())
                continue;
            own.insert(source.column);
            hasKey |= source.column > 0 && m_known->isKey(source.column) && !namesItsRecord(m_paths[source.path].name);
        }
        return {!own.empty() && isNamedLikeTable(row), hasKey, own.size(), all.size()};
    }

    // The "items" of an order are what a table "order_items" holds.
    bool isNamedLikeTable(uint32_t path) const {
        if (m_paths[path].isTable)
            return ShrEqualsIgnoringCase(m_paths[path].name, m_table);
        const std::u16string name = rfPlainName(titleOf(path));
        return std::ranges::any_of(std::array{m_table, m_table.substr(m_table.rfind(u'_') + 1)},
                                   [&](const std::u16string& table) {
                                       const std::u16string plain = rfPlainName(table);
                                       return isListOf(plain, name) || isListOf(name, plain);
                                   });
    }

    // {"orders": [], "total": 0}: the table's rows have a place, and nobody stands there. What is said around it is
    // none of them, unless more of it fits than a number that they share, as of a remark without remarks to it.
    bool isWithoutRows() const {
        uint32_t empty = kNone;
        for (uint32_t path = 1; path < m_paths.size() && m_known; ++path) {
            const RFFilePath& element = m_paths[path];
            const bool isNamed = !element.isAttribute && isNamedLikeTable(path),
                       isFilled = element.hasText || element.hasElements || element.hasAttributes || isKnown(path);
            if (isNamed && isFilled)
                return false;
            if (!isFilled && (isNamed || element.saysNothing))
                empty = path;
        }
        if (empty == kNone)
            return false;
        const uint32_t around = m_paths[empty].above;
        const size_t least = hasName(around) ? 1 : around != 0 && isOfList(around) ? 2 : SIZE_MAX;
        return ownColumnsOf(around).size() < least;
    }

    bool hasName(uint32_t record) const {
        return std::ranges::any_of(m_paths[record].below,
                                   [this](uint32_t field) { return namesItsRecord(m_paths[field].name); });
    }

    // Of a record's own fields, but for what each record has.
    std::set<int> ownColumnsOf(uint32_t record) const {
        std::set<int> columns;
        for (const uint32_t field : m_fields[record])
            if (m_columns[field] != kNoColumn && !namesItsRecord(m_paths[field].name))
                columns.insert(m_columns[field]);
        return columns;
    }

    bool mayBeRow(uint32_t path) const {
        return (m_isRecord[path] && !hasGroups(path)) ||
               (isField(path) && m_paths[path].repeats && m_paths[path].above == 0);
    }

    // The outermost of those that fit alike: an order is one row, however many parts it has.
    uint32_t bestRow() const {
        uint32_t best = kNone, rival = kNone;
        Fit most;
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            if (!mayBeRow(path))
                continue;
            const Fit fit = fitOf(path);
            if (fit > most) {
                most = fit;
                best = path;
                rival = kNone;
            } else if (fit == most && best != kNone && !isInside(path, best)) {
                rival = path;
            }
        }
        // What the root says is mostly about the document.
        if (const Fit root = fitOf(0); !m_hasTables && root.own > most.own && root.isNamed >= most.isNamed)
            return innermostIn(0);
        if (best == kNone)
            return rowByPlace();
        if (rival == kNone && !most.isNamed && !isOfList(best))
            rival = otherRecordAround(best);
        if (rival == kNone && !most.isNamed)
            rival = namelessLike(best);
        if (rival != kNone)
            refuse({best, rival});
        return innermostIn(best);
    }

    // Where a record and the one around it have fields that the other lacks, either may be the row.
    uint32_t otherRecordAround(uint32_t row) const {
        std::vector<int> own;
        for (const Source& source : sourcesOf(row))
            own.push_back(source.column);
        uint32_t around = m_paths[row].above;
        while (around != 0 && !m_isRecord[around])
            around = m_paths[around].above;
        return std::ranges::any_of(m_fields[around],
                                   [&](uint32_t field) {
                                       return m_columns[field] != kNoColumn &&
                                              std::ranges::count(own, m_columns[field]) == 0;
                                   })
                   ? around
                   : kNone;
    }

    // The records of [...] are called like nothing. Where each is one by itself, as a product is, and others in it have
    // all that fits of it as well, either may be the rows.
    uint32_t namelessLike(uint32_t row) const {
        uint32_t outermost = row;
        while (m_paths[outermost].above != 0)
            outermost = m_paths[outermost].above;
        const std::set<int> columns = ownColumnsOf(outermost), others = ownColumnsOf(row);
        const bool isAlike = outermost != row && m_paths[outermost].saysNothing && hasName(outermost) &&
                             !columns.empty() && std::ranges::includes(others, columns);
        return isAlike ? outermost : kNone;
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
        for (const Source& source : nearestOf(sourcesOf(row))) {
            const bool isName = m_paths[source.path].above == row && namesItsRecord(m_paths[source.path].name);
            if (source.isShared() || (isAlone && isName))
                continue;
            if (inner == kNone)
                inner = source.path == row ? row : m_paths[source.path].above;
            while (!isInside(source.path, inner))
                inner = m_paths[inner].above;
        }
        for (uint32_t path = inner; path != kNone && path != row; path = m_paths[path].above)
            if (m_isRecord[path] || isField(path) || holdsRecord(m_paths[path].name))
                inner = m_paths[path].above;
        return inner == kNone ? row : inner;
    }

    // The most numerous children of the root, or of what only holds others.
    uint32_t rowByPlace() const {
        if (m_hasTables) {
            std::vector<uint32_t> tables;
            for (uint32_t path = 1; path < m_paths.size(); ++path)
                if (m_paths[path].isTable)
                    tables.push_back(path);
            return tables.size() == 1 ? tables[0] : (refuse({tables[0], tables[1]}), kNone);
        }
        for (uint32_t row = 0;;) {
            uint32_t next = kNone;
            for (const uint32_t below : m_paths[row].below)
                if ((!isField(below) || m_paths[below].repeats) &&
                    (next == kNone || m_paths[below].count > m_paths[next].count))
                    next = below;
            const bool holdsOthers = row == 0 || hasGroups(row) ||
                                     (!isField(row) && std::ranges::none_of(m_paths[row].below, [this](uint32_t below) {
                                         return isField(below);
                                     }));
            if (!holdsOthers || next == kNone)
                return row;
            row = next;
        }
    }

    void read(uint32_t path, size_t number, RFRowPaths& found) const {
        found.fields[path] = uint32_t(number);
        for (; path != kNone; path = m_paths[path].above)
            found.isRead[path] = true;
    }

    // Fields of the row that no column has, then what stands beside it, and the lists in it. What a database says
    // besides is about its tables.
    void addOthers(uint32_t around, bool isOwn, RFRowPaths& found, RFNameList& names, RFNameList& leftOut) const {
        for (const uint32_t path : m_paths[around].below) {
            const bool isInRow = path == found.row || (isOwn && !m_isRecord[path] && !m_paths[path].repeats);
            const bool isRead = isInRow || found.isRead[path] || isInside(found.row, path);
            if (m_isMark[path] || (m_hasTables && !isRead && !m_paths[path].isTable))
                continue;
            if (isField(path) && isOwn && !isKnown(path)) {
                const size_t number = names.numberOf(nameOf(path, around == found.row ? 0 : 1));
                if (m_paths[path].hasText && m_paths[path].isSide) // of the amount beside it
                    read(path, number, found);
            } else if (!isRead && (around != 0 || !m_paths[path].isAttribute)) {
                leftOut.numberOf(nameOf(path, isInside(found.row, around) ? 0 : 1));
            }
            if (isRead)
                addOthers(path, isInRow, found, names, leftOut);
        }
    }

    // What fits a column by its own name or by that of its group, where nothing else does. A key is the database's to
    // fill.
    void addForeign(const std::set<int>& filled, RFRowPaths& found) const {
        const auto isMissing = [&](int column) {
            return column > 0 && !filled.contains(column) && !m_known->isKey(column);
        };
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            uint32_t group = m_paths[path].above;
            if (!isField(path) || found.fields[path] != kNone || m_paths[group].name.empty() ||
                (!isMissing(m_columns[path]) && !isMissing(m_columns[group])))
                continue;
            while (!isInside(found.row, group) && !m_paths[group].repeats)
                group = m_paths[group].above;
            if (isInside(found.row, group))
                found.distant.foreign[isMissing(m_columns[path]) ? m_columns[path] : m_columns[m_paths[path].above]]
                    .push_back(nameOf(path, 1));
        }
    }

    const std::vector<RFFilePath>& m_paths;
    const std::u16string m_groupMark = m_paths[0].name + u"_group";
    const bool m_hasTables;
    const RFNamedRows::Columns* const m_known; // none where the places of the elements tell
    const std::u16string m_table;
    bool m_isByPlace = false;

    // All by path
    struct Call {
        int column = kNoColumn;
        std::u16string name;
    };
    std::vector<int> m_columns = std::vector(m_paths.size(), kNoColumn); // by its own name
    std::vector<Call> m_calls = std::vector<Call>(m_paths.size());       // by more than that
    std::vector<std::vector<uint32_t>> m_fields = std::vector<std::vector<uint32_t>>(m_paths.size()); // that fit
    std::vector<std::vector<uint32_t>> m_groups = m_fields;                                           // with such
    std::vector<bool> m_isField = std::vector<bool>(m_paths.size()), m_isMark = m_isField, m_isRecord = m_isField,
                      m_leadsToCalled = m_isField;
};

} // namespace

uint32_t RFFilePaths::find(uint32_t above, std::u16string_view name, bool isAttribute) {
    std::u16string key = {char16_t(above >> 16), char16_t(above), isAttribute ? u'@' : u'/'};
    const auto [found, isNew] = m_numbers.try_emplace(key.append(name), uint32_t(all.size()));
    if (!isNew)
        return found->second;
    RFFilePath path{.name = std::u16string(name), .above = above, .isAttribute = isAttribute};
    if (above != RFFilePath::kNone) {
        path.place = uint32_t(all[above].below.size());
        all[above].below.push_back(found->second);
    }
    all.push_back(std::move(path));
    return found->second;
}

RFRowPaths rfFindRows(const RFFilePaths& paths, const RFNamedRows::Columns* columns) {
    return paths.all.empty() ? RFRowPaths() : RowFinder(paths.all, columns).find();
}
