// In print preview, scroll bars and navigation move through the sheets. The current item does not change.
#include "platform/windows/window.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/preview/preview.h"

#include <algorithm>

// Keeps the window size, scroll bars and sheet position of a print preview in step, and moves it
// for scroll steps and navigation. VScroll hands its steps to scrollPreviewDown, which has
// reachSheet lay out or fetch what is needed and lets previewScrolled repaint and tell the host.
// Navigation turns to sheets and repaints by itself, except for steps by one row, which go through
// VScroll. UpdateScrollBars calls updatePreviewBars with its updating flag set, so nested calls
// return at once.
void RFScrollService::updatePreviewBars(RFPreview& preview) {
    const auto room = [&] { return m_window ? m_window->pictureSize() : preview.windowSize(); };
    preview.setWindowSize(room());
    preview.bringUpToDate();
    if (!m_window) // hosts ask a data store for its pages, so all rows must be measured
        rfLayoutOf(m_instance).measureAllRows();
    if (!scrolls())
        return;
    // No scroll bars if the sheet fits without them: each bar would only be needed because of the room that the other
    // one takes.
    const CVSize whole = m_window->size(), canvas = preview.canvas().size;
    if (preview.sheetCount() == 1 && canvas.width <= whole.width && canvas.height <= whole.height)
        preview.setWindowSize(whole);
    // A bar that comes or goes changes the room, and with it the other bar and a zoom that fits the window.
    constexpr int kPasses = 3;
    for (int pass = 0; pass < kPasses; ++pass) {
        showBars();
        if (room() == preview.windowSize())
            return;
        // After the last pass the size is taken over without another look at the bars, so the loop
        // ends even if they keep changing the room.
        preview.setWindowSize(room());
    }
}

// Lays out and fetches further rows until the sheet exists. False when the user cancels that.
bool RFScrollService::reachSheet(RFPreview& preview, int sheet) {
    for (;;) {
        if (!preview.layOutSheet(sheet))
            return false;
        // Only a sheet before the last row of sheets counts as settled. With 2 across and 6
        // sheets, 0 to 3 return here, while 4 and 5 ask for more rows first. INT32_MAX never
        // passes, so it fetches until nothing more comes.
        if (sheet < preview.sheetCount() - RFSheets(m_instance).countAcross())
            return true;
        const bool hasMore = m_instance.report->RetrieveMore(sheet == INT32_MAX) == 1;
        m_instance.stopIfEnded();
        if (!hasMore)
            return true;
        UpdateScrollBars();
    }
}

void RFScrollService::scrollPreviewDown(RFPreview& preview, CVScrollStep step, int32_t position) {
    const int32_t page = std::max(1, preview.windowSize().height);
    const CVPoint before = preview.position();
    switch (step) {
    case CVScrollStep::lineBack:
        preview.scrollBy(-lineHeight(page));
        break;
    case CVScrollStep::pageBack:
        preview.scrollBy(-pageInRow(page));
        break;
    case CVScrollStep::lineForward:
    case CVScrollStep::pageForward:
        // A cancel does not stop the step here, unlike the jumps to the end or to a position.
        reachSheet(preview, preview.sheet() + 1);
        preview.scrollBy(step == CVScrollStep::lineForward ? lineHeight(page) : pageInRow(page));
        break;
    case CVScrollStep::start:
        preview.scrollDownTo(0);
        break;
    case CVScrollStep::end:
        if (reachSheet(preview, INT32_MAX))
            preview.scrollDownTo(preview.lastPosition().y);
        break;
    case CVScrollStep::position:
        if (reachSheet(preview, position / preview.canvas().size.height))
            preview.scrollDownTo(position);
        break;
    }
    previewScrolled(preview, before);
}

void RFScrollService::previewScrolled(RFPreview& preview, CVPoint before) {
    UpdateScrollBars();
    const CVPoint now = preview.position(), inUnits = preview.toUnits(now);
    if (now == before)
        return;
    m_window->invalidateAll();
    // One event per call: if both coordinates changed, only the one for across is fired. Its 1
    // means the first pane, as in ScrollView.
    if (now.x != before.x)
        m_instance.report->FireEvent(RFEventCode::scrolledAcross, {inUnits.x, 1});
    else
        m_instance.report->FireEvent(RFEventCode::scrolledDown, {inUnits.y});
}

void RFScrollService::NavigatePreview(RFPreview& preview, RFNavigation move, int argument) {
    UpdateScrollBars();
    const RFSheets sheets(m_instance);
    // Sheets are numbered across first, then down. With 3 across, sheet 7 gives 7 - 1 = 6 as the
    // first of its row, and 6 + 3 - 1 = 8 is the last.
    const int sheet = preview.sheet(), firstAcross = sheet - sheet % sheets.countAcross();
    const auto showTopOf = [&](int down) {
        preview.turnTo(down * sheets.countAcross());
        preview.scrollDownTo(preview.sheetTop());
    };
    switch (move) {
    case RFNavigation::priorRow:
        return VScroll(CVScrollStep::lineBack);
    case RFNavigation::nextRow:
        return VScroll(CVScrollStep::lineForward);
    case RFNavigation::firstColumn:
        preview.turnTo(firstAcross);
        break;
    case RFNavigation::lastColumn:
        preview.turnTo(firstAcross + sheets.countAcross() - 1);
        break;
    case RFNavigation::firstItem:
        showTopOf(0);
        break;
    case RFNavigation::lastItem:
        if (!preview.layOutSheet(INT32_MAX))
            return;
        showTopOf(sheets.countDown() - 1);
        break;
    case RFNavigation::priorPage:
        preview.turnTo(sheet - 1);
        break;
    case RFNavigation::nextPage:
        reachSheet(preview, sheet + 1);
        preview.turnTo(sheet + 1);
        break;
    case RFNavigation::rowStart:
    case RFNavigation::row: {
        const int row = targetRow(move, argument);
        UpdateScrollBars();
        if (!preview.layOutRow(row))
            return;
        // The argument counts from 1, row from 0. If 50 is asked for and targetRow gives 19, 50 >
        // 20 leads to the last row of sheets; 20 leads to the sheets that hold row 19.
        showTopOf(argument > row + 1 ? sheets.countDown() - 1 : sheets.sheetOfRow(row));
        break;
    }
    case RFNavigation::priorColumn:
    case RFNavigation::nextColumn:
    case RFNavigation::clickedRow:
    case RFNavigation::column:
    case RFNavigation::stay:
        return;
    }
    UpdateScrollBars();
    if (m_window)
        m_window->invalidateAll();
}

void RFScrollService::thumbHeld(CVBar bar, bool isHeld) {
    // scrolls() also guarantees the window, which is repainted both on press and on release.
    if (RFPreview* preview = rfPreviewOf(m_instance); preview && scrolls() && bar == CVBar::vertical) {
        preview->showPageNumber(isHeld);
        m_window->invalidateAll();
    }
}
