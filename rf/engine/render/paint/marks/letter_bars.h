// The bars that a window of the rich-text style may show: tools, ruler and tab stops at the top of its header, the
// status at the bottom of its footer. Paper has none.
#pragma once

#include "platform/draw/device.h"

#include <optional>
#include <string_view>
#include <vector>

class RFBand;
struct RFInstance;

inline constexpr int kLetterRim = 12; // around the text in a window

// The state of a report in whose letter somebody writes. From then on its window has a status bar in any case, which
// tells meanwhile for how many rows that counts.
struct RFLetterInHand {
    bool isWritten = false, hasBar = false;
    const RFBand* furtherPages = nullptr; // whose text for these is written, and not that of the first page
};

int rfLetterBarsHeight(const RFBand&);
void rfPaintLetterBars(CVDevice&, const RFBand&, const CVRect& bandRect, int textLeft);

enum class RFLetterTool { first, prior, next, last, print, save };
struct RFLetterToolPlace {
    RFLetterTool tool;
    std::u16string_view label; // "&" marks the mnemonic
    CVRect rect;               // in the window
};
std::vector<RFLetterToolPlace> rfLetterTools(const RFInstance&); // that the window shows
std::optional<RFLetterTool> rfLetterToolAt(const RFInstance&, CVPoint);
