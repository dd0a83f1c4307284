/*
 * Writes a report as HTML whose bands stand at measured places below each other, with the objects
 * at their own places inside them. RenderLine adds up the heights of the bands and RenderObject
 * the width that the objects reach, so the frame around them and the style rules wait for
 * EndDocument, which puts them into the writer's head. If the report can be read as a table, its
 * bands become rows of one that stays open from one call of RenderLine to the next, until
 * endTable. BeginDocument has to run before the first band, because it collects the edges of the
 * grid.
 */
#include "rf/output/html/positioned_renderer.h"

#include "platform/draw/look.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/file_language.h"
#include "rf/output/bands/reading.h"
#include "rf/output/web/css.h"
#include "rf/output/web/page_look.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <climits>

namespace {

// Half the range, so that a place below the last band can still be added to without overflow.
// RenderLine keeps the sum of the heights within it.
constexpr int32_t kTallest = INT32_MAX / 2;

// Either of the two flags means that there is no colour to write; callers then leave the
// background out or make it transparent.
bool isRealColor(uint32_t color) {
    return !(color & (kNoColor | kWindowColor));
}

} // namespace

// The table is read only for pages meant for screen readers that are no child rendering, and with
// an input form only if the page is live. The condition asks args and not the parameter, which has
// been moved into the base class by then.
RFHTMLAbsPositionRenderer::RFHTMLAbsPositionRenderer(RFHTMLGenArgs given)
    : RFHTMLRenderer(std::move(given), true),
      m_table(args.isSpoken && (args.isLive || !args.inputForm) && !args.childRendering
                  ? std::optional(RFReadTable(m_instance))
                  : std::nullopt) {}

// The size of a graph that fills the whole report.
CVSize RFHTMLAbsPositionRenderer::viewSize() const {
    // Stands in for the whole size as soon as one side is missing: a view of 800 by 0 gives 640 by
    // 480, not 800 by 480.
    constexpr CVSize kWithoutWindow = {640, 480};
    const RFView& view = m_instance.view;
    const CVSize pixels = view.width > 0 && view.height > 0 ? CVSize{view.width, view.height} : kWithoutWindow;
    return {m_items.fromPixels(pixels.width), m_items.fromPixels(pixels.height)};
}

void RFHTMLAbsPositionRenderer::BeginDocument() {
    // These browsers get no frame from beginFrame, so this layer carries the background of the
    // report instead. EndDocument closes it in the tail.
    if (const auto color = uint32_t(m_instance.report->settings.background.color); args.browser.isOldNetscape())
        m_out << u"<ILAYER" << (isRealColor(color) ? u" BGCOLOR=\"" + rfWebColorText(color) + u'"' : u"") << u">\r\n";
    RFHTMLRenderer::BeginDocument();
    // On return m_gridEdges stays empty, which is how writeGridLines and writeLine know that there
    // is nothing to draw.
    const auto heads = m_instance.layout->shownGridColumns();
    if (!heads || !rfGridLinesVisible(m_instance))
        return;
    // Start is the left side of the first column, and each edge is the right side of one. Columns
    // at 10 and 100 with widths of 90 and 50 give a start of 10 and the edges 100 and 150, before
    // conversion.
    m_gridStart = heads->empty() ? 0 : m_items.fromUnitsX(rfDesignedValue(heads->front()->x));
    for (const RFDataGob* head : *heads)
        m_gridEdges.push_back(
            m_items.fromUnitsX(rfDesignedValue(head->x) + head->gridWidth.value_or(rfDesignedValue(head->width))));
}

// The outline lies on the edges that the style names.
void RFHTMLAbsPositionRenderer::writeBox(RFWebStyle style, uint32_t color) {
    style.font = m_items.font({.isPlaceholder = true});
    style.border = RFBorderStyle::box;
    style.borderWidth = 1;
    style.borderColor = color;
    style.isTransparent = true;
    // The borders lie outside the width. A box of 100 pixels at 0 becomes 99 wide, so with its
    // left border of 1 its right border begins at 100, exactly where the left border of the next
    // box is drawn: neighbours share one line.
    style.width = std::max(style.width - m_items.fromPixels(1), 0);
    style.height = std::max(style.height - m_items.fromPixels(1), 0);
    m_contentWidth = std::max(m_contentWidth, style.x + style.width + m_items.fromPixels(3));
    m_writer->writeElement(u"DIV", {&style});
    m_out << u"</DIV>\r\n";
}

