/*
 * Finds how wide nested reports really are and where they stand when the parent's paper continues
 * on sheets side by side. The left edge is handed down from parent to child in pixels, and a grid
 * gets its column breaks from it. Right edges are turned back into report units and widen the
 * parent's contentWidth. Before rows have places the width is guessed from the design; afterwards
 * it is taken from the stored places, so the nested reports must be laid out before the fit.
 */
#include "rf/engine/render/layout/nested_width.h"

#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>

namespace {

// A crosstab is as wide as its data make it, a grid that slides as its columns, a composite as its children.
bool hasOwnWidth(const RFReportGob& object, const RFInstance& child) {
    return child.presentation == RFPresentation::crosstab || child.presentation == RFPresentation::composite ||
           (rfIsGrid(child.presentation) && object.flags.has(RFObjectFlag::slideLeft));
}

// Here the designed extent counts even when the child is narrower, because a border, a background
// or the columns need it.
bool showsWholeWidth(const RFReportGob& object, const RFInstance& child) {
    return object.designedBorder() != 0 || object.options.has(RFReportOption::showsBackground) ||
           rfFillsItsObject(child) || rfIsMirrored(child) || child.report->settings.print.columns > 1;
}

// low enough to add places and widths of deeply nested reports without an overflow
constexpr int32_t kFarthest = 1 << 24;

// In pixels, before the edge of a sheet moves the object to the next one.
int32_t leftOf(RFInstance& parent, const RFReportGob& object, int row) {
    const bool slides = object.flags.has(RFObjectFlag::slideLeft);
    const int32_t x = slides ? rfLayoutOf(parent).sliding.slideLeftX(object, row) : object.GetUnitX(parent);
    return std::clamp(x, -kFarthest, kFarthest);
}

// A width of 0 means that nothing moves to another sheet. A nested parent passes on what
// rfNestedStandOnSheets stored for it; otherwise the sheet is the view without its left margin, at
// least 1 so that it is not mistaken for 0.
RFAcrossSheets sheetsOf(const RFInstance& instance) {
    if (instance.isNestedChild)
        return rfLayoutOf(instance).acrossSheets;
    const bool staysOnOneSheet =
        instance.report->settings.print.columns > 1 || instance.presentation == RFPresentation::label;
    const int32_t width = std::max(instance.view.width - instance.view.marginLeft, 1);
    return {instance.units.isOnPaper() && !staysOnOneSheet ? width : 0, 0};
}

// In report units.
int32_t rightOf(const RFInstance& parent, const RFReportGob& object, const RFInstance& child,
                const RFNestedPlace& place) {
    const int32_t width = std::min(child.units.toPixelsX(place.contentWidth), kFarthest);
    const int32_t right = parent.units.fromPixelsX(place.across.left + width);
    // A child without a width of its own is cut off at the object: if its content reaches 620 and
    // the object ends at 500, the result is 500. A crosstab would keep 620.
    return hasOwnWidth(object, child) ? right : std::min(right, object.designedRight());
}

// No row is known here, so the designed left edge is used and the grid's sheet breaks are removed.
// The guess for the child comes back to this function for its own nested reports, down to the
// deepest.
int32_t rightInOnePiece(RFInstance& parent, const RFReportGob& object, RFInstance& child) {
    rfNestedInheritSettings(child, parent);
    if (RFGridColumns* const grid = rfLayoutOf(child).gridColumns.get())
        grid->breakAtSheets(0);
    rfInstanceGuessNestedReportWidth(child);
    RFNestedPlace place;
    place.across.left = std::clamp(object.GetUnitX(parent), -kFarthest, kFarthest);
    place.contentWidth = child.contentWidth;
    return rightOf(parent, object, child, place);
}

template <typename Right>
void widenByObjects(RFInstance& parent, Right rightOfChild) {
    if (!parent.report || parent.report->nestedReports.empty())
        return;
    // Starting from 0 lets the width shrink again when the children have become narrower.
    if (!rfLayoutOf(parent).gridColumns) // the width of a grid was calculated with its columns
        parent.contentWidth = 0;
    parent.report->forEachObject([&](const RFGob& object) {
        if (object.isLeftOut)
            return;
        const RFReportGob* nested = rfAsNestedReport(&object);
        RFInstance* child = nested ? nested->loadedChild() : nullptr;
        if (child)
            parent.contentWidth = std::max(parent.contentWidth, rightOfChild(*nested, *child));
        // Ordinary objects and children that are not loaded count with their designed extent. A
        // loaded child that ends before its object does not, unless the whole object shows.
        if (!child || showsWholeWidth(*nested, *child))
            object.widenContent(parent, object.designedBorder());
    });
}

} // namespace

