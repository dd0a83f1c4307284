// What the layout pass found out about pages.
#pragma once

#include <cstdint>

struct RFPages {
    int breaks = 0;           // one less than the number of pages
    int32_t pageHeight = 0;   // of the rows area, in pixels; below 1: no pages
    int32_t totalHeight = 0;  // of the strip of all rows with their group bands and the summary, in pixels
    int32_t summaryGap = 0;   // above a summary that the end of a page would have cut, in pixels
    bool isPaginated = false; // false: the rows follow each other without gaps, and their page numbers count views
    bool isOpen = false;      // rows are being placed: each knows its page, and nobody how many there will be

    int count() const { return breaks + 1; }
    int pageAt(int32_t stripY) const { return pageHeight > 0 ? stripY / pageHeight + 1 : 1; } // from 1
};

// Whether the rows must be placed anew, and why.
class RFStaleLayout {
public:
    RFStaleLayout(bool isStale) : m_isStale(isStale) {}
    operator bool() const { return m_isStale; }
    void operator|=(bool isStale) { *this = isStale ? RFStaleLayout(true) : *this; }

    // Rows came, went or changed. All others are as high as they were.
    void addRowsAlone() {
        m_keepsHeights |= !m_isStale;
        m_isStale = true;
    }
    bool keepsHeights() const { return m_keepsHeights; }

private:
    bool m_isStale, m_keepsHeights = false;
};
