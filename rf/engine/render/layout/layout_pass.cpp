#include "rf/engine/render/layout/layout_pass.h"
#include "platform/trace.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/layout/nested_width.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/layout/text_over_pages.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {
constexpr int32_t kTallest = 1 << 24; // of a band without nested reports

bool hasLongTexts(const RFBand& band) {
    return std::ranges::any_of(band.objects, [](const auto& object) { return rfMayGoOverPages(*object); });
}

bool hasGrowingReport(const RFInstance& instance, const RFBand& band) {
    return std::ranges::any_of(band.objects, [&](const auto& object) { return rfGrowsOverPages(instance, *object); });
}

// While this object exists, the layout knows the place on the strip of the band that is measured.
class MeasuredAt {
public:
    MeasuredAt(const RFInstance& instance, int32_t top) : m_top(rfLayoutOf(instance).measuredBandTop) { m_top = top; }
    ~MeasuredAt() { m_top.reset(); }
    MeasuredAt(const MeasuredAt&) = delete;
    void moveTo(int32_t top) { m_top = top; }

private:
    std::optional<int32_t>& m_top;
};
} // namespace

struct RFLayoutPass::Line {
    int first, last;
    int firstLevel, shownLevel; // of the outermost group that begins with the line; of the deepest that a tree shows
    std::span<const std::unique_ptr<RFGroup>> beginning; // the groups that begin with the line and are shown
    std::vector<int32_t> headers = {}, trailers = {};    // by group, in report units

    // Only set in the line of the last row.
    struct Summary {
        int32_t gap = 0;               // in pixels above the summary, so that the end of a page does not cut it
        std::optional<int32_t> height; // of one that goes on over pages, in report units
    };
    Summary summary = {};

    // In pixels. Behind the detail stand the trailers of groups and the summary.
    int32_t headersHeight = 0, detailHeight = 0, trailingHeight = 0;
    // A nested report or a long text in them goes on where the page ends.
    bool breaksInHeaders = false, breaksInDetail = false, breaksInTrailers = false;

    int32_t height() const { return headersHeight + detailHeight + trailingHeight; }
};

RFLayoutPass::RFLayoutPass(RFInstance& instance, std::optional<int32_t> guess)
    : m_instance(instance), m_report(*instance.report), m_guess(guess),
      m_rowCount(instance.columns->primary.rowCount()), m_hasChildren(!m_report.nestedReports.empty()),
      m_alikeRows(instance) {}

RFRowLayout& RFLayoutPass::layout(int row) const {
    if (std::exchange(m_foundRow, row) != row)
        m_found = &m_instance.columns->primary.layout(row);
    return *m_found;
}

void RFLayoutPass::run(bool isFull) {
    const RFRowPass pass(*m_instance.columns);
    begin(isFull);
    placePlainRows();
    goOn(m_rowCount);
}

void RFLayoutPass::begin(bool isFull) {
    const RFRowPass pass(*m_instance.columns); // functions of the host take neither rows nor objects away meanwhile
    // Left by another pass, when a host function has led here during its measuring.
    rfLayoutOf(m_instance).measuredBandTop.reset();
    if (const RFTreeNodes* nodes = RFTreeNodes::of(m_instance); nodes && nodes->hasBranches())
        m_tree = nodes;
    if (isFull || m_instance.presentation == RFPresentation::richText)
        measureFixedBands();
    // The height between the headers and the footer as they are now.
    RFPages& pages = m_instance.pages;
    if (m_instance.view.height > 0)
        pages.pageHeight = rfBandPlaces(m_instance).rows.height();
    if (m_instance.units.isOnPaper())
        checkBands();
    m_pageHeight = pages.pageHeight;
    m_hasPages = pages.isPaginated = wantsPages();
    m_goesOverPages = goesOverPages();
    pages.isOpen = false;
    pages.breaks = 0;
    pages.totalHeight = pages.summaryGap = 0;
    const auto& [firstTop, firstPages] = rfLayoutOf(m_instance).firstSheet;
    m_at = RFPageCursor({m_pageHeight, m_hasPages, firstTop, firstPages});
    m_detailHeight = m_instance.units.toPixelsY(m_report.detail->height);
    m_form = findForm();
}

