#include "rf/engine/render/layout/nested_width.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/tree_geometry.h"

#include <algorithm>

namespace {

// A crosstab is as wide as its data make it, a grid that slides as its columns, a composite as its children.
bool hasOwnWidth(const RFReportGob& object, const RFInstance& child) {
    return child.presentation == RFPresentation::crosstab || child.presentation == RFPresentation::composite ||
           (rfIsGrid(child.presentation) && object.flags.has(RFObjectFlag::slideLeft));
}

bool showsWholeWidth(const RFReportGob& object, const RFInstance& child) {
    return object.designedBorder() != 0 || object.options.has(RFReportOption::showsBackground) ||
           rfFillsItsObject(child) || rfIsMirrored(child) || child.rowframe->settings.print.columns > 1;
}

void widenFor(RFInstance& parent, const RFReportGob& object, RFInstance& child, int32_t sheetWidth, int32_t left) {
    constexpr int32_t kFarthest = 1 << 24; // so that places and widths can be added, however deep
    int32_t x = std::clamp(object.GetUnitX(parent), -kFarthest, kFarthest);
    // What moves to the next sheet would leave an object of fixed width.
    const int32_t breaksAt = hasOwnWidth(object, child) ? sheetWidth : 0;
    rfNestedInheritSettings(child, parent);
    RFGridColumns* const grid = rfLayoutOf(child).gridColumns.get();
    const int32_t frame = GetBorderMetrics(parent, object.designedBorder()).left;
    const int32_t shift = grid ? grid->distanceToNextSheet(breaksAt, left + x, frame) : 0;
    rfLayoutOf(parent).shiftsOfReports[&object] = shift; // another report may have stood here
    x += shift;
    if (grid)
        grid->breakAtSheets(breaksAt, left + x, frame);
    rfInstanceFitNestedReportWidth(child, breaksAt, left + x);

    const int32_t right = parent.units.fromPixelsX(x + std::min(child.units.toPixelsX(child.contentWidth), kFarthest));
    parent.contentWidth =
        std::max(parent.contentWidth, hasOwnWidth(object, child) ? right : std::min(right, object.designedRight()));
}

} // namespace

bool rfFillsItsObject(const RFInstance& child) {
    return child.presentation == RFPresentation::graph || child.presentation == RFPresentation::ole;
}

int32_t rfNestedWidth(const RFReportGob& object, const RFInstance& child, int32_t defined) {
    constexpr int32_t kLastGridLine = 2;
    const int32_t own = hasOwnWidth(object, child) ? child.units.toPixelsX(child.contentWidth) : 0;
    return std::max(defined, own) + (rfIsGrid(child.presentation) ? kLastGridLine : 0);
}

int32_t rfRightOnPaper(RFInstance& parent, const RFGob& object) {
    const RFReportGob* nested = rfAsNestedReport(&object);
    const RFInstance* child = nested ? nested->loadedChild() : nullptr;
    const int32_t width = object.GetUnitWidth(parent);
    return object.GetUnitX(parent) + rfShiftOnPaper(parent, object) +
           (child ? rfNestedWidth(*nested, *child, width) : width);
}

void rfInstanceFitNestedReportWidth(RFInstance& parent, int32_t sheetWidth, int32_t left) {
    if (!parent.rowframe || parent.rowframe->nestedReports.empty())
        return;
    if (!rfLayoutOf(parent).gridColumns) // a grid has measured its columns, with their breaks
        parent.contentWidth = 0;
    parent.rowframe->forEachObject([&](const RFGob& object) {
        if (object.isLeftOut)
            return;
        const RFReportGob* nested = rfAsNestedReport(&object);
        RFInstance* child = nested ? nested->loadedChild() : nullptr;
        if (child)
            widenFor(parent, *nested, *child, sheetWidth, left);
        if (!child || showsWholeWidth(*nested, *child))
            object.widenContent(parent, object.designedBorder());
    });
}
