#include "rf/control/mouse/drag.h"

#include "platform/desktop/timer.h"
#include "rf/control/control_window.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/page_view_3d.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/output/preview/preview.h"

namespace {

class RowTracking final : public RFDrag {
public:
    explicit RowTracking(RFRowframeCtrl& control)
        : m_control(control), m_timer([this] { rfWithoutExceptions([&] { scrollOn(); }); }) {}

    void begin(CVPoint point) override {
        m_y = point.y;
        m_timer.startRepeating(std::chrono::milliseconds(100));
        // The current row of a list may not be selected yet.
        RFRowframe& report = *m_control.instance().report;
        if (const int row = rowAt(point); row > 0 && row == rfCurrentRow(report))
            rfSelectRow(report, row, true);
    }
    void track(CVPoint point) override {
        m_y = point.y;
        if (const int row = rowAt(point))
            m_control.scrolling().Navigate(RFNavigation::clickedRow, row);
    }
    void stop() override { m_timer.stop(); }
    void finish(CVPoint) override {
        if ((m_control.style() & RF_DROP_DOWN) && !(m_control.style() & RF_STAYS_OPEN))
            m_control.window()->close();
        m_control.instance().report->FireEvent(RFEventCode::selectionMoved);
    }
    bool coversEditor() const override { return false; }

private:
    int rowAt(CVPoint point) const {
        RFInstance& instance = m_control.instance();
        return instance.units.isPreview ? 0 : rfInstanceFindObjectAtPoint(instance, {0, point.y}).row + 1;
    }
    void scrollOn() {
        if (!m_control.isBusy() && (m_y < 0 || m_y >= m_control.window()->pictureSize().height))
            m_control.scrolling().Navigate(m_y < 0 ? RFNavigation::priorRow : RFNavigation::nextRow);
    }

    RFRowframeCtrl& m_control;
    CVTimer m_timer;
    int m_y = 0;
};

// A click on an item selects all of its text. Dragging on selects a part of it.
class TextSweep final : public RFDrag {
public:
    TextSweep(RFRowframeCtrl& control, CVPoint start)
        : m_control(control), m_start(start), m_before(control.editor().field().selection()) {}

    void track(CVPoint point) override {
        constexpr int kStillClicking = 8; // pixels that the mouse may move during a click
        CVEditor& field = m_control.editor().field();
        if (!m_control.editor().hasItem() || (!m_from && std::abs(point.x - m_start.x) < kStillClicking &&
                                              std::abs(point.y - m_start.y) < kStillClicking))
            return;
        if (!m_from)
            m_from = caretAt(m_start);
        const size_t to = caretAt(point);
        field.select(to != *m_from ? CVSelection{*m_from, to} : m_before);
    }
    void finish(CVPoint) override {}
    bool coversEditor() const override { return false; }

private:
    size_t caretAt(CVPoint point) const {
        CVEditor& field = m_control.editor().field();
        field.placeCaret(point);
        return field.selection().caret;
    }

    RFRowframeCtrl& m_control;
    const CVPoint m_start;
    const CVSelection m_before;
    std::optional<size_t> m_from; // nothing while it may still be a click
};

class SplitDrag final : public RFDrag {
public:
    SplitDrag(RFRowframeCtrl& control, CVPoint start)
        : m_control(control), m_start(start.x), m_box(control.window()->splitBox()) {}

    void track(CVPoint point) override {
        m_control.window()->setOverlay({CVRect::at(leftAt(point), 0, m_box.width(), INT16_MAX)});
    }
    void finish(CVPoint point) override {
        if (point.x != m_start)
            m_control.scrolling().SetSplitPosition(leftAt(point) + 1);
    }

private:
    int leftAt(CVPoint point) const { return m_box.left + point.x - m_start; }

    RFRowframeCtrl& m_control;
    const int m_start;
    const CVRect m_box;
};

} // namespace

std::optional<CVPointerShape> RFGrip::pointer() const {
    const bool isAcross = edges.left || edges.right, isDown = edges.top || edges.bottom;
    switch (kind) {
    case Kind::columnEdge:
    case Kind::splitBox:
        return CVPointerShape::splitColumns;
    case Kind::rowEdge:
        return CVPointerShape::splitRows;
    case Kind::margin:
        return isAcross ? CVPointerShape::splitColumns : CVPointerShape::splitRows;
    case Kind::objectEdge:
        if (isAcross && isDown)
            return edges.left == edges.top ? CVPointerShape::sizeFalling : CVPointerShape::sizeRising;
        return isAcross ? CVPointerShape::sizeHorizontal : CVPointerShape::sizeVertical;
    default:
        return std::nullopt;
    }
}

RFGrip rfGripAt(const RFRowframeCtrl& control, CVPoint point) {
    RFInstance& instance = control.instance();
    if (rfShows3DView(instance))
        return {};
    if (control.window()->splitBox().contains(point) && !instance.units.isPreview)
        return {RFGrip::Kind::splitBox};
    if (const RFGrip margin = rfMarginGripAt(instance, point); margin.kind != RFGrip::Kind::none)
        return margin;
    const RFViewPoint seen(instance, point);
    if (const RFGrip grid = rfGridGripAt(instance, seen.point()); grid.kind != RFGrip::Kind::none)
        return grid;
    const RFHit hit = rfInstanceHitTest(instance, seen.point());
    if (hit.isAtRowEnd && !instance.report->detail->heightAutosize)
        return {RFGrip::Kind::rowEdge, {.row = hit.row}};
    const RFObjectInRow object{rfRendererOf(instance).marks.watch(hit.object), hit.row};
    if (const RFEdges edges = rfEdgesAtPoint(hit, seen.point()); edges != RFEdges())
        return {RFGrip::Kind::objectEdge, object, edges, hit.rect};
    if (hit.object && hit.object->flags.has(RFObjectFlag::moveable))
        return {RFGrip::Kind::object, object, {true, true, true, true}, hit.rect};
    return {};
}

std::unique_ptr<RFDrag> rfDragOf(RFRowframeCtrl& control, const RFGrip& grip, CVPoint start, CVHeldKeys held) {
    if (grip.kind == RFGrip::Kind::splitBox)
        return std::make_unique<SplitDrag>(control, start);
    if (grip.kind == RFGrip::Kind::margin)
        return rfMarginDrag(control, grip.edges, start);
    if (grip.kind == RFGrip::Kind::rowEdge)
        return rfRowHeightDrag(control, grip.object.row, start);
    if (!grip.object.object)
        return nullptr;
    return grip.isOfGrid() ? rfGridDrag(control, grip, start, held) : rfObjectDrag(control, grip, start);
}

std::unique_ptr<RFDrag> rfRowTracking(RFRowframeCtrl& control) {
    return std::make_unique<RowTracking>(control);
}

std::unique_ptr<RFDrag> rfTextSweep(RFRowframeCtrl& control, CVPoint start) {
    return std::make_unique<TextSweep>(control, start);
}

CVPoint rfWindowToView(RFInstance& instance, CVPoint point) {
    return RFViewPoint(instance, point).point();
}

CVPoint rfViewToWindow(RFInstance& instance, CVPoint point) {
    const CVPoint back = RFViewPoint(instance, {0, 0}).distanceFrom(point);
    return {-back.x, -back.y};
}

CVRect rfUprightBar(int x, int width) {
    return CVRect::at(x - width / 2, 0, width, INT16_MAX);
}

CVRect rfLevelBar(int y) {
    return CVRect::at(0, y - 1, INT16_MAX, 2);
}
