// Bands, and what grows in them.
#include "rf/output/xhtml/xhtml_renderer.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/reading.h"
#include "rf/output/html/tag_writer.h"
#include "rf/output/web/css.h"
#include "rf/output/web/page_context.h"
#include "rf/output/web/page_parts.h"
#include "rf/output/xhtml/elements.h"

#include <algorithm>

namespace {

// Two heights of at most this size can be added without overflow, which RenderLine relies on when
// it adds a band to m_contentHeight before it limits the sum.
constexpr int32_t kTallest = INT32_MAX / 4;

// Hands each line the driver asks for back to the renderer. It holds references alone, so the
// renderer and the band must outlive it.
class RFXHTMLAbsPositionRegion final : public RFTextRegion {
public:
    RFXHTMLAbsPositionRegion(RFXHTMLRenderer& renderer, const RFBand& band) : m_renderer(renderer), m_band(band) {}
    void Render(int row, bool, int rowLimit) override { m_renderer.RenderLine(m_band, row, rowLimit); }

private:
    RFXHTMLRenderer& m_renderer;
    const RFBand& m_band;
};

// True for bands that come again with the rows. Their element ids carry a row number, which
// bandKey cuts off, and describe gives them the row at which they stand.
bool isRepeated(const RFBand& band) {
    return band.kind == RFBandKind::detail || RFWebBand::of(band).level >= 0;
}

// Pages begin here when people turn them from the first row on, or back from a last page that is full.
std::vector<int> pageStarts(int rowCount, int pageRows) {
    // Ten rows in pages of four give 0, 4 and 8 going forward and 6 and 2 going back, so the
    // result is 0, 2, 4, 6, 8. When there are rows, pageRows must be positive, or the loops would
    // not end.
    std::vector<int> starts = {0};
    for (int start = pageRows; start < rowCount; start += pageRows)
        starts.push_back(start);
    for (int start = rowCount - pageRows; start > 0; start -= pageRows)
        starts.push_back(start);
    // Both directions meet when the last page is full: 12 rows in pages of four give 4 and 8
    // twice. Sorting must come first, because unique drops neighbours alone, and describe searches
    // the list by halves.
    std::ranges::sort(starts);
    starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
    return starts;
}

bool standsOnEveryPage(const RFBand& band) {
    return band.kind == RFBandKind::header || band.kind == RFBandKind::footer;
}

// A report without a window has only the style that its host stored.
bool isRightToLeft(RFInstance& instance) {
    const auto* host = instance.states.find<RFHostSettings>();
    return (host && (host->style.value_or(0) & RF_RIGHT_TO_LEFT)) || rfLayoutOf(instance).isWindowRightToLeft ||
           rfIsMirrored(instance);
}

// "detail", "groupheader2"
std::u16string bandKey(const RFBand& band) {
    // The id is made for an empty name and row 0, so its first character and, in a repeated band,
    // its last two are no part of the key: the nine characters of "_detail_0" leave the six of
    // "detail".
    RFMarkup id;
    rfAppendBandElementId(id, {}, band, 0);
    return std::u16string(id.view().substr(1, id.view().size() - (isRepeated(band) ? 3 : 1)));
}

// See hasTabIndexes in html_renderer.cpp.
bool hasTabIndexes(const RFXHTMLGenArgs& args) {
    const RFRowframe& report = *args.instance->report;
    std::vector<const RFGob*> written;
    for (const auto& object : report.detail->objects)
        written.push_back(object.get());
    // The indexes can be left out where the tab key already follows the objects of the detail
    // band, unless a template is being built or the numbers start from a base other than 0.
    return args.buildingTemplate || args.tabIndexBase != 0 || !rfTabKeyFollows(report, written);
}

} // namespace

// The arguments are kept by reference and must outlive the renderer. No export template is looked
// up while one is being built. Tree nodes are numbered from the count of headers on, so with two
// headers the first group header becomes node 2.
RFXHTMLRenderer::RFXHTMLRenderer(const RFXHTMLGenArgs& given, RFCSSWriter& css, BandTaker takeBand)
    : args(given), script(args), m_instance(*args.instance), m_css(css), m_takeBand(std::move(takeBand)),
      m_template(args.buildingTemplate ? nullptr : RFXHTMLTemplateParser::of(m_instance)),
      m_items(m_instance, {.dialect = RFItemRules::Dialect::xhtml,
                           .measuresInInches = true,
                           .isMsie = args.browser.isMsie(),
                           .isNetscape = args.browser.isNetscape(),
                           .isStandardCompliant = args.standardCompliant,
                           .hasDocumentModel = args.hasDocumentModel(),
                           .isTemplate = args.xmlWeb || args.buildingTemplate,
                           .tabIndexBase = args.tabIndexBase,
                           .hasTabIndexes = hasTabIndexes(args)}),
      m_title(rfTitleOf(m_instance)),
      m_elements(args, script, {.isTemplate = args.buildingTemplate, .hasNestedReports = true}),
      m_isRightToLeft(isRightToLeft(m_instance)), m_nodeCount(int(m_instance.report->headers.size())) {}

