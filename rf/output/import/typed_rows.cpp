// Rows that a host hands over as arrays of typed values.
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/output/import/import.h"
#include "runtime/text/text.h"

#include <cstring>

namespace {

// Copies the bytes, since the host's address need not be aligned for the type.
template <typename Value>
Value valueAt(const void* address) {
    Value value;
    std::memcpy(&value, address, sizeof(value));
    return value;
}

// Strict is for replacing rows, where dates and times must meet their own type. Otherwise either
// may go to any column of dates or times. Text passes the strict test for each column, but the
// other test is still made when there are rows.
bool fits(int given, RFValueType column, bool isStrict) {
    switch (given) {
    case RF_TYPED_TEXT:
        return isStrict || column == RFValueType::string || rfIsNumeric(column) || rfIsDateTime(column);
    case RF_TYPED_DATE:
    case RF_TYPED_TIME:
        if (isStrict)
            return column == (given == RF_TYPED_DATE ? RFValueType::date : RFValueType::time);
        [[fallthrough]];
    case RF_TYPED_DATETIME:
        return rfIsDateTime(column);
    default:
        // Relies on the numeric types lying next to each other, from double to long. An unknown
        // type fits nothing.
        return given >= RF_TYPED_DOUBLE && given <= RF_TYPED_LONG && column == RFValueType::number;
    }
}

std::optional<RFValue> fromText(std::u16string_view text, const RFColumnDef& column, const ShrRegion& region) {
    // One character less than the length is kept: a length of 11 leaves 10. A length of 1 or less
    // sets no limit here.
    if (column.type == RFValueType::string)
        return RFValueView::ofText(column.length > 1 ? text.substr(0, column.length - 1) : text);
    // Blank text is zero in a column of numbers, but cannot be read as a date or time.
    if (ShrTrim(text).empty())
        return rfIsNumeric(column.type) ? std::optional<RFValue>(RFValueView::ofNumber(0)) : std::nullopt;
    return rfParseForColumn(column, text, region);
}

// The month counts from 1 here. What the type does not use may hold anything.
std::optional<RFValue> fromRecord(const RFDateTime& record, int type) {
    // Both parts start with a default that stays if the type or the record does not use them, so
    // only used parts are checked. One bad part makes the whole value unreadable.
    std::optional<RFDateTime> date = RFDateTime(), time = RFDateTime();
    if (record.hasDate() && type != RF_TYPED_TIME)
        date = RFDateTime::checkedDate(record.year(), record.month, record.day);
    if (record.hasTime() && type != RF_TYPED_DATE)
        time = RFDateTime::checkedTime(record.hour, record.minute, record.second, record.microseconds);
    return date && time ? std::optional<RFValue>(RFValueView::ofDateTime(date->withTimeOf(*time))) : std::nullopt;
}

std::optional<RFValue> valueOf(const void* address, int type, const RFColumnDef& column, const ShrRegion& region) {
    // The host may leave out a value, or a whole row, by a null pointer.
    if (!address)
        return RFValueView(column.type);
    switch (type) {
    case RF_TYPED_TEXT:
        return fromText(static_cast<const char16_t*>(address), column, region);
    case RF_TYPED_DOUBLE:
        return RFValueView::ofNumber(valueAt<double>(address));
    case RF_TYPED_INT16:
        return RFValueView::ofNumber(valueAt<int16_t>(address));
    // A long is read as 32 bits, however wide the platform's own long is.
    case RF_TYPED_INT32:
    case RF_TYPED_LONG:
        return RFValueView::ofNumber(valueAt<int32_t>(address));
    // Only dates and times get here, because columnsFit has turned away unknown types before any
    // row is read.
    default:
        return fromRecord(valueAt<RFDateTime>(address), type);
    }
}

bool columnsFit(const RFColumnTable& table, const RFTypedRows& rows, int count, bool isStrict) {
    // The host's columns count from 0, while column 0 of the table is never filled here: its first
    // goes to column 1.
    for (int i = 0; i < count; ++i)
        if (!fits(rows.columns[i].type, table.columns[size_t(i) + 1].type, isStrict))
            return false;
    return true;
}

// A row comes whole or not at all.
int appendRows(RFColumnTable& table, const RFTypedRows& rows, int columns) {
    for (int row = 0; row < rows.row_count; ++row) {
        const int index = table.primary.rowCount();
        table.primary.NewRow();
        for (int i = 0; i < columns; ++i) {
            std::optional<RFValue> value = valueOf(rows.rows[row] ? rows.rows[row][i] : nullptr, rows.columns[i].type,
                                                   table.columns[size_t(i) + 1], table.instance.formats.region());
            // A value that was read may still not fit its column, which counts as unreadable, too.
            if (!value || !(value = table.fitToColumn(i + 1, *value))) {
                // Removes only the unfinished row. If the third of five fails, the first two stay
                // and the last two are not tried.
                table.primary.DestroyRow(index);
                return RF_TYPED_UNREADABLE;
            }
            table.primary.SetItem(index, i + 1, *value);
        }
    }
    return 0;
}

} // namespace

int rfLoadTypedRows(RFRowframe& report, const RFTypedRows& rows) {
    // All bits of the mask must be set. Otherwise nothing is done, and that is no failure.
    if ((rows.flags & RF_TYPED_ALLOWED) != RF_TYPED_ALLOWED)
        return 0;
    // Checked before anything is reset, so a request refused here leaves the rows as they were.
    if (report.instance.columns->rows().isInPass() || (rows.column_count > 0 && !rows.columns) ||
        (rows.row_count > 0 && !rows.rows))
        return RF_FAILED;
    const bool replaces = (rows.flags & RF_TYPED_REPLACE) != 0;
    if (replaces)
        report.resetRows();
    RFColumnTable& table = report.instance.columns->owner();
    // A replacement must bring all columns but column 0: a table that counts 5 needs 4. The rows
    // have been reset by then, even if this fails.
    if (replaces && rows.column_count + 1 != table.count())
        return RF_TYPED_OTHER_COLUMNS;
    // Rows that are added may have fewer columns than the table, and surplus ones are ignored.
    const int columns = std::min(+rows.column_count, table.count() - 1);
    // A replacement is checked strictly even if it brings no rows.
    if ((replaces && !columnsFit(table, rows, columns, true)) ||
        (rows.row_count > 0 && !columnsFit(table, rows, columns, false)))
        return RF_TYPED_MISFIT;

    // The change is announced even after a failure, because the rows before the unreadable one
    // stay. Sorting and filtering are done only if all rows came in.
    const int result = appendRows(table, rows, columns);
    rfInstanceRowsChanged(report.instance, {RFRowsChange::inserted});
    if (result == 0 && (rows.flags & RF_TYPED_REFRESH)) {
        report.Sort();
        report.ApplyFilter();
    }
    return result;
}
