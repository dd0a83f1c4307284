// An array of objects, or of arrays when only places count; or one object, which is a row.
#include "rf/json/values.h"
#include "rf/json/writer.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/json_portions.h"
#include "rf/output/import/named/sparse_row.h"

#include <algorithm>
#include <deque>

namespace {

using Kind = RFNamedValue::Kind;

class JsonRows final : public RFNamedRows {
public:
    explicit JsonRows(const RFNamedRequest& request) : m_portions(request.file) {
        hasNames = request.hasNames;
        if (!m_portions.root().isContainer())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is no array of rows");
        do {
            openPortion();
            noteNames();
        } while (m_portions.next());
        m_portions.rewind();
        openPortion();
        m_row = 0;
        names = m_names.names;
    }

    // Services put their rows into a member of one object, beside others that tell how many there are, and databases
    // into one for each table. Where no column takes that member, the best names tell which objects are the rows.
    void findNames(const ColumnsOf& columnsOf) override {
        const JsonNode& root = m_portions.root();
        if (isByColumns(root))
            return turnColumns(root);
        const auto countFitting = [&](std::span<const std::u16string> some) {
            const std::vector<int> columns = columnsOf(some);
            return std::ranges::count_if(columns, [](int column) { return column != kNoColumn; });
        };
        const JsonNode* rows = nullptr;
        bool isOne = true;
        auto best = countFitting(names) - (root.kind == JsonKind::object);
        std::u16string_view around; // the member that has them, perhaps further in
        const auto lookInto = [&](const JsonNode& member) {
            const JsonNode* next = nullptr;
            for (const JsonNode* node = &member; node != member.next(); node = next) {
                next = node->kind == JsonKind::object ? node + 1 : node->next();
                const std::u16string name(node->GetMemberName());
                if (!isListOfRows(*node) || countFitting({&name, 1}) > 0)
                    continue;
                const auto fitting = countFitting(namesOf(*node->begin().node));
                if (fitting > best) {
                    best = fitting;
                    rows = node;
                    around = member.GetMemberName();
                    isOne = true;
                } else if (fitting == best && rows) {
                    isOne = false;
                }
            }
        };
        const auto look = [&](const JsonNode& object) {
            for (const JsonNode& member : object)
                lookInto(member);
        };
        if (root.kind == JsonKind::object)
            look(root);
        for (const JsonNode& element : root)
            if (root.kind == JsonKind::array && element.kind == JsonKind::object)
                look(element);
        if (!rows)
            return;
        if (!isOne || (root.kind == JsonKind::array && !m_portions.isWhole()))
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                                   u"it has several lists of rows with such names. Save one alone");
        unread = names;
        std::erase(unread, around);
        m_names = {};
        m_next = rows->begin().node;
        m_end = rows->end().node;
        noteNames();
        m_row = 0;
        names = m_names.names;
    }

    bool next() override {
        if (!m_columns.empty())
            return nextOfColumns();
        if (m_next == m_end) {
            if (!m_portions.next())
                return false;
            openPortion();
        }
        ++m_row;
        m_values.begin(names.size());
        m_texts.clear();
        size_t number = 0;
        for (const JsonNode& member : *m_next)
            m_values.add(numberOf(member, number++), valueOf(member));
        m_next = m_next->next();
        values = m_values.values();
        return true;
    }

    Place at() const override { return {u"row", m_row}; }

private:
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
        m_next = root.kind == JsonKind::array ? root.begin().node : &root;
        m_end = root.next();
    }

    void noteNames() {
        for (const JsonNode* row = m_next; row != m_end; row = row->next()) {
            ++m_row;
            if (row->kind != JsonKind::object && (hasNames || row->kind != JsonKind::array))
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, place() + u" has no names");
            size_t number = 0;
            for (const JsonNode& member : *row)
                numberOf(member, number++);
        }
    }

    // Most rows have the names of the first, in its order.
    size_t numberOf(const JsonNode& member, size_t place) {
        const std::u16string_view name = member.GetMemberName();
        if (!name.data())
            return m_names.numberOf(ShrIntegerText(int64_t(place) + 1));
        return place < m_names.names.size() && m_names.names[place] == name ? place : m_names.numberOf(name);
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
    const JsonNode *m_next = nullptr, *m_end = nullptr;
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
