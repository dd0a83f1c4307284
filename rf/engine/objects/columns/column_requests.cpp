/*
 * Finds columns and computed fields for hosts by name or number, and reads or changes a few of
 * their attributes. A border change becomes a request that rfModifyColumn hands to
 * rfInstanceModify, while a place in the tab order is written straight into the column object.
 * Numbers are checked against the column table before they index it, and refusals come back as
 * codes.
 */
#include "rf/engine/objects/columns/column_requests.h"

#include "include/rowframe.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/rows/current/current_item.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>
#include <utility>

int rfModifyColumn(RFRowframe& report, int column, std::u16string_view attribute, std::u16string_view value) {
    RFSyntaxWriter request(report.instance);
    // Column 3 with the attribute border and the value 2 is addressed as #3.border, so it works
    // for columns whatever they are called.
    request.quoted(u"#" + ShrIntegerText(column) + u"." + std::u16string(attribute), value);
    return rfInstanceModify(report.instance, request.result) ? RF_NO_EXPRESSION : 0;
}

int rfReportColumnNumber(const RFRowframe& report, std::u16string_view text) {
    // Without a tab, find gives npos and substr keeps the whole text.
    const std::u16string name = ShrLower(text.substr(0, text.find(u'\t')));
    // The name of a column wins over an object of the same name.
    if (const int number = report.instance.columns->numberOf(name))
        return number;
    const RFGob* object = report.FindObjectByName(name);
    if (!object)
        return 0;
    if (object->kind == RFObjectKind::compute)
        return static_cast<const RFComputeGob*>(object)->number;
    return object->kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(object)->column : 0;
}

const RFComputeGob* rfReportComputedField(const RFRowframe& report, int number) {
    const auto found = std::find_if(report.computedFields.begin(), report.computedFields.end(),
                                    [&](const RFComputeGob* field) { return field && field->number == number; });
    // Numbers below 1001 give null even if a field carries one, so a column number is not taken
    // for a computed field.
    return number < kFirstComputedField || found == report.computedFields.end() ? nullptr : *found;
}

int rfGetBorderStyle(RFRowframe& report, int column) {
    const RFColumnTable& table = *report.instance.columns;
    if (!table.isColumn(column))
        return RF_NO_COLUMN;
    const RFColumnGob* object = table.columns[size_t(column)].object;
    // A border can differ from row to row; the answer is that of the first row.
    return object ? object->GetBorderStyle(report.instance, kFirstRow) : RF_WRONG_TYPE;
}

int rfSetBorderStyle(RFRowframe& report, int column, int style) {
    constexpr int kLastBorderStyle = 6;
    if (style < 0 || style > kLastBorderStyle)
        return ShrNoteReason(u"Borders have the numbers 0 to 6."), RF_UNKNOWN;
    const RFColumnTable& table = *report.instance.columns;
    if (!table.isColumn(column))
        return RF_NO_COLUMN;
    return table.columns[size_t(column)].object ? rfModifyColumn(report, column, u"border", ShrIntegerText(style))
                                                : RF_WRONG_TYPE;
}

int rfSetTabOrder(RFRowframe& report, int column, int order) {
    // The place is kept as int16_t, so 32768 would not fit.
    if (order < 0 || order > INT16_MAX)
        return ShrNoteReason(u"Places in the tab order are numbers from 0 to 32767."), RF_UNKNOWN;
    const RFColumnTable& table = *report.instance.columns;
    if (report.instance.presentation == RFPresentation::crosstab || !table.isColumn(column))
        return RF_NO_COLUMN;
    RFColumnGob* object = table.columns[size_t(column)].object;
    if (!object)
        return RF_FAILED;
    const bool isLetter = report.instance.presentation == RFPresentation::richText; // its fields stand in any part
    if (!isLetter && (!object->band || object->band->kind != RFBandKind::detail))
        return RF_NO_COLUMN;
    // Hosts say 0 where the object holds kNotInTabOrder, so the value is translated on the way in
    // and back again on return.
    const int before = std::exchange(object->tabSequence, int16_t(order == 0 ? kNotInTabOrder : order));
    report.hasTabOrder = true;
    rfKeepToTabStops(report);
    return before == kNotInTabOrder ? 0 : before;
}

int64_t rfCurrentColumnForHost(const RFRowframe& report, bool asName) {
    const RFColumnGob* object = rfCurrentObject(report);
    if (!object || !asName)
        return rfCurrentColumn(report);
    const RFColumnDef& column = report.instance.columns->columns[size_t(object->column)];
    // Both names are strings that the report holds, so no temporary is involved; the address is
    // good only until that string changes or goes away.
    return std::bit_cast<int64_t>((object->name.empty() ? column.name : object->name).c_str());
}