// The driver calls back into the renderer, which passes each finished band to its BandTaker; the
// text that the driver would fill therefore stays unused. The writing page has to exist for as
// long as the driver runs.
void rfRenderXHTML(RFXHTMLRenderer& renderer) {
    const RFXHTMLGenArgs& args = renderer.args;
    const RFWritingPage writing(*args.instance, args.rows.first, args.rows.end, args.pageRows);
    std::u16string unused;
    RFRenderDriver(renderer, *args.instance).Render(unused);
}

std::unique_ptr<RFTextRegion> RFXHTMLRenderer::CreateRegion(const RFBand& band) {
    return std::make_unique<RFXHTMLAbsPositionRegion>(*this, band);
}

// A style sheet that serves the following pages too must know the summary.
void RFXHTMLRenderer::BeginBlock(int row, bool isOuter) {
    // Inner blocks are not counted, since the test stops before the increment. The first outer
    // block passes; a later one means that the rows are over, and endRows hears of it.
    if (!isOuter || ++m_outerBlocks == 1)
        return;
    if (endRows)
        endRows();
    const RFBand* summary = m_instance.report->summary.get();
    // With rows 0 to 20 of 50 on the page, the summary is still to come on another one, so it is
    // rendered here for its rules. Where the page reaches the last row the condition fails.
    if (args.xmlWeb && args.pagingMethod == RFHtmlPaging::callback && summary && !summary->objects.empty() &&
        args.rows.end < m_instance.columns->primary.rowCount()) {
        // While this is set, describe marks the band as one without data. It must be cleared
        // again, or the bands that follow would be marked too.
        m_isForOtherPages = true;
        RenderLine(*summary, row, INT_MAX);
        m_isForOtherPages = false;
    }
}

// m_isSpare stays set afterwards, so this belongs behind the real rows: a detail line rendered
// later would count as spare as well, and takeRows would not hear of it.
void RFXHTMLRenderer::renderSpareRow(int row) {
    const RFRowPass pass(*m_instance.columns);
    m_isSpare = true;
    RenderLine(*m_instance.report->detail, row, row + 1);
}

// Uses the page starts that RenderLine worked out when it wrote a header or footer with the rows,
// so it has to run after them. Without such starts it writes nothing.
void RFXHTMLRenderer::renderOtherPages() {
    const RFRowPass pass(*m_instance.columns);
    const RFRowframe& report = *m_instance.report;
    // RenderLine adds each band to the content height and looks for grid gaps. These bands take
    // the places of those on the first page, so both values are put back at the end, or the frame
    // would grow with the number of pages.
    const int32_t height = m_contentHeight;
    const std::vector<GridGap> gaps = m_gridGaps;
    std::vector<const RFBand*> bands = {report.footer.get()};
    for (const auto& header : report.headers)
        bands.push_back(header.get());
    // A band that reads the same on all pages needs no further copy.
    std::erase_if(bands, [this](const RFBand* band) { return !differsByPage(*band); });
    for (const int start : m_pageStarts) {
        if (start == 0) // it came with the rows
            continue;
        // RenderLine takes the row and the totals of the band from this page, and describe the
        // range of rows for which the band is shown.
        m_firstOfPage = start;
        for (const RFBand* band : bands)
            RenderLine(*band, start, INT_MAX);
    }
    m_firstOfPage = 0;
    m_contentHeight = height;
    m_gridGaps = gaps;
}

// A style sheet writes fixed objects before the fields of a band. Where the definition has another order, a rule must
// say which object lies on top.
bool RFXHTMLRenderer::needsStacking(const RFBand& band) const {
    const auto isField = [](const auto& object) {
        return object->kind == RFObjectKind::column || object->kind == RFObjectKind::compute ||
               object->kind == RFObjectKind::text;
    };
    // From the first field on, all objects must be fields for the order to hold by itself. A line
    // before a text and a column needs no rule; a text, then a line, then a column does. A band
    // without fields needs none either.
    const auto first = std::ranges::find_if(band.objects, isField);
    return args.xmlWeb && !args.treeView && !std::all_of(first, band.objects.end(), isField);
}