// An open grid gets a single rule, any other a box for each column. RenderLine calls this before
// it writes the objects, so that they come later in the document and lie over the boxes.
void RFHTMLAbsPositionRenderer::writeGridLines(const RFBand& band, int32_t height) {
    RFWebStyle cell;
    cell.x = cell.y = 0;
    cell.height = height;
    if (rfIsOpenGrid(m_instance) && !m_gridEdges.empty()) { // a rule below the last headings
        if (&band != m_instance.report->headers.back().get())
            return;
        cell.font = m_items.font({.isPlaceholder = true});
        cell.x = m_gridStart;
        cell.y = height - m_items.fromPixels(1);
        cell.width = m_gridEdges.back() - m_gridStart;
        cell.height = m_items.fromPixels(1);
        cell.backgroundColor = kBlack;
        m_writer->writeElement(u"DIV", {&cell});
        m_out << u"</DIV>\r\n";
        return;
    }
    // The first box begins at the left side of the band and not at m_gridStart: edges of 100 and
    // 150 give boxes from 0 to 100 and from 100 to 150.
    for (const int32_t edge : m_gridEdges) {
        // A skipped edge leaves cell.x where it was, so the next box covers both columns: without
        // the edge at 100 there is one box from 0 to 150. The last edge is kept in any case, or
        // the grid would have no right side.
        if (edge != m_gridEdges.back() && m_items.isUnderHeading(band, edge))
            continue;
        cell.width = edge - cell.x;
        writeBox(cell, GetSysColor(CVSystemColor::buttonFace));
        // An edge left of the band must not pull the next box out of it.
        cell.x = std::max(edge, 0);
    }
}

void RFHTMLAbsPositionRenderer::WriteLabelOutlines() {
    const RFLabelSettings& settings = m_instance.report->settings.label;
    RFWebStyle outline;
    outline.width = m_items.fromUnitsX(settings.width);
    outline.height = m_items.fromUnitsY(settings.height);
    // One outline for each label that stands beside the others in a detail band. writeBox gets a
    // copy, so the pixel it takes off does not add up from label to label.
    for (int label = 0; label < m_instance.rowsPerDetail; ++label) {
        const RFLabelCell cell = rfLabelCell(settings, label);
        outline.x = m_items.fromUnitsX(cell.left);
        outline.y = m_items.fromUnitsY(cell.top);
        writeBox(outline, kBlack);
    }
}

// Places count from the band, whose element or table row must be open already. A bandHeight of 0
// stands for a layer, a flat band or a row of headings; nothing is then trimmed to the band.
void RFHTMLAbsPositionRenderer::RenderObject(const RFGob& object, int32_t bandHeight) {
    if (!m_items.hasRow(object) || !m_items.isVisible(object))
        return;
    RFWebItem item = m_items.prepare(object);
    const RFWebElement element = elementOf(object, item);
    if (element == RFWebElement::none)
        return;
    RFWebStyle& style = item.style;
    // Such an object fills the window, whatever place and size it was given in the band.
    if (object.flags.has(RFObjectFlag::sizeToDisplay)) {
        style.x = style.y = 0;
        style.width = viewSize().width;
        style.height = viewSize().height;
    } else if (args.gridStyle && bandHeight > 0 && object.kind != RFObjectKind::line) {
        // Objects leave the lines of the grid free. One that grows keeps its width, for which its height was measured.
        if (!object.flags.has(RFObjectFlag::heightAutosize))
            style.width = std::max(style.width - m_items.fromPixels(1), 0);
        // The object ends a pixel above the lower side of the band. In pixels, with a band of 20,
        // an object at 4 with a height of 30 gets min(20, 34) - 4 - 1 = 15; one that begins below
        // the band gets 0.
        style.height = std::max(std::min(bandHeight, style.y + style.height) - style.y - m_items.fromPixels(1), 0);
    }
    if (object.kind == RFObjectKind::line) {
        // Has to come before the comparison, which needs the place where the line is really drawn.
        m_items.keepInBand(style, bandHeight);
        if (repeatsLineAbove(style, bandHeight))
            return;
    }
    highlight(object, style);
    // In a table only rows below the headings can have narrow places, and only if no column has
    // got a name. writeLine sets hasNarrowLines of the row by the same condition, so the two must
    // change together.
    if (const auto& narrow = narrowPlacesOf(*object.band);
        (!m_isInTable || (!m_isInHeadings && m_headings.empty())) && narrow.contains(&object))
        style.narrow = narrow.at(&object);
    // Both sides count: a width of 1 adds 2 pixels, and a border without a width counts as 3 on
    // each side, which adds 6.
    const int32_t border =
        style.border > 0 ? m_items.fromPixels(2 * (style.borderWidth > 0 ? style.borderWidth : 3)) : 0;
    const int around = 3 + rfAirOfField(m_instance).width; // that the page's script draws around a field
    const int32_t frame = args.isLive && element != RFWebElement::text ? m_items.fromPixels(around) : 0;
    // What stands in a flat band is hidden and must not widen the page. Layers also come with a
    // height of 0, but are seen.
    if (bandHeight > 0 || rfIsLayerBand(*object.band))
        m_contentWidth = std::max(m_contentWidth, style.x + style.width + border + frame);
    // Layers add nothing to m_contentHeight, so their lowest point is kept apart; beginFrame takes
    // the larger of the two.
    if (rfIsLayerBand(*object.band))
        m_layerHeight = std::max(m_layerHeight, style.y + style.height + border);
    m_out << (args.isPrinted() ? u"" : u"     ");
    writeElement(element, object, item);
    m_out << (args.isPrinted() ? u"" : u"\r\n");
}

