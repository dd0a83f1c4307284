// The height of a row, and the place and size of an object.
#include "rf/control/mouse/drag.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/text/text.h"

namespace {

// Both points are converted before they are subtracted, so a fixed offset between window and view
// drops out and only the length of the drag remains.
CVPoint distanceInView(RFInstance& instance, CVPoint from, CVPoint to) {
    const CVPoint start = rfWindowToView(instance, from), end = rfWindowToView(instance, to);
    return {end.x - start.x, end.y - start.y};
}

// To be called once after objects were altered in place: it counts the change, has the layout take
// it in and marks the layout and the whole display for renewal.
void objectsChanged(RFInstance& instance) {
    ++instance.changeCount;
    instance.layout->objectsChanged();
    instance.layout->findContentWidth();
    instance.isLayoutStale = true;
    instance.display->invalidateAll();
}

// A compute object qualifies by its kind alone, a column only with a plain text or choice control,
// and other kinds do not. The kind is tested first because the cast below holds for columns only.
bool growsWithRow(const RFGob& object) {
    if (object.kind != RFObjectKind::column)
        return object.kind == RFObjectKind::compute;
    const RFColumnEdit& edit = static_cast<const RFColumnGob&>(object).edit;
    return edit.control().isPlainText || edit.control().isChoice;
}

// Objects that grow with the row get an expression for their height, so that they keep the distance to its lower edge.
void tieHeightsToRow(RFInstance& instance) {
    const RFBand& detail = *instance.report->detail;
    for (const auto& object : detail.objects) {
        if (!growsWithRow(*object))
            continue;
        auto& box = static_cast<RFBoxGob&>(*object);
        const int32_t height = rfDesignedValue(box.height);
        // The text is the designed height, a tab, then the expression. With a band 300 high and an
        // object at y 20 with height 200 it reads 200, tab, rowheight()-(80), so a row of 400
        // gives the object 320. The parentheses keep the expression well formed when the object
        // reaches below the band and the difference is negative; the 64-bit subtraction cannot
        // overflow.
        const std::u16string text = ShrIntegerText(height) + u"\trowheight()-(" +
                                    ShrIntegerText(int64_t(detail.height) - rfDesignedValue(box.y) - height) + u")";
        // The height is replaced only when the text compiles; otherwise the object keeps the one
        // it had.
        if (const auto tied =
                RFCompileContext(instance, u"").compileProperty(text, RFExprKind::longInteger, RFAxis::vertical))
            box.height = *tied;
    }
    instance.hasRowProperties = true;
    objectsChanged(instance);
}

// Drags the lower edge of one row. While the pointer moves only a level bar follows it; the height
// itself is set once, in finish.
class RowHeightDrag final : public RFDrag {
public:
    RowHeightDrag(RFRowframeCtrl& control, int row, CVPoint start)
        : m_control(control), m_instance(control.instance()), m_row(row), m_start(start),
          m_rowChanges(m_instance.columns->rowChanges) {}

    void track(CVPoint point) override {
        // A distance that would make the height negative leaves the bar at its last place. The row
        // is checked first because layout() needs a row that still exists.
        if (isRowThere() && layout().height + distanceInView(m_instance, m_start, point).y >= 0)
            m_control.window()->setOverlay({rfLevelBar(point.y)});
    }

    void finish(CVPoint point) override {
        RFRowframe& report = *m_instance.report;
        // Only the vertical distance counts, so a purely sideways drag changes nothing and does
        // not tie any heights.
        if (!isRowThere() || point.y == m_start.y)
            return;
        // Read before tieHeightsToRow marks the layout as stale. A row without its own height
        // starts from that of the detail band.
        const int32_t height = layout().hasOwnHeight ? layout().ownHeight : report.detail->height;
        if (!m_instance.hasOwnRowHeights)
            tieHeightsToRow(m_instance);
        // Rows count from 0 here and from 1 in this call, and the same number twice limits it to
        // one row. The pixels are converted to the units of the report first: a height of 80 and a
        // drag worth 20 units give 100.
        report.SetDetailHeight(m_row + 1, m_row + 1,
                               height + m_instance.units.fromPixelsY(distanceInView(m_instance, m_start, point).y));
    }

private:
    // Once the change counter differs from the one taken at the start, the number may stand for
    // another row, so the drag then does nothing.
    bool isRowThere() const {
        return m_rowChanges == m_instance.columns->rowChanges && m_instance.columns->primary.isRow(m_row);
    }
    const RFRowLayout& layout() const { return m_instance.columns->primary.layout(m_row); }

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    const int m_row;
    const CVPoint m_start;
    const uint32_t m_rowChanges;
};

// Moves or resizes one object. track only keeps the last allowed frame in m_rect and draws it;
// finish turns the difference between that frame and the grip's rectangle into new property
// values.
class ObjectDrag final : public RFDrag {
public:
    ObjectDrag(RFRowframeCtrl& control, const RFGrip& grip, CVPoint start)
        : m_control(control), m_instance(control.instance()), m_grip(grip), m_start(start), m_rect(grip.rect) {}

