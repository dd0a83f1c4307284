/*
 * Saves the rows of a report as one unit. Prepare opens a transaction, or a savepoint inside that
 * of the host, and Run writes the rows and commits. A failure at either stage goes through undo,
 * which restores the rows, rolls the database back and hands the error to tell. Run needs a
 * Prepare that returned true, since it works with m_work.
 */
#include "rf/data/database/update.h"

#include "rf/data/patience.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/messages.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

namespace {

constexpr int kMessageUpdateFailed = 55;

} // namespace

bool RFUpdateDbi::Prepare() {
    m_context = RFDbContext::open(m_rowframe);
    if (!m_context)
        return false;
    // Has to exist before the transaction is begun, because undo reads its journal even when the
    // beginning fails.
    m_work.emplace(m_rowframe, *m_context);
    // A host's transaction goes on whatever happens here: only our part of it is taken back.
    if (!(m_context.isOwn() ? ShrDbBegin(*m_context) : ShrDbSetSavepoint(*m_context))) {
        undo(RFUpdateError::of(*m_context));
        return false;
    }
    m_saving.emplace(m_rowframe.instance);
    return true;
}

bool RFUpdateDbi::Run() {
    RFUpdateFailure failure = writeRows();
    if (!failure)
        failure = commit();
    if (failure)
        undo(*failure);
    return !failure;
}

// The counts are taken after a failure too; undo clears them again.
RFUpdateFailure RFUpdateDbi::writeRows() {
    RFRowWriter writer(*m_work);
    RFUpdateFailure failure = writer.writeAll();
    m_counts = writer.counts();
    return failure;
}

// Nobody knows which row a constraint objects to that is checked only now.
RFUpdateFailure RFUpdateDbi::commit() {
    // Releasing the savepoint makes nothing lasting yet: the host's own commit decides about that.
    if (m_context.isOwn() ? ShrDbCommit(*m_context) : ShrDbReleaseSavepoint(*m_context))
        return std::nullopt;
    RFUpdateError error = RFUpdateError::of(*m_context);
    // When the outcome is uncertain, tell must not add "Nothing was saved.", which may be untrue.
    error.tellsEverything = error.code == ShrDbOutcome::kUncertain;
    return error;
}

// The rows are what they were, so that the next try does the same again.
void RFUpdateDbi::undo(RFUpdateError error) {
    RFPatience::requireReport();
    m_saving.reset();
    m_counts = {};
    m_work->journal.undo();
    m_work.reset();
    // The row is looked up after the journal has put the rows back and while m_pass still keeps
    // them in place, so that the number in the error leads to the right id.
    const std::optional<RFRefusedRow> refused = refusedRow(error);
    if (m_context.isOwn())
        ShrDbRollback(*m_context);
    else if (!ShrDbRollbackToSavepoint(*m_context)) {
        // If the code stayed kGivenUp, tell would take the error as told in words and return
        // before it asks the user or notes a reason.
        error.text += u"\r\nThe whole transaction was taken back, with all that was done in it before.";
        error.code = -1; // to be told, whoever cancelled the work
    }
    // Asked after the rollback, whose success says nothing about a table without transactions.
    if (keepsAllChanges()) {
        error.text += u"\r\nThe table knows no transactions: what was written before the error stays. Retrieve before "
                      u"you save again.";
        error.tellsEverything = true;
    }
    m_pass.reset(); // the host may want to retrieve now
    tell(error, refused);
}

void RFUpdateDbi::tell(const RFUpdateError& error, const std::optional<RFRefusedRow>& refused) {
    RFInstance& instance = m_rowframe.instance;
    const std::u16string message =
        error.tellsEverything ? error.text : rfLoadMessage(kMessageUpdateFailed, error.text, error.sql);
    RFDbError told = {error.code, message, error.sql, error.buffer, error.row};
    // Such errors offer no row to give up and leave no note for later.
    const bool isInWords = error.tellsEverything || error.code == ShrDbOutcome::kGivenUp;
    // Both lambdas refer to locals of this call, so they must not be kept beyond rfReportDbError.
    if (refused && !isInWords)
        told.askUser = [&] {
            if (instance.extensions.ask.givesUpRow(instance, *refused))
                m_givenUp = refused;
        };
    else if (!isInWords) // the statement is for the host
        told.askUser = [&] { rfShowMessage(instance, error.text + u"\n\nNothing was saved."); };
    rfReportDbError(m_rowframe, m_context.get(), told);
    if (isInWords)
        return;
    // Whoever asks for the reason afterwards reads what people at a window do.
    const std::u16string row = refused && refused->buffer == RFBufferKind::primary
                                   ? u"Row " + ShrIntegerText(error.row) + u": "
                                   : std::u16string();
    // Row 3 of the primary buffer with the reason "Value too long" becomes "Row 3: Value too long.
    // Nothing was saved."
    const std::u16string& reason = refused ? refused->reason : error.text;
    const std::u16string_view end = reason.ends_with(u'.') ? u" " : u". "; // databases write no full stops
    ShrNoteReason(row + reason + std::u16string(end) + u"Nothing was saved.");
}

// Gives nothing when the number fits no row, in a nested child, when the connection fails its
// check or when the work was given up. The id is taken because it still names the row if its
// number changes.
std::optional<RFRefusedRow> RFUpdateDbi::refusedRow(const RFUpdateError& error) const {
    const RFDataBuffer* const rows = m_rowframe.instance.columns->buffer(error.buffer);
    if (!rows || !rows->isRowNumber(error.row) || m_rowframe.instance.isNestedChild || !ShrDbCheckState(*m_context) ||
        error.code == ShrDbOutcome::kGivenUp)
        return std::nullopt;
    // Several conflicts may share this code, so the text has to be compared as well.
    const bool isChanged = error.code == CVTransaction::kRowConflict && error.text == rfLoadMessage(kMessageRowChanged);
    return RFRefusedRow{rows->GetKind(), rows->row(error.row - 1).id,
                        isChanged ? u"Somebody else changed or deleted it after it was read here." : error.text};
}

// True when the dialect's query about the table returns a row. A dialect without such a query, or
// a query that fails, counts as false.
bool RFUpdateDbi::keepsAllChanges() const {
    if (!ShrDbCheckState(*m_context))
        return false;
    const ShrSqlWriter& writer = m_context->connection->writer();
    const std::u16string_view query = writer.dialect().lastingQuery;
    const auto statement =
        query.empty() ? nullptr : ShrDbPrepare(*m_context, writer.fill(query, m_rowframe.table->updateTable));
    return statement && statement->execute({}) && statement->fetch();
}