// A line that touches the one at the end of the band before it, on paper: here each would take pixels of its own.
bool RFHTMLAbsPositionRenderer::repeatsLineAbove(const RFWebStyle& line, int32_t bandHeight) {
    // RenderLine has already added this band to m_contentHeight, so its height is taken off again
    // to find its top. With 120 reached and a band of 20, a line at 0 lies at 100.
    const CVRect place = CVRect::at(line.x, m_contentHeight - bandHeight + line.y, line.width, line.height);
    // Each line is remembered, also one that is then left out, so the comparison is with the line
    // met last.
    const CVRect above = std::exchange(m_lastLine, place);
    // In pixels, a line of height 1 at 99 ends at 100. A thin one at 100 with the same left and
    // right sides is left out, since 100 is less than 100 + 1; at 101 it would be written.
    return line.y == 0 && line.height < m_items.fromPixels(2) && place.left == above.left &&
           place.right == above.right && place.top > above.top && place.top < above.bottom + m_items.fromPixels(1);
}

std::span<const RFGob* const> RFHTMLAbsPositionRenderer::orderOf(const RFBand& band) {
    // Worked out once for each band and kept for its later rows. Without screen readers the
    // objects stay in the order in which the band holds them.
    const auto [order, isNew] = m_orders.try_emplace(&band);
    if (isNew && args.isSpoken)
        order->second = rfReadingOrder(m_instance, band);
    else if (isNew)
        for (const auto& object : band.objects)
            order->second.push_back(object.get());
    return order->second;
}

// Of bands that become no lines of a table, and no pairs of label and value.
const std::unordered_map<const RFGob*, RFNarrowPlace>& RFHTMLAbsPositionRenderer::narrowPlacesOf(const RFBand& band) {
    // A band that does not qualify keeps an empty entry, which callers take as having no narrow
    // places. The conditions therefore count as they are at the first call for the band.
    const auto [places, isNew] = m_narrowPlaces.try_emplace(&band);
    const bool isNarrowed = !args.childRendering && !args.browser.isMsie() && !args.gridStyle && !rfIsLayerBand(band);
    const bool isLabel = m_instance.presentation == RFPresentation::label;
    if (isNew && isNarrowed && (isLabel || (m_table && m_table->isTable()) || !hasPairs())) {
        if (!m_narrowLines)
            m_narrowLines.emplace(m_instance);
        std::vector<const RFGob*> objects; // without headings, which a telephone has elsewhere
        std::ranges::copy_if(orderOf(band), std::back_inserter(objects), [&](const RFGob* object) {
            return !(band.kind == RFBandKind::header && m_table && m_table->isTable() && m_table->isHeading(*object));
        });
        places->second = m_narrowLines->placesOf(objects);
    }
    return places->second;
}

