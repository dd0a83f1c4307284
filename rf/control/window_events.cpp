// Handles the events that the platform sends to a report's window.
#include "platform/draw/painter_device.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/control_window.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/page_view_3d.h"
#include "rf/engine/render/paint/window_colors.h"
#include "rf/engine/report/form_habits.h"

bool RFRowframeCtrl::prepareToPaint() {
    if (!canShow() || m_instance.isRedrawOff)
        return false;
    if (m_parent)
        rfPostMessage(m_parent, RFM_CHILDNOTIFY, handle());
    rfWithoutExceptions([&] {
        bringUpToDate();
        startTimer();
    });
    return true;
}

void RFRowframeCtrl::paint(CVPictureDevice& device, const CVRegion& area) {
    rfWithoutExceptions([&] {
        const RFWindowColors colors(m_instance);
        {
            const CVSavedState saved(device);
            device.clip(area);
            device.fillRect(area.bounds(), kWhite);
            paintParentBackground(device);
        }
        Paint(device, area);
        m_hosted->tellLetterDoubts();
    });
}

void RFRowframeCtrl::resized() {
    rfWithoutExceptions([&] { OnSize(m_window->size(), 0); });
}

void RFRowframeCtrl::moved() {
    rfWithoutExceptions([&] { OnMove(); });
}

void RFRowframeCtrl::displaced() {
    if (m_isEnding || !hasReport())
        return;
    m_editor->closeList();
    m_mouse->onMouseLeave();
}

void RFRowframeCtrl::parentEnded() {
    if (hasReport())
        rfDestroyReport(m_instance);
}

void RFRowframeCtrl::focusChanged(bool hasFocus) {
    if (!hasFocus)
        m_accessible->focusLeft();
    if (!m_isEnding && hasReport())
        rfWithoutExceptions([&] { onFocus(hasFocus); });
}

void RFRowframeCtrl::prepareForInput() {
    if (!isBusy())
        rfWithoutExceptions([&] {
            m_editor->followIfDue();
            m_accessible->announceIfDue();
        });
}

bool RFRowframeCtrl::keyPressed(const CVKeyStroke& stroke) {
    bool isTaken = true;
    if (isBusy())
        return true;
    rfWithoutExceptions([&] {
        if (stroke.text.empty())
            m_letterPace.endWord();
        // If that has scrolled an editor into view, the editor gets the key.
        isTaken = !bringPlaceBack(stroke) || !(m_editor->field().isShown() || m_hosted->editor());
        if (!isTaken || m_hosted->takeKey(stroke))
            return;
        if (stroke.held.alt && !stroke.text.empty()) {
            isTaken = OnSysChar(stroke.text.front(), stroke.key) != RFKeyResult::unused;
            return;
        }
        const RFKeyResult result = stroke.key == CVKey::none ? RFKeyResult::unused : OnKeyDown(stroke.key, stroke.held);
        if (result != RFKeyResult::unused)
            return;
        isTaken = !stroke.text.empty();
        if (isTaken)
            OnChar(stroke.text);
    });
    return isTaken;
}

bool RFRowframeCtrl::mouseUsed(const CVMouseEvent& event) {
    m_wheelAngle = 0;
    if (event.isLeftPress())
        m_letterPace.endWord();
    rfWithoutExceptions([&] { m_mouse->take(event); });
    return true;
}

void RFRowframeCtrl::pointerLeft() {
    if (!m_isEnding && !isBusy())
        rfWithoutExceptions([&] {
            if (RF3DPageView* pages = pageView())
                pages->TrackPointer({});
            m_mouse->onMouseLeave();
        });
}

void RFRowframeCtrl::scrolled(CVBar bar, CVScrollStep step, int32_t position) {
    if (!isBusy())
        rfWithoutExceptions([&] {
            m_scrolling.scroll(bar, step, position);
            post([](RFRowframeCtrl& control) { control.followView(); });
        });
}

// The style depends on the print preview, which always scrolls while the thumb is dragged.
void RFRowframeCtrl::thumbHeld(CVBar bar, bool isHeld) {
    if (isHeld)
        applyStyle();
    m_scrolling.thumbHeld(bar, isHeld);
    m_isThumbHeld = isHeld;
    post([](RFRowframeCtrl& control) { control.followView(); });
}

void RFRowframeCtrl::wheelTurned(int angle, CVHeldKeys held) {
    if (!isBusy())
        rfWithoutExceptions([&] {
            // While a letter is edited, the wheel does not go on to the next one. That looks the same, and the user
            // would edit it by mistake.
            const bool isWriting = m_instance.presentation == RFPresentation::richText && m_hosted->isInsideText();
            if (m_editor->turnListWheel(angle) || (isWriting && !held.control))
                return;
            onWheel(angle, held);
            followView();
        });
}

// Not while the thumb is dragged past many records.
void RFRowframeCtrl::followView() {
    if (!m_isThumbHeld && !isBusy() && !isInEntry())
        m_scrolling.followView();
}

// Whether the user is entering data in the current record. Scrolling to other records then does not make them current.
bool RFRowframeCtrl::isInEntry() const {
    const RFColumnTable& table = *m_instance.columns;
    return table.typed || m_editor->isAtWork() ||
           (rfFormHabits(m_instance).changesAreTakenBack() && table.primary.isRow(table.currentRow) &&
            changes().isLastOf(table.primary.row(table.currentRow).id));
}

void RFRowframeCtrl::timerElapsed() {
    rfWithoutExceptions([&] { OnTimer(); });
}
