// JSON: a list of records, whatever stands around it, or one record alone.
#include "rf/json/values.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/documents/document_rows.h"
#include "rf/output/import/named/documents/json_portions.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/characters.h"

#include <algorithm>
#include <map>

namespace {

using Kind = RFNamedValue::Kind;

constexpr uint32_t kNone = RFFilePath::kNone;

// "orders" of "orders-2026.json": people call an export like what is in it.
std::u16string nameInFileName(const std::u16string& file) {
    // Without a slash rfind() gives npos, and adding 1 makes that 0, so the whole name is used. A
    // name that starts with a digit gives an empty title.
    const std::u16string_view name = std::u16string_view(file).substr(file.rfind(u'/') + 1);
    const auto isOfWord = [](char16_t c) { return ShrIsLetter(c) || c == u'_'; };
    return std::u16string(name.begin(), std::ranges::find_if_not(name, isOfWord));
}

// {"data": [...]} says nothing of its records.
bool saysNothing(std::u16string_view list) {
    // The empty name is the one findOutline() gives to records of a list that has nothing around
    // it.
    constexpr std::u16string_view kNames[] = {u"", u"data", u"results", u"records", u"rows", u"value"};
    return std::ranges::count(kNames, list) > 0;
}

// Containers must not come here, as whatever is no string, number or null is asked for its
// boolean. Null becomes an empty text, and only its kind tells it from a real one.
std::u16string_view plainTextOf(const JsonNode& value) {
    const bool hasText = value.kind == JsonKind::string || value.kind == JsonKind::number;
    return hasText ? value.text() : value.kind == JsonKind::null ? u"" : value.GetBool() ? u"true" : u"false";
}

// An empty group gives false, so [] holds no records and {} is no list by name. The test is a
// plain function pointer, so a lambda passed here cannot capture anything.
bool areAll(const JsonNode& members, bool (*are)(const JsonNode&)) {
    for (const JsonNode& member : members)
        if (!are(member))
            return false;
    return members.GetCount() > 0;
}

// {"$date": "2026-01-31T10:20:30Z"}: a database says so what its values are.
bool isTypedValue(const JsonNode& member) {
    return member.kind == JsonKind::object && member.GetCount() == 1 &&
           member.begin().node->GetMemberName().starts_with(u'$');
}

bool isObject(const JsonNode& value) {
    return value.kind == JsonKind::object;
}

// [{"a": 1}] and {"a": 1} hold records. ["a", "b"], [] and {} do not, and are told as values.
bool holdsRecords(const JsonNode& member) {
    return member.kind == JsonKind::array ? areAll(member, isObject)
                                          : isObject(member) && member.GetCount() > 0 && !isTypedValue(member);
}

// Whether the names of members are data: {"2026-01-05": {...}, "2026-01-06": {...}}, or {"Red Room": [{...}, {...}]}.
// No record has that many parts.
bool isListByName(const JsonNode& group) {
    constexpr int kMostParts = 50;
    // A space counts only in the name of a list: "Red Room" with an array is data, but {"Bill to":
    // {...}, "Ship to": {...}} stays one record with two parts.
    const auto isData = [](const JsonNode& member) {
        const std::u16string_view name = member.GetMemberName();
        return !name.empty() &&
               (ShrIsDigit(name[0]) || name[0] == u'-' || (!isObject(member) && name.find(u' ') != name.npos));
    };
    return isObject(group) && areAll(group, holdsRecords) && (group.GetCount() > kMostParts || areAll(group, isData));
}

// Libraries write tables column by column: {"id": {"0": 7, "1": 8}, "name": {"0": "Ann", "1": "Bob"}}, and services for
// measures {"time": ["10:00", "11:00"], "rain": [0, 1.5]}.
bool isByColumns(const JsonNode& group) {
    if (group.kind != JsonKind::object || group.GetCount() == 0)
        return false;
    // The first column sets the measure: the others must have its kind and its count, as
    // tellColumns() pairs the values by their place alone.
    const JsonNode& first = *group.begin().node;
    const bool isNumbered = first.kind == JsonKind::object;
    bool hasNumbers = false;
    for (const JsonNode& column : group) {
        if (!column.isContainer() || column.kind != first.kind || column.GetCount() != first.GetCount() ||
            column.GetCount() == 0 || (isNumbered && column.begin().node->GetMemberName() != u"0"))
            return false;
        for (const JsonNode& value : column) {
            if (value.isContainer())
                return false;
            hasNumbers |= value.kind == JsonKind::number;
        }
    }
    // Plain lists need more proof, as a record may have some of equal length. {"tags": ["a", "b"],
    // "sizes": ["S", "M"]} has no number and stays a record, and so does {"rain": [0, 1.5]} with
    // its single list.
    return isNumbered || (hasNumbers && group.GetCount() > 1 && first.GetCount() > 1);
}

// {"message": "Bad credentials", "status": 401}: a service that was asked for records.
bool isAnswer(const JsonNode& root) {
    // Static, so that the lambdas below can use both without a capture, which areAll() would not
    // accept.
    static constexpr std::u16string_view kMessages[] = {u"error", u"errors", u"message", u"detail"},
                                         kBeside[] = {u"code",      u"status",    u"statusCode", u"documentation_url",
                                                      u"title",     u"type",      u"path",       u"timestamp",
                                                      u"instance",  u"details",   u"success",    u"ok",
                                                      u"requestId", u"request_id"};
    const auto isBeside = [](const JsonNode& member) {
        return std::ranges::count(kBeside, member.GetMemberName()) > 0;
    };
    const auto isOfAnswer = [](const JsonNode& member) {
        if (member.GetMemberName() == u"message" && member.kind == JsonKind::array && holdsRecords(member))
            return false; // {"status": "success", "message": [{...}, {...}]}
        return std::ranges::count(kMessages, member.GetMemberName()) +
                   std::ranges::count(kBeside, member.GetMemberName()) >
               0;
    };
    // Each member must be in one of the two lists, and at least one must be more than a companion.
    // {"status": 401} alone is no answer, and neither is {"message": "Hi", "id": 7}, as id is in
    // neither list.
    return isObject(root) && areAll(root, isOfAnswer) && !areAll(root, isBeside);
}

// {"status": "ok", "page": {"number": 1}, "orders": []}
bool isEmptyPage(const JsonNode& root) {
    bool hasEmptyList = false;
    // In the example "page" has no list inside and changes nothing, while "orders" is an empty one
    // and makes the result true. An "error" with a text, or a list of records, ends it with false
    // at once; an "error" that is null counts as blank.
    for (const JsonNode& member : root) {
        const std::u16string_view name = member.GetMemberName();
        const bool isMessage = name == u"error" || name == u"errors" || name == u"message",
                   isBlank = member.isContainer() ? member.GetCount() == 0 : plainTextOf(member).empty();
        if ((isMessage && !isBlank) || (member.kind == JsonKind::array && holdsRecords(member)))
            return false;
        hasEmptyList |= (member.kind == JsonKind::array && isBlank) || (isObject(member) && isEmptyPage(member));
    }
    return hasEmptyList;
}

Kind kindOf(const JsonNode& value) {
    if (value.isContainer())
        return Kind::json;
    // An unsound string gets the kind at which read() refuses the row. Booleans fall through to
    // text.
    return value.kind == JsonKind::null                                     ? Kind::null
           : value.kind == JsonKind::number                                 ? Kind::moment
           : value.kind == JsonKind::string && !rfJsonIsSound(value.text()) ? kRFUnsoundText
                                                                            : Kind::text;
}

// The constructor makes the outline, then findNames() or takeAll() fills wanted, and read() has
// the elements told once more. tell() knows the two readings apart by whether wanted has fields,
// so nothing may fill it before the outline is done.
class JsonRows final : public RFDocumentRows {
public:
    explicit JsonRows(const RFNamedRequest& request) : m_file(request.file), m_portions(request.file) {
        hasNames = request.hasNames;
        const JsonNode& root = m_portions.root();
        if (!root.isContainer())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"it is no array of rows");
        hasMomentsOfTables = hasNames && isByColumns(root) && root.begin().node->kind == JsonKind::object;
        const bool isOfLines = ShrLower(request.file).ends_with(u".jsonl"); // even if it has a single line
        // Records of a list get a path of their own below the root. A lone object is the root
        // itself, and m_outermost stays 0.
        findOutline(isOfLines || root.kind == JsonKind::array || isListByName(root));
        if (!hasNames)
            takeAll();
    }

