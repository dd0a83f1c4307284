// The values at the end of a path: one item, those of a column or computed field, or rows of them.
#include "rf/api/entry.h"
#include "rf/api/items.h"
#include "rf/api/paths/path.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "runtime/reason.h"

#include <numeric>

using enum RFPathResult;

namespace {

// The texts of computed fields come in their display format.
RFItemAnswer<RFValue> valueAt(const RFPath& path, int row, int column) {
    // RFItemPlace counts rows from 1 and a path counts them from 0, so row 0 of the path is asked
    // for as row 1.
    const RFItemPlace place{int(path.buffer()), row + 1, column, path.has(RFPathFlag::original)};
    RFItemAnswer<RFValue> item = rfReportItem(path.report(), place);
    // Only a text from a computed field needs the second request below. Columns, failed answers
    // and values of other types are returned as they came.
    if (!item.isDone() || column < kFirstComputedField || VmTypeOf(item.value.type()) != VmType::text)
        return item;
    const auto text = rfReportItemText(path.report(), place);
    return RFValue(text.isDone() ? RFValueView::ofText(text.value) : RFValueView(RFValueType::string));
}

// Gives the one item that the range starts with. An item without a type still counts as done, but
// then the result in the call record is left as it was.
RFPathResult getItem(VmCall& call, const RFPath& path, const RFPathRange& range) {
    const RFColumnTable& table = *path.instance->columns;
    const RFItemAnswer<RFValue> item = valueAt(path, int(range.firstRow), range.firstColumn);
    if (item.isDone()) {
        if (VmTypeOf(item.value.type()) != VmType::none)
            call.record.result = call.make(rfWithColumnDecimals(table, range.firstColumn, item.value));
        return done;
    }
    // The reason is noted first, since the codes below say less. A missing item of a long column
    // gives noNumber, while one of a decimal or text column gives failed.
    ShrNoteReason(rfReasonOfResult(int(item.result)));
    if (path.has(RFPathFlag::data) && path.has(RFPathFlag::primary))
        return noRow;
    // A computed field has no entry in the columns, so it gets the type none instead of being used
    // as an index.
    const RFValueType type =
        table.isColumn(range.firstColumn) ? table.columns[size_t(range.firstColumn)].type : RFValueType::none;
    return rfIsNumeric(type) && type != RFValueType::decimal ? noNumber : failed;
}

// Lists rows counted from 0. The last row is included but cut to the buffer: rows 2 to 9 of a
// buffer with 5 rows give 2, 3 and 4. Unless rows are selected, the first row must lie inside the
// buffer, or the size would be negative; rfStorageGetData checks that before.
std::vector<int> rowsOf(const RFPath& path, const RFPathRange& range, int rowCount) {
    if (path.has(RFPathFlag::selected))
        return rfPathSelectedRows(path, range.firstRow);
    std::vector<int> rows(size_t(std::min<int64_t>(range.lastRow + 1, rowCount) - range.firstRow));
    std::iota(rows.begin(), rows.end(), int(range.firstRow));
    return rows;
}

} // namespace

// Unless one item is wanted, the remaining rows are retrieved before the range is worked out, so
// the row count used below includes them.
RFPathResult rfStorageGetData(VmCall& call, const RFPath& path, RFPathIndexes indexes) {
    const RFDataRows dataRows(*path.instance);
    if (!rfPathIsOneItem(path, indexes.size()) && !rfRetrieveRemainingRows(*path.instance))
        return failed;
    RFPathRange range;
    if (const RFPathResult result = rfPathRange(path, indexes, range); result != done)
        return result;
    if (rfPathIsOneItem(path, indexes.size()))
        return getItem(call, path, range);
    const RFDataBuffer& buffer = path.instance->columns->buffer(path.buffer());
    // Selected rows without indexes go on even when the first row lies past the end, so they can
    // give an empty array instead of noRow.
    if (range.firstRow >= buffer.rowCount() && !(path.has(RFPathFlag::selected) && indexes.empty()))
        return noRow;
    if (!rfStorageColumnsReadable(*path.instance->columns, range))
        return failed;

    const std::vector<int> rows = rowsOf(path, range, buffer.rowCount());
    const bool isOriginal = path.has(RFPathFlag::original);
    // Decimals pass through rfWithColumnDecimals, as they do in getItem, so an item reads the same
    // alone and inside an array.
    const auto item = [&, &table = *path.instance->columns](int row, int column) {
        const RFValueView value = buffer.item(row, column, isOriginal);
        return call.make(value.type == RFValueType::decimal ? rfWithColumnDecimals(table, column, value) : value);
    };
    const RFHostValue result = call.makeArray(rows.size());
    RFHostValue* element = result.array->items;
    for (const int row : rows) {
        if (path.has(RFPathFlag::compute)) {
            *element = call.make(valueAt(path, row, range.firstColumn).value.view());
        } else if (path.has(RFPathFlag::column)) {
            *element = item(row, range.firstColumn);
        } else {
            *element = call.makeArray(size_t(range.width()));
            // Each row becomes an array of its own that starts at the first column of the range:
            // columns 2 to 4 fill its places 0 to 2.
            for (int i = 0; i < range.width(); ++i)
                element->array->items[i] = item(row, range.firstColumn + i);
        }
        ++element;
    }
    call.record.result = result;
    return done;
}
