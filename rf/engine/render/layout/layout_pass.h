// Places every row on one vertical strip and, when the report has pages, on pages: page k shows the strip from k times
// the page height on. Group headers and trailers take their room between the rows, the summary behind the last one.
#pragma once

#include "rf/engine/render/layout/alike_rows.h"
#include "rf/engine/render/layout/page_cursor.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/row_layout.h"

class RFTreeNodes;
struct RFStripBand;

class RFLayoutPass {
public:
    // With a guess, rows that grow are not measured. Each has the height that it was measured with before, or else the
    // one that it was last placed with, or else the guess.
    explicit RFLayoutPass(RFInstance& instance, std::optional<int32_t> guess = {});

    // A full layout measures the header, footer and summary bands first.
    void run(bool isFull);
    bool hasGuessed() const { return m_hasGuessed; }

    // The same step by step, for sheets of which only the first are seen.
    void begin(bool isFull);
    void putRowsAside() const; // beyond all rows that will be placed
    // Places about so many rows. False when none are left.
    bool goOn(int rows);
    int rowsPlaced() const { return m_next; }
    bool hasAllRows() const; // no rows were inserted or deleted since the pass began

private:
    struct Line; // one row, or several side by side, with the bands that must stay on its page

    RFRowLayout& layout(int row) const;
    void measureFixedBands();
    void checkBands() const; // warns when they exceed the sheet
    bool wantsPages() const;
    bool goesOverPages() const;

    void placePlainRows();
    Line lineFrom(int first);
    void measureHeaders(Line& line, bool repeatsHeaders);
    void measureDetail(Line& line);
    void measureGrowingDetail(Line& line);
    void measureTrailers(Line& line, int32_t top);
    void measureSummary(Line& line, int32_t top);
    // A band that grows. With a place on the strip, its nested reports and long texts go on over the pages from there.
    struct Measure {
        int32_t height = 0;
        bool mayBeBroken = false; // the end of the page where it begins may run through it
    };
    Measure measure(const RFBand& band, int row, std::optional<int32_t> top);
    int32_t heightOfRow(int row);
    Measure measureLongTexts(const RFBand& band, int row, int32_t top);
    // The bands of groups from one level to another, from top to bottom. True when a page may end inside one of them.
    bool measureGroupBands(RFBand RFGroup::*band, int from, int to, int row, int32_t top,
                           std::vector<int32_t>& heights);
    Measure measureGroupBand(const RFBand& band, int row, std::optional<int32_t> top); // in report units
    int32_t pixelsOf(const std::vector<int32_t>& heights) const;                       // given in report units
    int32_t limited(int32_t height, int32_t ofContent = 0) const;
    int32_t heightOfLongTexts(const RFBand& band, int row, int32_t height) const;
    int32_t roomBelow(int32_t y) const { return m_pageHeight - y % m_pageHeight; }

    void place(Line& line);
    void putOnPage(RFRowLayout&) const;
    void placeTrailers(Line& line);
    void keepTrailers(const Line& line);
    bool startsPage(const Line&);
    int32_t trailersBehindHiddenRows(const Line&);
    bool fitsOnNewPage(const Line&, int32_t height);
    bool cutsTrailers(const Line& line) const;
    void finishLastPage();
    int32_t blankOnLastPage(const Line& line) const;
    int32_t blankBehindTrailers(const Line& line) const;
    void cutBlankTrailers(Line& line);
    int32_t lowestInk(const RFStripBand&) const;
    std::optional<int32_t> findForm() const;

    RFInstance& m_instance;
    RFRowframe& m_report;
    const std::optional<int32_t> m_guess;
    bool m_hasGuessed = false;
    const int m_rowCount;
    const bool m_hasChildren;
    RFAlikeRows m_alikeRows;
    const RFTreeNodes* m_tree = nullptr; // of a report whose groups fold
    bool m_hasPages = false;
    bool m_goesOverPages = false;
    int32_t m_pageHeight = 0;
    int32_t m_detailHeight = 0;    // as defined
    std::optional<int32_t> m_form; // a form in the foreground begins so many pixels above the end of the rows

    // The last result of `layout`, which is mostly called for the same row again.
    mutable RFRowLayout* m_found = nullptr;
    mutable int m_foundRow = -1;

    int m_next = 0;       // the first row that is not placed yet
    RFPageCursor m_at;    // top of its line
    int m_shownLevel = 0; // in the innermost group that has begun
};
