/*
 * Works out where the elements of a report stand in the window, and which element is at a point,
 * at any depth of nesting. A nested report owns its parent and asks it for the frame of its own
 * object, which its view is laid into. Places are found on the surface first, clipped by the frame
 * of the parent's object level by level, and only then turned into window coordinates. Points go
 * the opposite way.
 */
#include "rf/control/accessible/element_report.h"

#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/preview/preview.h"

namespace {

// Objects of a line of several rows are asked with its first one.
int lineOf(const RFInstance& instance, const RFElement& element) {
    const int row = rfElementRow(instance, element);
    return element.object->band->kind == RFBandKind::detail ? RFStrip(instance).lineOf(row) : row;
}

} // namespace

// Members are set in the order of their declaration: `m_control` is read from `parent` before that
// is moved away, and `m_frame` has to use `m_parent`.
RFElementReport::RFElementReport(std::unique_ptr<RFElementReport> parent, const RFElement& object)
    : m_control(parent->m_control), m_parent(std::move(parent)), m_frame(m_parent->onSurface(object)) {
    m_view = std::make_unique<RFNestedView>(*rfAsNestedReport(object.object), lineOf(m_parent->instance(), object),
                                            m_frame.rect);
    // Only an open nested report is turned to a column. Otherwise `m_isOnPage` is false, and
    // `onSurface` gives its elements empty rectangles.
    m_isOnPage = isOpen() && m_view->turnToColumn(0);
    m_frame.shown = m_frame.shown.intersected(m_view->area());
}

std::optional<int> rfNestedRowCount(const RFElementReport& parent, const RFElement& object) {
    const RFNestedReport nested(*rfAsNestedReport(object.object), lineOf(parent.instance(), object));
    return nested ? std::optional(nested.child().report->RowCount()) : std::nullopt;
}

RFInstance& RFElementReport::instance() const {
    return m_parent ? m_view->child() : m_control.instance();
}

RFElementPlace RFElementReport::onSurface(const RFElement& element) const {
    const bool isSecondPane = !m_parent && m_control.scrolling().isInSecondPane();
    RFElementPlace place = rfElementPlaceOnSurface(instance(), element, isSecondPane);
    if (!m_parent)
        return place;
    place.rect = m_isOnPage ? place.rect : CVRect();
    place.shown = place.shown.intersected(m_frame.shown);
    place.isVisible &= m_frame.isVisible;
    place.isInView &= m_frame.isInView && place.rect.intersects(place.shown);
    return place;
}

RFElementPlace RFElementReport::place(const RFElement& element) const {
    if (!m_parent)
        return rfElementPlace(m_control, element);
    RFElementPlace place = rfFromSurfaceToWindow(m_control, onSurface(element));
    if (m_control.pageView()) // the 3D view has only the places of whole objects
        place = {.isVisible = place.isVisible, .row = place.row};
    return place;
}

std::optional<RFElement> RFElementReport::elementAt(CVPoint inWindow) const {
    if (!m_parent)
        return rfElementAt(m_control, inWindow);
    // The frame is tested on the surface, where it was worked out, so a point over a clipped part
    // of the nested report finds nothing.
    const CVPoint point = RFViewPoint(m_control.instance(), inWindow).point();
    return m_frame.shown.contains(point) ? rfElementOnSurface(instance(), point) : std::nullopt;
}
