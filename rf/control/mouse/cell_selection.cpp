/*
 * Marks ranges of cells by mouse or with Shift and the arrow keys, and answers questions about the
 * fields in them. The marks live in the renderer of the instance, where show replaces them, asks
 * for repainting and tells the editor. While the mouse moves, CellRangeDrag shows raw ranges; at
 * the end rfSetCellSelection merges and sorts them. rfStretchCells goes through rfSetCellSelection
 * at once and also has the change spoken. Ranges hold watched references to objects, which may
 * have become empty by the time they are read.
 */
#include "rf/control/mouse/cell_selection.h"

#include "platform/desktop/timer.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/control_window.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"

namespace {

// Replaces the marks as a whole; callers that want to keep earlier ranges must pass them along.
void show(RFInstance& instance, std::vector<RFCellRange> ranges) {
    rfRendererOf(instance).marks.cells = std::move(ranges);
    instance.display->invalidateAll();
    instance.display->editorChanged();
}

// Leaves each object once, where it stands first.
void dropRepeated(std::vector<RFObjectRef>& objects) {
    // Keeps the order of those that stay: A, B, A becomes A, B.
    for (size_t i = 0; i < objects.size(); ++i) {
        const RFGob* const object = objects[i].get();
        const auto isRepeated = [&](const RFObjectRef& other) { return other.get() == object; };
        objects.erase(std::remove_if(objects.begin() + ptrdiff_t(i) + 1, objects.end(), isRepeated), objects.end());
    }
}

// Where the mouse began: a row, and a point in that row's band.
struct Corner {
    int row = 0;
    CVPoint point;
};
// A type of its own, so that the instance's states can hold the corner for a later drag with Shift
// to start from.
struct LastCorner : Corner {};

// Marks cells from the corner where the mouse began to where it is now. A drag that starts in the
// editor may wait: as long as it stays within one field of one row it marks nothing and leaves the
// text to the editor. The first move beyond that ends the waiting for good.
class CellRangeDrag final : public RFDrag {
public:
    CellRangeDrag(RFRowframeCtrl& control, CVPoint start, CVHeldKeys held, bool isFromEditor)
        : m_control(control), m_instance(control.instance()), m_marks(control.marks()),
          m_timer([this] { rfWithoutExceptions([&] { scrollOn(); }); }),
          m_isWaiting(isFromEditor && (m_marks.cells.empty() || !(held.control || held.shift))),
          m_rowChanges(m_instance.columns->rowChanges) {
        Corner& last = m_instance.states.of<LastCorner>();
        const bool stretches = held.shift && !held.control && !m_marks.cells.empty();
        // Control adds a range to those already marked, Shift alone changes the last of them;
        // without either key the old marks go.
        if (held.control || stretches)
            m_kept = m_marks.cells;
        if (stretches) {
            // The last range is taken out because track will put a new one in its place. It keeps
            // its start row, and the point within the row is still the one from the earlier drag.
            last.row = m_kept.back().startRow;
            m_kept.pop_back();
        } else {
            // Shift with nothing marked yet begins at the current item if there is one to start
            // from, otherwise under the mouse.
            last = held.shift && !held.control ? cornerOfCurrentItem().value_or(cornerAt(start)) : cornerAt(start);
        }
        m_start = last;
    }

