// Moves of the mouse: they set the pointer, highlight the object under it, show tooltips and continue drags.
#include "platform/rows_by.h"
#include "rf/control/mouse/drag.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/mouse/tooltip.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/pointers.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/output/preview/preview.h"

namespace {

// Follows the mouse over the report. OnMouseMove tells the host first, then either continues a
// drag or makes one hit test, from which the pressed button, the pointer, the highlight and the
// tooltip are brought up to date. What is highlighted is kept in the control's marks and the
// object last asked for a tooltip in m_tipped, so a move that changes neither costs no painting
// and no new tooltip. The pointer can also be renewed without a move, from its position in the
// window.
CVPointerShape shapeOf(RFPointer pointer) {
    using enum CVPointerShape;
    // Indexed by the value of RFPointer, so the order must follow that enum. The assertion
    // compares only the counts.
    constexpr CVPointerShape kShapes[] = {arrow,        arrow,       cross,          beam,    sizeRising,
                                          sizeVertical, sizeFalling, sizeHorizontal, upArrow, wait,
                                          forbidden,    busy,        help,           move,    hand};
    // A pointer from a file (99) is not in this table.
    static_assert(std::size(kShapes) == cvValueCount<RFPointer>());
    return size_t(pointer) < std::size(kShapes) ? kShapes[size_t(pointer)] : arrow;
}

bool lightsUp(const RFGob* object) {
    return object && (object->kind == RFObjectKind::column || object->kind == RFObjectKind::button);
}

} // namespace

std::pair<RFHit, CVPoint> RFMouse::hitAt(CVPoint point) const {
    std::pair<RFHit, CVPoint> found;
    lookAt(point, [&](CVPoint seen) {
        const RFRowPass pass(*m_instance.columns);
        found.second = RFViewPoint(m_instance, seen).point();
        found.first = rfInstanceHitTest(m_instance, found.second);
    });
    return found;
}

// A press scrolls a partly visible row in. Where that row was seen, the mouse still means it.
CVPoint RFMouse::meantByDrag(CVPoint point) const {
    // If the row went up by 10 to 180 to 200, a mouse at 205 still means it, because 195 lies
    // inside. At 215 the result, 205, is outside, and the point counts as it is.
    const CVPoint moved{point.x, point.y + m_press.scrolled};
    const std::optional<CVRect> row = rfInstanceGetRowRect(m_instance, m_instance.columns->currentRow);
    return m_press.scrolled != 0 && row && moved.y >= row->top && moved.y < row->bottom ? moved : point;
}

int64_t RFMouse::OnMouseMove(const CVMouseEvent& event, bool isOverEditor) {
    if (!event.isLeftDown) // the button's release may have been lost
        cancel();
    const bool tellsHost = rfInstanceWantsEvent(m_instance, RFEventCode::mouseMoved);
    const int32_t answer = tellsHost ? FireMouseEvent(RFEventCode::mouseMoved, locate(event.point)) : 0;
    // Comes before m_drag is read, so that a drag set by this call is tracked with the same move.
    if (isOverEditor && event.isLeftDown && !m_drag)
        markFromEditor(event);
    if (const std::shared_ptr<RFDrag> drag = m_drag) {
        drag->track(meantByDrag(event.point));
        if (isDragging()) // a button that is moved is not pressed
            showPressed(m_isButtonHeld = false);
        // During a drag the highlight, the tooltip and the pointer are left as they are.
        return answer;
    }
    const auto [hit, inView] = hitAt(event.point);
    const RFRowPass pass(*m_instance.columns);
    // A held button looks released while the mouse is off it and pressed again when it comes back,
    // since m_isButtonHeld stays set.
    if (m_isButtonHeld)
        showPressed(m_control.marks().pressed.is(hit.object, hit.row));
    if (!isOverEditor)
        showPointer(event.point, hit);
    if (!rfShows3DView(m_instance)) // in the 3D view all pages would have to be painted again
        showHot(hit, inView);
    showTooltip(hit, event.point);
    return answer;
}

