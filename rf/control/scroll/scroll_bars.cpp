// How far a report can be scrolled, and the bars that show it.
#include "include/rowframe.h"
#include "platform/windows/window.h"
#include "rf/control/handles.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/preview/preview.h"

#include <algorithm>
#include <utility>

namespace {
constexpr std::chrono::milliseconds kPause(10); // between two steps of measuring rows
}

RFScrollService::RFScrollService(RFInstance& instance, CVWindow* window, const uint32_t& style)
    : m_instance(instance), m_window(window), m_style(style),
      m_idle([this] { rfWithoutExceptions([this] { measureWhileIdle(); }); }) {}

bool RFScrollService::scrolls() const {
    return m_window && !hasStyle(RF_PASSIVE);
}

bool RFScrollService::isInsideRow() const {
    const RFBand& detail = *m_instance.report->detail;
    return !m_instance.units.isOnPaper() && !detail.heightAutosize && !m_instance.hasOwnRowHeights &&
           m_instance.columns->primary.rowCount() > 0 &&
           m_instance.pages.pageHeight < m_instance.units.toPixelsY(detail.height);
}

int32_t RFScrollService::paneWidth(bool isSecondPane) const {
    const RFView& view = m_instance.view;
    if (view.splitX == 0)
        return view.width;
    return isSecondPane ? std::max(0, view.width - view.splitX - rfSplitBarWidth()) : view.splitX;
}

// With one pixel for the last line of a grid.
int32_t RFScrollService::contentWidth() const {
    return m_instance.units.toPixelsX(m_instance.contentWidth) + (rfIsGrid(m_instance.presentation) ? 1 : 0);
}

CVScrollRange RFScrollService::range(CVBar bar) const {
    if (const RFPreview* preview = rfPreviewOf(m_instance))
        return preview->range(bar);
    const RFView& view = m_instance.view;
    switch (bar) {
    case CVBar::horizontal:
        return {view.scrollX, view.limits.x, paneWidth(false)};
    case CVBar::secondHorizontal:
        return {view.secondScrollX, view.limits.secondX, paneWidth(true)};
    case CVBar::vertical:
        break;
    }
    return {view.scrollY - view.limits.top, view.limits.bottom - view.limits.top, m_instance.pages.pageHeight};
}

int32_t RFScrollService::positionOfThumb(CVBar bar, int32_t thumb) const {
    constexpr int64_t kBarLength = 10000;
    const CVScrollRange pixels = range(bar);
    if (pixels.maximum <= 0)
        return 0;
    const int64_t page = std::max(0, pixels.page);
    const int64_t span = kBarLength - page * kBarLength / (page + pixels.maximum);
    return int32_t((pixels.maximum * std::clamp<int64_t>(thumb, 0, span) + span - 1) / span);
}

void RFScrollService::layOut(int32_t width, int32_t height) {
    RFRowframe& report = *m_instance.report;
    const int32_t pageBefore = m_laidOutPage;
    const int firstRow = m_instance.view.firstRow;
    report.SetViewSize(width, height);
    RFLayoutService& layout = rfLayoutOf(m_instance);
    // Hosts ask a data store for exact positions of rows. A window may estimate those that are not in view.
    const auto placeRows = [&](RFStaleLayout reason) {
        m_window ? layout.placeRowsInWindow(reason) : layout.placeRows(reason);
    };
    if (const RFStaleLayout reason = std::exchange(m_instance.isLayoutStale, false)) {
        m_laidOutPage = m_instance.pages.pageHeight;
        placeRows(reason);
        // Headers and footers that size themselves have been measured only now.
        report.SetViewSize(width, height);
    }
    if (std::exchange(m_laidOutPage, m_instance.pages.pageHeight) != m_instance.pages.pageHeight)
        placeRows(false);

    // With another zoom, and with groups on pages of another height, all rows have moved: the first one stays in view.
    const bool isZoomed = std::exchange(m_laidOutZoom, m_instance.units.zoom) != m_instance.units.zoom;
    if (m_instance.view.scrollY > 0 && (isZoomed || (pageBefore != m_laidOutPage && m_instance.pages.isPaginated)))
        m_instance.view.scrollY = std::max(0, rfInstanceRowPosition(m_instance, firstRow));
    layout.measureRowsInView();
}

// Whether the report fits into the window without scroll bars. Then there are none, although one bar could make the
// other necessary.
bool RFScrollService::fitsWithoutBars() const {
    const CVSize whole = m_window->size();
    const RFBandPlaces places = rfBandPlaces(m_instance);
    const int32_t room = places.footer.top - places.rows.top + whole.height - m_instance.view.height;
    return m_instance.view.splitX == 0 && contentWidth() <= whole.width && m_instance.pages.totalHeight <= room;
}

