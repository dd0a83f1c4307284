// Where an element is seen, and which one is seen at a point.
#include "rf/control/accessible/element_order.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "rf/output/preview/preview.h"

namespace {

// The summary moves with the rows although its elements have no row. What scrolls is clipped to
// the area of the rows when its place is worked out.
bool scrollsDown(const RFElement& element) {
    return element.row >= 0 || element.object->band->kind == RFBandKind::summary;
}

// The visible elements of all bands that may reach into a part of the surface, those in front first.
template <typename Visit>
void forEachElementNear(RFInstance& instance, const CVRect& area, Visit visit) {
    const RFRowframe& report = *instance.report;
    const RFRowPass pass(*instance.columns);
    // The left edge of the area alone decides the pane, so an area should not reach across the
    // split.
    const bool isSecondPane = instance.view.splitX > 0 && area.left > instance.view.splitX;
    const auto lookInto = [&](const RFBand* band, int row = -1) {
        for (RFElement element : rfElementsOfBand(instance, band)) {
            // For a detail, the row passed in is the first of its line: place 1 on a line from row
            // 6 is row 7. Elements of bands outside the rows keep -1.
            if (rfComesWithRows(*band))
                element.row = row + (band->kind == RFBandKind::detail ? rfPlaceInLine(*element.object) : 0);
            // The last line may not be full: with 8 rows, three to a line, place 2 on the line
            // from row 6 would be row 8, which does not exist.
            if (element.row >= report.RowCount())
                continue;
            // Visible does not mean inside the area or on screen; the visitors test the rectangle
            // or isInView themselves.
            if (const RFElementPlace place = rfElementPlaceOnSurface(instance, element, isSecondPane); place.isVisible)
                visit(element, place);
        }
    };
    // The order from front to back matters, because offer() keeps the first element it gets unless
    // that is a group box.
    lookInto(report.foreground.get());
    for (const auto& header : report.headers)
        lookInto(header.get());
    const RFBandPlaces places = rfBandPlaces(instance);
    // Only the part of the area where rows are shown is looked up in the strip, so rows scrolled
    // beneath a header are not found there. The summary can only come from this step, as it is not
    // looked into separately.
    if (const CVRect rows = places.rows.intersected(area); !rows.isEmpty())
        rfForEachStripBand(instance, rfClientToStripY(instance, places, rows.top),
                           rfClientToStripY(instance, places, rows.top) + rows.height(),
                           [&](const RFStripBand& band) { lookInto(band.band, band.row); });
    lookInto(report.footer.get());
    lookInto(report.background.get());
}

// The first one that is offered; group boxes only where nothing else is.
void offer(std::optional<RFElement>& found, const RFElement& element) {
    // A group box gives way to whatever is offered next, even to another group box; anything else
    // stays.
    if (!found || found->object->kind == RFObjectKind::groupBox)
        found = element;
}

// The elements on the pages of a 3D view. They are found when a client asks.
struct OnPages {
    struct Entry {
        RFElement element;
        size_t sheet;
        CVRect rect; // in the window
        // Kept from the time the sheet was walked, because the row of a header or footer element
        // follows from the rows in view at that moment.
        int row;
    };
    // The arrangement that the entries were found for; empty until they are first found.
    std::optional<uint32_t> arrangement;
    std::vector<Entry> entries;
};

std::span<const OnPages::Entry> elementsOn(RF3DPageView& pages, RFInstance& instance) {
    OnPages& known = instance.states.of<OnPages>();
    const std::optional<uint32_t> arrangement = pages.arrangement();
    // Nothing is searched while a row pass is under way, so callers must ask before they open one
    // of their own.
    if (arrangement && arrangement != known.arrangement && !instance.columns->rows().isInPass()) {
        // Gathered apart and stored together with their arrangement once all sheets are done, so
        // the two always match.
        std::vector<OnPages::Entry> entries;
        pages.forEachSheet([&](size_t sheet) {
            forEachElementNear(instance, rfPaneRect(instance, false),
                               [&](const RFElement& element, const RFElementPlace& place) {
                                   // The place on the surface is turned into the bounds on this
                                   // sheet in the window. An element seen on several sheets gets
                                   // an entry for each.
                                   if (const CVRect rect = pages.scene().boundsOf(sheet, place.rect);
                                       place.isInView && !rect.isEmpty())
                                       entries.push_back({element, sheet, rect, place.row});
                               });
        });
        known = {arrangement, std::move(entries)};
    }
    // Entries of another arrangement are withheld rather than given with old places. The span
    // points into the remembered vector and holds only until that is replaced.
    return arrangement == known.arrangement ? known.entries : std::span<const OnPages::Entry>();
}

} // namespace

