/*
 * Reads and writes single items, each addressed by column, buffer and row. Column numbers below
 * kFirstComputedField lead to the stored rows; for the others the field's expression is evaluated
 * during the call. rfReportItem does this for the typed reads and for the texts, which differ in
 * the display format and in how they show a condition. Writes end in rfReportSetItem;
 * rfReportSetItemFromText first turns the text into a value of the column's type.
 */
#include "rf/api/items.h"

#include "rf/api/entry.h"
#include "rf/data/database/told_columns.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/expr/asking_pages.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/result_length.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"
#include "runtime/value/decimal_places.h"

#include <bit>

namespace {

// Gives the field that is addressed like a column; the result says what is wrong with the rest of the place.
const RFComputeGob* computedAt(RFRowframe& report, const RFItemPlace& place, RFItemResult& problem) {
    // Pages must be laid out before an expression that asks for them can be evaluated. The field
    // is looked up again afterwards, so that no pointer from before the layout is used.
    if (const RFComputeGob* asked = rfReportComputedField(report, place.column); asked && asked->expression)
        rfLayOutIfAskedForPages(report.instance, *asked->expression);
    const RFComputeGob* field = rfReportComputedField(report, place.column);
    const RFDataBuffer* rows = report.instance.columns->buffer(place.buffer);
    // The order matters: the row can be checked only when there is a buffer. Once the problem is
    // `done`, callers may use the field and its expression without another check.
    problem = !field || !field->expression    ? RFItemResult::noColumn
              : !rows                         ? RFItemResult::noBuffer
              : !rows->isRowNumber(place.row) ? RFItemResult::noRow
                                              : RFItemResult::done;
    return field;
}

// `take` gets the value while it is valid: it may point into the item.
int itemValue(RFRowframe& report, RFValueType type, const RFItemPlace& place, auto take) {
    // The table checks the type of a stored item itself. For a computed field this is done below,
    // after the evaluation, because only the value shows its type.
    if (place.column < kFirstComputedField) {
        const auto item = rfTableGetItemTyped(*report.instance.columns, type, place);
        if (item.isDone())
            take(rfWithColumnDecimals(*report.instance.columns, place.column, item.value));
        return int(item.result);
    }
    const auto item = rfReportItem(report, place);
    if (!item.isDone())
        return int(item.result);
    // Any numeric value serves a request for a number or a decimal, and any date or time type one
    // for a datetime. The type is checked before null, so a null text that is asked for as a
    // number gives wrongType and not isNull.
    if (rfIsDateTime(type) ? !rfIsDateTime(item.value.type()) : !rfIsNumeric(item.value.type()))
        return int(RFItemResult::wrongType);
    if (item.value.isNull())
        return int(RFItemResult::isNull);
    take(item.value.view());
    return int(RFItemResult::done);
}

// Refuses a null pointer before anything is evaluated. `*value` is written only when there is a
// value of a fitting type; on any other result the host's variable keeps what it had.
template <typename Value>
int getValue(RFRowframe& report, const RFItemPlace& place, RFValueType type, Value* value, auto read) {
    return value ? itemValue(report, type, place, [&](const RFValueView& item) { *value = read(item); })
                 : rfRefuse(RF_UNKNOWN, kNoPlace);
}

// The value as web pages show it: a condition is "true" or "false".
RFValue shownValue(const RFRowframe& report, int column, const RFValue& value) {
    const RFComputeGob* field = rfReportComputedField(report, column);
    // The type of the expression decides, because the value of a condition is held as a number. A
    // numeric expression that gives 1 therefore stays 1. Callers have already dealt with null,
    // which would otherwise be shown as a condition's text.
    const RFExprNode* const tree = field && field->expression ? field->expression->tree.get() : nullptr;
    if (!tree || tree->type != RFExprType::boolean)
        return value;
    return RFValueView::ofText(value.view().asNumber() == 1 ? u"true" : u"false");
}

} // namespace

RFValueView rfWithColumnDecimals(const RFColumnTable& table, int column, const RFValueView& value) {
    if (value.type != RFValueType::decimal || value.isNull() || !table.isColumn(column))
        return value;
    // Decimals are only added, never cut: 1.239 in a column with 2 decimals is returned as it is.
    const int decimals = table.columns[size_t(column)].scale;
    // Such a column keeps the decimals of each value.
    if (value.decimal.scale() >= decimals || decimals == kMostDecimalPlaces)
        return value;
    // The zeros are added in the text, which needs a point first. With 2 decimals, 7 becomes "7."
    // and then "7.00". With 4 decimals, 2.5 has its point at index 1, is extended to 1 + 1 + 4 = 6
    // characters and becomes "2.5000".
    std::u16string text = value.decimal.toText();
    if (text.find(u'.') == text.npos)
        text += u'.';
    text.resize(text.find(u'.') + 1 + size_t(decimals), u'0');
    return RFValueView::ofDecimal(RFDecimal::fromText(text));
}

