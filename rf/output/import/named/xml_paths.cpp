#include "rf/output/import/named/xml_paths.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/name_mapping.h"
#include "rf/output/import/named/sparse_row.h"

#include <algorithm>
#include <climits>
#include <map>

namespace {

constexpr uint32_t kNone = RFXmlPath::kNone;

// Only what the names of elements cannot say stands in such attributes.
bool isAboutXml(std::string_view attribute) {
    return attribute.starts_with("xml") || attribute.starts_with("xsi:");
}

// Databases write <field name="price">7.50</field> where others have an element for each column.
bool isFieldOfDatabase(std::string_view name, std::span<const ShrXmlListener::Attribute> attributes) {
    const auto isOwn = [](const auto& attribute) { return !isAboutXml(attribute.name); };
    return (name == "field" || name == "column") && std::ranges::count_if(attributes, isOwn) == 1 &&
           std::ranges::find_if(attributes, isOwn)->name == "name";
}

class RowFinder {
public:
    RowFinder(const std::vector<RFXmlPath>& paths, const RFNamedRows::ColumnsOf& columnsOf)
        : m_paths(paths), m_hasTables(std::ranges::any_of(paths, &RFXmlPath::isTable)) {
        RFNameList names;
        std::vector<size_t> numbers;
        for (const RFXmlPath& path : paths)
            numbers.push_back(names.numberOf(ShrFromUtf8(path.name)));
        const std::vector<int> columns = columnsOf ? columnsOf(names.names) : std::vector<int>();
        m_isByPlace = std::ranges::all_of(columns, [](int column) { return column == RFNamedRows::kNoColumn; });
        for (const size_t number : numbers)
            m_columns.push_back(m_isByPlace ? int(number) : columns[number]);
        m_fields.resize(paths.size());
        m_isField.resize(paths.size());
        for (uint32_t path = 1; path < paths.size(); ++path)
            if ((m_isField[path] = holdsValue(path)))
                m_fields[paths[path].above].push_back(path);
    }

    RFXmlRowPaths find() {
        RFXmlRowPaths found{.row = m_isByPlace ? rowByPlace() : bestRow(),
                            .fields = std::vector(m_paths.size(), kNone)};
        std::vector<Source> sources = nearestOf(sourcesOf(found.row, m_fields));
        std::erase_if(sources, [this](const Source& source) { return source.isShared() && !isKnown(source.path); });
        std::ranges::sort(sources, {}, [](const Source& source) { return std::pair(!source.isShared(), source.path); });
        RFNameList names, leftOut;
        for (const Source& source : sources) {
            const size_t number = names.numberOf(nameOf(source.path));
            if (isKnown(source.path))
                found.fields[source.path] = uint32_t(number);
            if (source.isShared() && !isGroupName(found.row))
                found.shared.push_back(nameOf(source.path));
            m_columns[source.path] = kTold;
            for (uint32_t around = source.path; around != kNone; around = m_paths[around].above)
                m_recordsAround[around] = kNone; // it belongs to the row
        }
        addLeftOut(0, found.row, leftOut);
        found.names = std::move(names.names);
        found.leftOut = std::move(leftOut.names);
        return found;
    }

private:
    // Columns that a list fills: with its own fields, and with those of the groups around it.
    struct Fit {
        size_t own = 0, all = 0;
        auto operator<=>(const Fit&) const = default;
    };
    struct Source {
        uint32_t path;
        int distance; // from the record: of several with one name the nearest counts
        bool isShared() const { return distance >= kAround; }
    };
    static constexpr int kAround = 2 * kXmlDepthLimit, kTold = INT_MAX;
    using Fields = std::vector<std::vector<uint32_t>>; // by the path around them

    bool isKnown(uint32_t path) const { return m_columns[path] != RFNamedRows::kNoColumn; }
    std::u16string nameOf(uint32_t path) const { return ShrFromUtf8(m_paths[path].name); }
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
        const RFXmlPath& element = m_paths[path];
        if (element.isTable || isGroupName(path))
            return false;
        return element.hasElements ? element.hasText && isKnown(path) : element.hasText || !element.hasAttributes;
    }

