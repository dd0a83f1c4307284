// Turns steps of scroll bars, wheel, keys and hosts into scroll positions.
#include "platform/windows/window.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/render/grid/grid_scroll.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/preview/preview.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace {

int32_t lineWidth(int32_t viewWidth) {
    constexpr int32_t kNarrow = 88;
    return viewWidth < kNarrow ? 10 : viewWidth / 8;
}

CVScrollStep pageStepFor(CVScrollStep step) {
    if (step == CVScrollStep::lineBack)
        return CVScrollStep::pageBack;
    return step == CVScrollStep::lineForward ? CVScrollStep::pageForward : step;
}

} // namespace

// A step of one line within a row or sheet that is taller than the view.
int32_t RFScrollService::lineHeight(int32_t page) {
    constexpr int32_t kLow = 10;
    return page < kLow ? 1 : page / 5;
}

// In forms, pages overlap a little, so that a line of text that the edge of the view cuts is whole on the next page.
int32_t RFScrollService::pageInRow(int32_t page) const {
    constexpr int32_t kLineOfText = 24;
    return rfFormHabits(m_instance).pagesOverlap() ? page - std::min(page / 4, kLineOfText) : page;
}

// The top of the first line of rows that begins at `y` or below; `y` itself when there is none.
int32_t RFScrollService::lineTopFrom(int32_t y) const {
    const RFStrip strip(m_instance);
    const int count = m_instance.columns->primary.rowCount();
    for (int row = rfInstanceRowAtY(m_instance, y); row < count; row = strip.nextLine(row)) {
        const int32_t top = rfInstanceRowPosition(m_instance, row);
        if (top >= y)
            return top;
    }
    return y;
}

int32_t RFScrollService::lineTopAt(int32_t y) const {
    return std::max(0, rfInstanceRowPosition(m_instance, rfInstanceRowAtY(m_instance, std::max(0, y))));
}

// The top of the line above y. At the end of a page there may be none for a while.
int32_t RFScrollService::lineTopAbove(int32_t y) const {
    const RFStrip strip(m_instance);
    int row = rfInstanceRowAtY(m_instance, y - 1);
    while (row > 0 && rfInstanceRowPosition(m_instance, row) >= y)
        row = strip.lineOf(row - 1);
    return std::max(0, rfInstanceRowPosition(m_instance, row));
}

// Below the trailers and the summary that follow the row.
int32_t RFScrollService::lineEnd(int row) const {
    RFStrip strip(m_instance);
    const std::vector<RFStripBand>& bands = strip.bandsOfLine(strip.lineOf(row));
    return bands.empty() ? 0 : bands.back().bottom;
}

bool RFScrollService::hasMoreOfRow(bool isBack) {
    if (!scrolls() || m_instance.units.isOnPaper())
        return false;
    UpdateScrollBars();
    const int32_t y = m_instance.view.scrollY, page = m_instance.pages.pageHeight;
    const int row = rfInstanceRowAtY(m_instance, y);
    const int32_t top = rfInstanceRowPosition(m_instance, row), end = lineEnd(row);
    return end - top > page && (isBack ? top < y : end > y + page);
}

// Grids go from column to column.
int32_t RFScrollService::stepAcross(bool isSecondPane, CVScrollStep step, int32_t position) {
    const CVScrollRange pane = range(isSecondPane ? CVBar::secondHorizontal : CVBar::horizontal);
    const int32_t width = m_instance.units.isPreview ? pane.page : m_instance.view.width;
    const auto by = [&](RFSidewaysScroll scroll, int32_t usual) {
        const bool hasColumns = rfLayoutOf(m_instance).gridColumns && !m_instance.units.isPreview;
        return hasColumns ? rfGridScrollAmount(m_instance, scroll, isSecondPane, usual) : usual;
    };
    switch (step) {
    case CVScrollStep::lineBack:
        return by(RFSidewaysScroll::lineLeft, -lineWidth(width));
    case CVScrollStep::lineForward:
        return by(RFSidewaysScroll::lineRight, lineWidth(width));
    case CVScrollStep::pageBack:
        return by(RFSidewaysScroll::pageLeft, -pane.page);
    case CVScrollStep::pageForward:
        return by(RFSidewaysScroll::pageRight, pane.page);
    case CVScrollStep::position:
        return std::clamp(position, 0, pane.maximum) - pane.position;
    default:
        return 0;
    }
}

