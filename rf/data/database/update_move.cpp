// Rows with a new key that are deleted and inserted again. Nothing may get lost on the way: what the row does not bring
// along itself must not be there.
#include "rf/data/database/update.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/database/sql_writer.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kNewRow = u" because a new key means a new row here. With updatekeyinplace=yes it stays.";

} // namespace

// Columns that the report cannot write, apart from those that the database fills in with every change anyway.
bool RFUpdateDbi::findHidden() {
    if (m_hidden)
        return true;
    const ShrSqlWriter& writer = m_context->connection->writer();
    if (const std::u16string_view query = writer.dialect().dependantsQuery; !query.empty()) {
        const auto statement = ShrDbPrepare(*m_context, writer.fill(query, m_table.updateTable));
        if (!statement || !statement->execute({}))
            return statement ? fail(*statement) : fail(*m_context);
        if (statement->fetch())
            return fail({-1, u"Rows of another table would go or change with the row," + std::u16string(kNewRow)});
    }
    const auto statement = ShrDbPrepare(*m_context, u"SELECT * FROM " + m_tableName + u" WHERE 1 = 0");
    if (!statement)
        return fail(*m_context);
    m_hidden.emplace();
    for (const ShrDbColumn& column : statement->describe()) {
        bool isKnown =
            m_stored->isRefreshed(column.name) || (m_blobs && m_blobs->isBlobOf(m_table.updateTable, column.name));
        for (int number = 1; number < m_columns.count() && !isKnown; ++number) {
            const RFColumnDef& ours = m_columns.columns[number];
            const bool isBrought = isInserted(number) || ours.flags.has(RFColumnFlag::key) || number == m_timestamp;
            isKnown = isBrought && writer.isNameOf(ours.databaseName, column.name);
        }
        if (!isKnown)
            m_hidden->append(m_hidden->empty() ? u"" : u" OR ")
                .append(writer.spelled(column.name))
                .append(u" IS NOT NULL");
    }
    return true;
}

// Locks the row and keeps what the database has in the columns that were not changed here: the report may show less of
// it, or what it was before somebody else's change.
bool RFUpdateDbi::readMoving(const Row& row) {
    m_movingColumns.clear();
    if (m_table.deleteMethod.isDefined || m_table.insertMethod.isDefined)
        return true;
    setCurrent(row);
    if (!findHidden())
        return false;
    if (m_blobs && !m_blobs->PrepareMove(row.buffer, row.index, checksValues()))
        return failBlobs(row);
    std::vector<ShrDbWanted> wanted;
    beginStatement(u"");
    m_sql = u"SELECT ";
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& column = m_columns.columns[number];
        if (!isInserted(number) || column.flags.has(RFColumnFlag::key) || row.row().hasOriginal(number))
            continue;
        if (mayBeStoredOtherwise(row, number) && !checkTime(row, number))
            return false;
        m_sql.append(m_names[number]).append(u", ");
        m_movingColumns.push_back(number);
        wanted.push_back({column.type, column.scale, true}); // exactly, like a key
    }
    m_sql.append(m_hidden->empty() ? u"0" : u"CASE WHEN " + *m_hidden + u" THEN 1 ELSE 0 END");
    wanted.push_back({RFValueType::longInteger});
    m_sql.append(u" FROM ").append(m_tableName);
    appendWhere(row, Match::byKey);
    if (m_context->connection->writer().dialect().locksRows)
        m_sql += u"FOR UPDATE";
    ShrDbStatement* const statement = m_obstacle.empty() ? statementFor(m_sql) : nullptr;
    if (!statement)
        return !m_obstacle.empty() ? fail({-1, m_obstacle}) : false;
    statement->fetchAs(wanted);
    if (!statement->execute(m_values))
        return fail(*statement);
    const bool isFound = statement->fetch();
    const bool isLost = !isFound && statement->status != ShrDbOutcome::kNoRow;
    if (!isFound)
        m_movingColumns.clear(); // the DELETE will say so
    m_moving.assign(statement->row().begin(), statement->row().end());
    statement->closeCursor();
    if (isLost)
        return fail({-1, u"The row holds more digits than the report shows, or bytes that are no text. They would be "
                         u"lost," +
                             std::u16string(kNewRow)});
    const bool hasHidden = isFound && m_moving.back().view().longInteger != 0;
    return !hasHidden ||
           fail({-1, u"The row has values in columns that the report does not write. They would be lost," +
                         std::u16string(kNewRow)});
}

void RFUpdateDbi::takeMoving(const Row& row) {
    for (size_t i = 0; i < m_movingColumns.size(); ++i)
        takeItem(row, m_movingColumns[i], m_moving[i]);
}