bool RFLayoutPass::goOn(int rows) {
    const RFRowPass pass(*m_instance.columns);
    m_foundRow = -1;
    m_instance.pages.isOpen = true;
    for (const int64_t end = int64_t(m_next) + rows; m_next < std::min<int64_t>(end, m_rowCount);) {
        Line line = lineFrom(m_next);
        place(line);
        m_next = line.last + 1;
    }
    const bool hasMore = m_next < m_rowCount;
    if (!hasMore && m_hasPages && m_instance.units.isOnPaper() && m_rowCount > 0)
        finishLastPage();
    m_instance.pages.isOpen = false;
    m_instance.pages.breaks = m_at.pagesBefore();
    m_instance.pages.totalHeight = m_at.y();
    cvTrace(CVTraced::layout, [&] {
        return ShrIntegerText(m_next) + u" of " + ShrIntegerText(m_rowCount) + u" rows on " + ShrIntegerText(m_at.y()) +
               u" pixels" + (m_hasPages ? u", pages of " + ShrIntegerText(m_pageHeight) : u"");
    });
    return hasMore;
}

bool RFLayoutPass::hasAllRows() const {
    return m_rowCount == m_instance.columns->primary.rowCount();
}

void RFLayoutPass::putRowsAside() const {
    for (int row = 0; row < m_rowCount; ++row) {
        RFRowLayout& left = layout(row);
        left.top = left.page = kLongestStrip;
        left.height = 0;
        left.headers.reset();
    }
}

void RFLayoutPass::checkBands() const {
    const bool exceeds = rfBandsExceedPage(m_instance);
    if (exceeds && !std::exchange(rfLayoutOf(m_instance).bandsExceedPage, exceeds))
        ShrLog(ShrLogSeverity::warning, rfLoadMessage(RFMessage::bandsExceedPage));
    rfLayoutOf(m_instance).bandsExceedPage = exceeds;
}

void RFLayoutPass::measureFixedBands() {
    if (!m_instance.isNestedChild)
        rfLayoutOf(m_instance).firstSheet = {};
    const int lastRow = std::max(0, m_rowCount - 1);
    const auto measure = [&](RFBand& band, int row) {
        if (band.heightAutosize)
            band.laidOutHeight = m_instance.units.coveringPixelsY(rfBandHeightForRow(m_instance, band, row));
    };
    for (const auto& header : m_report.headers)
        measure(*header, 0);
    measure(*m_report.summary, lastRow);
    measure(*m_report.footer, lastRow);
    for (const auto& header : m_report.headers)
        rfNestedMeasureWidths(m_instance, *header, 0);
    rfNestedMeasureWidths(m_instance, *m_report.footer, lastRow);
}

bool RFLayoutPass::wantsPages() const {
    if (m_pageHeight < 1 || m_instance.view.isWhole)
        return false;
    if (m_instance.units.isOnPaper() || m_instance.isNestedChild)
        return true;
    const auto& groups = m_report.groups;
    if (std::ranges::any_of(groups, &RFGroup::startsPage))
        return true;
    return !groups.empty() && !(m_report.settings.hidesGrayLine &&
                                (m_report.tree || std::ranges::all_of(groups, &RFGroup::suppressesHeader)));
}

// Bands with nested reports or long texts are as high as the end of the page makes them, so each must be measured where
// it stands.
bool RFLayoutPass::goesOverPages() const {
    const auto isLong = [](const auto& group) { return hasLongTexts(group->header) || hasLongTexts(group->trailer); };
    return m_hasChildren || (m_hasPages && m_instance.units.isOnPaper() &&
                             (hasLongTexts(*m_report.summary) || std::ranges::any_of(m_report.groups, isLong)));
}

