// An array of objects, or of arrays when only places count; or one object, which is a row.
#include "rf/json/values.h"
#include "rf/json/writer.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/documents/document_rows.h"
#include "rf/output/import/named/documents/json_portions.h"
#include "runtime/text/characters.h"

#include <algorithm>
#include <map>

namespace {

using Kind = RFNamedValue::Kind;

constexpr uint32_t kNone = RFFilePath::kNone;

// "orders" of "orders-2026.json": people call an export like what is in it.
std::u16string nameInFileName(const std::u16string& file) {
    const std::u16string_view name = std::u16string_view(file).substr(file.rfind(u'/') + 1);
    const auto isOfWord = [](char16_t c) { return ShrIsLetter(c) || c == u'_'; };
    return std::u16string(name.begin(), std::ranges::find_if_not(name, isOfWord));
}

// {"data": [...]} says nothing of its rows.
bool saysNothing(std::u16string_view list) {
    constexpr std::u16string_view kNames[] = {u"data", u"results", u"records", u"rows", u"value"};
    return std::ranges::count(kNames, list) > 0;
}

std::u16string_view plainTextOf(const JsonNode& value) {
    const bool hasText = value.kind == JsonKind::string || value.kind == JsonKind::number;
    return hasText ? value.text() : value.kind == JsonKind::null ? u"" : value.GetBool() ? u"true" : u"false";
}

// The nodes stand in the order of the text, and may be nested deeper than calls can be.
std::u16string textOf(const JsonNode& container) {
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
            out.WriteRaw(node->kind == JsonKind::null ? u"null" : plainTextOf(*node));
        }
    }
    closeUpTo(container.next());
    return out.GetText();
}

bool isListOfRows(const JsonNode& list) {
    for (const JsonNode& row : list)
        if (row.kind != JsonKind::object)
            return false;
    return list.kind == JsonKind::array && list.GetCount() > 0;
}

// {"$date": "2026-01-31T10:20:30Z"}: a database says so what its values are.
bool isTypedValue(const JsonNode& member) {
    return member.kind == JsonKind::object && member.GetCount() == 1 &&
           member.begin().node->GetMemberName().starts_with(u'$');
}

bool holdsRows(const JsonNode& member) {
    return isListOfRows(member) || (member.kind == JsonKind::object && member.GetCount() > 0 && !isTypedValue(member));
}

// {"id": {"0": 7, "1": 8}, "name": {"0": "Ann", "1": "Bob"}}: libraries for tables write each column by itself.
bool isByColumns(const JsonNode& root) {
    const int count = root.kind == JsonKind::object && root.GetCount() > 0 ? root.begin().node->GetCount() : 0;
    for (const JsonNode& column : root)
        if (count == 0 || column.kind != JsonKind::object || column.GetCount() != count ||
            column.begin().node->GetMemberName() != u"0")
            return false;
    return count > 0;
}

// {"time": ["10:00", "11:00"], "rain": [0, 1.5]}: services for measures write each column as a list.
bool isOfLists(const JsonNode& group) {
    const int count = group.kind == JsonKind::object && group.GetCount() > 1 ? group.begin().node->GetCount() : 0;
    bool hasNumbers = false;
    for (const JsonNode& column : group) {
        if (column.kind != JsonKind::array || column.GetCount() != count || count < 2)
            return false;
        for (const JsonNode& value : column) {
            hasNumbers |= value.kind == JsonKind::number;
            if (value.isContainer())
                return false;
        }
    }
    return hasNumbers;
}

Kind kindOf(const JsonNode& value) {
    if (value.isContainer())
        return Kind::json;
    return value.kind == JsonKind::null                                     ? Kind::null
           : value.kind == JsonKind::number                                 ? Kind::moment
           : value.kind == JsonKind::string && !rfJsonIsSound(value.text()) ? kRFUnsoundText
                                                                            : Kind::text;
}

const JsonNode* firstRowOf(const JsonNode& list) {
    return list.kind == JsonKind::array ? list.begin().node : &list;
}

class JsonRows final : public RFDocumentRows {
public:
    explicit JsonRows(const RFNamedRequest& request) : m_portions(request.file) {
        hasNames = request.hasNames;
        const JsonNode& root = m_portions.root();
        if (!root.isContainer())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is no array of rows");
        paths.find(kNone, u"");
        paths.tellsNulls = true;
        hasMomentsOfTables = hasNames && isByColumns(root);
        const bool isOfLines = ShrLower(request.file).ends_with(u".jsonl"); // even if it has a single line
        if (isOfLines || root.kind == JsonKind::array) {
            RFFilePath& rows = paths.all[m_outermost = paths.find(0, u"")];
            rows.repeats = rows.hasElements = rows.saysNothing = true;
        }
        bool hasText = root.kind != JsonKind::object;
        for (const JsonNode& member : root) {
            hasText |= member.isContainer() ? member.GetCount() > 0 : member.kind == JsonKind::string;
            m_isWithoutRows |= member.kind == JsonKind::array;
        }
        m_isWithoutRows &= !hasText;
        findPaths();
        for (const uint32_t below : paths.all[0].below) {
            RFFilePath& path = paths.all[below];
            path.saysNothing |= saysNothing(path.name);
            path.title = path.saysNothing ? nameInFileName(request.file) : u"";
        }
        if (!hasNames)
            takeAll();
    }

    void findNames(const Columns& columns) override {
        refuseMessage();
        RFDocumentRows::findNames(columns);
        if (m_lists[wanted.row] > 1)
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                                   u"it has several lists of rows with such names. Save one alone");
        const auto fits = [](int column) { return column > 0; };
        if (m_isWithoutRows && std::ranges::none_of(columns.find(names), fits))
            names.clear(), remark = u"the file has no rows";
    }

