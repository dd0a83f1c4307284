// An array of objects, or of arrays when only places count; or one object, which is a row.
#include "rf/json/values.h"
#include "rf/json/writer.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/json_portions.h"
#include "rf/output/import/named/sparse_row.h"

#include <algorithm>
#include <deque>
#include <map>
#include <optional>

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
        std::optional<size_t> rival;
        Fit most = fitOf(0);
        most.own -= root.kind == JsonKind::object;
        for (size_t list = 1; list < m_lists.size(); ++list) {
            if (!mayBeRows(list))
                continue;
            const Fit fit = fitOf(list);
            if (fit > most) {
                most = fit;
                best = list;
                rival = rivalOf(list);
            } else if (fit == most && !isInside(list, best)) {
                rival = list;
            }
        }
        if (rival)
            refuse(best, *rival);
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
    // All lists of objects that one member of their rows has: the orders of all customers. The first is the file's.
    struct List {
        size_t above = 0; // the list whose rows have it
        std::u16string name = {};
        RFNameList names = {};   // that its rows have
        bool isOneObject = true; // each time
        bool isOfSeveralTables = false;
        bool isInColumn = false;                    // which takes it as a text
        std::map<int, std::u16string> columns = {}; // that its rows fill, with the names
    };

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
            all.numberOf(list.name);
            for (const std::u16string& name : list.names.names)
                all.numberOf(name);
        }
        const std::vector<int> columns = columnsOf(all.names);
        for (List& list : m_lists) {
            list.isInColumn = m_lists[list.above].isInColumn || columns[all.numberOf(list.name)] != kNoColumn;
            for (const std::u16string& name : list.names.names)
                if (const int column = columns[all.numberOf(name)]; column != kNoColumn)
                    list.columns.try_emplace(column, name);
        }
    }

    // {"id": 1, "order": {"id": 7, "total": 5}}: an object that has a field of the row around it once more is a record
    // itself, and some programs write a list of one like that. Others are parts of the row.
    bool mayBeRows(size_t number) const {
        const List& list = m_lists[number];
        const std::map<int, std::u16string>& around = m_lists[list.above].columns;
        const auto isAround = [&](const auto& column) { return around.contains(column.first); };
        return !list.isInColumn && (!list.isOneObject || (list.columns.size() > around.size() &&
                                                          std::ranges::any_of(list.columns, isAround)));
    }

    // Another list of the same name; or the row around an object, where both have fields that the other lacks.
    std::optional<size_t> rivalOf(size_t list) const {
        if (m_lists[list].isOfSeveralTables)
            return list;
        const std::vector<Shared> shared = sharedBy(list);
        const bool isPartOfRow = m_lists[list].isOneObject && !shared.empty() && shared.front().distance == 1;
        return isPartOfRow ? std::optional(m_lists[list].above) : std::nullopt;
    }

    [[noreturn]] void refuse(size_t list, size_t rival) const {
        const auto nameOf = [this](size_t number) { return number == 0 ? u"the outermost" : m_lists[number].name; };
        throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                               u"it has several lists of rows with such names" +
                                   (rival == list ? u"" : u": " + nameOf(list) + u", " + nameOf(rival)) +
                                   u". Save one alone");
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
                if (name != m_lists[list].name && std::ranges::count(shared, name) == 0)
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

    // Calls back with the objects in a row, and the lists of them.
    template <typename Visit>
    static void visitLists(const JsonNode& row, Visit visit) {
        for (const JsonNode& member : row)
            if (isListOfRows(member) || (member.kind == JsonKind::object && member.GetCount() > 0))
                visit(member);
    }

    static const JsonNode* firstRowOf(const JsonNode& list) {
        return list.kind == JsonKind::array ? list.begin().node : &list;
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
        m_next = 0;
        m_levels.assign(1, {});
        for (const JsonNode* row = firstRowOf(root); row != root.next(); row = row->next())
            m_levels.back().push_back({row, nullptr});
        for (const size_t list : m_chain) {
            std::vector<Row> rows;
            for (const Row& around : m_levels.back())
                visitLists(*around.node, [&](const JsonNode& found) {
                    if (found.GetMemberName() == m_lists[list].name)
                        for (const JsonNode* row = firstRowOf(found); row != found.next(); row = row->next())
                            rows.push_back({row, &around});
                });
            m_levels.push_back(std::move(rows));
        }
    }

    void noteNames() {
        const bool looksInside = hasNames && !isByColumns(m_portions.root());
        std::vector<std::pair<const JsonNode*, size_t>> inner; // lists
        const auto note = [&](const JsonNode& row, size_t list) {
            size_t number = 0;
            for (const JsonNode& member : row)
                numberOf(m_lists[list].names, member, number++);
            if (looksInside)
                visitLists(row, [&](const JsonNode& found) { inner.emplace_back(&found, noteList(list, found)); });
        };
        for (const Row& row : m_levels.back()) {
            ++m_row;
            if (row.node->kind != JsonKind::object && (hasNames || row.node->kind != JsonKind::array))
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, place() + u" has no names");
            note(*row.node, 0);
            while (!inner.empty()) {
                const auto [found, list] = inner.back();
                inner.pop_back();
                for (const JsonNode* element = firstRowOf(*found); element != found->next(); element = element->next())
                    note(*element, list);
            }
        }
    }

    // Databases write each of their tables as {"type": "table", "name": "orders", "data": [...]}.
    size_t noteList(size_t above, const JsonNode& found) {
        const std::u16string name(found.GetMemberName());
        const auto [known, isNew] = m_listNumbers.try_emplace({above, name}, m_lists.size());
        if (isNew)
            m_lists.push_back({above, name});
        List& list = m_lists[known->second];
        list.isOneObject &= found.kind == JsonKind::object;
        list.isOfSeveralTables |= !isNew && name == u"data" && found.kind == JsonKind::array;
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
    std::map<std::pair<size_t, std::u16string>, size_t> m_listNumbers; // by the one above and the name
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
