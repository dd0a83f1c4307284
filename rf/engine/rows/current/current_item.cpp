/*
 * Keeps the row, column and object that the user is in, moves them on request, and corrects them
 * when rows or tab stops change. The table holds the current row as an index from 0, while
 * rfCurrentItem and the focus events count from 1, with 0 for none. A move by a host is checked in
 * rfSetCurrentItem, accepts typed text and asks the host in rfGoToItem, and is carried out and
 * announced by moveTo. rfFollowRows only corrects the state and leaves the telling to
 * rfAnnounceCurrentItem. Events run code of the host, so what they may change is read again after
 * them.
 */
#include "rf/engine/rows/current/current_item.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/report/above/data_table.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/known_record.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/reason.h"

#include <algorithm>
#include <utility>

namespace {

// The objects that the tab key stops at and that show items of this row.
std::vector<RFColumnGob*> stopsOfRow(const RFRowframe& report, int row) {
    // With several rows in one detail, each object belongs to one place in the line, and only
    // those at the place of this row count.
    const bool isAlone = report.instance.rowsPerDetail <= 1;
    const int place = rfRowInLine(report.instance, row - 1);
    std::vector<RFColumnGob*> columns;
    for (RFGob* stop : rfTabStops(report)) {
        if (stop->kind != RFObjectKind::column)
            continue;
        auto* column = static_cast<RFColumnGob*>(stop);
        if (isAlone || column->rowInDetail == place)
            columns.push_back(column);
    }
    return columns;
}

// The first of them that can be seen and edited; 0 for none.
int firstOpenColumn(RFInstance& instance, int row, std::span<RFColumnGob* const> stops) {
    for (const RFColumnGob* stop : stops)
        if (rfObjectTakesFocus(instance, *stop, row - 1))
            return stop->column;
    return 0;
}

int firstOpenColumn(RFRowframe& report, int row) {
    return firstOpenColumn(report.instance, row, stopsOfRow(report, row));
}

// For the row that stops being the current one, and for the row that has become it.
void markCurrentRow(RFRowframe& report, bool isArriving) {
    // Takes the row from the table, so it has to be called once before the current row is changed
    // and once after.
    RFInstance& instance = report.instance;
    const int row = rfCurrentRow(report);
    if (row == 0)
        return;
    if (instance.selectsCurrentRow)
        rfSelectRow(report, row, isArriving);
    instance.display->ShowCurrentRow();
    rfInstanceRefreshDependentObjects(instance, RFDependency::currentRow, row - 1);
}

void moveTo(RFRowframe& report, RFCurrentItem item) {
    RFColumnTable& table = *report.instance.columns;
    const RFCurrentItem before = rfCurrentItem(report);
    // The object is compared, too, so going to another object of the same column is a move.
    if (item == before)
        return;
    // Called before and after the change, so that both the item that is left and the new one are
    // drawn again.
    report.instance.display->refreshCurrentItem();
    if (item.row != before.row) {
        markCurrentRow(report, false);
        table.currentRow = item.row - 1;
        markCurrentRow(report, true);
    }
    // A target in the same column that names no object keeps the object that the user was in.
    // Going from row 2 to row 3 thus stays in the second of two objects that show the column.
    if (item.object || item.column != before.column)
        table.currentObject = item.object;
    table.currentColumn = item.column;
    if (auto* changes = report.instance.states.find<RFUserChanges>())
        changes->settle();
    report.instance.display->refreshCurrentItem();
    // What was typed is lost here, so callers let rfAcceptText run before they come to this.
    table.typed.reset();
    // Says that the object is another one, since an announced item holds only row and column and
    // might look the same as before.
    rfAnnounceCurrentItem(report, true);
}

// Names the row by its id and by the life of the rows, not by its index. A row that only moves to
// another place is therefore not announced as a new one.
RFAnnouncedItem identityOf(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    const int row = rfCurrentRow(report);
    return row == 0 ? RFAnnouncedItem()
                    : RFAnnouncedItem{table.rows().life(), table.primary.row(row - 1).id, rfCurrentColumn(report)};
}

// The index of the current record after the rows have changed, or of the one that takes its place. Nothing when there
// are other rows altogether.
std::optional<int> currentRowAfter(const RFColumnTable& table, const RFRowsEvent& event) {
    if (table.currentRow < 0 || table.announced.life != table.rows().life())
        return std::nullopt;
    const bool isDeleted = event.change == RFRowsChange::deleted && event.row == table.currentRow;
    // The announced id finds the row again if sorting or inserting has moved it. The deleted row
    // itself is not looked for.
    const int row = isDeleted ? -1 : table.primary.FindRowById(table.announced.rowId, table.currentRow);
    if (row < 0 && event.change == RFRowsChange::replaced)
        return std::nullopt;
    // Takes the row that was found, then the heir that the event names, then the same index, but
    // never goes past the last row. If the last of 5 rows is deleted without an heir, index 4
    // becomes 3. The table must not be empty, which rfFollowRows makes sure of.
    return std::min(row >= 0 ? row : event.heir >= 0 ? event.heir : table.currentRow, table.primary.rowCount() - 1);
}

// Once for each retrieve.
std::optional<int> placeAsBefore(RFRowframe& report) {
    RFInstance& instance = report.instance;
    RFColumnTable& table = *instance.columns;
    auto* const known = instance.states.find<RFPlaceBefore>();
    // The exchange empties what was remembered, even if the record is not found afterwards. A
    // later change of the rows cannot bring the old place back.
    const RFPlaceBefore before = known ? std::exchange(*known, {}) : RFPlaceBefore();
    const int row = before.record.find(table);
    if (row < 0)
        return std::nullopt;
    table.currentColumn = before.column;
    instance.view.scrollY = before.scrollY;
    return row;
}

// The column to go to when a host names one; a code below 0 when it cannot be had.
int columnToGoTo(RFRowframe& report, int row, int column) {
    // Column 0 stands for the column that the user is in already.
    if (column == 0)
        return rfCurrentColumn(report);
    const std::vector<RFColumnGob*> stops = stopsOfRow(report, row);
    if (stops.empty())
        return 0;
    // If the named column cannot be edited in this row, the next one in the tab order that can be
    // is taken. With stops at 2, 5 and 7 and 5 protected, asking for 5 leads to 7. It does not go
    // back to 2, and gives 0 if none is left.
    const auto named = std::ranges::find(stops, column, &RFColumnGob::column);
    if (named != stops.end())
        return firstOpenColumn(report.instance, row, {named, stops.end()});
    ShrNoteReason(u"The tab key passes over this column.");
    return RF_WRONG_TYPE;
}

// False when it is no other item than before.
bool announceCurrentItem(RFRowframe& report, bool isOtherObject) {
    // The new item is noted before the events are fired. A handler that moves on and comes here
    // again is then compared with this item and not with the old one.
    const RFAnnouncedItem now = identityOf(report), before = std::exchange(report.instance.columns->announced, now);
    // A move made by a handler of rowFocusChanged does not fire that event again inside itself.
    if (!now.isInRowOf(before) && !report.instance.events.isRunning(RFEventCode::rowFocusChanged))
        report.FireEvent(RFEventCode::rowFocusChanged, {rfCurrentRow(report)});
    // A host that moved on meanwhile has heard of that item instead; it may have given the report another table, too.
    if ((now == before && !isOtherObject) || now.column == 0 || now != report.instance.columns->announced)
        return false;
    const RFHostObject object(rfCurrentObject(report));
    report.FireEvent(RFEventCode::itemFocusChanged, {rfCurrentRow(report), object.asArgument(), now.column});
    return true;
}

} // namespace

