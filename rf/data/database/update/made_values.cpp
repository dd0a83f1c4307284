/*
 * Brings the report's rows in line with what the database stores after a write, where defaults,
 * identity columns or triggers have made or changed values. insert() runs the INSERT and takes the
 * columns in statement.made at once, by a RETURNING clause or by a query for each column. For the
 * others, noteWritten() collects rows and fetchFilled() reads them together, so it has to run
 * after the last write. asksWhatIsFilled() moves those columns into statement.made, which spares
 * the noting. All of these end in take(), which passes a value to the ledger and the journal only
 * if it differs from the row's.
 */
#include "rf/data/database/update/made_values.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/store/row_identity.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>

// Only the INSERT itself knows a key that comes from a default or a trigger.
RFUpdateFailure RFMadeValues::insert(const RFUpdatedRow& row, const RFRowStatement& statement, bool isOurs) {
    using Returning = ShrSqlDialect::Returning;
    const Returning returning = m_work.stored.returning();
    // One statement writes and answers here, so the status that takeAll() looks at is that of the
    // INSERT itself.
    if (isOurs && returning != Returning::none && !statement.made.empty()) {
        std::u16string sql = statement.sql + u" RETURNING " + m_work.builder.fields(statement.made);
        std::vector<ShrDbBind> values = statement.values;
        std::vector<ShrDbWanted> wanted = rfWantedFor(m_work.columns, statement.made);
        // With this kind of dialect the statement needs at least one bound value. An INSERT
        // without any gets a null as an extra returned column: one made column gives "RETURNING
        // id, ?" and two wanted values. takeAll() reads only as many values as there are made
        // columns, so the extra one is ignored.
        if (returning == Returning::withValues && values.empty()) {
            sql += u", ?";
            values.push_back({RFValueView(RFValueType::string)});
            wanted.emplace_back();
        }
        return takeAll(row, statement.made, m_work.runner.find(sql, values, wanted, ShrDbStatementKind::insert));
    }

    // Without RETURNING the INSERT runs first, and then each made column is asked for by a query
    // of its own.
    std::optional<int64_t> count;
    if (RFUpdateFailure failure =
            m_work.runner.change(ShrDbStatementKind::insert, statement.sql, statement.values, count))
        return failure;
    for (const int column : statement.made) {
        const std::u16string& query = identityQuery(column);
        // A view does not tell whether its triggers changed a key that was written.
        const bool isGiven = m_work.builder.isInserted(row, column) && !row.now(column).isNull();
        // If the row already brought a value and the query cannot even be prepared, that value
        // stays. If it brought none, the query runs anyway and its failure is returned, because
        // the row would be left without its value.
        if (query.empty() || (isGiven && !ShrDbPrepare(m_work.transaction, query)))
            continue;
        if (RFUpdateFailure failure = takeAll(row, {column}, m_work.find({query}, {column})))
            return failure;
    }
    return std::nullopt;
}

const std::u16string& RFMadeValues::identityQuery(int column) {
    // The query is built when a column is first asked for, and an empty one is remembered as well.
    // The returned reference stays valid, since a map does not move its entries when others are
    // added.
    const auto [query, isNew] = m_identityQueries.try_emplace(column);
    const ShrSqlWriter& writer = m_work.stored.writer;
    if (isNew)
        query->second = writer.fill(writer.dialect().identityQuery, m_work.table.updateTable,
                                    m_work.columns.columns[column].databaseName);
    return query->second;
}

RFUpdateFailure RFMadeValues::fetch(const RFUpdatedRow& row, const std::vector<int>& columns) {
    const RFRowStatement select =
        m_work.builder.selectByKey(row, RFValueVersion::current, m_work.builder.fields(columns));
    // Without a select there is nothing to read, which is no failure. A select that finds no row
    // is one: takeAll() reports it as a conflict.
    if (select.sql.empty())
        return std::nullopt;
    const auto found = m_work.find(select, columns);
    RFUpdateFailure failure = takeAll(row, columns, found);
    if (failure)
        failure->sql = select.sql;
    return failure;
}

// Expects found.values in the order of the columns; further values at the end are ignored. Nothing
// is taken unless the whole query succeeded, so a failure leaves the row as it was.
RFUpdateFailure RFMadeValues::takeAll(const RFUpdatedRow& row, const std::vector<int>& columns,
                                      const RFStatementRunner::Found& found) {
    if (found.status == ShrDbOutcome::kNoRow)
        return RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
    if (!found.succeeded())
        return RFUpdateError::of(found);
    for (size_t i = 0; i < columns.size(); ++i)
        take(row, columns[i], found.values[i]);
    return std::nullopt;
}

