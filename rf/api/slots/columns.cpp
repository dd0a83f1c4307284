// Slots: columns and objects.
#include "rf/api/slots/adapters.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

namespace {

// Gives the host access to the columns and objects of a report. Many slots only pass their
// arguments to an exported function through rfSlotCalls or rfSlotAnswers, which take the host's
// result variable. The others read the column table directly and check the column number
// themselves. DescribeObject and DescribeColumn share writeObject, which puts the kind, the name
// and perhaps the column number into one text separated by tabs.
constexpr size_t kColumnTextLength = 256;

// If the buffer is too small, the name is cut, but not the number.
void writeObject(RFObjectKind kind, std::u16string_view name, int column, char16_t* buffer, size_t capacity) {
    const std::u16string head = ShrIntegerText(int(kind)) + u"\t";
    // Column 0 stands for no column, and then both the number and its tab are left out.
    const std::u16string tail = column ? u"\t" + ShrIntegerText(column) : u"";
    // One place is kept for the end mark. With a capacity of 256, a head of 2 characters and the
    // tail of column 12, which takes 3, the name may have 250. The capacity must be larger than
    // head, tail and end mark together.
    if (buffer)
        rfCopyEndedToHost(head + std::u16string(name.substr(0, capacity - 1 - head.size() - tail.size())) + tail,
                          buffer, capacity);
}

void writeColumn(const RFColumnTable& table, int column, char16_t* buffer, size_t capacity) {
    // The column is not checked here; callers must have made sure that it is in the table.
    const RFColumnDef& definition = table.columns[size_t(column)];
    // The name of the object on the report goes before the name in the table, unless it is empty.
    const bool hasOwnName = definition.object && !definition.object->name.empty();
    writeObject(definition.isBlob() && !definition.object ? RFObjectKind::tableBlob : RFObjectKind::column,
                hasOwnName ? definition.object->name : definition.name, column, buffer, capacity);
}

// For slots that set the result only after a failure.
int32_t tellsFailure(RFInstance* instance, int32_t* result, auto operation) {
    // The code is caught in a local first. This way a success leaves the host's variable
    // untouched, and only a negative code is copied to it.
    int32_t code = 0;
    const int32_t isDone = rfSlotAnswers(instance, &code, operation);
    if (code < 0)
        rfPut(result, code);
    return isDone;
}

} // namespace

namespace RFSemanticFunctions {

int32_t ResetColumnValues(RFInstance* instance, int16_t column, int32_t* result) {
    return rfSlotCalls(instance, result, rfResetColumnValues, column);
}

// The slot takes the index before the buffer, but the export takes it last, so the order changes
// on the way.
int32_t GetColumnValue(RFInstance* instance, int16_t column, int16_t index, char16_t* buffer, int16_t capacity,
                       int32_t* result) {
    return rfSlotCalls(instance, result, rfGetColumnValue, column, buffer, capacity, index);
}

int32_t SetColumnValue(RFInstance* instance, int16_t column, RFText value, int16_t index, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetColumnValue, column, value, index);
}

int32_t GetColumnValidation(RFInstance* instance, int16_t column, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetColumnValidation, column, buffer, capacity);
}

int32_t SetColumnValidation(RFInstance* instance, int16_t column, RFText rule, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetColumnValidation, column, rule);
}

int32_t SetColumnFormat(RFInstance* instance, int16_t column, RFText format, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetColumnFormat, column, format);
}

int32_t Position(RFInstance* instance, RFText object, RFText band, int16_t toFront, int32_t* result) {
    return rfSlotCalls(instance, result, rfPosition, object, band, toFront);
}

// The buffer comes as a pointer to a pointer, and either may be null. There is no result variable,
// so what the export returns is dropped.
int32_t GetColumnFormat(RFInstance* instance, int16_t column, char16_t* const* buffer, int16_t capacity) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        rfGetColumnFormat(rfHandleOf(report.instance), column, buffer ? *buffer : nullptr, capacity);
    });
}

// Two answers come back: result is 0 if the question could be answered, and flag then tells
// whether the column has any code values. With a rich text report or a bad column the flag is not
// touched.
int32_t HasCodeTable(RFInstance* instance, int16_t column, int32_t* flag, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        const RFColumnTable& table = *report.instance.columns;
        if (report.instance.presentation == RFPresentation::richText)
            return RF_UNKNOWN;
        if (!table.isColumn(column))
            return RF_NO_COLUMN;
        rfPut(flag, !table.columns[size_t(column)].values.empty());
        return 0;
    });
}

