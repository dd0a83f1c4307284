/*
 * Switches a report into and out of print preview, keeps sheet, canvas and scroll position in step
 * with settings and window, and lays out rows only as far as a wanted sheet needs. A place in the
 * stack is held as a sheet, down and across, plus the window's offset in that sheet's canvas; the
 * scrolling methods convert between this and one long coordinate. Printer metrics feed the canvas,
 * whose size then limits the offset, so measuring comes before placing and placing before
 * scrolling.
 */
#include "rf/output/preview/preview.h"

#include "rf/data/patience.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/print/printer_choice.h"

#include <algorithm>
#include <utility>

namespace {
constexpr int kRowsAtOnce = 5000; // that are laid out with the first sheet

int32_t narrowed(int64_t value) {
    return int32_t(std::clamp<int64_t>(value, 0, INT32_MAX));
}
} // namespace

RFPreview* rfPreviewOf(const RFInstance& instance) {
    return static_cast<RFPreview*>(instance.shownPreview());
}

void RFPreview::followSettings() {
    RFView& view = m_instance.view;
    // m_isOn remembers the state last acted on, so this block runs once per switch and not at
    // every change of settings.
    if (m_isOn != m_instance.units.isPreview) {
        m_isOn = !m_isOn;
        ++m_instance.metricsGeneration;
        m_offset = {};
        m_down = m_across = m_top = 0;
        // Without remembered wishes, the next measure() has to ask the printer again.
        m_wishes.reset();
        m_showsPageNumber = false;
        view.limits = {};
        view.scrollX = view.scrollY = view.sheetAcross = 0;
        m_instance.isLayoutStale = true;
        // The view still has the window's size here; it is kept because the view becomes the
        // sheet, and leave() gives it back.
        if (m_isOn)
            m_window = {view.width, view.height};
        else
            leave();
    }
    if (m_isOn && view.printColumn == 0)
        measure();
}

void RFPreview::leave() {
    RFView& view = m_instance.view;
    view.marginLeft = view.marginTop = view.marginRight = view.marginBottom = 0;
    if (RFGridColumns* grid = rfLayoutOf(m_instance).gridColumns.get())
        grid->breakAtSheets(0);
    m_instance.report->SetViewSize(m_window.width, m_window.height);
}

void RFPreview::measure() {
    // An empty m_wishes differs from any settings, so the first call always measures.
    if (const CVPrinterSettings wishes = rfPrinterWishes(m_instance); wishes != m_wishes) {
        const CVDeviceMetrics before = std::exchange(m_sheet, rfPreviewSheet(m_instance));
        // Other wishes may still yield the same sheet, and then the layout stays valid. The |=
        // keeps a staleness that was already noted.
        m_instance.isLayoutStale |= m_sheet != before;
        m_wishes = wishes;
    }
    m_sheets.use(m_sheet);
    placeCanvas();
}

void RFPreview::placeCanvas() {
    RFPrintSettings& print = m_instance.report->settings.print;
    // The fitted zoom is written into the report's settings, because the canvas built next reads
    // it from there.
    if (print.previewFitsWindow)
        print.previewZoom = rfZoomToFit(m_instance, m_sheet, m_window);
    m_canvas = RFPreviewCanvas(m_instance, m_sheet);
    // Only paper and margins move; the canvas size stays, so the scroll limits do too. A canvas
    // 800 wide in a window of 1000 moves right by 100.
    if (rfFormHabits(m_instance).previewsAreRead()) { // the sheet lies in the middle of the window
        const int right = std::max(0, m_window.width - m_canvas.size.width) / 2;
        const int down = std::max(0, m_window.height - m_canvas.size.height) / 2;
        m_canvas.paper = m_canvas.paper.moved(right, down);
        m_canvas.margins = m_canvas.margins.moved(right, down);
    }
    // A smaller canvas or a larger window may have left the offset beyond its new limit.
    m_offset = {std::min(m_offset.x, lastOffset().x), std::min(m_offset.y, lastOffset().y)};
}

void RFPreview::setWindowSize(CVSize size) {
    m_window = size;
    placeCanvas();
}

// Somebody else may have scrolled the report: new rows are shown from the top.
void RFPreview::followView() {
    // turnTo() records the scroll position it caused, so a difference here means that something
    // else moved the view. With 900 pixels of rows per sheet, a top of 1900 selects the sheet at
    // 1900 / 900 = 2.
    const int32_t top = m_instance.view.scrollY;
    if (std::exchange(m_top, top) == top)
        return;
    m_down = top / m_sheets.stripPerSheet();
    m_across = m_offset.y = 0;
}

void RFPreview::settle() {
    if (m_instance.view.printColumn > 0)
        return;
    followView();
    m_sheets.fitNestedReports();
    // The counts may have shrunk since the last turn; both indexes must be in range before sheet()
    // combines them.
    m_down = std::min(m_down, m_sheets.countDown() - 1);
    m_across = std::min(m_across, m_sheets.countAcross() - 1);
    turnTo(sheet());
}

void RFPreview::bringUpToDate() {
    // During retrieval the exchange is not reached, so the stale flag survives until a later call
    // can act on it.
    if (m_instance.isRetrieving || !std::exchange(m_instance.isLayoutStale, false))
        return settle();
    if (m_instance.display->isInWindow()) {
        RFLayoutService& layout = rfLayoutOf(m_instance);
        layout.beginPlacing();
        followView();
        // If the user gives up during the first rows, the wait for the current sheet is not
        // started as well.
        if (layOutUntil([&] { return layout.rowsPlaced() > kRowsAtOnce; }))
            layOutSheet(sheet());
        settle();
    } else {
        m_instance.report->Relayout(true);
    }
    rfRendererOf(m_instance).invalidateAll();
}