void RFMadeValues::take(const RFUpdatedRow& row, int column, const RFValueView& value) {
    const RFValueView before = row.now(column);
    // Returns if both are null, or if neither is and the column counts them as the same. A change
    // from null to a value, from a value to null, or between different values goes on.
    if (before.isNull() ? value.isNull() : !value.isNull() && m_work.stored.isSame(column, before, value))
        return;
    // The ledger needs the old value, and `before` is only a view, so it is told before the
    // journal replaces the value in the row.
    m_work.columns.rows().ledger.itemIsMade(row.row(), column, before, value);
    m_work.journal.replace(row, column, value);
}

// Whether a column belongs to the updated table: an update may write it, its name in the definition has the table's
// name, or the last retrieve found it there.
bool RFMadeValues::isOfTable(int number) const {
    const RFColumnDef& column = m_work.columns.columns[number];
    const size_t dot = column.databaseName.rfind(u'.');
    const auto* const found = m_work.report.instance.states.find<RFColumnsOfTable>();
    // The last dot splits the name: "sales.orders.id" belongs to the update table "sales.orders".
    // A name without a dot needs the flag or the last retrieve to count. A column that is not
    // writable never does.
    return rfIsWritable(column) &&
           (column.flags.has(RFColumnFlag::updatable) || (found && std::ranges::count(found->numbers, number) > 0) ||
            (dot != column.databaseName.npos &&
             ShrEqualsIgnoringCase(column.databaseName.substr(0, dot), m_work.table.updateTable)));
}

const std::vector<int>& RFMadeValues::fillable() {
    if (m_fillable)
        return *m_fillable;
    // Worked out once and then kept for all rows. With triggers every column of the table
    // qualifies except keys, as a trigger may write any of them.
    m_fillable.emplace();
    for (int column = 1; column < m_work.columns.count(); ++column)
        if (isOfTable(column) && !rfIsKey(m_work.columns.columns[column]) &&
            (m_work.stored.hasTriggers() || m_work.stored.respells(column) ||
             m_work.stored.fillingOf(column) != RFStoredColumns::Filling::never))
            m_fillable->push_back(column);
    return *m_fillable;
}

void RFMadeValues::tellUnsaved(const RFUpdatedRow& row) {
    if (!m_work.columns.rows().imported.has(row.row().id))
        return;
    // The list is the same for each imported row, so it is made at the first one. Keys and
    // identity columns are left out, since they are not marked updatable and yet are no loss to
    // warn of.
    if (!m_unsaved) {
        m_unsaved.emplace();
        for (int number = 1; number < m_work.columns.count(); ++number) {
            const RFColumnDef& column = m_work.columns.columns[size_t(number)];
            if (isOfTable(number) && !rfIsKey(column) &&
                !column.flags.hasAny({RFColumnFlag::updatable, RFColumnFlag::identity}))
                m_unsaved->push_back(number);
        }
    }
    for (const int number : *m_unsaved)
        if (!row.now(number).isNull())
            rfTellDoubt(m_work.report.instance, ShrNamed(m_work.columns.columns[size_t(number)].name) +
                                                    u": the file has values for this column, and they are not saved. "
                                                    u"Write update=yes in the definition's table.");
}

// The columns of a written row that may have another value in the database.
std::vector<int> RFMadeValues::filledOf(const RFUpdatedRow& row, ShrDbStatementKind kind,
                                        const std::vector<int>& written) {
    using Filling = RFStoredColumns::Filling;
    std::vector<int> columns;
    for (const int column : fillable()) {
        // Suppose a column is filled when null. An UPDATE that writes 5 need not read it again,
        // but one that writes null must. An INSERT that leaves the column out must read it even if
        // the row shows 5, because the database never got the 5. A written value is also read if
        // the database may spell it differently.
        const Filling filling = m_work.stored.hasTriggers() ? Filling::always : m_work.stored.fillingOf(column);
        const bool isWritten = std::ranges::count(written, column) > 0;
        const bool isLeftOut = kind == ShrDbStatementKind::insert && !isWritten && filling != Filling::never;
        if (filling == Filling::always || (filling == Filling::whenNull && row.now(column).isNull()) || isLeftOut ||
            (isWritten && m_work.stored.respells(column)))
            columns.push_back(column);
    }
    return columns;
}