    void begin(CVPoint point) override {
        m_timer.startRepeating(std::chrono::milliseconds(100));
        // Tracks at once, so a press without any movement already marks the cell under it, unless
        // the drag is waiting.
        track(point);
    }
    void stop() override { m_timer.stop(); }
    void track(CVPoint point) override {
        m_last = point;
        // m_start names its row by number. Once rows have changed that number may mean another
        // row, so the marks stay as they were.
        if (m_rowChanges != m_instance.columns->rowChanges || !m_instance.columns->primary.isRow(m_start.row))
            return;
        const RFCellRange range = rangeTo(cornerAt(point));
        // Can go from true to false but not back, so returning to the first field does not give
        // the drag back to the editor.
        m_isWaiting = m_isWaiting && range.startRow == range.endRow && range.objects.size() <= 1;
        if (m_isWaiting)
            return;
        std::vector<RFCellRange> ranges = m_kept;
        ranges.push_back(range);
        show(m_instance, std::move(ranges));
    }
    void finish(CVPoint) override { abandon(); }
    void abandon() override {
        if (m_isWaiting)
            return;
        // What was shown last becomes the selection, also when the drag is broken off, as finish
        // does nothing else.
        rfSetCellSelection(m_instance, m_marks.cells);
        if (rfFormHabits(m_instance).arrivalSelectsText()) // whoever marks cells has left the text where they began
            m_control.editor().beginAnew();
    }
    bool coversEditor() const override { return !m_isWaiting; }

private:
    // Scrolls while the mouse is above or below the rows.
    void scrollOn() {
        // Called by the timer every 100 milliseconds, since a mouse held still outside the rows
        // sends no movement.
        const CVRect rows = rfBandPlaces(m_instance).rows;
        if (m_control.isBusy() || m_isWaiting || (m_last.y >= rows.top && m_last.y < rows.bottom))
            return;
        // Marks up to the present place before the view moves; the row that scrolls in is marked
        // at the next tick.
        track(m_last); // the host may end the drag while the view moves
        m_control.scrolling().VScroll(m_last.y < rows.top ? CVScrollStep::lineBack : CVScrollStep::lineForward);
    }

    std::optional<Corner> cornerOfCurrentItem() const {
        const RFGob* item = rfCellAtHand(m_control);
        if (!item || !rfFormHabits(m_instance).cellsAreMarkedAsText())
            return std::nullopt;
        const RFRowPass pass(*m_instance.columns);
        const int row = m_instance.columns->currentRow;
        const CVRect place = rfDefinedRect(m_instance, *item, row);
        // The middle of the item, so that the swept rectangle surely meets it, whichever way the
        // mouse goes.
        return Corner{row, {(place.left + place.right) / 2, (place.top + place.bottom) / 2}};
    }

    Corner cornerAt(CVPoint point) const {
        // A point on no row counts as row 0. In an empty report that is no row either, which track
        // checks.
        const int row = std::max(0, rfInstanceRowAtPoint(m_instance, point));
        const bool isSecondPane = m_instance.view.splitX > 0 && point.x > m_instance.view.splitX;
        const int32_t y = rfClientToStripY(m_instance, rfBandPlaces(m_instance), point.y);
        const RFDataBuffer& rows = m_instance.columns->primary;
        // Relative to the report and to the top of the row, not to the window, so the corner stays
        // right while the view scrolls.
        return {row,
                {point.x - rfInstanceReportToClientX(m_instance, 0, isSecondPane),
                 rows.isRow(row) ? y - rows.layout(row).top : 0}};
    }

    // In a grid, and in a range over several rows, the vertical place within the row does not count.
    RFCellRange rangeTo(const Corner& end) const {
        const RFRowPass pass(*m_instance.columns);
        const CVPoint a = m_start.point, b = end.point;
        // One is added on the right and at the bottom because a press without movement would sweep
        // an empty rectangle: x from 10 to 10 becomes 10 to 11.
        CVRect swept{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x) + 1, std::max(a.y, b.y) + 1};
        if (end.row != m_start.row || rfIsGrid(m_instance.presentation))
            swept = swept.grown(0, INT16_MAX);
        // Start and end keep the direction of the drag, so the end may lie above the start;
        // firstRow() and lastRow() serve where the order matters.
        RFCellRange range{m_start.row, end.row};
        for (const auto& object : m_instance.report->detail->objects)
            if (object->isField() && rfObjectIsSeen(m_instance, *object, m_start.row) &&
                rfDefinedRect(m_instance, *object, m_start.row).intersects(swept))
                range.objects.push_back(m_marks.watch(object.get()));
        return range;
    }

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    RFMarks& m_marks;
    CVTimer m_timer;
    CVPoint m_last;
    std::vector<RFCellRange> m_kept;
    Corner m_start;
    bool m_isWaiting;
    const uint32_t m_rowChanges;
};

