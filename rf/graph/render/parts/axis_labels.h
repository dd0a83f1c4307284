// The labels along the horizontal or the vertical axis.
#pragma once

#include "rf/graph/render/parts/parts.h"

// A place on an axis that gets a label, a tick and a grid line.
struct BGRAxisStop {
    int at;
    int turn; // for "every Nth": 0 for the first category, and for the value that the labels start at
    bool isLabelled = false;
};

inline bool zivIsNth(int turn, int n) {
    return n <= 0 || turn % n == 0;
}

// `edge` is where the axis lies, `outwards` the side of it that the labels are on: 1 for below or right, else -1.
void zivAddAxisLabels(const BGRDrawing&, const BGRAXIS&, const BGRDirection&, std::span<BGRAxisStop>, int edge,
                      int outwards);