void RFScrollService::HScroll(bool isSecondPane, CVScrollStep step, int32_t position) {
    if (!scrolls() || m_instance.units.isPrinting)
        return;
    UpdateScrollBars();
    if (RFPreview* preview = rfPreviewOf(m_instance)) {
        const CVPoint before = preview->position();
        preview->scrollAcrossTo(before.x + stepAcross(isSecondPane, step, position));
        return previewScrolled(*preview, before);
    }
    const RFView& view = m_instance.view;
    const int32_t x = isSecondPane ? view.secondScrollX : view.scrollX;
    ScrollView(isSecondPane, x + stepAcross(isSecondPane, step, position), view.scrollY);
}

int32_t RFScrollService::targetInsideRow(CVScrollStep step, int32_t position) const {
    const RFView& view = m_instance.view;
    const int32_t page = std::max(1, m_instance.pages.pageHeight);
    switch (step) {
    case CVScrollStep::lineBack:
        return view.scrollY - lineHeight(page);
    case CVScrollStep::lineForward:
        return view.scrollY + lineHeight(page);
    case CVScrollStep::pageBack:
        return view.scrollY - pageInRow(page);
    case CVScrollStep::pageForward:
        return view.scrollY + pageInRow(page);
    case CVScrollStep::start:
        return view.limits.top;
    case CVScrollStep::end:
        return view.limits.bottom;
    case CVScrollStep::position:
        break;
    }
    return view.limits.top + std::min(position, view.limits.bottom - view.limits.top);
}

// Steps go from line to line. A line that is taller than the view is passed in smaller steps, so that all of it is
// seen.
int32_t RFScrollService::targetAmongRows(CVScrollStep step, int32_t position) const {
    const int32_t y = m_instance.view.scrollY, page = std::max(1, m_instance.pages.pageHeight);
    const int32_t last = m_instance.view.limits.bottom;
    switch (step) {
    case CVScrollStep::lineForward: {
        const int32_t next = lineTopFrom(y + 1);
        return next - y > page || lineTopAt(next) != next ? y + lineHeight(page) : next;
    }
    case CVScrollStep::lineBack: {
        const int32_t before = lineTopAbove(y);
        return y - before > page ? y - lineHeight(page) : before;
    }
    case CVScrollStep::pageForward: {
        const int32_t next = lineTopAt(y + page);
        return next > y ? next : y + pageInRow(page);
    }
    case CVScrollStep::pageBack: {
        const int32_t before = lineTopFrom(std::max(0, y - page));
        return before < y ? before : y - pageInRow(page);
    }
    case CVScrollStep::start:
        return 0;
    case CVScrollStep::end:
        return last;
    case CVScrollStep::position:
        break;
    }
    if (position >= last)
        return last;
    const int row = rfInstanceRowAtY(m_instance, position);
    const int32_t top = lineTopAt(position);
    return std::max(top, std::min(position, lineEnd(row) - page));
}

void RFScrollService::VScroll(CVScrollStep step, int32_t position) {
    if (!scrolls() || m_instance.units.isPrinting)
        return;
    UpdateScrollBars();
    if (m_instance.report->settings.scrollsByPage)
        step = pageStepFor(step);
    position = std::max(position, 0);
    if (RFPreview* preview = rfPreviewOf(m_instance))
        return scrollPreviewDown(*preview, step, position);
    const RFView& view = m_instance.view;
    int32_t y = isInsideRow() ? targetInsideRow(step, position) : targetAmongRows(step, position);
    // At the end, further rows are fetched, if the retrieve brings them as needed.
    if (!isInsideRow() && y >= view.limits.bottom && m_instance.report->RetrieveMore(step == CVScrollStep::end) == 1) {
        UpdateScrollBars();
        y = targetAmongRows(step, position);
    }
    ScrollView(false, view.scrollX, std::clamp(y, view.limits.top, view.limits.bottom));
}

