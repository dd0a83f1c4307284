// Rows come and go.
#include "include/rowframe.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/current/known_record.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/totals/totals.h"

#include <algorithm>

namespace {

// A row leaves its buffer. Rows that the database or another copy of the report knows wait in the delete buffer for the
// next update.
void deleteRow(RFColumnTable& table, RFDataBuffer& buffer, int index) {
    // Once the row is out of its buffer, each way through here either destroys it or appends it to
    // the delete buffer, so that it is neither lost nor listed twice.
    RFRowStore& rows = table.rows();
    RFRow* row = buffer.RemoveRowAt(index);
    // The table has one with its key, or may have saved this one before: no more than this copy of it goes.
    if (row->isNew() && (rows.ledger.isRefused(*row) || !rows.ledger.account(row->id).contested.empty()))
        return rows.destroyRow(row);
    // Notes which version was sent under the row's present changes. It stands before `isKnown` is
    // worked out, which asks the same account whether it awaits an answer.
    if (row->isNew() && rows.ledger.hasAccount(row->id))
        rows.ledger.openAccount(row->id).unanswered[row->changes] = rows.ledger.sentVersionOf(*row);
    table.deleted.markDeleted(*row);
    // A row can be new by its flag and still be known: an update has written it, it has an origin,
    // or an answer about it is outstanding.
    const bool isKnown = !row->isNew() || rows.written.has(row->id) || rows.ledger.account(row->id).origin ||
                         rows.ledger.account(row->id).awaitsAnswer();
    if (isKnown && table.canUpdate()) {
        table.deleted.AppendRow(row);
        return;
    }
    // The account outlives the row here. It is filled in first because `destroyRow` takes the row,
    // and with it the id.
    if (rows.ledger.hasAccount(row->id) && table.canUpdate()) { // somebody who got a full state may have inserted it
        RFRowAccount& account = rows.ledger.openAccount(row->id);
        account.isGone = true;
        account.savers = RFOtherSavers::others;
    }
    rows.destroyRow(row);
}

// A report in query mode gets and loses rows of criteria.
std::optional<RFDataRows> dataRowsUnlessCriteria(const RFInstance& instance, int buffer) {
    // Without the `RFDataRows` object the caller works on the rows of criteria. Otherwise the
    // object lives in the caller until it returns, and the data rows are in use for that long.
    if (instance.isQueryMode && buffer == 0)
        return std::nullopt;
    return std::optional<RFDataRows>(std::in_place, instance);
}

} // namespace

// Counts the rows that are in use at the moment, unlike the counts below, which turn to the data
// rows first.
int RFRowframe::RowCount() const {
    return instance.columns->primary.rowCount();
}

int RFRowframe::FilteredCount() const {
    const RFDataRows dataRows(instance);
    return instance.columns->filtered.rowCount();
}

int RFRowframe::DeletedCount() const {
    const RFDataRows dataRows(instance);
    return instance.columns->deleted.rowCount();
}

// Row numbers begin at 1 here. A number of 0, or one past the end, puts the row last. The result
// is the number of the new row, 0 for a crosstab, or `RF_FAILED`.
int RFRowframe::InsertRow(int row, int bufferNumber) {
    const std::optional<RFDataRows> dataRows = dataRowsUnlessCriteria(instance, bufferNumber);
    if (instance.presentation == RFPresentation::crosstab)
        return 0;
    if (!instance.columns->buffer(bufferNumber) || instance.columns->rows().isInPass())
        return RF_FAILED;
    rfAcceptTypedTexts(instance); // a text that is refused stays with its item
    if (RowCount() == 0)
        rfDropDownAutoRetrieve(instance);

    RFColumnTable& table = instance.columns->owner();
    RFDataBuffer* buffer = table.buffer(bufferNumber);
    rfTableAppendInitialRow(table, buffer->GetKind());
    int index = buffer->rowCount() - 1;
    // The row is appended first and then moved. Of 3 rows, inserting at 2 appends at index 3,
    // moves the row to index 1 and returns 2.
    if (row >= 1 && row <= index) {
        buffer->InsertRowAt(row - 1, buffer->RemoveRowAt(index));
        index = row - 1;
    }
    if (buffer == &table.primary)
        rfInstanceRowsChanged(instance, {RFRowsChange::inserted, index});
    else
        rfInstanceHiddenRowsChanged(instance);
    return index + 1;
}

