// Places every row on one vertical strip and, when the report has pages, on pages: page k shows the strip from k times
// the page height on. Group headers and trailers take their room between the rows, the summary behind the last one.
#pragma once

#include "rf/engine/common/instance.h"
#include "rf/engine/common/row_layout.h"
#include "rf/engine/definition/rowframe.h"

class RFLayoutPass {
public:
    explicit RFLayoutPass(RFInstance& instance);

    // Gives the height of the strip in pixels. A full layout measures the header, footer and summary bands first.
    int32_t run(bool isFull);

private:
    struct Row; // what is known about the row being placed

    void measureFixedBands();
    bool wantsPages() const;
    void placeRow(int index);
    void measureRow(Row& row);
    bool fitsOnPage(const Row& row) const;
    bool startsPage(const Row& row) const;
    void beginPage();
    void advance(int32_t height);
    int32_t limited(int32_t height) const;

    int32_t pixelsOf(const std::vector<int32_t>& heights) const; // given in report units
    int32_t groupBandHeight(const RFBand& band, int row);        // in report units
    void findHeaders(Row& row, bool isFirstOnPage);
    void findTrailers(Row& row);

    RFInstance& m_instance;
    RFRowframe& m_report;
    const int m_rowCount;
    const int m_rowsPerLine;
    bool m_hasPages = false;

    int32_t m_pageHeight = 0;
    int32_t m_y = 0;       // top of the next row on the strip
    int32_t m_yOnPage = 0; // and on its page
    int32_t m_rowHeight = 0;
    int m_rowsInLine = 0; // placed so far, when rows stand side by side
    int m_pagesBefore = 0;
    int m_groupPage = 1;
};
