// An array of objects, or of arrays when only places count; or one object, which is a row.
#include "rf/json/values.h"
#include "rf/json/writer.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/file_paths.h"
#include "rf/output/import/named/json_portions.h"
#include "rf/output/import/named/sparse_row.h"
#include "runtime/text/characters.h"

#include <algorithm>
#include <deque>
#include <set>

namespace {

using Kind = RFNamedValue::Kind;

constexpr uint32_t kNone = RFFilePath::kNone;

// "orders" of "orders-2026.json": people call an export like what is in it.
std::u16string nameInFileName(const std::u16string& file) {
    // Without a slash, rfind gives npos and npos + 1 wraps to 0, so the whole name is taken.
    const std::u16string_view name = std::u16string_view(file).substr(file.rfind(u'/') + 1);
    const auto isOfWord = [](char16_t c) { return ShrIsLetter(c) || c == u'_'; };
    // Stops at the first digit, hyphen or dot, so "2026-orders.json" gives an empty name.
    return std::u16string(name.begin(), std::ranges::find_if_not(name, isOfWord));
}

// {"data": [...]} says nothing of its rows.
bool saysNothing(std::u16string_view list) {
    constexpr std::u16string_view kNames[] = {u"data", u"results", u"records", u"rows", u"value"};
    // The whole name has to match as it is written: "Data" or "my_rows" still says something.
    return std::ranges::count(kNames, list) > 0;
}

class JsonRows final : public RFNamedRows {
public:
    // Goes through the file twice. notePaths collects the paths of every portion first, as a name
    // or a list may turn up in the last one; then the portions are rewound to be read for their
    // values. With names, findNames has to come before next(), because it chooses the rows and
    // opens the first portion. Without names, takeAll does both here.
    explicit JsonRows(const RFNamedRequest& request) : m_portions(request.file) {
        hasNames = request.hasNames;
        if (!m_portions.root().isContainer())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is no array of rows");
        m_paths.find(kNone, u"");
        const bool isOfLines = ShrLower(request.file).ends_with(u".jsonl"); // maybe of one
        if (isOfLines || m_portions.root().kind == JsonKind::array) {
            // The rows of a list get a path of their own below path 0. Where the file is one
            // object, m_outermost stays 0 and the object itself is the row.
            RFFilePath& rows = m_paths.all[m_outermost = m_paths.find(0, u"")];
            rows.repeats = rows.hasElements = true;
            rows.saysNothing = true;
        }
        do
            notePaths();
        while (m_portions.next());
        for (const uint32_t below : m_paths.all[0].below) {
            RFFilePath& path = m_paths.all[below];
            path.saysNothing |= saysNothing(path.name);
            path.title = path.saysNothing ? nameInFileName(request.file) : u"";
        }
        // notePaths has gone on to the last portion and has counted rows for its messages, so both
        // have to start again for next().
        m_portions.rewind();
        m_row = 0;
        if (!hasNames)
            takeAll();
    }

    void findNames(const Columns& columns) override {
        if (isByColumns(m_portions.root()))
            return turnColumns(m_portions.root());
        std::vector<std::u16string> all;
        for (const RFFilePath& path : m_paths.all)
            all.push_back(path.name);
        const std::vector<int> found = columns.find(all);
        // A list or group for a column of JSON is marked as one value. That has to be done before
        // rfFindRows chooses the rows.
        for (size_t path = 0; path < found.size(); ++path)
            if (m_paths.all[path].hasElements && found[path] > 0)
                m_paths.all[path].isWhole = columns.holdsJson(found[path]);
        m_wanted = rfFindRows(m_paths, &columns);
        // Paths go by name, so two tables that both keep their rows in "data" share one path, and
        // their rows would be read as one table.
        if (m_tables.contains(m_wanted.row))
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                                   u"it has several lists of rows with such names. Save one alone");
        names = m_wanted.names;
        distant = m_wanted.distant;
        openPortion();
    }

    bool next() override {
        if (!m_columns.empty())
            return nextOfColumns();
        // A portion may have none of the wanted rows, so this goes on until one has some.
        // openPortion leaves at least one level even where no rows are wanted, so back() has
        // something to give.
        while (m_next == m_levels.back().rows.size()) {
            if (!m_portions.next())
                return false;
            openPortion();
        }
        ++m_row;
        m_values.begin(names.size());
        m_texts.clear();
        const std::vector<Row>& rows = m_levels.back().rows;
        const Row* row = &rows[m_next++];
        // m_next is already one past this row, so its neighbours are at m_next - 2 and m_next.
        // Looking at these two is enough, because openPortion puts the rows of an entry side by
        // side. With entries of 2 and 1 payments, the third row is alone and the first two are
        // not.
        m_isAlone = (m_next < 2 || entryOf(rows[m_next - 2]) != entryOf(*row)) &&
                    (m_next == rows.size() || entryOf(rows[m_next]) != entryOf(*row));
        // Goes from the row outwards, so that what a payment says itself is there before the
        // fields of its entry. The path of the next inner level is left out, as that level is read
        // by itself.
        for (size_t level = m_levels.size(); level-- > 0; row = row->around)
            if (m_levels[level].isRead)
                addFields(*row->node, m_levels[level].path,
                          level + 1 < m_levels.size() ? m_levels[level + 1].path : kNone);
        values = m_values.values();
        return true;
    }