// Marks the element of a band for the rules of style: writeRulesForPaper leaves flat ones at their
// places and breaks the page before those that begin a sheet.
RFTag RFHTMLAbsPositionRenderer::lineTag(const RFBand& band, const RFWebStyle& style) {
    RFTag tag = bandTag(band, style);
    const bool isTotal = m_isInTable && !m_isInHeadings && band.kind != RFBandKind::detail;
    // Asked first, so that an element without height does not use up m_beginsSheet: the mark for
    // the new sheet goes to the next one that has a height.
    if (style.height == 0)
        tag.appended = u"DATA-FLAT";
    else if (std::exchange(m_beginsSheet, false))
        tag.appended = isTotal ? u"DATA-NEWPAGE DATA-TOTAL" : u"DATA-NEWPAGE";
    else if (isTotal)
        tag.appended = u"DATA-TOTAL";
    return tag;
}

// Headings on several lines are joined: "Net" above "Price" names the column "Net Price". Columns
// passed over keep an empty name, so that the index stays the number of the column.
void RFHTMLAbsPositionRenderer::nameColumn(size_t column, const RFGob& heading) {
    m_headings.resize(std::max(m_headings.size(), column + 1));
    std::u16string& name = m_headings[column];
    name = rfJoined(name, name.empty() ? u"" : u" ", rfPrintedCaption(m_instance, m_items.prepare(heading).text));
}

// Objects that screen readers pass over go into the cell before them, or else into the next one.
void RFHTMLAbsPositionRenderer::writeLine(const RFBand& band, const RFWebStyle& style,
                                          std::span<const RFGob* const> objects, bool isHeading) {
    // The first line opens the table and later calls add to it. THEAD is opened only if that first
    // line holds headings, and closed by the first line that holds none.
    if (!std::exchange(m_isInTable, true)) {
        m_out << u"<TABLE CLASS=";
        // The rule for pale lines in writeRulesForPaper reads these two: a start of 10 and a last
        // edge of 150 give a width of 140.
        if (rfIsOpenGrid(m_instance) && !m_gridEdges.empty())
            m_out << u"\"rfrows rfopen\" STYLE=\"--rf-start:" << RFLengthText{m_gridStart, m_items.isInPixels()}
                  << u";--rf-width:" << RFLengthText{m_gridEdges.back() - m_gridStart, m_items.isInPixels()} << u'"';
        else
            m_out << u"rfrows";
        m_out << u">\r\n" << (isHeading ? u"<THEAD>" : u"");
    } else if (m_isInHeadings && !isHeading)
        m_out << u"</THEAD>";
    m_isInHeadings = isHeading;
    RFWebStyle row = style; // without headings of the whole page it stands as on paper
    row.hasNarrowLines = !isHeading && m_headings.empty() && !narrowPlacesOf(band).empty();
    m_writer->writeElement(u"TR", lineTag(band, row));
    std::u16string_view end;
    // Totals below each other stand in one cell: each is read behind its words there.
    const auto isHeard = [&](const RFGob* object) { return rfIsRead(*object) && m_items.isVisible(*object); };
    // If nothing is heard, first is the end and any_of has nothing to look at, so first is not
    // dereferenced.
    const auto first = std::ranges::find_if(objects, isHeard);
    const bool isOneCell =
        band.kind != RFBandKind::detail && !isHeading && std::any_of(first, objects.end(), [&](const RFGob* object) {
            return isHeard(object) && rfStandsBelow(*object, **first);
        });
    std::vector<const RFGob*> waiting;
    int column = 0, written = 0;
    bool isOpen = false;
    for (const RFGob* object : objects) {
        const std::optional<RFReadTable::Cells> cells =
            isOneCell ? RFReadTable::Cells{0, m_table->columnCount()} : m_table->cellsOf(*object);
        // An object that begins left of the next free column joins the open cell. After a cell
        // over columns 0 and 1, column is 2: an object from column 1 stays in that cell, one from
        // column 2 opens its own.
        if (isHeard(object) && (!isOpen || !cells || cells->first >= column)) {
            m_out << end;
            // Empty cells keep what follows under its heading: from column 1 to an object in
            // column 3 there are two.
            for (; cells && column < cells->first; ++column, ++written)
                m_out << u"<TD></TD>";
            const int span = cells ? cells->end - cells->first : 1;
            const bool isOverColumn = isHeading || (m_table->beginsWith(band) && m_table->isHeading(*object));
            m_out << (isOverColumn ? u"<TH SCOPE=col" : u"<TD");
            // It looks like other cells. A name that is left out where it repeats itself names nothing.
            if (!isOverColumn && cells && m_table->namesLine(*cells) && !ShrTrim(m_items.prepare(*object).text).empty())
                m_out << u" ROLE=rowheader";
            end = isOverColumn ? u"</TH>" : u"</TD>";
            // Behind a wide cell the place in the row no longer tells the column. After one over
            // columns 0 and 1, column is 2 but written is 1, so the next cell is marked with 3,
            // counted from 1.
            if (span > 1)
                m_out << u" COLSPAN=" << span;
            else if (!isOverColumn && cells && column > written) // a telephone shows the heading of its column
                m_out << u" DATA-COLUMN=" << column + 1;
            m_out << u'>';
            ++written;
            if (isHeading && cells)
                nameColumn(size_t(column), *object);
            column += span;
            isOpen = true;
            // They come before the object in the order, so they are written first; the exchange
            // empties the list, or they would appear again in the next cell.
            for (const RFGob* earlier : std::exchange(waiting, {}))
                RenderObject(*earlier, style.height);
        }
        if (isOpen)
            RenderObject(*object, style.height);
        else
            waiting.push_back(object);
    }
    // If no object opened a cell, those that wait get a plain one, since content may not stand
    // directly in a row.
    m_out << (isOpen ? end : u"<TD>");
    for (const RFGob* object : waiting)
        RenderObject(*object, style.height);
    m_out << (isOpen ? u"" : u"</TD>");
    for (; column < m_table->columnCount(); ++column)
        m_out << u"<TD></TD>";
    m_out << (args.isPrinted() ? u"</TR>\n" : u"</TR>");
}

