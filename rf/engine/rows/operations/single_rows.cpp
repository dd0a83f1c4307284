// Rows by their ids, items that must not stay empty, and the heights of single rows.
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/required_item.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <algorithm>

namespace {
constexpr int kNoSuchRow = -1;
constexpr int kBadArgument = -5;
} // namespace

// Rows count from 1 but the buffer is read from 0, hence row - 1. An unknown buffer gives -5 and a
// row outside the buffer -1, so that a caller can tell the two apart.
int RFRowframe::GetRowIdFromRow(int row, int bufferNumber) const {
    const RFDataBuffer* buffer = instance.columns->buffer(bufferNumber);
    if (!buffer)
        return kBadArgument;
    return buffer->isRowNumber(row) ? buffer->row(row - 1).id : kNoSuchRow;
}

int RFRowframe::GetRowFromRowId(int id, int bufferNumber) const {
    const RFDataBuffer* buffer = instance.columns->buffer(bufferNumber);
    if (!buffer)
        return kBadArgument;
    // Ids outside 1 to lastId give -1 without a search. For the others the index that is found
    // becomes a row number by adding 1.
    if (id <= 0 || id > instance.columns->rows().lastId())
        return kNoSuchRow;
    return buffer->FindRowById(id) + 1;
}

std::optional<RFRequiredItem> RFRowframe::FindRequired(int buffer, int row, int column, bool onlyChanged) const {
    // In query mode RFQueryMode does the search, and neither buffer nor onlyChanged has a say in
    // it.
    if (instance.isQueryMode)
        return RFQueryMode::of(instance).FindRequired(row, column);
    const RFColumnTable& table = *instance.columns;
    const RFDataBuffer* rows = table.buffer(buffer);
    if (!rows || rows == &table.deleted)
        return std::nullopt;

    // Objects that show another of the rows side by side may be edited in another way.
    auto objectOf = [&](int number, int index) -> const RFColumnGob* {
        const RFColumnGob* usual = table.columns[number].object;
        if (instance.rowsPerDetail < 2 || !detail)
            return usual;
        // With rows side by side, the object must match both the column and the place of the row
        // in its line. Where none does, the usual object of the column decides.
        for (const auto& object : detail->objects) {
            if (object->kind != RFObjectKind::column)
                continue;
            auto& shown = static_cast<const RFColumnGob&>(*object);
            if (shown.column == number && shown.rowInDetail == rfRowInLine(instance, index))
                return &shown;
        }
        return usual;
    };

    int first = std::max(column, 1);
    // Only the row where the search starts begins at the given column; first = 1 takes the later
    // ones from their first column. From row 3, column 4 it goes to the end of row 3 and on with
    // row 4, column 1.
    for (int index = std::max(row, 1) - 1; index < rows->rowCount(); index++, first = 1) {
        const RFRow& candidate = rows->row(index);
        if (onlyChanged && !candidate.isModified())
            continue;
        for (int number = first; number < table.count(); number++) {
            const RFColumnDef& definition = table.columns[number];
            if (!candidate.item(number).isNull() || (onlyChanged && !definition.flags.has(RFColumnFlag::updatable)))
                continue;
            const RFColumnGob* object = objectOf(number, index);
            if (object && rfColumnIsRequired(*object, definition.values))
                return RFRequiredItem{index + 1, number, definition.name};
        }
    }
    return std::nullopt;
}

std::optional<RFRequiredItem> rfFindMissingItem(const RFRowframe& report, int buffer, int row, int column) {
    const std::vector<RFGob*> stops = rfTabStops(report);
    const auto canBeTyped = [&](int wanted) {
        return std::ranges::any_of(stops, [&](const RFGob* stop) {
            const auto* column = stop->kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(stop) : nullptr;
            return column && column->column == wanted && !column->edit.control().isChoice;
        });
    };
    while (std::optional<RFRequiredItem> missing = report.FindRequired(buffer, row, column, true)) {
        const RFRow& changed = report.instance.columns->buffer(buffer)->row(missing->row - 1);
        // A row that is not new and had null here from the start does not hold the user up: the
        // gap was there before the change.
        const bool isOldGap = !changed.isNew() && changed.original(missing->column).isNull();
        if (!isOldGap && canBeTyped(missing->column))
            return missing;
        // Goes on right behind the item passed over: after row 2, column 5 comes row 2, column 6.
        // Without the + 1 the same item would be found for ever.
        row = missing->row;
        column = missing->column + 1;
    }
    return std::nullopt;
}

int RFRowframe::SetDetailHeight(int first, int last, int height) {
    if (detail && detail->heightAutosize)
        return kBadArgument;
    const RFDataBuffer& rows = instance.columns->primary;
    if (first < 1 || first > rows.rowCount() || last < first)
        return kNoSuchRow;
    instance.hasOwnRowHeights = true;
    // A last row beyond the end is cut: with 10 rows, 8 to 20 sets the rows 8 to 10. A negative
    // height becomes 0.
    for (int index = first - 1; index < std::min(last, rows.rowCount()); index++) {
        RFRowLayout& layout = rows.layout(index);
        layout.hasOwnHeight = true;
        layout.ownHeight = std::max(height, 0);
    }
    rowsChanged({RFRowsChange::moved});
    return 0;
}