int rfCurrentRow(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    // Gives 0 for an index of -1, and also for one that lies past the end after rows have gone.
    return table.primary.isRow(table.currentRow) ? table.currentRow + 1 : 0;
}

int rfCurrentColumn(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    // A column counts as current only while an object shows it and there is a current row.
    const bool isShown = table.isColumn(table.currentColumn) && table.columns[size_t(table.currentColumn)].object;
    return isShown && rfCurrentRow(report) ? table.currentColumn : 0;
}

std::vector<const RFColumnGob*> rfOpenColumns(RFRowframe& report, int row) {
    std::vector<const RFColumnGob*> columns;
    for (const RFColumnGob* stop : stopsOfRow(report, row))
        if (rfObjectTakesFocus(report.instance, *stop, row - 1))
            columns.push_back(stop);
    return columns;
}

bool rfIsOpenColumn(RFRowframe& report, const RFColumnGob& column, int row) {
    RFInstance& instance = report.instance;
    const bool isInRow = instance.rowsPerDetail <= 1 || column.rowInDetail == rfRowInLine(instance, row - 1);
    return isInRow && rfIsColumnStop(instance, column) && rfObjectTakesFocus(instance, column, row - 1);
}

RFColumnGob* rfCurrentObject(const RFRowframe& report) {
    const int column = rfCurrentColumn(report);
    if (column == 0)
        return nullptr;
    RFInstance& instance = report.instance;
    const RFColumnTable& table = *instance.columns;
    RFColumnGob* first = rfInstanceRowColumnToObject(instance, table.currentRow, column).object;
    if (!first || !table.columns[size_t(column)].hasSeveralObjects)
        return first;
    // The user is in the one that they went to, if it can be edited in this row.
    RFColumnGob* open = nullptr;
    // Goes through the objects that show this column at the same place in the line and can be
    // edited. If the user was in B, that is B. If B is closed in this row, it is the first open
    // one in the tab order, and without any it is the object found above.
    for (RFGob* stop : rfTabStops(report)) {
        auto* object = stop->kind == RFObjectKind::column ? static_cast<RFColumnGob*>(stop) : nullptr;
        if (!object || object->column != column || object->rowInDetail != first->rowInDetail ||
            !rfObjectTakesFocus(instance, *object, table.currentRow))
            continue;
        if (object == table.currentObject)
            return object;
        if (!open)
            open = object;
    }
    return open ? open : first;
}