    bool isField(uint32_t path) const { return m_isField[path]; }

    // Its own fields, those of single elements in it, and those of the groups around it. What the root says is about
    // the document.
    std::vector<Source> sourcesOf(uint32_t row, const Fields& fields) const {
        std::vector<Source> sources;
        if (isField(row))
            sources.push_back({row, 0});
        std::vector<Source> inside = {{row, 1}};
        for (size_t i = 0; i < inside.size(); ++i) {
            const auto [element, distance] = inside[i];
            for (const uint32_t field : fields[element])
                if (m_paths[field].isAttribute || !(row == 0 ? m_paths[field].repeats : isField(row)))
                    sources.push_back({field, distance});
            for (const uint32_t below : m_paths[element].below)
                if (row != 0 && !isField(row) && !isField(below) && !m_paths[below].repeats)
                    inside.push_back({below, distance + 1});
        }
        int distance = kAround;
        for (uint32_t around = m_paths[row].isTable || row == 0 ? 0 : m_paths[row].above; around != 0;
             around = m_paths[around].above, ++distance)
            for (const uint32_t field : fields[around])
                if (!m_paths[field].repeats)
                    sources.push_back({field, distance});
        return sources;
    }

    std::vector<Source> nearestOf(std::vector<Source> sources) const {
        std::map<int, int> nearest; // by column
        for (const auto& [path, distance] : sources) {
            int& known = nearest.try_emplace(m_columns[path], distance).first->second;
            known = std::min(known, distance);
        }
        std::erase_if(sources, [&](const Source& source) {
            return isKnown(source.path) && source.distance > nearest[m_columns[source.path]];
        });
        return sources;
    }

    // <group><name>Chairs</name><article><name>Oslo</name>...: an element that has a field of the one around it once
    // more is a record itself, also where each group has one article alone. Gives the one around it.
    uint32_t recordAround(uint32_t path, const Fields& known) const {
        const auto haveSameColumn = [&](uint32_t around) {
            return std::ranges::any_of(known[path], [&](uint32_t field) {
                return std::ranges::any_of(known[around],
                                           [&](uint32_t other) { return m_columns[field] == m_columns[other]; });
            });
        };
        if (isField(path) || m_hasTables || known[path].empty())
            return kNone;
        for (uint32_t inner = path; inner != 0 && !m_paths[inner].repeats; inner = m_paths[inner].above)
            if (const uint32_t around = m_paths[inner].above; around != 0 && haveSameColumn(around))
                return around;
        return kNone;
    }

    bool isInOtherRecord(uint32_t path, uint32_t row) const {
        for (uint32_t around = path; around != row; around = m_paths[around].above)
            if (m_recordsAround[around] != kNone)
                return true;
        return false;
    }

    // What stands in several places further in is not clear, and speaks for no list.
    std::vector<Source> clearOf(std::vector<Source> sources, uint32_t row) const {
        sources = nearestOf(std::move(sources));
        std::erase_if(sources,
                      [&](const Source& source) { return !source.isShared() && isInOtherRecord(source.path, row); });
        std::map<int, int> counts;
        for (const Source& source : sources)
            ++counts[m_columns[source.path]];
        std::erase_if(sources, [&](const Source& source) {
            return source.distance > 1 && !source.isShared() && counts[m_columns[source.path]] > 1;
        });
        return sources;
    }

    Fit fitOf(std::span<const Source> sources) const {
        std::map<int, bool> isOwn;
        for (const Source& source : sources)
            isOwn[m_columns[source.path]] = !source.isShared();
        return {size_t(std::ranges::count_if(isOwn, [](const auto& column) { return column.second; })), isOwn.size()};
    }

    bool mayBeRow(uint32_t path) const {
        const RFXmlPath& element = m_paths[path];
        if (m_hasTables)
            return element.isTable;
        if (element.isAttribute || hasGroups(path))
            return false;
        return element.repeats || isGroupName(path) || m_recordsAround[path] != kNone ||
               (element.above == 0 && (element.hasElements || element.hasAttributes));
    }

