#include "rf/engine/rows/current/current_item.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/report/above/data_table.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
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
    if (item == before)
        return;
    report.instance.display->refreshCurrentItem();
    if (item.row != before.row) {
        markCurrentRow(report, false);
        table.currentRow = item.row - 1;
        markCurrentRow(report, true);
    }
    if (item.object || item.column != before.column)
        table.currentObject = item.object;
    table.currentColumn = item.column;
    if (auto* changes = report.instance.states.find<RFUserChanges>())
        changes->settle();
    report.instance.display->refreshCurrentItem();
    table.typed.reset();
    rfAnnounceCurrentItem(report, before);
}

// The column to go to when a host names one; a code below 0 when it cannot be had.
int columnToGoTo(RFRowframe& report, int row, int column) {
    if (column == 0)
        return rfCurrentColumn(report);
    const std::vector<RFColumnGob*> stops = stopsOfRow(report, row);
    if (stops.empty())
        return 0;
    const auto named = std::ranges::find(stops, column, &RFColumnGob::column);
    if (named != stops.end())
        return firstOpenColumn(report.instance, row, {named, stops.end()});
    ShrNoteReason(u"The tab key passes over this column.");
    return RF_WRONG_TYPE;
}

} // namespace

int rfCurrentRow(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    return table.primary.isRow(table.currentRow) ? table.currentRow + 1 : 0;
}

int rfCurrentColumn(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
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
    if (target.column < 0)
        return target.column;
    return rfGoToItem(report, target);
}

int rfGoToItem(RFRowframe& report, RFCurrentItem target) {
    if (target == rfCurrentItem(report))
        return 0;
    const RFDataBuffer& rows = report.instance.columns->primary;
    const int rowCount = rows.rowCount();
    const int32_t id = rows.isRowNumber(target.row) ? rows.row(target.row - 1).id : 0;
    if (report.instance.columns->typed && !rfAcceptText(report))
        return RF_FAILED;
    // The new value may have put the groups into another order.
    if (id != 0 && rows.rowCount() == rowCount && rows.row(target.row - 1).id != id)
        target.row = std::max(rows.FindRowById(id) + 1, 1);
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

void rfKeepToTabStops(RFRowframe& report) {
    const int row = rfCurrentRow(report);
    if (row == 0)
        return;
    const std::vector<RFColumnGob*> stops = stopsOfRow(report, row);
    if (std::ranges::find(stops, rfCurrentColumn(report), &RFColumnGob::column) != stops.end())
        return;
    if (report.instance.columns->typed)
        rfAcceptText(report);
    if (const int rowNow = rfCurrentRow(report))
        moveTo(report, {rowNow, firstOpenColumn(report, rowNow)});
}

void rfFollowRows(RFRowframe& report, const RFRowsEvent& event, const RFRowFollower& follow) {
    RFInstance& instance = report.instance;
    RFColumnTable& table = *instance.columns;
    if (event.change == RFRowsChange::itemChanged) {
        // A new value takes the place of what was typed over the old one.
        if (event.row == table.currentRow && (event.column == 0 || event.column == table.currentColumn))
            table.typed.reset();
        return;
    }
    ++table.rowChanges;
    const int rowCount = table.primary.rowCount();
    const int row = follow && table.currentRow >= 0 ? follow(table.currentRow) : table.currentRow;
    if (row == kBackToTop || rowCount == 0) {
        table.leaveCurrentItem();
        instance.view.scrollY = 0;
    }
    if (rowCount == 0)
        return;
    table.currentRow = std::clamp(row, 0, rowCount - 1);
    if (row == kBackToTop)
        table.currentColumn = firstOpenColumn(report, 1);
    if (table.typed && table.typed->rowId != table.primary.row(table.currentRow).id)
        table.typed.reset();
    if (instance.selectsCurrentRow && rfIsRowSelected(report, table.currentRow + 1) == 0) {
        rfSelectRow(report, 0, false);
        rfSelectRow(report, table.currentRow + 1, true);
    }
}

void rfAnnounceCurrentItem(RFRowframe& report, RFCurrentItem before) {
    const RFCurrentItem now = rfCurrentItem(report);
    if (now.row != before.row && !report.instance.events.isRunning(RFEventCode::rowFocusChanged))
        report.FireEvent(RFEventCode::rowFocusChanged, {now.row});
    // A host that moved on meanwhile has heard of that item instead.
    if (now != before && now.column != 0 && now == rfCurrentItem(report)) {
        const RFHostObject object(rfCurrentObject(report));
        report.FireEvent(RFEventCode::itemFocusChanged, {now.row, object.asArgument(), now.column});
    }
}

int rfSelectRow(RFRowframe& report, int row, bool isSelected) {
    RFInstance& instance = report.instance;
    RFDataBuffer& rows = instance.columns->primary;
    if (instance.presentation == RFPresentation::richText)
        return ShrNoteReason(u"In letters in rich text no rows are selected."), RF_UNKNOWN;
    if (row > rows.rowCount())
        return RF_FAILED;
    const int end = row <= 0 ? rows.rowCount() : row;
    bool isChanged = false;
    for (int index = std::max(row, 1) - 1; index < end; ++index)
        isChanged |= std::exchange(rows.layout(index).isSelected, isSelected) != isSelected;
    if (!isChanged)
        return 0;
    instance.totals->markStale(); // some may count selected rows
    instance.display->invalidateAll(false);
    return 0;
}

int rfNextSelectedRow(const RFRowframe& report, int after) {
    const RFDataBuffer& rows = report.instance.columns->primary;
    for (int index = std::max(after, 0); index < rows.rowCount(); ++index)
        if (rows.isSelected(index))
            return index + 1;
    return 0;
}

int rfIsRowSelected(const RFRowframe& report, int row) {
    const RFDataBuffer& rows = report.instance.columns->primary;
    return rows.isRowNumber(row) ? int(rows.isSelected(row - 1)) : -1;
}
