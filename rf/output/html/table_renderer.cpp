/*
 * Writes a report as an HTML table whose columns are shared by the bands, or, for a grid, as a
 * table whose cells hold small tables of their own. BeginDocument collects the cells, builds the
 * columns from them and opens the table, in this order, because the widths and spans written there
 * need finished columns. RenderLine then turns a band into rows by way of its cached band grid,
 * and writeCell decides what an object puts into its cell. The headings part is open from the
 * start and gives way to the body at the first band that is no heading. The grid variant replaces
 * the start of the table and the rows, and gives footers a separate table.
 */
#include "rf/output/html/table_renderer.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/file_language.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <tuple>

namespace {

bool isChoice(const RFGob& object) {
    return object.kind == RFObjectKind::column && static_cast<const RFColumnGob&>(object).edit.control().isChoice;
}

} // namespace

RFWebStyle RFHTMLTableRenderer::tableStyle() const {
    const auto color = uint32_t(m_instance.report->settings.background.color);
    RFWebStyle style;
    style.isPlaced = false;
    // A colour with one of these marks is not a plain colour value, so the table then gets no
    // background of its own.
    if (!(color & (kNoColor | kWindowColor)))
        style.backgroundColor = color;
    return style;
}

// Rounds to the nearest percent: 50 pixels of 300 give (5000 + 150) / 300 = 17. The least is 1,
// because WriteCell takes 0 as no width at all. totalWidth must not be 0, and the 64-bit steps
// keep the product from overflowing.
int RFHTMLTableRenderer::percentOf(int first, int end) const {
    const int64_t steps = columns[size_t(end) - 1].end - columns[size_t(first)].start;
    return std::max(int((steps * RFSGMLColumn::kPixelsPerStep * 100 + totalWidth / 2) / totalWidth), 1);
}

// A row of empty cells, one for each column, which tells the browser the widths before cells that
// span several columns come.
void RFHTMLTableRenderer::writeSizingRow() {
    m_out << u"<TR>";
    for (int column = 0; column < columnCount(); ++column) {
        m_writer->WriteCell({{}, false, args.noWrap, 1, 1, percentOf(column, column + 1)});
        m_writer->WriteCellEnd(false);
    }
    m_out << u"</TR>\r\n";
}

// Browsers lay out the columns of a right-to-left table from the right, so the cells change sides.
void RFHTMLTableRenderer::turnCells() {
    // Mirrors the cells at the rightmost edge: with a width of 100, a cell from 0 to 30 moves to
    // 70 to 100.
    int32_t width = 0;
    for (const RFSGMLCell& cell : cells)
        width = std::max(width, cell.right);
    for (RFSGMLCell& cell : cells)
        std::tie(cell.left, cell.right) = std::pair(width - cell.right, width - cell.left);
}

void RFHTMLTableRenderer::writeTableStart() {
    // EndDocument closes this DIV under the same condition, so the two must stay alike.
    if (isFromRight())
        m_out << u"<DIV DIR=RTL LANG=\"" << ShrFromUtf8(rfFileLanguage(m_instance)) << u"\">";
    const RFWebStyle style = tableStyle();
    m_writer->WriteTable({&style, rowframeElementId(), args.cellSpacing, args.cellPadding, args.border,
                          args.hasWidth ? totalWidth : kUnset, args.gridStyle && rfGridLinesVisible(m_instance)});
    beginPart(u"THEAD");
    // With args.gridStyle there is no such row, and RenderLine gives the cells their percentages
    // instead.
    if (!args.gridStyle)
        writeSizingRow();
}

// Browsers print the headings on each sheet of paper.
void RFHTMLTableRenderer::beginPart(std::u16string_view name) {
    // The part before is not closed, as HTML lets the start of TBODY end an open THEAD. The flag
    // follows the name, so RenderLine opens the body once.
    m_isInHeadings = name == u"THEAD";
    m_out << u'<' << name << (isFromRight() ? u" DIR=LTR>\r\n" : u">\r\n"); // each text has a direction of its own
}

void RFHTMLTableRenderer::BeginDocument() {
    RFHTMLRenderer::BeginDocument();
    CollectCells(m_instance, m_range.first, rfZoomOfPage(m_instance));
    if (isFromRight() && !rfIsMirrored(m_instance)) // else they are defined from the left
        turnCells();
    // Has to come after the turning, since the columns are laid over the cells as they stand now,
    // and before writeTableStart, which reads the columns.
    BuildColumns(m_instance);
    writeTableStart();
}

void RFHTMLTableRenderer::EndDocument(std::u16string& output) {
    // Closes whichever table is open: after a footer of the grid renderer, that is the footer's
    // own.
    m_out << (isFromRight() ? u"</TABLE></DIV>\r\n" : u"</TABLE>\r\n");
    RFHTMLRenderer::EndDocument(output);
}

