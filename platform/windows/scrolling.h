// What a window and its owner tell each other about scroll bars.
#pragma once

#include <cstdint>

enum class CVBar : std::int8_t { horizontal, secondHorizontal, vertical };
enum class CVScrollStep : std::int8_t { lineBack, lineForward, pageBack, pageForward, start, end, position };

struct CVScrollRange {
    std::int32_t position = 0, maximum = 0; // nothing to scroll: no bar
    std::int32_t page = 0;                  // how much is seen at once
    bool operator==(const CVScrollRange&) const = default;
};

struct CVBarStyle {
    bool isLive = false;   // the picture follows the thumb while it is dragged, not only once it is let go
    bool canSplit = false; // a box beside the horizontal bar can be dragged
    bool isAtLeft = false; // the vertical bar
};
