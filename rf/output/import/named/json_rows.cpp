// An array of objects, or of arrays when only places count; or one object, which is a row.
#include "rf/json/values.h"
#include "rf/json/writer.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/json_portions.h"
#include "rf/output/import/named/sparse_row.h"

#include <algorithm>
#include <deque>
#include <map>

namespace {

using Kind = RFNamedValue::Kind;

class JsonRows final : public RFNamedRows {
public:
    explicit JsonRows(const RFNamedRequest& request) : m_portions(request.file) {
        hasNames = request.hasNames;
        if (!m_portions.root().isContainer())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is no array of rows");
        m_lists.emplace_back();
        do {
            openPortion();
            noteNames();
        } while (m_portions.next());
        m_portions.rewind();
        openPortion();
        m_row = 0;
        m_names = m_lists.front().names;
        names = m_names.names;
    }

    // Services put their rows into a member of one object, beside others that tell how many there are, databases into
    // one for each table, and shops the orders into their customers. The list whose rows fit the columns best has them;
    // of those that fit alike the outermost: an order is one row, however many parts it has.
    void findNames(const ColumnsOf& columnsOf) override {
        const JsonNode& root = m_portions.root();
        if (isByColumns(root))
            return turnColumns(root);
        findColumns(columnsOf);
        size_t best = 0;
        bool isOne = true;
        Fit most = fitOf(0);
        most.own -= root.kind == JsonKind::object;
        for (size_t list = 1; list < m_lists.size(); ++list) {
            if (m_lists[list].isInColumn)
                continue;
            const Fit fit = fitOf(list);
            if (fit > most) {
                most = fit;
                best = list;
                isOne = !m_lists[list].isOfSeveralTables;
            } else if (fit == most && !isInside(list, best)) {
                isOne = false;
            }
        }
        if (!isOne)
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                                   u"it has several lists of rows with such names. Save one alone");
        if (best != 0)
            choose(best);
    }

    bool next() override {
        if (!m_columns.empty())
            return nextOfColumns();
        while (m_next == m_levels.back().size()) {
            if (!m_portions.next())
                return false;
            openPortion();
        }
        ++m_row;
        m_values.begin(names.size());
        m_texts.clear();
        size_t number = 0;
        const Row& row = m_levels.back()[m_next++];
        for (const JsonNode& member : *row.node)
            m_values.add(numberOf(m_names, member, number++), valueOf(member));
        for (const Shared& field : m_shared)
            addShared(field, row);
        values = m_values.values();
        return true;
    }

    Place at() const override { return {u"row", m_row}; }

private:
    // All lists of objects that stand in one place of their rows: the orders of all customers. The first is the file's.
    struct List {
        size_t above = 0;         // the list whose rows have it
        std::u16string path = {}; // of members, from such a row
        RFNameList names = {};    // that its rows have
        bool isOfSeveralTables = false;
        bool isInColumn = false;                    // which takes it as a text
        std::map<int, std::u16string> columns = {}; // that its rows fill, with the names

        std::u16string member() const { return path.substr(0, path.find(kBelow)); }
        std::u16string name() const { return path.substr(path.rfind(kBelow) + 1); }
    };
    static constexpr char16_t kBelow = u'\0';

    struct Row {
        const JsonNode* node;
        const Row* around; // none in the file's own list
    };

    // Columns that a list fills: with its own fields, and with those of the rows around it.
    struct Fit {
        int own = 0, all = 0;
        auto operator<=>(const Fit&) const = default;
    };
    struct Shared {
        int distance; // of the row that has it
        std::u16string name;
        size_t number = 0; // among the names
    };

    bool isInside(size_t list, size_t other) const {
        while (list != 0 && list != other)
            list = m_lists[list].above;
        return list == other;
    }

    void findColumns(const ColumnsOf& columnsOf) {
        RFNameList all;
        for (const List& list : m_lists) {
            all.numberOf(list.name());
            for (const std::u16string& name : list.names.names)
                all.numberOf(name);
        }
        const std::vector<int> columns = columnsOf(all.names);
        for (List& list : m_lists) {
            list.isInColumn = m_lists[list.above].isInColumn || columns[all.numberOf(list.name())] != kNoColumn;
            for (const std::u16string& name : list.names.names)
                if (const int column = columns[all.numberOf(name)]; column != kNoColumn)
                    list.columns.try_emplace(column, name);
        }
    }

    // What one object around them all says is about the file.
    std::vector<Shared> sharedBy(size_t list) const {
        std::map<int, std::u16string> filled = m_lists[list].columns;
        std::vector<Shared> shared;
        for (int distance = 1; list != 0; ++distance) {
            list = m_lists[list].above;
            if (list == 0 && m_portions.root().kind == JsonKind::object)
                break;
            for (const auto& column : m_lists[list].columns)
                if (filled.insert(column).second)
                    shared.push_back({distance, column.second});
        }
        return shared;
    }

    Fit fitOf(size_t list) const {
        const int own = int(m_lists[list].columns.size());
        return {own, own + int(sharedBy(list).size())};
    }

    void choose(size_t chosen) {
        m_names = m_lists[chosen].names;
        m_shared = sharedBy(chosen);
        for (Shared& field : m_shared) {
            field.number = m_names.numberOf(field.name);
            shared.push_back(field.name);
        }
        RFNameList leftOut;
        for (size_t list = chosen; list != 0; list = m_lists[list].above) {
            m_chain.insert(m_chain.begin(), list);
            for (const std::u16string& name : m_lists[m_lists[list].above].names.names)
                if (name != m_lists[list].member() && std::ranges::count(shared, name) == 0)
                    leftOut.numberOf(name);
        }
        unread = std::move(leftOut.names);
        names = m_names.names;
        openPortion();
    }

