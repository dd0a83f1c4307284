// The statements that write one row.
#include "rf/data/classic/update.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/database/sql_writer.h"

namespace {

constexpr int kMessageRowChanged = 88;
constexpr int kMessageKeyNotUnique = 89;
constexpr size_t kMostStatements = 64; // kept for rows with the same columns changed

enum PreviewAnswer { kExecute = 0, kStop = 1 };

// The version of a row may be made of bytes.
bool isHexadecimal(const RFColumnDef& column, const RFValueView& value) {
    // A version counts as bytes when its text starts with "0x", so "0x00A1" is bound as
    // hexadecimal while a version given as a date is not. Columns flagged binaryHex are
    // hexadecimal whatever they hold, null included.
    return column.flags.has(RFColumnFlag::binaryHex) ||
           (column.type == RFValueType::timestamp && !value.isNull() && value.text.starts_with(u"0x"));
}

} // namespace

// Inserts, updates, WHERE clauses and the key search in fetchTimestamp share this test. It refuses
// timestamp columns, which is why appendWhere adds m_timestamp by itself.
bool RFUpdateDbi::isWritten(int number) const {
    const RFColumnDef& column = m_columns.columns[number];
    return !column.isDeleted() && !column.compute && !column.isBlob() && column.type != RFValueType::timestamp &&
           !column.flags.has(RFColumnFlag::notFetched);
}

// Resets text, values and m_isWhole together; a statement that skipped this would carry over the
// parameters or the failure of the previous row. The verb has to end with a blank, because the
// table name follows directly.
void RFUpdateDbi::beginStatement(std::u16string_view verb) {
    m_sql.assign(verb).append(m_tableName);
    m_values.clear();
    m_isWhole = true;
}

void RFUpdateDbi::appendValue(const Row& row, int column, bool original) {
    const RFValueView value = row.buffer.item(row.index, column, original);
    const ShrDbBind bind = {value, isHexadecimal(m_columns.columns[column], value)};
    if (!m_binds) {
        // The literal is appended before m_isWhole is looked at, so one failure does not cut short
        // the rest of the text. Once false, m_isWhole stays false until the next beginStatement,
        // and execute refuses the statement.
        m_isWhole = m_context->connection->writer().appendLiteral(m_sql, bind) && m_isWhole;
        return;
    }
    m_sql += u'?';
    // Values have to be pushed in the order of their question marks, since nothing else ties them
    // together.
    m_values.push_back(bind);
}

// Compares with the value as retrieved, which is what the database should still hold. Null needs
// its own form, because "= NULL" is never true in SQL, and it adds no parameter.
void RFUpdateDbi::appendComparison(const Row& row, int column) {
    m_sql += m_names[column];
    if (row.buffer.item(row.index, column, true).isNull()) {
        m_sql += u" IS NULL ";
        return;
    }
    m_sql += u" = ";
    appendValue(row, column, true);
    m_sql += u' ';
}

// Key columns are in the condition whatever updateWhere says. With a timestamp column nothing but
// the keys joins them here, since the version already shows whether someone else changed the row.
bool RFUpdateDbi::isInWhere(const Row& row, int number) const {
    const RFColumnDef& column = m_columns.columns[number];
    if (!isWritten(number))
        return false;
    if (column.flags.has(RFColumnFlag::key))
        return true;
    if (m_timestamp != 0 || column.flags.has(RFColumnFlag::notInWhere))
        return false;
    switch (m_table.updateWhere) {
    case 1:
        return column.flags.has(RFColumnFlag::updatable);
    case 2:
        // An item has an original only after it was changed, so this picks the modified columns.
        // With key id and a changed name the condition becomes "id = ? AND name = ? ".
        return row.row().hasOriginal(number);
    default:
        return false;
    }
}

void RFUpdateDbi::appendWhere(const Row& row) {
    m_sql += u" WHERE ";
    // Comparing the size with this position tells whether a condition came before, both for the
    // "AND " and for the check at the end.
    const size_t begin = m_sql.size();
    const auto append = [&](int column) {
        if (m_sql.size() != begin)
            m_sql += u"AND ";
        appendComparison(row, column);
    };
    for (int column = 1; column < m_columns.count(); ++column) {
        if (isInWhere(row, column))
            append(column);
    }
    if (m_timestamp != 0)
        append(m_timestamp);
    // Without a condition the statement would not stop at one row.
    m_isWhole = m_isWhole && m_sql.size() != begin;
}

// An empty result of byMethod means that the statement is to be generated here; InsertRow and
// UpdateRow follow the same pattern. A row that the host skipped counts as success, so only
// Outcome::failed gives false.
bool RFUpdateDbi::DeleteRow(const Row& row) {
    if (const auto result = byMethod(row, m_table.deleteMethod, ShrDbStatementKind::remove))
        return *result;
    beginStatement(u"DELETE FROM ");
    appendWhere(row);
    return execute(row, ShrDbStatementKind::remove) != Outcome::failed;
}

