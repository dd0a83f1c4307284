/*
 * Sorts the rows by the field under a column heading and draws arrows on the headings that the
 * rows are sorted by. Both directions rest on the link between a heading and the named field below
 * it in the detail band. rfSortByHeading builds an order, sorts, and returns to the record the
 * user was on. The arrows keep no state of their own: rfPaintSortArrows derives them from the
 * order of the report whenever it paints.
 */
#include "rf/control/rows/heading_sort.h"

#include "platform/draw/text/text.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/data/patience.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/parts.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/people_order.h"
#include "rf/output/bands/reading.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <ranges>

namespace {

// The first match counts. Fields without a name are passed over, because the sort order refers to
// a field by its name.
const RFDataGob* fieldUnder(const RFRowframe& report, const RFGob& heading) {
    const auto& objects = report.detail->objects;
    const auto found = std::ranges::find_if(objects, [&](const auto& object) {
        return object->isField() && !object->name.empty() && rfHeadingOver(report, *object) == &heading;
    });
    return found == objects.end() ? nullptr : static_cast<const RFDataGob*>(found->get());
}

// People look for the largest or the smallest value: what has none comes last in both orders.
std::u16string emptyOnesLast(const RFInstance& instance, const std::u16string& name) {
    // The key for empty items is ascending whatever the direction of the field: 5, empty, 2
    // becomes 2, 5, empty or 5, 2, empty. It is added only if the column has an empty item, and a
    // name that is not a column of the table gets none.
    const RFColumnTable& table = *instance.columns;
    const int column = table.numberOf(name);
    const auto isEmpty = [&](int row) { return table.primary.item(row, column).isNull(); };
    const bool hasEmptyOnes = column > 0 && std::ranges::any_of(std::views::iota(0, table.primary.rowCount()), isEmpty);
    return hasEmptyOnes ? rfDirected(u"isnull(" + name + u")", false) : u"";
}

// The place of the arrow: beside the last line of the heading, on the side where the column has room, or else below it.
CVRect arrowPlace(RFInstance& instance, const RFTextGob& heading, const CVRect& place) {
    const CVSize arrow = rfZoomedMetric(instance, {9, 5}), air = rfZoomedMetric(instance, {4, 0});
    RFShownText buffer;
    const CVFont& font = heading.fontAt(instance, 0);
    const CVSize words = cvMeasureText(heading.GetText(instance, 0, buffer), place.width(), font, CVTextBit::wordBreak);
    const int alignment = rfInstanceEvalInteger(instance, 0, heading.alignment);
    // A single word can be wider than the heading, so the width is capped to keep the free room
    // from going below 0.
    const int free = place.width() - std::min(words.width, place.width());
    const int left = place.left + (alignment == RFAlignment::right    ? free
                                   : alignment == RFAlignment::center ? free / 2
                                                                      : 0);
    const int lines = place.top + words.height, beside = arrow.width + air.width;
    // At a zoom of 100 percent the arrow needs 9 + 4 = 13. In a heading at 100 that is 80 wide
    // with words of 50, 30 are free: the arrow stands at 154 behind words aligned left, or at 117
    // before words aligned right, which begin at 130. Centered words take the place below, since
    // an arrow on one side would make them look off center.
    if (free + (rfIsOpenGrid(instance) ? rfGridGap(instance) : 0) >= beside && alignment != RFAlignment::center)
        return CVRect::at(alignment == RFAlignment::right ? left - beside : left + words.width + air.width,
                          lines - (font.metrics().height + arrow.height) / 2, arrow.width, arrow.height);
    // Below the words the arrow may move up into the descent of the last line, but it must not
    // leave the header band.
    const int end = rfBandPlaces(instance).headers[rfHeaderPlace(*heading.band)].bottom;
    return CVRect::at(left + (place.width() - free - arrow.width) / 2,
                      std::min(place.top + words.height - font.metrics().descent, end - arrow.height), arrow.width,
                      arrow.height);
}

} // namespace

