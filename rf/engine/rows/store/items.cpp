/*
 * Answers hosts, scripts and imports that name an item by numbers they may have got wrong, and
 * turns each mistake into a result code instead of a bad access. A call first constructs an
 * RFDataRows for the instance, then tests the place, and only then goes to a buffer, where rows
 * count from 0. The setters also refuse with noRow while rows of the table are being saved. The
 * order of the tests is part of what callers see, and it differs between functions.
 */
#include "rf/engine/rows/store/items.h"

#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/data_table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/being_saved.h"
#include "rf/engine/rows/operations/row_changes.h"

namespace {

// Callers tell "no buffer" from "no row" from "no column", and some rely on which is found first.
RFItemResult check(const RFColumnTable& table, const RFItemPlace& place) {
    // Column numbers start at 1, so with a count of 4 the valid ones are 1 to 3. Column 0 in
    // buffer 9 answers noColumn, because the column is tested first.
    if (place.column < 1 || place.column >= table.count())
        return RFItemResult::noColumn;
    const RFDataBuffer* buffer = table.buffer(place.buffer);
    if (!buffer)
        return RFItemResult::noBuffer;
    return buffer->isRowNumber(place.row) ? RFItemResult::done : RFItemResult::noRow;
}

// Needs a place that has passed check: the buffer pointer is used untested. Row 1 of the caller is
// row 0 of the buffer.
RFValueView itemAt(const RFColumnTable& table, const RFItemPlace& place) {
    return table.buffer(place.buffer)->item(place.row - 1, place.column, place.original);
}

bool isTyped(RFValueType type) {
    return rfIsText(type) || rfIsNumeric(type) || rfIsDateTime(type);
}

// Whether values of a type may go into a column at all.
bool accepts(const RFColumnTable& table, int column, RFValueType given) {
    // Nothing is parsed here: a text "12" for a column of numbers is refused, and so is a number
    // for a column of texts. Within numbers, and within dates and times, the types may differ;
    // fitToColumn then decides about the value.
    RFValueType type = table.rows().columns()[column];
    if (rfIsText(given))
        return rfIsText(type);
    return (rfIsNumeric(given) && rfIsNumeric(type)) || (rfIsDateTime(given) && rfIsDateTime(type));
}

} // namespace

RFItemAnswer<bool> rfTableIsItemNull(const RFColumnTable& table, const RFItemPlace& place) {
    const RFDataRows dataRows(table.instance);
    if (RFItemResult problem = check(table, place); problem != RFItemResult::done)
        return problem;
    return itemAt(table, place).isNull();
}

RFItemAnswer<RFValueView> rfTableGetItemTyped(const RFColumnTable& table, RFValueType asType,
                                              const RFItemPlace& place) {
    const RFDataRows dataRows(table.instance);
    if (RFItemResult problem = check(table, place); problem != RFItemResult::done)
        return problem;
    RFValueType type = table.columns[place.column].type;
    // Any requested type that is not a date or time counts as a request for a number, so a text
    // column answers wrongType. This comes before the test for null: a null in a text column is
    // wrongType too, not isNull.
    if (rfIsDateTime(asType) ? !rfIsDateTime(type) : !rfIsNumeric(type))
        return RFItemResult::wrongType;
    RFValueView item = itemAt(table, place);
    if (item.isNull())
        return RFItemResult::isNull;
    if (asType == RFValueType::number)
        return RFValueView::ofNumber(item.asNumber());
    if (asType == RFValueType::decimal)
        return RFValueView::ofDecimal(item.asDecimal());
    // Dates, times and the remaining numeric types go out as the column stores them, without
    // conversion to the requested type.
    return item;
}

RFItemAnswer<std::u16string> rfTableGetItemString(const RFColumnTable& table, const RFItemPlace& place) {
    const RFDataRows dataRows(table.instance);
    // The type is looked up before the buffer and row are tested, so the column needs its own
    // range test first. As a result, a column of an unsupported type answers wrongType even when
    // the row does not exist.
    if (place.column < 1 || place.column >= table.count())
        return RFItemResult::noColumn;
    if (!isTyped(table.columns[place.column].type))
        return RFItemResult::wrongType;
    if (RFItemResult problem = check(table, place); problem != RFItemResult::done)
        return problem;
    RFValueView item = itemAt(table, place);
    if (item.isNull())
        return RFItemResult::isNull;
    if (rfIsDateTime(item.type))
        return rfInstanceDateTimeText(table.instance, item, false);
    std::u16string text;
    table.instance.formats.format({}, item, text);
    return text;
}

