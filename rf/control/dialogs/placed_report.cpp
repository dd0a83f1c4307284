/*
 * Embeds a whole report in a dialog. The constructor takes over the instance, opens a control
 * window at one place of the dialog and passes the report's events to a single listener. The
 * destructor takes this apart again, unless the report has already ended by itself.
 */
#include "rf/control/dialogs/placed_report.h"

#include "include/rowframe/editing.h"
#include "rf/control/control_window.h"
#include "rf/engine/definition/requests/requests.h"

RFPlacedReport::RFPlacedReport(std::unique_ptr<RFInstance> instance, CVDialog& dialog, int place, uint32_t style,
                               Listener listener)
    : m_instance(*instance.release()), m_live(m_instance), m_place(dialog.place(place)) {
    constexpr CVSize kFirstSize{100, 100}; // its place gives it the real one
    m_window = rfControlCreate(m_instance, style | RF_BORDER | RF_VERTICAL_BAR | RF_LIVE_SCROLLING | RF_VISIBLE, u"",
                               kFirstSize, handle());
    control().OnCreate(RF_EX_FLAT_CONTROLS, {}, kFirstSize);
    m_instance.events.mask1 = m_instance.events.mask2 = ~0u;
    m_instance.events.handler = [listener = std::move(listener)](RFInstance& instance, RFEventCode code) {
        const int answer = listener(code);
        // The listener may have ended the report. Its answer is stored only when the instance
        // still counts as running.
        if (!instance.hasEnded())
            instance.events.answer = answer;
    };
}

RFPlacedReport::~RFPlacedReport() {
    if (!isThere())
        return;
    // Cleared first, so that events raised while the report is destroyed no longer reach the
    // listener.
    m_instance.events.handler = nullptr;
    rfDestroyReport(m_instance);
}

RFRowframeCtrl& RFPlacedReport::control() const {
    return *rfWindowGetRowframeCtrl(m_window);
}

void RFPlacedReport::modify(std::u16string_view request) const {
    rfInstanceModify(m_instance, request);
}

int rfDialogLineHeight(const CVDialogFont& font) {
    constexpr int kLeast = 166, kPerPoint = 24;
    // At 8 points this gives 8 * 24 = 192. At 6 points it would be 144, so the least height of 166
    // applies.
    return std::max(kLeast, font.points * kPerPoint);
}