// Headers go together, so that they keep their order.
bool RFXHTMLRenderer::differsByPage(const RFBand& band) {
    const auto differs = [this](const auto& each) {
        return std::ranges::any_of(each->objects, [this](const auto& object) {
            return object->kind == RFObjectKind::column || object->kind == RFObjectKind::compute ||
                   m_items.variesByRow(*object);
        });
    };
    if (!args.pagesInBrowser() || !standsOnEveryPage(band))
        return false;
    // One header that differs makes all headers differ, while the footer is judged by its own
    // objects.
    return band.kind == RFBandKind::footer ? differs(&band) : std::ranges::any_of(m_instance.report->headers, differs);
}

RFXSLTBand RFXHTMLRenderer::describe(const RFBand& band, int row) {
    const bool isDetail = band.kind == RFBandKind::detail;
    RFXSLTBand about{.name = isDetail ? u"detail" : u"band_" + bandKey(band),
                     .row = m_row,
                     .hasData = !m_isForOtherPages,
                     .isSpare = m_isSpare};
    // The summary needs its row as well where the browser turns the pages.
    if (isRepeated(band) || (band.kind == RFBandKind::summary && args.pagesInBrowser()))
        about.at = row;
    if (differsByPage(band)) {
        // With starts 0, 2, 4, 6 and 8, the page that begins at 4 gets the range 4 to 5, and the
        // last one 8 to INT_MAX.
        const auto next = std::ranges::upper_bound(m_pageStarts, m_firstOfPage);
        about.page = {m_firstOfPage, next == m_pageStarts.end() ? INT_MAX : *next - 1}; // new rows may follow
    }
    if (!args.treeView || !args.xmlWeb || !isRepeated(band))
        return about;
    // Levels without a header are no nodes.
    const auto& groups = m_instance.report->groups;
    // Counts the shown headers around the band. With three groups, the second without a header, a
    // detail row has depth 2 and the header of the third group depth 1; its trailer gets the same
    // depth, as both have index 2.
    const auto around = isDetail ? std::ssize(groups) : band.index; // a trailer stands beside its node
    about.depth = int(std::count_if(groups.begin(), groups.begin() + around,
                                    [](const auto& group) { return rfIsGroupBandShown(group->header); }));
    // Each group header takes the next node number, so describe may run just once for a band. A
    // tree written as XML data needs addNode to be set before it is rendered.
    if (band.kind == RFBandKind::groupHeader)
        addNode(*(about.node = m_nodeCount++), band.index, row);
    return about;
}

RFWebStyle RFXHTMLRenderer::bandStyle(const RFBand& band) {
    RFWebStyle style;
    // The highlight of a selected row wins over a band that has no height or colour of its own.
    style.isTransparent = !m_isSelected && (band.height == 0 || (m_items.bandColor() & kNoColor));
    style.backgroundColor = m_isSelected ? GetSysColor(CVSystemColor::highlight) : m_items.bandColor();
    // Bands other than layers follow each other, so that rows share a rule and the browser can pick, sort and fold
    // them.
    style.isAbsolute = rfIsLayerBand(band);
    style.isRightToLeft = m_isRightToLeft;
    style.x = 0;
    style.y = style.isAbsolute ? 0 : kUnset;
    style.width = 100;
    style.isWidthInPercent = true;
    // A layer takes no room, so that it hides nothing from the mouse; its objects reach out of it.
    style.overflow = m_items.bandOverflow(band);
    return style;
}

// An export template has each band once, numbered in the order of the page; the detail band is apart.
std::u16string RFXHTMLRenderer::templateKeyOf(const RFBand& wanted) const {
    if (wanted.kind == RFBandKind::detail)
        return u"detail_0";
    const RFRowframe& report = *m_instance.report;
    // Lists the bands in page order, with null for those that do not count. Trailers follow from
    // the innermost group outwards.
    std::vector<const RFBand*> bands = {args.renderBackground ? report.background.get() : nullptr};
    for (const auto& header : report.headers)
        bands.push_back(header.get());
    for (const auto& group : report.groups)
        bands.push_back(rfIsGroupBandShown(group->header) ? &group->header : nullptr);
    for (size_t level = report.groups.size(); level-- > 0;)
        bands.push_back(rfIsGroupBandShown(report.groups[level]->trailer) ? &report.groups[level]->trailer : nullptr);
    for (const auto* band : {report.summary.get(), report.footer.get(), report.foreground.get()})
        bands.push_back(band && !band->objects.empty() ? band : nullptr);
    // This must agree with the test by which RenderLine leaves a flat band out, or the numbers
    // after that band would shift against those in the template.
    const auto isWritten = [&](const RFBand* band) {
        return band && (rfIsLayerBand(*band) || band->height > 0 ||
                        (!band->objects.empty() && args.renderGobsInZeroHeightBand));
    };
    // The number is the count of written bands in front. With no background, one header and two
    // shown group headers, the header of the second group is "band_2".
    return rfJoined(u"band_", int(std::count_if(bands.begin(), std::ranges::find(bands, &wanted), isWritten)));
}

