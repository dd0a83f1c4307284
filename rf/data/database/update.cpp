#include "rf/data/database/update.h"

#include "rf/data/patience.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "runtime/database/sql_writer.h"
#include "runtime/text/text.h"

namespace {

constexpr int kMessageUpdateFailed = 55;

} // namespace

RFUpdateDbi::RFUpdateDbi(RFRowframe& rowframe)
    : m_rowframe(rowframe), m_table(*rowframe.table), m_columns(*rowframe.instance.columns), m_pass(m_columns) {}

bool RFUpdateDbi::Prepare() {
    m_context = RFDbContext::open(m_rowframe);
    if (!m_context)
        return false;
    // A host's transaction goes on whatever happens here: only our part of it is taken back.
    if (!(m_context.isOwn() ? ShrDbBegin(*m_context) : ShrDbSetSavepoint(*m_context))) {
        fail(*m_context);
        undo();
        return false;
    }
    setUpColumns();
    if (RFBlobStatements::areNeeded(m_rowframe))
        m_blobs.emplace(m_rowframe, *m_context);
    m_saving.emplace(m_rowframe.instance);
    return true;
}

void RFUpdateDbi::setUpColumns() {
    const ShrSqlWriter& writer = m_context->connection->writer();
    m_rules = m_context->rules;
    m_stored.emplace(m_rowframe, *m_context);
    m_tableName = writer.name(m_table.updateTable);
    m_names.resize(size_t(m_columns.count()));
    for (int number = 1; number < m_columns.count(); ++number) {
        m_names[number] = writer.lastName(m_columns.columns[number].databaseName);
    }
    findTimestamp();
}

// The first one, unless a later one names the table that is updated.
void RFUpdateDbi::findTimestamp() {
    for (int number = 1; number < m_columns.count(); ++number) {
        const RFColumnDef& column = m_columns.columns[number];
        if (column.type != RFValueType::timestamp || column.compute || column.flags.has(RFColumnFlag::notFetched))
            continue;
        const size_t dot = column.databaseName.find(u'.');
        const bool isOfTable = dot != column.databaseName.npos &&
                               ShrEqualsIgnoringCase(column.databaseName.substr(0, dot), m_table.updateTable);
        if (m_timestamp == 0 || isOfTable)
            m_timestamp = number;
    }
}

bool RFUpdateDbi::Run() {
    const bool movesRows = !m_table.updatesKeyInPlace;
    const bool isDone = checkNewKeys(m_columns.primary) && checkNewKeys(m_columns.filtered) && deleteRows() &&
                        (!movesRows || (deleteMovedRows(m_columns.primary) && deleteMovedRows(m_columns.filtered))) &&
                        writeRows(m_columns.primary) && writeRows(m_columns.filtered) && readFilled() && finish();
    if (!isDone)
        undo();
    return isDone;
}

bool RFUpdateDbi::isSame(int column, const RFValueView& a, const RFValueView& b) {
    // Bytes may be typed in small letters, and without "0x".
    if (m_columns.columns[column].flags.has(RFColumnFlag::binaryHex) && !a.isNull() && !b.isNull())
        return ShrBytesFromHex(a.text) == ShrBytesFromHex(b.text);
    if (!rfIsText(a.type) || a.isNull() || b.isNull())
        return rfCompareValues(a, b) == 0;
    const auto unpadded = [](std::u16string_view text) { return text.substr(0, text.find_last_not_of(u' ') + 1); };
    return a.text == b.text || (unpadded(a.text) == unpadded(b.text) && storedAs(column).oddity == ShrDbOddity::padded);
}

// A key that was set to the value that it had is no change.
bool RFUpdateDbi::isChanged(const Row& row, int column) {
    return row.row().hasOriginal(column) &&
           !(m_columns.columns[column].flags.has(RFColumnFlag::key) &&
             isSame(column, row.buffer.item(row.index, column), row.buffer.item(row.index, column, true)));
}

bool RFUpdateDbi::hasOtherKey(const Row& row) {
    if (row.row().isNew() || !row.row().isModified())
        return false;
    for (int column = 1; column < m_columns.count(); ++column) {
        if (m_columns.columns[column].flags.has(RFColumnFlag::key) && isChanged(row, column))
            return true;
    }
    return false;
}

