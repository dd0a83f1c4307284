/*
 * Finds the columns for values that stand in nested groups, by their own names and by names made
 * with the titles of the groups around them. The constructor gathers all these names, asks the
 * table once, and keeps for each path the column of its own name and the first call that fits. The
 * order in which callsFor lists the calls is therefore their precedence. Apart from this, a group
 * can be compared with the name of the table, where singular and plural count as alike.
 */
#include "rf/output/import/named/path_names.h"

#include "rf/output/import/named/name_mapping.h"
#include "rf/output/import/named/sparse_row.h"

#include <algorithm>
#include <array>

namespace {

constexpr uint32_t kNone = RFFilePath::kNone;
constexpr int kNoColumn = RFNamedRows::kNoColumn;

// "order" of "orders", in whatever language that goes.
std::vector<std::u16string> singularsOf(const std::u16string& list) {
    // "orders" gives "orders", "order" and "orde", and "entries" also "entry". The list itself
    // must stay first, as callsFor builds the longer names on it. Words of three letters are not
    // cut.
    constexpr size_t kShortest = 3, kLongestEnding = 2;
    std::vector<std::u16string> singulars = {list};
    if (list.ends_with(u"ies"))
        singulars.push_back(list.substr(0, list.size() - 3) + u'y');
    for (size_t length = list.size(); length > kShortest && list.size() - length < kLongestEnding;)
        singulars.push_back(list.substr(0, --length));
    return singulars;
}

} // namespace

RFPathNames::RFPathNames(const std::vector<RFFilePath>& paths, const RFNamedRows::Columns* columns)
    : m_paths(paths), m_table(columns ? columns->table : u""), m_own(paths.size(), kNoColumn), m_called(paths.size()) {
    RFNameList names;
    // callsFor has to give the same names here and in the second pass, because the answers are
    // found by the numbers that the names get now.
    for (uint32_t path = 0; path < paths.size(); ++path) {
        names.numberOf(paths[path].name);
        for (const Call& call : callsFor(path))
            names.numberOf(call.name);
    }
    const std::vector<int> found = columns ? columns->find(names.names) : std::vector<int>();
    // This also holds without a table to ask, as nothing was found then. Each path gets its own
    // number as its column, and no calls are made.
    m_areByPlace = std::ranges::all_of(found, [](int column) { return column == kNoColumn; });
    for (uint32_t path = 0; path < paths.size(); ++path) {
        m_own[path] = m_areByPlace ? int(path) : found[names.numberOf(paths[path].name)];
        for (Call& call : m_areByPlace ? std::vector<Call>() : callsFor(path)) {
            call.column = found[names.numberOf(call.name)];
            // A name with the group counts even beside a column of the value's own name. The title
            // of the group alone is weaker: it needs a value whose own name has no column.
            const bool fits =
                call.kind == Call::whole ||
                (m_own[path] == kNoColumn && (call.kind == Call::ofGroup || columns->isNumber(call.column)));
            if (call.column > 0 && fits && m_called[path].column == kNoColumn)
                m_called[path] = std::move(call);
        }
    }
}

std::vector<RFPathNames::Call> RFPathNames::callsFor(uint32_t path) const {
    std::vector<Call> calls;
    uint32_t group = m_paths[path].above;
    if (group == kNone || titleOf(group).empty())
        return calls;
    const std::u16string &name = m_paths[path].name, plain = rfPlainName(name);
    for (const std::u16string& one : singularsOf(titleOf(group))) {
        calls.push_back({one + u' ' + name});
        if (plain.starts_with(rfPlainName(one))) // the order_no of an order
            calls.push_back({name});
    }
    const std::u16string withGroup = calls[0].name;
    uint32_t outer = m_paths[group].above;
    // For a city in the address of a customer this adds "customer address city" and "customer
    // city" to "address city".
    for (int level = 0; level < 3 && outer != kNone && !titleOf(outer).empty(); ++level, outer = m_paths[outer].above) {
        calls.push_back({titleOf(outer) + u' ' + withGroup});
        calls.push_back({titleOf(outer) + u' ' + name}); // the customer's city, also where it stands in an address
    }

    // A group in the place of one value: "total": {"value": 5, "currency": "EUR"}, "customer": {"id": 5, "name": "Ann"}
    // for their numbers, <BookgDt><Dt>2026-01-31</Dt></BookgDt>.
    if (m_paths[group].repeats)
        return calls;
    // An amount in "total" may go to any column called "total", but the id in "customer" only to
    // one of numbers, so that it does not fill a column of names.
    if (plain == u"value" || plain == u"amount")
        calls.push_back({titleOf(group), kNoColumn, Call::ofGroup});
    else if (plain == u"id")
        calls.push_back({titleOf(group), kNoColumn, Call::ofGroupForNumbers});
    // A value that is wrapped several times gets the title of each wrapper, from the inside out,
    // until a group repeats, holds more, or is the top of the file.
    for (; !m_paths[path].isAttribute && group != 0 && !m_paths[group].repeats && isOnlyOneIn(group);
         group = m_paths[group].above)
        calls.push_back({titleOf(group), kNoColumn, Call::ofGroup});
    return calls;
}

// Each such group has one of its elements.
bool RFPathNames::isOnlyOneIn(uint32_t group) const {
    const std::u16string name = rfPlainName(titleOf(group));
    // Ten groups with ten Dt pass, and so do ten with six Dt and four DtTm. Ten Dt and three Tm
    // make 13, and neither may stand for the group.
    size_t count = 0;
    for (const uint32_t path : m_paths[group].below)
        count += m_paths[path].isAttribute ? 0 : m_paths[path].count;
    return count <= m_paths[group].count && name != u"id" && name != u"name";
}

const std::u16string& RFPathNames::titleOf(uint32_t path) const {
    return m_paths[path].title.empty() ? m_paths[path].name : m_paths[path].title;
}

// The "items" of an order are what a table "order_items" holds.
bool RFPathNames::isLikeTable(uint32_t path) const {
    if (m_paths[path].isTable)
        return ShrEqualsIgnoringCase(m_paths[path].name, m_table);
    const std::u16string name = rfPlainName(titleOf(path));
    // Without an underscore rfind gives npos, and npos + 1 is 0, so both entries are the whole
    // name. Either side may be the plural: "item" suits "order_items" too.
    return std::ranges::any_of(std::array{m_table, m_table.substr(m_table.rfind(u'_') + 1)},
                               [&](const std::u16string& table) {
                                   const std::u16string plain = rfPlainName(table);
                                   return rfIsListOf(plain, name) || rfIsListOf(name, plain);
                               });
}

// Short words are alike by chance: a Bal is not of a bank.
bool rfIsListOf(std::u16string_view list, std::u16string_view one) {
    constexpr size_t kShortest = 3, kLongestEnding = 3;
    // The last letter may change in words of more than three: "entry" has the stem "entr", and
    // "entries" with its 7 letters just fits. "customers" is too long to be a list of "custom".
    const size_t stem = one.size() - (one.size() > kShortest);
    return one.size() >= kShortest && list.size() >= one.size() && list.size() <= stem + kLongestEnding &&
           ShrEqualsIgnoringCase(list.substr(0, stem), one.substr(0, stem));
}
