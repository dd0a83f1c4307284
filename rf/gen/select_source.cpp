/*
 * Turns the requested select into SQL, has the database describe it and finds out which table and
 * key columns updates can use. The result of the describing goes through transaction.description
 * into the run's columns, and a description that is already given is not replaced. For a select
 * from one table, columns of other tables are then marked as computed before the keys are looked
 * up, because the search for keys passes over computed columns. Without a complete key the facts
 * name no table, and the result cannot be updated.
 */
#include "rf/gen/select_source.h"

#include "runtime/database/describe/describe.h"
#include "runtime/database/procedure.h"
#include "runtime/database/select/painted_select.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// A painted select is translated for the connection's dialect; other text is taken as SQL and only
// has its lines joined. Nothing means that the translation failed, which the caller reports.
std::optional<std::u16string> inSql(const CVTransaction& transaction, std::u16string_view text) {
    if (!ShrIsPaintedSelect(text))
        return ShrSqlJoinLines(text);
    // Stands in when the transaction has no connection to supply a writer.
    const ShrSqlWriter standard(ShrSqlDialectOf(u""));
    return ShrSelectToSql(text, transaction.connection ? transaction.connection->writer() : standard);
}

bool describe(RFSyntaxGenContext& run, const std::u16string& sql) {
    CVTransaction& transaction = *run.transaction;
    // A statement that is already running is described directly, so no arguments need defaults. A
    // failure reports the database's own text.
    if (run.request.running) {
        if (!ShrDbDescribe(transaction, *run.request.running, sql))
            return run.fail(transaction.errorText);
        if (!ShrDbLoadSelectAttributes(transaction))
            transaction.clear(); // the report is generated without them
        return true;
    }
    // The database gets the statement made from the arguments, while the error message below
    // quotes the select as it was before.
    const std::optional<RFDefaultedStatement> tried = rfDescribableStatement(sql, transaction, run.request.arguments);
    if (!tried)
        return run.fail(rfLoadMessage(RFMessage::selectArgumentsNotValid));
    const bool isProcedure = rfIsProcedureCall(tried->sql);
    // For a cloud nothing is prepared or described here, so just the state of the transaction is
    // checked below.
    if (run.source != RFColumnSource::cloud) {
        const auto statement =
            isProcedure ? ShrDbDeclareProcedure(transaction, tried->sql) : ShrDbPrepare(transaction, tried->sql);
        if (statement)
            ShrDbDescribe(transaction, *statement, tried->sql);
    }
    // Covers declaring, preparing and describing alike, since the result of ShrDbDescribe above is
    // not looked at.
    if (!transaction.succeeded())
        return run.fail(rfLoadMessage(RFMessage::errorWithStatement, transaction.errorText, sql));
    if (!isProcedure && !ShrDbLoadSelectAttributes(transaction))
        transaction.clear(); // the report is generated without them
    return true;
}

// Which columns are keys. Empty when the select lacks a part of the key, or has a computed column without a name,
// because updates could not find their rows.
std::vector<bool> findKeys(const RFSyntaxGenContext& run, std::u16string_view table) {
    CVTransaction& transaction = *run.transaction;
    const std::vector<std::u16string> keys =
        run.source == RFColumnSource::cloud ? transaction.description.keyColumns.value_or(std::vector<std::u16string>())
                                            : ShrDbGetKeyColumns(transaction, table);
    // Columns marked by disownStrangers are computed too, but it also sets isNamed, so they do not
    // end the search here.
    if (keys.empty() || std::ranges::any_of(run.columns, [](const CVColumnDesc& column) {
            return column.isComputed && !column.isNamed;
        }))
        return {};
    std::vector<bool> isKey(run.columns.size());
    // One missing part spoils the whole key: with a key of order_id and line_no, a select of
    // order_id alone returns an empty list.
    for (const std::u16string& key : keys) {
        const auto column = std::ranges::find_if(run.columns, [&](const CVColumnDesc& candidate) {
            // The name in the table is compared, so a key column is still found under an alias
            // when its base name is known.
            return !candidate.isComputed && ShrEqualsIgnoringCase(rfBaseName(candidate), key);
        });
        if (column == run.columns.end() || column->type == CVColumnType::rowVersion)
            return {};
        isKey[size_t(column - run.columns.begin())] = true;
    }
    return isKey;
}

