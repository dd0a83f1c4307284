// Where a row stands in a report that shows it. Grouping says where groups break; the layout pass fills in positions,
// heights and pages.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// The headers that stand above a row: those of groups that begin with it, and others that a new page shows again.
struct RFRowHeaders {
    int32_t top = 0;              // in pixels of the layout
    std::vector<int32_t> heights; // by group, in report units; 0 when the group shows none here
};

// Kept for rows at which groups begin or end. Groups are numbered from 0, outermost first.
struct RFGroupBreak {
    int firstBeginning = -1; // outermost group that begins at the row: it and all inner ones show their headers
    int firstEnding = -1;    // outermost group that ends with the row: it and all inner ones show their trailers

    int32_t trailersTop = 0;             // in pixels of the layout
    std::vector<int32_t> trailerHeights; // by group, in report units; 0 when the group does not end here
};

// What a row keeps for the reports that are nested in it (rf/engine/objects/nested/). It goes with the row.
struct RFRowAttachment {
    virtual ~RFRowAttachment() = default;
};

struct RFRowLayout {
    int32_t top = 0; // of the row's own detail area, below the group headers before it
    int32_t height = 0;
    int32_t measuredHeight = -1; // of a row that grows, on the screen; -1 as long as nobody has measured it
    int32_t ownHeight = 0;       // in report units; only when the row has a height of its own
    int32_t page = 1;            // counted from 1 over the whole report
    int32_t groupPage = 1;       // counted from 1 since the last restart of the page count
    uint16_t placeInLine = 0;    // among rows that stand side by side, from 0
    bool hasOwnHeight = false;
    bool isSelected = false;
    uint32_t lowItemsFor = 0; // the layout in which no item is higher than a line: see RFSlidingObjects::noteHeights

    std::unique_ptr<RFGroupBreak> groupBreak;
    std::unique_ptr<RFRowHeaders> headers;
    std::unique_ptr<RFRowAttachment> nested;
};