RFItemAnswer<RFValue> rfReportItem(RFRowframe& report, const RFItemPlace& place) {
    const RFDataRows dataRows(report.instance);
    RFInstance& instance = report.instance;
    if (place.column < kFirstComputedField) {
        // This asks less for null than for a valid place. Only when the answer is done may the
        // next line use the buffer without a null check and count the row from 0.
        if (const auto isNull = rfTableIsItemNull(*instance.columns, place); !isNull.isDone())
            return isNull.result;
        return RFValue(instance.columns->buffer(place.buffer)->item(place.row - 1, place.column, place.original));
    }
    RFItemResult problem;
    const RFComputeGob* field = computedAt(report, place, problem);
    if (problem != RFItemResult::done)
        return problem;
    const RFProperty expression = field->expression; // host functions may replace it meanwhile
    // The row is counted from 0 here and from 1 in the place. `place.original` has no influence on
    // a computed field.
    return rfExprEvaluate(*expression, {instance, *instance.columns, place.row - 1, RFBufferKind(place.buffer)});
}

RFItemAnswer<std::u16string> rfReportItemText(RFRowframe& report, const RFItemPlace& place) {
    const RFDataRows dataRows(report.instance);
    if (place.column < kFirstComputedField)
        return rfTableGetItemString(*report.instance.columns, place);
    return rfReportFormattedItemText(report, place);
}

RFItemAnswer<std::u16string> rfReportPlainItemText(RFRowframe& report, const RFItemPlace& place) {
    if (place.column < kFirstComputedField)
        return rfReportItemText(report, place);
    const auto item = rfReportItem(report, place);
    // rfReportItem treats null as a value, but a text cannot tell null from empty, so null becomes
    // a result of its own.
    if (!item.isDone() || item.value.isNull())
        return item.isDone() ? RFItemResult::isNull : item.result;
    std::u16string text;
    // The empty pattern leaves out the field's display format. The value still goes through the
    // report's formats, unlike in rfReportExactItemText.
    report.instance.formats.format({}, shownValue(report, place.column, item.value), text);
    return text;
}

RFItemAnswer<std::u16string> rfReportExactItemText(RFRowframe& report, const RFItemPlace& place) {
    const auto item = rfReportItem(report, place);
    if (!item.isDone() || item.value.isNull())
        return item.isDone() ? RFItemResult::isNull : item.result;
    return shownValue(report, place.column, item.value).view().asText();
}

int rfReportItemLength(RFRowframe& report, const RFItemPlace& place) {
    if (place.column < kFirstComputedField) {
        const auto length = rfTableGetItemLength(*report.instance.columns, place);
        // The table reports noBuffer even when the buffer exists, so the buffer is looked up again
        // to note the reason that fits.
        if (length.result == RFItemResult::noBuffer)
            ShrNoteReason(report.instance.columns->buffer(place.buffer) ? kNoRows : kNoBuffer);
        return length.isDone() ? length.value : int(length.result);
    }
    const RFComputeGob* field = rfReportComputedField(report, place.column);
    // The length comes from the expression and not from a value. The row and the buffer of the
    // place are not looked at, so a wrong row is not reported here.
    return field && field->expression ? rfExprResultLength(*field->expression, *report.instance.columns)
                                      : int(RFItemResult::noColumn);
}

RFItemAnswer<std::u16string> rfReportFormattedItemText(RFRowframe& report, const RFItemPlace& place) {
    RFInstance& instance = report.instance;
    const auto item = rfReportItem(report, place);
    if (!item.isDone())
        return item.result;
    if (item.value.isNull())
        return RFItemResult::isNull;
    const RFDataGob* object = rfReportComputedField(report, place.column);
    // A column of the table takes its format from the object that shows it. It may have no such
    // object, and then there is no format.
    if (instance.columns->isColumn(place.column))
        object = instance.columns->columns[size_t(place.column)].object;
    const RFProperty format = object ? object->format : nullptr;
    // A format that is an expression is known for shown rows only.
    std::u16string pattern;
    // Row 3 of the primary buffer evaluates the format for row 2, counted from 0. In other buffers
    // a constant format is evaluated for row 0, since its result is the same for every row. A
    // format with an expression is skipped there, and the pattern stays empty.
    if (format && (place.buffer == RF_PRIMARY || format->isConstant())) {
        const int row = place.buffer == RF_PRIMARY ? place.row - 1 : 0;
        pattern = rfInstanceEvalStringProperty(instance, row, format);
    }
    std::u16string text;
    instance.formats.format(pattern, shownValue(report, place.column, item.value), text);
    return text;
}

