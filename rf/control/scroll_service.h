// Scrolls a report in its window: down by rows, across by pixels. Keeps `instance.view`, the layout and the scroll bars
// in step.
#pragma once

#include "platform/windows/window.h"

struct RFInstance;

class RFScrollService {
public:
    RFScrollService(RFInstance& instance, CVWindow& window, uint32_t style);

    // After any change of the rows, the definition or the size of the window. Lays the report out when that is due.
    void UpdateScrollBars();

    // The position is in pixels from the start. The host may destroy the report during the events.
    void HScroll(CVScrollStep step, int32_t position = 0);
    void VScroll(CVScrollStep step, int32_t position = 0);

private:
    void layOut(CVSize size);
    void showBar(CVAxis axis, int32_t& position, int32_t maximum, int32_t page);
    int32_t contentWidth() const;
    int32_t lastX() const;
    int32_t lastY() const;
    int32_t lineTopFrom(int32_t y) const;
    int32_t lineTopAt(int32_t y) const;
    int32_t target(CVScrollStep step, int32_t position) const;
    void ScrollView();

    RFInstance& m_instance;
    CVWindow& m_window;
    const uint32_t m_style;
    int32_t m_laidOutPage = 0; // height of the page for which the rows were placed
    bool m_isUpdating = false;
};