RFElementPlace rfElementPlaceOnSurface(RFInstance& instance, const RFElement& element, bool isSecondPane) {
    const int row = rfElementRow(instance, element);
    // Visibility within the line is asked with the row that the line starts with, while the
    // rectangle and the tree use the element's own row.
    const int line = element.object->band->kind == RFBandKind::detail ? RFStrip(instance).lineOf(row) : row;
    const std::optional<CVRect> rect = rfInstancePlaceOfObject(instance, row, *element.object, isSecondPane);
    // Without a rectangle only the row is filled in.
    if (!rect)
        return {.row = row};
    RFElementPlace place{.rect = *rect, .isSecondPane = isSecondPane, .row = row};
    // One pixel of height lets the tests for contained points and overlap succeed.
    if (element.object->isField() && rect->height() == 0) // as high as its text, which is empty, but heard
        ++place.rect.bottom;
    if (rfElementKind(instance, element) == RFElementKind::radioButton) {
        // All choices of a column share one object, so the rectangle is narrowed to the cell of
        // this choice. A choice beyond those laid out gets an empty one.
        const std::vector<RFChoice> choices = rfLayOutChoices(instance, *element.column(), row, *rect);
        place.rect = element.choice < std::ssize(choices) ? choices[size_t(element.choice)].cell : CVRect();
    }
    // Only bands that come with rows can be hidden by the tree; without a tree there are no nodes
    // to ask.
    const RFTreeNodes* nodes = rfComesWithRows(*element.object->band) ? RFTreeNodes::of(instance) : nullptr;
    place.isVisible = rfIsVisibleInLine(instance, *element.object, line) &&
                      (!nodes || nodes->isShown(row, rfTreeLevelOf(*element.object->band)));
    place.shown = rfPaneRect(instance, isSecondPane);
    // Without this, a row scrolled beneath the headers would still count as in view.
    if (scrollsDown(element))
        place.shown = place.shown.intersected(rfBandPlaces(instance).rows);
    place.isInView = place.rect.intersects(place.shown);
    return place;
}

int rfElementRow(const RFInstance& instance, const RFElement& element) {
    if (element.row >= 0)
        return element.row;
    // Elements without a row borrow one: the summary the last row, the footer the last in view,
    // others the first in view. With no rows the summary would get -1, which is raised to 0.
    const RFBandKind band = element.object->band->kind;
    return std::max(0, band == RFBandKind::summary  ? instance.report->RowCount() - 1
                       : band == RFBandKind::footer ? instance.view.lastRow
                                                    : instance.view.firstRow);
}

RFElementPlace rfFromSurfaceToWindow(RFRowframeCtrl& control, RFElementPlace place) {
    // Only a preview needs the conversion; elsewhere the place is passed on as it is.
    if (!rfPreviewOf(control.instance()))
        return place;
    const RFViewPoint corner(control.instance(), {});
    // The distance runs from the point to the window's corner, hence the minus signs below: a
    // distance of -40 means 40 pixels inside the window.
    const CVPoint from = corner.distanceFrom({place.rect.left, place.rect.top});
    const CVPoint to = corner.distanceFrom({place.rect.right, place.rect.bottom});
    const CVSize window = control.window()->pictureSize();
    const int least = place.rect.isEmpty() ? 0 : 1; // what is there is seen at any zoom
    // If zooming out puts both edges at 40, the right one becomes 41, so the element keeps a
    // pixel. An empty rectangle is not widened.
    place.rect = {-from.x, -from.y, std::max(-to.x, -from.x + least), std::max(-to.y, -from.y + least)};
    // Can only take the element out of view, never bring it in.
    place.isInView &= place.rect.intersects({0, 0, window.width, window.height});
    return place;
}

// In a split window, the place in the active pane, unless only the other pane shows the element.
RFElementPlace rfElementPlace(RFRowframeCtrl& control, const RFElement& element) {
    RFInstance& instance = control.instance();
    RF3DPageView* const pages = control.pageView();
    // Must come before the row pass below, because elementsOn does not search during a pass.
    const auto onPages = pages ? elementsOn(*pages, instance) : std::span<const OnPages::Entry>();
    const RFRowPass pass(*instance.columns);
    RFElementPlace place = rfElementPlaceOnSurface(instance, element, control.scrolling().isInSecondPane());
    if (pages) {
        // Finds the first sheet that shows the element. Without one, the element is not in view
        // and its rectangle is empty, but the row from the surface stays.
        const auto seen = std::ranges::find(onPages, element, &OnPages::Entry::element);
        place.isInView = seen != onPages.end();
        place.rect = place.isInView ? seen->rect : CVRect();
        place.row = place.isInView ? seen->row : place.row;
        return place;
    }
    // The other pane is taken only if it really shows the element; otherwise the place in the
    // active pane stays, though it is out of view.
    if (!place.isInView && instance.view.splitX > 0)
        if (const RFElementPlace other = rfElementPlaceOnSurface(instance, element, !place.isSecondPane);
            other.isInView)
            place = other;
    return rfFromSurfaceToWindow(control, place);
}

std::optional<RFElement> rfElementAt(RFRowframeCtrl& control, CVPoint inWindow) {
    RFInstance& instance = control.instance();
    if (const CVSize size = control.window()->pictureSize(); !CVRect{0, 0, size.width, size.height}.contains(inWindow))
        return std::nullopt;
    std::optional<RFElement> found;
    if (RF3DPageView* pages = control.pageView()) {
        const int sheet = pages->scene().sheetAt(inWindow);
        // The sheet under the point must match as well as the rectangle, since bounds of different
        // sheets may overlap in the window. A negative sheet number matches no entry.
        for (const OnPages::Entry& entry : elementsOn(*pages, instance))
            if (int(entry.sheet) == sheet && entry.rect.contains(inWindow))
                offer(found, entry.element);
        return found;
    }
    return rfElementOnSurface(instance, RFViewPoint(instance, inWindow).point());
}

std::optional<RFElement> rfElementOnSurface(RFInstance& instance, CVPoint point) {
    std::optional<RFElement> found;
    forEachElementNear(instance, CVRect::at(point.x, point.y, 1, 1),
                       [&](const RFElement& element, const RFElementPlace& place) {
                           // The search by area brings whole bands, so each rectangle is still
                           // tested against the point.
                           if (place.rect.contains(point))
                               offer(found, element);
                       });
    return found;
}