    void begin(CVPoint) override {}

    // Where the object must not go, the frame stays at the last allowed place.
    void track(CVPoint point) override {
        const RFGob* object = m_grip.object.object.get();
        if (!object)
            return;
        const CVPoint by = distanceInView(m_instance, m_start, point);
        const CVRect& from = m_grip.rect;
        const RFEdges& edges = m_grip.edges;
        // Each edge of the grip is a factor for its side. With only the right edge held, {20, 10,
        // 60, 30} dragged by {10, 5} becomes {20, 10, 70, 30}; with all four held the whole frame
        // moves.
        const CVRect rect{from.left + edges.left * by.x, from.top + edges.top * by.y, from.right + edges.right * by.x,
                          from.bottom + edges.bottom * by.y};
        const CVRect defined = definedRect(*object, rect);
        // A box may not be resized to nothing or past its opposite edge, while a line may.
        const bool isTurnedOver = !isLine(*object) && m_grip.kind == RFGrip::Kind::objectEdge && defined.isEmpty();
        // A negative place is refused only if the drag goes further left or up than the start, so
        // an object that already lies at -5 can still be brought back to -3. Returning here leaves
        // m_rect alone, and finish then applies that earlier frame.
        if (isTurnedOver || (defined.left < 0 && rect.left < from.left) || (defined.top < 0 && rect.top < from.top))
            return;
        m_rect = rect;
        // std::minmax gives references, which stay valid here because they point to members of the
        // local rect and not to temporaries.
        const auto [left, right] = std::minmax(rect.left, rect.right); // the ends of a line may pass each other
        const auto [top, bottom] = std::minmax(rect.top, rect.bottom);
        const CVPoint a = rfViewToWindow(m_instance, {left, top}), b = rfViewToWindow(m_instance, {right, bottom});
        constexpr int kWidth = 2;
        // Four bars form a frame around the object, not over it. Their width is added after the
        // conversion to window coordinates, so it is not scaled with the view.
        m_control.window()->setOverlay({{a.x - kWidth, a.y - kWidth, b.x + kWidth, a.y},
                                        {a.x - kWidth, b.y, b.x + kWidth, b.y + kWidth},
                                        {a.x - kWidth, a.y, a.x, b.y},
                                        {b.x, a.y, b.x + kWidth, b.y}});
    }

    // The last point goes through the same checks as those before it. The overlay is cleared after
    // track, which may have set it again. The event is fired even if nothing moved or the object
    // is gone.
    void finish(CVPoint point) override {
        track(point);
        m_control.window()->setOverlay({});
        if (RFGob* object = m_grip.object.object.get(); object && m_rect != m_grip.rect) {
            apply(*object);
            m_instance.report->settings.isModified = true;
            objectsChanged(m_instance);
        }
        m_instance.report->FireEvent(RFEventCode::gridColumnDragged);
    }

    bool coversEditor() const override { return m_rect != m_grip.rect; }

private:
    // An object grabbed outside the rows has a negative row; its expressions are then evaluated
    // for row 0.
    int row() const { return std::max(0, m_grip.object.row); }

