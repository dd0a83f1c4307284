/*
 * Decides which column of a select's result goes into which column of the report, and warns where
 * the two do not belong together. The normal way is by position, where one value of the wrong type
 * refuses the whole match; when the columns of a table have changed under a select with a star, a
 * second way goes by name. Both give a list with a report column for each result column, where 0
 * means that it is left out. The warnings work on a finished match, and each kind goes to the log
 * at most once for an instance.
 */
#include "rf/data/database/retrieve/result_columns.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/describe/describe.h"
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/select/select.h"
#include "runtime/log.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <set>

namespace {

// Whether values of this database type can go into the column by its type alone. Types not named
// in the switch are refused.
bool fits(ShrDbType type, const RFColumnDef& column) {
    const RFValueType wanted = column.type;
    if (type == ShrDbType::other)
        return false;
    // The version of a row may be anything that changes with it.
    if (type == ShrDbType::anything || wanted == RFValueType::timestamp)
        return true;
    switch (type) {
    case ShrDbType::text:
    case ShrDbType::longText:
        return wanted == RFValueType::string;
    // Such text is also let into decimal and date columns, which plain text is not.
    case ShrDbType::looseText:
        return wanted == RFValueType::string || wanted == RFValueType::decimal || rfIsDateTime(wanted);
    case ShrDbType::number:
        return rfIsNumeric(wanted);
    case ShrDbType::flag:
        return rfIsNumeric(wanted) || wanted == RFValueType::string;
    case ShrDbType::date:
        return wanted == RFValueType::date || wanted == RFValueType::datetime;
    case ShrDbType::time: // some are longer than a day
        return wanted == RFValueType::time || wanted == RFValueType::string;
    case ShrDbType::datetime:
        return rfIsDateTime(wanted);
    case ShrDbType::binary:
        // Bytes are only taken by a string column that is marked to hold them as hex.
        return wanted == RFValueType::string && column.flags.has(RFColumnFlag::binaryHex);
    default:
        return false;
    }
}

// The selected name may be the column's own or the last part of its database name, in any case of
// letters: a column with the database name "orders.id" is called like a selected "ID".
bool areCalledAlike(const RFColumnDef& column, const ShrDbColumn& selected) {
    return ShrEqualsIgnoringCase(column.name, selected.name) ||
           ShrEqualsIgnoringCase(ShrSqlSplitName(column.databaseName).back().text, selected.name);
}

// Whether another column of the report has this name and gets a result column of another name. Names may occur twice.
bool hasNamesake(const std::vector<RFColumnDef>& columns, const std::vector<ShrDbColumn>& result,
                 const RFColumnMatch& match, const ShrDbColumn& selected) {
    return std::ranges::any_of(columns, [&](const RFColumnDef& column) {
        if (!column.isFetched() || !areCalledAlike(column, selected))
            return false;
        // The distance from the first column is the column's number, and its place among the
        // targets is the result column it gets. A column that gets none yields the size of the
        // result, which must be ruled out before it is used as an index.
        const size_t source =
            size_t(std::ranges::find(match.targets, &column - columns.data()) - match.targets.begin());
        return source == result.size() || !areCalledAlike(column, result[source]);
    });
}

// The warning for the log when the names show that columns are bound wrongly. Empty when they do not.
std::u16string faultOf(const std::vector<RFColumnDef>& columns, const std::vector<ShrDbColumn>& result,
                       const RFColumnMatch& match) {
    for (size_t i = 0; i < result.size(); ++i) {
        const RFColumnDef& target = columns[size_t(match.targets[i])];
        if (match.targets[i] == 0)
            return u"The select has more columns than the table: \"" + result[i].name + u"\" is left out.";
        // A differing name alone proves nothing, as a select may call a column as it likes. With
        // columns a, b and a select of b, a, the selected b goes into a while the column b gets a:
        // that is a fault. A selected "total" that goes into "amount" is none, as long as no
        // column is called "total".
        if (!areCalledAlike(target, result[i]) && hasNamesake(columns, result, match, result[i]))
            return u"The select's \"" + result[i].name + u"\" goes into the column \"" + target.name +
                   u"\": columns are bound by position.";
    }
    return match.isComplete ? u""
                            : u"The select has fewer columns than the table: those behind the first " +
                                  ShrIntegerText(int64_t(result.size())) + u" stay empty.";
}

// Kept with the instance, so that repeated retrieves do not fill the log with the same warning.
struct Warned {
    bool ofOtherColumns = false, ofUpdatedTable = false;
};

// Why the changes of rows that come from other tables are lost, or go where nobody looks for them. A view may read the
// table, or write into it.
std::u16string faultOfTarget(const RFTable& table, const std::vector<ShrDbColumn>& result, CVTransaction& transaction) {
    const std::u16string name = ShrSqlSplitName(table.updateTable).back().text;
    const auto isView = [&](std::u16string_view read) { return ShrDbViewText(transaction, read).has_value(); };
    ShrGuess guess(name);
    std::set<std::u16string> sources;
    // Each table is considered once, however many columns come from it. Calculated columns name no
    // table and are passed over.
    for (const ShrDbColumn& column : result)
        if (!column.table.empty() && sources.insert(column.table).second)
            guess.consider(column.table);
    // Both questions must fail before the table is called missing: the database knows no columns
    // of it and does not list it.
    if (ShrDbHeldColumns(transaction, table.updateTable).empty() && !transaction.connection->hasTable(name))
        return u"The database has no table " + ShrNamed(name) + u", into which update= saves what people change" +
               guess.endOfSentence();
    const bool tellsViews = !transaction.connection->writer().dialect().viewQuery.empty();
    // Stays silent wherever a view may explain the difference: if the database cannot tell views,
    // if no source is known, or if either side is a view.
    if (!tellsViews || sources.empty() || isView(table.updateTable) ||
        std::ranges::any_of(sources, [&](const std::u16string& read) { return isView(u'"' + read + u'"'); }))
        return {};
    return u"The rows come from " + ShrNamed(*sources.begin()) + u", and update= saves what people change in " +
           ShrNamed(name) + u", which the select does not read.";
}

// The same for a table whose key no column has, though the database knows one.
std::u16string faultOfKey(const RFTable& table, CVTransaction& transaction) {
    std::u16string keys;
    for (const std::u16string& key : ShrDbGetKeyColumns(transaction, table.updateTable))
        keys += (keys.empty() ? u"" : u", ") + ShrNamed(key);
    // An empty text means no fault: the database knows no key that could be recommended.
    return keys.empty()
               ? keys
               : u"No column has key=yes, so changed rows that look like others are not saved. Write it in the "
                 u"column of the key of " +
                     ShrNamed(ShrSqlSplitName(table.updateTable).back().text) + u", " + keys + u".";
}

} // namespace

