/*
 * Turns the stored row layouts into the sequence of bands that is painted and searched. A caller
 * finds a starting line with firstLineBelow(), takes its bands from bandsOfLine() and moves on
 * with nextLine(), until a line past the last row yields no bands. The rows must already be
 * placed, because the searches rely on tops that do not decrease from row to row. The row count is
 * read once, so a strip must not outlive a change in the number of rows.
 */
#include "rf/engine/render/layout/strip.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <ranges>

RFStrip::RFStrip(const RFInstance& instance) : m_instance(instance), m_rowCount(instance.columns->primary.rowCount()) {}

const RFRowLayout& RFStrip::layout(int row) const {
    return m_instance.columns->primary.layout(row);
}

int RFStrip::lineOf(int row) const {
    // A row outside the data is returned unchanged, so callers can pass the row count as an end
    // mark.
    const bool isAlone = m_instance.rowsPerDetail < 2 || row < 0 || row >= m_rowCount;
    return isAlone ? row : std::max(0, row - layout(row).placeInLine);
}

// A row with placeInLine 0 begins the next line, so a line may hold fewer rows than rowsPerDetail.
int RFStrip::rowsInLine(int firstRow) const {
    int count = 1;
    while (count < m_instance.rowsPerDetail && firstRow + count < m_rowCount &&
           layout(firstRow + count).placeInLine > 0)
        ++count;
    return count;
}

int RFStrip::nextLine(int firstRow) const {
    const int next = firstRow + rowsInLine(firstRow);
    const auto takesNoRoom = [&](int row) {
        return layout(row).height == 0 && layout(row).top == layout(firstRow).top;
    };
    if (next >= m_rowCount || !takesNoRoom(next))
        return next;
    // If rows 4 to 9 have no height and share one top, the line after 4 is 9: the binary search
    // ends at 10 and one is taken off. The last line is still visited because trailers or the
    // summary may hang on it. The maximum guarantees that the walk moves forward.
    const auto rows = std::views::iota(next, m_rowCount);
    return std::max(next, lineOf(next + int(std::ranges::partition_point(rows, takesNoRoom) - rows.begin()) - 1));
}

int RFStrip::firstLineBelow(int32_t y) const {
    const auto rows = std::views::iota(0, m_rowCount);
    // A row that ends exactly at y counts as above. With bottoms at 20, 40 and 60 and y = 40, the
    // search gives row 2, or row 1 if that one has a group break.
    const auto isAbove = [&](int row) { return layout(row).top + layout(row).height <= y; };
    int row = int(std::ranges::partition_point(rows, isAbove) - rows.begin());
    // Trailers and the summary stand below their row.
    if (row == m_rowCount || (row > 0 && layout(row - 1).groupBreak))
        --row;
    // Without rows the step back has made the index -1, so it must not be used.
    return m_rowCount == 0 ? 0 : lineOf(row);
}

// The result refers to a member that the next call overwrites, so it must be used up or copied
// before that.
const std::vector<RFStripBand>& RFStrip::bandsOfLine(int firstRow) {
    m_bands.clear();
    if (firstRow >= m_rowCount)
        return m_bands;
    const RFRowframe& report = *m_instance.report;
    const RFRowLayout& first = layout(firstRow);
    addHeaders(firstRow, first);
    m_bands.push_back({report.detail.get(), firstRow, first.top, lineBottom(firstRow)});
    const bool isSeenInPages = !m_instance.units.isOnPaper();
    // The mark goes to the topmost band of the line, which is a group header if there is one.
    m_bands.front().startsPage = isSeenInPages && firstRow > 0 && layout(firstRow - 1).page != first.page;

    // Headers hang on the first row of a line, trailers and the summary on its last.
    const int lastRow = firstRow + rowsInLine(firstRow) - 1;
    addTrailers(lastRow, layout(lastRow));
    if (lastRow == m_rowCount - 1 && !report.summary->objects.empty()) {
        const int32_t top = m_bands.back().bottom + m_instance.pages.summaryGap;
        m_bands.push_back(
            {report.summary.get(), lastRow, top, top + rfBandHeightInPixels(m_instance, *report.summary)});
    }
    return m_bands;
}

void RFStrip::addHeaders(int row, const RFRowLayout& layout) {
    if (!layout.headers)
        return;
    const auto& groups = m_instance.report->groups;
    int32_t units = 0, top = layout.headers->top;
    for (size_t level = 0; level < std::min(groups.size(), layout.headers->heights.size()); ++level) {
        if (layout.headers->heights[level] == 0)
            continue;
        // The units are summed before they are converted, so rounding errors do not add up: two
        // headers of 10.4 pixels end at 10 and 21 when rounded to the nearest, not at 10 and 20.
        units += layout.headers->heights[level];
        const int32_t bottom = layout.headers->top + m_instance.units.toPixelsY(units);
        m_bands.push_back({&groups[level]->header, row, top, bottom});
        top = bottom;
    }
}

void RFStrip::addTrailers(int row, const RFRowLayout& layout) {
    if (!layout.groupBreak)
        return;
    const auto& groups = m_instance.report->groups;
    const std::vector<int32_t>& heights = layout.groupBreak->trailerHeights;
    int32_t units = 0, top = layout.groupBreak->trailersTop;
    // Trailers run from the innermost group outwards, the reverse of the headers.
    for (size_t level = std::min(groups.size(), heights.size()); level-- > 0;) {
        if (heights[level] == 0)
            continue;
        units += heights[level];
        const int32_t bottom = layout.groupBreak->trailersTop + m_instance.units.toPixelsY(units);
        m_bands.push_back({&groups[level]->trailer, row, top, bottom});
        top = bottom;
    }
}

std::optional<int32_t> rfBandTopOnStrip(const RFInstance& instance, const RFBand& band, int row) {
    // While a band is being measured its row has no final place yet, so the top noted for the
    // measurement takes precedence over the stored layout.
    if (const std::optional<int32_t> measured = rfLayoutOf(instance).measuredBandTop)
        return measured;
    if (band.kind == RFBandKind::detail)
        return instance.columns->primary.layout(row).top;
    RFStrip strip(instance);
    const std::vector<RFStripBand>& bands = strip.bandsOfLine(strip.lineOf(row));
    const auto found = std::ranges::find(bands, &band, &RFStripBand::band);
    return found == bands.end() ? std::nullopt : std::optional(found->top);
}