void RFScrollService::limitAcross(bool isSecondPane, bool fits) {
    RFView& view = m_instance.view;
    int32_t& position = isSecondPane ? view.secondScrollX : view.scrollX;
    int32_t& limit = isSecondPane ? view.limits.secondX : view.limits.x;
    const bool isUnused = fits || (isSecondPane && view.splitX == 0);
    // Reports that are read from the right are scrolled by their distance from the right end, and begin there.
    const bool isFromRight = rfRunsFromRight(m_instance);
    // What stays in sight in the first pane is not shown again in the second one.
    const bool goesOn = isSecondPane && rfFormHabits(m_instance).firstPaneStays() && !isFromRight;
    const int32_t least = goesOn && !isUnused ? view.scrollX + view.splitX : 0;
    const int32_t before =
        std::exchange(limit, isUnused ? 0 : std::max(least, contentWidth() - paneWidth(isSecondPane)));
    if (hasStyle(RF_RIGHT_TO_LEFT) || isFromRight)
        position += limit - before;
    position = std::clamp(position, least, limit);
    if (isFromRight && !rfIsMirrored(m_instance) && view.splitX == 0) // what is narrower stands at the right edge, too
        position += std::min(contentWidth() - view.width, 0);
}

// Scrolled to the end, the view still begins with a whole line, or with a whole page where groups make pages.
int32_t RFScrollService::lastY() const {
    const int rows = m_instance.columns->primary.rowCount();
    const int32_t page = m_instance.pages.pageHeight, content = m_instance.pages.totalHeight;
    if (rows == 0 || page <= 0 || content <= page)
        return 0;
    if (content - rfInstanceRowPosition(m_instance, rows - 1) >= page)
        return content - page;
    return m_instance.pages.isPaginated ? (content - 1) / page * page : lineTopFrom(content - page);
}

void RFScrollService::limitDown(bool fits) {
    RFView& view = m_instance.view;
    if (isInsideRow()) {
        const int row = rfInstanceRowAtY(m_instance, view.scrollY);
        view.limits.top = rfInstanceRowPosition(m_instance, row);
        view.limits.bottom = std::max(view.limits.top, lineEnd(row) - std::max(1, m_instance.pages.pageHeight));
    } else {
        view.limits.top = 0;
        view.limits.bottom = fits ? 0 : lastY();
    }
    view.scrollY = std::clamp(view.scrollY, view.limits.top, view.limits.bottom);
}

// Without its bar a window can still be scrolled by keys and by the host.
void RFScrollService::showBars() {
    m_window->setSplit(m_instance.view.splitX, rfSplitBarWidth());
    for (const CVBar bar : {CVBar::horizontal, CVBar::secondHorizontal, CVBar::vertical}) {
        const bool isWanted = hasStyle(bar == CVBar::vertical ? RF_VERTICAL_BAR : RF_HORIZONTAL_BAR);
        m_window->setScrollRange(bar, isWanted ? range(bar) : CVScrollRange());
    }
}

void RFScrollService::UpdateScrollBars() {
    // The view of a report that is being printed is the sheet.
    if (m_isUpdating || m_instance.units.isPrinting)
        return;
    const RFRaisedFlag updating(m_isUpdating);
    m_instance.display->editorChanged();
    if (RFPreview* preview = rfPreviewOf(m_instance))
        updatePreviewBars(*preview);
    else
        updateViewBars();
    if (!m_instance.layout->isExact() && !m_idle.isRunning())
        m_idle.startOnce(kPause);
}

void RFScrollService::updateViewBars() {
    const RFView& view = m_instance.view;
    const auto room = [&] { return m_window ? m_window->pictureSize() : CVSize{view.width, view.height}; };
    layOut(room().width, room().height);

    // A bar that comes or goes changes the room for the report, and with it the other bar.
    constexpr int kPasses = 3;
    for (int pass = 0; pass < kPasses && scrolls(); ++pass) {
        const bool fits = fitsWithoutBars();
        limitAcross(false, fits);
        limitAcross(true, fits);
        limitDown(fits);
        showBars();
        if (room() == CVSize{view.width, view.height})
            break;
        layOut(room().width, room().height);
    }
    rfInstanceComputeVisibleRows(m_instance);
}

// Measures rows while the program is idle. It stops when the layout is due anyway; UpdateScrollBars starts it again.
void RFScrollService::measureWhileIdle() {
    constexpr std::chrono::milliseconds kPortion(15); // short enough not to be noticed
    if (m_instance.isLayoutStale || m_instance.isRetrieving || m_instance.units.isPrinting ||
        m_instance.columns->rows().isInPass())
        return;
    if (rfLayoutOf(m_instance).measureFurtherRows(kPortion)) {
        if (rfPreviewOf(m_instance) && scrolls())
            showBars(); // there are more sheets
        return m_idle.startOnce(kPause);
    }
    UpdateScrollBars();
    m_window->invalidateAll(); // page numbers are known now
}

void RFScrollService::SetSplitPosition(int32_t x) {
    if (!scrolls() || m_instance.units.isOnPaper())
        return;
    RFView& view = m_instance.view;
    const bool splits = hasStyle(RF_SPLIT_PANES) && hasStyle(RF_HORIZONTAL_BAR) && x > 1 && x < view.width;
    // The new pane goes on where the first one ends.
    if (splits && view.splitX == 0 && !hasStyle(RF_RIGHT_TO_LEFT))
        view.secondScrollX = view.scrollX + x - 1 + (rfFormHabits(m_instance).firstPaneStays() ? 0 : rfSplitBarWidth());
    view.splitX = splits ? x - 1 : 0;
    m_isInSecondPane &= splits;
    UpdateScrollBars();
    m_window->invalidateAll();
}
