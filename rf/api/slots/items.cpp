// Slots: items, and exact numbers as texts.
#include "rf/api/items.h"
#include "rf/api/slots/adapters.h"
#include "runtime/text/text.h"
#include "vm/call.h"

#include <bit>

static_assert(RF_DECIMAL_LENGTH > kDecimalTextSize);

namespace {

template <typename Value>
int32_t getItem(RFInstance* instance, const RFItemPlace& place, Value* value, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfReportGetItem(report, place, value); });
}

int32_t textLength(RFInstance* instance, const RFItemPlace& place, int32_t* length, auto read) {
    const auto measure = [&](RFRowframe& report) {
        const RFItemAnswer<std::u16string> text = read(report, place);
        return text.isDone() ? int64_t(text.value.size()) : int64_t(text.result);
    };
    return rfSlotAnswers(instance, length, measure, RF_UNKNOWN);
}

int32_t copyText(RFInstance* instance, const RFItemPlace& place, char16_t* buffer, int32_t capacity, int32_t* result,
                 auto read) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        if (!buffer || capacity <= 0)
            return RF_UNKNOWN;
        const RFItemAnswer<std::u16string> text = read(report, place);
        rfCopyEndedToHost(text.value, buffer, size_t(capacity));
        return int(text.result);
    });
}

template <typename Value>
const Value& as(const void* value) {
    return *static_cast<const Value*>(value);
}

// An unknown type code becomes the type `none`, which fits no column.
RFValueView viewOf(int32_t code, const void* value) {
    using enum RFValueType;
    const RFValueType type = code == uint8_t(code) ? RFValueType(code) : none;
    if (!value)
        return RFValueView(type);
    switch (type) {
    case string:
    case timestamp:
        return RFValueView::ofText(static_cast<const char16_t*>(value));
    case number:
        return RFValueView::ofNumber(as<double>(value));
    case datetime:
    case date:
    case time:
        return VmViewOf(as<RFDateTimeValue>(value));
    case decimal:
        return VmViewOf(as<RFDecimalValue>(value));
    case real:
        return RFValueView::ofReal(as<float>(value));
    case longInteger:
        return RFValueView::ofLong(as<int32_t>(value));
    case unsignedLong:
        return RFValueView::ofUnsignedLong(as<uint32_t>(value));
    default:
        return {};
    }
}

// Without the zeros at their end.
std::u16string_view decimalsOf(std::u16string_view number) {
    const std::u16string_view digits = number.substr(std::min(number.find(u'.'), number.size() - 1) + 1);
    return digits.substr(0, digits.find_last_not_of(u'0') + 1);
}

} // namespace

namespace RFSemanticFunctions {

int32_t GetItemDouble(RFInstance* instance, int32_t row, int16_t column, double* value, int16_t rows, int16_t original,
                      int32_t* result) {
    return getItem(instance, {rows, row, column, original != 0}, value, result);
}

int32_t GetItemDecimal(RFInstance* instance, int32_t row, int16_t column, RFDecimalValue* value, int16_t rows,
                       int16_t original, int32_t* result) {
    return getItem(instance, {rows, row, column, original != 0}, value, result);
}

int32_t GetItemDateTime(RFInstance* instance, int32_t row, int16_t column, RFDateTimeValue* value, int16_t rows,
                        int16_t original, int32_t* result) {
    return getItem(instance, {rows, row, column, original != 0}, value, result);
}

int32_t GetItemDateTimeForWindow(RFWindow window, int32_t row, int16_t column, RFDateTimeValue* value, int16_t rows,
                                 int16_t original, int32_t* result) {
    return GetItemDateTime(rfControlReport(window), row, column, value, rows, original, result);
}

int32_t GetItemText(RFInstance* instance, int32_t row, int16_t column, char16_t* buffer, int32_t capacity, int16_t rows,
                    int16_t original, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        return rfReportGetItemText(report, {rows, row, column, original != 0}, buffer, capacity);
    });
}

int32_t GetItemTextForWindow(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                             int16_t rows, int16_t original, int32_t* result) {
    return GetItemText(rfControlReport(window), row, column, buffer, capacity, rows, original, result);
}

int32_t GetItemString(RFInstance* instance, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                      int16_t rows, int16_t original, int32_t* result) {
    return copyText(instance, {rows, row, column, original != 0}, buffer, capacity, result, rfReportPlainItemText);
}

int32_t GetItemStringEx(RFInstance* instance, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                        int16_t rows, int16_t original, int32_t* result, int32_t) {
    return GetItemString(instance, row, column, buffer, capacity, rows, original, result);
}

