// Kept in instance.states of a report in a window: what has changed, for code that keeps something made from the
// report.
#pragma once

#include <cstdint>

struct RFShownChanges {
    uint32_t sceneRequests = 0;   // so many of the instance's changes only moved the pages of the 3D view
    bool isSceneRequest = false;  // the request that is running may be such a change
    bool isProviderStale = false; // rows or objects came, went or moved since the host last asked
};
