/*
 * Places the buttons and pictures of a tree and finds the node under a point. Levels come from the
 * bands: a group band has its index, the detail the number of groups. Positions are first worked
 * out from the left and mirrored last, so painting and hit testing agree if both use these
 * methods. A click is offered to the report's own node first and then to a nested report, where
 * the same search starts again.
 */
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/objects/columns/column.h"

#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/hit_test.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>

namespace {

// In pixels of the screen at its usual zoom.
constexpr int kPictureSize = 16, kButtonSize = 9, kButtonMargin = 4;
constexpr int kAtTop = 1, kAtBottom = 2;

// Needs a tree. The product is formed in 64 bits and limited to 1048576 either way, so that a huge
// indent cannot overflow.
int32_t indentOf(const RFInstance& instance, int levels) {
    constexpr int64_t kFarthest = 1 << 20;
    return int32_t(std::clamp(int64_t(levels) * instance.report->tree->indent, -kFarthest, kFarthest));
}

CVRect squareAround(const RFInstance& instance, CVPoint centre, int pixels) {
    const CVSize size = rfZoomedMetric(instance, {pixels, pixels});
    return CVRect::at(centre.x - size.width / 2, centre.y - size.height / 2, size.width, size.height);
}

std::optional<RFTreeHit> ownNodeAt(RFInstance& instance, CVPoint point) {
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const RFBandPlaces places = rfBandPlaces(instance);
    std::optional<RFTreeHit> hit;
    if (!nodes || !places.rows.contains(point))
        return hit;
    // A point on the split position itself still belongs to the first pane.
    const bool isSecondPane = instance.view.splitX > 0 && point.x > instance.view.splitX;
    const int32_t x = point.x - rfInstanceReportToClientX(instance, 0, isSecondPane);
    const int32_t y = rfClientToStripY(instance, places, point.y);
    // A strip one pixel high is enough to find the band at the point.
    rfForEachStripBand(instance, y, y + 1, [&](const RFStripBand& band) {
        const RFTreeNodes::Node node = nodes->nodeOf(band.row, rfTreeLevelOf(*band.band));
        // A trailer has the level of its group, but no node is drawn or hit there.
        if (!node || band.band->kind == RFBandKind::groupTrailer)
            return;
        const CVRect button =
            rfTreeButtonRect(instance, rfInstanceTreeNodeButtonPos(instance, node->level, band.bottom - band.top));
        // The button is placed relative to its band, hence y - band.top. Nodes of the leaf level
        // have no button, and one pixel around it still counts as a hit.
        const bool isOnButton = node->level < nodes->leafLevel() && button.grown(1, 1).contains({x, y - band.top});
        hit.emplace(RFTreeHit{instance, *node, isOnButton});
    });
    return hit;
}

bool actInChild(RFInstance& parent, CVPoint point, const std::function<bool(const RFTreeHit&)>& act) {
    const RFHit hit = parent.report->nestedReports.empty() ? RFHit() : rfInstanceHitTest(parent, point);
    RFReportGob* object = rfAsNestedReport(hit.object);
    if (!object)
        return false;
    bool hasActed = false;
    // The view turns the child to one column after another until one of them acts or no column is
    // left. The point is passed on unchanged.
    if (const RFNestedView view(*object, hit.row, hit.rect); view)
        for (int column = 0; !hasActed && view.turnToColumn(column); ++column)
            hasActed = rfActOnTreeNodeAt(view.child(), point, act);
    // The action may have run any code, so this comes before object is used again.
    parent.stopIfEnded();
    // The child is asked for anew, because it may be gone after the action.
    if (const RFInstance* child = hasActed ? object->loadedChild() : nullptr)
        rfNestedChildChanged(*child);
    return hasActed;
}

} // namespace

// Gives -1 without a tree and for bands that belong to no level.
int rfTreeLevelOf(const RFBand& band) {
    const RFRowframe& report = *band.instance.report;
    if (report.tree && (band.kind == RFBandKind::groupHeader || band.kind == RFBandKind::groupTrailer))
        return band.index;
    return report.tree && band.kind == RFBandKind::detail ? int(report.groups.size()) : -1;
}

int32_t rfInstanceTreeIndentUnits(const RFInstance& instance, const RFUnits& units, int level) {
    const RFTree* tree = instance.report->tree.get();
    // Two picture widths plus one indent for each level, and one more with icons: level 2 with
    // icons and an indent of 50 gives 32 pixels in units plus 150.
    return tree && level >= 0 ? units.fromPixelsX(2 * kPictureSize) + indentOf(instance, level + tree->showsIcons) : 0;
}

bool rfIsMirrored(const RFInstance& instance) {
    const RFTree* tree = instance.report->tree.get();
    return tree && (tree->isRightToLeft || rfLayoutOf(instance).isWindowRightToLeft);
}

bool rfStartsAtRight(const RFInstance& instance, const RFColumnGob& column) {
    return column.flags.has(RFObjectFlag::rightToLeft) || rfIsMirrored(instance);
}

// With the right end at 500, x 20 and width 10 become 470, and mirroring again gives 20. The limit
// of a quarter of the range leaves callers room to add to the result.
int32_t rfMirroredX(const RFInstance& instance, int32_t x, int32_t width) {
    if (!rfIsMirrored(instance))
        return x;
    const RFView& view = instance.view;
    const int64_t right = std::max(view.width - view.marginLeft, instance.units.toPixelsX(instance.contentWidth));
    return int32_t(std::clamp<int64_t>(right - x - width, INT32_MIN / 4, INT32_MAX / 4));
}

CVPoint rfInstanceTreeNodeButtonPos(const RFInstance& instance, int level, int32_t bandHeight) {
    const int32_t x =
        instance.units.toPixelsX(indentOf(instance, level)) + rfZoomedMetric(instance, {kPictureSize, 1}).width;
    const int32_t button = rfZoomedMetric(instance, {1, kButtonSize}).height;
    const int32_t margin = rfZoomedMetric(instance, {1, kButtonMargin}).height;
    // Top and bottom need space for the margin. At usual zoom a band of 30 has (30 - 9) / 2 = 10,
    // more than 4, so the centre lies at 8 or 22; a band of 16 has 3 and gets its button in the
    // middle.
    const int alignment = margin < (bandHeight - button) / 2 ? instance.report->tree->buttonAlignment : 0;
    const int32_t y = alignment == kAtTop      ? margin + button / 2
                      : alignment == kAtBottom ? bandHeight - button / 2 - margin
                                               : bandHeight / 2;
    // The centre is a point, so it is mirrored with a width of 1.
    return {rfMirroredX(instance, x, 1), y};
}

CVRect rfTreeButtonRect(const RFInstance& instance, CVPoint centre) {
    return squareAround(instance, centre, kButtonSize);
}

CVRect rfTreePictureRect(const RFInstance& instance, CVPoint centre) {
    return squareAround(instance, centre, kPictureSize);
}

bool rfActOnTreeNodeAt(RFInstance& instance, CVPoint point, const std::function<bool(const RFTreeHit&)>& act) {
    const std::optional<RFTreeHit> hit = ownNodeAt(instance, point);
    // An action that returns false for the own node lets the nested report try.
    return (hit && act(*hit)) || actInChild(instance, point, act);
}
