// Where a row of the primary buffer stands in a report that shows it. Grouping says where groups break; the layout pass
// fills in positions, heights and pages.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// Kept for rows at which groups begin or end. Groups are numbered from 0, outermost first.
struct RFGroupBreak {
    int firstBeginning = -1; // outermost group that begins at the row: it and all inner ones show their headers
    int firstEnding = -1;    // outermost group that ends with the row: it and all inner ones show their trailers

    // The row begins a page, so that outer groups show their headers again as well (unless they suppress it).
    bool repeatsOuterHeaders = false;

    // In pixels of the layout
    int32_t headersTop = 0;
    int32_t headersHeight = 0;
    int32_t trailersTop = 0;

    // By group, in report units
    std::vector<int32_t> headerHeights;
    std::vector<int32_t> trailerHeights;
};

struct RFRowLayout {
    int32_t top = 0;       // of the row's own detail area, below the group headers before it
    int32_t height = 0;
    int32_t ownHeight = 0; // in report units; only when the row has a height of its own
    int32_t page = 1;      // counted from 1 over the whole report
    int32_t groupPage = 1; // counted from 1 since the last restart of the page count
    bool hasOwnHeight = false;
    bool isSelected = false;

    std::unique_ptr<RFGroupBreak> groupBreak;
    // Headers shown again because the row begins a page in the middle of its groups.
    std::unique_ptr<RFGroupBreak> repeatedHeaders;
};
