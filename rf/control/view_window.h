// The window that shows a report. The engine tells it through the report's renderer what to paint again.
#pragma once

#include "rf/control/scroll_service.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/render/rendering_engine.h"

#include <functional>

class RFRowframeCtrl final : public RFReportView, private CVWindowOwner {
public:
    // The style is made of the RF_... window styles that hosts use.
    RFRowframeCtrl(RFInstance& instance, uint32_t style, std::u16string_view title, CVSize size);
    ~RFRowframeCtrl() override;

    CVWindow& window() { return m_window; }
    RFScrollService& scrolling() { return m_scrolling; }

    void Invalidate(const CVRect& area, bool erases) override;
    void InvalidateAll(bool erases) override;
    void Update() override;
    void InvalidateLater(const CVRect& area, std::chrono::milliseconds delay) override;

private:
    bool prepareToPaint() override;
    void paint(CVDevice& device, const CVRegion& area) override;
    void resized() override;
    void scrolled(CVAxis axis, CVScrollStep step, int32_t position) override;
    void timerElapsed() override;

    bool isBusy() const;

    RFInstance& m_instance;
    const RFInstanceGuard m_guard;
    CVWindow m_window;
    RFScrollService m_scrolling;
};