template <typename IsThere>
bool RFPreview::layOutUntil(IsThere isThere) {
    constexpr std::chrono::milliseconds kPortion(20);
    RFLayoutService& layout = rfLayoutOf(m_instance);
    // The first portion runs before any RFPatience exists, so a layout that ends within it never
    // gets one. True means that the condition holds or no rows are left; only giving up returns
    // false.
    if (layout.isExact() || isThere() || !layout.measureFurtherRows(kPortion))
        return true;
    std::optional<RFPatience> patience;
    if (m_instance.report->nestedReports.empty()) // giving up would leave a nested report without rows
        patience.emplace(m_instance, u"Laying out pages");
    while (!isThere()) {
        if (!RFPatience::goesOn(layout.rowsPlaced()))
            return false;
        if (!layout.measureFurtherRows(kPortion))
            return true;
    }
    return true;
}

bool RFPreview::layOutSheet(int sheet) {
    // The last row of sheets may still be growing, so a sheet counts as whole once another row
    // follows. With 2 across and 3 down, sheets 0 to 3 are whole and sheet 4 has to wait.
    return layOutUntil([&] { return sheet < sheetCount() - m_sheets.countAcross(); });
}

bool RFPreview::layOutRow(int row) {
    return layOutUntil([&] { return row < rfLayoutOf(m_instance).rowsPlaced(); }) &&
           layOutSheet(m_sheets.sheetOfRow(row) * m_sheets.countAcross());
}

int RFPreview::sheetCount() const {
    return narrowed(int64_t(m_sheets.countDown()) * m_sheets.countAcross());
}

void RFPreview::turnTo(int sheet) {
    // The clamp needs at least one sheet. With 3 across, sheet 7 then becomes 7 / 3 = 2 down and 7
    // % 3 = 1 across.
    sheet = std::clamp(sheet, 0, sheetCount() - 1);
    m_down = sheet / m_sheets.countAcross();
    m_across = sheet % m_sheets.countAcross();
    m_sheets.turnTo(m_down, m_across);
    m_top = m_instance.view.scrollY;
}

CVPoint RFPreview::lastOffset() const {
    return {std::max(0, m_canvas.size.width - m_window.width), std::max(0, m_canvas.size.height - m_window.height)};
}

CVPoint RFPreview::position() const {
    return {m_offset.x, narrowed(int64_t(sheetTop()) + m_offset.y)};
}

CVPoint RFPreview::lastPosition() const {
    return {lastOffset().x, narrowed(int64_t(sheetCount() - 1) * m_canvas.size.height + lastOffset().y)};
}

int32_t RFPreview::sheetTop() const {
    return narrowed(int64_t(sheet()) * m_canvas.size.height);
}

CVScrollRange RFPreview::range(CVBar bar) const {
    if (bar == CVBar::vertical)
        return {position().y, lastPosition().y, std::min(m_window.height, m_canvas.size.height)};
    return bar == CVBar::horizontal ? CVScrollRange{position().x, lastPosition().x, m_window.width} : CVScrollRange();
}

void RFPreview::scrollAcrossTo(int32_t x) {
    m_offset.x = std::clamp(x, 0, lastOffset().x);
}

void RFPreview::scrollDownTo(int32_t y) {
    y = std::clamp(y, 0, lastPosition().y);
    // With canvases 1000 high and a window of 600, y = 2500 turns to sheet 2 at offset 400: the
    // remainder 500 is cut so that no second sheet comes into view.
    turnTo(y / m_canvas.size.height);
    m_offset.y = std::min(y % m_canvas.size.height, lastOffset().y);
}

void RFPreview::scrollBy(int32_t distance) {
    const bool isDown = distance > 0;
    const int32_t edge = isDown ? lastOffset().y : 0;
    const int next = sheet() + (isDown ? 1 : -1);
    if (!isAtEdge(isDown)) {
        m_offset.y = std::clamp(m_offset.y + distance, 0, lastOffset().y);
    } else if (next >= 0 && next < sheetCount()) {
        turnTo(next);
        // Going down, the new sheet opens at its top, lastOffset - lastOffset = 0; going up, it
        // opens at its bottom, lastOffset - 0.
        m_offset.y = lastOffset().y - edge;
    }
}

RFUnits RFPreview::screenUnits() const {
    RFUnits units = m_instance.units;
    // Hosts' units are converted at the screen's resolution, so the copy must not count as
    // preview; the zoom is applied separately.
    units.isPreview = false;
    return units;
}

CVPoint RFPreview::toUnits(CVPoint pixels) const {
    const auto unzoomed = [&](int32_t length) { return narrowed(int64_t(length) * 100 / m_canvas.zoom); };
    return {unzoomed(screenUnits().fromPixelsX(pixels.x)), unzoomed(screenUnits().fromPixelsY(pixels.y))};
}

CVPoint RFPreview::fromUnits(CVPoint units) const {
    // Rounding up makes up for the truncation in toUnits(): at zoom 75, 10 pixels become (750 +
    // 99) / 100 = 8, and 8 * 100 / 75 gives 10 again.
    const auto zoomed = [&](int32_t length) { return narrowed((int64_t(length) * m_canvas.zoom + 99) / 100); };
    return {zoomed(screenUnits().toPixelsX(units.x)), zoomed(screenUnits().toPixelsY(units.y))};
}
