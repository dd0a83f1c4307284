/*
 * Finds out whether a join repeats the rows of a table, from the equal columns in the select's
 * text and the keys that the database reports. The constructor does the work: it reads the tables,
 * gathers the equal pairs and marks each table from which all others can be reached by their keys.
 * After that, standsOnce() only looks up the table of a column. The pairs point into m_tables, so
 * that list has to be complete before the first pair is made.
 */
#include "rf/gen/pages/joined_tables.h"

#include "runtime/database/describe/describe.h"
#include "runtime/database/sql_text.h"
#include "runtime/database/table_columns.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <regex>
#include <set>

namespace {

// A plain name, or one in double quotes or backticks. Bytes from 0x80 on count as letters, because
// the text is searched as UTF-8.
const std::string kWord = R"re((?:[A-Za-z_\x80-\xff][\w\x80-\xff$]*|"[^"]+"|`[^`]+`))re";

std::u16string lastPart(std::u16string_view name) {
    const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(name);
    return parts.empty() ? u"" : parts.back().text;
}

bool holds(const std::vector<std::u16string>& names, std::u16string_view wanted) {
    return std::ranges::any_of(names, [&](const auto& name) { return ShrEqualsIgnoringCase(name, wanted); });
}

} // namespace

RFJoinedTables::RFJoinedTables(CVTransaction& transaction, std::u16string_view select) {
    select = select.substr(0, ShrSqlFindClause(select, u"union")); // the first one names the columns
    const std::vector<ShrSqlTable> written = ShrSqlTablesWithAliases(select);
    // m_tables stays empty then, and standsOnce() agrees to every column.
    if (written.size() < 2)
        return;
    for (const auto& [name, alias] : written) {
        m_tables.push_back({lastPart(name), lastPart(alias), ShrDbGetKeyColumns(transaction, name), {}});
        for (ShrDbTableColumn& column : ShrDbTableColumns(transaction, name))
            m_tables.back().columns.push_back(std::move(column.name));
    }
    // Starts at "from", because a comparison in the list of columns before it joins nothing.
    const Equals equals = findEquals(select.substr(ShrSqlFindClause(select, u"from")));
    for (Table& table : m_tables)
        table.standsOnce = tellsAll(table, equals);
}

bool RFJoinedTables::standsOnce(std::u16string_view column) const {
    // In a join, a column whose table is not found counts as repeated.
    const Table* const table = find(column).table;
    return m_tables.empty() || (table && table->standsOnce);
}

RFJoinedTables::Column RFJoinedTables::find(std::u16string_view column) const {
    const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(column);
    if (parts.empty())
        return {};
    const std::u16string& name = parts.back().text;
    // "o.freight" goes by alias or name; "freight" alone belongs to the first table that has such
    // a column.
    const auto isOwner = [&](const Table& table) {
        if (parts.size() == 1)
            return holds(table.columns, name);
        const std::u16string& owner = parts[parts.size() - 2].text;
        return ShrEqualsIgnoringCase(table.alias, owner) || ShrEqualsIgnoringCase(table.name, owner);
    };
    const auto found = std::ranges::find_if(m_tables, isOwner);
    return {found == m_tables.end() ? nullptr : &*found, name};
}

// "o.id = i.order_id", and "using (order_id)"
RFJoinedTables::Equals RFJoinedTables::findEquals(std::u16string_view select) const {
    Equals equals;
    const std::string name = "(" + kWord + "(?:\\." + kWord + ")*)", text = ShrToUtf8(select);
    // "<=" and ">=" do not match, since only blanks may stand between a name and the sign.
    const std::regex equal(name + "\\s*=\\s*" + name), shared("\\busing\\s*\\(([^)]*)\\)", std::regex::icase);
    for (std::sregex_iterator found(text.begin(), text.end(), equal), end; found != end; ++found)
        equals.emplace_back(find(ShrFromUtf8((*found)[1].str())), find(ShrFromUtf8((*found)[2].str())));
    for (std::sregex_iterator found(text.begin(), text.end(), shared), end; found != end; ++found) {
        const std::u16string list = ShrFromUtf8((*found)[1].str());
        for (const std::u16string_view column : ShrSqlSplitList(list)) {
            const Column first = find(column);
            for (const Table& table : m_tables)
                if (&table != first.table && holds(table.columns, first.name))
                    equals.emplace_back(first, Column{&table, first.name});
        }
    }
    return equals;
}

// An item tells its order by the order's key, and the order tells the customer: each line is that of an item.
bool RFJoinedTables::tellsAll(const Table& detail, const Equals& equals) const {
    // With o.id = i.order_id and c.id = o.customer_id, items tell orders and these tell customers:
    // 3 of 3. Orders tell customers but not the key of items: 2 of 3, so their freight stands in
    // several lines.
    std::set<const Table*> told = {&detail};
    const auto isTold = [&](const Table& table) {
        const auto isKnown = [&](const std::u16string& key) {
            const auto is = [&](const Column& a, const Column& b) {
                return a.table == &table && ShrEqualsIgnoringCase(a.name, key) && told.contains(b.table);
            };
            return std::ranges::any_of(
                equals, [&](const auto& pair) { return is(pair.first, pair.second) || is(pair.second, pair.first); });
        };
        // A key of several columns needs a partner for each. Without the first test, a table
        // without a key would pass, as all_of is true for nothing.
        return !table.key.empty() && std::ranges::all_of(table.key, isKnown);
    };
    // Repeats until a round adds nothing, since a table may be told by one that follows it in the
    // list.
    for (size_t before = 0; before != told.size();) {
        before = told.size();
        for (const Table& table : m_tables)
            if (!told.contains(&table) && isTold(table))
                told.insert(&table);
    }
    return told.size() == m_tables.size();
}
