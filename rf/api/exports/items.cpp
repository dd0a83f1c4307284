// Exported functions: items, and the values of computed fields.
#include "rf/api/items.h"
#include "rf/api/entry.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/gen/pages/select_page.h"
#include "vm/call.h"

#include <algorithm>

// Lets a host read and write single items by window, row and column, read and set their status,
// and check the text of an expression. Reading calls go through atItems, which finds the report
// and turns away a select whose rows no page has taken yet. The typed setters each hand setValue a
// value type and a small function that makes a view of the host's value. Results and failures
// return through the same number, so a caller has to tell values from codes.
static_assert(sizeof(RFDateTimeValue) == sizeof(RFDateTime));
// A change to the size of one struct alone stops the build here, before host values could be
// misread.
static_assert(sizeof(RFDecimalValue) == sizeof(RFDecimal));

namespace {

// The rows of a select have no items before a page takes them.
template <typename Result>
Result atItems(RFWindow window, auto work) {
    // A failure has to fit the type of the result: a null pointer for calls that return text,
    // RF_UNKNOWN for calls that return a number.
    constexpr Result kUnknown = std::is_pointer_v<Result> ? Result() : Result(RF_UNKNOWN);
    return rfWithWindow<Result>(window, kUnknown, [&](RFRowframe& report) {
        // The refusal notes a reason as well, so work runs only on rows that can have items.
        return rfRowsOfSelect(report.instance) ? rfRefuse(kUnknown, kRFNoPageYet) : Result(work(report));
    });
}

// The type of the pointer alone picks the overload of rfReportGetItem, so the exported getters
// differ only in their signatures.
template <typename Value>
int16_t getValue(RFWindow window, const RFItemPlace& place, Value* value) {
    return atItems<int16_t>(window, [&](RFRowframe& report) { return rfReportGetItem(report, place, value); });
}

// Writes go to the primary rows alone, which is why the setters take no rows argument. The
// function make is called only with a pointer that is not null, so the makers may dereference it
// at once.
template <typename Value>
int16_t setValue(RFWindow window, int32_t row, int16_t column, RFValueType type, const Value* value, auto make) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        // A null pointer still needs a type, which is the only use of the type argument; with a
        // value, the view comes from make.
        const RFValueView view = value ? make(value) : RFValueView(type);
        // Infinity, or too large for an item.
        const bool isNoNumber = std::is_floating_point_v<Value> && value && view.isNull();
        // Without this case, a double holding infinity would reach the report as a null view and
        // look just like a host that passed no value. It gets wrongType instead, and the item is
        // not touched.
        return isNoNumber ? int(RFItemResult::wrongType) : rfReportSetItem(report, {RF_PRIMARY, row, column}, view);
    });
}

} // namespace

// Compiles the text against the names of this report and drops the result, so the same text can
// pass in one report and fail in another. Returns 0 for a valid expression.
int16_t rfExprValidate(RFWindow window, const char16_t* expression) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (!expression)
            return rfRefuse(RF_UNKNOWN, u"There is no expression.");
        std::u16string error;
        if (rfExprCompile(*report.instance.names, expression, RFExprKind::any, RFExprForm::whole, error))
            return 0;
        // The compiler's message comes first and the remark on this expression follows it in one
        // reason.
        ShrNoteReason(error + rfExprRemark(report.instance, expression));
        return RF_NO_EXPRESSION;
    });
}

// Only widens the capacity from 16 to 32 bits; all else happens in rfGetItemStringLong.
int16_t rfGetItemString(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int16_t capacity, int16_t rows,
                        int16_t original) {
    return rfGetItemStringLong(window, row, column, buffer, capacity, rows, original);
}

// Any original other than 0 asks for the original value. The capacity goes on unchecked to
// rfReportGetItemText together with the buffer.
int16_t rfGetItemStringLong(RFWindow window, int32_t row, int16_t column, char16_t* buffer, int32_t capacity,
                            int16_t rows, int16_t original) {
    return atItems<int16_t>(window, [&](RFRowframe& report) -> int {
        return rfReportGetItemText(report, {rows, row, column, original != 0}, buffer, capacity);
    });
}

int32_t rfGetItemLengthLong(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original) {
    return atItems<int32_t>(window, [&](RFRowframe& report) -> int {
        return rfReportItemLength(report, {rows, row, column, original != 0});
    });
}

// Caps the length at 32767. A text of 40000 characters would otherwise wrap to -25536 and look
// like a failure code. Codes lie below the cap and pass unchanged.
int16_t rfGetItemLength(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original) {
    return int16_t(std::min<int32_t>(rfGetItemLengthLong(window, row, column, rows, original), INT16_MAX));
}

