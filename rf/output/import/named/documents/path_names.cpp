#include "rf/output/import/named/documents/path_names.h"

#include "rf/output/import/named/name_mapping.h"

#include <algorithm>
#include <array>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

// A list is called like its elements, but for the ending, in any language: "items" and "item". A word of three letters
// must match as a whole: "Bal" is no element of a bank.
bool isListOf(std::u16string_view list, std::u16string_view one) {
    constexpr size_t kShortest = 3, kLongestEnding = 3;
    const size_t stem = one.size() - (one.size() > kShortest);
    return one.size() >= kShortest && list.size() >= one.size() && list.size() <= stem + kLongestEnding &&
           ShrEqualsIgnoringCase(list.substr(0, stem), one.substr(0, stem));
}

} // namespace

RFPathNames::RFPathNames(const RFFilePaths& paths, const RFNamedRows::Columns& columns)
    : m_all(paths), m_table(columns.table), m_own(m_paths.size(), kNoColumn), m_called(m_paths.size()) {
    std::vector<std::u16string> names;
    for (uint32_t path = 0; path < m_paths.size(); ++path) {
        names.push_back(m_paths[path].name);
        for (const Call& call : callsFor(path))
            names.push_back(call.name);
    }
    const std::vector<int> found = columns.find(names);
    auto column = found.begin();
    for (uint32_t path = 0; path < m_paths.size(); ++path) {
        m_own[path] = *column++;
        for (Call& call : callsFor(path)) {
            call.column = *column++;
            const bool fits = call.kind == Call::whole || (call.kind == Call::ofGroup && m_own[path] == kNoColumn) ||
                              (call.kind == Call::ofGroupForNumbers && columns.isNumber(call.column));
            if (call.column > 0 && fits && m_called[path].column == kNoColumn)
                m_called[path] = std::move(call);
        }
    }
}

std::vector<RFPathNames::Call> RFPathNames::callsFor(uint32_t path) const {
    std::vector<Call> calls;
    uint32_t group = m_paths[path].above;
    const std::u16string &name = m_paths[path].name, plain = rfPlainName(name);
    // A name may go with groups further out: the city in a customer's address is the "customer city". But the number of
    // an item is not that of its order.
    constexpr int kFarthest = 4;
    constexpr size_t kShortestGroup = 3;
    std::u16string whole = name; // with all groups up to there, which always means this path
    bool isNear = true;
    int skipped = 0;
    for (int level = 0; level < kFarthest && group != kNone && !titleOf(group).empty(); ++level) {
        isNear = isNear && (level == 0 || !m_all.has(group, name));
        for (const std::u16string& one : rfSingularsOf(titleOf(group))) {
            if (isNear)
                calls.push_back({one + u' ' + name});
            if (level > 0)
                calls.push_back({one + u' ' + whole});
            if (isNear && one.size() >= kShortestGroup &&
                plain.starts_with(rfPlainName(one))) // the order_no of an order
                calls.push_back({name});
        }
        if (isOfList(group))
            break;
        // Past one party at most: the name of its contact is not that of the company.
        skipped += (plain == u"name" || plain == u"id") && !isOnlyOneIn(group);
        isNear = isNear && skipped <= 1;
        whole.insert(0, titleOf(group) + u' ');
        group = m_paths[group].above;
    }

    // A group in the place of one value: "total": {"value": 5, "currency": "EUR"}, "customer": {"id": 5, "name": "Ann"}
    // for their numbers, <BookgDt><Dt>2026-01-31</Dt></BookgDt>.
    group = m_paths[path].above;
    if (calls.empty() || m_paths[group].repeats)
        return calls;
    if (plain == u"value" || plain == u"amount")
        calls.push_back({titleOf(group), kNoColumn, Call::ofGroup});
    else if (plain == u"id")
        calls.push_back({titleOf(group), kNoColumn, Call::ofGroupForNumbers});
    for (; !m_paths[path].isAttribute && group != 0 && !m_paths[group].repeats && isOnlyOneIn(group);
         group = m_paths[group].above)
        calls.push_back({titleOf(group), kNoColumn, Call::ofGroup});
    return calls;
}

// Lists of XML may have one element alone: <items><item>...</item></items>.
bool RFPathNames::isOfList(uint32_t path) const {
    const RFFilePath& element = m_paths[path];
    return element.repeats || (element.above != kNone && isListOf(m_paths[element.above].name, element.name));
}

// Whether each group of this path has a single element.
bool RFPathNames::isOnlyOneIn(uint32_t group) const {
    const std::u16string name = rfPlainName(titleOf(group));
    size_t count = 0;
    for (const uint32_t path : m_paths[group].below) {
        count += m_paths[path].isAttribute ? 0 : m_paths[path].count;
        if (count > m_paths[group].count) // saves time where one object has thousands of keys
            return false;
    }
    return name != u"id" && name != u"name";
}

const std::u16string& RFPathNames::titleOf(uint32_t path) const {
    return m_paths[path].title.empty() ? m_paths[path].name : m_paths[path].title;
}

// The "items" of an order are what a table "order_items" holds.
bool RFPathNames::isLikeTable(uint32_t path) const {
    if (m_paths[path].isTable)
        return ShrEqualsIgnoringCase(m_paths[path].name, m_table);
    const std::u16string name = rfPlainName(titleOf(path));
    return std::ranges::any_of(std::array{m_table, m_table.substr(m_table.rfind(u'_') + 1)},
                               [&](const std::u16string& table) {
                                   const std::u16string plain = rfPlainName(table);
                                   return isListOf(plain, name) || isListOf(name, plain);
                               });
}
