// Moves the current item by rows, pages and columns, and scrolls to it.
#include "include/rowframe.h"
#include "rf/control/edit/editor_plan.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/tree/branch_keys.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "rf/output/preview/preview.h"

#include <algorithm>

namespace {

using Columns = std::vector<const RFColumnGob*>;

bool contains(const Columns& columns, int column) {
    return std::ranges::find(columns, column, &RFColumnGob::column) != columns.end();
}

RFCurrentItem targetItem(RFInstance& instance, int row, RFNavigation move, int argument) {
    const bool comesFromBranch = rfBranchHasKeys(instance) && move != RFNavigation::clickedRow;
    const int current = comesFromBranch ? rfColumnBeforeBranch(instance) : rfCurrentColumn(*instance.report);
    const Columns columns = rfOpenColumns(*instance.report, row + 1);
    const auto shownBy = [row](const RFColumnGob* object) { return RFCurrentItem{row + 1, object->column, object}; };
    if (columns.empty())
        return {row + 1, current};
    switch (move) {
    case RFNavigation::firstColumn:
    case RFNavigation::firstItem:
    case RFNavigation::rowStart:
        return shownBy(columns.front());
    case RFNavigation::lastColumn:
    case RFNavigation::lastItem:
        return shownBy(columns.back());
    case RFNavigation::column:
        return {row + 1, contains(columns, argument) ? argument : current};
    default:
        return current == 0 || contains(columns, current) ? RFCurrentItem{row + 1, current} : shownBy(columns.front());
    }
}

// The scroll position nearest to the present one that shows a range. If the range is too long, its beginning is shown.
int32_t movedToShow(int32_t position, int32_t room, int32_t from, int32_t to) {
    return std::min(from, std::max(position, to - room));
}

} // namespace

// Fetches rows that come as needed until this one is there.
bool RFScrollService::reachRow(int row) {
    for (bool hasMore = true; row >= m_instance.report->RowCount(); m_instance.stopIfEnded()) {
        if (!hasMore)
            return false;
        hasMore = m_instance.report->RetrieveMore(false) == 1;
    }
    return row >= 0;
}

// The row at the same place in the line above or below, or the last one of a shorter line.
int RFScrollService::rowInNextLine(int row, int direction) const {
    const int across = std::max(1, m_instance.rowsPerDetail);
    if (across == 1 || m_instance.report->groups.empty())
        return row + direction * across;
    const RFStrip strip(m_instance);
    const int line = strip.lineOf(row), next = direction > 0 ? line + strip.rowsInLine(line) : strip.lineOf(line - 1);
    const bool isThere = next >= 0 && next < m_instance.report->RowCount();
    return isThere ? next + std::min(row - line, strip.rowsInLine(next) - 1) : next;
}

// The next row up or down in which the current column can stay current; the same row when there is none.
int RFScrollService::neighbourRow(int from, int direction) {
    RFRowframe& report = *m_instance.report;
    const bool isOpenHere = from < 0 || !rfOpenColumns(report, from + 1).empty();
    const int column = isOpenHere ? rfCurrentColumn(report) : 0;
    for (int row = from < 0 ? 0 : rowInNextLine(from, direction); reachRow(row); row = rowInNextLine(row, direction))
        if (rfTreeIsRowShown(m_instance, row) && (column == 0 || contains(rfOpenColumns(report, row + 1), column)))
            return row;
    return from;
}

// Counted from 0.
int RFScrollService::targetRow(RFNavigation move, int argument) {
    RFRowframe& report = *m_instance.report;
    const int current = rfCurrentRow(report) - 1;
    const RFView& view = m_instance.view;
    switch (move) {
    case RFNavigation::priorRow:
        return neighbourRow(current, -1);
    case RFNavigation::nextRow:
        return neighbourRow(current, 1);
    case RFNavigation::firstItem:
        return 0;
    case RFNavigation::lastItem:
        return report.RowCount() - 1;
    case RFNavigation::priorPage:
        UpdateScrollBars();
        return rfInstanceRowAtY(m_instance, isInsideRow() ? lineTopAbove(view.limits.top)
                                                          : targetAmongRows(CVScrollStep::pageBack, 0));
    case RFNavigation::nextPage:
        UpdateScrollBars();
        reachRow(2 * view.lastRow - view.firstRow + 2);
        UpdateScrollBars();
        return std::min(view.lastRow + 1, report.RowCount() - 1);
    case RFNavigation::row:
    case RFNavigation::rowStart:
    case RFNavigation::clickedRow:
        return argument < 1 ? 0 : reachRow(argument - 1) ? argument - 1 : report.RowCount() - 1;
    default:
        return current;
    }
}

