// Among the states of a report in a window: what has happened to it, for those that keep something made from it.
#pragma once

#include <cstdint>

struct RFShownChanges {
    uint32_t sceneRequests = 0;   // so many of the instance's changes only moved the pages of the 3D view
    bool isSceneRequest = false;  // the one that is running may be such a one
    bool isProviderStale = false; // rows or objects came, went or moved since the host last asked
};