    void findNames(const Columns& columns) override {
        constexpr size_t kLongestAnswer = 200;
        const JsonNode& root = m_portions.root();
        // Only a lone object is taken for an answer. In a list, the same members are those of a
        // record.
        if (m_outermost == 0 && isAnswer(root))
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"it has no rows, but an answer: " +
                                                            rfJsonText(root).substr(0, kLongestAnswer) +
                                                            u". A record stands in brackets, as in [{...}]");
        try {
            RFDocumentRows::findNames(columns);
        } catch (const RFSeveralLists& several) { // a single order, with an address to pay and one to send to
            if (m_outermost != 0)
                throw;
            // The search threw before wanted was assigned, so it is still empty and this makes an
            // outline again. Now the object is a list of one record; if that is not chosen as the
            // row, the first error stands.
            findOutline(true);
            RFDocumentRows::findNames(columns);
            if (wanted.row != m_outermost)
                throw RFSeveralLists(several);
        }
        if (m_lists[wanted.row] > 1)
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES,
                                   u"it has several lists of rows with such names. Save one alone");
        const auto isEmpty = [](const JsonNode& member) {
            return member.isContainer() ? member.GetCount() == 0 : member.kind != JsonKind::string;
        };
        const auto isNoList = [](const JsonNode& member) { return member.kind != JsonKind::array; };
        const auto isTaken = [](int column) { return column > 0; };
        // {"total": 0, "orders": []} passes the first test, with an empty list and no string
        // beside it. {"status": "ok", "orders": []} has a string and needs the second, which holds
        // only as long as none of the names found belongs to a column.
        const bool isPage =
            isObject(root) && ((areAll(root, isEmpty) && !areAll(root, isNoList)) ||
                               (isEmptyPage(root) && std::ranges::none_of(columns.find(names), isTaken)));
        if (wanted.row == kNone && isPage) {
            // With no names, read() returns before anything is told.
            names.clear(); // {"total": 0, "orders": []}
            isEmptyList = true;
        }
        // Only a file of [] ends up here with such a root, since a later portion without elements
        // is refused when it is parsed.
        isEmptyList |= root.kind == JsonKind::array && root.GetCount() == 0;
        for (const int column : columns.find(names))
            m_takesValues.push_back(column > 0 && !columns.holdsJson(column));
    }

