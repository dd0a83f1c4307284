// Keys and the wheel: the host hears of keys first; what it leaves moves the view.
#include "include/rowframe.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/output/preview/preview.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int kZoomStep = 10; // percent

struct KeyMove {
    CVKey key;
    RFNavigation alone, withControl;
    CVScrollStep step; // in a window that does not show which row is current
};
constexpr KeyMove kKeyMoves[] = {
    {CVKey::up, RFNavigation::priorRow, RFNavigation::priorRow, CVScrollStep::lineBack},
    {CVKey::down, RFNavigation::nextRow, RFNavigation::nextRow, CVScrollStep::lineForward},
    {CVKey::pageUp, RFNavigation::priorPage, RFNavigation::stay, CVScrollStep::pageBack},
    {CVKey::pageDown, RFNavigation::nextPage, RFNavigation::stay, CVScrollStep::pageForward},
    {CVKey::home, RFNavigation::firstColumn, RFNavigation::firstItem, CVScrollStep::start},
    {CVKey::end, RFNavigation::lastColumn, RFNavigation::lastItem, CVScrollStep::end},
};

} // namespace

bool RFRowframeCtrl::OnKeyDown(CVKey key, CVHeldKeys held) {
    m_wheelAngle = 0;
    const int heldKeys = (held.shift ? 1 : 0) + (held.control ? 2 : 0);
    if (m_instance.rowframe->FireEvent(RFEventCode::keyPressed, {int(key), heldKeys}) != 0)
        return true;
    if (key == CVKey::left || key == CVKey::right)
        m_scrolling.HScroll(false, key == CVKey::left ? CVScrollStep::lineBack : CVScrollStep::lineForward);

    const auto move = std::ranges::find(kKeyMoves, key, &KeyMove::key);
    if (move == std::end(kKeyMoves))
        return false;
    const bool selects = (m_style & RF_SELECTS_CURRENT_ROW) != 0;
    const bool isMarked = selects || m_instance.view.rowIndicator.kind != RFRowIndicator::Kind::none;
    const bool leavesRow = held.control || (selects && (key == CVKey::home || key == CVKey::end));
    if (isMarked || m_scrolling.isInsideRow())
        m_scrolling.Navigate(leavesRow ? move->withControl : move->alone);
    else
        m_scrolling.VScroll(move->step);
    return false;
}

void RFRowframeCtrl::OnSysChar(char16_t character) {
    m_wheelAngle = 0;
    m_systemKey = character;
    m_instance.rowframe->FireEvent(RFEventCode::systemCharacter);
    m_systemKey = 0;
}

// The row at the top stays there.
void RFRowframeCtrl::zoomBy(int percent) {
    const RFUnits& units = m_instance.units;
    const int firstRow = m_instance.view.firstRow;
    const int zoom =
        std::max(kZoomStep, (units.isPreview ? m_instance.rowframe->settings.print.previewZoom : units.zoom) + percent);
    const std::u16string property = units.isPreview ? u"rowframe.print.preview.zoom=" : u"rowframe.zoom=";
    rfInstanceModify(m_instance, property + ShrIntegerText(zoom));
    m_scrolling.Navigate(RFNavigation::row, firstRow + 1);
}

void RFRowframeCtrl::OnWheel(int angle, CVHeldKeys held) {
    if (angle == 0 || m_instance.presentation == RFPresentation::graph ||
        m_instance.presentation == RFPresentation::ole)
        return;
    BringUpToDate();
    if (held.control)
        return zoomBy(angle > 0 ? kZoomStep : -kZoomStep);

    m_wheelAngle += angle;
    const int notches = m_wheelAngle / kWheelNotch;
    m_wheelAngle %= kWheelNotch;
    // A notch never passes rows that were not seen.
    const int lines = CVWindow::linesPerWheelNotch();
    const int32_t rowHeight = m_instance.units.toPixelsY(m_instance.rowframe->detail->height);
    const RFPreview* preview = rfPreviewOf(m_instance);
    const bool passesAll = preview ? preview->canvas().size.height <= preview->windowSize().height
                                   : rowHeight > 0 && lines > m_instance.pages.pageHeight / rowHeight + 1;
    const bool turnsPages = lines < 0 || passesAll;
    const CVScrollStep back = turnsPages ? CVScrollStep::pageBack : CVScrollStep::lineBack;
    const CVScrollStep forward = turnsPages ? CVScrollStep::pageForward : CVScrollStep::lineForward;
    for (int step = 0; step < std::abs(notches) * (turnsPages ? 1 : lines); ++step)
        m_scrolling.VScroll(notches > 0 ? back : forward);
}