// A row number of 0 means the current row, but only in the primary buffer. Success is 1 there and
// 0 in the filter buffer.
int RFRowframe::DeleteRow(int row, int bufferNumber) {
    const std::optional<RFDataRows> dataRows = dataRowsUnlessCriteria(instance, bufferNumber);
    RFColumnTable& table = instance.columns->owner();
    RFDataBuffer* buffer = table.buffer(bufferNumber);
    if (instance.presentation == RFPresentation::crosstab)
        return 0;
    // Rows in the delete buffer wait for the update and cannot be deleted again.
    if (!buffer || buffer == &table.deleted)
        return RF_UNKNOWN;
    if (table.rows().isInPass())
        return RF_FAILED;

    if (buffer != &table.primary) {
        if (!buffer->isRowNumber(row))
            return RF_UNKNOWN;
        deleteRow(table, *buffer, row - 1);
        rfInstanceHiddenRowsChanged(instance);
        return 0;
    }
    // The current row counts from 0. With none, -1 + 1 is 0 again, which the check below turns
    // down.
    if (row == 0)
        row = instance.columns->currentRow + 1;
    if (!buffer->isRowNumber(row))
        return RF_FAILED;
    const int index = row - 1;
    deleteRow(table, *buffer, index);
    rfInstanceRowsChanged(instance, {RFRowsChange::deleted, index});
    return 1;
}

// `othersFollow` says that new rows are about to come. Reports then remember their place and keep
// their arguments, and the hosts are not told of the empty state in between.
void RFRowframe::resetRows(bool othersFollow) {
    const RFDataRows dataRows(instance);
    RFColumnTable& table = *instance.columns;
    if (table.rows().isInPass())
        return;
    if (RFDerivation* derivation = rfDerivationOf(instance))
        derivation->FreeDerivedSourceRows();
    // The place has to be noted before the reset, while the current record can still be read.
    for (const RFColumnTable* shown : table.rows().reports())
        if (othersFollow && shown->currentRow >= 0 && rfFormHabits(shown->instance).retrievesKeepPlace())
            shown->instance.states.of<RFPlaceBefore>() = {RFKnownRecord(*shown, shown->currentRow),
                                                          shown->currentColumn, shown->instance.view.scrollY};
    table.rows().reset();
    instance.states.of<RFKnownRows>().beginAnew(false);
    // Several reports may show the same rows; each has to let go of an item and of user changes
    // that no longer exist.
    for (RFColumnTable* shown : table.rows().reports()) {
        shown->leaveCurrentItem();
        shown->instance.states.of<RFUserChanges>() = {};
        // New rows would take them as initial values: the lines of a new order would go to the one before.
        for (RFRetrievalArgument& argument : shown->arguments)
            if (!othersFollow)
                argument.values.clear();
    }
    RFRowsNews news(instance);
    news.add(instance, {RFRowsChange::replaced});
    if (!othersFollow)
        news.tellHosts();
}

// Settles the rows after an update as saved, except those in `unsaved` and those that are refused
// here, which keep their changes for the next one.
void RFRowframe::ResetUpdate(const std::unordered_set<const RFRow*>& unsaved) {
    instance.states.of<RFShownChanges>().isProviderStale = true;
    const RFDataRows dataRows(instance);
    RFColumnTable& table = *instance.columns;
    const RFRowLedger& ledger = table.rows().ledger;
    for (RFDataBuffer* buffer : table.buffers())
        for (int index = buffer->rowCount() - 1; index >= 0; index--)
            if (const RFRow& row = buffer->row(index); !unsaved.contains(&row) && !ledger.isRefusedHere(row)) {
                const int32_t id = row.id;
                buffer->settleRow(index);
                table.rows().written.forget(id);
            }
    std::unordered_set<int32_t> unsavedIds;
    // The reports keep what they know of user changes by row id, so the pointers are turned into
    // ids. These rows were not settled above and can still be read.
    for (const RFRow* row : unsaved)
        unsavedIds.insert(row->id);
    for (RFColumnTable* shown : table.rows().reports())
        shown->instance.states.of<RFUserChanges>().forgetSaved(unsavedIds);
    rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged}); // expressions ask for the status of rows
}