// A short way for the many windows that show rows without groups or pages. It places all rows but the last one, which
// has the summary.
void RFLayoutPass::placePlainRows() {
    using enum RFPresentation;
    if (m_hasPages || m_goesOverPages || m_tree || !m_report.groups.empty() || m_instance.rowsPerDetail > 1 ||
        m_instance.presentation == label || m_instance.presentation == richText)
        return;
    const RFBand& detail = *m_report.detail;
    const bool areAlike = !detail.heightAutosize && !m_instance.hasOwnRowHeights;
    const int last = std::max(0, m_rowCount - 1);
    for (; m_next < last; ++m_next) {
        const int32_t height = areAlike ? limited(m_detailHeight) : measure(detail, m_next, std::nullopt).height;
        if (m_at.yOnPage() > 0 && m_pageHeight > 0 && m_at.yOnPage() + height > m_pageHeight)
            m_at.beginPage();
        RFRowLayout& placed = layout(m_next);
        placed.top = m_at.y();
        placed.height = height;
        placed.page = 1;
        placed.groupPage = m_at.groupPage();
        placed.headers.reset();
        m_at.advance(height);
    }
}

RFLayoutPass::Line RFLayoutPass::lineFrom(int first) {
    const RFRowLayout& own = layout(first);
    const int last = first + RFStrip(m_instance).rowsInLine(first) - 1;
    const int groups = int(m_report.groups.size());
    const int level = own.groupBreak && own.groupBreak->firstBeginning >= 0 ? own.groupBreak->firstBeginning : groups;
    if (!m_tree)
        m_shownLevel = groups;
    else if (first == 0 || level < groups)
        m_shownLevel = m_tree->shownLevel(first);
    const int from = std::min(level, groups), end = std::clamp(m_shownLevel + 1, from, groups);
    return {first, last, from, m_shownLevel, std::span(m_report.groups).subspan(size_t(from), size_t(end - from))};
}

// Groups that begin here show their headers. On a new page all others do so again, unless they say otherwise, are nodes
// of a tree in a window, or would fill the page all by themselves.
void RFLayoutPass::measureHeaders(Line& line, bool repeatsHeaders) {
    const auto& groups = m_report.groups;
    repeatsHeaders &= !m_tree || m_instance.units.isOnPaper();
    if (groups.empty() || (!repeatsHeaders && line.beginning.empty()))
        return;
    line.headers.assign(groups.size(), 0);
    for (size_t level = 0; repeatsHeaders && level < size_t(line.firstLevel); ++level)
        if (!groups[level]->suppressesHeader)
            line.headers[level] = measureGroupBand(groups[level]->header, line.first, std::nullopt).height;
    if (pixelsOf(line.headers) >= m_pageHeight)
        line.headers.assign(groups.size(), 0);
    const int last = line.firstLevel + int(line.beginning.size()) - 1;
    line.breaksInHeaders = !line.beginning.empty() && measureGroupBands(&RFGroup::header, line.firstLevel, last,
                                                                        line.first, m_at.y(), line.headers);
    line.headersHeight = pixelsOf(line.headers);
}

void RFLayoutPass::measureDetail(Line& line) {
    const RFBand& detail = *m_report.detail;
    if (line.shownLevel < int(m_report.groups.size()))
        return;
    if (detail.heightAutosize && m_instance.presentation != RFPresentation::label) // labels cut what grows
        return measureGrowingDetail(line);
    int32_t height = m_detailHeight;
    if (!detail.heightAutosize && m_instance.hasOwnRowHeights) {
        height = 0;
        for (int row = line.first; row <= line.last; ++row)
            height = std::max(height, rfBandHeightForRow(m_instance, detail, row));
    }
    // A sheet of labels never goes on over the next page, nor does a form that was made to fill the paper.
    const bool fillsPage = !detail.heightAutosize && m_instance.units.isOnPaper() &&
                           height - m_pageHeight <= rfRoundingOnPaper(m_instance.units.printerY);
    if ((fillsPage || m_instance.presentation == RFPresentation::label) && m_pageHeight > 0)
        height = std::min(height, m_pageHeight);
    line.detailHeight = limited(height);
}

