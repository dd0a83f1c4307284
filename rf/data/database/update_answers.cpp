// What the database made of the rows that were written: keys, versions, and whatever else it fills in by itself.
#include "rf/data/database/retrieve.h"
#include "rf/data/database/update.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/database/sql_writer.h"
#include "runtime/text/text.h"

#include <algorithm>

// Above all keys: with a wrong one the next change would hit another row.
std::vector<int> RFUpdateDbi::madeByDatabase(const Row& row) {
    const ShrSqlDialect& dialect = m_context->connection->writer().dialect();
    const auto asksFor = [&](std::u16string_view place) { return dialect.identityQuery.find(place) != place.npos; };
    // A dialect can tell any column when it has RETURNING or when its identity query contains
    // {column}. With {'column'} alone it is asked for keys that were not given, but not for given
    // ones again.
    const bool tellsAny = dialect.returning != ShrSqlDialect::Returning::none || asksFor(u"{column}");
    std::vector<int> made;
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFFlags<RFColumnFlag> flags = m_columns.columns[number].flags;
        // Where the dialect has none of these ways, a key without the identity flag is not asked
        // for at all.
        const bool isKey = flags.has(RFColumnFlag::key) && (tellsAny || asksFor(u"{'column'}"));
        if (!isWritten(number) || !(isKey || flags.has(RFColumnFlag::identity)))
            continue;
        // MariaDB takes a zero for a wish to count on.
        const RFValueView value = row.buffer.item(row.index, number);
        const bool mayBeCounted = value.isNull() || (rfIsNumeric(value.type) && value.asNumber() == 0);
        // m_inserted must already hold the columns of this very row, so InsertRow fills it before
        // it calls this. A key of 17 in that list is given; a key that is null, 0 or missing from
        // the list is still to be made.
        const bool isGiven = std::ranges::count(m_inserted, number) > 0 && !mayBeCounted;
        // Even a given key is asked for where it may be changed on the way in, but this needs a
        // dialect that can tell any column.
        if (!isGiven || (tellsAny && m_stored->mayChangeKeys()))
            made.push_back(number);
    }
    return made;
}

// Only the INSERT itself knows a key that comes from a default or a trigger.
bool RFUpdateDbi::appendReturning(Draft& draft, std::u16string& sql) {
    const ShrSqlDialect::Returning returning = m_context->connection->writer().dialect().returning;
    // With false the caller asks afterwards, through askForMade.
    if (returning == ShrSqlDialect::Returning::none)
        return false;
    // takeMade reads the answers by position, so the order of draft.made must stay as it is. Two
    // made columns a and b give " RETURNING a, b".
    for (const int column : draft.made)
        sql.append(column == draft.made.front() ? u" RETURNING " : u", ").append(m_names[column]);
    // This kind of RETURNING needs at least one bound value, and an INSERT of literals has none. A
    // null text is returned as one more column behind the made ones, and takeMade passes over it.
    if (returning == ShrSqlDialect::Returning::withValues && draft.values.empty()) {
        sql += u", ?";
        draft.values.push_back({RFValueView(RFValueType::string)});
    }
    return true;
}

bool RFUpdateDbi::takeMade(ShrDbStatement& statement, const Row& row, const std::vector<int>& made) {
    std::vector<ShrDbWanted> wanted;
    for (const int column : made)
        wanted.push_back(rfWantedFor(m_columns.columns[column]));
    // The statement may return one column more than were made, the null text of appendReturning.
    // It gets a default entry here, and the loop below ends before it.
    wanted.resize(statement.describe().size());
    statement.fetchAs(wanted);
    // An INSERT that returns no row counts as failed, because its keys would stay unknown.
    if (!statement.fetch())
        return fail(statement);
    for (size_t i = 0; i < made.size(); ++i)
        takeItem(row, made[i], statement.row()[i]);
    statement.closeCursor();
    return true;
}