// A style sheet gives all other bands before the rows. Headers keep their place in front.
std::u16string RFXHTMLRenderer::orderOf(const RFBand& band) const {
    constexpr int kBehindRows = 2'000'000'000;
    if (!args.xmlWeb || args.treeView || band.kind == RFBandKind::header || rfIsLayerBand(band))
        return u"";
    if (!isRepeated(band))
        return rfJoined(u"order:", kBehindRows, u';');
    // Where the browser turns the pages, all bands keep the order in which they are written.
    const int groups = args.pagesInBrowser() ? 0 : int(m_instance.report->groups.size());
    // Within a line, group headers come from the outside in, then the detail, then trailers from
    // the inside out. Two groups give 0 and 1 for the headers, 2 for the detail, 3 for the inner
    // trailer and 4 for the outer.
    const int place = band.kind == RFBandKind::groupHeader    ? band.index
                      : band.kind == RFBandKind::groupTrailer ? 2 * groups - band.index
                                                              : groups;
    const int64_t line = std::max(m_row - args.rows.first, 0);
    // Each line has a block of 2 * groups + 1 numbers. With two groups, the detail of the third
    // line gets 2 * 5 + 2 + 1 = 13. The product is taken in 64 bits and kept below the number of
    // the bands behind the rows, however many rows there are.
    return rfJoined(u"order:",
                    groups == 0 ? 1 : int(std::min<int64_t>(line * (2 * groups + 1) + place + 1, kBehindRows - 1)),
                    u';');
}

// What stands on every page has one name on all of them.
std::u16string RFXHTMLRenderer::nameOfBand(const RFBand& band) {
    if (band.kind == RFBandKind::detail && args.buildingTemplate)
        return args.partPrefix + u"_detail_0";
    // All rows share this name, with a marked 0 where the row number belongs. WriteBandAttributes
    // fills in the row, counted from the first of the page, when one row needs a rule of its own.
    if (band.kind == RFBandKind::detail && args.xmlWeb)
        return args.partPrefix + u"_detail_" + kRowMark + u'0' + kRowMark;
    int number = m_bandContainerCount;
    // The counter moves on just when its number was taken. A header gets 0 and a group header 1;
    // the same header for another page finds its 0 again, and the next new band gets 2.
    if (standsOnEveryPage(band))
        number = m_containers.try_emplace(&band, number).first->second;
    if (number == m_bandContainerCount)
        ++m_bandContainerCount;
    return args.partPrefix + rfJoined(u"_band_", number);
}

void RFXHTMLRenderer::WriteBandAttributes(ShrXmlNode& element, const RFBand& band, const RFWebStyle& style) {
    const bool isDetail = band.kind == RFBandKind::detail;
    const bool isInTemplate = args.xmlWeb || args.buildingTemplate;
    const std::u16string key = m_template ? templateKeyOf(band) : u"", name = nameOfBand(band), order = orderOf(band);
    // The detail rows share a name, so the first row writes the rule for all of them. Later rows
    // get their own when there are groups, as their places then differ; without groups the order
    // is 1 throughout.
    if (!order.empty() && (!isDetail || m_row == args.rows.first))
        m_css.addRule(name, order);
    else if (isDetail && !order.empty() && !m_instance.report->groups.empty())
        m_css.addRule(rfWithRowNumbers(name, m_row - args.rows.first), order);
    const bool hasLine =
        args.gridStyle && style.height > 0 && band.kind != RFBandKind::footer && rfGridLinesVisible(m_instance);
    const std::u16string line = hasLine ? u"border-bottom:1px solid #c0c0c0;box-sizing:border-box;" : u"";
    // The flag is taken back when a band with height uses it. A flat band leaves it set, so the
    // break waits for the next band that can show it.
    const bool beginsSheet = !isInTemplate && style.height > 0 && std::exchange(m_beginsSheet, false);
    const std::u16string sheet = beginsSheet ? u"break-before:page;" : u"";
    m_css.apply(element, name,
                {style, m_items.isInPixels(), line + sheet + m_stacking, m_template ? m_template->ReadStyle(key) : u"",
                 !isInTemplate && !args.nestedGeneration});
    if (const auto own = element.attribute(u"style"); own && !order.empty()) // it reverts the rules
        element.setAttribute(u"style", rfJoined(*own, order));
    if (m_template)
        m_template->mergeAttributes(element, key);
    if (isDetail && isInTemplate)
        element.setAttribute(u"__cvband", u"detail");
    // Comes after the template has been merged, so that the id by which scripts find the band is
    // the one set last.
    if (!args.buildingTemplate)
        identifyBand(element, band);
}