// From the current item to the next field beyond the other end of the range.
std::vector<RFObjectRef> stretchedAcross(RFInstance& instance, const RFGob& item, const RFCellRange& range, int step) {
    const std::vector<RFObjectRef> fields = rfFieldsAcross(instance, range.startRow);
    const auto placeOf = [&](const RFGob* object) {
        return std::ranges::find(fields, object, &RFObjectRef::get) - fields.begin();
    };
    // The current item is the fixed end, and the end of the range that is not the item moves. With
    // fields A B C D, the item B and B to C marked, a step right gives B to D and a step left
    // gives B alone. At the outermost field the clamp keeps the range as it is.
    const ptrdiff_t start = placeOf(&item), first = placeOf(range.objects.front().get());
    const ptrdiff_t end = std::clamp<ptrdiff_t>((first < start ? first : placeOf(range.objects.back().get())) + step, 0,
                                                std::ssize(fields) - 1);
    return {fields.begin() + std::min(start, end), fields.begin() + std::max(start, end) + 1};
}

std::u16string wordsOf(RFInstance& instance, const RFCellRange& range) {
    // Counts cells as rfSeenCells does, so hidden rows are left out where cells can be pasted.
    const RFSeenCells cells = rfSeenCells(instance, range);
    return rfWordsForCells(u"Marked", cells.rows.size(), cells.fields.size());
}

} // namespace

std::vector<RFObjectRef> rfFieldsAcross(RFInstance& instance, int row) {
    const RFRowPass pass(*instance.columns);
    std::vector<RFObjectRef> fields;
    for (const auto& object : instance.report->detail->objects)
        if (object->isField() && rfObjectIsSeen(instance, *object, row))
            fields.push_back(rfRendererOf(instance).marks.watch(object.get()));
    // From left to right by place in this row; fields at the same x keep their order in the
    // report.
    std::ranges::stable_sort(fields, {}, [&](const RFObjectRef& field) { return field.get()->GetX(instance, row); });
    return fields;
}

std::vector<RFObjectRef> rfFieldsInOrder(RFInstance& instance, int row) {
    std::vector<RFObjectRef> fields = rfFieldsAcross(instance, row);
    // Reading order: a report defined from the right begins with the rightmost field.
    if (rfIsDefinedFromRight(instance))
        std::ranges::reverse(fields);
    return fields;
}

RFSeenCells rfSeenCells(RFInstance& instance, const RFCellRange& range) {
    // Where cells are not pasted, hidden rows and fields in the range count too; otherwise just
    // those that are seen. References whose object is gone are dropped in both cases.
    const bool isAllMeant = !rfFormHabits(instance).cellsArePasted();
    RFSeenCells cells;
    for (int row = range.firstRow(); row <= range.lastRow() && row < instance.report->RowCount(); ++row)
        if (isAllMeant || rfTreeIsRowShown(instance, row))
            cells.rows.push_back(row);
    const RFRowPass pass(*instance.columns);
    std::ranges::copy_if(range.objects, std::back_inserter(cells.fields), [&](const RFObjectRef& field) {
        // Whether a field is seen is judged by the first row of the range and holds for its other
        // rows.
        return field && (isAllMeant || rfObjectIsSeen(instance, *field.get(), range.firstRow()));
    });
    if (isAllMeant)
        return cells;
    // A column may have moved since.
    std::ranges::stable_sort(cells.fields, {},
                             [&](const RFObjectRef& field) { return field.get()->GetX(instance, range.firstRow()); });
    if (rfIsDefinedFromRight(instance))
        std::ranges::reverse(cells.fields);
    return cells;
}

std::u16string rfWordsForCells(std::u16string_view done, size_t down, size_t across) {
    // For 3 rows and 2 fields this reads "Marked: 3 down, 2 across".
    return rfFormatMessage(u"%s: %d down, %d across", {done, int(down), int(across)});
}

const RFGob* rfCellAtHand(RFRowframeCtrl& control) {
    const RFGob* object = control.scrolling().currentObject();
    // Current objects outside the detail band, or that are no fields, cannot begin a range.
    return object && object->isField() && object->band->kind == RFBandKind::detail ? object : nullptr;
}

bool rfIsList(RFInstance& instance) {
    const int row = instance.columns->currentRow;
    if (rfIsGrid(instance.presentation) || row < 0)
        return true;
    const std::vector<RFObjectRef> fields = rfFieldsAcross(instance, row);
    const RFRowPass pass(*instance.columns);
    int32_t highestBottom = INT32_MAX, lowestTop = 0;
    for (const RFObjectRef& field : fields) {
        const CVRect place = rfDefinedRect(instance, *field.get(), row);
        highestBottom = std::min(highestBottom, place.bottom);
        lowestTop = std::max(lowestTop, place.top);
    }
    // The fields form a list if one horizontal line can cross them all. Fields from 10 to 30 and
    // 12 to 28 do, as 12 is less than 28; fields from 10 to 30 and 40 to 60 do not.
    return lowestTop < highestBottom;
}