// Whether a result column may be bound to the report's column. A number goes into a string column
// of length 1, though fits would refuse it; binary and other types do so only if the dialect lets
// its columns take all.
bool rfColumnTakes(const RFColumnDef& column, const ShrDbColumn& result, const ShrDbConnection& connection) {
    // A string column without a limit (its length is 1) can hold every value, also numbers with more digits than ours.
    const bool isWritten = result.type != ShrDbType::binary && result.type != ShrDbType::other;
    const bool holdsAll = isWritten || connection.writer().dialect().columnsTakeAll;
    return (holdsAll && column.type == RFValueType::string && column.length == 1) || fits(result.type, column);
}

// Binds by position, passing over columns that are not fetched. If the report fetches 1, 2 and 4,
// three result columns give 1, 2, 4 and a complete match. Four give 1, 2, 4, 0 and two give 1, 2,
// both incomplete. Nothing is returned when a type does not fit, and the log then names the first
// such column.
std::optional<RFColumnMatch> rfMatchColumns(const RFColumnTable& table, const std::vector<ShrDbColumn>& result,
                                            const ShrDbConnection& connection) {
    RFColumnMatch match = {std::vector<int>(result.size()), true};
    size_t next = 0;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[number];
        if (!column.isFetched())
            continue;
        // The result has run out while the report still wants a column.
        if (next == result.size()) {
            match.isComplete = false;
            break;
        }
        if (!rfColumnTakes(column, result[next], connection)) {
            ShrLog(ShrLogSeverity::error, u"Column " + ShrIntegerText(int64_t(next) + 1) + u" of the select, \"" +
                                              result[next].name + u"\", does not fit the table's column \"" +
                                              column.name + u"\" of type " +
                                              std::u16string(rfColumnTypeWord(column.type)) + u".");
            return std::nullopt;
        }
        match.targets[next++] = number;
    }
    // Result columns that are left over make the match incomplete, too; their targets have stayed
    // 0.
    match.isComplete = match.isComplete && next == result.size();
    return match;
}

bool rfAsksForAllColumns(std::u16string_view select) {
    // A cheap test that spares most selects the parsing. A star may also be a multiplication, so
    // finding one proves nothing yet.
    if (select.find(u'*') == select.npos)
        return false;
    const ShrSqlTree tree = ShrSqlRead(select);
    return std::ranges::any_of(tree.selects[size_t(tree.top)].columns, [&](const ShrSqlColumn& column) {
        return tree.nodes[size_t(column.value)].kind == ShrSqlNode::Kind::everyone;
    });
}