// For scripts and style sheets.
void RFXHTMLRenderer::identifyBand(ShrXmlNode& element, const RFBand& band) {
    rfAppendBandElementId(m_scratch.clear(), args.objectName, band, m_row);
    element.setAttribute(u"id", m_scratch.view());
    element.value = isRepeated(band) ? u"numbered" : u"";
    if (args.hasEvents()) {
        const RFWebBand place = RFWebBand::of(band);
        const RFHTMLTemplateArgs of{.row = m_row, .object = u"rowframe", .numbers = {-1, place.kind, place.level}};
        script.sections.ExpandSection(m_scratch.clear(), u"RegionEvents", of);
        rfApplyAttributeText(element, m_scratch.view());
    }
    if (args.xmlWeb)
        element.setAttribute(u"row", rfJoined(m_row));
}

// Renders the child report completely before the objects of the band are placed, because its
// height is known just then. A report that is missing, cannot be rendered or has pages of its own
// keeps the room it was defined with and gets no nested bands.
RFXHTMLRenderer::Grown RFXHTMLRenderer::MeasureNestedReport(RFReportGob& object, const RFWebStyle& style) {
    Grown grown{&object, CVRect::at(style.x, style.y, style.width, style.height), 0, nullptr};
    const RFNestedReport nested(object, rfNestedRowFor(object, std::max(m_row, 0)));
    if (!nested)
        return grown;
    // The name joins the page's object, the report and the row counted from the first of the page:
    // "a" with a report "orders" in row 23 of a page from row 20 becomes "a_orders_3".
    const RFXHTMLGenArgs childArgs(nested.child(), args,
                                   rfJoined(args.objectName, u'_', rfScriptIdentifier(script.nameOf(object)), u'_',
                                            std::max(m_row - args.rows.first, 0)),
                                   std::max(m_row - args.rows.first, 0));
    if (!childArgs.canBeRendered() || RFWebPaging::of(nested.child()))
        return grown;
    grown.nested = std::make_unique<ShrXmlNode>(ShrXmlNode::Kind::element, u"div");
    rfArrangeObjects(*nested.child().report);
    // Bands have to be copied, because each tree ends with the RenderLine that built it. The child
    // writes its rules to the same style sheet as its parent.
    RFXHTMLRenderer child(childArgs, m_css, [&](ShrXmlNode& band, const RFXSLTBand&) { grown.nested->addCopy(band); });
    RFMarkup control;
    // The control must be begun before the bands are rendered, since this sets the callbacks that
    // collect their rows and scripts, and closed when the last band has come.
    if (childArgs.hasEvents())
        child.beginOwnControl(control);
    rfRenderXHTML(child);
    if (childArgs.hasEvents())
        child.endOwnControl(control);
    grown.script = control.view();
    child.addGridLines(*grown.nested);
    grown.nested->setAttribute(u"style", child.frameStyle()).setAttribute(u"id", childArgs.objectName + u"_rowframe");
    // Parent and child may measure in different units. Then the height goes through pixels;
    // otherwise it is taken as it is, which avoids rounding.
    const bool hasSameUnit = child.m_items.isInPixels() == m_items.isInPixels();
    const int32_t height = hasSameUnit ? child.height() : m_items.fromPixels(child.m_items.toPixels(child.height()));
    // The two pixels are the upper and lower border that frameStyle draws around a grid.
    grown.place.bottom = style.y + height + (childArgs.gridStyle ? m_items.fromPixels(2) : 0);
    return grown;
}

// A report in the page of another has a client object for events and scripts. Its buttons post that page.
void RFXHTMLRenderer::beginOwnControl(RFMarkup& control) {
    script.sections.ExpandSection(control, u"ControlCreation");
    takeScript = [&control](std::u16string_view nested) { control << nested; };
    // The callbacks write into the caller's control, which therefore has to live until the child
    // is rendered.
    if (args.clientScriptable)
        takeRows = [this, &control](int row, int end) {
            for (; row < end; ++row)
                script.WriteClientRowInfo(control, row, false);
        };
}