// The scroll position that shows a row. A row just below the view comes to its lower edge. One that is further away, or
// begins a page, comes to the top.
int32_t RFScrollService::positionShowing(int row, RFNavigation move) const {
    const RFView& view = m_instance.view;
    const RFStrip strip(m_instance);
    const int line = strip.lineOf(row);
    const int32_t top = rfInstanceRowPosition(m_instance, line), page = std::max(1, m_instance.pages.pageHeight);
    const bool turnsPage = move == RFNavigation::priorPage || move == RFNavigation::nextPage;
    if (isInsideRow()) {
        if (turnsPage && top == view.limits.top) // there is no further row in this direction
            return view.scrollY;
        const int32_t last = std::max(top, lineEnd(line) - page);
        if (move == RFNavigation::lastItem || move == RFNavigation::priorPage)
            return last;
        if (move == RFNavigation::firstItem || move == RFNavigation::nextPage)
            return top;
        return std::min(last, top + view.scrollY - view.limits.top);
    }
    if (move == RFNavigation::firstItem)
        return top;
    if (move == RFNavigation::priorPage) // going back to a row that is higher than the window shows its end first
        return std::max(top, std::min(lineEnd(line) - page, view.scrollY));
    // At the end, the summary below the last row is shown, too.
    const bool isAtEnd = line + strip.rowsInLine(line) == m_instance.report->RowCount();
    if (isAtEnd && (move == RFNavigation::nextPage || move == RFNavigation::lastItem))
        return std::max(view.scrollY, std::min(top, view.limits.bottom));
    if (line >= view.firstRow && line <= view.lastRow)
        return view.scrollY;
    const int32_t least = strip.lineBottom(line) - page;
    if (!m_instance.report->groups.empty() && (m_instance.pages.isPaginated || !m_instance.report->tree))
        return top / page * page >= least ? top / page * page : top;
    const bool isJustBelow = line == view.lastRow + 1 && move != RFNavigation::nextPage;
    return isJustBelow ? std::min(top, lineTopFrom(least)) : top;
}

void RFScrollService::showCurrentItem(RFNavigation move) {
    const int row = rfCurrentRow(*m_instance.report) - 1;
    if (!scrolls() || row < 0)
        return;
    UpdateScrollBars();
    const auto across = [&] { return isInSecondPane() ? m_instance.view.secondScrollX : m_instance.view.scrollX; };
    int32_t x = across(), y = positionShowing(row, move);
    if (const RFGob* object = currentObject()) {
        const int line = RFStrip(m_instance).lineOf(row), gridLine = rfIsGrid(m_instance.presentation) ? 1 : 0;
        const CVRect item = rfObjectRowRect(m_instance, *object, line).grown(gridLine, gridLine);
        if (!hasStyle(RF_STAYS_ACROSS) && move != RFNavigation::clickedRow) {
            choosePane(item);
            x = movedToShow(across(), paneWidth(isInSecondPane()), item.left, item.right);
        }
        if (object->band->kind == RFBandKind::detail)
            y = positionShowing(item, line, move, y);
    }
    ScrollView(isInSecondPane(), x, y);
}

// People split a window to keep its first columns in sight.
void RFScrollService::choosePane(const CVRect& item) {
    const RFView& view = m_instance.view;
    if (view.splitX == 0 || !rfFormHabits(m_instance).firstPaneStays())
        return;
    const auto shows = [&](bool isSecond, int32_t x) {
        return item.left >= x && item.right <= x + paneWidth(isSecond);
    };
    const bool isSecond = !shows(false, view.scrollX) || (m_isInSecondPane && shows(true, view.secondScrollX));
    if (isSecond != m_isInSecondPane)
        enterPane(isSecond);
}

