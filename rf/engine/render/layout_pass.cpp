/*
 * Lays out a report by walking its rows once from top to bottom, while one running position on the
 * strip and one on the page move along. Relayout() builds a pass for a single run, and run()
 * settles the page question before it takes a row height. For each row placeRow() gathers trailers
 * and headers, moves to a new page if they do not fit together with the row, and only then stores
 * top, height and page numbers in the row's layout. Rows side by side share one height and one
 * page decision, both taken at the first of them. Positions are in pixels, single group heights in
 * report units.
 */
#include "rf/engine/render/layout_pass.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/group.h"
#include "rf/engine/render/geometry.h"
#include "rf/engine/render/grid_columns.h"
#include "rf/engine/render/sliding_objects.h"

#include <algorithm>
#include <numeric>

// Lives for one placeRow() call. `trailing` and `headersHeight` must be filled in before
// startsPage() reads them.
struct RFLayoutPass::Row {
    int index;
    RFRowLayout& layout;
    RFGroupBreak* groupBreak; // none when no group begins or ends here
    bool isInLastLine;
    std::vector<int32_t> headers = {}; // by group, in report units
    int32_t headersHeight = 0;         // in pixels, like the next one
    int32_t trailing = 0;              // group trailers and summary below the row

    int firstBeginning() const { return groupBreak ? groupBreak->firstBeginning : -1; }
};

// At least one row stands in a line; a 0 here would make placeRow() divide by zero.
RFLayoutPass::RFLayoutPass(RFInstance& instance)
    : m_instance(instance), m_report(*instance.rowframe), m_rowCount(instance.columns->primary.rowCount()),
      m_rowsPerLine(std::max(1, instance.rowsPerDetail)) {}

int32_t RFLayoutPass::run(bool isFull) {
    // Stands before the return for an empty report, so the fixed bands are measured even without
    // rows.
    if (isFull)
        measureFixedBands();
    RFPages& pages = m_instance.pages;
    pages.breaks = 0;
    pages.totalHeight = 0;
    if (m_rowCount == 0)
        return 0;

    m_pageHeight = pages.pageHeight;
    // wantsPages() reads m_pageHeight, and limited() reads both, so the two must be set before the
    // first height is taken.
    m_hasPages = wantsPages();
    m_rowHeight = limited(m_instance.units.toPixelsY(m_report.detail->height));
    if (m_instance.presentation == RFPresentation::label && m_pageHeight > 0)
        m_rowHeight = std::min(m_rowHeight, m_pageHeight);

    for (int row = 0; row < m_rowCount; ++row)
        placeRow(row);

    pages.breaks = m_pagesBefore;
    pages.totalHeight = m_y;
    return m_y;
}

void RFLayoutPass::measureFixedBands() {
    // Without rows this is 0, not -1.
    int lastRow = std::max(0, m_rowCount - 1);
    auto measure = [&](RFBand& band, int row) {
        if (band.heightAutosize)
            band.laidOutHeight = m_instance.units.fromPixelsY(rfBandHeightForRow(m_instance, band, row));
    };
    for (const auto& header : m_report.headers)
        measure(*header, 0);
    measure(*m_report.summary, lastRow);
    measure(*m_report.footer, lastRow);
}

bool RFLayoutPass::wantsPages() const {
    if (m_pageHeight < 1)
        return false;
    if (m_instance.units.isPrinting || m_instance.units.isPreview)
        return true;
    const auto& groups = m_report.groups;
    if (std::any_of(groups.begin(), groups.end(), [](const auto& group) { return group->startsPage; }))
        return true;
    // Also true when there are no groups, so the return below asks for groups separately.
    bool allSuppress =
        std::all_of(groups.begin(), groups.end(), [](const auto& group) { return group->suppressesHeader; });
    return !groups.empty() && !(m_report.settings.hidesGrayLine && allSuppress);
}