    Place at() const override { return {u"row", m_row}; }

private:
    // "around" points into the rows of the level outside, so that vector must not grow once the
    // level inside refers to it.
    struct Row {
        const JsonNode* node;
        const Row* around; // none for the outermost
    };
    // The rows of a portion, and the records around them.
    struct Level {
        uint32_t path;
        bool isRead; // its own fields are
        std::vector<Row> rows = {};
    };

    // Going from here to next() of the same node passes through the elements of a list, or takes
    // an object once as its own row. An empty list gives no rows.
    static const JsonNode* firstRowOf(const JsonNode& list) {
        return list.kind == JsonKind::array ? list.begin().node : &list;
    }

    // One number or text among the elements makes the whole list a value, and an empty list is one
    // too.
    static bool isListOfRows(const JsonNode& list) {
        for (const JsonNode& row : list)
            if (row.kind != JsonKind::object)
                return false;
        return list.kind == JsonKind::array && list.GetCount() > 0;
    }

    // {"$date": "2026-01-31T10:20:30Z"}: a database says so what its values are.
    static bool isTypedValue(const JsonNode& member) {
        return member.kind == JsonKind::object && member.GetCount() == 1 &&
               member.begin().node->GetMemberName().starts_with(u'$');
    }

    static bool holdsRows(const JsonNode& member) {
        return isListOfRows(member) ||
               (member.kind == JsonKind::object && member.GetCount() > 0 && !isTypedValue(member));
    }

    // {"id": {"0": 7, "1": 8}, "name": {"0": "Ann", "1": "Bob"}}: libraries for tables write each column by itself.
    static bool isByColumns(const JsonNode& root) {
        const int count = root.kind == JsonKind::object && root.GetCount() > 0 ? root.begin().node->GetCount() : 0;
        for (const JsonNode& column : root)
            if (count == 0 || column.kind != JsonKind::object || column.GetCount() != count ||
                column.begin().node->GetMemberName() != u"0")
                return false;
        return count > 0;
    }

    // Values are put together by their place and not by their keys "0" and "1", so the columns
    // must have the same order. isByColumns has compared the counts, which is why that of the
    // first column does for the others.
    void turnColumns(const JsonNode& root) {
        for (const JsonNode& column : root) {
            names.emplace_back(column.GetMemberName());
            m_columns.push_back(column.begin().node);
        }
        m_rowsOfColumns = root.begin().node->GetCount();
        hasMomentsOfTables = true;
    }

    bool nextOfColumns() {
        // After the last row the pointers stand beyond their columns, so this test has to come
        // before they are read.
        if (m_row == m_rowsOfColumns)
            return false;
        ++m_row;
        m_values.begin(names.size());
        m_texts.clear();
        for (size_t column = 0; column < m_columns.size(); ++column) {
            m_values.add(column, valueOf(*m_columns[column]));
            m_columns[column] = m_columns[column]->next();
        }
        values = m_values.values();
        return true;
    }

