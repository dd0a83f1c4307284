// The colours of the system in a report's window.
#pragma once

#include "platform/draw/desktop_colors.h"

struct RFInstance;

// While this object exists, system colours are those of the desktop, which may be dark. This holds only for reports
// that can be read on any desktop: each text and its background must both have system colours, or neither. Other
// reports and themes were made for a light desktop and get light colours, as paper does.
class RFWindowColors : CVDesktopColors {
public:
    explicit RFWindowColors(const RFInstance&);
};
