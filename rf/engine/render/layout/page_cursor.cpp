#include "rf/engine/render/layout/page_cursor.h"

#include <algorithm>

RFPageCursor::RFPageCursor(const Pages& pages)
    : m_pages(pages), m_y(std::clamp(pages.firstTop, 0, std::max(pages.height, 0))), m_yOnPage(m_y) {}

// A band that is taller than the page continues on the next ones. After an exact fit, the place is still at the end of
// the page.
void RFPageCursor::advance(int32_t height) {
    height = std::min(height, kLongestStrip - m_y);
    m_y += height;
    m_yOnPage += height;
    if (!m_pages.isPaginated || m_yOnPage <= m_pages.height)
        return;
    const int32_t pages = (m_yOnPage - 1) / m_pages.height;
    m_pagesBefore += pages;
    m_groupPage += pages;
    m_yOnPage -= pages * m_pages.height;
}

void RFPageCursor::beginPage() {
    if (m_pages.isPaginated) {
        advance(roomOnPage());
        if (isAtEnd())
            return;
        ++m_pagesBefore;
    }
    m_yOnPage = 0;
    ++m_groupPage;
    if (m_pages.isPaginated && m_pagesBefore < m_pages.firstPages)
        advance(std::min(m_pages.firstTop, m_pages.height));
}

void RFPageCursor::endOnPage(int page) {
    m_pagesBefore = std::min(page - 1, m_pagesBefore);
    m_y = int32_t(std::min<int64_t>(m_y, int64_t(m_pagesBefore + 1) * m_pages.height));
}
