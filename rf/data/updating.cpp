/*
 * Runs one save of the changed rows, from the checks before it to the events and error texts after
 * it. rfUpdateRows works on the report that owns the rows, takes the answer of a save still
 * running behind the window, and calls update until no given-up row asks for another try. update
 * fires the host's events around writeRows, which asks the data sources for an update, runs it and
 * copies its outcome. rfSaveRows adds commit or rollback, and resets the marks of the rows only
 * after the commit, so that a failure leaves the changes in place.
 */
#include "rf/data/updating.h"

#include "include/rowframe.h"
#include "rf/data/database/connection.h"
#include "rf/data/nested_retrieve.h"
#include "rf/data/patience.h"
#include "rf/data/refused_row.h"
#include "rf/data/retrieving.h"
#include "rf/data/window_saves.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/written_rows.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/reason.h"

namespace {

constexpr int kDone = 0;
constexpr int kTryAgain = -100; // without the row that the user gave up

// The order of the sources decides: the first that returns an update gets the rows, and null means
// that none of them wants this report.
std::unique_ptr<RFUpdateBase> makeUpdate(RFRowframe& report) {
    for (const RFDataSource& source : report.instance.extensions.dataSources)
        if (auto update = source.makeUpdate(report))
            return update;
    return nullptr;
}

// An update inside another one would write the same rows twice, or report the same failure for ever.
struct RunningUpdate { // among the states of a report
    bool isOn = false;
};

int refuse(RFRowframe& report) {
    RFTableConnection& connection = report.table->connection;
    connection.errorCode = RF_FAILED;
    connection.errorText = rfLoadMessage(RFMessage::notUpdatable);
    rfShowMessage(report.instance, std::u16string(connection.errorText));
    return RF_FAILED;
}

// The outcome is copied because the update object is gone when writeRows returns.
struct Written {
    bool isDone = false, hasChangedItems = false, isInParts = false, hasRefusedRows = false;
    RFUpdateCounts counts;
    std::optional<RFRefusedRow> givenUp;
};

// Nothing when the update could not begin.
std::optional<Written> writeRows(RFRowframe& report, bool resetsStatus) {
    const auto update = makeUpdate(report);
    if (!update || !update->Prepare())
        return std::nullopt;
    Written written{.isDone = update->Run()};
    written.hasChangedItems = update->hasChangedItems();
    written.isInParts = update->savesInParts();
    written.hasRefusedRows = update->hasRefusedRows();
    written.counts = update->counts();
    if (update->givenUp())
        written.givenUp = *update->givenUp();
    // With resetsStatus, the saved rows are reset even if the run failed as a whole. Without it,
    // they are kept only after a complete run, and their marks are left for a later ResetUpdate.
    if (resetsStatus)
        update->resetSavedRows();
    else if (written.isDone)
        update->keepSavedRows();
    // This state is looked up but not made here. A copy that saves for a window has it, and
    // SavingCopy::save reads the counts from it.
    if (RFSavesForWindow* const saves = report.instance.states.find<RFSavesForWindow>())
        saves->counts = written.counts;
    return written;
}

// One attempt. A negative result is a failure, except kTryAgain, which stays inside this file and
// makes rfUpdateRows start again from the top, events included.
int update(RFRowframe& report, bool resetsStatus, bool acceptsText) {
    const RFTable& table = *report.table;
    const bool hasMethod = table.insertMethod.isDefined || table.deleteMethod.isDefined || table.updateMethod.isDefined;
    if (table.updateTable.empty() && !hasMethod)
        return refuse(report);
    if (acceptsText && !rfAcceptTypedTexts(report.instance))
        return RF_FAILED;
    if (report.FireEvent(RFEventCode::updateStart) != 0)
        return ShrNoteReason(u"The host refused the save.", ShrFailureKind::cancelled), RF_REFUSED;

    rfFollowParentRow(report.instance);
    const RFPatience patience(report.instance, u"Saving changes");
    // A retrieve that still stands in the way is carried on before anything is written. That can
    // end the report, so this is checked before its rows are touched again.
    if (const auto& pending = report.table->connection.retrieve; pending && pending->blocksUpdates()) {
        rfRetrieveMoreRows(report, true);
        report.instance.stopIfEnded();
    }
    const std::u16string untaken = report.instance.columns->rows().ledger.untaken; // events may end the ledger
    // With a host's transaction, changes that could not be taken stop the whole save. Without one,
    // the other rows are still written, and the result is RF_FAILED all the same at the end.
    if (!untaken.empty() && table.connection.transaction) // whose host commits all changes or none
        return ShrNoteReason(untaken + u" Nothing else was saved.", ShrFailureKind::conflict), RF_FAILED;
    rfSaveNestedDeletions(report.instance);
    const ShrReasonScope saving;
    const std::optional<Written> written = writeRows(report, resetsStatus);
    if (!written)
        return RF_FAILED;
    // A save in parts is left out, since resetSavedRows has already dealt with just the rows that
    // went through.
    if (written->isDone && resetsStatus && !written->isInParts)
        report.ResetUpdate();
    if (written->hasChangedItems)
        rfInstanceRowsChanged(report.instance, {RFRowsChange::itemChanged});
    if (written->isInParts && !written->isDone) // only a web service can save a part of the rows
        return RFRetrieveBase::kServiceFailed;
    const RFUpdateCounts& counts = written->counts;
    report.FireEvent(RFEventCode::updateEnd, {counts.inserted, counts.updated, counts.deleted});
    // Suppose one row is given up: this attempt returns kTryAgain, and if the next one writes the
    // rest, the caller sees only its 0.
    if (written->givenUp && rfGiveUpChanges(report, *written->givenUp))
        return kTryAgain;
    if (written->hasRefusedRows) // the answer tells of the others, which are saved
        saving.fail(u"A row was refused.");
    if (!untaken.empty())
        ShrNoteReason(written->isDone ? untaken : saving.reason(u"") + u' ' + untaken, ShrFailureKind::conflict);
    return written->isDone && untaken.empty() ? kDone : RF_FAILED;
}

} // namespace

