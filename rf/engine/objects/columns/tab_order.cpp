/*
 * Answers where the tab key stops, in which order, and whether an object in a given row takes the
 * focus. The place in the order lies in different members by the kind of object, and sequenceOf is
 * the one spot that knows them; reading, setting and sorting all go through it. Whether something
 * is a stop depends on the definition and the report alone, while refusing the focus and being
 * seen are evaluated for the row. The last functions translate a data row into a line that shows
 * several rows side by side.
 */
#include "rf/engine/objects/columns/tab_order.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/focusable.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>

namespace {

// Null for the kinds of objects that the tab key knows nothing of.
int16_t* sequenceOf(RFGob& object) {
    switch (object.kind) {
    case RFObjectKind::column:
    case RFObjectKind::compute:
    case RFObjectKind::text:
        return &static_cast<RFTextualGob&>(object).tabSequence;
    case RFObjectKind::bitmap:
        return &static_cast<RFBitmapGob&>(object).tabSequence;
    case RFObjectKind::button:
        return &static_cast<RFButtonGob&>(object).tabSequence;
    case RFObjectKind::report:
        return &static_cast<RFReportGob&>(object).tabSequence;
    default:
        // Kinds without a case of their own take part by deriving from RFFocusable. A new kind
        // that does neither is silently left out of the tab order.
        auto* added = dynamic_cast<RFFocusable*>(&object);
        return added ? &added->placeInTabOrder() : nullptr;
    }
}

} // namespace

int rfTabSequence(const RFGob& object) {
    // The cast only lets reading and setting share sequenceOf; nothing is written through the
    // pointer here.
    const int16_t* sequence = sequenceOf(const_cast<RFGob&>(object));
    return sequence ? *sequence : kNotInTabOrder;
}

void rfSetTabSequence(RFGob& object, int16_t place) {
    if (int16_t* sequence = sequenceOf(object))
        *sequence = place;
}

bool rfIsTabStop(const RFGob& object) {
    const int sequence = rfTabSequence(object);
    // Both ends are excluded: 0 and kNotInTabOrder mean no stop. An object with a labelOriginal is
    // none either, whatever its number.
    return sequence > 0 && sequence < kNotInTabOrder && !object.labelOriginal;
}

// Only rows can be edited, and labels and nested reports cannot at all.
bool rfIsColumnStop(const RFInstance& instance, const RFGob& object) {
    return object.kind == RFObjectKind::column && rfIsTabStop(object) && object.band->kind == RFBandKind::detail &&
           instance.presentation != RFPresentation::label && !instance.isNestedChild;
}

bool rfIsWrittenInto(RFInstance& instance, const RFGob& object) {
    return rfIsColumnStop(instance, object) && !instance.units.isOnPaper() &&
           rfFormHabits(instance).fieldsKeepTheirHeight();
}

bool rfInstanceObjectDisabled(RFInstance& instance, const RFGob& object, int row) {
    const auto isOff = [&](const RFProperty& enabled) {
        // An object without the property is enabled, and nothing is evaluated for it.
        return enabled && rfInstanceEvalInteger(instance, row, enabled) == 0;
    };
    switch (object.kind) {
    case RFObjectKind::bitmap:
        return isOff(static_cast<const RFBitmapGob&>(object).enabled);
    case RFObjectKind::compute:
        return isOff(static_cast<const RFComputeGob&>(object).enabled);
    case RFObjectKind::text:
        return isOff(static_cast<const RFTextGob&>(object).enabled);
    case RFObjectKind::report:
        return isOff(static_cast<const RFReportGob&>(object).enabled);
    default:
        const auto* added = dynamic_cast<const RFFocusable*>(&object);
        return added && isOff(added->enabledProperty());
    }
}

// The database numbers a new row, whatever is typed there.
static bool isNumberedLater(const RFInstance& instance, const RFColumnGob& object, int row) {
    const RFColumnTable& table = *instance.columns;
    // isRow must stand before row, as the number may lie outside the buffer. In query mode the
    // column stays open, since no new row is being filled there.
    return table.columns[size_t(object.column)].flags.has(RFColumnFlag::identity) && !instance.isQueryMode &&
           rfFormHabits(instance).newNumbersAreClosed() && table.primary.isRow(row) && table.primary.row(row).isNew();
}

