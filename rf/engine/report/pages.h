// What the layout pass found out about pages.
#pragma once

#include <cstdint>

struct RFPages {
    int breaks = 0;           // one less than the number of pages
    int32_t pageHeight = 0;   // of the rows area, in pixels; below 1: no pages
    int32_t totalHeight = 0;  // of the strip of all rows with their group bands and the summary, in pixels
    int32_t summaryGap = 0;   // above a summary that the end of a page would have cut, in pixels
    bool isPaginated = false; // false: the rows follow each other without gaps, and their page numbers count views

    int count() const { return breaks + 1; }
    int pageAt(int32_t stripY) const { return pageHeight > 0 ? stripY / pageHeight + 1 : 1; } // from 1
};
