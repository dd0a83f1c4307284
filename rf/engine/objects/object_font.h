// The font that the settings of an object describe.
#pragma once

#include "platform/draw/text/text.h"

#include <optional>

struct RFFont;
struct RFInstance;

// In a row counted from 0, in the size that the report is shown in now.
CVFontSpec rfDescribeFont(RFInstance&, int row, const RFFont&);
// Text that is not slanting stays in its object; upright text runs along the sides of it.
inline bool rfIsSlanting(const CVFont& font) {
    return font.spec().escapement % 900 != 0;
}
inline bool rfIsUpright(const CVFont& font) {
    return !rfIsSlanting(font) && font.spec().escapement % 1800 != 0;
}

// On paper, for users who want lines to end where they do in the window.
std::optional<CVLineBreaks> rfLineBreaksOfWindow(RFInstance&, int row, const RFFont&);