// Serves the rows whose INSERT returned nothing by itself. It sends one query for each column,
// straight after the INSERT and on the same connection. With no made columns it does nothing and
// succeeds.
bool RFUpdateDbi::askForMade(const Row& row, const std::vector<int>& made) {
    const ShrSqlWriter& writer = m_context->connection->writer();
    for (const int column : made) {
        const std::u16string query =
            writer.fill(writer.dialect().identityQuery, m_table.updateTable, m_columns.columns[column].databaseName);
        // A view does not tell whether its triggers changed a key that was written.
        const bool isGiven = isInsertable(column) && !row.buffer.item(row.index, column).isNull();
        // A column for which the dialect has no query keeps what it has. If the row brought a
        // value, a query that cannot be prepared is passed over as well. Without a value the same
        // failure is an error, which fetchItem reports.
        if (!query.empty() && !(isGiven && !ShrDbPrepare(*m_context, query)) && !fetchItem(row, column, query, {}))
            return false;
    }
    return true;
}

// The row is found by its present key.
std::u16string RFUpdateDbi::selectByKey(const Row& row, const std::vector<int>& columns,
                                        std::vector<ShrDbBind>& values) {
    std::u16string query;
    for (const int column : columns)
        query.append(query.empty() ? u"select " : u", ").append(m_names[column]);
    query += u" from " + m_tableName + u" where ";
    const size_t begin = query.size();
    // In SQL a comparison with null is not true for any row, so a null key becomes "is null" and
    // brings no value. With a = 3 and b null the condition is a = 3 and b is null, where the 3 may
    // also be a bound value.
    for (int number = 1; number < m_columns.count(); ++number) {
        if (!isWritten(number) || !m_columns.columns[number].flags.has(RFColumnFlag::key))
            continue;
        const RFValueView value = row.buffer.item(row.index, number);
        query.append(query.size() == begin ? u"" : u"and ").append(m_names[number]);
        query += value.isNull() ? u" is null" : u" = ";
        if (!value.isNull())
            m_stored->append(query, number, m_stored->bindFor(number, value), &values);
        query += u' ';
    }
    // Without a key column there is no condition, and the query would hit every row. The result is
    // then empty, and readFilled passes over such a row.
    return query.size() == begin ? std::u16string() : query;
}

// To be called once the made keys are in the buffer, which execute sees to for a new row:
// selectByKey looks for the present key.
bool RFUpdateDbi::fetchTimestamp(const Row& row) {
    std::vector<ShrDbBind> values;
    const std::u16string query = selectByKey(row, {m_timestamp}, values);
    return fetchItem(row, m_timestamp, query, values);
}

bool RFUpdateDbi::fetchItem(const Row& row, int number, const std::u16string& query,
                            std::span<const ShrDbBind> values) {
    ShrDbStatement* const statement = statementFor(query);
    if (!statement)
        return false;
    const ShrDbWanted wanted[] = {rfWantedFor(m_columns.columns[number])};
    statement->fetchAs(wanted);
    // No row means that somebody else has changed or removed it, and the user is told so. Any
    // other status is a failure of the database.
    if (!statement->execute(values) || !statement->fetch())
        return statement->status == ShrDbOutcome::kNoRow ? failRow(kMessageRowChanged) : fail(*statement);
    takeItem(row, number, statement->row()[0]);
    statement->closeCursor();
    return true;
}

// A column that an update may write, or one that the definition calls by the name of the table.
bool RFUpdateDbi::isOfTable(int number) const {
    const RFColumnDef& column = m_columns.columns[number];
    // For the name dbo.orders.id the part before the last dot is dbo.orders, and this must equal
    // the name of the table.
    const size_t dot = column.databaseName.rfind(u'.');
    return isWritten(number) && (column.flags.hasAny({RFColumnFlag::updatable, RFColumnFlag::key}) ||
                                 (dot != column.databaseName.npos &&
                                  ShrEqualsIgnoringCase(column.databaseName.substr(0, dot), m_table.updateTable)));
}

