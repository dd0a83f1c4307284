// The statements that write one row.
#include "rf/data/database/retrieve.h"
#include "rf/data/database/update.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/report/instance.h"
#include "runtime/database/sql_writer.h"

#include <algorithm>

namespace {

constexpr size_t kMostStatements = 64; // kept for rows with the same columns changed

// Any other answer passes over the row, as long as the connection is still there.
enum PreviewAnswer { kExecute = 0, kStop = 1 };

// True for an empty text, not for a null, in a column whose edit rules take empty text for null.
bool standsForNull(const RFColumnDef& column, const RFValueView& value) {
    return value.type == RFValueType::string && !value.isNull() && value.text.empty() && column.object &&
           rfEmptyTextIsNull(*column.object);
}

} // namespace

RFUpdateDbi::Outcome RFUpdateDbi::outcomeOf(bool isDone) {
    return isDone ? Outcome::done : Outcome::failed;
}

bool RFUpdateDbi::isWritten(int number) const {
    // A timestamp is the database's to write. It is read back by fetchTimestamp instead.
    const RFColumnDef& column = m_columns.columns[number];
    return column.isFetched() && column.type != RFValueType::timestamp;
}

bool RFUpdateDbi::isInsertable(int number) const {
    const RFFlags<RFColumnFlag> flags = m_columns.columns[number].flags;
    return isWritten(number) && flags.has(RFColumnFlag::updatable) && !flags.has(RFColumnFlag::identity);
}

// With room for what follows: it is built for every row.
RFUpdateDbi::Draft RFUpdateDbi::beginStatement(std::u16string_view verb) const {
    constexpr size_t kUsualLength = 400;
    Draft draft;
    draft.sql.reserve(kUsualLength);
    draft.sql.append(verb).append(m_tableName);
    // An UPDATE can bring a column twice, with the new value in SET and the original one in WHERE.
    draft.values.reserve(2 * size_t(m_columns.count()));
    return draft;
}

bool RFUpdateDbi::mayBeFlag(const RFValueView& value, bool original) const {
    using Flags = ShrSqlDialect::Flags;
    const Flags flags = m_context->connection->writer().dialect().flags;
    // Where flags are bytes, new values qualify and original ones do not. Where they are numbers
    // nothing does, and elsewhere a value qualifies if it is written as a literal. Of those that
    // remain, null, 0 and 1 may be flags, but a 2 is an ordinary number.
    if (!rfIsNumeric(value.type) || (flags == Flags::bytes ? original : flags == Flags::numbers || m_rules.bindsValues))
        return false;
    return value.isNull() || value.asNumber() == 0 || value.asNumber() == 1;
}

ShrDbBind RFUpdateDbi::bindFor(Draft& draft, int column, const RFValueView& value, bool original) {
    ShrDbBind bind = m_stored->bindFor(column, value);
    // An obstacle does not stop the building of the statement. execute looks at it before anything
    // is sent and then fails the row. Original values are not checked, since they are compared and
    // not stored.
    if (!original && ShrDbMayBeRounded(value) && !ShrDbHoldsExactly(storedAs(column), value))
        draft.obstacle = u"Column " + m_names[column] + u" cannot hold " + value.asText() + u" exactly.";
    if (!original && isSkippedTime(column, value))
        draft.obstacle = u"The clocks never showed the time in column " + m_names[column] + u".";
    if (!mayBeFlag(value, original))
        return bind;
    const ShrDbOddity oddity = storedAs(column).oddity;
    // A bit column gets 01 or 00 as text, and a null stays null.
    if (oddity == ShrDbOddity::bit)
        return {value.isNull() ? RFValueView(RFValueType::string)
                               : RFValueView::ofText(value.asNumber() == 1 ? u"01" : u"00"),
                true};
    bind.isText |= oddity == ShrDbOddity::flag;
    return bind;
}