// The name of the table for updates. It has the owner's name unless that is the user. Tables in a cloud have no owner.
std::u16string updateName(const RFSyntaxGenContext& run, const std::u16string& table) {
    const std::vector<ShrSqlNamePart> parts = ShrSqlSplitName(table);
    const bool isOwn = parts.size() == 2 && parts[0].text == run.transaction->login.logId;
    // The number of leading parts to cut off: all but the last in a cloud, elsewhere one if the
    // owner is the user, else none.
    const size_t unnamed = run.source == RFColumnSource::cloud ? parts.size() - 1 : isOwn;
    size_t start = 0;
    // Each step goes past one part and its point. For dbo.orders and the user dbo, the search from
    // 3 finds the point at 3, start becomes 4, and orders is left.
    for (size_t i = 0; i < unnamed; ++i)
        start = table.find(u'.', start + parts[i].text.size()) + 1;
    return table.substr(start);
}

// Columns of other tables, from a nested select or a name of "with", cannot be updated.
void disownStrangers(RFSyntaxGenContext& run, const std::u16string& table) {
    // Just the last part counts, as the columns carry the table's name without its owner.
    const std::u16string name = ShrSqlSplitName(table).back().text;
    for (CVColumnDesc& column : run.columns)
        if (column.attributes && !column.baseName.empty() && !ShrEqualsIgnoringCase(column.tableName, name))
            column.isComputed = column.isNamed = column.isLeftOutOfWhere = true;
}

} // namespace

bool rfIsProcedureCall(std::u16string_view sql) {
    // Seven characters are enough for both words. "exec" needs the space behind it, so that a
    // longer word starting with these letters does not count. Text that starts with a digit also
    // counts as a call.
    const std::u16string start = ShrLower(sql.substr(0, 7));
    return start == u"execute" || start.starts_with(u"exec ") || (!sql.empty() && ShrIsDigit(sql[0]));
}

std::u16string_view rfBaseName(const CVColumnDesc& column) {
    if (!column.baseName.empty())
        return column.baseName;
    // A name like orders.id gives id. Without a point, rfind returns npos, and npos + 1 is 0, so
    // the whole name is kept. A computed column keeps its points, which may belong to an
    // expression. The view points into the column and must not outlive it.
    return std::u16string_view(column.name).substr(column.isComputed ? 0 : column.name.rfind(u'.') + 1);
}

std::optional<RFSelectFacts> rfSyntaxGenDescribe(RFSyntaxGenContext& run) {
    CVDescription& description = run.transaction->description;
    std::optional<std::u16string> sql(run.request.sql);
    if (sql && (!description.isGiven || run.request.running)) {
        sql = inSql(*run.transaction, *sql);
        // Either way of failing leaves its message in the run: a select that cannot be translated
        // here, a refused one in describe.
        if (!(sql ? description.isGiven || describe(run, *sql)
                  : run.fail(rfLoadMessage(RFMessage::selectArgumentsNotValid))))
            return std::nullopt;
    }
    run.columns = description.columns;
    RFSelectFacts facts{.isProcedure = sql && rfIsProcedureCall(*sql)};
    if (!sql || facts.isProcedure)
        return facts;

    const std::vector<std::u16string> tables = ShrSqlParseTables(*sql);
    // At least 1, even when the parser finds no table.
    run.tableCount = std::max(int(tables.size()), 1);
    // Joins, reports and groups return here with an empty updateTable, so they cannot be updated.
    if (tables.size() != 1 || tables[0].empty() || run.style.isReport || run.style.type == RFStyleType::group)
        return facts;
    disownStrangers(run, tables[0]);
    facts.isKey = findKeys(run, tables[0]);
    if (!facts.isKey.empty())
        facts.updateTable = updateName(run, tables[0]);
    return facts;
}