void RFScrollService::scrollBy(int32_t pixels) {
    UpdateScrollBars();
    const RFView& view = m_instance.view;
    ScrollView(false, view.scrollX, std::clamp(view.scrollY + pixels, view.limits.top, view.limits.bottom));
}

void RFScrollService::beginViewWith(int row) {
    UpdateScrollBars();
    scrollBy(rfInstanceRowPosition(m_instance, row) - m_instance.view.scrollY);
}

// Whether one notch of the wheel must stop here, because another line would skip a part of the report that was never in
// view. In a print preview it stops at the end of a sheet and at the beginning of the next.
bool RFScrollService::isNotchOver(CVScrollStep step, int32_t from, int sheet) const {
    if (const RFPreview* preview = rfPreviewOf(m_instance))
        return preview->sheet() != sheet || preview->isAtEdge(step == CVScrollStep::lineForward);
    return !isInsideRow() && std::abs(targetAmongRows(step, 0) - from) > std::max(1, m_instance.pages.pageHeight);
}

void RFScrollService::turnWheel(bool isBack, int lines) {
    if (!scrolls() || m_instance.units.isPrinting)
        return;
    const CVScrollStep line = isBack ? CVScrollStep::lineBack : CVScrollStep::lineForward;
    const RFPreview* preview = rfPreviewOf(m_instance);
    const int sheet = preview ? preview->sheet() : 0;
    const int32_t from = m_instance.view.scrollY;
    if (lines < 0 || m_instance.report->settings.scrollsByPage)
        VScroll(pageStepFor(line));
    else
        for (int done = 0; done < lines && (done == 0 || !isNotchOver(line, from, sheet)); ++done)
            VScroll(line);
    if (lines != 0 && m_instance.view.scrollY == from && isInsideRow())
        leaveRow(isBack);
}

// When a row is higher than the window, the scroll bar moves only inside that row. The wheel goes on to the next one.
void RFScrollService::leaveRow(bool isBack) {
    const int next = rowInNextLine(rfInstanceRowAtY(m_instance, m_instance.view.limits.top), isBack ? -1 : 1);
    if (!reachRow(next))
        return;
    UpdateScrollBars();
    const int32_t top = rfInstanceRowPosition(m_instance, next), end = lineEnd(next) - m_instance.pages.pageHeight;
    ScrollView(false, m_instance.view.scrollX, isBack ? std::max(top, end) : top);
}

void RFScrollService::scroll(CVBar bar, CVScrollStep step, int32_t position) {
    if (bar == CVBar::vertical)
        VScroll(step, position);
    else
        HScroll(bar == CVBar::secondHorizontal, step, position);
}

void RFScrollService::scrollToPixel(CVBar bar, int32_t position) {
    UpdateScrollBars();
    if (const RFPreview* preview = rfPreviewOf(m_instance); preview && bar == CVBar::vertical)
        position = int32_t(std::min<int64_t>(int64_t(position) + preview->sheetTop(), INT32_MAX));
    scroll(bar, CVScrollStep::position, position);
}

// All scrolling ends here.
void RFScrollService::ScrollView(bool isSecondPane, int32_t x, int32_t y) {
    RFView& view = m_instance.view;
    int32_t& scrollX = isSecondPane ? view.secondScrollX : view.scrollX;
    const int32_t xBefore = std::exchange(scrollX, x), yBefore = std::exchange(view.scrollY, y);
    UpdateScrollBars();
    const bool movedAcross = scrollX != xBefore, movedDown = view.scrollY != yBefore;
    if (!movedAcross && !movedDown)
        return;
    m_window->invalidateAll();

    RFRowframe& report = *m_instance.report;
    if (movedAcross)
        report.FireEvent(RFEventCode::scrolledAcross, {m_instance.units.fromPixelsX(scrollX), isSecondPane ? 2 : 1});
    if (movedDown)
        report.FireEvent(RFEventCode::scrolledDown, {m_instance.units.fromPixelsY(range(CVBar::vertical).position)});
}
