/*
 * Finds out whether a row can be deleted and inserted again under a new key without losing what
 * the database holds, and reads the stored values that the new row needs. read() is called for
 * each row, before its DELETE. It relies on findHidden(), which is asked once and gives either a
 * failure for the whole table or a condition that is true for rows with values the report does not
 * write. The condition is part of the select that reads the values, so one query does both.
 */
#include "rf/data/database/update/moved_rows.h"

#include <algorithm>

namespace {

// The reason has to end with a comma, as the sentence goes on after it.
RFUpdateError refused(std::u16string_view reason) {
    return RFUpdateError::refused(std::u16string(reason) +
                                  u" because a new key means a new row here. With updatekeyinplace=yes it stays.");
}

} // namespace

RFMovedRows::Hidden RFMovedRows::findHidden() const {
    const ShrSqlWriter& writer = m_work.stored.writer;
    // One dependant is enough to refuse every move in this table. Finding no row is the good case,
    // and a dialect without such a query skips the check.
    if (const std::u16string_view query = writer.dialect().dependantsQuery; !query.empty()) {
        constexpr ShrDbWanted kWanted[] = {{RFValueType::longInteger}};
        const auto found = m_work.runner.find(writer.fill(query, m_work.table.updateTable), {}, kWanted);
        if (found.succeeded())
            return {refused(u"Rows of another table would go or change with the row,")};
        if (found.status != ShrDbOutcome::kNoRow)
            return {RFUpdateError::of(found)};
    }
    // The condition is never true, so the statement serves only to learn the names of all stored
    // columns.
    const auto statement = ShrDbPrepare(m_work.transaction, u"SELECT * FROM " + m_work.stored.table + u" WHERE 1 = 0");
    if (!statement)
        return {RFUpdateError::of(m_work.transaction)};
    Hidden hidden;
    // Hidden columns note and code give "note IS NOT NULL OR code IS NOT NULL". If all are
    // brought, the condition stays empty.
    for (const ShrDbColumn& column : statement->describe())
        if (!isBrought(column.name))
            hidden.condition.append(hidden.condition.empty() ? u"" : u" OR ")
                .append(writer.spelled(column.name))
                .append(u" IS NOT NULL");
    return hidden;
}

// Whether a column keeps its value when the row is deleted and inserted again: the row has it, or the database fills it
// in with every change.
bool RFMovedRows::isBrought(const std::u16string& storedColumn) const {
    if (m_work.stored.isRefreshed(storedColumn) ||
        (m_blobs && m_blobs->isBlobOf(m_work.table.updateTable, storedColumn)))
        return true;
    for (int number = 1; number < m_work.columns.count(); ++number) {
        const RFColumnDef& column = m_work.columns.columns[number];
        if ((m_work.builder.isInsertable(number) || rfIsKey(column) || number == m_work.builder.identity.version) &&
            m_work.stored.writer.isNameOf(column.databaseName, storedColumn))
            return true;
    }
    return false;
}

RFUpdateFailure RFMovedRows::read(const RFUpdatedRow& row, Stored& stored) {
    // A failure is kept too, so later rows get the same answer without another query.
    if (!m_hidden)
        m_hidden = findHidden();
    if (m_hidden->failure)
        return m_hidden->failure;
    std::vector<ShrDbWanted> wanted;
    for (int number = 1; number < m_work.columns.count(); ++number) {
        const RFColumnDef& column = m_work.columns.columns[number];
        // Reads only what the INSERT will write and the row has no original value for. The key is
        // left out because it is the thing that changes.
        if (!m_work.builder.isInsertable(number) || rfIsKey(column) || row.row().hasOriginal(number))
            continue;
        if (RFUpdateFailure failure = m_checks.checkTime(row, number))
            return failure;
        stored.columns.push_back(number);
        wanted.push_back({column.type, column.scale, true}); // exactly, like a key
    }
    // The flag comes last: columns a and b give three values, and back() is the flag. With no
    // columns and no condition the select is just "0", which still shows whether the row exists.
    wanted.push_back({RFValueType::longInteger});
    const std::u16string& hidden = m_hidden->condition;
    const RFRowStatement select = m_work.builder.selectBefore(
        row, m_work.builder.fields(stored.columns) + (stored.columns.empty() ? u"" : u", ") +
                 (hidden.empty() ? u"0" : u"CASE WHEN " + hidden + u" THEN 1 ELSE 0 END"));
    if (!select.obstacle.empty())
        return RFUpdateError::refused(select.obstacle);
    RFStatementRunner::Found found = m_work.runner.find(select.sql, select.values, wanted);
    RFUpdateFailure failure;
    // If the statement ran but its values could not be taken exactly, the move is refused; if it
    // did not run, the database's own error is returned.
    if (found.status == ShrDbOutcome::kNoRow)
        stored.columns.clear(); // the DELETE will find no row and report the conflict
    else if (!found.succeeded())
        failure = found.hasRun
                      ? refused(u"The row holds more digits than the report shows, or bytes that are no text. They "
                                u"would be lost,")
                      : RFUpdateError::of(found);
    else if (found.values.back().view().longInteger != 0)
        failure = refused(u"The row has values in columns that the report does not write. They would be lost,");
    // After a success the values still hold the flag at the end, one more than stored.columns.
    stored.values = std::move(found.values);
    if (failure)
        failure->sql = select.sql;
    return failure;
}
