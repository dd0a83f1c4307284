#include "rf/engine/render/layout_pass.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/definition/group.h"
#include "rf/engine/render/geometry.h"
#include "rf/engine/render/sliding_objects.h"

#include <algorithm>

struct RFLayoutPass::Row {
    int index;
    RFRowLayout& layout;
    RFGroupBreak* groupBreak; // none when no group begins or ends here
    bool isInLastLine;
    bool isCut = true;
    bool opensRecord = false;
    int32_t repeatedHeaders = 0; // pixels of group headers above the row
    int32_t trailing = 0;        // pixels of group trailers and summary below it

    bool beginsGroup() const { return groupBreak && groupBreak->firstBeginning >= 0; }
    bool endsGroup() const { return groupBreak && groupBreak->firstEnding >= 0; }
};

RFLayoutPass::RFLayoutPass(RFInstance& instance)
    : m_instance(instance), m_report(*instance.rowframe), m_rowCount(instance.columns->primary.rowCount()),
      m_rowsPerLine(std::max(1, instance.rowsPerDetail)) {}

int32_t RFLayoutPass::run(bool isFull) {
    if (isFull)
        measureFixedBands();
    RFPages& pages = m_instance.pages;
    pages.records.clear();
    pages.breaks = 0;
    pages.totalHeight = 0;
    if (m_rowCount == 0)
        return 0;

    m_rowHeight = m_instance.units.toPixelsY(m_report.detail->height);
    m_pageHeight = pages.pageHeight;
    m_hasPages = wantsPages();
    if (m_instance.presentation == RFPresentation::label && m_pageHeight > 0)
        m_rowHeight = std::min(m_rowHeight, m_pageHeight);
    if (m_instance.units.isPrinting || m_instance.units.isPreview)
        pages.records.push_back({});

    for (int row = 0; row < m_rowCount; ++row)
        placeRow(row);

    if (!pages.records.empty()) {
        RFPageRecord& last = pages.records.back();
        last.pageCount = m_pagesBefore + 1 - last.pagesBefore;
    }
    pages.breaks = m_pagesBefore + m_firstRowMoved;
    pages.totalHeight = m_y;
    return m_y;
}

void RFLayoutPass::measureFixedBands() {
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
    bool allSuppress =
        std::all_of(groups.begin(), groups.end(), [](const auto& group) { return group->suppressesHeader; });
    return !groups.empty() && !(m_report.settings.hidesGrayLine && allSuppress);
}

void RFLayoutPass::placeRow(int index) {
    RFRowLayout& layout = m_instance.columns->primary.layout(index);
    int rowsInLastLine = m_rowCount % m_rowsPerLine == 0 ? m_rowsPerLine : m_rowCount % m_rowsPerLine;
    Row row{.index = index,
            .layout = layout,
            .groupBreak = layout.groupBreak.get(),
            .isInLastLine = index + rowsInLastLine > m_rowCount - 1};
    if (index % m_rowsPerLine == 0)
        m_lineHeight = 0;
    layout.repeatedHeaders.reset();
    layout.top = m_y;

    if (m_yOnPage <= 0)
        row.repeatedHeaders = repeatedHeaderHeight(row);
    if (row.isInLastLine && !m_report.summary->objects.empty())
        row.trailing = rfBandHeightInPixels(m_instance, *m_report.summary);
    if (row.groupBreak) {
        int32_t headers = groupHeaderHeights(row);
        if (row.repeatedHeaders == 0)
            row.repeatedHeaders = headers;
        row.trailing += groupTrailerHeights(row);
    }

    bool measures = m_report.detail->heightAutosize || m_instance.hasOwnRowHeights;
    if (measures) {
        int32_t available = m_pageHeight - (m_yOnPage + row.trailing + row.repeatedHeaders);
        m_rowHeight = rfBandHeightForRow(m_instance, *m_report.detail, index, available, &row.isCut);
    }

    if (row.groupBreak)
        breakPageAtGroup(row);
    else
        breakPage(row);

    m_y += row.repeatedHeaders;
    m_yOnPage += row.repeatedHeaders;
    layout.top = m_y;
    // An object may have been pushed over the page end where the row stood before.
    if (row.repeatedHeaders != 0 && m_report.detail->heightAutosize && rfInstancePushCutControlToNextPage(m_instance))
        m_rowHeight = rfBandHeightForRow(m_instance, *m_report.detail, index);
    if (!m_instance.pages.records.empty())
        m_instance.pages.records.back().lastRow = index;

    layout.height = m_rowHeight;
    layout.groupPage = m_groupPage;
    layout.page = m_pagesBefore + m_firstRowMoved + 1;

    m_lineHeight = std::max(m_lineHeight, m_rowHeight);
    bool endsLine = (index + 1) % m_rowsPerLine == 0 || row.groupBreak || index == m_rowCount - 1;
    if (endsLine) {
        int32_t advance = m_report.detail->heightAutosize ? m_lineHeight : m_rowHeight;
        m_y += advance;
        m_yOnPage += advance;
    }
    if (m_instance.units.isPrinting && m_pageHeight > 0 && m_yOnPage > m_pageHeight) {
        // The row is taller than the page; an exact fit leaves the page full.
        m_pagesBefore += (m_yOnPage - 1) / m_pageHeight;
        m_yOnPage = (m_yOnPage - 1) % m_pageHeight + 1;
    }
    if (row.groupBreak) {
        row.groupBreak->trailersTop = m_y;
        m_y += row.trailing;
        m_yOnPage += row.trailing;
    }
}