void RFUpdateDbi::appendValue(Draft& draft, const Row& row, int column, bool original) {
    const RFValueView value = row.buffer.item(row.index, column, original);
    ShrDbBind bind = bindFor(draft, column, value, original);
    // Applies to new values that are written as literals. An original value must stay as it was,
    // because it is there to find the row.
    if (m_rules.writesEmptyAsNull && !m_rules.bindsValues && !original && !bind.isHexadecimal &&
        standsForNull(m_columns.columns[column], value)) {
        bind.value = RFValueView(value.type);
        // The buffer has to show the null too, or it would differ from what is now in the
        // database.
        replaceItem(row, column, bind.value);
    }
    // Without a list to bind to, the value becomes part of the SQL text. Not every value can be
    // spelled that way.
    if (!m_stored->append(draft.sql, column, bind, m_rules.bindsValues ? &draft.values : nullptr))
        draft.obstacle = u"The value of column " + m_names[column] + u" cannot be written into a statement.";
}

bool RFUpdateDbi::DeleteRow(const Row& row) {
    if (const auto result = byMethod(row, m_table.deleteMethod, ShrDbStatementKind::remove))
        return *result;
    if (!checkKeyTimes(row))
        return false;
    Draft draft = beginStatement(u"DELETE FROM ");
    appendWhere(draft, row);
    // A row that the host passes over is no failure here.
    return execute(draft, row, ShrDbStatementKind::remove) != Outcome::failed;
}

RFUpdateDbi::Outcome RFUpdateDbi::InsertRow(const Row& row) {
    if (const auto result = byMethod(row, m_table.insertMethod, ShrDbStatementKind::insert))
        return outcomeOf(*result);
    // A key that nobody typed is the database's to make, if it can, and so is what can hold no null.
    const auto isNull = [&](int column) { return row.buffer.item(row.index, column).isNull(); };
    const auto isLeftOut = [&](int column) {
        using Filling = RFStoredColumns::Filling;
        // Just a null can be left out. If the database fills the column when it is left out, this
        // is done for keys alone. If it fills it in always or for null, it is done for any column.
        // A null in a column that is never filled stays in the list.
        const Filling filling = isNull(column) ? m_stored->fillingOf(column) : Filling::never;
        return filling == Filling::whenLeftOut ? m_columns.columns[column].flags.has(RFColumnFlag::key)
                                               : filling != Filling::never;
    };
    // The list belongs to this row until the end of the method: madeByDatabase and noteFilled read
    // it to see what was given.
    std::vector<int>& columns = m_inserted;
    columns.clear();
    for (int column = 1; column < m_columns.count(); ++column) {
        if (isInsertable(column) && !isLeftOut(column))
            columns.push_back(column);
    }
    // Literals leave nulls out, unless the row has nothing else.
    if (!m_rules.bindsValues && !std::all_of(columns.begin(), columns.end(), isNull))
        std::erase_if(columns, isNull);

    Draft draft = beginStatement(u"INSERT INTO ");
    if (columns.empty()) {
        // A row without columns may be written if the database makes at least one of them and
        // nothing typed gets lost. A table with an identity and nulls elsewhere passes. If a
        // column that cannot be inserted holds 5, the row is refused.
        bool losesValues = false, hasIdentity = false;
        for (int column = 1; column < m_columns.count(); ++column) {
            const bool isIdentity = isWritten(column) && m_columns.columns[column].flags.has(RFColumnFlag::identity);
            hasIdentity |= isIdentity || (isInsertable(column) && isLeftOut(column));
            losesValues |= isWritten(column) && !isIdentity && !isNull(column);
        }
        draft.sql.append(u" ").append(m_context->connection->writer().dialect().defaultRow);
        if (losesValues || !hasIdentity)
            draft.obstacle = u"No column of the new row is written.";
    } else {
        draft.sql += u" ( ";
        for (int column : columns)
            draft.sql.append(column == columns.front() ? u"" : u", ").append(m_names[column]);
        draft.sql += u" ) VALUES ( ";
        for (int column : columns) {
            draft.sql += column == columns.front() ? u"" : u", ";
            appendValue(draft, row, column, false);
        }
        draft.sql += u" )";
    }
    // Has to come after the list of columns is complete and before execute, which fetches these
    // values.
    draft.made = madeByDatabase(row);
    const Outcome outcome = execute(draft, row, ShrDbStatementKind::insert);
    // A skipped row is not in the database, so there is nothing to read back.
    if (outcome != Outcome::done)
        return outcome;
    noteFilled(row, true);
    // A timestamp number of 0 means that there is none. Otherwise the row must already be written,
    // which is why executeInsert does not let rows with a timestamp wait.
    return outcomeOf(m_timestamp == 0 || fetchTimestamp(row));
}

