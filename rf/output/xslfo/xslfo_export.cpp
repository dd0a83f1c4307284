/*
 * Cuts a report into pages and writes them as one XSL-FO document. The render driver walks the
 * rows and calls the renderer. The renderer keeps a running offset on the page, breaks before a
 * row that does not fit, and passes each band to the objects, which write it into the writer's
 * body, header or footer flow. The finished text reaches a sink when the document ends. One entry
 * point gathers it in a string, the other sends it to a file in pieces.
 */
#include "rf/output/xslfo/xslfo_export.h"

#include "include/rowframe.h"
#include "platform/files.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/page_marks.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/render_driver.h"
#include "rf/output/web/page_parts.h"
#include "rf/output/xslfo/objects.h"
#include "runtime/log.h"

#include <algorithm>
#include <bit>

namespace {

// In thousandths of an inch
constexpr int32_t kPageRoom = 10'000;
// Only the part of a footer above this height is taken from the page: a footer of 1000 leaves
// 10000 - 250 = 9750 for the rows, one of 700 leaves all 10000.
constexpr int32_t kFreeFooterRoom = 750; // lies below that

class RFXSLFOAbsPositionRenderer final : public RFTextRenderer {
public:
    // While the renderer lives, the instance's page marks are the two markup tags, so that the
    // formatter can put in the numbers. The destructor clears them, so they do not stay for other
    // uses of the instance.
    RFXSLFOAbsPositionRenderer(RFInstance& instance, const RFTextSink& sink)
        : m_instance(instance), m_report(*instance.report), m_sink(sink),
          m_writer(uint32_t(m_report.settings.background.color)), m_objects(instance, m_writer) {
        instance.states.of<RFPageMarks>() = {kXslfoPageNumber, kXslfoPageCount};
    }
    ~RFXSLFOAbsPositionRenderer() override { m_instance.states.of<RFPageMarks>() = {}; }

    void Begin(RFInstance&) override {}
    // The range is kept because the footer is measured at its last row and the summary belongs to
    // its end. It must therefore be asked for before BeginDocument.
    RFRenderedRows GetRowRange() override { return m_rows = rfAllRows(m_instance); }
    void BeginDocument() override {
        if (m_report.footer && !m_report.footer->objects.empty())
            m_room -= std::max(m_objects.heightOf(*m_report.footer, m_rows.end - 1) - kFreeFooterRoom, 0);
    }
    void BeginBlock(int row, bool) override { m_row = row; }
    void breakPage(int) override { breakPage(); }
    // The string of the interface stays untouched, as the text goes to the sink. The marks are
    // checked here, before the destructor resets them.
    void EndDocument(std::u16string&) override {
        m_writer.EndDocument(m_objects.contentWidth, m_footerExtent, m_sink);
        if (m_instance.states.of<RFPageMarks>().areMissed)
            ShrLog(ShrLogSeverity::warning, u"The pages of XSL-FO are counted by its formatter. Whatever an expression "
                                            u"computes with page() or pageCount() is as on page 1.");
    }

    // A row stays with its headers and trailers. The groups that go on get their headers again.
    void BeginRow() override {
        // An offset equal to the header's height means that nothing stands below the header yet. A
        // break would gain no room then, so a row taller than the page is written where it is. A
        // row that fits exactly stays, too: with room for 10000 and an offset of 9600, a need of
        // 400 stays and 401 breaks.
        if (m_offset == m_headerHeight || m_offset + roomForRow() <= m_room)
            return;
        breakPage();
        // Levels below the first beginning one are groups that started on an earlier page. If
        // level 2 begins with this row, the headers of levels 0 and 1 are repeated. In row 0 every
        // group begins, so nothing is.
        for (size_t level = 0; level < firstGroup(m_row, &RFGroupBreak::firstBeginning); ++level)
            if (const RFGroup& group = *m_report.groups[level];
                !group.suppressesHeader && rfIsGroupBandShown(group.header))
                render(group.header, m_row, INT_MAX);
    }

    // The region holds references to the renderer and the band, so both must outlive it.
    std::unique_ptr<RFTextRegion> CreateRegion(const RFBand& band) override {
        return std::make_unique<Region>(*this, band);
    }

private:
    struct Region final : RFTextRegion {
        Region(RFXSLFOAbsPositionRenderer& renderer, const RFBand& band) : renderer(renderer), band(band) {}
        void Render(int row, bool, int rowLimit) override { renderer.render(band, row, rowLimit); }
        RFXSLFOAbsPositionRenderer& renderer;
        const RFBand& band;
    };

    // Row 0 has no row before it to compare with, so all groups begin there. Endings are looked up
    // for row 0 as for others, since a group may end with its first row.
    size_t firstGroup(int row, int RFGroupBreak::*which) const {
        return row == 0 && which == &RFGroupBreak::firstBeginning ? 0 : rfFirstGroupAt(m_report, row, which);
    }

