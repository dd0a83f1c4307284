// An array of objects, or of arrays when only places count; or one object, which is a row.
#include "platform/files.h"
#include "rf/json/import.h"
#include "rf/json/values.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/sparse_row.h"

namespace {

using Kind = RFNamedValue::Kind;

// A zero would end the text early, and another encoding would spoil its letters.
std::u16string readText(const std::u16string& file) {
    std::optional<std::string> bytes = cvReadFile(file);
    if (!bytes)
        throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
    if (bytes->starts_with("\xEF\xBB\xBF"))
        bytes->erase(0, 3);
    std::u16string text = ShrFromUtf8(*bytes);
    if (bytes->find('\0') != bytes->npos || (text.find(u'\ufffd') != text.npos && ShrToUtf8(text) != *bytes))
        throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is not a text in UTF-8");
    return text;
}

class JsonRows final : public RFNamedRows {
public:
    explicit JsonRows(const RFNamedRequest& request) : m_text(readText(request.file)), m_parser(rfLoadJsonParser()) {
        hasNames = request.hasNames;
        if (!m_parser)
            throw RFUnreadableFile(RF_IMPORT_BAD_REQUEST, u"it cannot be read without the module cvjson.so");
        if (!m_parser->Parse(m_text.c_str()))
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, std::u16string(m_parser->GetErrorText()));
        const JsonNode& root = m_parser->GetRoot();
        if (!root.isContainer())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is no array of rows");
        if (root.kind == JsonKind::array)
            open(root.begin().node, root.end().node);
        else
            open(&root, root.next());
    }

    // Services put their rows into a member of one object, beside others that tell how many there are. When a column
    // takes that member, the object is a row itself.
    void findNames(const ColumnsOf& columnsOf) override {
        const JsonNode* rows = nullptr;
        for (const JsonNode& member : m_parser->GetRoot())
            if (isListOfRows(member) && std::exchange(rows, &member))
                return;
        const std::u16string name(rows ? rows->GetMemberName() : u"");
        if (name.empty() || columnsOf({&name, 1}).front() != kNoColumn)
            return;
        unread = names;
        std::erase(unread, name);
        open(rows->begin().node, rows->end().node);
    }

    bool next() override {
        if (m_next == m_end)
            return false;
        ++m_row;
        m_values.begin(names.size());
        size_t number = 0;
        for (const JsonNode& member : *m_next)
            m_values.add(numberOf(member, number++), valueOf(member));
        m_next = m_next->next();
        values = m_values.values();
        return true;
    }

    std::u16string place() const override { return u"row " + ShrIntegerText(m_row); }

private:
    static bool isListOfRows(const JsonNode& list) {
        for (const JsonNode& row : list)
            if (row.kind != JsonKind::object)
                return false;
        return list.kind == JsonKind::array && list.GetCount() > 0;
    }

    void open(const JsonNode* first, const JsonNode* end) {
        m_names = {};
        m_row = 0;
        for (const JsonNode* row = first; row != end; row = row->next()) {
            ++m_row;
            if (row->kind != JsonKind::object && (hasNames || row->kind != JsonKind::array))
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, place() + u" has no names");
            size_t number = 0;
            for (const JsonNode& member : *row)
                numberOf(member, number++);
        }
        m_row = 0;
        m_next = first;
        m_end = end;
        names = m_names.names;
    }

    // Most rows have the names of the first, in its order.
    size_t numberOf(const JsonNode& member, size_t place) {
        const std::u16string_view name = member.GetMemberName();
        if (!name.data())
            return m_names.numberOf(ShrIntegerText(int64_t(place) + 1));
        return place < m_names.names.size() && m_names.names[place] == name ? place : m_names.numberOf(name);
    }

    RFNamedValue valueOf(const JsonNode& member) const {
        switch (member.kind) {
        case JsonKind::null:
            return {Kind::null};
        case JsonKind::boolean:
            return {Kind::text, member.GetBool() ? u"true" : u"false"};
        case JsonKind::number:
            return {Kind::seconds, member.text()};
        case JsonKind::string:
            if (!rfJsonIsSound(member.text()))
                throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" has a text with a zero or half a character");
            return {Kind::text, member.text()};
        default:
            return {Kind::several};
        }
    }

    const std::u16string m_text;
    const RFJsonParser m_parser;
    const JsonNode *m_next = nullptr, *m_end = nullptr;
    RFNameList m_names;
    RFSparseRow m_values;
    int m_row = 0;
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenJsonRows(const RFNamedRequest& request) {
    return std::make_unique<JsonRows>(request);
}