RFCurrentItem rfCurrentItem(const RFRowframe& report) {
    return {rfCurrentRow(report), rfCurrentColumn(report), rfCurrentObject(report)};
}

int rfSetCurrentItem(RFRowframe& report, int row, int column) {
    const RFColumnTable& table = *report.instance.columns;
    if (report.instance.presentation == RFPresentation::crosstab)
        return RF_NO_CURRENT;
    if (!table.primary.isRowNumber(row))
        return RF_FAILED;
    if (column != 0 && !table.isColumn(column))
        return RF_NO_COLUMN;
    const RFCurrentItem target{row, columnToGoTo(report, row, column)};
    // The code for a column that cannot be had goes back to the host before any text is accepted
    // or any event is fired.
    if (target.column < 0)
        return target.column;
    return rfGoToItem(report, target);
}

// Gives 0 also when the host forbids the move. A caller that must know where the user is asks for
// the current item afterwards.
int rfGoToItem(RFRowframe& report, RFCurrentItem target) {
    if (target == rfCurrentItem(report))
        return 0;
    const RFDataBuffer& rows = report.instance.columns->primary;
    const int rowCount = rows.rowCount();
    // Remembered because accepting the text may move the row. If row 4 has id 17 and that is at
    // index 6 afterwards, the target becomes row 7. An id that is not found gives -1, and so row
    // 1. Here 0 stands for a target that is no row, which is not followed.
    const int32_t id = rows.isRowNumber(target.row) ? rows.row(target.row - 1).id : 0;
    if (report.instance.columns->typed && !rfAcceptText(report))
        return RF_FAILED;
    // The new value may have put the groups into another order.
    if (id != 0 && rows.rowCount() == rowCount && rows.row(target.row - 1).id != id)
        target.row = std::max(rows.FindRowById(id) + 1, 1);
    // Read only now, since the target may have been corrected above. The events and the link below
    // must name the row where the record is now.
    const int row = target.row;
    if (row != rfCurrentRow(report) &&
        report.FireEvent(RFEventCode::rowFocusChanging, {rfCurrentRow(report), row}) != 0)
        return 0;
    if (const auto* link = report.instance.states.find<RFDataTableLink>();
        link && link->isBound && row != rfCurrentRow(report))
        link->rowFocusChanging(report.instance, row, rfCurrentRow(report));
    if (row > report.RowCount()) // the host took it away
        return RF_FAILED;
    moveTo(report, target);
    return 0;
}