// Worked out once and kept for all later rows. Triggers may change anything, so with them each
// column of the table but the keys is in the list. Keys are left to madeByDatabase.
const std::vector<int>& RFUpdateDbi::fillable() {
    if (m_fillable)
        return *m_fillable;
    m_fillable.emplace();
    for (int column = 1; column < m_columns.count(); ++column)
        if (isOfTable(column) && !m_columns.columns[column].flags.has(RFColumnFlag::key) &&
            (m_stored->hasTriggers() || m_stored->fillingOf(column) != RFStoredColumns::Filling::never))
            m_fillable->push_back(column);
    return *m_fillable;
}

void RFUpdateDbi::noteFilled(const Row& row, bool isInserted) {
    using Filling = RFStoredColumns::Filling;
    std::vector<int> columns;
    for (const int column : fillable()) {
        const Filling filling = m_stored->hasTriggers() ? Filling::always : m_stored->fillingOf(column);
        const bool isLeftOut = isInserted && std::ranges::count(m_inserted, column) == 0;
        // A column is read again if it is filled with every change, if the INSERT left it out, or
        // if it is filled for null and null was written. So a whenNull column is noted after null
        // but not after 5, and a whenLeftOut column is not noted after an UPDATE.
        if (filling == Filling::always || isLeftOut ||
            (filling == Filling::whenNull && row.buffer.item(row.index, column).isNull()))
            columns.push_back(column);
    }
    // This compares with the last note alone, so both calls for a row must come before the next
    // row's. The columns of the first call stay.
    const bool isNoted = !m_filled.empty() && &m_filled.back().row.row() == &row.row(); // for its blobs, a second time
    if (!columns.empty() && !isNoted)
        m_filled.push_back({row, std::move(columns)});
}

// The triggers of one row may change another, so this waits until all are written.
bool RFUpdateDbi::readFilled() {
    for (const Filled& filled : m_filled) {
        std::vector<ShrDbBind> values;
        const std::u16string query = selectByKey(filled.row, filled.columns, values);
        blame(filled.row, query);
        ShrDbStatement* const statement = query.empty() ? nullptr : statementFor(query);
        // No statement for a query that exists is an error. An empty query just means that the row
        // has no key.
        if (!statement && !query.empty())
            return false;
        if (!statement)
            continue;
        std::vector<ShrDbWanted> wanted;
        for (const int column : filled.columns)
            wanted.push_back(rfWantedFor(m_columns.columns[column]));
        statement->fetchAs(wanted);
        // A trigger may have moved the row to another table.
        if ((!statement->execute(values) || !statement->fetch()) && statement->status != ShrDbOutcome::kNoRow)
            return fail(*statement);
        // If the row is gone the status is not 0, and the buffer keeps its values.
        for (size_t i = 0; statement->status == 0 && i < filled.columns.size(); ++i)
            takeItem(filled.row, filled.columns[i], statement->row()[i]);
        statement->closeCursor();
    }
    return true;
}

// Leaves an equal value alone, so that m_replaced lists real changes. From null to 7 or from 5 to
// null is a change, from null to null is none.
void RFUpdateDbi::takeItem(const Row& row, int column, const RFValueView& value) {
    const RFValueView before = row.buffer.item(row.index, column);
    if (before.isNull() ? !value.isNull() : value.isNull() || !isSame(column, before, value))
        replaceItem(row, column, value);
}

void RFUpdateDbi::replaceItem(const Row& row, int column, const RFValueView& value) {
    const bool hadOriginal = row.row().isNew() || row.row().hasOriginal(column);
    // The entry has to come before the new value is set: the old value and whether there was an
    // original are read from the buffer here.
    m_replaced.push_back({row.buffer, row.index, column, row.buffer.item(row.index, column), hadOriginal});
    row.buffer.SetItemWhileSaved(row.index, column, value);
}