// The scroll position that shows the item, in a row that is higher than the window.
int32_t RFScrollService::positionShowing(const CVRect& item, int line, RFNavigation move, int32_t position) const {
    constexpr RFNavigation kToColumns[] = {RFNavigation::nextColumn, RFNavigation::firstColumn,
                                           RFNavigation::lastColumn, RFNavigation::rowStart,
                                           RFNavigation::column,     RFNavigation::stay};
    constexpr RFNavigation kPastItems[] = {RFNavigation::priorPage, RFNavigation::nextPage, RFNavigation::clickedRow};
    const int32_t rowTop = m_instance.columns->primary.layout(line).top, page = m_instance.pages.pageHeight;
    // In forms, the current item must be visible before the user types, also on a card that is higher than the window,
    // or in a row that its edge cuts.
    const bool mustBeSeen = rfFormHabits(m_instance).keysBringPlaceBack();
    const bool isOnHighCard = mustBeSeen && lineEnd(line) - rowTop > page && std::ranges::count(kPastItems, move) == 0;
    const bool isCut = mustBeSeen && move == RFNavigation::stay && !isPlaceSeen();
    if (!isOnHighCard && !isCut && !(isInsideRow() && std::ranges::count(kToColumns, move) > 0))
        return position;
    constexpr int kGapBelow = 5;
    const int32_t top = rowTop + std::max(0, item.top - 1), bottom = rowTop + item.bottom + kGapBelow;
    const bool isBeingRead = isOnHighCard && bottom - top > page && top < position + page / 2 && bottom > position;
    return isBeingRead ? position : movedToShow(position, page, top, bottom);
}

bool RFScrollService::isInSecondPane() const {
    return m_isInSecondPane && m_instance.view.splitX > 0;
}

void RFScrollService::enterPane(bool isSecond) {
    m_isInSecondPane = isSecond;
    m_instance.display->editorChanged();
}

bool RFScrollService::acceptText() {
    const bool isEdited = m_instance.columns->typed || (m_window && rfEditableObject(m_instance));
    return !isEdited || rfAcceptText(*m_instance.report);
}

bool RFScrollService::Navigate(RFNavigation move, int argument) {
    RFRowframe& report = *m_instance.report;
    // An event handler of the host cannot start a second move during the first.
    if (m_isNavigating || m_instance.units.isPrinting)
        return false;
    const RFRaisedFlag navigating(m_isNavigating);
    const bool isTab = move == RFNavigation::priorColumn || move == RFNavigation::nextColumn;
    if (RFPreview* preview = rfPreviewOf(m_instance))
        return NavigatePreview(*preview, move, argument), isTab;
    const auto target = [&] {
        const int row = report.RowCount() == 0 ? -1 : targetRow(move, argument);
        return row < 0 ? RFCurrentItem() : targetItem(m_instance, row, move, argument);
    };
    // The typed text is accepted before the target is found, because it may change which items are protected.
    const bool isStep = isTab || move == RFNavigation::priorRow || move == RFNavigation::nextRow;
    // In a form, trying to leave the item accepts its text, even if there is no other item to go to.
    const bool isDone = move != RFNavigation::stay && rfFormHabits(m_instance).goingOnAcceptsText();
    if (isStep || isDone || target() != rfCurrentItem(report)) {
        if (!acceptText())
            return false;
        if (move != RFNavigation::clickedRow)
            rfClearCellSelection(m_instance);
    }
    if (report.RowCount() == 0)
        return true;
    const bool isOut = isTab && !tabOn(move == RFNavigation::nextColumn ? 1 : -1, argument != 0);
    const RFCurrentItem item = target();
    // Without a target in this direction, the user has not arrived anew, and the item's text is not selected again.
    constexpr RFNavigation kNamed[] = {RFNavigation::row, RFNavigation::rowStart, RFNavigation::clickedRow,
                                       RFNavigation::column};
    if (isTab ? !isOut : item != rfCurrentItem(report) || std::ranges::count(kNamed, move) > 0) {
        ++m_arrivals;
        m_instance.display->editorChanged();
    }
    if (isTab)
        return chooseRow(), isOut;
    const bool isAtEnd = isStep && item.row == rfCurrentRow(report);
    if (item.row > 0 && move != RFNavigation::stay && m_instance.presentation != RFPresentation::crosstab)
        rfGoToItem(report, item);
    if (rfCurrentRow(report) == item.row) // otherwise the host has refused the new row
        showCurrentItem(move);
    chooseRow();
    return isAtEnd;
}

RFScrollService::RowIdentity RFScrollService::identityOfRow() const {
    const RFColumnTable& table = *m_instance.columns;
    return {table.rows().life(), table.primary.isRow(table.currentRow) ? table.primary.row(table.currentRow).id : 0};
}