// Stays in the row and changes only the column, so rowFocusChanging is not fired. Unlike
// rfGoToItem it goes on even if the text is not accepted. The row is asked for after that, because
// a new value may have moved it.
static void goToFirstOpenColumn(RFRowframe& report) {
    if (report.instance.columns->typed)
        rfAcceptText(report);
    if (const int row = rfCurrentRow(report))
        moveTo(report, {row, firstOpenColumn(report, row)});
}

void rfLeaveHiddenItem(RFRowframe& report) {
    const int row = rfCurrentRow(report);
    const RFColumnGob* const object = row == 0 ? nullptr : rfCurrentObject(report);
    if (object && !rfIsVisible(report.instance, *object, row - 1))
        goToFirstOpenColumn(report);
}

void rfKeepToTabStops(RFRowframe& report) {
    const int row = rfCurrentRow(report);
    if (row == 0)
        return;
    const std::vector<RFColumnGob*> stops = stopsOfRow(report, row);
    // A stop that is closed in this row still counts, so only a column outside the row's tab stops
    // is left. Column 0 is left, too, if another one is open.
    if (std::ranges::find(stops, rfCurrentColumn(report), &RFColumnGob::column) != stops.end())
        return;
    goToFirstOpenColumn(report);
}

void rfFollowRows(RFRowframe& report, const RFRowsEvent& event) {
    RFInstance& instance = report.instance;
    RFColumnTable& table = *instance.columns;
    // Rows keep their places when only values change, so just the typed text is looked at. Column
    // 0 in the event stands for the whole row.
    if (event.change == RFRowsChange::itemChanged) {
        // A new value takes the place of what was typed over the old one.
        if (event.row == table.currentRow && (event.column == 0 || event.column == table.currentColumn))
            table.typed.reset();
        return;
    }
    ++table.rowChanges;
    const bool isEmpty = table.primary.rowCount() == 0;
    // Tries to stay with the same record first, then goes to the place remembered from before the
    // retrieve, and otherwise begins at the first row.
    std::optional<int> row = isEmpty ? std::nullopt : currentRowAfter(table, event);
    if (!row && !isEmpty)
        row = placeAsBefore(report);
    if (!row) {
        // Only where no place was found, because placeAsBefore has set the scroll position itself.
        table.leaveCurrentItem();
        instance.view.scrollY = 0;
    }
    if (isEmpty)
        return;
    // Set before firstOpenColumn is asked, so that the table does not name a row of the earlier
    // ones meanwhile.
    table.currentRow = row.value_or(0);
    if (!row)
        table.currentColumn = firstOpenColumn(report, 1);
    const int32_t rowId = table.primary.row(table.currentRow).id;
    // Typed text survives a change of the rows as long as its own row is still the current one.
    if (table.typed && table.typed->rowId != rowId)
        table.typed.reset();
    if (auto* changes = instance.states.find<RFUserChanges>(); changes && rowId != table.announced.rowId)
        changes->settle();
    // If the current row is selected already, other selected rows stay selected as well. If it is
    // not, the selection shrinks to the current row alone.
    if (instance.selectsCurrentRow && rfIsRowSelected(report, table.currentRow + 1) == 0) {
        rfSelectRow(report, 0, false);
        rfSelectRow(report, table.currentRow + 1, true);
    }
}