void RFXHTMLRenderer::endOwnControl(RFMarkup& control) {
    script.writeControlState(control, true, u"RF_PAGING_POSTBACK");
    script.writeControlInfo(control, 1, false); // the page's are shared
    RFMarkup state;
    rfAppendRowChanges(state << u'(' << args.objectName << u" 0)(xsl 0 0 ", args);
    script.writeContext(control, (state << u')').view());
    script.sections.ExpandSection(control, u"NestedFormFieldAssign", {.a = args.pageName});
    script.sections.ExpandSection(control, u"ControlCompletion", {.numbers = {0, args.rows.end}});
}

// Must run before the objects of the band are rendered, because an object may have to move for one
// that stands later in the definition. Objects without a row or not visible are passed over, as in
// RenderObject.
void RFXHTMLRenderer::measureGrowth(const RFBand& band) {
    m_grown.clear();
    for (size_t index = 0; index < band.objects.size(); ++index) {
        const RFGob& object = *band.objects[index];
        RFReportGob* report = rfAsNestedReport(&object);
        const bool grows = object.flags.has(RFObjectFlag::heightAutosize);
        const auto* box = report || grows ? dynamic_cast<const RFBoxGob*>(&object) : nullptr;
        if (!box || !m_items.hasRow(object) || !m_items.isVisible(object))
            continue;
        const RFWebStyle style = m_items.prepare(object).style;
        Grown grown = report ? MeasureNestedReport(*report, style)
                             : Grown{&object, CVRect::at(style.x, style.y, style.width, style.height), 0, nullptr};
        // Growth over the defined height counts where the band may grow too. A report defined 100
        // high, laid out at 150 and rendered at 180 has 80 here and 30 beyond the layout.
        if (grows && band.heightAutosize)
            grown.by = grown.place.height() -
                       m_items.fromUnitsY(rfInstanceEvalInteger(m_instance, rowOf(object), box->height));
        grown.beyondLayout = grown.place.height() - style.height;
        m_grown.push_back(std::move(grown));
    }
}

// What slides has been moved by the layout, as far as that knows what grows on a page.
void RFXHTMLRenderer::makeRoomForGrown(const RFGob& object, RFWebStyle& style, int32_t& bandHeight) const {
    const bool slides = object.flags.hasAny({RFObjectFlag::slideUpAllAbove, RFObjectFlag::slideUpDirectlyAbove});
    // Positions are compared with the top from before any move, so that several grown objects add
    // up and their order does not matter.
    const int32_t top = style.y;
    for (const Grown& grown : m_grown) {
        // Objects that merely touch at an edge do not overlap, so one beside the grown object
        // stays where it is unless it slides under all above.
        const bool overlaps = grown.place.left < style.x + style.width && style.x < grown.place.right;
        if (grown.object == &object)
            style.height = grown.place.height();
        else if (grown.place.top < top && (overlaps || object.flags.has(RFObjectFlag::slideUpAllAbove)))
            style.y += std::max(slides ? grown.beyondLayout : grown.by, 0);
    }
    // The band is made taller for a moved object or a report, never lower. A height of 0 stays, as
    // it means that the band is hidden.
    if (bandHeight > 0 && (style.y != top || object.kind == RFObjectKind::report))
        bandHeight = std::max(bandHeight, style.y + style.height);
}

// The name of the object's elements, which no other object has.
const std::u16string& RFXHTMLRenderer::keyOf(const RFGob& object) {
    const RFGob* original = object.labelOriginal ? object.labelOriginal : &object;
    const auto [key, isNew] = m_keys.try_emplace(original);
    if (isNew)
        for (key->second = rfScriptIdentifier(script.nameOf(object));
             isNameOfRow(key->second, object) || !m_takenKeys.insert(key->second).second;)
            key->second += u'_';
    return key->second;
}

