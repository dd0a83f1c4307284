// Exported functions: what people look at, and what lies under a point of the window.
#include "rf/api/entry.h"
#include "rf/control/current_item.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/objects/column.h"
#include "rf/engine/render/evaluation_row.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/row_geometry.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>

// Both outputs are written even when no row is current, and the result is then RF_NO_CURRENT. A
// null output gives RF_UNKNOWN with nothing written.
int16_t rfGetCurrentRowCol(RFWindow window, int32_t* row, int16_t* column) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (!row || !column)
            return RF_UNKNOWN;
        *row = rfCurrentRow(report);
        *column = int16_t(rfCurrentColumn(report));
        return *row > 0 ? 0 : RF_NO_CURRENT;
    });
}

// The result is a column number or, with asName set, the address of a name held in an integer.
// Column 0 is returned before the name lookup, so a host that asked for a name then gets a null
// address.
int64_t rfGetCurrentCol(RFWindow window, int16_t asName) {
    return rfWithWindow<int64_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int64_t {
        const int column = rfCurrentColumn(report);
        if (column == 0 || !asName)
            return column;
        const RFColumnDef& definition = report.instance.columns->columns[size_t(column)];
        const bool hasObjectName = definition.object && !definition.object->name.empty();
        // This is the address of the report's own text, not a copy, so it holds only while that
        // text stays unchanged.
        return std::bit_cast<int64_t>((hasObjectName ? definition.object->name : definition.name).c_str());
    });
}

int16_t rfSetCurrentRowCol(RFWindow window, int32_t row, int16_t column) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN,
                                 [&](RFRowframe& report) { return rfSetCurrentItem(report, row, column); });
}

int16_t rfGetRowColUnderPoint(RFWindow window, int32_t x, int32_t y, int32_t* row, int16_t* column) {
    return rfWithWindow<int16_t>(window, 0, [&](RFRowframe& report) {
        // Hit rows count from 0 and host rows from 1: row 4 is stored as 5, and -1 as 0 with a
        // false result.
        const RFHit hit = rfInstanceHitTest(report.instance, {x, y});
        if (row)
            *row = hit.row + 1;
        if (column) {
            const bool isColumn = hit.object && hit.object->kind == RFObjectKind::column;
            *column = isColumn ? static_cast<const RFColumnGob*>(hit.object)->column : int16_t(0);
        }
        return hit.row >= 0;
    });
}

int16_t rfIsPointOutsideEditCol(RFWindow window, int32_t x, int32_t y) {
    return rfWithWindow<int16_t>(window, 0, [&](RFRowframe& report) {
        return !rfInstanceFindEditableColumnAtPoint(report.instance, {x, y});
    });
}

int16_t rfClientToObject(RFWindow window, const char16_t* name, int32_t point[2], int32_t row) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (!name || !point)
            return RF_UNKNOWN;
        const RFGob* object = report.FindObjectByName(ShrLower(name));
        if (!object)
            return RF_NULL;
        RFInstance& instance = report.instance;
        // Clamped to the existing rows, then zero-based: of 10 rows, 0 gives index 0 and 25 gives
        // index 9. Without rows the index is 0.
        const int index = std::max(std::min(row, instance.columns->primary.rowCount()), 1) - 1;
        const RFEvaluationRow evaluation(instance, index);
        // With a split at 200, x 199 is in the first pane and 200 in the second.
        const bool isSecondPane = instance.view.splitX > 0 && point[0] >= instance.view.splitX;
        const auto place = rfInstanceGetObjectRect(instance, index, *object, isSecondPane);
        if (!place)
            return RF_FAILED; // the row is out of view
        // Changed only after all checks, so a failed call leaves the host's point as it was.
        point[0] -= place->left;
        point[1] -= place->top;
        return 0;
    });
}
