/*
 * Runs the statements of an update on one transaction and turns what goes wrong into errors that
 * name the row. Prepared statements are kept by their SQL and used again. Inserts may wait, either
 * in the driver's batch or as values that are later joined into one statement with many rows, and
 * change() sends the waiting ones before its own statement so that the order of the changes holds.
 * Callers that end with inserts have to call insertWaiting(), or the last of them stay unsent.
 */
#include "rf/data/database/statement_runner.h"

#include "rf/data/patience.h"
#include "rf/engine/report/messages.h"

#include <algorithm>

RFUpdateError RFUpdateError::conflict(RFMessage message) {
    const auto kind = message == RFMessage::keyNotUnique ? ShrFailureKind::duplicate : ShrFailureKind::conflict;
    return {.code = CVTransaction::kRowConflict, .text = rfLoadMessage(message), .kind = kind};
}

RFUpdateFailure RFStatementRunner::checkConnection() {
    if (ShrDbCheckState(m_transaction))
        return std::nullopt;
    return RFUpdateError::of(m_transaction);
}

// Gives a copy with the place filled in, unless the error has one: row 0 means none yet. The index
// counts from 0 and the row from 1, so index 4 becomes row 5.
RFUpdateError RFUpdateError::at(const RFUpdatedRow& updated) const {
    RFUpdateError error = *this;
    if (row == 0) {
        error.buffer = int(updated.buffer.GetKind());
        error.row = updated.index + 1;
    }
    return error;
}

// Null on failure, with the reason in the transaction. The map owns the statement, and a later
// call may drop it, so a pointer should not be kept across calls; m_batch alone is spared.
ShrDbStatement* RFStatementRunner::prepare(const std::u16string& sql) {
    if (!ShrDbCheckState(m_transaction))
        return nullptr;
    if (const auto known = m_statements.find(sql); known != m_statements.end())
        return known->second.get();
    // A full cache is emptied at once. The statement of the batch stays, as m_batch points to it
    // and rows may still wait in it.
    if (m_statements.size() >= kMostStatements)
        std::erase_if(m_statements, [&](const auto& entry) { return entry.second.get() != m_batch; });
    auto statement = ShrDbPrepare(m_transaction, sql);
    return statement ? m_statements.emplace(sql, std::move(statement)).first->second.get() : nullptr;
}

RFUpdateFailure RFStatementRunner::change(ShrDbStatementKind kind, const std::u16string& sql,
                                          std::span<const ShrDbBind> values, std::optional<int64_t>& count) {
    if (RFUpdateFailure failure = insertWaiting())
        return failure;
    ShrDbStatement* const statement = prepare(sql);
    if (!statement)
        return RFUpdateError::of(m_transaction);
    // A statement without parameters gets no values, even when the caller passes some, as there is
    // no "?" to take them.
    const bool isOfHost = statement->parameterCount() == 0;
    const bool isDone = statement->executeFully(isOfHost ? std::span<const ShrDbBind>() : values) &&
                        (kind != ShrDbStatementKind::insert || statement->requireRow());
    RFPatience::requireReport();
    // Set on failure too, so the caller must look at the result first.
    count = statement->affectedRows;
    // Copied before the erase below, which destroys the statement that holds the error.
    const RFUpdateFailure failure = isDone ? std::nullopt : std::optional(RFUpdateError::of(*statement));
    if (!m_transaction.rules.bindsValues)
        m_statements.erase(sql); // it is good for this row alone
    return failure;
}

RFUpdateFailure RFStatementRunner::insertLater(const RFUpdatedRow& row, const RFRowStatement& insert) {
    ShrDbStatement* const statement = prepare(insert.sql);
    if (!statement)
        return RFUpdateError::of(m_transaction);
    // Rows can wait together just while their SQL is the same. A row with other SQL sends the
    // former ones first.
    if (m_batch != statement) {
        if (RFUpdateFailure failure = insertWaiting())
            return failure;
        m_batch = statement;
        m_batchSql = insert.sql;
    }
    // Kept beside the values, so that a failure found later can be traced back to its row.
    m_waiting.push_back(row);
    if (m_transaction.connection->writer().dialect().sendsSingleRows) {
        m_values.insert(m_values.end(), insert.values.begin(), insert.values.end());
        // A long text or too many values send the rows at once, which limits the size of the
        // joined statement.
        const bool isLong = std::ranges::any_of(insert.values, [](const ShrDbBind& bind) {
            return rfIsText(bind.value.type) && !bind.value.isNull() && bind.value.text.size() > kLongText;
        });
        return !isLong && m_values.size() < kMostValues ? std::nullopt : insertTogether();
    }
    const bool isDone = statement->addToBatch(insert.values);
    RFPatience::requireReport();
    return isDone ? std::nullopt : failBatch();
}