void RFLayoutPass::placeRow(int index) {
    RFRowLayout& layout = m_instance.columns->primary.layout(index);
    // With 10 rows in lines of 4 the last line holds 2, so rows 8 and 9 are in it. With 8 rows it
    // is full and begins at row 4.
    int rowsInLastLine = m_rowCount % m_rowsPerLine == 0 ? m_rowsPerLine : m_rowCount % m_rowsPerLine;
    Row row{.index = index,
            .layout = layout,
            .groupBreak = layout.groupBreak.get(),
            .isInLastLine = index + rowsInLastLine > m_rowCount - 1};
    layout.top = m_y;
    // Needed before the page decision: the last row of a group moves to the next page when its
    // trailers no longer fit below it.
    findTrailers(row);
    if (m_rowsInLine == 0) {
        findHeaders(row, m_yOnPage == 0);
        measureRow(row);
        if (startsPage(row)) {
            beginPage();
            // The first search left out headers of groups that began earlier. A real page repeats
            // them; without pages only the groups beginning here count.
            findHeaders(row, m_hasPages);
        }
    }
    const RFGroup* beginning = row.firstBeginning() >= 0 ? m_report.groups[row.firstBeginning()].get() : nullptr;
    // Must follow beginPage(), which has just counted m_groupPage up.
    if (m_hasPages && m_yOnPage == 0 && beginning && beginning->restartsPageCount)
        m_groupPage = 1;

    layout.headers.reset();
    if (row.headersHeight > 0)
        layout.headers = std::make_unique<RFRowHeaders>(m_y, std::move(row.headers));
    advance(row.headersHeight);
    const int32_t before = layout.top;
    layout.top = m_y;
    // An object may have been pushed over the page end where the row stood before.
    if (before != m_y && m_report.detail->heightAutosize && rfInstancePushCutControlToNextPage(m_instance))
        measureRow(row);

    layout.height = m_rowHeight;
    layout.groupPage = m_groupPage;
    layout.page = m_pagesBefore + 1;

    const bool isLast = index == m_rowCount - 1;
    // The end of a group closes a line that is not full, so the trailers stand below it and the
    // next row begins a new line.
    const bool endsLine =
        ++m_rowsInLine == m_rowsPerLine || isLast || (row.groupBreak && row.groupBreak->firstEnding >= 0);
    if (endsLine) {
        advance(m_rowHeight);
        m_rowsInLine = 0;
    }
    if (row.groupBreak)
        row.groupBreak->trailersTop = m_y;
    if (row.groupBreak || isLast)
        advance(row.trailing);
}

// When neither condition holds, all rows keep the height that run() has set.
void RFLayoutPass::measureRow(Row& row) {
    if (m_report.detail->heightAutosize || m_instance.hasOwnRowHeights)
        m_rowHeight = limited(rfBandHeightForRow(m_instance, *m_report.detail, row.index));
}

bool RFLayoutPass::fitsOnPage(const Row& row) const {
    // On a page of 1000 pixels with 900 used, headers of 40, a row of 50 and trailers of 10 still
    // fit; one pixel more does not.
    return m_pageHeight < 1 || m_yOnPage + row.headersHeight + m_rowHeight + row.trailing <= m_pageHeight;
}

bool RFLayoutPass::startsPage(const Row& row) const {
    // Another start at the top of a page would gain no room and leave an empty page. A row taller
    // than the page is placed here and runs on in advance().
    if (m_yOnPage == 0)
        return false;
    const int beginning = row.firstBeginning();
    return !fitsOnPage(row) || (m_hasPages && beginning >= 0 && m_report.groups[beginning]->startsPage);
}

// Without pages the rows go on without a gap, but page numbers count what fits into the view.
void RFLayoutPass::beginPage() {
    if (m_hasPages) {
        m_y += m_pageHeight - m_yOnPage;
        ++m_pagesBefore;
    }
    m_yOnPage = 0;
    ++m_groupPage;
}