// A new key that does not reach the database would lose the row there, or lead the next update to another one. Only
// the identity of a new row is the database's own affair, so that copies of rows get numbers of their own.
bool RFUpdateDbi::arrives(const Row& row, int key) {
    const RFFlags<RFColumnFlag> flags = m_columns.columns[key].flags;
    if (row.row().isNew())
        return isInsertable(key) || flags.has(RFColumnFlag::identity) || row.buffer.item(row.index, key).isNull();
    return m_table.updatesKeyInPlace ? flags.has(RFColumnFlag::updatable) || !isChanged(row, key) : isInsertable(key);
}

bool RFUpdateDbi::checkNewKeys(RFDataBuffer& rows) {
    for (int index = 0; index < rows.rowCount(); ++index) {
        const Row row = {rows, index};
        const bool isInserted = row.row().isNew() || !m_table.updatesKeyInPlace;
        if ((isInserted ? m_table.insertMethod : m_table.updateMethod).isDefined || !row.row().isModified() ||
            !(row.row().isNew() || hasOtherKey(row)))
            continue;
        for (int number = 1; number < m_columns.count(); ++number) {
            if (!m_columns.columns[number].flags.has(RFColumnFlag::key) || !isWritten(number) || arrives(row, number))
                continue;
            blame(row);
            return fail({-1, u"The key of the row was changed, but column " + m_names[number] + u" is not written."});
        }
    }
    return true;
}

bool RFUpdateDbi::deleteRows() {
    RFDataBuffer& rows = m_columns.deleted;
    for (int index = 0; index < rows.rowCount(); ++index) {
        const Row row = {rows, index};
        // The database never saw rows that were inserted and deleted again.
        const bool isKnown = !row.row().isNew();
        if (isKnown && !DeleteRow(row))
            return false;
        row.row().flags.set(RFRowFlag::sent);
        m_counts.deleted += isKnown;
    }
    return true;
}

// Rows with another key than before leave their old place first, so that they can trade keys.
bool RFUpdateDbi::deleteMovedRows(RFDataBuffer& rows) {
    for (int index = 0; index < rows.rowCount(); ++index) {
        const Row row = {rows, index};
        if (!isMoved(row))
            continue;
        const std::optional<Moving> moving = readMoving(row);
        if (!moving || !DeleteRow(row))
            return false;
        takeMoving(row, *moving);
        row.row().flags.set(RFRowFlag::sent);
    }
    return true;
}

bool RFUpdateDbi::writeRows(RFDataBuffer& rows) {
    for (int index = 0; index < rows.rowCount(); ++index) {
        const Row row = {rows, index};
        if (!row.row().isModified())
            continue;
        if (!RFPatience::goesOn(m_counts.inserted + m_counts.updated))
            return fail({ShrDbOutcome::kGivenUp, std::u16string(ShrDbOutcome::kGivenUpText)});
        if (!writeRow(row))
            return false;
        row.row().flags.set(RFRowFlag::sent);
    }
    return executeBatch();
}

bool RFUpdateDbi::writeRow(const Row& row) {
    const bool isNew = row.row().isNew();
    const bool isInserted = isNew || isMoved(row);
    const Outcome outcome = isInserted ? InsertRow(row) : UpdateRow(row);
    if (outcome == Outcome::failed || (m_blobs && outcome == Outcome::done && !writeBlobs(row, isInserted)))
        return false;
    ++(isNew ? m_counts.inserted : m_counts.updated);
    return true;
}

// Their row must be in the database by then.
bool RFUpdateDbi::writeBlobs(const Row& row, bool isInserted) {
    if (!executeBatch())
        return false;
    if (!m_blobs->UpdateBlobs(row.buffer, row.index, isInserted, checksValues()))
        return failBlobs(row);
    if (!hasChangedBlobs(row))
        return true;
    noteFilled(row, isInserted);
    return m_timestamp == 0 || fetchTimestamp(row);
}

bool RFUpdateDbi::hasChangedBlobs(const Row& row) const {
    for (int column = 1; column < m_columns.count(); ++column) {
        const bool isBlob = m_columns.columns[column].isBlob();
        if (const RFBlobCell* cell = isBlob ? rfBlobCell(row.row().item(column)) : nullptr; cell && cell->isChanged)
            return true;
    }
    return false;
}

bool RFUpdateDbi::failBlobs(const Row& row) {
    blame(row, m_blobs->failedStatement);
    return fail(*m_blobs);
}

bool RFUpdateDbi::finish() {
    // Nobody knows which row a constraint objects to that is checked only now.
    m_blamedSql.clear();
    m_blamedBuffer = m_blamedRow = 0;
    if (m_context.isOwn() ? ShrDbCommit(*m_context) : ShrDbReleaseSavepoint(*m_context))
        return true;
    m_isPlainMessage = m_context->status == ShrDbOutcome::kUncertain; // the usual one says that nothing was changed
    return fail(*m_context);
}