RFItemAnswer<int> rfTableGetItemLength(const RFColumnTable& table, const RFItemPlace& place) {
    const RFDataRows dataRows(table.instance);
    // A missing row is reported as noBuffer here, unlike in the other getters, so callers cannot
    // tell the two apart.
    if (const RFItemResult problem = check(table, place); problem != RFItemResult::done)
        return problem == RFItemResult::noRow ? RFItemResult::noBuffer : problem;
    // For types of fixed size the answer depends on the column alone: a null number still has 8
    // bytes. Only texts look at the item.
    switch (const RFValueType type = table.columns[size_t(place.column)].type) {
    case RFValueType::number:
        return int(sizeof(double));
    case RFValueType::date:
    case RFValueType::time:
    case RFValueType::datetime:
        return int(sizeof(RFDateTime));
    case RFValueType::decimal:
        return int(sizeof(RFDecimal));
    case RFValueType::real:
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        return int(sizeof(int32_t));
    default:
        if (!rfIsText(type))
            return RFItemResult::noColumn;
        const RFValueView item = itemAt(table, place);
        return item.isNull() ? 0 : int(item.text.size());
    }
}

RFItemResult rfTableSetItemTyped(RFColumnTable& table, const RFItemPlace& place, const RFValueView& value) {
    const RFDataRows dataRows(table.instance);
    if (RFRowsBeingSaved::includes(table))
        return RFItemResult::noRow;
    if (RFItemResult problem = check(table, place); problem != RFItemResult::done)
        return problem;
    if (!accepts(table, place.column, value.type))
        return RFItemResult::wrongType;
    // Conversion happens before the buffer is touched, so a value that cannot be fitted leaves the
    // item, its original and the row status as they were.
    std::optional<RFValue> fitting = table.fitToColumn(place.column, value);
    if (!fitting)
        return RFItemResult::wrongType;
    RFDataBuffer& buffer = *table.buffer(place.buffer);
    buffer.SetItemKeepOriginal(place.row - 1, place.column, *fitting);
    // Only changes to shown rows are announced, and the announcement counts rows from 0.
    if (buffer.GetKind() == RFBufferKind::primary)
        rfInstanceRowsChanged(table.instance, {RFRowsChange::itemChanged, place.row - 1, place.column});
    // A bound link is told after the item has its new value. It counts rows from 1: a change in
    // row 3 is announced above as row 2 and here as row 3.
    if (const auto* link = table.instance.states.find<RFDataTableLink>(); link && link->isBound && place.buffer == 0)
        link->itemChanged(table.instance, place.row, place.column);
    return RFItemResult::done;
}

RFItemAnswer<RFRowStatus> rfTableGetRowStatus(const RFColumnTable& table, int buffer, int row) {
    const RFDataRows dataRows(table.instance);
    const RFDataBuffer* rows = table.buffer(buffer);
    if (!rows)
        return RFItemResult::noBuffer;
    if (!rows->isRowNumber(row))
        return RFItemResult::noRow;
    // The status adds 2 for new and 1 for modified, so a new row with changes answers 3.
    return rows->row(row - 1).status();
}

RFItemResult rfTableSetRowStatus(RFColumnTable& table, int buffer, int row, int status) {
    const RFDataRows dataRows(table.instance);
    if (RFRowsBeingSaved::includes(table))
        return RFItemResult::noRow;
    RFDataBuffer* rows = table.buffer(buffer);
    // The range test must precede the cast to the enum. An unknown status wins over a missing row:
    // status 7 for a row that does not exist answers noBuffer.
    if (!rows || status < 0 || status > int(RFRowStatus::newModified))
        return RFItemResult::noBuffer;
    if (!rows->isRowNumber(row))
        return RFItemResult::noRow;
    rows->setRowStatus(row - 1, RFRowStatus(status));
    return RFItemResult::done;
}

RFItemAnswer<bool> rfTableGetColumnStatus(const RFColumnTable& table, const RFItemPlace& place) {
    const RFDataRows dataRows(table.instance);
    if (RFItemResult problem = check(table, place); problem != RFItemResult::done)
        return problem;
    const RFRow& row = table.buffer(place.buffer)->row(place.row - 1);
    // A new row was never retrieved, so an original value cannot tell what changed. Its items
    // count as changed when they hold a value and the row is modified; with status isNew alone,
    // every column answers false.
    if (row.isNew())
        return row.isModified() && !row.item(place.column).isNull();
    return row.hasOriginal(place.column);
}

RFItemResult rfTableSetColumnStatus(RFColumnTable& table, const RFItemPlace& place, int status) {
    const RFDataRows dataRows(table.instance);
    if (RFRowsBeingSaved::includes(table))
        return RFItemResult::noRow;
    if (RFItemResult problem = check(table, place); problem != RFItemResult::done)
        return problem;
    // Here the place is tested before the status, the reverse of rfTableSetRowStatus: status 7 for
    // a missing row answers noRow.
    if (status != 0 && status != 1)
        return RFItemResult::noBuffer;
    table.buffer(place.buffer)->setColumnModified(place.row - 1, place.column, status == 1);
    return RFItemResult::done;
}

int rfTableModifiedCount(const RFColumnTable& table) {
    const RFDataRows dataRows(table.instance);
    int count = 0;
    // The cast gives both entries of the list one pointer type. A new row counts only once it is
    // modified too: newModified adds one, isNew adds nothing.
    for (const RFDataBuffer* rows : {&table.primary, static_cast<const RFDataBuffer*>(&table.filtered)})
        for (int row = 0; row < rows->rowCount(); ++row)
            count += rows->row(row).isModified();
    return count;
}