private:
    // {"message": "Bad credentials"}: a service that was asked for rows.
    void refuseMessage() {
        constexpr std::u16string_view kMessages[] = {u"error", u"errors", u"message", u"detail"},
                                      kBeside[] = {u"code",      u"status",    u"statusCode", u"documentation_url",
                                                   u"title",     u"type",      u"path",       u"timestamp",
                                                   u"instance",  u"details",   u"success",    u"ok",
                                                   u"requestId", u"request_id"};
        const JsonNode& root = m_portions.root();
        if (m_outermost != 0 || root.kind != JsonKind::object || root.GetCount() == 0)
            return;
        bool hasMessage = false;
        for (const JsonNode& member : root) {
            const bool isMessage = std::ranges::count(kMessages, member.GetMemberName()) > 0;
            hasMessage |= isMessage;
            if (!isMessage && std::ranges::count(kBeside, member.GetMemberName()) == 0)
                return;
        }
        if (hasMessage)
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"it has no rows, but an answer: " +
                                                            textOf(root).substr(0, kLongestAnswer) +
                                                            u". A record stands in brackets, as in [{...}]");
    }

    static constexpr size_t kLongestAnswer = 200;

    void takeAll() {
        wanted = RFRowPaths(paths.all.size());
        wanted.row = m_outermost;
        for (const uint32_t path : paths.all[m_outermost].below) {
            wanted.fields[path] = uint32_t(names.size());
            names.push_back(paths.all[path].name);
        }
    }

    void tell(RFElementListener& listener) override {
        m_portions.rewind();
        do
            tellPortion(m_portions.root(), listener);
        while (listener.goesOn() && m_portions.next());
    }

    void tellPortion(const JsonNode& root, RFElementListener& listener) {
        if (hasMomentsOfTables || (hasNames && isOfLists(root)))
            return tellColumns(root, m_outermost, listener);
        for (const JsonNode* row = firstRowOf(root); row != root.next(); row = row->next()) {
            ++m_rowCount;
            if (row->kind != JsonKind::object && (hasNames || row->kind != JsonKind::array))
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"row " + ShrIntegerText(m_rowCount) + u" has no names");
            tellRow(*row, m_outermost, 0, listener);
        }
    }

    void tellColumns(const JsonNode& columns, uint32_t path, RFElementListener& listener) {
        std::vector<const JsonNode*> values;
        for (const JsonNode& column : columns)
            values.push_back(column.begin().node);
        for (int row = columns.begin().node->GetCount(); row > 0; --row) {
            listener.begin(path, Kind::text);
            size_t column = 0;
            for (const JsonNode& named : columns) {
                const JsonNode*& value = values[column++];
                tellValue(*value, paths.find(path, named.GetMemberName()), listener);
                value = value->next();
            }
            listener.end();
        }
    }

    void tellRow(const JsonNode& row, uint32_t path, int depth, RFElementListener& listener) {
        constexpr int kDeepest = 256;
        listener.begin(path, Kind::json);
        uint32_t next = 0;
        for (const JsonNode& member : row) {
            const uint32_t below = pathBelow(path, member, next);
            const bool isField = !hasNames || isWanted(below);
            if (isField || depth == kDeepest || !holdsRows(member)) {
                tellValue(member, below, listener);
                continue;
            }
            if (isOfLists(member)) {
                paths.all[below].repeats = true;
                tellColumns(member, below, listener);
                continue;
            }
            if (member.kind == JsonKind::array && isOutline()) {
                if (paths.all[below].name == u"data")
                    ++m_lists[below];
                paths.all[below].repeats = true;
            }
            for (const JsonNode* inner = firstRowOf(member); inner != member.next(); inner = inner->next())
                tellRow(*inner, below, depth + 1, listener);
        }
        listener.end();
    }

    bool isOutline() const { return wanted.fields.empty(); }
    bool isWanted(uint32_t path) const { return !isOutline() && wanted.fields[path] != kNone; }

    // Values without a name have their place.
    uint32_t pathBelow(uint32_t above, const JsonNode& member, uint32_t& next) {
        const std::u16string_view name = member.GetMemberName();
        const std::vector<uint32_t>& below = paths.all[above].below;
        if (!name.data() && next < below.size())
            return below[next++];
        const bool isData = name.data() && (name.find(u' ') != name.npos || (!name.empty() && ShrIsDigit(name[0])));
        if (isData && isListOfRows(member)) { // {"Gray Room": [...], "Tan Room": [...]}: one list, in parts
            part = name;
            return paths.findNext(above, next, paths.all[above].name);
        }
        return paths.findNext(above, next, name.data() ? name : ShrIntegerText(int64_t(next) + 1));
    }

    void tellValue(const JsonNode& member, uint32_t path, RFElementListener& listener) const {
        if (isTypedValue(member) && !member.begin().node->isContainer())
            return tellValue(*member.begin().node, path, listener);
        if (!isOutline() && !isWanted(path))
            return;
        listener.begin(path, kindOf(member));
        if (listener.takesText() && !member.isContainer())
            listener.addText(plainTextOf(member));
        else if (listener.takesText() && (!isOutline() || member.GetCount() > 0))
            listener.addText(textOf(member));
        listener.end();
    }

    RFJsonPortions m_portions;
    int64_t m_rowCount = 0;
    bool m_isWithoutRows = false; // {"total": 0, "orders": []}, unless something in it fits a column
    uint32_t m_outermost = 0;     // path of the file's own rows
    // By path, of those called "data". Databases write {"type": "table", "name": "orders", "data": [...]} for each.
    std::map<uint32_t, int> m_lists;
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenJsonRows(const RFNamedRequest& request) {
    return std::make_unique<JsonRows>(request);
}