int32_t GetBorderStyle(RFInstance* instance, int16_t column, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfGetBorderStyle(report, column); });
}

int32_t SetBorderStyle(RFInstance* instance, int16_t column, int16_t style, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfSetBorderStyle(report, column, style); });
}

int32_t SetColumnTabOrder(RFInstance* instance, int16_t column, int16_t order, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfSetTabOrder(report, column, order); });
}

int32_t GetTabOrder(RFInstance* instance, RFText name, int16_t* order, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        const RFGob* object = report.FindObjectByName(ShrLower(rfHostText(name)));
        if (!object || object->kind != RFObjectKind::column)
            return RF_UNKNOWN;
        const int place = rfTabSequence(*object);
        // The internal mark for an object outside the tab order is shown to the host as 0.
        rfPut(order, place == kNotInTabOrder ? 0 : place);
        return 0;
    });
}

// Objects are searched first, and the column table only if no object has the name, so columns that
// are not on the report can be described too. The buffer must hold RF_PLACE_LENGTH characters.
int32_t DescribeObject(RFInstance* instance, RFText name, char16_t* buffer, int32_t* result) {
    return tellsFailure(instance, result, [&](RFRowframe& report) -> int {
        if (const RFGob* object = report.FindObjectByName(ShrLower(rfHostText(name)))) {
            // Only a column object carries a number, and the check of the kind is what makes the
            // cast valid.
            const int column =
                object->kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(object)->column : 0;
            writeObject(object->kind, object->name, column, buffer, RF_PLACE_LENGTH);
            return 0;
        }
        // A null or empty name is not looked up in the table; it counts as not found.
        const int column = name && *name ? report.instance.columns->numberOf(name) : 0;
        if (column == 0)
            return RF_UNKNOWN;
        writeColumn(*report.instance.columns, column, buffer, RF_PLACE_LENGTH);
        return 0;
    });
}

int32_t DescribeColumn(RFInstance* instance, int16_t column, char16_t* buffer, int32_t* result) {
    return tellsFailure(instance, result, [&](RFRowframe& report) -> int {
        const RFColumnTable& table = *report.instance.columns;
        // A number outside the table gives RF_NO_COLUMN, while one inside it that is no column
        // gives RF_UNKNOWN. The range check must come first, since writeColumn uses the number as
        // an index.
        if (column < 0 || column >= table.count())
            return RF_NO_COLUMN;
        if (!table.isColumn(column))
            return RF_UNKNOWN;
        writeColumn(table, column, buffer, kColumnTextLength);
        return 0;
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

// Returns 1 in every case, even without a live report, so the host can judge only by the column
// number.
int32_t GetColumnNumber(RFInstance* instance, RFText name, int16_t* column) {
    rfSlotAnswers(
        instance, column, [&](RFRowframe& report) { return rfReportColumnNumber(report, rfHostText(name)); }, 0);
    return 1;
}

int32_t GetColumnType(RFInstance* instance, int16_t column, int32_t* type) {
    return rfSlotGives(instance, type,
                       [&](RFRowframe& report) { return rfGetColumnType(rfHandleOf(report.instance), column); });
}

int32_t GetColumnCount(RFInstance* instance, int16_t* count, int32_t* code) {
    rfPut(code, rfLiveReport(instance) ? 0 : RF_NOT_AVAILABLE);
    // Entry 0 of the table is not counted: a table with 6 entries has the columns 1 to 5.
    return rfSlotGives(instance, count, [&](RFRowframe& report) { return report.instance.columns->count() - 1; });
}

// A column out of range leaves the name untouched, and the return value does not show it. The
// pointer leads into the table itself, so it is good only while that entry stays unchanged.
int32_t GetColumnName(RFInstance* instance, int16_t column, const char16_t** name) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const RFColumnTable& table = *report.instance.columns;
        if (column >= 1 && column < table.count())
            rfPut(name, table.columns[size_t(column)].name.c_str());
    });
}

int32_t GetColumnFormatLength(RFInstance* instance, int16_t column, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetColumnFormatLength, column);
}

int32_t GetColumnValidationLength(RFInstance* instance, int16_t column, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetColumnValidationLength, column);
}

int32_t GetColumnValueLength(RFInstance* instance, int16_t column, int16_t index, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetColumnValueLength, column, index);
}

} // namespace RFExternalFunctions