    void openPortion() {
        const JsonNode& root = m_portions.root();
        m_next = 0;
        m_levels.clear();
        if (m_wanted.row == kNone)
            return m_levels.resize(1);
        // Climbs from the wanted rows to the outermost and puts each level in front of the one
        // before. std::exchange leaves the path just added in "inner", so the loop ends after
        // m_outermost itself is in. Payments in entries in the file's rows give three levels.
        for (uint32_t inner = kNone, path = m_wanted.row; inner != m_outermost;
             inner = std::exchange(path, m_paths.all[path].above)) {
            const auto isReadHere = [&](uint32_t below) { return below != inner && m_wanted.isRead[below]; };
            m_levels.insert(m_levels.begin(), {path, std::ranges::any_of(m_paths.all[path].below, isReadHere)});
        }
        for (const JsonNode* row = firstRowOf(root); row != root.next(); row = row->next())
            m_levels.front().rows.push_back({row, nullptr});
        static constexpr JsonNode kNothing{.textStart = nullptr};
        const auto entry = std::ranges::find(m_levels, m_wanted.entry, &Level::path);
        // The levels inside the entry: where it is at 1 of 3 levels, that is 3 - 1 - 1 = 1. If no
        // level is an entry, find gives end(), and the -1 becomes 0.
        m_levelsInEntry = std::max<ptrdiff_t>(m_levels.end() - entry - 1, 0);
        for (size_t level = 1; level < m_levels.size(); ++level)
            for (const Row& around : m_levels[level - 1].rows) {
                std::vector<Row>& rows = m_levels[level].rows;
                const size_t before = rows.size();
                for (const JsonNode& member : *around.node)
                    if (member.GetMemberName() == m_paths.all[m_levels[level].path].name && holdsRows(member))
                        for (const JsonNode* row = firstRowOf(member); row != member.next(); row = row->next())
                            rows.push_back({row, &around});
                // With 3 levels and 1 of them inside the entry, level 2 passes, as 3 - 2 is 1, and
                // level 1 does not, as 3 - 1 is 2. So a record without entries gives no row.
                if (rows.size() == before && ptrdiff_t(m_levels.size() - level) <= m_levelsInEntry)
                    rows.push_back({&kNothing, &around}); // an entry without payments is one itself
            }
    }

    // Null where the rows are in none.
    const Row* entryOf(const Row& row) const {
        const Row* entry = m_levelsInEntry > 0 ? &row : nullptr;
        for (ptrdiff_t level = 0; level < m_levelsInEntry; ++level)
            entry = entry->around;
        return entry;
    }

    void addFields(const JsonNode& object, uint32_t path, uint32_t except) {
        uint32_t place = 0;
        for (const JsonNode& member : object) {
            const uint32_t field = pathBelow(path, member, place);
            const uint32_t number = m_wanted.fields[field];
            // The inner levels came first, so a value that is there already is nearer to the row
            // and is kept.
            if (number != kNone && m_wanted.isOfEntry[field] && m_values.has(number))
                continue;
            // An entry of 100 with payments of 60 and 40 would otherwise put its 100 into both
            // rows.
            if (number != kNone && m_wanted.isOfEntry[field] && !m_isAlone)
                refuseShared(number);
            // A wanted field is taken as a whole, even if it is a group. Other groups are looked
            // into where something in them is read.
            if (number != kNone)
                m_values.add(number, valueOf(member));
            else if (field != except && m_wanted.isRead[field] && member.kind == JsonKind::object)
                addFields(member, field, except);
        }
    }