    void addShared(const Shared& field, const Row& row) {
        const Row* around = &row;
        for (int i = 0; i < field.distance; ++i)
            around = around->around;
        for (const JsonNode& member : *around->node)
            if (member.GetMemberName() == field.name)
                m_values.add(field.number, valueOf(member));
    }

    // Calls back with each list of objects in a row that is in no other list, and its path.
    template <typename Visit>
    static void visitLists(const JsonNode& row, Visit visit) {
        std::vector<const JsonNode*> open; // objects
        for (const JsonNode *node = &row + 1, *next; node != row.next(); node = next) {
            while (!open.empty() && open.back()->next() == node)
                open.pop_back();
            next = node->kind == JsonKind::object ? node + 1 : node->next();
            if (node->kind == JsonKind::object)
                open.push_back(node);
            if (!isListOfRows(*node))
                continue;
            std::u16string path;
            for (const JsonNode* object : open)
                (path += object->GetMemberName()) += kBelow;
            visit(*node, path += node->GetMemberName());
        }
    }

    static bool isListOfRows(const JsonNode& list) {
        for (const JsonNode& row : list)
            if (row.kind != JsonKind::object)
                return false;
        return list.kind == JsonKind::array && list.GetCount() > 0;
    }

    static std::vector<std::u16string> namesOf(const JsonNode& object) {
        std::vector<std::u16string> names;
        for (const JsonNode& member : object)
            names.emplace_back(member.GetMemberName());
        return names;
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

    void turnColumns(const JsonNode& root) {
        names = namesOf(root);
        for (const JsonNode& column : root)
            m_columns.push_back(column.begin().node);
        m_rowsOfColumns = root.begin().node->GetCount();
        hasMomentsOfTables = true;
    }

    bool nextOfColumns() {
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
        const JsonNode* const first = root.kind == JsonKind::array ? root.begin().node : &root;
        m_next = 0;
        m_levels.assign(1, {});
        for (const JsonNode* row = first; row != root.next(); row = row->next())
            m_levels.back().push_back({row, nullptr});
        for (const size_t list : m_chain) {
            std::vector<Row> rows;
            for (const Row& around : m_levels.back())
                visitLists(*around.node, [&](const JsonNode& found, const std::u16string& path) {
                    for (const JsonNode& row : found)
                        if (path == m_lists[list].path)
                            rows.push_back({&row, &around});
                });
            m_levels.push_back(std::move(rows));
        }
    }

    void noteNames() {
        std::vector<std::pair<const JsonNode*, size_t>> inner; // lists
        const auto note = [&](const JsonNode& row, size_t list) {
            size_t number = 0;
            for (const JsonNode& member : row)
                numberOf(m_lists[list].names, member, number++);
            if (hasNames)
                visitLists(row, [&](const JsonNode& found, const std::u16string& path) {
                    inner.emplace_back(&found, noteList(list, path));
                });
        };
        for (const Row& row : m_levels.back()) {
            ++m_row;
            if (row.node->kind != JsonKind::object && (hasNames || row.node->kind != JsonKind::array))
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, place() + u" has no names");
            note(*row.node, 0);
            while (!inner.empty()) {
                const auto [found, list] = inner.back();
                inner.pop_back();
                for (const JsonNode& element : *found)
                    note(element, list);
            }
        }
    }

    // Databases write each of their tables as {"type": "table", "name": "orders", "data": [...]}.
    size_t noteList(size_t above, const std::u16string& path) {
        const auto [known, isNew] = m_listNumbers.try_emplace({above, path}, m_lists.size());
        if (isNew)
            m_lists.push_back({above, path});
        else if (path == u"data")
            m_lists[known->second].isOfSeveralTables = true;
        return known->second;
    }

    // Most rows have the names of the first, in its order.
    static size_t numberOf(RFNameList& names, const JsonNode& member, size_t place) {
        const std::u16string_view name = member.GetMemberName();
        if (!name.data())
            return names.numberOf(ShrIntegerText(int64_t(place) + 1));
        return place < names.names.size() && names.names[place] == name ? place : names.numberOf(name);
    }

    // The nodes stand in the order of the text, and may be nested deeper than calls can be.
    static std::u16string textOf(const JsonNode& container) {
        CJsonSaxGenerator out;
        std::vector<const JsonNode*> open;
        const auto closeUpTo = [&](const JsonNode* node) {
            for (; !open.empty() && open.back()->next() == node; open.pop_back())
                open.back()->kind == JsonKind::object ? out.EndObject() : out.EndArray();
        };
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
            return {Kind::json, m_texts.emplace_back(textOf(member))};
        }
    }

    RFJsonPortions m_portions;
    std::deque<List> m_lists;
    std::map<std::pair<size_t, std::u16string>, size_t> m_listNumbers; // by the one above and the path
    std::vector<size_t> m_chain;            // of lists from the file's own, without it, to that of the rows
    std::vector<std::vector<Row>> m_levels; // rows of the portion, for each of them
    size_t m_next = 0;                      // of the last
    std::vector<Shared> m_shared;
    std::vector<const JsonNode*> m_columns; // the next value of each, where the file goes by columns
    int m_rowsOfColumns = 0;
    RFNameList m_names;
    RFSparseRow m_values;
    std::deque<std::u16string> m_texts; // of the row's lists and groups
    int m_row = 0;
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenJsonRows(const RFNamedRequest& request) {
    return std::make_unique<JsonRows>(request);
}
