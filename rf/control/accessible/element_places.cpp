// Where an element is seen, and which one is seen at a point.
#include "rf/control/accessible/element_order.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/common/rows/row_changes.h"
#include "rf/engine/common/tree/tree_nodes.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/expr/evaluation_row.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/choice_item.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/output/preview/preview.h"

namespace {

bool scrollsDown(const RFElement& element) {
    return element.row >= 0 || element.object->band->kind == RFBandKind::summary;
}

// On the surface, which in print preview is the sheet.
RFElementPlace placeInPane(RFInstance& instance, const RFElement& element, bool isSecondPane) {
    const int row = rfElementRow(instance, element);
    const int line = element.object->band->kind == RFBandKind::detail ? RFStrip(instance).lineOf(row) : row;
    const RFEvaluationRow evaluation(instance, row);
    const std::optional<CVRect> rect = rfInstancePlaceOfObject(instance, row, *element.object, isSecondPane);
    if (!rect)
        return {};
    RFElementPlace place{*rect, isSecondPane};
    if (rfElementKind(instance, element) == RFElementKind::radioButton) {
        const std::vector<RFChoice> choices = rfLayOutChoices(instance, *element.column(), row, *rect);
        place.rect = element.choice < std::ssize(choices) ? choices[size_t(element.choice)].cell : CVRect();
    }
    place.isVisible = rfIsVisibleInLine(instance, *element.object, line) &&
                      (element.object->band->kind != RFBandKind::detail || rfTreeIsRowShown(instance, row));
    const CVRect pane = rfPaneRect(instance, isSecondPane);
    place.isInView = place.rect.intersects(scrollsDown(element) ? pane.intersected(rfBandPlaces(instance).rows) : pane);
    return place;
}

// Group boxes only where nothing else is.
std::optional<RFElement> findInBand(RFInstance& instance, const RFBand* band, int row, CVPoint point) {
    const bool isSecondPane = instance.view.splitX > 0 && point.x > instance.view.splitX;
    std::optional<RFElement> box;
    for (RFElement element : rfElementsOfBand(instance, band)) {
        if (rfComesWithRows(*band))
            element.row = row + (band->kind == RFBandKind::detail ? rfPlaceInLine(*element.object) : 0);
        if (element.row >= instance.rowframe->RowCount())
            continue;
        const RFElementPlace place = placeInPane(instance, element, isSecondPane);
        if (!place.isVisible || !place.rect.contains(point))
            continue;
        if (element.object->kind != RFObjectKind::groupBox)
            return element;
        box = element;
    }
    return box;
}

} // namespace

int rfElementRow(const RFInstance& instance, const RFElement& element) {
    if (element.row >= 0)
        return element.row;
    const RFBandKind band = element.object->band->kind;
    return std::max(0, band == RFBandKind::summary  ? instance.rowframe->RowCount() - 1
                       : band == RFBandKind::footer ? instance.view.lastRow
                                                    : instance.view.firstRow);
}

// Of two panes the one that is worked in, unless only the other one shows it.
RFElementPlace rfElementPlace(RFRowframeCtrl& control, const RFElement& element) {
    RFInstance& instance = control.instance();
    const RFRowPass pass(*instance.columns);
    RFElementPlace place = placeInPane(instance, element, control.scrolling().isInSecondPane());
    if (!place.isInView && instance.view.splitX > 0)
        if (const RFElementPlace other = placeInPane(instance, element, !place.isSecondPane); other.isInView)
            place = other;
    if (rfPreviewOf(instance)) {
        const RFViewPoint corner(instance, {});
        const CVPoint from = corner.distanceFrom({place.rect.left, place.rect.top});
        const CVPoint to = corner.distanceFrom({place.rect.right, place.rect.bottom});
        const CVSize window = control.window()->pictureSize();
        place.rect = {-from.x, -from.y, -to.x, -to.y};
        place.isInView &= place.rect.intersects({0, 0, window.width, window.height});
    }
    return place;
}

std::optional<RFElement> rfElementAt(RFRowframeCtrl& control, CVPoint inWindow) {
    RFInstance& instance = control.instance();
    const RFRowframe& report = *instance.rowframe;
    if (const CVSize size = control.window()->pictureSize(); !CVRect{0, 0, size.width, size.height}.contains(inWindow))
        return std::nullopt;
    const RFRowPass pass(*instance.columns);
    const RFViewPoint seen(instance, inWindow);
    std::optional<RFElement> found;
    const auto lookInto = [&](const RFBand* band, int row = -1) {
        if (!found)
            found = findInBand(instance, band, row, seen.point());
    };
    lookInto(report.foreground.get());
    for (const auto& header : report.headers)
        lookInto(header.get());
    if (const RFBandPlaces places = rfBandPlaces(instance); places.rows.contains(seen.point())) {
        const int32_t y = rfClientToStripY(instance, places, seen.point().y);
        rfForEachStripBand(instance, y, y + 1, [&](const RFStripBand& band) { lookInto(band.band, band.row); });
    }
    lookInto(report.footer.get());
    lookInto(report.background.get());
    return found;
}