// Either fills the host's buffer or makes a new text, depending on capacity and on what *text
// holds at the call.
int16_t rfGetItemStringEx(RFWindow window, int32_t row, int16_t column, char16_t** text, int32_t capacity, int16_t rows,
                          int16_t original) {
    if (!text || capacity < 0)
        return rfRefuse(RF_UNKNOWN, kNoPlace);
    // Both a capacity and a buffer are needed to write in place. With a capacity of 0, a pointer
    // already in *text is overwritten below, so the host must keep its own copy of it.
    if (capacity > 0 && *text)
        return rfGetItemStringLong(window, row, column, *text, capacity, rows, original);
    return atItems<int16_t>(window, [&](RFRowframe& report) -> int {
        const auto item = rfReportItemText(report, {rows, row, column, original != 0});
        // A capacity counts the ending zero: 10 allows 9 characters. A capacity of 0 takes the
        // whole text.
        const size_t longest = capacity > 0 ? size_t(capacity) - 1 : item.value.size();
        *text = item.isDone() ? rfNewHostText(std::u16string_view(item.value).substr(0, longest)) : nullptr;
        // The result is returned even when the text was shortened, and *text is null whenever the
        // item could not be read.
        return int(item.result);
    });
}

// Returns null both for a null item and for a failure; only the failure notes a reason.
char16_t* rfGetItemText(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t original) {
    return atItems<char16_t*>(window, [&](RFRowframe& report) -> char16_t* {
        const auto text = rfReportExactItemText(report, {rows, row, column, original != 0});
        if (text.isDone())
            return rfNewHostText(text.value);
        // A null item is a proper answer, so it must not leave a reason behind.
        return text.result == RFItemResult::isNull ? nullptr : rfRefuse(nullptr, rfReasonOfResult(int(text.result)));
    });
}

int16_t rfSetItemText(RFWindow window, int32_t row, int16_t column, const char16_t* value) {
    return atItems<int16_t>(window, [&](RFRowframe& report) {
        const int result = rfReportSetItemFromText(report, {RF_PRIMARY, row, column}, value);
        // RF_UNKNOWN is also what atItems gives for a window without a usable report, so a text
        // that cannot be set gets its own code.
        return result == RF_UNKNOWN ? int(RF_WRONG_TYPE) : result;
    });
}

int16_t rfGetItemDecimal(RFWindow window, int32_t row, int16_t column, RFDecimalValue* value, int16_t rows,
                         int16_t original) {
    return getValue(window, {rows, row, column, original != 0}, value);
}

int16_t rfGetItemDouble(RFWindow window, int32_t row, int16_t column, double* value, int16_t rows, int16_t original) {
    return getValue(window, {rows, row, column, original != 0}, value);
}

int16_t rfGetItemDateTime(RFWindow window, int32_t row, int16_t column, RFDateTimeValue* value, int16_t rows,
                          int16_t original) {
    return getValue(window, {rows, row, column, original != 0}, value);
}

// Column 0 means the row as a whole and gives its status; any other column tells whether that item
// is modified.
int16_t rfGetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows) {
    return atItems<int16_t>(window, [&](RFRowframe& report) -> int {
        const RFColumnTable& table = *report.instance.columns;
        if (column == 0) {
            const auto status = rfTableGetRowStatus(table, rows, row);
            // On failure the result code takes the place of the status.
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

// Together with rfSetItemReal, the only setter for which setValue can answer wrongType by itself,
// because only these two pass floating-point values.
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
                    [](const RFDateTimeValue* time) { return VmViewOf(*time); });
}

int16_t rfSetItemDecimal(RFWindow window, int32_t row, int16_t column, const RFDecimalValue* value) {
    return setValue(window, row, column, RFValueType::decimal, value,
                    [](const RFDecimalValue* number) { return VmViewOf(*number); });
}

// Column 0 sets the status of the row, any other column that of one item, just as rfGetItemStatus
// reads them.
int16_t rfSetItemStatus(RFWindow window, int32_t row, int16_t column, int16_t rows, int16_t status) {
    return atItems<int16_t>(window, [&](RFRowframe& report) {
        // The change and the notice below both go to the owner of the table.
        RFColumnTable& table = report.instance.columns->owner();
        const RFItemResult result = column == 0 ? rfTableSetRowStatus(table, rows, row, status)
                                                : rfTableSetColumnStatus(table, {rows, row, column}, status);
        // A failed call, or one for other rows than the primary ones, sends no notice.
        if (result == RFItemResult::done && rows == RF_PRIMARY) // expressions ask for the status of rows
            rfInstanceRowsChanged(table.instance, {RFRowsChange::itemChanged});
        return int(result);
    });
}
