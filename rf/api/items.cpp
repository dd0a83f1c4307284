// Exported functions: columns and items.
#include "rf/engine/common/items.h"
#include "rf/api/entry.h"
#include "rf/engine/expr/context.h"

#include <bit>

static_assert(sizeof(RFDateTimeValue) == sizeof(RFDateTime));

namespace {

int getText(RFRowframe& rowframe, const RFItemPlace& place, char16_t* buffer, int64_t capacity) {
    const auto text = rfTableGetItemString(*rowframe.instance.columns, place);
    if (!buffer || capacity <= 0)
        return RF_UNKNOWN;
    // Unlike other texts an item always ends with a zero.
    rfCopyToHost(std::u16string_view(text.value).substr(0, size_t(capacity) - 1), buffer, capacity);
    return int(text.result);
}

template <typename Value>
int getValue(RFWindow window, const RFItemPlace& place, RFValueType type, Value* value, auto read) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        if (!value)
            return RF_UNKNOWN;
        const auto item = rfTableGetItemTyped(*rowframe.instance.columns, type, place);
        if (item.isDone())
            *value = read(item.value);
        return int(item.result);
    });
}

template <typename Value>
int16_t setValue(RFWindow window, int32_t row, int16_t column, RFValueType type, const Value* value, auto make) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        const RFValueView view = value ? make(value) : RFValueView(type);
        return int(rfTableSetItemTyped(*rowframe.instance.columns, {RF_PRIMARY, row, column}, view));
    });
}

RFDateTime fromHost(const RFDateTimeValue& value) {
    return std::bit_cast<RFDateTime>(value);
}

} // namespace

int16_t rfGetColumnNumber(RFWindow window, const char16_t* name) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        return rowframe.instance.columns->numberOf(rfHostText(name));
    });
}

int16_t rfGetColumnType(RFWindow window, int16_t column) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        const RFColumnTable& table = *rowframe.instance.columns;
        return table.isColumn(column) ? int(table.columns[column].type) : RF_NO_COLUMN;
    });
}

int16_t rfGetItemType(RFWindow window, int16_t column) {
    return rfGetColumnType(window, column);
}

int16_t rfExprValidate(RFWindow window, const char16_t* expression) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        if (!expression)
            return RF_UNKNOWN;
        std::u16string error;
        return rfExprCompile(*rowframe.instance.names, expression, RFExprKind::any, RFExprForm::whole, error)
                   ? 0
                   : RF_NO_EXPRESSION;
    });
}

int16_t rfGetItemString(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int16_t capacity, int16_t rows,
                        int16_t original) {
    return rfGetItemStringLong(window, row, column, buffer, capacity, rows, original);
}

int16_t rfGetItemStringLong(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                            int16_t rows, int16_t original) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        return getText(rowframe, {rows, row, column, original != 0}, buffer, capacity);
    });
}

int32_t rfGetItemLengthLong(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        const auto text = rfTableGetItemString(*rowframe.instance.columns, {rows, row, column, original != 0});
        return text.isDone() ? int(text.value.size()) : int(text.result);
    });
}

int16_t rfGetItemDouble(RFWindow window, int32_t row, int16_t column, double* value, int16_t rows, int16_t original) {
    return getValue(window, {rows, row, column, original != 0}, RFValueType::number, value,
                    [](const RFValueView& item) { return item.asNumber(); });
}

int16_t rfGetItemDateTime(RFWindow window, int32_t row, int16_t column, RFDateTimeValue* value, int16_t rows,
                          int16_t original) {
    return getValue(window, {rows, row, column, original != 0}, RFValueType::datetime, value,
                    [](const RFValueView& item) { return std::bit_cast<RFDateTimeValue>(item.dateTime); });
}

int16_t rfGetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        const RFColumnTable& table = *rowframe.instance.columns;
        if (column == 0) {
            const auto status = rfTableGetRowStatus(table, rows, row);
            return status.isDone() ? int(status.value) : int(status.result);
        }
        const auto isModified = rfTableGetColumnStatus(table, {rows, row, column});
        return isModified.isDone() ? int(isModified.value) : int(isModified.result);
    });
}

int16_t rfSetItemString(RFWindow window, int32_t row, int16_t column, const char16_t* value) {
    return setValue(window, row, column, RFValueType::string, value,
                    [](const char16_t* text) { return RFValueView::ofText(text); });
}

int16_t rfSetItemDouble(RFWindow window, int32_t row, int16_t column, const double* value) {
    return setValue(window, row, column, RFValueType::number, value,
                    [](const double* number) { return RFValueView::ofNumber(*number); });
}

int16_t rfSetItemLong(RFWindow window, int32_t row, int16_t column, const int32_t* value) {
    return setValue(window, row, column, RFValueType::longInteger, value,
                    [](const int32_t* number) { return RFValueView::ofLong(*number); });
}

int16_t rfSetItemULong(RFWindow window, int32_t row, int16_t column, const uint32_t* value) {
    return setValue(window, row, column, RFValueType::unsignedLong, value,
                    [](const uint32_t* number) { return RFValueView::ofUnsignedLong(*number); });
}

int16_t rfSetItemReal(RFWindow window, int32_t row, int16_t column, const float* value) {
    return setValue(window, row, column, RFValueType::real, value,
                    [](const float* number) { return RFValueView::ofReal(*number); });
}

int16_t rfSetItemDateTime(RFWindow window, int32_t row, int16_t column, const RFDateTimeValue* value) {
    return setValue(window, row, column, RFValueType::datetime, value,
                    [](const RFDateTimeValue* time) { return RFValueView::ofDateTime(fromHost(*time)); });
}

int16_t rfSetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t status) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        RFColumnTable& table = *rowframe.instance.columns;
        return int(column == 0 ? rfTableSetRowStatus(table, rows, row, status)
                               : rfTableSetColumnStatus(table, {rows, row, column}, status));
    });
}