void RFXHTMLRenderer::RenderObject(const RFGob& object, int32_t& bandHeight) {
    if (!m_items.hasRow(object) || !m_items.isVisible(object))
        return;
    RFWebItem item = m_items.prepare(object);
    RFWebStyle& style = item.style;
    const bool bandGrows = object.band->kind == RFBandKind::detail && object.band->heightAutosize;
    // An object that begins below a band of fixed height is left out. This is tested before room
    // is made, so that one pushed down by a grown object is still written.
    if (!bandGrows && bandHeight > 0 && style.y > bandHeight)
        return;
    // Has to be settled before elementOf, which chooses the element from this item.
    if (object.kind == RFObjectKind::column) // an export template shows the control of the rows that are open
        style.isReadOnly =
            !args.buildingTemplate && (style.isReadOnly || !args.inputForm || m_instance.report->settings.isReadOnly);
    const RFWebElement element = m_elements.elementOf(object, item, m_row);
    if (element == RFWebElement::none)
        return;
    makeRoomForGrown(object, style, bandHeight);
    if (object.kind == RFObjectKind::line)
        m_items.keepInBand(style, bandHeight);
    if (object.flags.has(RFObjectFlag::sizeToDisplay)) {
        const bool hasView = m_instance.view.width > 0 && m_instance.view.height > 0;
        style.x = style.y = 0;
        style.width = m_items.fromPixels(hasView ? m_instance.view.width : 640);
        style.height = m_items.fromPixels(hasView ? m_instance.view.height : 480);
    }
    // The object's own colours would otherwise cover the highlight of the band.
    if (m_isSelected && args.highlightText && dynamic_cast<const RFTextualGob*>(&object)) {
        style.textColor = GetSysColor(CVSystemColor::highlightText);
        style.backgroundColor = GetSysColor(CVSystemColor::highlight);
    }
    // At least two pixels are reckoned for each side: a border of 1 adds 4 pixels in all, one of 3
    // adds 6.
    const int32_t border = style.border > 0 ? m_items.fromPixels(2 * std::max<int>(style.borderWidth, 2)) : 0;
    m_contentWidth = std::max(m_contentWidth, style.x + style.width + border);
    // Layers add nothing to the height of the content, so the frame learns from their objects how
    // far they reach.
    if (rfIsLayerBand(*object.band))
        m_layerHeight = std::max(m_layerHeight, style.y + style.height + border);
    else if (bandHeight == 0)
        style.height = 0;

    beginObject(keyOf(object), item.row, object.band->kind == RFBandKind::detail);
    m_differsByRow = differsByRow(object);
    // Comes after beginObject, so that the key and the name of the line are the ones that stand.
    if (object.kind == RFObjectKind::line && !args.xmlWeb)
        nameLine(object);
    const size_t before = m_band->children.size();
    writeElement(element, object, item);
    // An object may write no element, and then the last child would belong to the one before it.
    // The bands of a nested report are not matched with the template of this report.
    if (m_template && m_band->children.size() > before && object.kind != RFObjectKind::report)
        m_template->MergeTree(m_band->children.back(), m_key);
}

// Row 1 of "total" is called "total_1", so nothing else can be.
bool RFXHTMLRenderer::isNameOfRow(std::u16string_view key, const RFGob& object) {
    const bool isNumbered = object.band->kind == RFBandKind::detail && !(args.treeView && args.xmlWeb);
    // In "total_12" the last character that is no digit is the underscore, and "total" is looked
    // up among the detail objects. "total1" and "total_" cannot be names of rows and pass.
    const size_t end = key.find_last_not_of(u"0123456789");
    if (isNumbered || args.nestedGeneration || end == key.npos || end + 1 == key.size() || key[end] != u'_')
        return false;
    return std::ranges::any_of(m_instance.report->detail->objects, [&](const auto& other) {
        return rfScriptIdentifier(script.nameOf(*other)) == key.substr(0, end);
    });
}

// Lines are counted through the page. An export template has each once.
void RFXHTMLRenderer::nameLine(const RFGob& line) {
    // The key counts the lines of the definition, the name each line written. With two lines in a
    // band, the second one in the third row has the key "hr2" and a name ending in "_hr6".
    m_key = rfJoined(u"hr", m_lines.try_emplace(&line, int(m_lines.size()) + 1).first->second);
    m_baseName = rfJoined(args.partPrefix, u"_hr", ++m_lineCount);
    m_isOfRow = false;
}

// The style sheet keeps one copy of an object for all rows, unless it is marked.
bool RFXHTMLRenderer::differsByRow(const RFGob& object) {
    if (!args.xmlWeb || object.band->kind != RFBandKind::detail)
        return false;
    const auto* column = dynamic_cast<const RFColumnGob*>(&object);
    const auto* field = dynamic_cast<const RFComputeGob*>(&object);
    return m_items.variesByRow(object) || (column && column->options.has(RFDataOption::isPicture)) ||
           (field && field->expression->kind == RFExprKind::bitmap);
}

