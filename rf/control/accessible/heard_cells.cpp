// Who cannot see a line hears it as a whole, and goes through its cells where nothing is typed: sideways along the line
// and into its nested reports, and with the current row down a column.
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/accessible/child_accessible.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/report/form_habits.h"

#include <algorithm>

namespace {

using Child = std::shared_ptr<RFChildAccessible>;

// Climbs to the item that stands in the window's own report, however deep the cell is nested. Null
// stays null.
Child outermost(Child child) {
    while (const Child around = child ? child->within() : nullptr)
        child = around;
    return child;
}

void scrollSidewaysTo(RFRowframeCtrl& control, RFChildAccessible& cell) {
    std::optional<int32_t> before;
    for (;;) {
        CVRect rect;
        if (const auto found = cell.find()) {
            const RFElementPlace place = found->report->place(found->element);
            // The place is asked for again after each step, as scrolling moves it. If the left
            // edge is still where it was before the step, scrolling has come to its end, and
            // without this check the loop would go on forever.
            if (place.isInView || place.rect.isEmpty() || before == place.rect.left)
                return;
            rect = place.rect;
        }
        before = rect.left;
        control.scrolling().HScroll(control.scrolling().isInSecondPane(),
                                    rect.left > 0 ? CVScrollStep::lineForward : CVScrollStep::lineBack);
    }
}

} // namespace

bool rfIsReadAlone(RFRowframeCtrl& control, const RFElement& element) {
    // Without a chosen cell the result is empty, and an empty result equals no element.
    return control.accessible().cellReadAlone(element) == element;
}

// The inner cell has the focus only while it is alive and the item around it is still the focused
// one. After a move to another line the focus falls back to the element of that line, without
// `m_innerCell` being reset.
Child RFRowframeAccessible::focusedElement() {
    const Child line = childFor(rfFocusedElement(*m_control)), inner = m_innerCell.lock();
    return inner && line && outermost(inner) == line && inner->isAlive() ? inner : line;
}

// The chosen object is kept without a row and combined with the row of `inLine`, so the same
// column is heard again when the current row changes. It does not count in a line of another band
// or where it is hidden.
std::optional<RFElement> RFRowframeAccessible::cellReadAlone(const RFElement& inLine) const {
    const RFElement cell{m_cell.get(), inLine.row, m_choice};
    const bool isThere = cell.object && cell.object->band == inLine.object->band &&
                         RFElementOrder(m_control->instance()).contains(cell) &&
                         rfElementPlace(*m_control, cell).isVisible;
    return isThere ? std::optional(cell) : std::nullopt;
}

void RFRowframeAccessible::readAlone(const Child& cell) {
    const Child inLine = outermost(cell);
    const auto found = inLine->find();
    if (!found)
        return;
    m_cell = m_control->marks().watch(found->element.object);
    m_choice = found->element.choice;
    m_rowInPreview = found->element.row;
    // For a cell of a nested report, `m_cell` holds the object around it in the line, and this the
    // cell itself.
    m_innerCell = cell == inLine ? nullptr : cell;
    scrollSidewaysTo(*m_control, *cell);
    noticeChange();
}

// Tries to go into the current item first, then to its neighbours inside the items around it, and
// at last along the line. False leaves the key to others.
bool RFRowframeAccessible::readCellBeside(int direction) {
    const bool isReading =
        isAnybodyListening() && rfFormHabits(m_control->instance()).readersHearLabels() && bringUpToDate();
    Child from = isReading && rfIsWholeLineCurrent(*m_control) ? focusedElement() : nullptr;
    if (!from)
        return false;
    if (const Child first = direction > 0 ? from->cellBehind(-1, direction) : nullptr)
        return readAlone(first), true;
    for (; const Child around = from->within(); from = around) {
        const Child next = around->cellBehind(from->indexInParent(), direction);
        // Going back from the first inner cell ends at the item around it. Going forward from the
        // last one climbs further out until something follows.
        if (next || direction < 0)
            return readAlone(next ? next : around), true;
    }
    const auto found = from->find();
    if (!found)
        return false;
    const std::vector<RFElement> cells = rfCellsOfLine(*found->report, found->element);
    // With three cells, a step forward from the last gives 2 + 1 = 3, which is no cell, so the key
    // is not used. A step back from the first gives -1, which leads to the whole line.
    const ptrdiff_t next = std::ranges::find(cells, found->element) - cells.begin() + direction;
    if (next >= std::ssize(cells))
        return false;
    if (next >= 0)
        return readAlone(childFor(cells[size_t(next)])), true;
    m_cell = {}; // before the first cell, the whole line is heard again
    m_focus.reset();
    noticeChange();
    return true;
}

bool RFRowframeAccessible::readCellBelow(int direction) {
    const Child from = m_innerCell.lock();
    if (!from || !isAnybodyListening() || !bringUpToDate() || focusedElement() != from)
        return false;
    const Child around = from->within();
    Child next = from;
    // Neighbours are passed in their order until one is in the same column as `from`. If there is
    // none, the focus stays.
    do
        next = around->cellBehind(next->indexInParent(), direction);
    while (next && !next->isBelowOrAbove(*from));
    if (next)
        readAlone(next);
    return next != nullptr;
}