    // Keeps the objects still to be visited in a vector instead of calling itself. What it notes
    // of a path adds up over the rows and portions: one list is enough for "repeats", and one
    // value that is not empty for "hasText".
    void notePaths() {
        struct Object {
            const JsonNode* node;
            uint32_t path;
            int depth;
        };
        const bool looksInside = hasNames && !isByColumns(m_portions.root());
        const JsonNode& root = m_portions.root();
        std::vector<Object> open;
        for (const JsonNode* row = firstRowOf(root); row != root.next(); row = row->next()) {
            ++m_row;
            if (row->kind != JsonKind::object && (hasNames || row->kind != JsonKind::array))
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, place() + u" has no names");
            open.assign(1, {row, m_outermost, 0});
            for (size_t i = 0; i < open.size(); ++i) {
                // A copy, because push_back below may move what is in "open".
                const Object object = open[i];
                uint32_t place = 0;
                for (const JsonNode& member : *object.node) {
                    const uint32_t path = pathBelow(object.path, member, place);
                    // Good only until the next pathBelow, which may add to m_paths.all.
                    RFFilePath& noted = m_paths.all[path];
                    ++noted.count;
                    if (!looksInside || !holdsRows(member) || object.depth == kDeepest) {
                        const bool isText =
                            member.kind != JsonKind::null && (!member.isContainer() || member.GetCount() > 0);
                        noted.hasText |= isText;
                        // Empty values and the texts that rfIsTaken knows leave this as it is. A
                        // single number or any other text clears it for good.
                        noted.isSide &= !isText || (member.kind == JsonKind::string && rfIsTaken(member.text()));
                        continue;
                    }
                    noted.hasElements = true;
                    noted.repeats |= member.kind == JsonKind::array;
                    if (noted.count > 1 && noted.repeats && noted.name == u"data")
                        m_tables.insert(path);
                    for (const JsonNode* inner = firstRowOf(member); inner != member.next(); inner = inner->next())
                        open.push_back({inner, path, object.depth + 1});
                }
            }
        }
    }

    // Most rows have the names of the first, in its order. Values without a name have their place.
    uint32_t pathBelow(uint32_t above, const JsonNode& member, uint32_t& place) {
        // Tries the path behind the last one before it searches. With the paths id, name and
        // total, a row of id and total fails at place 1, finds total at 2 and goes on from 3.
        // Elements of a list are called "1", "2" and so on where they are new.
        const std::u16string_view name = member.GetMemberName();
        const std::vector<uint32_t>& below = m_paths.all[above].below;
        if (place < below.size() && (!name.data() || m_paths.all[below[place]].name == name))
            return below[place++];
        const uint32_t path = m_paths.find(above, name.data() ? name : ShrIntegerText(int64_t(place) + 1));
        place = m_paths.all[path].place + 1;
        return path;
    }

    void takeAll() {
        m_wanted = {.row = m_outermost,
                    .fields = std::vector(m_paths.all.size(), kNone),
                    .isRead = std::vector(m_paths.all.size(), true),
                    .isOfEntry = std::vector(m_paths.all.size(), false)};
        for (const uint32_t path : m_paths.all[m_outermost].below) {
            // Taken before the name is added, so it is the index of that name.
            m_wanted.fields[path] = uint32_t(names.size());
            names.push_back(m_paths.all[path].name);
        }
        openPortion();
    }

    // The nodes stand in the order of the text, and may be nested deeper than calls can be.
    static std::u16string textOf(const JsonNode& container) {
        CJsonSaxGenerator out;
        std::vector<const JsonNode*> open;
        // Several containers may end before the same node: in {"a": [[1]], "b": 2} both lists are
        // closed before "b".
        const auto closeUpTo = [&](const JsonNode* node) {
            for (; !open.empty() && open.back()->next() == node; open.pop_back())
                open.back()->kind == JsonKind::object ? out.EndObject() : out.EndArray();
        };
        // ++node steps into a container, where next() would pass over it.
        for (const JsonNode* node = &container; node != container.next(); ++node) {
            closeUpTo(node);
            if (!open.empty() && open.back()->kind == JsonKind::object)
                out.WriteKey(node->GetMemberName());
            if (node->isContainer()) {
                node->kind == JsonKind::object ? out.StartObject() : out.StartArray();
                open.push_back(node);
            } else if (node->kind == JsonKind::string) {
                out.WriteString(node->text());
            } else {
                // Numbers are copied as they are written, so 1.10 keeps its zero.
                out.WriteRaw(node->kind == JsonKind::number ? node->text()
                             : node->kind == JsonKind::null ? u"null"
                             : node->GetBool()              ? u"true"
                                                            : u"false");
            }
        }
        closeUpTo(container.next());
        return out.GetText();
    }

    RFNamedValue valueOf(const JsonNode& member) {
        // What is inside stands for the whole, if it is a plain value. With a list or group
        // inside, the member is kept as JSON.
        if (isTypedValue(member) && !member.begin().node->isContainer())
            return valueOf(*member.begin().node);
        switch (member.kind) {
        case JsonKind::null:
            return {Kind::null};
        case JsonKind::boolean:
            return {Kind::text, member.GetBool() ? u"true" : u"false"};
        case JsonKind::number:
            return {Kind::moment, member.text()};
        case JsonKind::string:
            if (!rfJsonIsSound(member.text()))
                throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" has a text with a zero or half a character");
            return {Kind::text, member.text()};
        default:
            // A deque leaves its texts where they are when another is added at the end, as a
            // vector might not.
            return {Kind::json, m_texts.emplace_back(textOf(member))};
        }
    }

    // Members of an object at this depth are noted as values, even if they hold rows.
    static constexpr int kDeepest = 256;
    RFJsonPortions m_portions;
    RFFilePaths m_paths;
    uint32_t m_outermost = 0;    // path of the file's own rows
    std::set<uint32_t> m_tables; // databases write each as {"type": "table", "name": "orders", "data": [...]}
    RFRowPaths m_wanted;
    std::vector<Level> m_levels;            // from the outermost to the rows
    size_t m_next = 0;                      // of the rows
    ptrdiff_t m_levelsInEntry = 0;          // from a bank's entry to its payments
    bool m_isAlone = true;                  // the row, in its entry
    std::vector<const JsonNode*> m_columns; // the next value of each, where the file goes by columns
    int m_rowsOfColumns = 0;
    RFSparseRow m_values;
    std::deque<std::u16string> m_texts; // of the row's lists and groups
    // notePaths counts the file's own rows with it, and next() those that it gives out, which may
    // lie deeper.
    int m_row = 0;
};

} // namespace

// The whole file has been gone through once when this returns, so RFUnreadableFile may come from
// here already.
std::unique_ptr<RFNamedRows> rfOpenJsonRows(const RFNamedRequest& request) {
    return std::make_unique<JsonRows>(request);
}
