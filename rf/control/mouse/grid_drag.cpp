// The header of a grid: a column is moved by its heading, and sized by that heading's right edge. Keys do both, too.
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/mouse/drag.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"

namespace {

// Finds the part of a grid's header under a point and turns drags and key commands into new column
// orders and widths. rfGridGripAt picks a heading or an edge, and rfGridDrag makes the matching
// drag, which only shows a bar while it is tracked and changes the grid in finish. Columns are
// measured anew at each step and looked up by object, so no index is kept between events. The key
// functions end in the same moveColumn and resizeColumn as the drags. A point must go through
// turned before it is compared with a Stretch.
constexpr int kLeastTreeWidth = 2; // pixels

// A column with its place in the pane at a point.
struct Stretch {
    RFDataGob* object;
    int left, right;
};

// The list is empty when the layout has no grid columns. Of the point only x counts, and only to
// choose the pane, so the key functions can pass an empty point and measure in the first one.
std::vector<Stretch> stretchesAt(RFInstance& instance, CVPoint inView) {
    std::vector<Stretch> all;
    const RFGridColumns* grid = rfLayoutOf(instance).gridColumns.get();
    if (!grid)
        return all;
    const RFRowPass pass(*instance.columns);
    const bool isSecondPane = instance.view.splitX > 0 && inView.x > instance.view.splitX;
    for (const RFGridColumn& column : grid->shown()) {
        const int left = rfInstanceReportToClientX(
            instance, column.object->GetX(instance, kFirstRow) + grid->shiftOnPaper(*column.object), isSecondPane);
        all.push_back({column.object, left, left + instance.units.toPixelsX(column.width(instance))});
    }
    return all;
}

// Columns are measured as if they ran from left to right: this turns a place round in a tree that does not, and back.
int turned(const RFInstance& instance, int x) {
    const int origin = rfInstanceReportToClientX(instance, 0);
    return origin + rfMirroredX(instance, x - origin, 0);
}

// The number of columns when the object is not among them.
int indexOf(const std::vector<Stretch>& columns, const RFGob* object) {
    return int(std::ranges::find(columns, object, &Stretch::object) - columns.begin());
}

// Nothing when the grid lines are hidden or the current object is not a column shown in the grid.
std::optional<int> indexOfCurrent(RFInstance& instance, const std::vector<Stretch>& columns) {
    const int index = indexOf(columns, rfCurrentObject(*instance.report));
    return rfGridLinesVisible(instance) && index < int(columns.size()) ? std::optional(index) : std::nullopt;
}

// Takes the first column whose middle lies beyond x, or the number of columns if there is none.
// With columns at 0 to 100 and 100 to 160, x = 49 gives 0, 50 gives 1 and 130 gives 2. Columns
// without width are no targets.
int DropIndexAt(const std::vector<Stretch>& columns, int x) {
    const auto reached = std::ranges::find_if(columns, [&](const Stretch& column) {
        return column.right > column.left && (column.left + column.right) / 2 > x;
    });
    return int(reached - columns.begin());
}

void gridChanged(RFInstance& instance) {
    instance.report->settings.isModified = true;
    ++instance.changeCount;
    instance.isLayoutStale = true;
    instance.display->invalidateAll();
}

// The index `before` counts in the order before the move, with the moved column still in it.
void moveColumn(RFInstance& instance, int index, int before) {
    if (!rfLayoutOf(instance).gridColumns->move(index, before))
        return;
    gridChanged(instance);
    instance.report->FireEvent(RFEventCode::gridColumnDragged);
}

void resizeColumn(RFRowframeCtrl& control, const std::vector<Stretch>& columns, int index, int width) {
    RFInstance& instance = control.instance();
    const Stretch& column = columns[size_t(index)];
    // Other columns can shrink to nothing, which hides them.
    const int least = index == 0 && instance.presentation == RFPresentation::treeGrid ? kLeastTreeWidth : 0;
    // The width is negative when an edge is dragged past its column's left side.
    width = std::max(least, width);
    // A hidden column that stays hidden is no change, so the host gets no events.
    if (width == 0 && column.right == column.left)
        return;
    rfLayoutOf(instance).gridColumns->resize(index, instance.units.fromPixelsX(width));
    gridChanged(instance);
    // Comes before the events, so that a host handling them finds the control up to date.
    control.bringUpToDate();
    instance.report->FireEvent(RFEventCode::gridColumnDragged);
    instance.report->FireEvent(RFEventCode::gridLaidOut);
}

class ColumnMove final : public RFDrag {
public:
    ColumnMove(RFRowframeCtrl& control, RFObjectRef column, CVHeldKeys held)
        : m_control(control), m_instance(control.instance()), m_column(std::move(column)), m_held(held) {}

