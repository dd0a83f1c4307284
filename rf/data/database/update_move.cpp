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
            const bool isBrought = isInsertable(number) || ours.flags.has(RFColumnFlag::key) || number == m_timestamp;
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
std::optional<RFUpdateDbi::Moving> RFUpdateDbi::readMoving(const Row& row) {
    if (m_table.deleteMethod.isDefined || m_table.insertMethod.isDefined)
        return Moving();
    blame(row);
    if (!findHidden() || (m_blobs && !m_blobs->PrepareMove(row.buffer, row.index, checksValues()) && !failBlobs(row)))
        return std::nullopt;
    Moving moving;
    std::vector<ShrDbWanted> wanted;
    Draft draft{u"SELECT "};
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& column = m_columns.columns[number];
        if (!isInsertable(number) || column.flags.has(RFColumnFlag::key) || row.row().hasOriginal(number))
            continue;
        if (mayBeStoredOtherwise(row, number) && !checkTime(row, number))
            return std::nullopt;
        draft.sql.append(m_names[number]).append(u", ");
        moving.columns.push_back(number);
        wanted.push_back({column.type, column.scale, true}); // exactly, like a key
    }
    draft.sql.append(m_hidden->empty() ? u"0" : u"CASE WHEN " + *m_hidden + u" THEN 1 ELSE 0 END");
    wanted.push_back({RFValueType::longInteger});
    draft.sql.append(u" FROM ").append(m_tableName);
    appendWhere(draft, row, Match::byKey);
    if (m_context->connection->writer().dialect().locksRows)
        draft.sql += u"FOR UPDATE";
    blame(row, draft.sql);
    const auto refuse = [&](const ShrDbOutcome& outcome) -> std::optional<Moving> {
        fail(outcome);
        return std::nullopt;
    };
    if (!draft.obstacle.empty())
        return refuse({-1, draft.obstacle});
    ShrDbStatement* const statement = statementFor(draft.sql);
    if (!statement)
        return std::nullopt;
    statement->fetchAs(wanted);
    if (!statement->execute(draft.values))
        return refuse(*statement);
    const bool isFound = statement->fetch();
    const bool isLost = !isFound && statement->status != ShrDbOutcome::kNoRow;
    if (!isFound)
        moving.columns.clear(); // the DELETE will say so
    moving.values.assign(statement->row().begin(), statement->row().end());
    statement->closeCursor();
    if (isLost)
        return refuse({-1, u"The row holds more digits than the report shows, or bytes that are no text. They would be "
                           u"lost," +
                               std::u16string(kNewRow)});
    const bool hasHidden = isFound && moving.values.back().view().longInteger != 0;
    if (hasHidden)
        return refuse({-1, u"The row has values in columns that the report does not write. They would be lost," +
                               std::u16string(kNewRow)});
    return moving;
}

void RFUpdateDbi::takeMoving(const Row& row, const Moving& moving) {
    for (size_t i = 0; i < moving.columns.size(); ++i)
        takeItem(row, moving.columns[i], moving.values[i]);
}