void RFLayoutPass::measureGrowingDetail(Line& line) {
    const RFBand& detail = *m_report.detail;
    RFSlidingObjects& sliding = rfLayoutOf(m_instance).sliding;
    const int32_t room = m_hasPages ? roomBelow(layout(line.first).top) : 0;
    const std::optional<int32_t> known = m_hasPages ? m_alikeRows.heightOf(line.first) : std::nullopt;
    if (known) {
        line.detailHeight = *known;
        line.breaksInDetail = false;
        return sliding.noteLowItems(line.first, *known <= room);
    }
    sliding.forgetHeights(line.first);
    const Measure found = measure(detail, line.first, layout(line.first).top);
    if (m_instance.units.isOnPaper() && found.height <= room) {
        sliding.noteHeights(detail, line.first);
        m_alikeRows.noteHeight(found.height);
    }
    line.detailHeight = found.height;
    line.breaksInDetail = found.mayBeBroken;
}

void RFLayoutPass::measureTrailers(Line& line, int32_t top) {
    line.trailingHeight = 0;
    line.breaksInTrailers = false;
    line.summary = {};
    if (const RFGroupBreak* groupBreak = layout(line.last).groupBreak.get()) {
        line.trailers.assign(m_report.groups.size(), 0);
        const int innermost = std::min(line.shownLevel, int(line.trailers.size()) - 1),
                  outermost = groupBreak->firstEnding;
        if (outermost >= 0 && outermost <= innermost)
            line.breaksInTrailers =
                measureGroupBands(&RFGroup::trailer, innermost, outermost, line.last, top, line.trailers);
        line.trailingHeight = pixelsOf(line.trailers);
    }
    if (line.last == m_rowCount - 1 && !m_report.summary->objects.empty())
        measureSummary(line, std::min(top + line.trailingHeight, kLongestStrip));
}

void RFLayoutPass::measureSummary(Line& line, int32_t top) {
    const RFBand& summary = *m_report.summary;
    if (!m_goesOverPages || !(hasGrowingReport(m_instance, summary) || hasLongTexts(summary))) {
        line.trailingHeight += limited(rfBandHeightInPixels(m_instance, summary));
        return;
    }
    Measure found = measure(summary, line.last, top);
    const bool isCut = found.height > roomBelow(top) && !found.mayBeBroken;
    const int32_t gap = line.summary.gap = isCut ? roomBelow(top) % m_pageHeight : 0;
    line.breaksInTrailers |= found.mayBeBroken && top / m_pageHeight == m_at.y() / m_pageHeight;
    if (gap > 0)
        found = measure(summary, line.last, top + gap);
    line.summary.height = m_instance.units.coveringPixelsY(found.height);
    line.trailingHeight += gap + std::clamp(m_instance.units.toPixelsY(*line.summary.height), 0, kTallestBand);
}

int32_t RFLayoutPass::heightOfRow(int row) {
    RFRowLayout& own = layout(row);
    if (m_guess && own.measuredHeight < 0) {
        m_hasGuessed = true;
        return own.height > 0 ? own.height : *m_guess;
    }
    if (!m_guess)
        own.measuredHeight = rfBandHeightForRow(m_instance, *m_report.detail, row);
    return own.measuredHeight;
}

RFLayoutPass::Measure RFLayoutPass::measure(const RFBand& band, int row, std::optional<int32_t> top) {
    const bool isOnPages = top && m_hasPages && m_instance.units.isOnPaper();
    if (isOnPages && hasLongTexts(band) && !hasGrowingReport(m_instance, band))
        return measureLongTexts(band, row, *top);
    if (!m_goesOverPages || !top) {
        const bool isRow = band.kind == RFBandKind::detail;
        const int32_t height = isRow ? heightOfRow(row) : rfBandHeightForRow(m_instance, band, row);
        return {limited(height, heightOfLongTexts(band, row, height))};
    }
    std::optional<MeasuredAt> place(std::in_place, m_instance, *top);
    const int32_t height = rfBandHeightForRow(m_instance, band, row);
    const RFNestedBreaks breaks = rfNestedBreaksOf(m_instance, band, row, *top);
    place.reset();
    return {limited(height, breaks.height + heightOfLongTexts(band, row, height)), breaks.mayBeBroken};
}