const RFSGMLBandGrid& RFHTMLTableRenderer::gridOf(const RFBand& band) {
    // A grid is built at the first line of its band and kept by the band's address. References
    // into the map stay valid as more bands are added, so callers may hold theirs while they write
    // a line.
    return m_grids.try_emplace(&band, m_instance, static_cast<const RFSGMLTableRenderer&>(*this), band).first->second;
}

// An object that cannot be seen keeps its cell. The cell is empty, unless the script of a live page may ask for the
// object.
void RFHTMLTableRenderer::writeCell(const RFSGMLBandGrid::Entry& entry, int percent, bool isNested) {
    // An entry without a cell is a filler: it is a plain TD even in a heading band, and spans one
    // column.
    RFCellTag tag{{}, m_isHeading && entry.cell, args.noWrap && entry.cell, 1, entry.rowSpan, percent};
    const RFGob* object = entry.cell ? entry.cell->object : nullptr;
    if (object)
        tag.columnSpan = entry.cell->endColumn - entry.cell->firstColumn;
    m_out << u"    ";
    // Visibility is asked just for an object that has a row.
    const bool hasRow = object && m_items.hasRow(*object), isVisible = hasRow && m_items.isVisible(*object);
    if (!isVisible && !(hasRow && args.isLive)) {
        RFWebStyle hidden;
        hidden.isHidden = true;
        hidden.isPlaced = false;
        tag.style = object ? &hidden : nullptr;
        m_writer->WriteCell(tag);
    } else {
        RFWebItem item = m_items.prepare(*object);
        item.style.isPlaced = false;
        item.style.isAtTop = isNested;
        item.style.isHidden = !isVisible;
        highlight(*object, item.style);
        const RFWebElement element = elementOf(*object, item);
        // The cast is reached just for columns, because the kinds before it end the condition
        // early.
        const bool isText = (args.hasEvents() || isNested || object->kind != RFObjectKind::column ||
                             static_cast<const RFTextualGob*>(object)->appendedHtml) &&
                            element == RFWebElement::text;
        // Replaces the RFTag part of the cell and leaves spans, percentage and heading as they
        // are. It also overwrites the style, so the style of the cell has to be set after this.
        if (isText)
            static_cast<RFTag&>(tag) = staticCellTag(*object, item);
        RFWebStyle cell = item.style;
        if (args.gridStyle && !isNested && cell.border == RFBorderStyle::none && rfGridLinesVisible(m_instance))
            cell.border = kUnset; // the table draws the lines of all cells alike
        // A visible button or rectangle leaves the cell without this style, as its look belongs to
        // the element inside. A hidden one needs it, because WriteCell writes the hiding from the
        // style.
        if (!isVisible || (object->kind != RFObjectKind::button && object->kind != RFObjectKind::rectangle))
            tag.style = &cell;
        tag.isNotWrapped |= isChoice(*object); // a box stays with its word
        m_writer->WriteCell(tag);
        if (isText && isNested && item.text.empty())
            m_out << u"&nbsp;";
        writeElement(element, *object, item);
    }
    m_writer->WriteCellEnd(tag.isHeading);
    m_out << u"\r\n";
}

void RFHTMLTableRenderer::RenderLine(const RFBand& band, int row, bool isHeading, int rowLimit) {
    RFWebStyle style = beginBand(band, row, rowLimit);
    style.isPlaced = false;
    m_isHeading = isHeading;
    // Happens once. Headings that come again further down stay in the body.
    if (m_isInHeadings && !isHeading)
        beginPart(u"TBODY");
    const RFSGMLBandGrid& grid = gridOf(band);
    const RFTag tag = bandTag(band, style);
    for (int line = 0; line < grid.rowCount(); ++line) {
        m_writer->writeElement(u"TR", tag);
        m_out << u"\r\n";
        // Covered entries write nothing but still count, so that column stays the true position: a
        // cell from column 2 to 5 asks for percentOf(2, 5), and its neighbour starts at 5.
        for (int column = 0; const RFSGMLBandGrid::Entry& entry : grid.row(line)) {
            const int end = entry.cell ? entry.cell->endColumn : column + 1;
            if (!entry.isCovered)
                writeCell(entry, args.gridStyle ? percentOf(column, end) : 0);
            ++column;
        }
        m_out << u"</TR>\r\n";
    }
}

bool RFHTMLTableRenderer::isFromRight() const {
    return rfRunsFromRight(m_instance);
}

// Whether each column of the grid can be a single cell. It cannot where an object reaches out of the first column.
bool RFHTMLGridRenderer::suits(const RFHTMLGenArgs& args) {
    RFInstance& instance = *args.instance;
    const auto heads = instance.layout->shownGridColumns();
    // writeTableStart reads the shown columns without asking again, so a report without them must
    // be turned down here.
    if (!args.isLevel4 || !rfWebEngineSwitch(u"HTMLEnhancedGrid") || !heads || heads->empty())
        return false;
    const RFGob& head = *heads->front();
    // With a head at 0 and 100 wide, an object at 10 may be 91 wide at most, as 101 is still
    // allowed. One that starts at the head's left edge may be wider, since endOfCell can join
    // cells for it. Footers do not count, because they get a table of their own.
    return std::ranges::none_of(instance.layout->objectsOfGridColumn(head), [&](const RFGob* object) {
        const int32_t shift = object->GetX(instance, kFirstRow) - head.GetX(instance, kFirstRow);
        return object->band->kind != RFBandKind::footer && shift > 1 &&
               shift + object->GetWidth(instance, kFirstRow) > head.GetWidth(instance, kFirstRow) + 1;
    });
}