int rfCompareCellObjects(RFInstance& instance, const RFGob& a, const RFGob& b) {
    if (!a.isField() || !b.isField())
        return 0;
    const int32_t left = a.GetX(instance, kFirstRow), right = b.GetX(instance, kFirstRow);
    return (left > right) - (left < right);
}

void rfSetCellSelection(RFInstance& instance, std::vector<RFCellRange> ranges) {
    const RFRowPass pass(*instance.columns);
    std::vector<RFCellRange> merged;
    for (RFCellRange& range : ranges) {
        // Done first, so that a range whose objects are all gone is not kept, and sorting can use
        // each reference unchecked.
        std::erase_if(range.objects, [](const RFObjectRef& object) { return !object; });
        // Ranges over the same rows become one, even if one was drawn upwards and the other
        // downwards: two cells marked one by one in row 4 end as a single range with two fields.
        const auto same = std::ranges::find_if(merged, [&](const RFCellRange& other) {
            return other.firstRow() == range.firstRow() && other.lastRow() == range.lastRow();
        });
        if (same != merged.end())
            same->objects.insert(same->objects.end(), range.objects.begin(), range.objects.end());
        else if (!range.objects.empty())
            merged.push_back(range);
    }
    for (RFCellRange& range : merged) {
        dropRepeated(range.objects);
        std::ranges::stable_sort(
            range.objects, {}, [&](const RFObjectRef& object) { return object.get()->GetX(instance, range.startRow); });
    }
    show(instance, std::move(merged));
}

void rfClearCellSelection(RFInstance& instance) {
    RFMarks& marks = rfRendererOf(instance).marks;
    // -1 means that no row has marked words. Resetting it while testing saves a repaint when there
    // was nothing to clear.
    if (std::exchange(marks.rowOfWords, -1) >= 0)
        instance.display->invalidateAll();
    if (!marks.cells.empty())
        show(instance, {});
}

// Nothing means that the key is not for cells and the caller may use it otherwise; a row number
// means that it was dealt with.
std::optional<int> rfStretchCells(RFRowframeCtrl& control, CVKey key, CVHeldKeys held) {
    RFInstance& instance = control.instance();
    const RFGob* item = rfCellAtHand(control);
    const bool isAcross = key == CVKey::left || key == CVKey::right, isDown = key == CVKey::up || key == CVKey::down;
    if (!held.shift || held.control || held.alt || (!isAcross && !isDown) || !item || instance.units.isPreview ||
        !instance.report->selectsByMouse())
        return std::nullopt;
    const int row = instance.columns->currentRow;
    // Accepting the text can fail or move the current item. The key is then used up without
    // marking, because item and row no longer hold.
    if (!control.scrolling().acceptText() || rfCellAtHand(control) != item || instance.columns->currentRow != row)
        return row;
    RFMarks& marks = rfRendererOf(instance).marks;
    const int step = key == CVKey::left || key == CVKey::up ? -1 : 1;
    // Goes on from the range marked last, or begins with the current item alone.
    RFCellRange range = marks.cells.empty() ? RFCellRange{row, row, {marks.watch(item)}} : marks.cells.back();
    if (isDown) {
        int next = range.endRow + step;
        // Steps over rows that are hidden in the tree. If there is no row left that way, the end
        // stays where it is.
        while (instance.columns->primary.isRow(next) && !rfTreeIsRowShown(instance, next))
            next += step;
        if (instance.columns->primary.isRow(next))
            range.endRow = next;
    } else {
        range.objects = stretchedAcross(instance, *item, range, step);
    }
    if (!marks.cells.empty())
        control.accessible().forget(wordsOf(instance, marks.cells.back()));
    // Leaves this one range; others that were marked with Control are gone.
    rfSetCellSelection(instance, {range});
    control.accessible().say(wordsOf(instance, range));
    return range.endRow;
}

std::unique_ptr<RFDrag> rfCellRangeDrag(RFRowframeCtrl& control, CVPoint start, CVHeldKeys held, bool isFromEditor) {
    return std::make_unique<CellRangeDrag>(control, start, held, isFromEditor);
}