    // Adds up what must stay together: the detail, the headers of groups that begin, the trailers
    // of groups that end, and the summary after the last row. Several rows may share a line, so
    // beginnings are judged at its first row and endings at its last, while the detail counts
    // once. If the first ending level is 1, trailer 1 is added and trailer 0 is not.
    int64_t roomForRow() {
        const int last = rfEndOfLine(m_report, m_row, m_rows) - 1;
        const size_t beginning = firstGroup(m_row, &RFGroupBreak::firstBeginning);
        const size_t ending = firstGroup(last, &RFGroupBreak::firstEnding);
        int64_t room = m_objects.heightOf(*m_report.detail, m_row);
        for (size_t level = 0; level < m_report.groups.size(); ++level) {
            const RFGroup& group = *m_report.groups[level];
            if (level >= beginning && rfIsGroupBandShown(group.header))
                room += m_objects.heightOf(group.header, m_row);
            if (level >= ending && rfIsGroupBandShown(group.trailer))
                room += m_objects.heightOf(group.trailer, m_row);
        }
        return room + (last + 1 == m_rows.end && m_report.summary ? m_objects.heightOf(*m_report.summary, m_row) : 0);
    }

    // The new page starts below the header, because the formatter repeats that without another
    // call to render.
    void breakPage() {
        m_writer.WritePageBreak();
        m_offset = m_headerHeight;
    }

    void render(const RFBand& band, int row, int rowLimit) {
        using enum RFXSLFO::Target;
        // Bands are told apart by address. Only the first header becomes the page header; further
        // ones go into the body like other bands. A missing footer is a null pointer, which no
        // band equals.
        const bool isHeader = !m_report.headers.empty() && &band == m_report.headers[0].get();
        m_writer.target = isHeader ? header : &band == m_report.footer.get() ? footer : body;
        // The footer has its own flow and starts at 0 there. Its height must not move the offset
        // of the rows.
        if (m_writer.target == footer)
            m_footerExtent = m_objects.writeBand(band, row, rowLimit, 0);
        else
            m_offset += m_objects.writeBand(band, row, rowLimit, m_offset);
        if (isHeader)
            m_headerHeight = m_offset;
        // The target stays set in the writer until it is changed, so it is put back for what is
        // written between bands.
        m_writer.target = body;
    }

    RFInstance& m_instance;
    const RFRowframe& m_report;
    const RFTextSink& m_sink;
    RFXSLFO m_writer;
    RFXSLFOObjects m_objects;
    RFRenderedRows m_rows;
    int m_row = 0;
    int64_t m_room = kPageRoom, m_offset = 0, m_headerHeight = 0;
    int32_t m_footerExtent = 0;
};

bool canRender(RFRowframe& report) {
    using enum RFPresentation;
    const RFPresentation style = report.instance.presentation;
    bool hasNamedObject = false;
    report.forEachObject([&](RFGob& object) { hasNamedObject |= !object.name.empty(); });
    return hasNamedObject && style != graph && style != composite && style != ole && style != richText;
}

// Warns once, however many such objects there are.
void warnOfWhatIsLeftOut(const RFRowframe& written) {
    using enum RFObjectKind;
    constexpr RFObjectKind kLeftOut[] = {report, graph, ole, tableBlob, custom, inkPicture};
    bool leavesOut = false;
    written.forEachObject([&](const RFGob& object) { leavesOut |= std::ranges::count(kLeftOut, object.kind) > 0; });
    if (leavesOut)
        ShrLog(ShrLogSeverity::warning, u"Nested reports, graphs and embedded objects are left out of XSL-FO.");
}

void render(RFInstance& instance, const RFTextSink& sink) {
    const RFWritingPage page(instance, 0, instance.columns->primary.rowCount(), 0); // for totals of pages
    RFXSLFOAbsPositionRenderer renderer(instance, sink);
    std::u16string unused;
    RFRenderDriver(renderer, instance).Render(unused);
}

} // namespace

std::u16string rfXslfoTextOf(const RFRowframe& report) {
    std::u16string text;
    if (RFWebPaging::of(report.instance)) // an expression of the page asks for the page itself
        return text;
    // The kind of report is checked first, so that no remaining rows are retrieved for one that
    // cannot be written.
    if (canRender(*report.instance.report) && rfRetrieveRemainingRows(report.instance))
        render(report.instance, [&](std::u16string_view piece) { text += piece; });
    return text;
}

int rfSaveAsXslfo(RFRowframe& report, const RFSaveAsInfo& info) {
    constexpr size_t kPiece = 1 << 16;
    if (!canRender(report)) {
        ShrLog(ShrLogSeverity::warning, u"XSL-FO needs named objects, and is not made of graphs, composite, OLE or "
                                        u"rich-text reports.");
        return RF_FAILED;
    }
    warnOfWhatIsLeftOut(report);
    CVOutputFile file(info.file);
    if (!file.isOpen())
        return RF_FAILED;
    // The byte order mark goes out with the first piece. The characters are written just as they
    // lie in memory, hence the check for a little-endian machine.
    std::u16string waiting = u"\uFEFF";
    const auto flush = [&] {
        static_assert(std::endian::native == std::endian::little);
        file.write(std::as_bytes(std::span(waiting)));
        waiting.clear();
    };
    render(report.instance, [&](std::u16string_view piece) {
        // Pieces are gathered to at least 65536 characters, which are 131072 bytes, before they
        // are written. The last flush writes what remains below that.
        if ((waiting += piece).size() >= kPiece)
            flush();
    });
    flush();
    return file.commit() ? report.RowCount() : RF_FAILED;
}