bool RFUpdateDbi::InsertRow(const Row& row) {
    if (const auto result = byMethod(row, m_table.insertMethod, ShrDbStatementKind::insert))
        return *result;
    return insertByStatement(row);
}

bool RFUpdateDbi::UpdateRow(const Row& row) {
    if (const auto result = byMethod(row, m_table.updateMethod, ShrDbStatementKind::update))
        return *result;
    return updateByStatement(row);
}

bool RFUpdateDbi::insertByStatement(const Row& row) {
    std::vector<int> columns;
    for (int column = 1; column < m_columns.count(); ++column) {
        const RFFlags<RFColumnFlag> flags = m_columns.columns[column].flags;
        // With parameters, null columns stay in the list, so that rows share one text and with it
        // one prepared statement and batch. With literals they are left out, and the database
        // fills in its defaults.
        if (isWritten(column) && flags.has(RFColumnFlag::updatable) && !flags.has(RFColumnFlag::identity) &&
            (m_binds || !row.buffer.item(row.index, column).isNull()))
            columns.push_back(column);
    }
    // Without a column to write there is no valid INSERT; the row passes as done and the host sees
    // no preview.
    if (columns.empty())
        return true;

    beginStatement(u"INSERT INTO ");
    m_sql += u" ( ";
    for (int column : columns)
        m_sql.append(column == columns.front() ? u"" : u", ").append(m_names[column]);
    m_sql += u" ) VALUES ( ";
    for (int column : columns) {
        m_sql += column == columns.front() ? u"" : u", ";
        appendValue(row, column, false);
    }
    m_sql += u" )";
    const Outcome outcome = execute(row, ShrDbStatementKind::insert);
    // A skipped row returns true here, before the fetches, as there is no new row in the database
    // to read from.
    if (outcome != Outcome::done)
        return outcome == Outcome::skipped;
    // The identity has to come first: fetchTimestamp finds the row by its present key, which may
    // be the identity column that was just filled.
    return (m_identity == 0 || fetchIdentity(row)) && (m_timestamp == 0 || fetchTimestamp(row));
}

// SET takes present values and WHERE the retrieved ones. If name went from A to B in the row with
// id 7 and updateWhere is 2, the text is "UPDATE t SET name = ? WHERE id = ? AND name = ? " with
// the values B, 7, A.
bool RFUpdateDbi::updateByStatement(const Row& row) {
    beginStatement(u"UPDATE ");
    m_sql += u" SET ";
    const size_t begin = m_sql.size();
    for (int column = 1; column < m_columns.count(); ++column) {
        if (!isWritten(column) || !m_columns.columns[column].flags.has(RFColumnFlag::updatable) ||
            !row.row().hasOriginal(column))
            continue;
        if (m_sql.size() != begin)
            m_sql += u", ";
        m_sql.append(m_names[column]).append(u" = ");
        appendValue(row, column, false);
    }
    // No updatable column was changed, so there is nothing to send and the row counts as written.
    if (m_sql.size() == begin)
        return true;
    appendWhere(row);
    const Outcome outcome = execute(row, ShrDbStatementKind::update);
    if (outcome != Outcome::done)
        return outcome == Outcome::skipped;
    return m_timestamp == 0 || fetchTimestamp(row);
}

// Runs the statement in m_sql with m_values: preview by the host, notice to the transaction, then
// batch or immediate execution. The current buffer and row are set first, with the row counted
// from 1, so that they describe this row from the preview on.
RFUpdateDbi::Outcome RFUpdateDbi::execute(const Row& row, ShrDbStatementKind kind) {
    m_currentBuffer = int(row.buffer.GetKind());
    m_currentRow = row.index + 1;
    m_errorText.clear();
    m_errorCode = 0;
    if (!m_isWhole) {
        fail({-1, u"A value, or the key of the row, cannot be written into a statement."});
        return Outcome::failed;
    }
    const int32_t answer = rfPreviewSql(m_rowframe, RFSqlRequest::update, kind, m_sql, m_currentBuffer, m_currentRow);
    // The host's answer 1 ends the update as failed. Other answers except 0, such as 2, leave out
    // this row alone.
    if (answer != kExecute)
        return answer == kStop ? Outcome::failed : Outcome::skipped;
    rfNotifyStatement(m_rowframe, *m_context, kind, m_sql);

    // Rows that only have to be added wait for others like them. Those with answers from the database cannot.
    const bool waits = kind == ShrDbStatementKind::insert && m_binds && m_identity == 0 && m_timestamp == 0;
    // Looked up only after the preview, because the host may have replaced m_sql. The lookup may
    // itself send the waiting batch and reset m_batch, so it also has to come before m_batch is
    // tested.
    ShrDbStatement* const statement = statementFor(m_sql);
    // A waiting batch is sent first unless this row joins it, which keeps the writes in order.
    // After two inserts that wait, an update makes both go out before it runs; a third insert with
    // the same text just joins them.
    if (!statement || (m_batch && (m_batch != statement || !waits) && !executeBatch()))
        return Outcome::failed;
    if (statement->parameterCount() == 0)
        m_values.clear(); // the host wrote a statement of its own
    if (waits)
        m_batch = statement;
    if (!(waits ? statement->addToBatch(m_values) : statement->execute(m_values))) {
        fail(*statement);
        return Outcome::failed;
    }
    // Inserts are not counted, and those in a batch have not even run yet. Updates and deletes
    // must hit exactly one row.
    return kind == ShrDbStatementKind::insert || checkAffected(statement->affectedRows) ? Outcome::done
                                                                                        : Outcome::failed;
}