int32_t GetItemFormattedText(RFInstance* instance, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                             int16_t rows, int16_t original, int32_t* result) {
    return copyText(instance, {rows, row, column, original != 0}, buffer, capacity, result, rfReportFormattedItemText);
}

int32_t IsItemNull(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t original, int32_t* flag,
                   int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        const auto item = rfReportItem(report, {rows, row, column, original != 0});
        if (item.isDone())
            rfPut(flag, item.value.isNull());
        return int(item.result);
    });
}

int32_t GetItemStatus(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetItemStatus, row, column, rows);
}

int32_t SetItemStatus(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t status,
                      int32_t* result) {
    return rfSlotCalls(instance, result, rfSetItemStatus, row, column, rows, status);
}

int32_t SetItemValue(RFInstance* instance, int32_t type, int32_t row, int16_t column, int16_t rows, const void* value,
                     int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        const RFValueView view = viewOf(type, value);
        return value && view.isNull() ? int(RF_WRONG_TYPE) : rfReportSetItem(report, {rows, row, column}, view);
    });
}

int32_t SetItem(RFInstance* instance, int32_t type, int32_t row, int16_t column, const void* value, int32_t* result) {
    return SetItemValue(instance, type, row, column, RF_PRIMARY, value, result);
}

int32_t SetItemFromText(RFInstance* instance, int32_t row, int16_t column, int16_t rows, RFText text, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        return rfReportSetItemFromText(report, {rows, row, column}, text);
    });
}

int32_t SetItemNull(RFInstance* instance, int32_t row, int16_t column, int32_t* result) {
    return SetItemFromText(instance, row, column, RF_PRIMARY, nullptr, result);
}

int32_t SetItemDecimalFromText(RFInstance* instance, int32_t row, int16_t column, RFText text, int16_t rows,
                               int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        const RFDecimal value = RFDecimal::fromText(ShrTrim(rfHostText(text)));
        if (text && value.isNull())
            return RF_UNKNOWN;
        return rfReportSetItem(report, {rows, row, column},
                               text ? RFValueView::ofDecimal(value) : RFValueView(RFValueType::decimal));
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetItemLength(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t original,
                      int32_t* length) {
    return rfSlotMeasures(instance, length, rfGetItemLengthLong, row, column, rows, original);
}

int32_t GetItemLengthForWindow(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original,
                               int32_t* length) {
    return GetItemLength(rfControlReport(window), row, column, rows, original, length);
}

int32_t GetItemTextLengthEx(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t original,
                            int32_t* length) {
    return textLength(instance, {rows, row, column, original != 0}, length, rfReportPlainItemText);
}

int32_t GetItemTextLengthForWindow(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original,
                                   int32_t* length) {
    return GetItemTextLengthEx(rfControlReport(window), row, column, rows, original, length);
}

int32_t GetItemTextLength(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t original,
                          int32_t* length) {
    int32_t measured = 0;
    const bool hasReport =
        textLength(instance, {rows, row, column, original != 0}, &measured, rfReportItemText); // as GetItemText
    rfPut(length, measured);
    return hasReport ? std::min(measured, 0) : 0;
}

int32_t GetItemFormattedTextLength(RFInstance* instance, int32_t row, int16_t column, int16_t rows, int16_t original,
                                   int32_t* length) {
    return textLength(instance, {rows, row, column, original != 0}, length, rfReportFormattedItemText);
}

int32_t DecimalFromText(RFText text, RFDecimalValue* value, int32_t* isExact) {
    if (!text || !value)
        return 0;
    const std::u16string_view given = ShrTrim(text);
    const RFDecimal read = RFDecimal::fromText(given);
    *value = std::bit_cast<RFDecimalValue>(read);
    rfPut(isExact, !read.isNull() && decimalsOf(given) == decimalsOf(read.toText()));
    return 1;
}

int32_t DecimalToText(const RFDecimalValue* value, char16_t* buffer, int32_t* flag) {
    if (!value || !buffer)
        return 0;
    const RFValueView number = VmViewOf(*value);
    if (number.isNull())
        return 1;
    std::u16string text = number.decimal.toText();
    // An amount keeps its decimals, also those that are zero.
    if (const size_t scale = size_t(number.decimal.scale()); scale > 0) {
        if (text.find(u'.') == text.npos)
            text += u'.';
        text.resize(text.find(u'.') + 1 + scale, u'0');
    }
    rfCopyEndedToHost(text, buffer, RF_DECIMAL_LENGTH);
    rfPut(flag, 1);
    return 1;
}

} // namespace RFExternalFunctions