void rfAnnounceCurrentItem(RFRowframe& report, bool isOtherObject) {
    auto* const changes = report.instance.states.find<RFUserChanges>();
    const auto announce = [&] { return announceCurrentItem(report, isOtherObject); };
    // hearOn gets the call as a function whose result says whether itemFocusChanged was fired.
    // Without recorded changes of the user it is simply called.
    changes ? changes->hearOn(report.instance, announce) : void(announce());
}

void rfGoToTop(RFInstance& instance) {
    rfForEachReport(instance.columns->sharedRows(), [](RFRowframe& report) {
        report.instance.view.scrollY = 0;
        if (rfCurrentRow(report) > 0)
            rfGoToItem(report, {1, firstOpenColumn(report, 1)});
        // The host may have refused the move, or the text was not accepted. The view then goes
        // back to the row where the user still is.
        if (rfCurrentRow(report) > 1)
            report.instance.display->scrollToCurrentItem();
    });
    instance.stopIfEnded();
}

bool rfMayTakeCurrentRows(RFInstance& instance, const std::function<bool(int row)>& isTaken) {
    bool isAllowed = true;
    rfForEachReport(instance.columns->sharedRows(), [&](RFRowframe& report) {
        const int row = rfCurrentRow(report);
        // Once a report has refused, the others are not asked any more. isTaken gets an index from
        // 0, while the event names the row from 1, and 0 as the one to come.
        if (isAllowed && row > 0 && rfInstanceWantsEvent(report.instance, RFEventCode::rowFocusChanging) &&
            isTaken(row - 1))
            isAllowed = report.FireEvent(RFEventCode::rowFocusChanging, {row, 0}) == 0;
    });
    instance.stopIfEnded();
    return isAllowed;
}

int rfSelectRow(RFRowframe& report, int row, bool isSelected) {
    RFInstance& instance = report.instance;
    RFDataBuffer& rows = instance.columns->primary;
    if (instance.presentation == RFPresentation::richText)
        return ShrNoteReason(u"In letters in rich text no rows are selected."), RF_UNKNOWN;
    if (row > rows.rowCount())
        return RF_FAILED;
    // Row 0 or less means all rows. With 5 rows, 0 covers the indexes 0 to 4, and 3 covers only
    // index 2.
    const int end = row <= 0 ? rows.rowCount() : row;
    bool isChanged = false;
    // The exchange runs for every row, even after a change was found, because |= does not stop
    // early.
    for (int index = std::max(row, 1) - 1; index < end; ++index)
        isChanged |= std::exchange(rows.layout(index).isSelected, isSelected) != isSelected;
    // Rows that a filter hides lose their selection, too. They would come back selected, and nobody could have seen
    // that.
    const RFDataBuffer& hidden = instance.columns->filtered;
    for (int index = 0; row <= 0 && !isSelected && index < hidden.rowCount(); ++index)
        if (hidden.isSelected(index))
            hidden.layout(index).isSelected = false;
    // Taking the selection from hidden rows alone comes to this return, too, so it neither draws
    // anything nor makes totals stale.
    if (!isChanged)
        return 0;
    instance.totals->markStale(); // some may count selected rows
    instance.display->invalidateAll(false);
    return 0;
}

int rfNextSelectedRow(const RFRowframe& report, int after) {
    const RFDataBuffer& rows = report.instance.columns->primary;
    // A row number from 1 is also the index of the row after it: after 3 the search begins at
    // index 3, which is row 4. With 0 it begins at the first row.
    for (int index = std::max(after, 0); index < rows.rowCount(); ++index)
        if (rows.isSelected(index))
            return index + 1;
    return 0;
}

int rfIsRowSelected(const RFRowframe& report, int row) {
    const RFDataBuffer& rows = report.instance.columns->primary;
    // Gives -1 for a number that is no row, so a caller must compare with 0 or 1 and not just test
    // for true.
    return rows.isRowNumber(row) ? int(rows.isSelected(row - 1)) : -1;
}
