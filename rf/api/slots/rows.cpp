// Slots: rows, their order, and what has changed in them.
#include "rf/api/items.h"
#include "rf/api/slots/adapters.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/search.h"
#include "rf/engine/rows/store/items.h"

#include <algorithm>
#include <cstring>

namespace {

// The levels of a tree follow the rows that are shown.
void regroupTree(RFRowframe& report) {
    // Only a report with a tree is grouped again here. Others keep their groups until GroupCalc is
    // called.
    if (report.tree)
        rfGroupCalc(rfHandleOf(report.instance));
}

} // namespace

namespace RFSemanticFunctions {

// Like most slots here, this only passes on the engine's answer: the helper receives the instance,
// the place for the result and the operation to run on the report.
int32_t RowCount(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, &RFRowframe::RowCount);
}

int32_t DeletedCount(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, &RFRowframe::DeletedCount);
}

int32_t FilteredCount(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, &RFRowframe::FilteredCount);
}

int32_t ModifiedCount(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, rfUnsavedRowCount);
}

int32_t InsertRowInBuffer(RFInstance* instance, int32_t before, int16_t rows, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.InsertRow(before, rows); });
}

// The short forms without a buffer work on the primary rows and go through the longer ones, so
// both behave alike.
int32_t InsertRow(RFInstance* instance, int32_t before, int32_t* result) {
    return InsertRowInBuffer(instance, before, RF_PRIMARY, result);
}

int32_t DeleteRowInBuffer(RFInstance* instance, int32_t row, int16_t rows, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.DeleteRow(row, rows); });
}

int32_t DeleteRow(RFInstance* instance, int32_t row, int32_t* result) {
    return DeleteRowInBuffer(instance, row, RF_PRIMARY, result);
}

int32_t DiscardRows(RFInstance* instance, int32_t first, int32_t last, int16_t rows, int32_t* result) {
    return rfSlotCalls(instance, result, rfRowsDiscard, first, last, rows);
}

int32_t DiscardRowsForWindow(RFWindow window, int32_t first, int32_t last, int16_t rows, int32_t* result) {
    return DiscardRows(rfControlReport(window), first, last, rows, result);
}

int32_t MoveRows(RFInstance* instance, int32_t first, int32_t last, int16_t rows, RFInstance* target, int32_t before,
                 int16_t targetRows, int16_t mode, int32_t* result) {
    // The engine takes the target as a handle. A target that is missing or no longer live is
    // passed as 0, and rfRowsMove has to answer for that.
    const RFWindow other = rfLiveReport(target) ? rfHandleOf(*target) : 0;
    return rfSlotCalls(instance, result, rfRowsMove, first, last, rows, other, before, targetRows, mode);
}

int32_t Reset(RFInstance* instance, int32_t* result) {
    // The answer is 1 once the rows are reset, as resetRows gives no result that is passed on.
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.resetRows(), 1; });
}

int32_t ResetForWindow(RFWindow window, int32_t* result) {
    return Reset(rfControlReport(window), result);
}

int32_t GetRowIdFromRow(RFInstance* instance, int32_t row, int16_t rows, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.GetRowIdFromRow(row, rows); });
}

int32_t GetRowFromRowId(RFInstance* instance, int32_t id, int16_t rows, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.GetRowFromRowId(id, rows); });
}

int32_t GetNextModifiedRow(RFInstance* instance, int32_t after, int16_t rows, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetNextModifiedRow, after, rows);
}

int32_t GetNextModifiedRowForWindow(RFWindow window, int32_t after, int16_t rows, int32_t* result) {
    return GetNextModifiedRow(rfControlReport(window), after, rows, result);
}

int32_t ResetUpdate(RFInstance* instance, int32_t* result) {
    return rfSlotCalls(instance, result, rfClearOriginalValues);
}

int32_t SetDetailHeight(RFInstance* instance, int32_t first, int32_t last, int32_t height, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetDetailHeight, first, last, height);
}

int32_t GroupCalc(RFInstance* instance, int32_t* result) {
    return rfSlotCalls(instance, result, rfGroupCalc);
}

int32_t FindGroupChange(RFInstance* instance, int32_t start, int16_t level, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return rfFindGroupChange(report.instance, start, level); });
}

int32_t FindRequired(RFInstance* instance, int16_t rows, int32_t* row, int16_t* column, char16_t* name,
                     int16_t onlyChanged, int32_t* result) {
    return rfSlotCalls(instance, result, rfFindRequired, rows, row, column, name, onlyChanged);
}

int32_t FindInBuffer(RFInstance* instance, RFText condition, int32_t start, int32_t end, int16_t rows,
                     int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        // Without a condition no search is made and the answer is RF_UNKNOWN, which callers can
        // tell from the result of a search.
        return condition ? rfFindRow(report.instance, condition, start, end, rows) : RF_UNKNOWN;
    });
}

int32_t Find(RFInstance* instance, RFText condition, int32_t start, int32_t end, int32_t* result) {
    return FindInBuffer(instance, condition, start, end, RF_PRIMARY, result);
}