RFUpdateDbi::Outcome RFUpdateDbi::UpdateRow(const Row& row) {
    if (const auto result = byMethod(row, m_table.updateMethod, ShrDbStatementKind::update))
        return outcomeOf(*result);
    if (!checkKeyTimes(row))
        return Outcome::failed;
    Draft draft = beginStatement(u"UPDATE ");
    draft.sql += u" SET ";
    // If the text has not grown past this point, no column was changed. The comma and the case
    // below depend on it.
    const size_t begin = draft.sql.size();
    for (int column = 1; column < m_columns.count(); ++column) {
        if (!isWritten(column) || !m_columns.columns[column].flags.has(RFColumnFlag::updatable) ||
            !isChanged(row, column))
            continue;
        if (draft.sql.size() != begin)
            draft.sql += u", ";
        draft.sql.append(m_names[column]).append(u" = ");
        appendValue(draft, row, column, false);
    }
    // Without changed columns there is no UPDATE. The row is compared with the database just where
    // values are checked and a blob has changed; otherwise it counts as done.
    if (draft.sql.size() == begin) // its blobs have statements of their own, which see nothing else of the row
        return outcomeOf(!checksValues() || !hasChangedBlobs(row) || isUntouched(row) || failRow(kMessageRowChanged));
    appendWhere(draft, row);
    const Outcome outcome = execute(draft, row, ShrDbStatementKind::update);
    if (outcome != Outcome::done)
        return outcome;
    noteFilled(row, false);
    return outcomeOf(m_timestamp == 0 || fetchTimestamp(row));
}

// The order matters: obstacles come before the event, so that the host does not see a statement
// that cannot be sent, and the event comes before preparing, as it may change the text. What
// follows depends on whether the text is still ours.
RFUpdateDbi::Outcome RFUpdateDbi::execute(Draft& draft, const Row& row, ShrDbStatementKind kind) {
    blame(row, draft.sql);
    m_errorText.clear();
    m_errorCode = 0;
    if (!draft.obstacle.empty())
        return outcomeOf(fail({-1, draft.obstacle}));
    const bool isShown = rfInstanceWantsEvent(m_rowframe.instance, RFEventCode::sqlPreview);
    const int32_t answer = rfPreviewSql(m_rowframe, RFSqlRequest::update, kind, draft.sql, m_blamedBuffer, m_blamedRow);
    // blame has kept the text from before the event. If it differs now, the host has written its
    // own, and neither the made columns nor a count of 0 are handled as for ours.
    const bool isOurs = !isShown || draft.sql == m_blamedSql;
    if (!isOurs)
        blame(row, draft.sql);
    if (answer == kStop)
        m_errorText = kStoppedByHost;
    if (answer != kExecute)
        return answer == kStop || !isConnected() ? Outcome::failed : Outcome::skipped;
    rfNotifyStatement(m_rowframe, *m_context, kind, draft.sql);

    const bool asksForMade = isOurs && !draft.made.empty();
    if (asksForMade && !isConnected())
        return Outcome::failed;
    // A copy, because draft.sql remains the text that was shown and blamed.
    std::u16string withReturning = asksForMade ? draft.sql : std::u16string();
    const bool isReturned = asksForMade && appendReturning(draft, withReturning);
    const std::u16string& sql = isReturned ? withReturning : draft.sql;
    ShrDbStatement* const statement = statementFor(sql);
    // Another statement would overtake the rows that wait in the batch, so they are written first.
    // The statement of the batch itself may go on collecting.
    if (!statement || (m_batch != statement && !executeBatch()))
        return Outcome::failed;
    if (statement->parameterCount() == 0)
        draft.values.clear(); // the host wrote a statement of its own
    bool isDone = false;
    if (kind == ShrDbStatementKind::insert)
        isDone = executeInsert(*statement, draft, row, isOurs, isReturned);
    else if (!statement->executeFully(draft.values))
        fail(*statement);
    else if (statement->affectedRows == 0 && isOurs)
        isDone = executeByKey(draft, row, kind);
    else
        isDone = checkAffected(statement->affectedRows);
    RFPatience::requireReport();
    // The text holds the values themselves, so keeping it would just fill the map. It cannot be
    // the batch, which takes rows with bound values alone.
    if (!m_rules.bindsValues)
        m_statements.erase(sql); // it is good for this row alone
    return outcomeOf(isDone);
}

