/*
 * Walks through a report's rows and has a renderer write each band in its turn. Render writes the
 * bands above the rows, leaves the rows to renderRows, and ends with the summary, footer and
 * foreground. The rows are cut into lines, each ending at the latest where a group ends, so that
 * group headers and trailers fall between lines. The group breaks stored with the rows decide
 * which bands a line brings along.
 */
#include "rf/output/bands/render_driver.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/output_locale.h"

#include <algorithm>

namespace {

bool hasObjects(const std::unique_ptr<RFBand>& band) {
    return band && !band->objects.empty();
}

} // namespace

// Levels count from the outermost group. With three groups and a break at 1, levels 1 and 2 are
// concerned. No break gives the number of groups, so that loops starting there do nothing.
size_t rfFirstGroupAt(const RFRowframe& report, int row, int RFGroupBreak::*which) {
    const RFGroupBreak* at =
        report.groups.empty() ? nullptr : report.instance.columns->primary.layout(row).groupBreak.get();
    return at && at->*which >= 0 ? size_t(at->*which) : report.groups.size();
}

// Gives the row after the line. With a step of 3, the line from row 6 ends before row 9, but if a
// group ends with row 7, it ends before row 8. It holds at least one row.
int rfEndOfLine(const RFRowframe& report, int row, const RFRenderedRows& range) {
    const int end = std::min(range.end, row + range.step);
    for (; row + 1 < end; ++row)
        if (rfFirstGroupAt(report, row, &RFGroupBreak::firstEnding) < report.groups.size())
            break;
    return row + 1;
}

RFRenderedRows rfAllRows(const RFInstance& instance) {
    return {0, instance.columns->primary.rowCount(), std::max(instance.rowsPerDetail, 1)};
}

bool rfHasRoom(const RFBand& band) {
    return band.height > 1 || band.heightAutosize;
}

bool rfIsGroupBandShown(const RFBand& band) {
    return rfHasRoom(band) && !band.objects.empty();
}

bool rfIsLayerBand(const RFBand& band) {
    return band.kind == RFBandKind::background || band.kind == RFBandKind::foreground;
}

std::optional<int> rfNumberOfGroupHeader(const RFInstance& instance, int firstRow, int row, int level) {
    const RFRowframe& report = *instance.report;
    std::optional<int> found;
    int next = int(report.headers.size());
    // Counts as renderRows prints: all groups begin at the first row, and hidden headers get no
    // number. With two report headers and two shown groups, the inner header is number 3 at first,
    // and number 4 if only that group begins again. The last one up to the row is given.
    for (int at = firstRow; at <= row && instance.columns->primary.isRow(at); ++at) {
        size_t group = at == firstRow ? 0 : rfFirstGroupAt(report, at, &RFGroupBreak::firstBeginning);
        for (; group < report.groups.size(); ++group)
            if (rfIsGroupBandShown(report.groups[group]->header) && (++next, int(group) == level))
                found = next - 1;
    }
    return found;
}

// Gives the first row of the last line.
int RFRenderDriver::renderRows(const RFRenderedRows& range) {
    const RFRowframe& report = *m_instance.report;
    const std::unique_ptr<RFTextRegion> detail = m_renderer.CreateRegion(*report.detail);
    std::vector<std::unique_ptr<RFTextRegion>> headers, trailers;
    for (const auto& group : report.groups) {
        headers.push_back(m_renderer.CreateRegion(group->header));
        trailers.push_back(m_renderer.CreateRegion(group->trailer));
    }

    // Stands for the line before the range until a line is rendered, or -1 at the start of the
    // report. An empty range returns it as it is.
    int last = std::max(range.first - range.step, -1);
    for (int row = range.first, end = 0; row < range.end; last = row, row = end) {
        RFDataWork::stopIfGivenUp();
        end = rfEndOfLine(report, row, range);
        const RFSharedFields fields(m_instance, row);
        m_renderer.BeginBlock(row, false);
        m_renderer.BeginRow();
        // The first line shows the headers of all groups, even if the range begins in the middle
        // of one.
        const size_t beginning = row == range.first ? 0 : rfFirstGroupAt(report, row, &RFGroupBreak::firstBeginning);
        for (size_t level = beginning; level < headers.size(); ++level)
            if (rfIsGroupBandShown(report.groups[level]->header))
                headers[level]->Render(row, false, INT_MAX);

        detail->Render(row, false, end);

        // The last row of the line is asked, as groups can end only there. Trailers then go from
        // the innermost outwards, the reverse of the headers.
        const size_t ending = rfFirstGroupAt(report, end - 1, &RFGroupBreak::firstEnding);
        for (size_t level = trailers.size(); level-- > ending;)
            if (rfIsGroupBandShown(report.groups[level]->trailer))
                trailers[level]->Render(row, false, INT_MAX);
        // No break follows the last line of the range, as it would leave an empty page.
        if (end < range.end && std::any_of(report.groups.begin() + ptrdiff_t(ending), report.groups.end(),
                                           [](const auto& group) { return group->startsPage; }))
            m_renderer.breakPage(row);
        m_renderer.EndBlock(row, false);
    }
    return last;
}

void RFRenderDriver::Render(std::u16string& output, bool endsWithHeadings) {
    rfWarnOfDefinition(m_instance);
    const RFDataWork work(m_instance, RFDataWork::Kind::leavesSource);
    const RFRowframe& report = *m_instance.report;
    const RFOutputLocale locale(m_instance);
    const RFRowPass pass(*m_instance.columns);
    const int rowCount = m_instance.columns->primary.rowCount();

    m_renderer.Begin(m_instance);
    RFRenderedRows range = m_renderer.GetRowRange();
    // The beginning is fitted first, since the end is fitted against it. With 10 rows, a request
    // for 8 to 20 becomes 8 to 10, and one for 15 to 20 becomes an empty range at 10.
    range.first = std::clamp(range.first, 0, rowCount);
    range.end = std::clamp(range.end, range.first, rowCount);
    range.step = std::max(range.step, 1);
    m_renderer.BeginDocument();

    m_renderer.BeginBlock(range.first, true);
    if (m_renderer.WantsBackground() && hasObjects(report.background))
        m_renderer.RenderBand(*report.background, range.first, true);
    for (size_t index = 0; index < report.headers.size(); ++index)
        m_renderer.RenderBand(*report.headers[index], range.first, true);
    m_renderer.EndBlock(range.first, true);

    const int last = renderRows(range);

    m_renderer.BeginBlock(last, true);
    // The summary needs the report's last row, so a range that stops earlier goes without it. The
    // footer comes with every range.
    if (range.end == rowCount && rowCount > 0 && hasObjects(report.summary))
        m_renderer.RenderBand(*report.summary, last, endsWithHeadings);
    if (hasObjects(report.footer))
        m_renderer.RenderBand(*report.footer, last, endsWithHeadings);
    if (m_renderer.WantsForeground() && hasObjects(report.foreground))
        m_renderer.RenderBand(*report.foreground, range.first, true);
    m_renderer.EndBlock(last, true);
    // The output is handed to the renderer only here, when all blocks are closed.
    m_renderer.EndDocument(output);
    work.finish();
}