bool RFMadeValues::asksWhatIsFilled(const RFUpdatedRow& row, RFRowStatement& insert) {
    // After false the caller has to use noteWritten() for this row, or the filled values never
    // reach the report.
    if (m_work.stored.returning() == ShrSqlDialect::Returning::none || m_work.stored.hasTriggers())
        return false;
    for (const int column : filledOf(row, ShrDbStatementKind::insert, insert.written))
        insert.made.push_back(column); // no key is among them
    return true;
}

void RFMadeValues::noteWritten(const RFUpdatedRow& row, ShrDbStatementKind kind, const std::vector<int>& written) {
    std::vector<int> columns = filledOf(row, kind, written);
    // Keeps its own copy of the row handle and the columns until fetchFilled(). A row that the
    // database cannot have changed costs no query.
    if (!columns.empty())
        m_filled.push_back({row, std::move(columns)});
}

RFUpdateFailure RFMadeValues::fetchFilled() {
    // On a line to a server, a select takes longer than what it finds.
    const size_t most = m_work.stored.writer.dialect().takesBatches ? 100 : 1;
    for (std::span<const Filled> rest = m_filled; !rest.empty();) {
        // Only neighbours with equal columns share a select. Rows with columns A, A, B, A give
        // groups of 2, 1 and 1; 250 rows with the same columns give 100, 100 and 50 where batches
        // are taken. The first row always equals itself, so a group has at least one row and the
        // loop ends.
        const auto isOther = [&](const Filled& filled) { return filled.columns != rest.front().columns; };
        const std::span<const Filled> next = rest.first(std::min(rest.size(), most));
        const auto count = size_t(std::ranges::find_if(next, isOther) - next.begin());
        // A failure of the group is reported at its first row, as one statement read them all.
        if (RFUpdateFailure failure = fetchTogether(rest.first(count)))
            return failure->at(rest.front().row);
        rest = rest.subspan(count);
    }
    return std::nullopt;
}

// Rows with the same columns. Each is found by a select of its own, which gives its number along.
RFUpdateFailure RFMadeValues::fetchTogether(std::span<const Filled> rows) {
    const std::vector<int>& columns = rows.front().columns;
    RFRowStatement all;
    for (const Filled& filled : rows) {
        // The position in the group is selected as a literal, because UNION ALL promises no order
        // and some rows may be missing from the result.
        const std::u16string number = ShrIntegerText(&filled - rows.data());
        const RFRowStatement select = m_work.builder.selectByKey(filled.row, RFValueVersion::current,
                                                                 number + u", " + m_work.builder.fields(columns));
        if (select.sql.empty())
            return std::nullopt;
        all.sql.append(all.sql.empty() ? u"" : u" UNION ALL ").append(select.sql);
        // Placeholders are matched by position, so the values must follow in the same order as the
        // selects.
        all.values.insert(all.values.end(), select.values.begin(), select.values.end());
    }
    std::vector<ShrDbWanted> wanted = rfWantedFor(m_work.columns, columns);
    // The number comes first, so column i is found in values[i + 1] below.
    wanted.insert(wanted.begin(), {RFValueType::longInteger});
    ShrDbStatement* const statement = m_work.runner.prepare(all.sql);
    if (!statement)
        return RFUpdateError::of(m_work.transaction);
    // The rows are copied out, so that the cursor is closed before any row of the report changes.
    std::vector<std::vector<RFValue>> found;
    statement->fetchAs(wanted);
    if (statement->execute(all.values))
        while (statement->fetch())
            found.emplace_back(statement->row().begin(), statement->row().end());
    // Running out of rows is the normal end. Any other status means that the execution or a fetch
    // failed, and then nothing that was read is taken.
    if (statement->status != ShrDbOutcome::kNoRow) {
        RFUpdateError error = RFUpdateError::of(*statement);
        error.sql = all.sql;
        return error;
    }
    statement->closeCursor();
    // A row that was not found keeps its values, whereas fetch() reports a conflict for it.
    for (const std::vector<RFValue>& values : found) // a trigger may have moved others to another table
        for (size_t i = 0; i < columns.size(); ++i)
            take(rows[size_t(values[0].view().asNumber())].row, columns[i], values[i + 1].view());
    return std::nullopt;
}