// Rows that only have to be added wait for others like them. Those with answers from the database cannot. Nor can
// those of a host's statement: it may pass over rows, and not every driver tells which of a batch.
bool RFUpdateDbi::executeInsert(ShrDbStatement& statement, const Draft& draft, const Row& row, bool isOurs,
                                bool isReturned) {
    if (!m_rules.batchesInserts || !isOurs || draft.values.empty() || !draft.made.empty() || m_timestamp != 0) {
        // With RETURNING the result has to stay open for takeMade, so the statement is not run to
        // its end here.
        const bool isDone = isReturned ? statement.execute(draft.values) : statement.executeFully(draft.values);
        if (!isDone || !statement.requireRow())
            return fail(statement);
        return isReturned ? takeMade(statement, row, draft.made) : askForMade(row, draft.made);
    }
    if (!m_batch) {
        m_batch = &statement;
        m_batchSql = draft.sql;
        m_batchRows.clear();
    }
    // The row is noted before its values are added, so that failBatch can name it if the adding
    // fails.
    m_batchRows.push_back(row);
    return statement.addToBatch(draft.values) || failBatch(statement);
}

bool RFUpdateDbi::executeBatch() {
    // The batch is forgotten before it runs, so a failure does not make a later call run it again.
    // Without a batch this succeeds.
    ShrDbStatement* const statement = std::exchange(m_batch, nullptr);
    return !statement || statement->executeBatch() || failBatch(*statement);
}

bool RFUpdateDbi::failBatch(const ShrDbStatement& statement) {
    // The driver tells how many sets lie behind the one that failed. With 5 rows and 2 behind, the
    // index is 5 - 1 - 2 = 2, the third row.
    blame(m_batchRows[m_batchRows.size() - 1 - statement.setsBehindFailure], m_batchSql);
    return fail(statement);
}

// A host may end its transaction in any event. A statement that was prepared before would begin new work.
bool RFUpdateDbi::isConnected() {
    return ShrDbCheckState(*m_context) || fail(*m_context);
}

// The map owns the statement. The pointer is good until the entry is erased or the map is cleared.
ShrDbStatement* RFUpdateDbi::statementFor(const std::u16string& sql) {
    if (!isConnected())
        return nullptr;
    const auto known = m_statements.find(sql);
    if (known != m_statements.end())
        return known->second.get();
    // m_batch points into this map, so the batch has to be written before the map is emptied.
    if (m_statements.size() == kMostStatements) {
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

bool RFUpdateDbi::checkAffected(std::optional<int64_t> count) {
    if (!count)
        return m_rules.trustsUnknownCounts || fail({-1, u"The database does not tell how many rows were changed."});
    // Exactly one row must be hit. A count of 0 means that the row was changed or removed by
    // others, and 2 or more that the key does not tell rows apart.
    if (*count != 1)
        return failRow(*count == 0 ? kMessageRowChanged : kMessageKeyNotUnique);
    return true;
}
