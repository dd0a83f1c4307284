// The current item goes from row to row, page to page and column to column, and the view follows it.
#include "include/rowframe.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/common/current/current_item.h"
#include "rf/engine/common/raised_flag.h"
#include "rf/engine/common/store/column_table.h"
#include "rf/engine/expr/evaluation_row.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/output/preview/preview.h"

#include <algorithm>

namespace {

bool contains(const std::vector<int>& columns, int column) {
    return std::ranges::find(columns, column) != columns.end();
}

int targetColumn(RFInstance& instance, int row, RFNavigation move, int argument) {
    const int current = rfCurrentColumn(*instance.rowframe);
    const std::vector<int> columns = rfOpenColumns(*instance.rowframe, row + 1);
    if (columns.empty())
        return current;
    switch (move) {
    case RFNavigation::firstColumn:
    case RFNavigation::firstItem:
        return columns.front();
    case RFNavigation::lastColumn:
    case RFNavigation::lastItem:
        return columns.back();
    case RFNavigation::column:
        return contains(columns, argument) ? argument : current;
    default:
        return current == 0 || contains(columns, current) ? current : columns.front();
    }
}

// Fetches rows that come as needed until this one is there.
bool reachRow(RFRowframe& report, int row) {
    while (row >= report.RowCount())
        if (report.RetrieveMore(false) != 1)
            return false;
    return row >= 0;
}

// The next row up or down in which the current column can stay current; the same row when there is none.
int neighbourRow(RFInstance& instance, int from, int direction) {
    const int column = rfCurrentColumn(*instance.rowframe), step = direction * std::max(1, instance.rowsPerDetail);
    for (int row = from < 0 ? 0 : from + step; reachRow(*instance.rowframe, row); row += step)
        if (column == 0 || contains(rfOpenColumns(*instance.rowframe, row + 1), column))
            return row;
    return from;
}

// The least move that shows a stretch. Of one that is too long the beginning wins.
int32_t movedToShow(int32_t position, int32_t room, int32_t from, int32_t to) {
    return std::min(from, std::max(position, to - room));
}

} // namespace

// Counted from 0.
int RFScrollService::targetRow(RFNavigation move, int argument) {
    RFRowframe& report = *m_instance.rowframe;
    const int current = rfCurrentRow(report) - 1;
    const RFView& view = m_instance.view;
    switch (move) {
    case RFNavigation::priorRow:
        return neighbourRow(m_instance, current, -1);
    case RFNavigation::nextRow:
        return neighbourRow(m_instance, current, 1);
    case RFNavigation::firstItem:
        return 0;
    case RFNavigation::lastItem:
        return report.RowCount() - 1;
    case RFNavigation::priorPage:
        UpdateScrollBars();
        return rfInstanceRowAtY(m_instance,
                                isInsideRow() ? view.limits.top - 1 : targetAmongRows(CVScrollStep::pageBack, 0));
    case RFNavigation::nextPage:
        UpdateScrollBars();
        reachRow(report, 2 * view.lastRow - view.firstRow + 2);
        UpdateScrollBars();
        return std::min(view.lastRow + 1, report.RowCount() - 1);
    case RFNavigation::row:
        return argument < 1 ? 0 : reachRow(report, argument - 1) ? argument - 1 : report.RowCount() - 1;
    default:
        return current;
    }
}

// A row just below the view comes in from below; one further off, like the first of a page, goes to the top.
int32_t RFScrollService::positionShowing(int row, RFNavigation move) const {
    const RFView& view = m_instance.view;
    const RFStrip strip(m_instance);
    const int line = strip.lineOf(row);
    const int32_t top = rfInstanceRowPosition(m_instance, line), page = std::max(1, m_instance.pages.pageHeight);
    if (isInsideRow()) {
        const int32_t last = std::max(top, lineEnd(line) - page);
        if (move == RFNavigation::firstItem || move == RFNavigation::lastItem)
            return move == RFNavigation::firstItem ? top : last;
        return std::min(last, top + view.scrollY - view.limits.top);
    }
    if (move == RFNavigation::firstItem || move == RFNavigation::priorPage)
        return top;
    if (line >= view.firstRow && line <= view.lastRow)
        return view.scrollY;
    const int32_t least = strip.lineBottom(line) - page;
    if (!m_instance.rowframe->groups.empty())
        return top / page * page >= least ? top / page * page : top;
    const bool isJustBelow = line == view.lastRow + 1 && move != RFNavigation::nextPage;
    return isJustBelow ? std::min(top, lineTopFrom(least)) : top;
}

void RFScrollService::showCurrentItem(RFNavigation move) {
    RFRowframe& report = *m_instance.rowframe;
    const int row = rfCurrentRow(report) - 1;
    if (!scrolls() || row < 0)
        return;
    UpdateScrollBars();
    int32_t x = m_instance.view.scrollX, y = positionShowing(row, move);
    const RFLineCell cell = rfInstanceRowColumnToObject(m_instance, row, rfCurrentColumn(report));
    if (cell.object) {
        const int gridLine = rfIsGrid(m_instance.presentation) ? 1 : 0;
        const RFEvaluationRow evaluation(m_instance, cell.row);
        const CVRect item = rfObjectRowRect(m_instance, *cell.object, cell.row).grown(gridLine, gridLine);
        if (!hasStyle(RF_STAYS_ACROSS))
            x = movedToShow(x, paneWidth(false), item.left, item.right);
        const bool choseColumn =
            move == RFNavigation::firstColumn || move == RFNavigation::lastColumn || move == RFNavigation::column;
        if (choseColumn && isInsideRow()) {
            constexpr int kGapBelow = 5;
            const int32_t rowTop = m_instance.columns->primary.layout(cell.row).top;
            y = movedToShow(y, m_instance.pages.pageHeight, rowTop + std::max(0, item.top - 1),
                            rowTop + item.bottom + kGapBelow);
        }
    }
    ScrollView(false, x, y);
}

void RFScrollService::Navigate(RFNavigation move, int argument) {
    RFRowframe& report = *m_instance.rowframe;
    // Who hears of one move cannot start another.
    if (m_isNavigating || m_instance.units.isPrinting)
        return;
    const RFRaisedFlag navigating(m_instance, m_isNavigating);
    if (RFPreview* preview = rfPreviewOf(m_instance))
        return NavigatePreview(*preview, move, argument);
    if (report.RowCount() == 0)
        return;
    const int row = targetRow(move, argument);
    if (row < 0)
        return;
    if (move != RFNavigation::stay)
        rfSetCurrentItem(report, row + 1, targetColumn(m_instance, row, move, argument));
    if (rfCurrentRow(report) == row + 1) // else the host kept the row
        showCurrentItem(move);
}