    // Selects the column, as in a spreadsheet. With Shift, all columns from the first selected one on.
    void begin(CVPoint point) override {
        const std::vector<Stretch> columns = stretchesAt(m_instance, rfWindowToView(m_instance, point));
        const std::vector<RFCellRange>& cells = m_control.marks().cells;
        const int count = int(columns.size()), own = indexOf(columns, m_column.get());
        const bool extends = m_held.shift && !cells.empty() && !cells.front().objects.empty();
        // An anchor that is no longer shown gives `count`, and then the pressed column is selected
        // alone.
        const int anchor = extends ? indexOf(columns, cells.front().objects.front().get()) : count;
        const int other = anchor < count ? anchor : own;
        RFCellRange range{0, m_instance.report->RowCount() - 1};
        // Works in both directions: anchor 3 and own 1 select columns 1 to 3, as anchor 1 and own
        // 3 do. The test against `count` covers a pressed column that is gone.
        for (int index = std::min(own, other); index <= std::max(own, other) && index < count; ++index)
            range.objects.push_back(m_control.marks().watch(columns[size_t(index)].object));
        // Earlier ranges stay in front, so the next click with Shift still starts from the same
        // anchor.
        std::vector<RFCellRange> ranges = m_held.shift || m_held.control ? cells : std::vector<RFCellRange>();
        // Without rows, endRow is -1 and there is nothing to mark.
        if (range.endRow >= 0 && !m_instance.selectsCurrentRow)
            ranges.push_back(range);
        // Letters typed next belong to this column.
        if ((m_held.shift || m_held.control) && rfFormHabits(m_instance).cellsArePasted())
            goToColumn(range);
        rfSetCellSelection(m_instance, std::move(ranges));
    }

    void track(CVPoint point) override {
        const CVPoint inView = rfWindowToView(m_instance, point);
        const std::vector<Stretch> columns = stretchesAt(m_instance, inView);
        if (columns.empty())
            return;
        const int before = DropIndexAt(columns, turned(m_instance, inView.x));
        // The bar stands at the right edge of the column before the gap. This place is measured
        // from left to right, so it is turned back for the overlay.
        const int x = before == 0 ? columns.front().left : columns[size_t(before) - 1].right;
        m_control.window()->setOverlay({rfUprightBar(rfViewToWindow(m_instance, {turned(m_instance, x), 0}).x, 4)});
    }

    void finish(CVPoint point) override {
        const CVPoint inView = rfWindowToView(m_instance, point);
        const std::vector<Stretch> columns = stretchesAt(m_instance, inView);
        if (columns.empty())
            return;
        const int own = indexOf(columns, m_column.get()), x = turned(m_instance, inView.x);
        const bool isClicked =
            own < int(columns.size()) && columns[size_t(own)].left <= x && x < columns[size_t(own)].right;
        if (!isClicked &&
            rfFormHabits(m_instance).markedCellsAreErased()) // Delete is not meant for a column that was moved
            rfClearCellSelection(m_instance);
        // A click gets here too: in the left half of its own heading the drop index is the
        // column's own, in the right half a later one. Whether that changes the order is left to
        // the grid's move.
        moveColumn(m_instance, own, DropIndexAt(columns, x));
    }

private:
    // Only a column may be cast to RFColumnGob, so a first object of another kind is ignored.
    void goToColumn(const RFCellRange& range) {
        const RFGob* first = range.objects.empty() ? nullptr : range.objects.front().get();
        if (first && first->kind == RFObjectKind::column)
            m_control.scrolling().Navigate(RFNavigation::column, static_cast<const RFColumnGob*>(first)->column);
    }

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    const RFObjectRef m_column;
    const CVHeldKeys m_held;
};

class ColumnResize final : public RFDrag {
public:
    ColumnResize(RFRowframeCtrl& control, RFObjectRef column, CVPoint start)
        : m_control(control), m_instance(control.instance()), m_column(std::move(column)), m_start(start) {}