    // The rectangle in its band for an object that is dragged to this place in the view.
    CVRect definedRect(const RFGob& object, const CVRect& dragged) const {
        // Each side is shifted by as much as the frame moved in the view. With a defined left of 5
        // and a frame dragged from 105 to 95 the result is -5, which track refuses.
        const RFRowPass pass(*m_instance.columns);
        const CVRect rect = rfDefinedRect(m_instance, object, row()), &from = m_grip.rect;
        return {rect.left + dragged.left - from.left, rect.top + dragged.top - from.top,
                rect.right + dragged.right - from.right, rect.bottom + dragged.bottom - from.bottom};
    }

    // A length that does not change keeps its expression.
    void shift(RFProperty& length, int pixels, RFAxis axis) const {
        if (pixels == 0)
            return;
        const RFUnits& units = m_instance.units;
        // The value is evaluated in pixels for the grabbed row, and the sum is stored as a
        // constant. An expression that gives 40 there and is shifted by 10 thus becomes the
        // equivalent of 50 pixels for all rows.
        const int32_t now = rfInstanceEvalCoordinate(m_instance, row(), length) + pixels;
        length = rfConstantLength(m_instance,
                                  axis == RFAxis::horizontal ? units.fromPixelsX(now) : units.fromPixelsY(now), axis);
    }

    static bool isLine(const RFGob& object) { return object.kind == RFObjectKind::line; }

    // Moves one end of a line, or both.
    void apply(RFLineGob& line) const {
        const CVRect& from = m_grip.rect;
        const RFEdges& edges = m_grip.edges;
        const int dx = edges.left ? m_rect.left - from.left : m_rect.right - from.right;
        const int dy = edges.top ? m_rect.top - from.top : m_rect.bottom - from.bottom;
        const auto at = [&](const RFProperty& place) { return rfInstanceEvalCoordinate(m_instance, row(), place); };
        // Finds which end lies at the held edge, judged along the longer side, since the ends of a
        // level line have the same y. With x1 = 10 and x2 = 90 the left edge holds the first end;
        // with x1 = 90 and x2 = 10 it holds the second. This must be known before shift changes
        // the ends.
        const bool isFirst = from.width() >= from.height() ? edges.left == (at(line.x1) <= at(line.x2))
                                                           : edges.top == (at(line.y1) <= at(line.y2));
        const bool isMoved = m_grip.kind == RFGrip::Kind::object;
        if (isMoved || isFirst) {
            shift(line.x1, dx, RFAxis::horizontal);
            shift(line.y1, dy, RFAxis::vertical);
        }
        if (isMoved || !isFirst) {
            shift(line.x2, dx, RFAxis::horizontal);
            shift(line.y2, dy, RFAxis::vertical);
        }
    }

    void apply(RFGob& object) const {
        const RFRowPass pass(*m_instance.columns);
        // The cast selects the overload for lines; without it this method would call itself again.
        if (isLine(object))
            return apply(static_cast<RFLineGob&>(object));
        const CVRect& from = m_grip.rect;
        const int dx = m_rect.left - from.left, dy = m_rect.top - from.top;
        auto& box = static_cast<RFBoxGob&>(object);
        // Place and size change separately: pulling the left edge 10 to the right adds 10 to x and
        // takes 10 from the width, while a mere move leaves the width and its expression alone.
        shift(box.x, dx, RFAxis::horizontal);
        shift(box.width, m_rect.width() - from.width(), RFAxis::horizontal);
        if (object.kind == RFObjectKind::report && object.flags.has(RFObjectFlag::heightAutosize))
            return;
        shift(box.y, dy, RFAxis::vertical);
        shift(box.height, m_rect.height() - from.height(), RFAxis::vertical);
    }

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    const RFGrip m_grip;
    const CVPoint m_start;
    // The last allowed frame in view coordinates. While it equals the grip's rectangle there is
    // nothing to apply.
    CVRect m_rect;
};

} // namespace

std::unique_ptr<RFDrag> rfRowHeightDrag(RFRowframeCtrl& control, int row, CVPoint start) {
    return std::make_unique<RowHeightDrag>(control, row, start);
}

// The drag copies the grip but holds the control by reference, so the control must outlive it.
std::unique_ptr<RFDrag> rfObjectDrag(RFRowframeCtrl& control, const RFGrip& grip, CVPoint start) {
    return std::make_unique<ObjectDrag>(control, grip, start);
}