private:
    // Starts again from empty paths, in which the root is always number 0. The titles come after
    // findPaths(), as nothing is known below the root until then: the records of a bare list in
    // "orders-2026.json" have the empty name and get the title "orders".
    void findOutline(bool isList) {
        paths = RFFilePaths();
        m_lists.clear();
        paths.find(kNone, u"");
        paths.tellsNulls = true;
        if (isList)
            paths.all[m_outermost = paths.find(0, u"")].repeats = true;
        findPaths();
        for (const uint32_t below : paths.all[0].below) {
            RFFilePath& path = paths.all[below];
            path.saysNothing = saysNothing(path.name);
            path.title = path.saysNothing ? nameInFileName(m_file) : u"";
        }
    }

    // Each member of the outermost records becomes a field, in the order in which they were first
    // met. Records that are lists have the names "1", "2" and so on from pathBelow().
    void takeAll() {
        wanted = RFRowPaths(paths.all.size());
        wanted.row = m_outermost;
        for (const uint32_t path : paths.all[m_outermost].below) {
            wanted.fields[path] = uint32_t(names.size());
            names.push_back(paths.all[path].name);
        }
    }

    void tell(RFElementListener& listener) override {
        m_listener = &listener;
        m_portions.rewind();
        // Counts on through all portions, so that an error names the row of the file and only its
        // very first row can be headings.
        int64_t row = 0;
        do {
            const JsonNode& root = m_portions.root();
            if (root.kind == JsonKind::object) {
                hasNames ? tellRecords(root, m_outermost) : tellRecord(root, m_outermost);
                // In a do loop this goes to the condition, so the next portion is still asked for.
                continue;
            }
            for (const JsonNode& record : root) {
                if (++row == 1 && hasNames && record.kind == JsonKind::array)
                    m_hasHeadings = findHeadings(record);
                else if (record.kind == JsonKind::object ||
                         (record.kind == JsonKind::array && (m_hasHeadings || !hasNames)))
                    tellRecord(record, m_outermost);
                else
                    throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"row " + ShrIntegerText(row) + u" has no names");
            }
        } while (listener.goesOn() && m_portions.next());
    }

    // [["Day", "Item"], ["2026-01-31", "Tea"]]
    bool findHeadings(const JsonNode& names) {
        // Added in this order, the names lend their places to the values of later rows: "Item" is
        // second, and so is "Tea". The second reading comes through here too, and then finds the
        // paths it already has.
        for (const JsonNode& name : names) {
            if (name.kind != JsonKind::string || name.text().empty())
                throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"row 1 has no names");
            paths.find(m_outermost, name.text());
        }
        return true;
    }

    // One record, or a list of them. Those that stand below data have it, too, without a name.
    void tellRecords(const JsonNode& records, uint32_t path, int depth = 0, std::u16string_view data = {}) {
        const bool isByName = isListByName(records), isList = isByName || records.kind == JsonKind::array;
        // This is asked before isByName is used, since a table of 60 numbered columns would pass
        // as a list by name as well, with more than 50 members that hold records.
        if (isByColumns(records)) {
            paths.all[path].repeats = true;
            return tellColumns(records, path);
        }
        if (!isList)
            return tellRecord(records, path, depth, data);
        paths.all[path].repeats = true;
        // Both records of {"Red Room": [{...}, {...}]} are told with "Red Room", as the list
        // inside hands on the name it was given. A further list by name would replace it with its
        // own.
        for (const JsonNode& record : records)
            tellRecords(record, path, depth + 1, isByName ? record.GetMemberName() : data);
    }

    void tellRecord(const JsonNode& record, uint32_t path, int depth = 0, std::u16string_view data = {}) {
        constexpr int kDeepest = 256;
        m_listener->begin(path, Kind::json);
        size_t place = 0;
        for (const JsonNode& member : record) {
            const uint32_t below = pathBelow(path, record, member, place++);
            // A member is told as one value when a column wants it whole, when it holds no records
            // or when it lies too deep. Otherwise its records become elements of their own, which
            // can be rows.
            if (!hasNames || isWanted(below) || depth >= kDeepest || !holdsRecords(member))
                tellValue(member, below);
            else
                tellRecords(member, below, depth + 1);
        }
        if (!data.empty()) {
            part = data;
            const uint32_t below = paths.find(path, kRFNoName);
            m_listener->begin(below, Kind::text);
            // The collector appends to the field begun last, so a name that nobody wants would end
            // up in the text of another field.
            if (isOutline() || isWanted(below))
                m_listener->addText(data);
            m_listener->end();
        }
        m_listener->end();
    }

    // Keeps one pointer for each column and moves them all on by one value per row. {"time":
    // ["10:00", "11:00"], "rain": [0, 1.5]} gives a record of "10:00" and 0, then one of "11:00"
    // and 1.5.
    void tellColumns(const JsonNode& columns, uint32_t path) {
        std::vector<const JsonNode*> values;
        for (const JsonNode& column : columns)
            values.push_back(column.begin().node);
        for (int row = columns.begin().node->GetCount(); row > 0; --row) {
            // Not told as JSON, since no single piece of the file is this row and a column could
            // not keep it whole.
            m_listener->begin(path, Kind::text);
            size_t column = 0;
            for (const JsonNode& named : columns) {
                const JsonNode*& value = values[column++];
                tellValue(*value, paths.find(path, named.GetMemberName()));
                value = value->next();
            }
            m_listener->end();
        }
    }

    bool isOutline() const { return wanted.fields.empty(); }
    // isOutline() is asked first, as there are no fields to index during the first reading.
    bool isWanted(uint32_t path) const { return !isOutline() && wanted.fields[path] != kNone; }

    // Values without a name have their place.
    uint32_t pathBelow(uint32_t above, const JsonNode& record, const JsonNode& member, size_t place) {
        const std::u16string_view name = member.GetMemberName();
        const std::vector<uint32_t>& below = paths.all[above].below;
        // Elements of a list have no name at all, while a member called "" does have one. Below
        // two headings, a third value finds no place and gets the path "3".
        if (!name.data())
            return place < below.size() ? below[place] : paths.find(above, ShrIntegerText(int64_t(place) + 1));
        if (name != u"data" || member.kind != JsonKind::array)
            return paths.find(above, name);
        // Databases write {"type": "table", "name": "orders", "data": [...]} for each.
        const bool isTable = record.GetMemberString(u"type") == u"table";
        const uint32_t path = paths.find(above, isTable ? record.GetMemberString(u"name").value_or(u"") : name);
        paths.all[path].isTable = isTable;
        // Adds 1 in the first reading and 0 in the second, so the count is that of the file.
        m_lists[path] += isOutline();
        return path;
    }

    // A value such as {"$date": "2026-01-31T10:20:30Z"} is replaced by the text in it, under the
    // same path. If a container stands inside, it is kept as JSON.
    void tellValue(const JsonNode& member, uint32_t path) {
        if (isTypedValue(member) && !member.begin().node->isContainer())
            return tellValue(*member.begin().node, path);
        // After this the path has a field, by which m_takesValues can be indexed. That list is
        // empty for a file without names, so hasNames is asked before it.
        if (!isOutline() && !isWanted(path))
            return;
        // {"capital": ["Oslo"]}
        if (!isOutline() && member.kind == JsonKind::array && member.GetCount() == 1 &&
            !member.begin().node->isContainer() && hasNames && m_takesValues[wanted.fields[path]])
            return tellValue(*member.begin().node, path);
        m_listener->begin(path, kindOf(member));
        // Asked before any text is made, so JSON is written out only where someone takes it. In
        // the outline an empty list or object gives no text and leaves hasText alone; in the
        // second reading it is told as it stands.
        if (m_listener->takesText() && !member.isContainer())
            m_listener->addText(plainTextOf(member));
        else if (m_listener->takesText() && (!isOutline() || member.GetCount() > 0))
            m_listener->addText(rfJsonText(member));
        m_listener->end();
    }

    const std::u16string m_file;
    RFJsonPortions m_portions;
    RFElementListener* m_listener = nullptr;
    uint32_t m_outermost = 0; // path of the file's own records
    bool m_hasHeadings = false;
    std::vector<bool> m_takesValues; // by field: its column keeps no lists
    std::map<uint32_t, int> m_lists; // by path, of those called "data": they may be of several tables
};

} // namespace

// The constructor reads the whole file once, so an error in it is thrown from here, before there
// are any rows.
std::unique_ptr<RFNamedRows> rfOpenJsonRows(const RFNamedRequest& request) {
    return std::make_unique<JsonRows>(request);
}