bool RFHTMLGridRenderer::AcceptsObject(const RFGob& object) const {
    return object.kind == RFObjectKind::rectangle || RFSGMLTableRenderer::AcceptsObject(object);
}

void RFHTMLGridRenderer::writeTableStart() {
    const std::optional<std::vector<const RFDataGob*>> heads = m_instance.layout->shownGridColumns();
    for (const RFDataGob* head : *heads) {
        const RFSGMLCell* cell = cellOf(*head);
        if (!cell)
            continue;
        // What stands between two columns of the grid goes with the left one.
        if (!m_spans.empty())
            m_spans.back().end = std::max(m_spans.back().first, cell->firstColumn);
        // The spans follow one another without gaps, and the first starts at 0. Heads in the
        // columns 0 to 2 and 3 to 5 give the spans 0 to 3 and 3 to 5: the first was stretched over
        // column 2 when the second came.
        m_spans.push_back({m_spans.empty() ? 0 : m_spans.back().end, cell->endColumn});
    }
    const bool hasLines = rfGridLinesVisible(m_instance);
    RFWebStyle style = tableStyle();
    style.collapsesBorders = hasLines;
    m_writer->WriteTable({&style, rowframeElementId(), 0, 0, hasLines, widthWithoutFooter, false, hasLines});
    beginPart(u"THEAD");
}

// A heading over several columns of the grid joins their cells.
size_t RFHTMLGridRenderer::endOfCell(const RFSGMLBandGrid& grid, size_t column) const {
    // Whether a cell that starts further left reaches over this column, in one of the band's
    // lines.
    const auto isCut = [&](int at) {
        for (int line = 0; at < columnCount() && line < grid.rowCount(); ++line)
            if (const RFSGMLCell* cell = grid.row(line)[size_t(at)].cell; cell && cell->firstColumn < at)
                return true;
        return false;
    };
    // With spans starting at 0, 3 and 5, a heading over the columns 0 to 5 cuts at 3 but not at 5,
    // so the result is 2 and two spans are joined. The result is at least column + 1, which keeps
    // the loop in RenderLine moving.
    while (++column < m_spans.size() && isCut(m_spans[column].first)) {
    }
    return column;
}

void RFHTMLGridRenderer::RenderLine(const RFBand& band, int row, bool isHeading, int rowLimit) {
    const RFSGMLBandGrid& grid = gridOf(band);
    // The objects of a footer need not keep to the grid's columns. The open table ends here, and a
    // new one with a sizing row takes the footer through the ordinary RenderLine.
    if (band.kind == RFBandKind::footer && grid.rowCount() > 0) {
        const RFWebStyle style = tableStyle();
        m_out << u"</TABLE>\r\n";
        beginBand(band, row, rowLimit);
        m_writer->WriteTable({&style, bandTag(band, style).id, 0, 0, 0, totalWidth});
        writeSizingRow();
        return RFHTMLTableRenderer::RenderLine(band, row, isHeading, rowLimit);
    }
    RFWebStyle style = beginBand(band, row, rowLimit);
    style.isPlaced = false;
    m_isHeading = isHeading;
    // The band has been begun by now, although it writes no row.
    if (grid.rowCount() == 0)
        return;
    if (m_isInHeadings && !isHeading)
        beginPart(u"TBODY");
    m_writer->writeElement(u"TR", bandTag(band, style));
    // A joined cell takes the columns from the start of its first span to the end of its last, and
    // its inner table holds the lines of the band for just these columns. The row of the outer
    // table thus stays a single one, however many lines the band has.
    for (size_t first = 0, end = 0; first < m_spans.size(); first = end) {
        end = endOfCell(grid, first);
        m_out << u"\r\n    <TD HEIGHT=100%";
        if (end - first > 1)
            m_out << u" COLSPAN=" << int(end - first);
        m_out << u"><TABLE HEIGHT=100% CELLSPACING=1>";
        for (int line = 0; line < grid.rowCount(); ++line) {
            m_out << u"<TR>";
            for (int column = m_spans[first].first; column < m_spans[end - 1].end; ++column)
                if (const RFSGMLBandGrid::Entry& entry = grid.row(line)[size_t(column)]; !entry.isCovered)
                    writeCell(entry, 0, true);
            m_out << u"</TR>";
        }
        m_out << u"</TABLE></TD>";
    }
    m_out << u"\r\n</TR>\r\n";
}