    void track(CVPoint point) override { m_control.window()->setOverlay({rfUprightBar(point.x)}); }

    void finish(CVPoint point) override {
        // Measured from where the drag began, so that a drag across the split keeps to the pane in
        // which the edge was taken.
        const std::vector<Stretch> columns = stretchesAt(m_instance, rfWindowToView(m_instance, m_start));
        const int index = indexOf(columns, m_column.get());
        // The edge can be taken a few pixels off, such as at 103 for an edge at 100. Without this
        // test a mere click would set the width from that place.
        if (index == int(columns.size()) || point.x == m_start.x)
            return;
        resizeColumn(m_control, columns, index,
                     turned(m_instance, rfWindowToView(m_instance, point).x) - columns[size_t(index)].left);
    }

private:
    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    const RFObjectRef m_column;
    const CVPoint m_start;
};

} // namespace

RFGrip rfGridGripAt(RFInstance& instance, CVPoint inView) {
    if (!rfGridLinesVisible(instance))
        return {};
    const RFBandPlaces places = rfBandPlaces(instance);
    if (inView.y < places.headers.front().top || inView.y >= places.headers.back().bottom)
        return {};
    const int reach = GetSystemMetrics(CVSystemMetric::frameWidth) + GetSystemMetrics(CVSystemMetric::paddedBorder);
    const std::vector<Stretch> columns = stretchesAt(instance, inView);
    // Must follow stretchesAt, which needs the point as it was to tell the pane.
    inView.x = turned(instance, inView.x);
    const auto gripOf = [&](RFGrip::Kind kind, const Stretch& column) {
        return RFGrip{kind, {rfRendererOf(instance).marks.watch(column.object)}};
    };
    for (auto column = columns.begin(); column != columns.end(); ++column) {
        // A column without width is reached through the edge before it. The first has none before
        // it, so it keeps its own.
        if (column->right <= column->left && column != columns.begin())
            continue;
        // With a reach of 8, a column from 0 to 100 is moved from 0 to 91 and sized from 92 to
        // 107. The start of the next column thus belongs to this edge, because the left column is
        // tested first.
        if (inView.x >= column->left && inView.x < column->right - reach)
            return instance.report->settings.grid.movesColumns ? gripOf(RFGrip::Kind::columnHead, *column) : RFGrip();
        if (inView.x < column->right - reach || inView.x >= column->right + reach)
            continue;
        // To the right of an edge, the mouse takes the hidden column behind it that has no width, so that it can be
        // widened again.
        const bool isRight = inView.x >= column->right;
        // Of several hidden columns in a row the last is taken. Once it has a width, the same
        // place gives the one before it.
        while (isRight && column + 1 != columns.end() && column[1].right <= column[1].left)
            ++column;
        return gripOf(RFGrip::Kind::columnEdge, *column);
    }
    return {};
}

// True whenever there is a current column, even if its width cannot shrink further.
bool rfSizeCurrentColumn(RFRowframeCtrl& control, int steps) {
    constexpr int kStep = 8; // pixels
    const std::vector<Stretch> columns = stretchesAt(control.instance(), {});
    const std::optional<int> index = indexOfCurrent(control.instance(), columns);
    if (!index)
        return false;
    const Stretch& column = columns[size_t(*index)];
    resizeColumn(control, columns, *index, column.right - column.left + steps * kStep);
    return true;
}

bool rfMoveCurrentColumn(RFRowframeCtrl& control, int places) {
    RFInstance& instance = control.instance();
    const std::optional<int> index = indexOfCurrent(instance, stretchesAt(instance, {}));
    // To pass its right neighbour, a column must go before the one after that: from 2, one place
    // right is before 4, and one place left is before 1.
    if (index && instance.report->settings.grid.movesColumns)
        moveColumn(instance, *index, *index + places + (places > 0));
    return index.has_value();
}

// Each kind of grip but columnHead becomes a resize, so the caller must pass a grip of the grid.
std::unique_ptr<RFDrag> rfGridDrag(RFRowframeCtrl& control, const RFGrip& grip, CVPoint start, CVHeldKeys held) {
    if (grip.kind == RFGrip::Kind::columnHead)
        return std::make_unique<ColumnMove>(control, grip.object.object, held);
    return std::make_unique<ColumnResize>(control, grip.object.object, start);
}
