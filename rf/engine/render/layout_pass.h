// Places every row on one vertical strip and, when the report has pages, on pages: page k shows the strip from k times
// the page height on. Group headers and trailers take their room between the rows.
#pragma once

#include "rf/engine/common/instance.h"
#include "rf/engine/common/row_layout.h"
#include "rf/engine/definition/rowframe.h"

class RFLayoutPass {
public:
    explicit RFLayoutPass(RFInstance& instance);

    // Gives the height of all rows in pixels. A full layout measures the header, footer and summary bands first.
    int32_t run(bool isFull);

private:
    struct Row; // what is known about the row being placed

    void measureFixedBands();
    bool wantsPages() const;
    void placeRow(int index);
    void breakPage(Row& row);
    void breakPageAtGroup(Row& row);
    bool fitsOnPage(const Row& row) const;
    void moveToNextPage(Row& row);

    int32_t groupBandHeight(const RFBand& band, int row); // in report units
    int32_t groupHeaderHeights(Row& row);                 // in pixels, like the two below
    int32_t groupTrailerHeights(Row& row);
    int32_t repeatedHeaderHeight(const Row& row);

    RFInstance& m_instance;
    RFRowframe& m_report;
    int m_rowCount;
    int m_rowsPerLine;
    bool m_hasPages = false;

    int32_t m_pageHeight = 0;
    int32_t m_y = 0;       // top of the next row on the strip
    int32_t m_yOnPage = 0; // and on its page
    int32_t m_rowHeight = 0;
    int32_t m_lineHeight = 0; // the tallest row of an n-up line
    int m_pagesBefore = 0;
    int m_groupPage = 1;
    int m_firstRowMoved = 0; // 1 when the first row went to a following page while the first page record was kept
};