// Binds by name after a table has changed. Nothing means that the match by position stands. A
// match without targets means that names are the right way, but a column is missing or does not
// take its value.
std::optional<RFColumnMatch> rfMatchChangedTable(const RFColumnTable& table, const std::vector<ShrDbColumn>& result,
                                                 const ShrDbConnection& connection, std::u16string_view select) {
    std::vector<int> targets(result.size()), fetched, missing;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (!column.isFetched())
            continue;
        fetched.push_back(number);
        const auto own = std::ranges::find_if(result, [&](const ShrDbColumn& selected) {
            // A result column that is already taken is passed over, so two columns of one name get
            // two different ones, in their order.
            return areCalledAlike(column, selected) && targets[size_t(&selected - result.data())] == 0;
        });
        if (own == result.end())
            missing.push_back(number);
        else
            targets[size_t(own - result.begin())] = number;
    }
    // Counted before calculations fill the gaps. Of 5 fetched columns 2 may be missing, as 4 is
    // less than 5; with 3 the names say too little to bind by.
    const bool areNamed = missing.size() * 2 < fetched.size(); // else the report has names of its own
    // Calculations have other names in each database, and stay in their order.
    for (size_t i = 0; i < result.size() && !missing.empty(); ++i)
        if (targets[i] == 0 && result[i].table.empty()) {
            targets[i] = missing.front();
            missing.erase(missing.begin());
        }
    // If the first targets are the fetched columns in their order, binding by position gives the
    // same, and new columns at the end do no harm.
    const bool isAsBefore =
        fetched.size() <= result.size() && std::ranges::equal(fetched, std::span(targets).first(fetched.size()));
    if (isAsBefore || !areNamed || !rfAsksForAllColumns(select))
        return std::nullopt;
    // From here the list also takes columns that were found but do not fit, so one test below
    // covers both.
    for (size_t i = 0; i < result.size(); ++i)
        if (targets[i] != 0 && !rfColumnTakes(table.columns[size_t(targets[i])], result[i], connection))
            missing.push_back(targets[i]);
    return RFColumnMatch{missing.empty() ? std::move(targets) : std::vector<int>(), fetched.size() == result.size()};
}

ShrDbWanted rfWantedFor(const RFColumnDef& column) {
    return {column.type, column.scale, column.flags.has(RFColumnFlag::key)};
}

std::vector<ShrDbWanted> rfWantedFor(const RFColumnTable& table, const std::vector<int>& columns) {
    std::vector<ShrDbWanted> wanted;
    for (const int column : columns)
        wanted.push_back(rfWantedFor(table.columns[size_t(column)]));
    return wanted;
}

// A day that is changed takes the time with it, which nobody has seen.
static void tellLostTimes(RFInstance& instance, const std::vector<RFColumnDef>& columns,
                          const std::vector<ShrDbColumn>& result, const RFColumnMatch& match) {
    // Only a column that people can save is worth the doubt, so a report without a table to update
    // is not looked at.
    for (size_t i = 0; i < result.size() && !instance.report->table->updateTable.empty(); ++i) {
        const RFColumnDef& column = columns[size_t(match.targets[i])];
        if (match.targets[i] != 0 && column.type == RFValueType::date && result[i].type == ShrDbType::datetime &&
            column.flags.has(RFColumnFlag::updatable))
            rfTellDoubt(instance, ShrNamed(column.name) + u" is a date, and the database has a time there, too. Who "
                                                          u"changes the day sets it to midnight: write type=datetime.");
    }
}

void rfWarnOfOtherColumns(RFInstance& instance, const std::vector<RFColumnDef>& columns,
                          const std::vector<ShrDbColumn>& result, const RFColumnMatch& match) {
    tellLostTimes(instance, columns, result, match);
    const std::u16string fault = faultOf(columns, result, match);
    // The flag is set only when there is a fault, so a later result of the same instance can still
    // be warned of.
    if (!fault.empty() && !std::exchange(instance.states.of<Warned>().ofOtherColumns, true))
        ShrLog(ShrLogSeverity::warning, fault);
}

void rfWarnOfUpdatedTable(RFInstance& instance, const std::vector<ShrDbColumn>& result, CVTransaction& transaction) {
    const RFTable& table = *instance.report->table;
    const std::vector<RFColumnDef>& columns = instance.columns->columns;
    const auto has = [&](RFColumnFlag flag) {
        return std::ranges::any_of(columns, [&](const RFColumnDef& column) { return column.flags.has(flag); });
    };
    const bool isUpdated = !table.updateTable.empty() && !table.updateMethod.isDefined && has(RFColumnFlag::updatable);
    // Here the flag is set before the result is known: the questions to the database that follow
    // are asked once for an instance, even if they find nothing.
    if (!isUpdated || std::exchange(instance.states.of<Warned>().ofUpdatedTable, true))
        return;
    const ShrSqlWriter& writer = transaction.connection->writer();
    const bool isRead = std::ranges::any_of(result, [&](const ShrDbColumn& column) {
        return !column.table.empty() && writer.isNameOf(table.updateTable, column.table);
    });
    std::u16string fault = isRead ? std::u16string() : faultOfTarget(table, result, transaction);
    // A missing key is looked into only when the table itself gave no fault, so a single warning
    // names the first thing to put right.
    if (fault.empty() && !has(RFColumnFlag::key))
        fault = faultOfKey(table, transaction);
    if (!fault.empty())
        ShrLog(ShrLogSeverity::warning, fault);
}