// The flag lies with the owner of the rows, so reports that share rows also share the guard
// against an update within an update.
int rfUpdateRows(RFRowframe& report, bool resetsStatus, bool acceptsText) {
    RFRowframe& owner = report.rowOwner();
    bool& isUpdating = owner.instance.states.of<RunningUpdate>().isOn;
    if (owner.instance.isRetrieving || owner.instance.columns->rows().isInPass() || isUpdating)
        return ShrNoteReason(u"Other work with the rows is not over."), RF_FAILED;
    // This comes before the search for changes, because the answer tells which versions are
    // already in the database.
    rfFinishSaving(owner);
    const RFRaisedFlag updating(isUpdating);
    // A retrieve may still fetch more rows on demand.
    const RFDataWork work(owner.instance, RFDataWork::Kind::leavesSource);
    try {
        int result = kTryAgain;
        while (result == kTryAgain)
            result = update(owner, resetsStatus, acceptsText);
        return result;
    } catch (const RFInvalidObjectException&) {
        return RF_FAILED;
    }
}

// Update(false) leaves the marks on the rows, since a commit can still fail after every statement
// has succeeded.
int rfSaveRows(RFRowframe& report) {
    RFRowframe& owner = report.rowOwner();
    RFTableConnection& connection = owner.table->connection;
    if (!connection.transaction) // with a login of its own, an update commits itself
        return report.Update();

    const RFDataWork work(owner.instance, RFDataWork::Kind::leavesSource);
    const int result = report.Update(false);
    report.instance.stopIfEnded();
    // The transaction is read again, as events during the update may have taken it from the
    // connection.
    CVTransaction* const transaction = connection.transaction;
    if (!transaction)
        return RF_FAILED;
    const auto isWanted = [&] {
        return RFDataWork::settle(owner.instance) ||
               transaction->fail(ShrDbOutcome::kGivenUp, std::u16string(ShrDbOutcome::kGivenUpText));
    };
    const RFPatience patience(report.instance, u"Saving changes");
    // The order matters: a failed update never gets to the commit, and a save that is no longer
    // wanted is marked as given up on the transaction instead of being committed.
    const bool isCommitted = result >= 0 && isWanted() && ShrDbCommit(*transaction);
    report.instance.stopIfEnded();
    if (isCommitted) {
        owner.ResetUpdate();
        report.instance.stopIfEnded();
        return result;
    }
    // The error is copied first, because the rollback uses the same transaction and may replace
    // its status and text.
    const RFDbError failure{.code = transaction->status, .message = transaction->errorText, .kind = transaction->kind};
    ShrDbRollback(*transaction); // before the message is shown, so that no locks are held while the user reads it
    report.instance.stopIfEnded();
    rfFollowRollback(report.instance);
    // A failed update returns its own result; only a commit that failed or was given up is
    // reported below.
    if (result < 0)
        return result;
    rfReportDbError(owner, transaction, failure);
    return RF_FAILED;
}