int rfReportGetItem(RFRowframe& report, const RFItemPlace& place, double* value) {
    return getValue(report, place, RFValueType::number, value, [](const RFValueView& item) { return item.asNumber(); });
}

int rfReportGetItem(RFRowframe& report, const RFItemPlace& place, RFDecimalValue* value) {
    // The cast copies the bits and compiles only while both types have the same size, so a change
    // to either layout must be made in both.
    return getValue(report, place, RFValueType::decimal, value,
                    [](const RFValueView& item) { return std::bit_cast<RFDecimalValue>(item.asDecimal()); });
}

int rfReportGetItem(RFRowframe& report, const RFItemPlace& place, RFDateTimeValue* value) {
    return getValue(report, place, RFValueType::datetime, value, [](const RFValueView& item) {
        return std::bit_cast<RFDateTimeValue>(item.dateTime.withoutZone());
    });
}

int rfReportGetItemText(RFRowframe& report, const RFItemPlace& place, char16_t* buffer, int32_t capacity) {
    // A negative capacity would become a huge size_t below, so it must be refused first.
    if (!buffer || capacity <= 0)
        return rfRefuse(RF_UNKNOWN, kNoPlace);
    const auto text = rfReportItemText(report, place);
    // The copy is made before the result is looked at, so the buffer is also written when the item
    // could not be read.
    rfCopyEndedToHost(text.value, buffer, size_t(capacity));
    return int(text.result);
}

bool rfChangesSign(RFValueType column, const RFValueView& value) {
    if (value.isNull() || !rfIsNumeric(value.type))
        return false;
    // An unsignedLong column refuses -1, and a longInteger column refuses 3000000000, because it
    // is above 2147483647. Other column types are not checked.
    return column == RFValueType::unsignedLong ? value.asNumber() < 0
                                               : column == RFValueType::longInteger && value.asNumber() > INT32_MAX;
}

int rfReportSetItem(RFRowframe& report, const RFItemPlace& place, const RFValueView& value) {
    const RFColumnTable& table = *report.instance.columns;
    const RFDataBuffer* const rows = table.buffer(place.buffer);
    // This protects the access to `table.columns` below. A wrong place is not refused here but
    // passed on, so that rfTableSetItemTyped gives the result for it.
    const bool isItem = table.isColumn(place.column) && rows && rows->isRowNumber(place.row);
    if (isItem && rfChangesSign(table.columns[size_t(place.column)].type, value))
        return RF_WRONG_TYPE;
    return int(rfTableSetItemTyped(report.instance.columns->owner(), place, value));
}

int rfReportSetItemFromText(RFRowframe& report, const RFItemPlace& place, const char16_t* text) {
    const RFColumnTable& table = *report.instance.columns;
    if (!table.isColumn(place.column))
        return RF_NO_COLUMN;
    const RFColumnDef& column = table.columns[size_t(place.column)];
    // Checked before the null pointer, so an embedded object cannot be set to null this way
    // either.
    if (column.isBlob())
        return rfRefuse(RF_UNKNOWN, u"The column holds embedded objects, which no text can tell.");
    if (!text)
        return rfReportSetItem(report, place, RFValueView(column.type));
    if (rfIsDateTime(column.type) && shrNamesZone(text) && rfHasOtherClocks(report, place.column))
        return rfRefuse(RF_UNKNOWN, u"\"" + std::u16string(text) + u"\" is not valid for " + column.name + u": " +
                                        std::u16string(kRFOtherClocks) + u".");
    const auto [value, doubt] = shrReadPassed(text, column.type, report.instance.formats.region());
    const int result = value ? rfReportSetItem(report, place, *value) : RF_UNKNOWN;
    // Rounding does not make the call fail. With 2 decimals, 1.239 differs from its rounded 1.24,
    // so the item is set, the result stays 0 and only a doubt is told.
    if (result == 0 && column.type == RFValueType::decimal && !value->isNull() &&
        !(value->view().decimal.rounded(column.scale) == value->view().decimal))
        rfTellDoubt(report.instance, column.name + u" keeps " + ShrIntegerText(column.scale) +
                                         u" digits behind its point: \"" + std::u16string(text) + u"\" was rounded.");
    // Only a text that cannot be read or a wrong type gets this reason. For other failures, such
    // as a missing row, the text is not to blame.
    if (!value || result == RF_WRONG_TYPE)
        ShrNoteReason(u"\"" + std::u16string(text) + u"\" is no value of column " + column.name +
                          (doubt.empty() ? u"." : u": it can be " + doubt + u"."),
                      ShrFailureKind::rule);
    return result;
}