// The rows are what they were, so that the next try does the same again.
void RFUpdateDbi::undo() {
    RFPatience::requireReport();
    m_saving.reset();
    m_counts = {};
    m_statements.clear();
    m_blobs.reset();
    m_batch = nullptr;
    m_filled.clear();
    for (auto item = m_replaced.rbegin(); item != m_replaced.rend(); ++item) {
        item->buffer.SetItem(item->row, item->column, item->before);
        if (!item->hadOriginal)
            item->buffer.DropOriginal(item->row, item->column);
    }
    m_replaced.clear();
    clearMarks();
    const std::optional<RFRefusedRow> refused = refusedRow();
    if (m_context.isOwn())
        ShrDbRollback(*m_context);
    else if (!ShrDbRollbackToSavepoint(*m_context)) {
        m_errorText += u"\r\nThe whole transaction was taken back, with all that was done in it before.";
        m_errorCode = -1; // to be told, whoever cancelled the work
    }
    if (keepsAllChanges()) {
        m_errorText += u"\r\nThe table knows no transactions: what was written before the error stays. Retrieve before "
                       u"you save again.";
        m_isPlainMessage = true;
    }

    // The host may want to retrieve now.
    m_pass.reset();
    const std::u16string message =
        m_isPlainMessage ? m_errorText : rfLoadMessage(kMessageUpdateFailed, m_errorText, m_blamedSql);
    RFDbError error = {m_errorCode, message, m_blamedSql, m_blamedBuffer, m_blamedRow};
    const bool isInWords = m_isPlainMessage || m_errorCode == ShrDbOutcome::kGivenUp;
    if (refused && !isInWords)
        error.askUser = [&] {
            if (m_rowframe.instance.extensions.ask.givesUpRow(m_rowframe.instance, *refused))
                m_givenUp = refused;
        };
    else if (!isInWords) // the statement is for the host
        error.askUser = [&] { rfShowMessage(m_rowframe.instance, m_errorText + u"\n\nNothing was saved."); };
    rfReportDbError(m_rowframe, m_context.get(), error);
}

std::optional<RFRefusedRow> RFUpdateDbi::refusedRow() {
    const RFInstance& instance = m_rowframe.instance;
    const RFDataBuffer* const rows = m_columns.buffer(m_blamedBuffer);
    if (!rows || !rows->isRowNumber(m_blamedRow) || instance.isNestedChild || !ShrDbCheckState(*m_context))
        return std::nullopt;
    if (m_errorCode == ShrDbOutcome::kGivenUp)
        return std::nullopt;
    const bool isChanged =
        m_errorCode == CVTransaction::kRowConflict && m_errorText == rfLoadMessage(kMessageRowChanged);
    return RFRefusedRow{rows->GetKind(), rows->row(m_blamedRow - 1).id,
                        isChanged ? u"Somebody else changed or deleted it after it was read here." : m_errorText};
}

bool RFUpdateDbi::keepsAllChanges() {
    if (!ShrDbCheckState(*m_context))
        return false;
    const ShrSqlWriter& writer = m_context->connection->writer();
    const std::u16string_view query = writer.dialect().lastingQuery;
    const auto statement = query.empty() ? nullptr : ShrDbPrepare(*m_context, writer.fill(query, m_table.updateTable));
    return statement && statement->execute({}) && statement->fetch();
}

// Rows that an earlier update has saved stay saved.
void RFUpdateDbi::clearMarks() {
    for (RFBufferKind kind : {RFBufferKind::deleted, RFBufferKind::primary, RFBufferKind::filtered}) {
        RFDataBuffer& rows = m_columns.buffer(kind);
        for (int index = 0; index < rows.rowCount(); ++index)
            if (RFRow& row = rows.row(index); row.flags.word() != uint16_t(RFRowFlag::sent))
                row.flags.set(RFRowFlag::sent, false);
    }
}

void RFUpdateDbi::blame(const Row& row, std::u16string_view sql) {
    m_blamedSql = sql;
    m_blamedBuffer = int(row.buffer.GetKind());
    m_blamedRow = row.index + 1;
}

bool RFUpdateDbi::fail(const ShrDbOutcome& outcome) {
    m_errorCode = outcome.status;
    m_errorText = outcome.errorText;
    return false;
}

bool RFUpdateDbi::failRow(int message) {
    m_errorCode = CVTransaction::kRowConflict;
    m_errorText = rfLoadMessage(message);
    return false;
}