bool RFLayoutPass::fitsOnPage(const Row& row) const {
    return m_pageHeight < 1 || m_yOnPage + row.repeatedHeaders + m_rowHeight + row.trailing <= m_pageHeight;
}

void RFLayoutPass::breakPage(Row& row) {
    if (m_yOnPage <= 0 || fitsOnPage(row))
        return;
    if (m_hasPages)
        moveToNextPage(row);
    m_yOnPage = 0;
    ++m_groupPage;
    if (!m_hasPages)
        return;
    row.repeatedHeaders = repeatedHeaderHeight(row);
    if (row.repeatedHeaders == 0)
        return;
    row.layout.repeatedHeaders = std::make_unique<RFGroupBreak>();
    RFGroupBreak& repeated = *row.layout.repeatedHeaders;
    repeated.headersTop = m_y;
    repeated.headersHeight = row.repeatedHeaders;
    for (const auto& group : m_report.groups)
        repeated.headerHeights.push_back(group->suppressesHeader ? 0 : groupBandHeight(group->header, row.index));
}

void RFLayoutPass::breakPageAtGroup(Row& row) {
    const RFGroup* beginning = row.beginsGroup() ? m_report.groups[row.groupBreak->firstBeginning].get() : nullptr;
    bool wantsNewPage = beginning && beginning->startsPage;
    std::vector<RFPageRecord>& records = m_instance.pages.records;
    auto restartPageCount = [&] {
        m_groupPage = 1;
        if (!records.empty())
            records.back().restartsCount = true;
    };

    if (m_yOnPage <= 0 || !m_hasPages || (!wantsNewPage && fitsOnPage(row))) {
        row.groupBreak->headersTop = m_y;
        if (m_yOnPage == 0 && m_hasPages && beginning && beginning->restartsPageCount)
            restartPageCount();
        return;
    }
    moveToNextPage(row);
    m_yOnPage = 0;
    row.groupBreak->headersTop = m_y;
    ++m_groupPage;
    if (beginning && beginning->restartsPageCount)
        restartPageCount();
    row.repeatedHeaders = repeatedHeaderHeight(row);
    row.groupBreak->repeatsOuterHeaders = true;
    row.groupBreak->headersHeight = row.repeatedHeaders;
}

void RFLayoutPass::moveToNextPage(Row& row) {
    m_y += m_pageHeight - m_yOnPage;
    std::vector<RFPageRecord>& records = m_instance.pages.records;
    if (row.index == 0 && !records.empty()) {
        records.back().top = m_y;
        m_firstRowMoved = 1;
    } else {
        ++m_pagesBefore;
        if (!records.empty()) {
            records.back().pageCount = m_pagesBefore - records.back().pagesBefore;
            records.push_back({.firstRow = row.index, .lastRow = row.index, .top = m_y, .pagesBefore = m_pagesBefore});
        }
    }
    if (!records.empty())
        records.back().opensByBreak = true;
    row.opensRecord = true;
}

int32_t RFLayoutPass::groupBandHeight(const RFBand& band, int row) {
    if (!band.heightAutosize)
        return band.height;
    return m_instance.units.fromPixelsY(rfBandHeightForRow(m_instance, band, row));
}

int32_t RFLayoutPass::groupHeaderHeights(Row& row) {
    RFGroupBreak& groupBreak = *row.groupBreak;
    groupBreak.headerHeights.assign(m_report.groups.size(), 0);
    groupBreak.headersHeight = 0;
    groupBreak.repeatsOuterHeaders = false;
    if (!row.beginsGroup())
        return 0;
    int32_t units = 0;
    for (size_t level = 0; level < m_report.groups.size(); ++level) {
        groupBreak.headerHeights[level] = groupBandHeight(m_report.groups[level]->header, row.index);
        if (int(level) >= groupBreak.firstBeginning)
            units += groupBreak.headerHeights[level];
    }
    groupBreak.headersHeight = m_instance.units.toPixelsY(units);
    return groupBreak.headersHeight;
}

int32_t RFLayoutPass::groupTrailerHeights(Row& row) {
    RFGroupBreak& groupBreak = *row.groupBreak;
    groupBreak.trailerHeights.assign(m_report.groups.size(), 0);
    if (!row.endsGroup())
        return 0;
    int32_t units = 0;
    for (size_t level = size_t(groupBreak.firstEnding); level < m_report.groups.size(); ++level) {
        groupBreak.trailerHeights[level] = groupBandHeight(m_report.groups[level]->trailer, row.index);
        units += groupBreak.trailerHeights[level];
    }
    return m_instance.units.toPixelsY(units);
}

// On a new page every group shows its header again unless it says otherwise; groups that begin here always do.
int32_t RFLayoutPass::repeatedHeaderHeight(const Row& row) {
    int firstBeginning = row.beginsGroup() ? row.groupBreak->firstBeginning : int(m_report.groups.size());
    int32_t units = 0;
    for (size_t level = 0; level < m_report.groups.size(); ++level)
        if (int(level) >= firstBeginning || !m_report.groups[level]->suppressesHeader)
            units += groupBandHeight(m_report.groups[level]->header, row.index);
    return m_instance.units.toPixelsY(units);
}

int32_t RFRowframe::Relayout(bool isFull) {
    return RFLayoutPass(instance).run(isFull);
}