bool RFUpdateDbi::executeBatch() {
    // m_batch is emptied before the batch runs, so a batch that fails is not sent a second time.
    // Having nothing to send is a success.
    ShrDbStatement* const statement = std::exchange(m_batch, nullptr);
    return !statement || statement->executeBatch() || fail(*statement);
}

ShrDbStatement* RFUpdateDbi::statementFor(const std::u16string& sql) {
    const auto known = m_statements.find(sql);
    if (known != m_statements.end())
        return known->second.get();
    if (m_statements.size() == kMostStatements) {
        // Clearing destroys the statements, including one that m_batch may point to, so its rows
        // have to be sent before. For the same reason a pointer from an earlier call must not be
        // used after this one.
        if (!executeBatch())
            return nullptr;
        m_statements.clear();
    }
    auto statement = ShrDbPrepare(*m_context, sql);
    if (!statement) {
        fail(*m_context);
        return nullptr;
    }
    return m_statements.emplace(sql, std::move(statement)).first->second.get();
}

// The condition should match one row. A count of 0 means that the retrieved values are no longer
// there, 2 or more that the key fits several rows, and a missing count is treated as an error,
// because neither can be ruled out.
bool RFUpdateDbi::checkAffected(std::optional<int64_t> count) {
    if (!count)
        return fail({-1, u"The database does not tell how many rows were changed."});
    if (*count != 1)
        return failRow(*count == 0 ? kMessageRowChanged : kMessageKeyNotUnique);
    return true;
}

bool RFUpdateDbi::fetchIdentity(const Row& row) {
    // Without a query for the identity the insert still succeeds, and the item keeps its value.
    return m_identityQuery.empty() || fetchItem(row, m_identity, m_identityQuery, {});
}

// Reads the new version of the row, which is found by its present key.
bool RFUpdateDbi::fetchTimestamp(const Row& row) {
    // The present key is used because an update may just have changed it. With key id the text is
    // "select v from t where id = ? " for a version column v. It uses parameters even when m_binds
    // is false.
    std::u16string query = u"select " + m_names[m_timestamp] + u" from " + m_tableName + u" where ";
    std::vector<ShrDbBind> values;
    const size_t begin = query.size();
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& column = m_columns.columns[number];
        if (!isWritten(number) || !column.flags.has(RFColumnFlag::key))
            continue;
        const RFValueView value = row.buffer.item(row.index, number);
        query.append(query.size() == begin ? u"" : u"and ").append(m_names[number]);
        query += value.isNull() ? u" is null " : u" = ? ";
        if (!value.isNull())
            values.push_back({value, isHexadecimal(column, value)});
    }
    return fetchItem(row, m_timestamp, query, values);
}

bool RFUpdateDbi::fetchItem(const Row& row, int number, const std::u16string& query,
                            std::span<const ShrDbBind> values) {
    ShrDbStatement* const statement = statementFor(query);
    if (!statement)
        return false;
    const RFColumnDef& column = m_columns.columns[number];
    const ShrDbWanted wanted[] = {{column.type, column.scale}};
    // The wanted type and scale are set before execution, so that the value arrives in the form of
    // the column.
    statement->fetchAs(wanted);
    // No row means that the one just written cannot be found by its key, which is reported like a
    // row changed by someone else. Other failures are reported as database errors.
    if (!statement->execute(values) || !statement->fetch())
        return statement->status == ShrDbOutcome::kNoRow ? failRow(kMessageRowChanged) : fail(*statement);
    if (!statement->row()[0].isNull())
        replaceItem(row, number, statement->row()[0]);
    // The statement stays in m_statements for the next row, so its cursor is closed once the value
    // has been copied into the buffer.
    statement->closeCursor();
    return true;
}

void RFUpdateDbi::replaceItem(const Row& row, int column, const RFValueView& value) {
    // The old value has to be noted before SetItem overwrites it.
    m_replaced.push_back({row.buffer, row.index, column, row.buffer.item(row.index, column)});
    row.buffer.SetItem(row.index, column, value);
    ++row.row().changes;
}
