#include "rf/control/current_item.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/objects/column.h"
#include "rf/engine/objects/tab_order.h"
#include "rf/engine/render/rendering_engine.h"

#include <algorithm>

int rfCurrentRow(const RFRowframe& report) {
    const RFColumnTable& table = *report.instance.columns;
    return table.primary.isRow(table.currentRow) ? table.currentRow + 1 : 0;
}

int rfCurrentColumn(const RFRowframe& report) {
    return rfCurrentRow(report) ? report.instance.columns->currentColumn : 0;
}

void rfMoveToRow(RFRowframe& report, int row) {
    RFInstance& instance = report.instance;
    const int before = std::exchange(instance.columns->currentRow, row - 1);
    rfInstanceRefreshDependentObjects(instance, RFDependency::currentRow, before);
    rfInstanceRefreshDependentObjects(instance, RFDependency::currentRow, row - 1);
    if (instance.events.running != RFEventCode::rowFocusChanged)
        report.FireEvent(RFEventCode::rowFocusChanged, {rfCurrentRow(report)});
}

int rfSetCurrentItem(RFRowframe& report, int row, int column) {
    RFInstance& instance = report.instance;
    RFColumnTable& table = *instance.columns;
    if (instance.presentation == RFPresentation::crosstab)
        return -3;
    if (!table.primary.isRow(row - 1))
        return -1;
    if (column != 0) {
        if (!table.isColumn(column))
            return -2;
        const std::vector<RFGob*> stops = rfTabStops(report);
        if (std::find(stops.begin(), stops.end(), table.columns[size_t(column)].object) == stops.end())
            return -4;
    }

    if (row != rfCurrentRow(report)) {
        if (report.FireEvent(RFEventCode::rowFocusChanging, {rfCurrentRow(report), row}) != 0)
            return 0;
        if (!table.primary.isRow(row - 1)) // the host took it away
            return -1;
        rfMoveToRow(report, row);
    }
    if (column != table.currentColumn && (column == 0 || table.isColumn(column))) {
        table.currentColumn = column;
        report.FireEvent(RFEventCode::itemFocusChanged, {rfCurrentRow(report), 0, column});
    }
    return 0;
}

int rfSelectRow(RFRowframe& report, int row, bool isSelected) {
    RFInstance& instance = report.instance;
    RFDataBuffer& rows = instance.columns->primary;
    if (row > rows.rowCount())
        return -1;
    const int end = row <= 0 ? rows.rowCount() : row;
    bool isChanged = false;
    for (int index = std::max(row, 1) - 1; index < end; ++index)
        isChanged |= std::exchange(rows.layout(index).isSelected, isSelected) != isSelected;
    if (!isChanged)
        return 0;
    instance.totals->markStale(); // some may count selected rows
    instance.renderer->InvalidateAll(false);
    return 0;
}

int rfNextSelectedRow(const RFRowframe& report, int after) {
    const RFDataBuffer& rows = report.instance.columns->primary;
    for (int index = std::max(after, 0); index < rows.rowCount(); ++index)
        if (rows.row(index).layouts && rows.layout(index).isSelected)
            return index + 1;
    return 0;
}

int rfIsRowSelected(const RFRowframe& report, int row) {
    const RFDataBuffer& rows = report.instance.columns->primary;
    return rows.isRow(row - 1) ? int(rows.layout(row - 1).isSelected) : -1;
}