void RFMouse::onMouseLeave() {
    // A hit without an object removes the highlight.
    showHot({}, {});
    // Forgotten so that the same object shows its tooltip again when the mouse returns.
    m_tipped = {};
    // The mouse may be on its way to the tooltip's close button.
    if (m_tooltip && (!m_tooltip->look().hasCloseButton || !m_control.window()->isShown()))
        m_tooltip.reset();
}

void RFMouse::hideTooltip() {
    // m_tipped is kept: it makes showTooltip return early as long as the mouse stays on the same
    // object.
    m_tooltip.reset();
}

void RFMouse::showPointer() {
    // The hit test below needs the present layout.
    m_control.bringUpToDate();
    const CVPoint point = m_control.window()->pointerPosition();
    const RFHit hit = hitAt(point).first;
    const RFRowPass pass(*m_instance.columns);
    showPointer(point, hit);
}

void RFMouse::showPointer(CVPoint point, const RFHit& hit) {
    CVWindow& window = *m_control.window();
    // A place that can be dragged goes before the pointer set for the object there.
    if (const std::optional<CVPointerShape> shape = rfGripAt(m_control, point).pointer())
        return window.setPointer(*shape);
    const std::u16string name = rfInstancePointerForHit(m_instance, hit);
    const RFPointer pointer = rfPointerNamed(name);
    const CVPicture picture =
        pointer == RFPointer::file
            ? rfRendererOf(m_instance)
                  .pictures.find({.file = rfPictureFile(m_instance, m_instance.report->ResolveResourceName(name))})
            : CVPicture();
    // If the picture of a file is not found, shapeOf gives the arrow.
    picture ? window.setPointer(picture) : window.setPointer(shapeOf(pointer));
}

// Only the flat controls of a theme look different under the mouse.
void RFMouse::showHot(const RFHit& hit, CVPoint inView) {
    RFMarks& marks = m_control.marks();
    const RFGob* object = lightsUp(hit.object) && rfRendererOf(m_instance).theme() ? hit.object : nullptr;
    int choice = -1;
    if (object && object->kind == RFObjectKind::column &&
        rfIsChoiceItem(m_instance, *static_cast<const RFColumnGob*>(object), hit.row)) {
        choice = rfChoiceAt(rfLayOutChoices(m_instance, *static_cast<const RFColumnGob*>(object), hit.row, hit.rect),
                            inView);
    }
    // Without an object there is work only if something is still highlighted. With one, moving to
    // another choice of the same item counts as a change.
    if (object ? marks.hot.is(object, hit.row) && choice == marks.hotChoice : !marks.hot.object)
        return;
    // The marks are changed before the refresh, and the former object is kept because both must be
    // painted again.
    const RFObjectInRow before = std::exchange(marks.hot, {marks.watch(object), hit.row});
    marks.hotChoice = choice;
    for (const RFObjectInRow& changed : {before, marks.hot}) {
        // While the layout is stale, the place of a single object cannot be relied on.
        if (m_instance.isLayoutStale || m_control.isBusy())
            m_control.window()->invalidateAll();
        else if (changed.object)
            rfInstanceRefreshObject(m_instance, *changed.object.get(), changed.row);
    }
}

void RFMouse::showTooltip(const RFHit& hit, CVPoint point) {
    if (m_tipped.is(hit.object, hit.row))
        return;
    m_tipped = {m_control.marks().watch(hit.object), hit.row};
    // Outside the rows hit.row can be negative, and the look is then asked for row 0.
    const int row = std::max(0, hit.row);
    if (const std::optional<RFTooltipLook> look =
            hit.object ? rfTooltipLook(m_instance, *hit.object, row) : std::nullopt)
        m_tooltip = std::make_unique<RFTooltipWindow>(*m_control.window(), *look, point);
    else if (m_tooltip && !m_tooltip->look().hasCloseButton)
        m_tooltip.reset();
}