// Tells whether the heading has a field to sort by, whatever the present order is.
bool rfIsSortedBy(const RFRowframe& report, const RFGob& heading) {
    return fieldUnder(report, heading) != nullptr;
}

bool rfSortByHeading(RFRowframeCtrl& control, const RFGob& heading) {
    RFInstance& instance = control.instance();
    RFRowframe& report = *instance.report;
    const RFDataGob* field = fieldUnder(report, heading);
    if (!field || !rfAcceptTypedTexts(instance))
        return false;
    // Sorting again by the same heading turns the direction around.
    const bool isDescending = rfIsDescendingBy(instance, rfSortKeyOf(instance, field->name)) == false;
    // Has to be made before SetSort, so that it holds the earlier order.
    RFArrangement orderBefore(report);
    const std::u16string order = emptyOnesLast(instance, field->name) + rfDirected(field->name, isDescending);
    if (report.SetSort(rfOrderForPeople(report, order)) < 0)
        return false;
    // Row 1 can be current without the user having gone there, so it counts only if it was chosen
    // or modified. The id is taken before the sort, because row numbers no longer fit the same
    // records afterwards. An id of 0 means that no record is followed.
    const RFCurrentItem before = rfCurrentItem(report);
    const bool isChosen =
        before.row > 1 ||
        (before.row == 1 && (control.scrolling().isRowChosen() || instance.columns->primary.row(0).isModified()));
    const int32_t id = isChosen ? instance.columns->primary.row(before.row - 1).id : 0;
    const bool isSorted = orderBefore.tryOthers([&] {
        const RFPatience patience(instance, u"Sorting", report.RowCount());
        return report.Sort();
    }) >= 0;
    instance.stopIfEnded();
    // The result is true even if the sort failed: false is kept for a heading without a field,
    // typed input that was not accepted, or an order that was refused.
    if (!isSorted)
        return true;
    // The current record stays current, if the user has gone to one. In a new window the view stays at the beginning.
    const int row = id ? instance.columns->primary.FindRowById(id) + 1 : 0;
    if (row > 0 && rfGoToItem(report, {row, before.column, before.object}) == 0)
        control.scrolling().Navigate(RFNavigation::stay);
    instance.stopIfEnded();
    return true;
}

std::vector<RFSortedHeading> rfSortedHeadings(const RFInstance& instance) {
    std::vector<RFSortedHeading> headings;
    if (!rfFormHabits(instance).headingsSortRows() || instance.isQueryMode || instance.units.isPreview)
        return headings;
    // The outer loop over the keys puts the headings in the order of the sort keys. A key that
    // belongs to no field, such as one for empty items, adds no heading.
    for (const RFSortKey& key : rfShownOrder(instance))
        for (const auto& object : instance.report->detail->objects)
            if (object->isField() && key.key->source == rfSortKeyOf(instance, object->name))
                if (const RFTextGob* heading = rfHeadingOver(*instance.report, *object))
                    headings.push_back({heading, key.isDescending});
    return headings;
}

void rfPaintSortArrows(RFInstance& instance, CVDevice& device) {
    for (const auto& [heading, isDescending] : rfSortedHeadings(instance))
        for (const bool isSecondPane : {false, true}) {
            // A heading can be seen in both panes of a split window, so it may get an arrow in
            // each. Without a split the second pane is passed over.
            const std::optional<CVRect> place = rfInstanceGetObjectRect(instance, 0, *heading, isSecondPane);
            if (!place || !rfIsVisible(instance, *heading, 0) || (isSecondPane && instance.view.splitX == 0))
                continue;
            // The clip keeps the arrow of a partly scrolled heading inside its pane. The saved
            // state is restored after each round, or the clip of the first pane would cut off the
            // arrow in the second.
            const CVSavedState saved(device);
            device.clip(rfPaneRect(instance, isSecondPane));
            const int32_t color = rfInstanceEvalInteger(instance, 0, heading->color, kWindowTextColor);
            rfDrawArrow(device, arrowPlace(instance, *heading, *place), !isDescending, rfResolveColor(uint32_t(color)));
        }
}
