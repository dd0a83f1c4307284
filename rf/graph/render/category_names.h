// The names of categories stay whole where that can be: they go on several lines, become a little smaller, or are
// turned. A chart that says how they are turned gets that.
#pragma once

#include "rf/graph/model/display_definition.h"

#include <vector>

// Below a horizontal axis, or beside a vertical one.
struct BGRNamePlaces {
    bool isHorizontal = true;
    bool areNames = true;          // else numbers or dates: where some are left out, people know what they were
    double first = 0, spacing = 0; // along the axis; the first from the edge of the chart
    int every = 1;                 // only every so many names are wanted
    int length = 0;                // of the chart along the axis
    int room = 0;                  // across it
    int spare = 0;                 // how far slanted names may reach beyond that edge
    int smallest = 0;              // height of a font that can be read
    bool mayTurn = true;           // before their words are broken
};

struct BGRWrittenNames {
    QMCPPDISPLAYDEF look;
    int beyondEdge = 0; // how far they reach there
};

// The names may get line breaks.
BGRWrittenNames zivWriteNames(const QMCPPDISPLAYDEF& usual, std::vector<BGRShownText>& names, const BGRNamePlaces&);
