// The colours of the system as the user's desktop has them.
#pragma once

#include "platform/draw/color.h"

// While it lives, GetSysColor gives these in this thread: for what a window shows.
class CVDesktopColors {
public:
    explicit CVDesktopColors(bool areWanted = true);
    ~CVDesktopColors();
    CVDesktopColors(const CVDesktopColors&) = delete;
    static bool areOn();

private:
    const bool m_before;
};