// Does nothing if no table is open, so callers need not ask. Both flags are reset for the next
// table, and a table that ends with its headings still gets its THEAD closed.
void RFHTMLAbsPositionRenderer::endTable() {
    if (std::exchange(m_isInTable, false))
        m_out << (std::exchange(m_isInHeadings, false) ? u"</THEAD></TABLE>" : u"</TABLE>");
}

// The layout has measured what grows, so the height of a band is known before its objects are written.
void RFHTMLAbsPositionRenderer::RenderLine(const RFBand& band, int row, bool isHeading, int rowLimit) {
    RFWebStyle style = beginBand(band, row, rowLimit);
    m_isHeading = isHeading;
    const bool isLayer = rfIsLayerBand(band);
    // A negative height counts as 0. Once the page has reached kTallest each further band gets 0
    // too and is treated as flat.
    const int32_t height = isLayer ? 0 : std::clamp(m_items.bandHeight(), 0, kTallest - m_contentHeight);
    // Objects in a band without height are only written for the script of a live page, and are hidden.
    const bool isFlat = height == 0 && !isLayer;
    if (isFlat && (band.objects.empty() || !args.isLive || !args.renderGobsInZeroHeightBand))
        return;
    style.x = 0;
    style.y = isLayer ? 0 : m_contentHeight;
    style.width = 100;
    style.isWidthInPercent = true;
    style.height = height;
    // A layer takes no room, so that it hides nothing from the mouse; its objects reach out of it.
    style.overflow = m_items.bandOverflow(band);
    style.isHidden = isFlat;
    // Stands after style.y, which needs the top of this band, and before the objects, as
    // repeatsLineAbove counts back from the new sum.
    m_contentHeight += height;

    std::span<const RFGob* const> objects = orderOf(band);
    std::vector<const RFGob*> headings, others;
    if (m_table && m_table->isTable() && !isLayer && band.kind != RFBandKind::footer) {
        // A band that begins the table closes the one still open, so that its headings start a new
        // one.
        if (m_table->beginsWith(band))
            endTable();
        // A header band becomes a row only in a table that is already open. The one that opens it
        // goes on below, where its headings are parted from its other objects. Rows return here
        // and get no grid lines.
        if (m_table->holds(band) && (m_isInTable || band.kind != RFBandKind::header))
            return writeLine(band, style, objects, band.kind == RFBandKind::header);
        std::ranges::partition_copy(objects, std::back_inserter(headings), std::back_inserter(others),
                                    [&](const RFGob* object) { return m_table->isHeading(*object); });
        objects = others;
    }
    // A SPAN may not stand between the rows of a table.
    endTable();
    style.hasNarrowLines = !narrowPlacesOf(band).empty();
    m_writer->writeElement(u"SPAN", lineTag(band, style));
    // The same style serves the row of headings below, which must not inherit this.
    style.hasNarrowLines = false;
    if (height > 0 && band.kind != RFBandKind::footer)
        writeGridLines(band, height);
    if (m_instance.presentation == RFPresentation::label && band.kind == RFBandKind::detail)
        WriteLabelOutlines();
    for (const RFGob* object : objects)
        RenderObject(*object, height);
    m_out << u"</SPAN>";
    if (headings.empty())
        return;
    // One on two lines begins above the others, and would be read before them.
    std::ranges::stable_sort(headings, {}, [&](const RFGob* object) {
        const std::optional<RFReadTable::Cells> cells = m_table->cellsOf(*object);
        // writeLine goes through the columns from left to right and would put a heading that comes
        // too late into the cell of another. Headings without columns go last, and equal ones keep
        // their reading order.
        return cells ? cells->first : INT_MAX;
    });
    // Kept for writeRulesForPaper, which moves the printed table up by this much, over the band
    // just written.
    m_headingsHeight = height;
    style.isTransparent = true;
    style.height = 0; // or it would hide the rest from the mouse
    style.overflow = RFWebOverflow::unset;
    // The height of 0 also reaches RenderObject, which then neither trims the headings for the
    // grid nor counts them in m_contentWidth.
    writeLine(band, style, headings, true);
}