// A band that fits on one page is not broken. A longer one begins where it stands, so that no page stays half empty.
RFLayoutPass::Measure RFLayoutPass::measureLongTexts(const RFBand& band, int row, int32_t top) {
    MeasuredAt place(m_instance, top);
    int32_t height = rfBandHeightForRow(m_instance, band, row);
    const bool isCut = height > roomBelow(top), isDisturbed = isCut && rfPageEndDisturbs(m_instance, band, row, top);
    bool isLong = false;
    if (isCut) {
        place.moveTo(top + roomBelow(top) % m_pageHeight);
        const int32_t onNextPage = rfBandHeightForRow(m_instance, band, row);
        isLong = onNextPage > m_pageHeight;
        height = isLong && !isDisturbed ? height : onNextPage;
    }
    return {limited(height, heightOfLongTexts(band, row, height)), isLong && !isDisturbed};
}

// Behind a nested report or a long text the page may end anywhere. A band that it would cut begins the next one: the
// band before it takes up the rest.
bool RFLayoutPass::measureGroupBands(RFBand RFGroup::*band, int from, int to, int row, int32_t top,
                                     std::vector<int32_t>& heights) {
    const int step = from <= to ? 1 : -1;
    const auto below = [&] { return m_goesOverPages ? std::min(top + pixelsOf(heights), kLongestStrip) : top; };
    bool mayBeBroken = false;
    for (int level = from; level != to + step; level += step) {
        const RFBand& own = (*m_report.groups[size_t(level)]).*band;
        const int32_t y = below();
        Measure found = measureGroupBand(own, row, y);
        const bool followsLongBand =
            level != from && (mayBeBroken || (m_hasPages && y / m_pageHeight > top / m_pageHeight));
        if (followsLongBand && !found.mayBeBroken && m_instance.units.toPixelsY(found.height) > roomBelow(y)) {
            heights[size_t(level - step)] += m_instance.units.coveringPixelsY(roomBelow(y) % m_pageHeight);
            found = measureGroupBand(own, row, below());
        }
        heights[size_t(level)] = found.height;
        mayBeBroken |= found.mayBeBroken && y / m_pageHeight == m_at.y() / m_pageHeight;
    }
    return mayBeBroken;
}

RFLayoutPass::Measure RFLayoutPass::measureGroupBand(const RFBand& band, int row, std::optional<int32_t> top) {
    const RFUnits& units = m_instance.units;
    if (band.heightAutosize) {
        const Measure found = measure(band, row, top);
        return {units.coveringPixelsY(found.height), found.mayBeBroken};
    }
    const int32_t pixels = units.toPixelsY(band.height);
    return {pixels == limited(pixels) ? std::max(band.height, 0) : units.fromPixelsY(limited(pixels))};
}

int32_t RFLayoutPass::pixelsOf(const std::vector<int32_t>& heights) const {
    const int64_t units = std::accumulate(heights.begin(), heights.end(), int64_t(0));
    return limited(m_instance.units.toPixelsY(int32_t(std::min<int64_t>(units, INT32_MAX))),
                   m_goesOverPages ? kTallestBand : 0);
}

// A long text may exceed the limit for the height of a band, so that its end is not lost.
int32_t RFLayoutPass::heightOfLongTexts(const RFBand& band, int row, int32_t height) const {
    int32_t tallest = 0;
    if (height == limited(height))
        return tallest;
    if (rfIsLetterBand(band))
        return kTallestBand;
    for (const auto& object : band.objects)
        if (object->flags.has(RFObjectFlag::heightAutosize) && !rfAsNestedReport(object.get()) &&
            rfIsVisibleInLine(m_instance, *object, row))
            if (const int32_t grown = rfObjectRowHeight(m_instance, *object, row);
                grown > object->GetHeight(m_instance, row))
                tallest = std::max(tallest, grown);
    return std::min(tallest, kTallest);
}

// Limits absurd heights, which would give endless pages or overflow the strip. `ofContent` is added to the limit:
// nested reports and long texts have limits of their own.
int32_t RFLayoutPass::limited(int32_t height, int32_t ofContent) const {
    constexpr int64_t kMostPages = 100;
    const auto own = int32_t(m_hasPages ? std::min<int64_t>(kTallest, m_pageHeight * kMostPages) : kTallest);
    return std::clamp(height, 0, std::min(own + ofContent, kTallestBand));
}