// Only sets the condition. The rows are filtered when Filter is called.
int32_t SetFilter(RFInstance* instance, RFText condition, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        report.ApplyPendingFilter(); // otherwise leaving query mode would restore the old filter
        return rfSetFilterOrAsk(report, condition);
    });
}

int32_t Filter(RFInstance* instance) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        // Filtering comes before the regrouping, because the levels of a tree are worked out from
        // the rows that are left.
        report.ApplyFilter();
        regroupTree(report);
    });
}

int32_t SetSort(RFInstance* instance, RFText keys, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfSetSortOrAsk(report, keys); });
}

int32_t Sort(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        // The result is kept before the tree is regrouped, so that the caller learns how the sort
        // went and not the regrouping.
        const int sorted = report.Sort();
        regroupTree(report);
        return sorted;
    });
}

int32_t SelectRow(RFInstance* instance, int32_t row, int32_t isSelected, int32_t* result) {
    // Any number other than 0 selects the row.
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return rfSelectRow(report, row, isSelected != 0); });
}

int32_t IsSelected(RFInstance* instance, int32_t row, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfIsRowSelected(report, row); });
}

int32_t GetSelectedRow(RFInstance* instance, int32_t after, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfNextSelectedRow(report, after); });
}

int32_t ShareData(RFInstance* instance, RFInstance* owner, int32_t* result) {
    // rfSlotAnswers looks after the instance only, so the owner is tested here before its report
    // is used below. A bad owner puts RF_NOT_AVAILABLE in the result and returns 0.
    if (!rfLiveReport(owner))
        return rfPut(result, RF_NOT_AVAILABLE), 0;
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return owner->report->ShareData(report.instance); });
}

int32_t ShareDataOff(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, &RFRowframe::ShareDataOff);
}

int32_t GetChangeBlob(RFInstance* instance, void** blob, int32_t, int32_t* length, int32_t* result) {
    // There are two answers. The length receives the size of the blob, or RF_FAILED when it is
    // empty, while the result receives the count that GetChangeBlob reports.
    return rfSlotAnswers(instance, length, [&](RFRowframe& report) {
        int count = 0;
        const std::vector<std::byte> bytes = report.GetChangeBlob(count);
        // The bytes end with this call, so the host is given a block made for it. An empty blob
        // gives null instead of a block.
        if (blob)
            *blob = bytes.empty() ? nullptr : rfNewHostBlock(bytes);
        rfPut(result, count);
        return bytes.empty() ? int64_t(RF_FAILED) : int64_t(bytes.size());
    });
}

int32_t SetChangeBlob(RFInstance* instance, const void* blob, int32_t length, int16_t, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        // A negative length is taken as 0, since as a size_t it would become a huge span.
        const std::span bytes(static_cast<const std::byte*>(blob), blob ? size_t(std::max(length, 0)) : 0);
        // A missing blob gives RF_UNKNOWN and changes nothing. Otherwise the changes go to the
        // report that owns the rows, also when this one only shares them.
        return blob ? report.rowOwner().SetChangeBlob(bytes) : RF_UNKNOWN;
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetShareSource(RFInstance* instance, RFInstance** owner) {
    return rfSlotGives(instance, owner, [&](RFRowframe& report) {
        // Null means that the report has rows of its own. Otherwise this is the instance whose
        // rows it shows.
        return report.instance.columns->ownsRows() ? nullptr : &report.rowOwner().instance;
    });
}

int32_t IsNotSharing(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [&](RFRowframe& report) { return report.instance.columns->ownsRows(); });
}

int32_t PreallocateRows(RFInstance* instance, int32_t rows, int32_t count) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const RFDataRows dataRows(report.instance);
        // With shared rows the buffers belong to the owner, so the new rows are made there.
        RFColumnTable& table = report.instance.columns->owner();
        // Only the deleted and filtered buffers can be filled this way. Another buffer, a count
        // above kMostMadeRows or a pass over the rows that is still running ends the call without
        // any change, and the host is not told.
        if ((rows != RF_DELETED && rows != RF_FILTERED) || count > kMostMadeRows || table.rows().isInPass())
            return;
        // The count is the total wanted and not the number to add: a buffer of 3 rows and a count
        // of 5 gives 2 new rows, and one that already has 5 gets none.
        for (RFDataBuffer& buffer = *table.buffer(rows); buffer.rowCount() < count;) {
            RFRow& row = buffer.NewRow();
            row.flags.set(RFRowFlag::isNew);
            // Only rows made in the deleted buffer are marked as excluded; those in the filtered
            // buffer are just new.
            row.flags.set(RFRowFlag::excluded, rows == RF_DELETED);
        }
        // Comes after the loop, so the change is reported once and not for each row. It is
        // reported even if the buffer was already full enough.
        rfInstanceHiddenRowsChanged(report.instance);
    });
}

} // namespace RFExternalFunctions
