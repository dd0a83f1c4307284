// The colours of the system in a report's window.
#pragma once

#include "platform/draw/desktop_colors.h"

struct RFInstance;

// While it lives, they are the desktop's if the report suits any desktop: every text that takes its colour from the
// system stands on a ground that does so too. Any other report was made for a light one, and so are themes. Paper is
// always light.
class RFWindowColors : CVDesktopColors {
public:
    explicit RFWindowColors(const RFInstance&);
};