// Must be done before measuring: expressions may ask for the page number.
void RFLayoutPass::putOnPage(RFRowLayout& row) const {
    row.page = m_at.pagesBefore() + 1;
    row.groupPage = m_at.groupPage();
}

void RFLayoutPass::place(Line& line) {
    RFRowLayout& first = layout(line.first);
    putOnPage(first);
    measureHeaders(line, false);
    first.top = m_at.y() + line.headersHeight;
    measureDetail(line);
    measureTrailers(line, first.top + line.detailHeight);
    const bool isOnNewPage = startsPage(line);
    if (isOnNewPage)
        do
            m_at.beginPage();
        while (m_at.yOnPage() > 0 && m_at.yOnPage() + line.height() > m_pageHeight && !m_at.isAtEnd());
    if (m_hasPages && m_at.yOnPage() == 0 && std::ranges::any_of(line.beginning, &RFGroup::restartsPageCount))
        m_at.countPagesAnew();
    putOnPage(first);
    if (isOnNewPage)
        measureHeaders(line, m_hasPages);

    first.headers =
        line.headersHeight > 0 ? std::make_unique<RFRowHeaders>(m_at.y(), std::move(line.headers)) : nullptr;
    const bool followsLongHeader =
        m_goesOverPages && m_hasPages && (line.breaksInHeaders || m_at.yOnPage() + line.headersHeight > m_pageHeight);
    m_at.advance(line.headersHeight);
    // The row must be measured again where it stands now. The end of the page may push objects down, and the first row
    // of a page shows values that are hidden when the row above has the same ones.
    const bool hasMoved = std::exchange(first.top, m_at.y()) != m_at.y();
    if ((hasMoved || isOnNewPage) && m_report.detail->heightAutosize)
        measureDetail(line);
    if (followsLongHeader && !line.breaksInDetail && m_at.yOnPage() + line.detailHeight > m_pageHeight) {
        m_at.beginPage();
        first.top = m_at.y();
        measureDetail(line);
    }

    line.detailHeight -= blankOnLastPage(line);
    for (int row = line.first; row <= line.last; ++row) {
        RFRowLayout& placed = layout(row);
        placed.top = m_at.y();
        placed.height = line.detailHeight;
        putOnPage(placed);
        if (row > line.first)
            placed.headers.reset();
    }
    m_at.advance(line.detailHeight);
    placeTrailers(line);
    if (m_hasChildren)
        for (RFStrip strip(m_instance); const RFStripBand& band : strip.bandsOfLine(line.first))
            rfNestedMeasureWidths(m_instance, *band.band, band.row);
}

// Blank space at the end of a band must not begin another page. Returns how much of it reaches onto the last page.
int32_t RFLayoutPass::blankOnLastPage(const Line& line) const {
    RFBand& detail = *m_report.detail;
    const int32_t end = m_at.yOnPage() + line.detailHeight;
    if (!m_hasPages || !m_instance.units.isOnPaper() || !detail.heightAutosize || end <= m_pageHeight)
        return 0;
    const int32_t onLastPage = end % m_pageHeight;
    const int32_t ink = lowestInk({&detail, line.first, m_at.y(), m_at.y() + line.detailHeight});
    return ink <= line.detailHeight - onLastPage ? onLastPage : 0;
}

void RFLayoutPass::placeTrailers(Line& line) {
    if (m_goesOverPages)
        measureTrailers(line, m_at.y());
    keepTrailers(line);
    if (layout(line.last).groupBreak && !line.breaksInTrailers && cutsTrailers(line)) {
        m_at.advance(m_at.roomOnPage());
        if (m_goesOverPages)
            measureTrailers(line, m_at.y());
    }
    cutBlankTrailers(line);
    keepTrailers(line);
    m_at.advance(line.trailingHeight);
}