void RFXHTMLRenderer::RenderLine(const RFBand& band, int row, int rowLimit) {
    const RFDataBuffer& rows = m_instance.columns->primary;
    const bool isDetail = band.kind == RFBandKind::detail;
    // A nested report without rows shows nothing but its layers.
    if (args.nestedGeneration && rows.rowCount() == 0 && !rfIsLayerBand(band))
        return;
    std::optional<RFWritingPage> page; // whose rows and totals it shows
    if (args.pagesInBrowser() && standsOnEveryPage(band)) {
        if (m_pageStarts.empty())
            m_pageStarts = pageStarts(rows.rowCount(), args.pageRows);
        // With ten rows in pages of four, the page from row 8 ends at 10: its header is evaluated
        // for row 8 and its footer for row 9. Without rows the footer asks for row 0, which does
        // not exist, and m_row becomes -1.
        const int end = std::min(m_firstOfPage + args.pageRows, rows.rowCount());
        page.emplace(m_instance, m_firstOfPage, end, args.pageRows);
        row = band.kind == RFBandKind::footer ? std::max(end - 1, 0) : m_firstOfPage;
    }
    m_row = rows.isRow(row) ? row : -1;
    m_items.beginBand(band, std::max(m_row, 0), rowLimit);
    if (isDetail && takeRows && !m_isSpare)
        takeRows(row, rowLimit);
    int32_t height = rfIsLayerBand(band) ? 0 : std::clamp(m_items.bandHeight(), 0, kTallest);
    // Objects in a band without height are only written for scripts, and are hidden.
    const bool isFlat = height == 0 && !rfIsLayerBand(band);
    if (isFlat && (band.objects.empty() || !args.renderGobsInZeroHeightBand))
        return;
    m_isSelected = isDetail && m_instance.rowsPerDetail == 1 && !args.nestedGeneration && !args.treeView &&
                   !args.buildingTemplate && rows.isSelected(row);

    ShrXmlNode element(ShrXmlNode::Kind::element, u"div");
    // The tree lives on this stack frame, so m_band is valid until the band has been handed on and
    // must not be used after that.
    m_band = &element;
    const RFXSLTBand about = describe(band, row);
    // From here on the order matters: growth is measured before objects are placed, and the band
    // gets its own style last, because its objects may have raised the height.
    measureGrowth(band);
    if (m_instance.presentation == RFPresentation::label && isDetail)
        WriteLabelOutlines();
    if (args.treeView && args.xmlWeb)
        writeTreeIcons(band, about, height);
    const bool isStacked = needsStacking(band);
    for (size_t index = 0; index < band.objects.size(); ++index) {
        // Later objects get higher numbers, beginning with 1, so that they lie above those before
        // them.
        m_stacking = isStacked ? rfJoined(u"z-index:", int(index) + 1, u';') : u"";
        RenderObject(*band.objects[index], height);
    }
    // Now the rule is for the band itself. Isolation keeps the numbers of its objects from
    // competing with those of other bands.
    m_stacking = isStacked ? u"isolation:isolate;" : u"";

    RFWebStyle style = bandStyle(band);
    style.height = height;
    style.isHidden = isFlat;
    WriteBandAttributes(element, band, style);
    findGridGaps(band, height);
    m_contentHeight = std::min(m_contentHeight + std::min(height, kTallest), kTallest);
    if (band.kind == RFBandKind::footer)
        m_footerHeight = height;
    m_takeBand(element, about);
}

std::u16string RFXHTMLRenderer::frameStyle() const {
    const auto length = [&](int32_t value) { return RFLengthText{value, m_items.isInPixels()}; };
    RFMarkup style;
    style << u"overflow-wrap:break-word; print-color-adjust:exact; "; // as it is painted
    // Bands in the flow give the frame its height by themselves, so a minimum for the layers is
    // enough. Otherwise the height is known and covers both the content and the layers.
    if (args.xmlWeb)
        style << u"position:relative; min-height:" << length(m_layerHeight);
    else
        style << u"position:relative; height:" << length(height());
    style << u"; width:";
    m_contentWidth > 0 ? style << length(m_contentWidth) : style << u"100%";
    // A background without a colour, or with that of the window, is left to the page.
    if (const auto color = uint32_t(m_instance.report->settings.background.color); !(color & (kNoColor | kWindowColor)))
        style << u";background-color:" << rfCssColor(color, args.browser);
    return rfJoined(style.ascii(args.gridStyle ? ";border-style:ridge;border-width:1px;overflow:hidden;" : ";"));
}

std::u16string RFXHTMLRenderer::formName() const {
    return (m_template ? m_template->GetFormNamePrefix() : args.objectName) + u"_dataForm";
}