// On paper the bands follow each other, so that none is cut in two. Layers have no height, and stay.
void RFHTMLAbsPositionRenderer::writeRulesForPaper() {
    RFMarkup& head = m_writer->head;
    if (!args.childRendering)
        head << u"<STYLE TYPE=\"text/css\">@media print{:is(.rfbands>SPAN,.rfbands>FORM>SPAN,.rfrows TR)"
                u":not([data-flat]){position:relative!important;top:auto!important;display:block;break-inside:avoid}"
                u"[data-newpage]{break-before:page}}</STYLE>\r\n";
    if (!m_table || !m_table->isTable())
        return;
    if (rfIsOpenGrid(m_instance)) { // pale lines between the rows, whose own colours stay
        const std::u16string pale = rfWebColorText(GetSysColor(CVLook::kPaleLine));
        head << u"<STYLE TYPE=\"text/css\">.rfopen>TBODY>TR,.rfopen>TR{background-repeat:no-repeat;background-image:"
                u"linear-gradient("
             << pale << u',' << pale
             << u");background-position:var(--rf-start) 100%;background-size:var(--rf-width) 1px}</STYLE>\r\n";
    }
    // The headings lie over their band, and on further sheets of paper at the same place.
    const RFLengthText headings{m_headingsHeight, m_items.isInPixels()};
    // On the screen the table makes no boxes of its own, and its rows are placed like other bands.
    // On paper it is a real table, so that its headings can repeat on each sheet: for a band of 40
    // it moves up by 40, and its first row takes those 40 again.
    head << u"<STYLE TYPE=\"text/css\">.rfrows,.rfrows THEAD,.rfrows TBODY,.rfrows TD,.rfrows TH{display:contents}"
            u"@media print{.rfrows{display:table;width:100%;border-spacing:0;margin-top:-"
         << headings
         << u"}.rfrows THEAD{display:table-header-group;break-inside:avoid}.rfrows TBODY{display:table-row-group}"
            u".rfrows THEAD TR:first-child{position:relative!important;top:auto!important;display:block;height:"
         << headings << u"!important}}</STYLE>\r\n";
}

