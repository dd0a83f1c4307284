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
    : m_table(columns.table), m_paths(paths.all), m_own(m_paths.size(), kNoColumn), m_called(m_paths.size()) {
    std::vector<std::u16string> names;
    std::vector<std::vector<Call>> calls;
    for (uint32_t path = 0; path < m_paths.size(); ++path) {
        names.push_back(m_paths[path].name);
        for (const Call& call : calls.emplace_back(callsFor(path)))
            names.push_back(call.name);
    }
    const std::vector<int> found = columns.find(names);
    auto column = found.begin();
    for (uint32_t path = 0; path < m_paths.size(); ++path) {
        m_own[path] = *column++;
        for (Call& call : calls[path]) {
            call.column = *column++;
            if (call.column > 0 && (!call.isForNumbers || columns.isNumber(call.column)) &&
                m_called[path].column == kNoColumn)
                m_called[path] = std::move(call);
        }
    }
}

std::vector<RFPathNames::Call> RFPathNames::callsFor(uint32_t path) const {
    constexpr size_t kMostNames = 16, kShortest = 3;
    const std::u16string &name = m_paths[path].name, plain = rfPlainName(name);
    std::vector<Call> calls;
    // Groups around, up to the list, may stand before it: "address city", "customer city", "customer address city".
    std::vector<std::u16string> names = {name};
    bool isInRecord = true;
    for (uint32_t group = m_paths[path].above; isInRecord && group != kNone && !titleOf(group).empty();
         group = m_paths[group].above) {
        isInRecord = !isOfList(group);
        const size_t count = names.size();
        for (const std::u16string& title : isInRecord ? std::vector{titleOf(group)} : rfSingularsOf(titleOf(group))) {
            if (title.size() >= kShortest && plain.starts_with(rfPlainName(title))) // the order_no of an order
                calls.push_back({name});
            for (size_t i = 0; i < count && names.size() < kMostNames; ++i)
                calls.push_back({names.emplace_back(title + u' ' + names[i])});
        }
    }
    // A group may stand for one value: "total": {"value": 5, "currency": "EUR"},
    // <BookgDt><Dt>2026-01-31</Dt></BookgDt>, and where a number is wanted, "customer": {"id": 5, "name": "Ann"}.
    bool isValue = plain == u"value" || plain == u"amount" || name == u"#text";
    for (uint32_t group = m_paths[path].above; group != kNone && group != 0 && !m_paths[group].repeats;
         group = m_paths[group].above) {
        const std::u16string title = rfPlainName(titleOf(group));
        if (plain == u"id" && group == m_paths[path].above)
            calls.push_back({titleOf(group), kNoColumn, true});
        if (!std::exchange(isValue, false) && (m_paths[path].isAttribute || !holdsOne(group)))
            break;
        if (title != u"id" && title != u"name")
            calls.push_back({titleOf(group)});
    }
    return calls;
}

// Lists of XML may have one element alone: <items><item>...</item></items>.
bool RFPathNames::isOfList(uint32_t path) const {
    const RFFilePath& element = m_paths[path];
    return element.repeats || (element.above != kNone && isListOf(m_paths[element.above].name, element.name));
}

// Whether each group of this path has a single element.
bool RFPathNames::holdsOne(uint32_t group) const {
    size_t count = 0;
    for (const uint32_t path : m_paths[group].below) {
        count += m_paths[path].isAttribute ? 0 : m_paths[path].count;
        if (count > m_paths[group].count) // saves time where one object has thousands of keys
            return false;
    }
    return true;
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