// Stores places and heights of trailers and summary for RFStrip.
void RFLayoutPass::keepTrailers(const Line& line) {
    if (RFGroupBreak* groupBreak = layout(line.last).groupBreak.get()) {
        groupBreak->trailersTop = m_at.y();
        groupBreak->trailerHeights = line.trailers;
    }
    if (line.last < m_rowCount - 1)
        return;
    m_instance.pages.summaryGap = line.summary.gap;
    if (line.summary.height)
        m_report.summary->laidOutHeight = *line.summary.height;
}

// The space below the last object that stands behind a row, unless the summary follows.
int32_t RFLayoutPass::blankBehindTrailers(const Line& line) const {
    if (line.trailers.empty() || !m_hasPages || !m_instance.units.isOnPaper() ||
        (line.last == m_rowCount - 1 && !m_report.summary->objects.empty()))
        return 0;
    int32_t blank = 0;
    for (size_t level = 0; level < line.trailers.size(); ++level) { // the outermost stands last
        const int32_t height = m_instance.units.toPixelsY(line.trailers[level]);
        const int32_t ink =
            height > 0 ? lowestInk({&m_report.groups[level]->trailer, line.last, m_at.y(), m_at.y() + height}) : 0;
        blank += height - ink;
        if (ink > 0)
            break;
    }
    return blank;
}

// Blank space below the last trailer must not begin another page.
void RFLayoutPass::cutBlankTrailers(Line& line) {
    const int32_t end = m_at.yOnPage() + line.trailingHeight;
    const int32_t beyond = m_hasPages && end > m_pageHeight ? end % m_pageHeight : 0;
    if (beyond == 0 || beyond > blankBehindTrailers(line))
        return;
    line.trailingHeight -= beyond;
    int32_t left = m_instance.units.coveringPixelsY(beyond);
    for (int32_t& height : line.trailers) {
        const int32_t cut = std::min(height, left);
        height -= cut;
        left -= cut;
    }
}

// Whether the end of the page would cut the trailers, although they fit on the next page.
bool RFLayoutPass::cutsTrailers(const Line& line) const {
    const int32_t room = m_at.roomOnPage();
    if (!m_hasPages || !m_instance.units.isOnPaper() || line.trailingHeight <= room || m_at.yOnPage() == 0)
        return false;
    const int32_t pageEnd = m_at.y() + room;
    bool isCut = false;
    int32_t lowest = m_at.y();
    RFStrip strip(m_instance);
    for (const RFStripBand& band : strip.bandsOfLine(line.first)) {
        if (band.top < m_at.y() || band.band == m_report.summary.get())
            continue;
        lowest = band.top + lowestInk(band);
        isCut |= band.top < pageEnd && lowest > pageEnd;
    }
    return isCut && (lowest - m_at.y() <= m_pageHeight || m_goesOverPages);
}

bool RFLayoutPass::startsPage(const Line& line) {
    if (m_at.yOnPage() == 0 || m_pageHeight < 1)
        return false;
    if (m_instance.presentation == RFPresentation::richText ||
        (line.first > 0 && std::ranges::any_of(line.beginning, &RFGroup::startsPage)))
        return true;
    const bool breaksInDetail = line.breaksInDetail && m_at.yOnPage() + line.headersHeight < m_pageHeight;
    // Headers that fit on this page move to the next one with their row, if one page can hold both.
    const bool breaksInHeaders =
        line.breaksInHeaders && (m_at.yOnPage() + line.headersHeight > m_pageHeight ||
                                 int64_t(line.headersHeight) + line.detailHeight > m_pageHeight);
    if (breaksInHeaders || breaksInDetail || line.breaksInTrailers)
        return false;
    const int32_t row = line.headersHeight + line.detailHeight;
    if (m_at.yOnPage() + row > m_pageHeight)
        return true;
    const int32_t together = line.height() - line.summary.gap + trailersBehindHiddenRows(line);
    if (m_at.yOnPage() + together <= m_pageHeight)
        return false;
    const int32_t blank = blankBehindTrailers(line), end = blank < line.trailingHeight ? blank : 0;
    return m_at.yOnPage() + together - end > m_pageHeight && fitsOnNewPage(line, together);
}

