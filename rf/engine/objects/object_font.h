// The font that the settings of an object describe.
#pragma once

#include "platform/draw/text/text.h"

#include <optional>

struct RFFont;
struct RFInstance;

// In a row counted from 0, in the size that the report is shown in now.
CVFontSpec rfDescribeFont(RFInstance&, int row, const RFFont&);
// On paper, for users who want lines to end where they do in the window.
std::optional<CVLineBreaks> rfLineBreaksOfWindow(RFInstance&, int row, const RFFont&);