// Absurd heights give neither endless pages nor a strip longer than can be counted.
int32_t RFLayoutPass::limited(int32_t height) const {
    constexpr int32_t kMostPages = 100, kTallest = 1 << 24;
    return std::clamp(height, 0, m_hasPages ? std::min(kTallest, m_pageHeight * kMostPages) : kTallest);
}

// What is taller than the page goes on over the next ones; an exact fit leaves the page full.
void RFLayoutPass::advance(int32_t height) {
    constexpr int32_t kLongestStrip = 1 << 30;
    m_y = std::min(m_y + height, kLongestStrip);
    m_yOnPage = std::min(m_yOnPage + height, kLongestStrip);
    if (!m_hasPages || m_yOnPage <= m_pageHeight)
        return;
    // With pages of 1000, a position of 2500 gives 2 pages and leaves 500; 2000 gives 1 and leaves
    // 1000, a full page.
    const int32_t pages = (m_yOnPage - 1) / m_pageHeight;
    m_pagesBefore += pages;
    m_groupPage += pages;
    m_yOnPage -= pages * m_pageHeight;
}

int32_t RFLayoutPass::groupBandHeight(const RFBand& band, int row) {
    if (!band.heightAutosize)
        return band.height;
    return m_instance.units.fromPixelsY(rfBandHeightForRow(m_instance, band, row));
}

int32_t RFLayoutPass::pixelsOf(const std::vector<int32_t>& heights) const {
    // Summed in 64 bits and capped before the conversion, so many tall bands cannot overflow.
    const int64_t units = std::accumulate(heights.begin(), heights.end(), int64_t(0));
    return limited(m_instance.units.toPixelsY(int32_t(std::min<int64_t>(units, INT32_MAX))));
}

// Groups that begin here show their headers. On a new page all others do so again, unless they say otherwise.
void RFLayoutPass::findHeaders(Row& row, bool isFirstOnPage) {
    // When no group begins, this lies past the last level and only repeated headers remain. With 3
    // groups and a first beginning of 1, levels 1 and 2 get headers, and level 0 only at the top
    // of a page.
    const int beginning = row.firstBeginning() >= 0 ? row.firstBeginning() : int(m_report.groups.size());
    row.headersHeight = 0;
    if (m_report.groups.empty() || (!isFirstOnPage && row.firstBeginning() < 0))
        return;
    row.headers.assign(m_report.groups.size(), 0);
    for (size_t level = 0; level < m_report.groups.size(); ++level)
        if (int(level) >= beginning || (isFirstOnPage && !m_report.groups[level]->suppressesHeader))
            row.headers[level] = groupBandHeight(m_report.groups[level]->header, row.index);
    row.headersHeight = m_instance.units.toPixelsY(std::accumulate(row.headers.begin(), row.headers.end(), int32_t(0)));
}

void RFLayoutPass::findTrailers(Row& row) {
    if (row.isInLastLine && !m_report.summary->objects.empty())
        row.trailing = limited(rfBandHeightInPixels(m_instance, *m_report.summary));
    if (!row.groupBreak)
        return;
    std::vector<int32_t>& heights = row.groupBreak->trailerHeights;
    // The vector belongs to the group break and may hold heights of an earlier layout, so it is
    // cleared even when no group ends here.
    heights.assign(m_report.groups.size(), 0);
    if (row.groupBreak->firstEnding < 0)
        return;
    for (size_t level = size_t(row.groupBreak->firstEnding); level < m_report.groups.size(); ++level)
        heights[level] = groupBandHeight(m_report.groups[level]->trailer, row.index);
    row.trailing += pixelsOf(heights);
}

int32_t RFRowframe::Relayout(bool isFull) {
    instance.totals->refreshGroups(RFTotals::GroupOrder::keep);
    if (gridColumns)
        gridColumns->SizeToRows();
    return RFLayoutPass(instance).run(isFull);
}
