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

// The state of a report whose letter text the user edits. From then on its window always has a status bar, which tells
// during editing in how many letters the text stands.
struct RFLetterInHand {
    bool isWritten = false, hasBar = false;
    // The header or footer whose text for further pages is edited, not that of the first page.
    const RFBand* furtherPages = nullptr;
};

int rfLetterBarsHeight(const RFBand&);
void rfPaintLetterBars(CVDevice&, const RFBand&, const CVRect& bandRect, int textLeft);

enum class RFLetterTool { first, prior, next, last, print, save };
struct RFLetterToolPlace {
    RFLetterTool tool;
    std::u16string_view label; // "&" marks the mnemonic
    CVRect rect;               // in the window
};
std::vector<RFLetterToolPlace> rfLetterTools(const RFInstance&); // only the visible ones
std::optional<RFLetterTool> rfLetterToolAt(const RFInstance&, CVPoint);
