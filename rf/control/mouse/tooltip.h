// The note that an object shows while the pointer rests on it.
#pragma once

#include "platform/desktop/timer.h"
#include "platform/windows/window.h"

#include <optional>

class RFGob;
struct RFInstance;

struct RFTooltipLook {
    enum class Icon { none, information, warning, error };
    std::u16string text, title;
    Icon icon = Icon::none;
    CVColor textColor = kBlack, ground = kWhite;
    bool isBubble = false, hasCloseButton = false;
    bool isGlass = false; // it comes unasked: a click there is meant for what lies behind it
    std::chrono::milliseconds delay{0}, duration{0};
};

// For a row counted from 0. Nothing when the object has no tooltip, or an empty one.
std::optional<RFTooltipLook> rfTooltipLook(RFInstance&, const RFGob&, int row);

class RFTooltipWindow final : private CVWindowOwner {
public:
    // Shows it near a point of the window after its delay, and hides it automatically.
    RFTooltipWindow(const CVWindow& over, RFTooltipLook look, CVPoint point);

    const RFTooltipLook& look() const { return m_look; }
    CVWindow& window() const { return *m_window; }

private:
    void paint(CVPictureDevice& device, const CVRegion&) override;
    bool mouseUsed(const CVMouseEvent& event) override;
    CVSize layOut(int widest);

    const RFTooltipLook m_look;
    CVRect m_icon, m_title, m_text, m_closeButton;
    std::unique_ptr<CVWindow> m_window;
    CVTimer m_timer;
};