    // The outermost of those that fit alike: an order is one row, however many parts it has.
    uint32_t bestRow() {
        Fields known = m_fields;
        for (std::vector<uint32_t>& fields : known)
            std::erase_if(fields, [this](uint32_t field) { return !isKnown(field); });
        for (uint32_t path = 0; path < m_paths.size(); ++path)
            m_recordsAround[path] = recordAround(path, known);
        uint32_t best = kNone, rival = kNone, inner = kNone;
        Fit most;
        for (uint32_t path = 1; path < m_paths.size(); ++path) {
            if (!mayBeRow(path))
                continue;
            const std::vector<Source> sources = clearOf(sourcesOf(path, known), path);
            const Fit fit = fitOf(sources);
            const bool isRival = best != kNone && fit == most && !isInside(path, best);
            if (fit > most || (isRival && isList(path) && !isList(best))) {
                most = fit;
                best = path;
                rival = otherRecordIn(sources, path);
                inner = innermostWith(sources, path);
            } else if (isRival && isList(path) == isList(best)) {
                rival = path;
            }
        }
        if (!m_hasTables && fitOf(sourcesOf(0, known)).own > most.own)
            return 0;
        if (rival != kNone)
            refuse({best, rival});
        return best == kNone ? rowByPlace() : inner;
    }

    bool isList(uint32_t path) const { return m_paths[path].repeats || m_recordsAround[path] != kNone; }

    // Where a record and the one around it have fields that the other lacks, either may be the row.
    uint32_t otherRecordIn(std::span<const Source> sources, uint32_t row) const {
        const uint32_t around = m_recordsAround[row];
        const auto isOfOther = [&](const Source& source) {
            return source.isShared() && m_paths[source.path].above == around;
        };
        return std::ranges::any_of(sources, isOfOther) ? around : kNone;
    }

    [[noreturn]] void refuse(std::initializer_list<uint32_t> lists) const {
        std::vector<std::u16string> names;
        for (const uint32_t list : lists)
            names.push_back(nameOf(list));
        throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, (m_hasTables ? u"it has the rows of several tables: "
                                                                 : u"it has several lists of rows with such names: ") +
                                                        rfListOfNames(names) + u". Save one alone");
    }

    // Where all that fits stands further in, the records are there: not each customer has an order.
    uint32_t innermostWith(std::span<const Source> sources, uint32_t row) const {
        uint32_t inner = kNone;
        for (const Source& source : sources) {
            if (source.isShared())
                continue;
            if (inner == kNone)
                inner = source.path == row ? row : m_paths[source.path].above;
            while (!isInside(source.path, inner))
                inner = m_paths[inner].above;
        }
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
            const bool holdsOthers = row == 0 || hasGroups(row) || (!isField(row) && m_fields[row].empty());
            if (!holdsOthers || next == kNone)
                return row;
            row = next;
        }
    }

    // What stands beside the rows, and the lists in them. What a database tells besides is about its tables.
    void addLeftOut(uint32_t around, uint32_t row, RFNameList& names) const {
        for (const uint32_t path : m_paths[around].below) {
            const RFXmlPath& element = m_paths[path];
            const bool isInRow = row != 0 && isInside(path, row);
            const bool isRead = m_columns[path] == kTold || isInside(row, path) ||
                                (isInRow && !isField(path) && !isList(path)) || (around == 0 && element.isAttribute);
            if (m_hasTables ? element.isTable && path != row : !isRead)
                names.numberOf(nameOf(path));
            else if (!isField(path) || !element.hasElements) // those are marks in a text
                addLeftOut(path, row, names);
        }
    }

    const std::vector<RFXmlPath>& m_paths;
    const std::string m_groupMark = m_paths[0].name + "_group";
    const bool m_hasTables;
    bool m_isByPlace;
    std::vector<int> m_columns;                                                 // by path
    std::vector<bool> m_isField;                                                // by path
    std::vector<uint32_t> m_recordsAround = std::vector(m_paths.size(), kNone); // by path, of those that stand alone
    Fields m_fields;
};

} // namespace

