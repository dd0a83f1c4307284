// The place on the strip where the next band goes, and what page that is on. To see the effect of a page break, try it
// with a copy.
#pragma once

#include <cstdint>

inline constexpr int32_t kLongestStrip = 1 << 30; // in pixels; all further bands are placed at its end

class RFPageCursor {
public:
    // Without pages the rows go on without a gap, but page numbers count what fits into the view.
    struct Pages {
        int32_t height = 0; // in pixels; below 1: pages are not counted
        bool isPaginated = false;
        // On the first pages of a nested report, which are side by side, its rows begin at this height.
        int32_t firstTop = 0;
        int firstPages = 1;
    };

    RFPageCursor() = default;
    explicit RFPageCursor(const Pages& pages);

    int32_t y() const { return m_y; } // on the strip
    int32_t yOnPage() const { return m_yOnPage; }
    int32_t roomOnPage() const { return m_pages.height - m_yOnPage; }
    int pagesBefore() const { return m_pagesBefore; }
    int groupPage() const { return m_groupPage; } // counted from the last group that restarts page numbers
    bool isAtEnd() const { return m_y >= kLongestStrip; }

    void advance(int32_t height);
    void beginPage();
    void countPagesAnew() { m_groupPage = 1; }
    // The report ends on this page.
    void endOnPage(int page);

private:
    Pages m_pages;
    int32_t m_y = 0, m_yOnPage = 0;
    int m_pagesBefore = 0;
    int m_groupPage = 1;
};