// In a report of totals alone, the rows of a group have no height, and its header stays with its trailer.
int32_t RFLayoutPass::trailersBehindHiddenRows(const Line& line) {
    const RFBand& detail = *m_report.detail;
    if (line.beginning.empty() || line.trailingHeight > 0 || detail.height > 0 || detail.heightAutosize ||
        m_instance.hasOwnRowHeights)
        return 0;
    int last = line.last;
    const auto endsGroup = [&] { return layout(last).groupBreak && layout(last).groupBreak->firstEnding >= 0; };
    while (last + 1 < m_rowCount && !endsGroup())
        ++last;
    Line end{last, last, int(m_report.groups.size()), line.shownLevel, {}};
    measureTrailers(end, m_at.y() + line.headersHeight);
    return end.trailingHeight - end.summary.gap;
}

// Whether a row and the bands that must stay with it fit on a new page, with the headers that are repeated there.
bool RFLayoutPass::fitsOnNewPage(const Line& line, int32_t height) {
    if (height > m_pageHeight)
        return false;
    Line onNewPage = line;
    measureHeaders(onNewPage, m_hasPages);
    return height - line.headersHeight + onNewPage.headersHeight <= m_pageHeight;
}

// Behind a last row that runs over the end of a page, the summary is not cut in two, and no page is begun for blank
// space.
void RFLayoutPass::finishLastPage() {
    const int lastPage = layout(m_rowCount - 1).page;
    if (lastPage > m_at.pagesBefore())
        return;
    RFStrip strip(m_instance);
    int32_t lowest = 0;
    for (const RFStripBand& band : strip.bandsOfLine(strip.lineOf(m_rowCount - 1))) {
        int32_t ink = lowestInk(band);
        const int32_t room = m_pageHeight - band.top % m_pageHeight;
        if (band.band == m_report.summary.get() && ink > room && ink <= m_pageHeight &&
            !hasGrowingReport(m_instance, *band.band) && !hasLongTexts(*band.band)) {
            m_at.advance(m_instance.pages.summaryGap = room);
            ink += room;
        }
        if (ink > 0)
            lowest = band.top + ink;
    }
    if (lowest == 0)
        return;
    m_at.endOnPage(std::max(m_instance.pages.pageAt(lowest - 1), lastPage));
}

// A form at the end of each page, such as a payment slip, stands in the foreground. It is taken to begin at the top of
// the lowest object there; frames and watermarks begin further up.
std::optional<int32_t> RFLayoutPass::findForm() const {
    std::optional<int32_t> lowest;
    if (!m_report.foreground || !m_instance.units.isOnPaper() || m_instance.isNestedChild)
        return lowest;
    const RFBandPlaces places = rfBandPlaces(m_instance);
    for (const auto& object : m_report.foreground->objects) {
        const int32_t above = places.rows.bottom - places.whole.top - object->GetY(m_instance, 0);
        if (above > 0 && !rfIsHiddenByDesign(*object) && !object->flags.has(RFObjectFlag::sizeToDisplay))
            lowest = std::min(lowest.value_or(above), above);
    }
    return lowest;
}

// How far below the top of the band its objects end. A band that leaves room for a form below them counts as a whole.
int32_t RFLayoutPass::lowestInk(const RFStripBand& band) const {
    if (rfIsLetterBand(*band.band))
        return band.bottom - band.top;
    rfLayoutOf(m_instance).sliding.beginRow();
    int32_t lowest = 0;
    for (const auto& object : band.band->objects) {
        if (!rfIsVisibleInLine(m_instance, *object, band.row))
            continue;
        const RFRect rect = rfObjectRowRect(m_instance, *object, band.row);
        if (rfAsNestedReport(object.get()) && rect.height() == 0)
            continue; // it has no rows
        const int32_t border = rfBorderExtent(object->GetBorderStyle(m_instance, band.row));
        lowest = std::max({lowest, rect.top + 1, rect.bottom + border});
    }
    const int32_t height = band.bottom - band.top;
    return m_form && height - lowest >= *m_form ? height : std::min(lowest, height);
}