// One statement with many rows. When the server refuses it, they go one by one, so that it is known which one it was.
RFUpdateFailure RFStatementRunner::insertTogether() {
    // Both lists are emptied before anything runs, so no way out of here leaves rows that would be
    // sent again.
    const std::vector<ShrDbBind> values = std::exchange(m_values, {});
    const std::vector<RFUpdatedRow> rows = std::exchange(m_waiting, {});
    // Repeats what follows the last " VALUES ", whose 8 characters are skipped: for three rows
    // "VALUES (?, ?)" becomes "VALUES (?, ?), (?, ?), (?, ?)".
    std::u16string sql = m_batchSql;
    for (size_t row = 1; row < rows.size(); ++row)
        sql.append(u", ").append(m_batchSql, m_batchSql.rfind(u" VALUES ") + 8);
    ShrDbStatement* const together = prepare(sql);
    const bool isDone = together && together->executeFully(values);
    RFPatience::requireReport();
    if (isDone && together->affectedRows == int64_t(rows.size()))
        return std::nullopt;
    if (isDone) { // nobody tells which of them were passed over
        together->affectedRows = 0;
        together->requireRow();
        return failFor(rows.back(), *together);
    }
    // The error names no row here, as it is unknown which one caused it.
    if (together && m_transaction.connection->hasLostWork()) { // nothing else would run
        RFUpdateError error = RFUpdateError::of(*together);
        error.sql = m_batchSql;
        return error;
    }
    // Six values of three rows make a width of 2, and row 1 takes values 2 and 3. The first
    // refused row ends the loop; those before it have been inserted by then.
    const size_t width = values.size() / rows.size();
    for (size_t row = 0; row < rows.size(); ++row) {
        if (!m_batch->executeFully(std::span(values).subspan(row * width, width)) || !m_batch->requireRow())
            return failFor(rows[row], *m_batch);
    }
    return std::nullopt;
}

// Leaves no batch and no waiting rows, also after a failure. failBatch() needs both, so they are
// cleared after it.
RFUpdateFailure RFStatementRunner::insertWaiting() {
    RFUpdateFailure failure = m_values.empty() ? std::nullopt : insertTogether();
    if (!failure && m_batch && !m_batch->executeBatch())
        failure = failBatch();
    m_batch = nullptr;
    m_waiting.clear();
    return failure;
}

RFUpdateFailure RFStatementRunner::failBatch() const {
    // Counts back from the last row: with 5 waiting and 2 sets behind the failure, index 2 is the
    // one that failed.
    return failFor(m_waiting[m_waiting.size() - 1 - m_batch->setsBehindFailure], *m_batch);
}

RFUpdateFailure RFStatementRunner::failFor(const RFUpdatedRow& row, const ShrDbOutcome& outcome) const {
    RFUpdateError error = RFUpdateError::of(outcome).at(row);
    error.sql = m_batchSql;
    return error;
}

RFStatementRunner::Found RFStatementRunner::find(const std::u16string& sql, std::span<const ShrDbBind> values,
                                                 std::span<const ShrDbWanted> wanted, ShrDbStatementKind kind) {
    ShrDbStatement* const statement = prepare(sql);
    if (!statement)
        return {m_transaction};
    statement->fetchAs(wanted);
    Found found;
    found.hasRun = statement->execute(values) && (kind == ShrDbStatementKind::select || statement->requireRow());
    if (found.hasRun && statement->fetch())
        found.values.assign(statement->row().begin(), statement->row().end());
    // The outcome is copied before the second fetch, which overwrites the status of the statement.
    static_cast<ShrDbOutcome&>(found) = *statement;
    // Looks for a second row. The status must be kNoRow, because a fetch that fails returns false
    // as well and proves nothing.
    found.isAlone = found.succeeded() && !statement->fetch() && statement->status == ShrDbOutcome::kNoRow;
    // The statement stays in the cache, so its cursor must not stay open until the next use.
    statement->closeCursor();
    return found;
}

RFStatementRunner::Found RFStatementRunner::findOtherHour(RFStoredColumns& stored, int column,
                                                          const RFValueView& time) {
    const std::u16string_view query = stored.writer.dialect().repeatedTimeQuery;
    // The column is asked for last, since the first look at one may have to query the database.
    if (query.empty() || time.type != RFValueType::datetime || time.isNull() ||
        stored[column].oddity != ShrDbOddity::followsClocks)
        return {{.status = ShrDbOutcome::kNoRow}};
    const ShrDbBind bind[] = {{time}};
    constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
    return find(std::u16string(query), bind, kWanted);
}