void RFHTMLAbsPositionRenderer::writeRulesForScreens() {
    if (args.childRendering || args.browser.isMsie())
        return;
    // Has to match the ID or the class that beginFrame gives the frame, or the rules would apply
    // to nothing.
    const std::u16string owner = args.isLive ? rfJoined(u"[id=\"", rowframeElementId(), u"\"]") : u".rfbands";
    RFMarkup& head = m_writer->head;
    head << u"<STYLE TYPE=\"text/css\">";
    const int width = m_items.toPixels(m_contentWidth);
    if (!args.isLive && !args.title.empty())
        head << u"@media screen{.rfbands{margin:0 auto}}\r\n";
    // Enlarged only where there is room: a width of 600 needs a window of 600 * 6 / 5 + 32 = 752
    // pixels, of which the enlarged page takes 720.
    if (!args.isLive && !args.title.empty() && !m_items.isInPixels()) // what is measured for paper has small letters
        head << u"@media screen and (min-width:" << width * 6 / 5 + 32 << u"px){.rfbands{zoom:1.2}}\r\n";
    // These values were gathered while the bands were written, so this cannot run earlier. Pairs
    // are only looked for if no column has a name.
    rfWriteLookOnPhones(head, {.owner = owner,
                               .width = width,
                               .headings = m_headings,
                               .hasFields = m_hasFields,
                               .isDrawing = m_contentHeight == 0,
                               .hasPairs = m_headings.empty() && hasPairs(),
                               .isFromRight = rfRunsFromRight(m_instance),
                               .isOfLabels = m_instance.presentation == RFPresentation::label});
    head << u"</STYLE>\r\n";
}

// Whether each object of a row that is read is a label before its value.
bool RFHTMLAbsPositionRenderer::hasPairs() {
    bool isLabel = false, isFound = false;
    for (const RFGob* object : orderOf(*m_instance.report->detail)) {
        // isLabel changes with each object that is read, so text must take turns with something
        // else, beginning with text. Objects that are not read do not disturb the turns.
        if (rfIsRead(*object) && (object->kind == RFObjectKind::text) != (isLabel = !isLabel))
            return false;
        isFound |= isLabel;
    }
    // False for a band in which nothing is read, and for one that ends with a label without its
    // value.
    return isFound && !isLabel;
}

// Begins the element around all bands. A word that is longer than its line is broken, as when the report is painted.
void RFHTMLAbsPositionRenderer::beginFrame() {
    // Goes into the head although it opens the body's frame, because its size is known only when
    // the bands are written. EndDocument puts the closing tag into the tail.
    RFMarkup& head = m_writer->head;
    const auto length = [&](int32_t value) { return RFLengthText{value, m_items.isInPixels()}; };
    const auto color = uint32_t(m_instance.report->settings.background.color);
    head << u"<DIV" << (args.childRendering ? u"" : u" CLASS=rfbands");
    const bool isFromRight = rfRunsFromRight(m_instance);
    if (isFromRight) // each text has a direction of its own, and the page around them may be in another language
        head << u" DIR=LTR LANG=\"" << ShrFromUtf8(rfFileLanguage(m_instance)) << u'"';
    head << (isFromRight ? u" STYLE=\"margin-left:auto; " : u" STYLE=\"")
         << u"overflow-wrap:break-word; print-color-adjust:exact; position:relative; height:"
         << length(std::max(m_contentHeight, m_layerHeight)) << u"; width:";
    // No object has counted towards the width. Other browsers than Netscape then get the width
    // that the report itself has.
    if (m_contentWidth == 0 && args.browser.isNetscape())
        head << u"100%";
    else
        head << length(m_contentWidth != 0 ? m_contentWidth : m_items.fromUnitsX(m_instance.contentWidth));
    if (isRealColor(color))
        head << u";background-color:" << rfCssColor(color, args.browser);
    else if (args.browser.isMsie())
        head << u";background-color:transparent";
    head << u'"';
    if (args.isLive)
        head << u" ID=\"" << rowframeElementId() << u'"';
    head << (args.title.empty() ? u" >\r\n" : u" ROLE=main>\r\n");
    // Without an object that serves as heading, screen readers get the title from here; it is
    // clipped away and takes no room.
    if (!args.title.empty() && !m_title)
        head << u"<H1 STYLE=\"position:absolute; margin:0px; clip-path:inset(50%)\">" << RFElementText{args.title}
             << u"</H1>\r\n";
}

void RFHTMLAbsPositionRenderer::EndDocument(std::u16string& output) {
    // The table must be closed within the body, before the tail closes what surrounds it.
    endTable();
    output += u"\r\n";
    if (args.browser.isOldNetscape()) {
        m_writer->tail << u"</ILAYER>\r\n";
        return RFHTMLRenderer::EndDocument(output);
    }
    writeRulesForPaper();
    writeRulesForScreens();
    // Follows the rules, since it opens the element in which the bands lie and style rules belong
    // before it. The base class comes last, when head and tail are complete.
    beginFrame();
    m_writer->tail << u"</DIV>\r\n";
    RFHTMLRenderer::EndDocument(output);
}
