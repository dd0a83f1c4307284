// What the layout pass found out about pages.
#pragma once

#include <cstdint>
#include <vector>

// A run of rows from one page start to the next. A run is longer than one page when a row is taller than a page.
struct RFPageRecord {
    int firstRow = 0; // counted from 0
    int lastRow = 0;
    int32_t top = 0;            // where the run starts on the strip of all rows, in pixels
    int pagesBefore = 0;        // over the whole report
    int pageCount = 1;          // of the run
    bool restartsCount = false; // the page count begins anew
    bool opensByBreak = false;
};

struct RFPages {
    std::vector<RFPageRecord> records; // only while printing or previewing
    int breaks = 0;                    // one less than the number of pages
    int32_t pageHeight = 0;            // of the rows area, in pixels; below 1: no pages
    int32_t totalHeight = 0;           // of all rows, in pixels
    int32_t detailHeight = 0;          // of the detail band measured last

    int count() const { return breaks + 1; }
};
