/*
 * Runs SQL text within one transaction and reuses a prepared statement while text and connection
 * stay the same. Changes and queries both go through prepare, which gives null when the
 * transaction cannot go on; the error then comes from the transaction, otherwise from the
 * statement. The map of statements may outlive this runner, and m_last is a shortcut into it that
 * must be reset before its entry goes.
 */
#include "rf/data/database/update/statement_runner.h"

#include "rf/data/patience.h"
#include "rf/engine/report/messages.h"

#include <algorithm>
#include <cstring>
#include <utility>

RFUpdateError RFUpdateError::conflict(RFMessage message) {
    const auto kind = message == RFMessage::keyNotUnique ? ShrFailureKind::duplicate : ShrFailureKind::conflict;
    return {.code = CVTransaction::kRowConflict, .text = rfLoadMessage(message), .kind = kind};
}

RFUpdateFailure RFStatementRunner::checkConnection() {
    if (ShrDbCheckState(m_transaction))
        return std::nullopt;
    return RFUpdateError::of(m_transaction);
}

RFUpdateError RFUpdateError::at(const RFUpdatedRow& updated) const {
    RFUpdateError error = *this;
    // An error that names a row already, or covers several, stays as it is. Otherwise index 4
    // becomes row 5, because 0 means no row.
    if (row == 0 && !isOfManyRows) {
        error.buffer = int(updated.buffer.GetKind());
        error.row = updated.index + 1;
    }
    return error;
}

bool RFStatementRunner::isSame(std::u16string_view a, std::u16string_view b) {
    return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size() * sizeof(char16_t)) == 0;
}

ShrDbStatement* RFStatementRunner::prepare(const std::u16string& sql) {
    if (!ShrDbCheckState(m_transaction))
        return nullptr;
    // A statement belongs to the connection that prepared it, so another connection empties the
    // map.
    if (std::exchange(m_kept.of, m_transaction.connection.get()) != m_transaction.connection.get()) {
        m_last = nullptr;
        m_kept.all.clear();
    }
    if (m_last && isSame(m_last->first, sql))
        return m_last->second.get();
    auto known = m_kept.all.find(sql);
    if (known == m_kept.all.end()) {
        // The 65th different text empties the whole map, so a pointer from an earlier call must
        // not be used after the next one.
        if (m_kept.all.size() >= kMostStatements) {
            m_last = nullptr;
            m_kept.all.clear();
        }
        auto statement = ShrDbPrepare(m_transaction, sql);
        if (!statement)
            return nullptr;
        known = m_kept.all.emplace(sql, std::move(statement)).first;
    }
    m_last = &*known;
    return m_last->second.get();
}

RFUpdateFailure RFStatementRunner::change(ShrDbStatementKind kind, const std::u16string& sql,
                                          std::span<const ShrDbBind> values, std::optional<int64_t>& count) {
    ShrDbStatement* const statement = prepare(sql);
    if (!statement)
        return RFUpdateError::of(m_transaction);
    // A text without parameters is run without values, even if the caller passes some.
    const bool isOfHost = statement->parameterCount() == 0;
    const bool isDone = statement->executeFully(isOfHost ? std::span<const ShrDbBind>() : values) &&
                        (kind != ShrDbStatementKind::insert || statement->requireRow());
    RFPatience::requireReport();
    // Count and error are copied out before the erase below destroys the statement.
    count = statement->affectedRows;
    const RFUpdateFailure failure = isDone ? std::nullopt : std::optional(RFUpdateError::of(*statement));
    if (!m_transaction.rules.bindsValues) { // a statement with literals is not used again
        m_last = nullptr;
        m_kept.all.erase(sql);
    }
    return failure;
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
    // The outcome is copied before the second fetch, which changes the status. With a single row,
    // found keeps its success while that fetch ends in kNoRow, so isAlone is true; a second row or
    // an error leaves it false.
    static_cast<ShrDbOutcome&>(found) = *statement;
    found.isAlone = found.succeeded() && !statement->fetch() && statement->status == ShrDbOutcome::kNoRow;
    statement->closeCursor();
    return found;
}

RFStatementRunner::Found RFStatementRunner::findOtherHour(RFStoredColumns& stored, int column,
                                                          const RFValueView& time) {
    // Where the question does not arise, the answer is the same as that of a query without rows.
    const std::u16string_view query = stored.writer.dialect().repeatedTimeQuery;
    if (query.empty() || time.type != RFValueType::datetime || time.isNull() ||
        stored[column].oddity != ShrDbOddity::followsClocks)
        return {{.status = ShrDbOutcome::kNoRow}};
    const ShrDbBind bind[] = {{time}};
    constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
    return find(std::u16string(query), bind, kWanted);
}