void RFXmlWalk::open(std::string_view name, std::span<const Attribute> attributes) {
    if (!m_open.empty() && isFieldOfDatabase(name, attributes)) {
        if (!paths.all[m_open.back().path].isTable)
            beginTable();
        const auto isName = [](const Attribute& attribute) { return attribute.name == "name"; };
        const std::string_view column = std::ranges::find_if(attributes, isName)->value;
        std::vector<Attribute> others;
        std::ranges::remove_copy_if(attributes, std::back_inserter(others), isName);
        return enter(column, others);
    }
    enter(name, attributes);
}

void RFXmlWalk::enter(std::string_view name, std::span<const Attribute> attributes) {
    m_open.push_back({pathBelow(name, false)});
    m_values.clear();
    bool isNull = false;
    for (const Attribute& attribute : attributes) {
        isNull |= attribute.name == "xsi:nil" && attribute.value != "false" && attribute.value != "0";
        if (isAboutXml(attribute.name))
            continue;
        const std::string_view own = attribute.name.substr(attribute.name.find(':') + 1);
        m_values.push_back({pathBelow(own, true), attribute.value});
        if (own == "name")
            m_open.back().name = attribute.value;
    }
    begin(m_open.back().path, m_values, isNull);
}

// Rows of all tables have one name in some dumps, and what holds them is called like the table.
void RFXmlWalk::beginTable() {
    std::string table = m_open.back().name;
    if (table.empty() && m_open.size() > 1)
        table = m_open[m_open.size() - 2].name;
    const uint32_t path = pathBelow(table, false);
    paths.all[path].isTable = true;
    m_open.push_back({path});
    begin(path, {}, false);
}

void RFXmlWalk::close() {
    if (paths.all[m_open.back().path].isTable) { // its row ends
        m_open.pop_back();
        end();
    }
    m_open.pop_back();
    end();
}

uint32_t RFXmlWalk::pathBelow(std::string_view name, bool isAttribute) {
    if (m_open.empty()) // a schema may have stood before the root
        return paths.find(paths.all.empty() || paths.all[0].name == name ? kNone : 0, name, isAttribute);
    auto& [above, next, own] = m_open.back();
    const std::vector<uint32_t>& below = paths.all[above].below;
    for (const uint32_t place : {next, next - 1})
        if (place < below.size() && paths.all[below[place]].isAttribute == isAttribute &&
            paths.all[below[place]].name == name) {
            next = place + 1;
            return below[place];
        }
    const uint32_t path = paths.find(above, name, isAttribute);
    next = paths.all[path].place + 1;
    return path;
}

uint32_t RFXmlPaths::find(uint32_t above, std::string_view name, bool isAttribute) {
    std::string key(reinterpret_cast<const char*>(&above), sizeof(above));
    key.append(isAttribute ? "@" : "/").append(name);
    const auto [found, isNew] = m_numbers.try_emplace(std::move(key), uint32_t(all.size()));
    if (!isNew)
        return found->second;
    RFXmlPath path{.name = std::string(name), .above = above, .isAttribute = isAttribute};
    if (above != RFXmlPath::kNone) {
        path.place = uint32_t(all[above].below.size());
        all[above].below.push_back(found->second);
    }
    all.push_back(std::move(path));
    return found->second;
}

void RFXmlOutline::begin(uint32_t number, std::span<const Value> attributes, bool isNull) {
    RFXmlPath& path = paths.all[number];
    ++path.count;
    path.hasAttributes |= !attributes.empty();
    paths.tellsNulls |= isNull;
    m_lastAround.resize(paths.all.size());
    if (!m_open.empty()) {
        paths.all[m_open.back().path].hasElements = true;
        path.repeats |= std::exchange(m_lastAround[number], m_open.back().number) == m_open.back().number;
    }
    m_open.push_back({number, ++m_count});
}

void RFXmlOutline::addText(std::string_view piece) {
    if (m_open.empty())
        return;
    if (bool& hasText = paths.all[m_open.back().path].hasText; !hasText)
        hasText = piece.find_first_not_of(" \t\r\n") != std::string_view::npos;
}

RFXmlRowPaths rfFindXmlRows(const RFXmlPaths& paths, const RFNamedRows::ColumnsOf& columnsOf) {
    return paths.all.empty() ? RFXmlRowPaths() : RowFinder(paths.all, columnsOf).find();
}
