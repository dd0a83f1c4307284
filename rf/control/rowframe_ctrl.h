// The control object: a report's side of its window. It hears what users do and hosts send, and the engine tells it
// through the report's renderer what to paint again. That of a data store has nothing to show.
#pragma once

#include "include/rowframe.h"
#include "platform/windows/window.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/render/rendering_engine.h"

#include <optional>

enum class RFViewPosition { across, secondAcross, split, down };

class RFRowframeCtrl final : public RFReportView, private CVWindowOwner {
public:
    // The style is made of the RF_... window styles that hosts use.
    RFRowframeCtrl(RFInstance& instance, uint32_t style, std::u16string_view title, CVSize size);
    ~RFRowframeCtrl() override;

    // Once the window has its handle: readies the report, and shows it when the style says so.
    void OnCreate(uint32_t extendedStyle, CVPoint corner, CVSize size);

    bool hasReport() const { return m_guard.isAlive(); }
    RFInstance& instance() const { return m_instance; }
    CVWindow* window() const { return m_window.get(); } // none for a data store
    RFScrollService& scrolling() { return m_scrolling; }
    uint32_t style() const { return m_style; }
    void SetControlStyle(uint32_t style);
    // For who looks: the layout, the rows in view and the limits of scrolling are right afterwards.
    void BringUpToDate();
    // Tells the host, who may destroy the report.
    void SetViewPosition(RFViewPosition which, int32_t pixels);

    // For the engine
    void Invalidate(const CVRect& area, bool erases) override;
    void InvalidateAll(bool erases) override;
    void Update() override;
    void InvalidateLater(const CVRect& area, std::chrono::milliseconds delay) override;
    void ShowCurrentRow() override;

    // Painting (control_painting.cpp). False when the canvas is none.
    bool PaintForHost(const RFCanvas* canvas, std::optional<CVRect> area = {});
    void SetTransparency(int percent);
    void OnSetRedraw(bool isOn);

    // What happens to the window. All may tell the host, who may destroy the report.
    void OnSize(CVSize size, int kind);
    void OnFocus(bool hasFocus);
    void OnTimer();
    // Keys and wheel (control_input.cpp)
    bool OnKeyDown(CVKey key, CVHeldKeys held); // true when the host took the key
    void OnSysChar(char16_t character);
    char16_t systemKey() const { return m_systemKey; }
    void OnWheel(int angle, CVHeldKeys held);

private:
    bool prepareToPaint() override;
    void paint(CVPictureDevice& device, const CVRegion& area) override;
    bool mayClose() const override { return !m_guard.isAlive() || !m_instance.printJob; }
    void resized() override;
    void moved() override;
    void focusChanged(bool hasFocus) override;
    void keyPressed(CVKey key, CVHeldKeys held) override;
    void scrolled(CVBar bar, CVScrollStep step, int32_t position) override;
    void thumbHeld(CVBar bar, bool isHeld) override;
    void splitDragged(int x) override;
    void wheelTurned(int angle, CVHeldKeys held) override;
    void timerElapsed() override;

    bool isBusy() const;
    void applyStyle();
    void startTimer();
    // What the device shows stays where the report's ground is transparent.
    void Paint(CVPictureDevice& device, const CVRegion& area);
    void EraseBackground(CVDevice& device);
    void zoomBy(int percent);

    RFInstance& m_instance;
    const RFInstanceGuard m_guard;
    uint32_t m_style;
    uint32_t m_extendedStyle = 0;
    const std::unique_ptr<CVWindow> m_window;
    RFScrollService m_scrolling;

    int m_transparency = 0;                // percent
    std::chrono::milliseconds m_waited{0}; // since what depends on the clock was drawn
    int m_wheelAngle = 0;                  // turned, but less than a notch
    char16_t m_systemKey = 0;              // while the host hears of it
};