bool rfObjectRefusesFocus(RFInstance& instance, const RFGob& object, int row) {
    if (object.kind == RFObjectKind::column) {
        const auto& column = static_cast<const RFColumnGob&>(object);
        return isNumberedLater(instance, column, row) || rfInstanceEvalInteger(instance, row, column.protect) != 0;
    }
    // Buttons have their own test, which is why rfInstanceObjectDisabled need not know them.
    if (object.kind == RFObjectKind::button)
        return !static_cast<const RFButtonGob&>(object).isEnabled(instance, row);
    return rfInstanceObjectDisabled(instance, object, row);
}

bool rfObjectTakesFocus(RFInstance& instance, const RFGob& object, int row) {
    return !rfObjectRefusesFocus(instance, object, row) && rfObjectIsSeen(instance, object, row);
}

bool rfObjectIsSeen(RFInstance& instance, const RFGob& object, int row) {
    // In rich text the width is not asked, so an object without one can still count as seen there.
    const bool hasRoom = instance.presentation == RFPresentation::richText || object.GetWidth(instance, row) > 0;
    return hasRoom && rfIsVisible(instance, object, row);
}

std::vector<RFGob*> rfTabStops(const RFRowframe& report) {
    std::vector<RFGob*> columns, others;
    report.forEachBand([&](RFBand& band) {
        for (const auto& object : band.objects) {
            // A column with a tab place that cannot be edited, such as one in a header, falls
            // through both branches and is no stop at all.
            if (rfIsColumnStop(report.instance, *object))
                columns.push_back(object.get());
            else if (object->kind != RFObjectKind::column && rfIsTabStop(*object))
                others.push_back(object.get());
        }
    });
    // The order of the steps matters, because the last sort is stable and keeps what it finds
    // among equal places. With columns 3 and 1 and a button all at 10, the result is column 1,
    // column 3, button. An unstable sort would mix them.
    std::ranges::stable_sort(columns, {}, [](RFGob* object) { return static_cast<RFColumnGob*>(object)->column; });
    columns.insert(columns.end(), others.begin(), others.end());
    std::ranges::stable_sort(columns, {}, [](RFGob* object) { return rfTabSequence(*object); });
    return columns;
}

int rfRowInLine(const RFInstance& instance, int row) {
    if (instance.rowsPerDetail <= 1 || row < 0)
        return 0;
    // The end of a group ends its line, too: only the layout knows where the later lines begin.
    const bool asksLayout = !instance.report->groups.empty() && instance.columns->primary.isRow(row);
    // With three rows side by side, row 7 gives 7 % 3 = 1. If a group ends after row 3, the next
    // line begins at row 4, so row 5 gives 5 - 4 = 1, where the remainder would say 2. A row that
    // is not in the primary buffer goes by the remainder.
    return asksLayout ? row - instance.layout->lineOf(row) : row % instance.rowsPerDetail;
}

RFLineCell rfInstanceRowColumnToObject(const RFInstance& instance, int row, int column) {
    const RFColumnTable& table = *instance.columns;
    // With one row in a line the table's own object is the answer, tab stop or not, and the row
    // stays as it is. A number that is no column gives null.
    if (instance.rowsPerDetail <= 1 || row < 0 || !table.isColumn(column))
        return {row, table.isColumn(column) ? table.columns[column].object : nullptr};
    const int rowInLine = rfRowInLine(instance, row);
    for (RFGob* stop : rfTabStops(*instance.report)) {
        if (stop->kind != RFObjectKind::column)
            continue;
        auto* object = static_cast<RFColumnGob*>(stop);
        // With two rows side by side, row 5 is at place 1 of its line, so the answer is row 4 and
        // the object whose rowInDetail is 1. Adding the two gives row 5 again.
        if (object->column == column && object->rowInDetail == rowInLine)
            return {row - rowInLine, object};
    }
    return {row - rowInLine, nullptr};
}