bool rfFillsItsObject(const RFInstance& child) {
    return child.presentation == RFPresentation::graph || child.presentation == RFPresentation::ole;
}

// The content can widen the object but not narrow it: a crosstab of 420 in an object of 300 gives
// 420, and a grid that stays within 300 gives 302.
int32_t rfNestedWidth(const RFReportGob& object, const RFInstance& child, int32_t defined) {
    constexpr int32_t kLastGridLine = 2;
    const int32_t own = hasOwnWidth(object, child) ? child.units.toPixelsX(child.contentWidth) : 0;
    return std::max(defined, own) + (rfIsGrid(child.presentation) ? kLastGridLine : 0);
}

// With sheets of 1000, a parent at 200 and the object at 700 in it, the child begins at 900. If
// the grid then asks for a shift of 100, the child stores 1000, and the caller gets 800, counted
// from the parent, with the shift.
RFNestedPlace::Across rfNestedStandOnSheets(RFInstance& parent, const RFReportGob& object, int row, RFInstance& child) {
    RFAcrossSheets sheets = sheetsOf(parent);
    const int32_t before = sheets.left;
    sheets.left += leftOf(parent, object, row);
    // Columns that move to the next sheet would be outside of an object with a fixed width.
    if (!hasOwnWidth(object, child))
        sheets.width = 0;
    int32_t shift = 0;
    if (RFGridColumns* const grid = rfLayoutOf(child).gridColumns.get()) {
        const int32_t frame = GetBorderMetrics(parent, object.designedBorder()).left;
        shift = grid->distanceToNextSheet(sheets.width, sheets.left, frame);
        // The breaks must be set with the shifted edge, or the columns would be divided as if the
        // grid still stood on the sheet before.
        grid->breakAtSheets(sheets.width, sheets.left + shift, frame);
        grid->turnToSheet(rfNestedOwner(parent).view.sheetAcross);
    }
    sheets.left += shift;
    rfLayoutOf(child).acrossSheets = sheets;
    return {sheets.left - before, shift};
}

int32_t rfRightOnPaper(RFInstance& parent, const RFGob& object, int row) {
    const RFReportGob* nested = rfAsNestedReport(&object);
    const RFNestedRowEntry* entry = nested ? rfNestedFindRowEntry(*nested, rfNestedRowFor(*nested, row)) : nullptr;
    // Without a finished layout there is no real width, so the designed one is used with the shift
    // on paper.
    if (entry && entry->place.generation > 0)
        return parent.units.toPixelsX(rightOf(parent, *nested, *nested->loadedChild(), entry->place));
    return object.GetUnitX(parent) + rfShiftOnPaper(parent, object) + object.GetUnitWidth(parent);
}

int32_t rfNestedRightmost(const RFInstance& parent, const RFReportGob& object) {
    const RFInstance* const child = object.loadedChild();
    int32_t right = 0;
    // Rows whose nested report has no height are passed over, so an empty one does not widen the
    // parent. A child that is not loaded gives 0.
    for (int row = 0; child && row < rfLayoutOf(parent).rowsPlaced(); ++row)
        if (const RFNestedRowEntry* entry = rfNestedFindRowEntry(object, row); entry && entry->place.height > 0)
            right = std::max(right, rightOf(parent, object, *child, entry->place));
    return right;
}

void rfNestedMeasureWidths(RFInstance& parent, const RFBand& band, int row) {
    for (const auto& object : band.objects) {
        RFReportGob* nested = rfAsNestedReport(object.get());
        const RFInstance* child = nested ? nested->child() : nullptr;
        // The height is not needed here. The call is made because the layout behind it stores the
        // content width in the row's place.
        if (child && hasOwnWidth(*nested, *child) && rfIsVisibleInLine(parent, *nested, row))
            rfNestedHeight(*nested, row);
    }
}

void rfInstanceFitNestedReportWidth(RFInstance& parent) {
    widenByObjects(parent,
                   [&](const RFReportGob& object, const RFInstance&) { return rfNestedRightmost(parent, object); });
}

void rfInstanceGuessNestedReportWidth(RFInstance& parent) {
    widenByObjects(
        parent, [&](const RFReportGob& object, RFInstance& child) { return rightInOnePiece(parent, object, child); });
}
