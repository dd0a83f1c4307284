// The document and its bands.
#include "rf/output/html/html_renderer.h"

#include "include/rowframe/web.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/reading.h"
#include "rf/output/web/page_context.h"
#include "rf/output/web/page_file.h"
#include "rf/output/web/page_look.h"
#include "rf/output/web/web_pictures.h"
#include "runtime/text/text.h"

namespace {

// Lets the driver draw a band without knowing the renderer. It holds references only, so the
// renderer and the band must outlive it.
class BandRegion final : public RFTextRegion {
public:
    BandRegion(RFHTMLRenderer& renderer, const RFBand& band) : m_renderer(renderer), m_band(band) {}
    void Render(int row, bool isHeading, int rowLimit) override {
        m_renderer.RenderLine(m_band, row, isHeading, rowLimit);
    }

private:
    RFHTMLRenderer& m_renderer;
    const RFBand& m_band;
};

std::unique_ptr<RFHTML32> writerFor(const RFHTMLGenArgs& args) {
    // Level 4 is tested first and wins over hasStyleSheet, which decides only between the two
    // older writers.
    if (args.isLevel4)
        return std::make_unique<RFHTML40>(args, args.isPrinted());
    return args.hasStyleSheet ? std::make_unique<RFHTML32WithStyleSheet>(args) : std::make_unique<RFHTML32>(args);
}

// Whether fields need tab indexes. These would disturb the tab order of other things on the page, so there are none
// where the fields already stand in the right order.
bool hasTabIndexes(const RFHTMLGenArgs& args) {
    const RFRowframe& report = *args.instance->report;
    // Existing tab order is respected only for a spoken page with a base of 0. In every other case
    // the indexes are written without looking at the layout.
    if (!args.isSpoken || args.tabIndexBase != 0)
        return true;
    return args.inputForm && !rfTabKeyFollows(report, rfReadingOrder(*args.instance, *report.detail));
}

bool clipsText(bool placesObjects) {
    // Placed objects have fixed boxes, so their text is clipped in any case; elsewhere the switch
    // decides.
    return placesObjects || rfWebEngineSwitch(u"HTMLClipText");
}

} // namespace

// The order of construction matters: given is moved into args first, and everything after reads
// args. m_out is the body of the writer, so the writer must exist before it. C++ initialises
// members in the order the class declares them, not in the order of this list, so moving a
// declaration can break this.
RFHTMLRenderer::RFHTMLRenderer(RFHTMLGenArgs given, bool placesObjects)
    : args(std::move(given)), m_instance(*args.instance), m_writer(writerFor(args)), m_out(m_writer->body),
      m_items(m_instance, {.measuresInInches = args.isLevel4,
                           .placesObjects = placesObjects,
                           .isMsie = args.browser.isMsie(),
                           .isNetscape = args.browser.isNetscape(),
                           .isStandardCompliant = args.standardCompliant,
                           .hasDocumentModel = args.hasDocumentModel(),
                           .clipsText = clipsText(placesObjects),
                           .tabIndexBase = args.tabIndexBase,
                           .hasTabIndexes = hasTabIndexes(args)}),
      m_placesObjects(placesObjects), m_clipsText(clipsText(placesObjects)),
      m_title(args.isSpoken ? rfTitleOf(m_instance) : nullptr), m_script(args),
      m_elements(args, m_script, {.isPrinted = args.isPrinted(), .fewestButtons = args.hasResourceCallback ? 2u : 1u}) {
}

std::unique_ptr<RFTextRegion> RFHTMLRenderer::CreateRegion(const RFBand& band) {
    return std::make_unique<BandRegion>(*this, band);
}

RFRenderedRows RFHTMLRenderer::GetRowRange() {
    m_range = rfAllRows(m_instance);
    if (args.isLive && (m_instance.isQueryMode || rfWebPageStep(m_instance) > 0)) {
        // A reference into the state kept for the instance. rfWebRowsFrom may settle on another
        // first row than the one asked for, and writing it back makes the state agree with what
        // the page shows.
        int& first = RFWebGenState::of(m_instance).firstRow;
        m_range = rfWebRowsFrom(m_instance, first);
        first = m_range.first;
    } else if (args.formAction) {
        // With 10 rows, first 2 and end 5 write rows 2, 3 and 4. A first of 20 is cut to 10, and
        // the end is then held at 10 as well, which leaves an empty range. The first row must be
        // clamped before the end, because it is the lower bound there.
        m_range.first = std::clamp(args.formFirstRow, 0, m_range.end);
        m_range.end = args.formEndRow < 0 ? m_range.end : std::clamp(args.formEndRow, m_range.first, m_range.end);
    }
    return m_range;
}

void RFHTMLRenderer::addScript(const RFMarkup& script) {
    // The exchange empties the list, so a later call does not include the same files again. Files
    // that this script made due are included before its text is added.
    for (const std::u16string& address : std::exchange(m_script.dueFiles, {}))
        m_writer->includeScript(address);
    m_writer->script() << script;
}

void RFHTMLRenderer::writeSubmitForm() {
    // Carries the state of the page back to the host in hidden fields. Both the link and the
    // fields name the first row shown, so GetRowRange must have run.
    m_writer->WriteForm(args.objectName + u"_submitForm", u"POST", rfWebSelfLink(m_instance, m_range.first));
    for (const auto& [name, value] : rfWebPostedFields(args, m_range.first))
        m_writer->WriteHidden(name, value);
    m_out << u"</FORM>\r\n";
}

// The answer to a callback only renews what a page has already.
void RFHTMLRenderer::WriteClientControl() {
    RFMarkup script, context;
    // Both branches need the context, so it is built once, ahead of the choice.
    rfAppendPageContext(context, args);
    if (args.pageCallbackRendering) {
        m_script.writeControlState(script, args.isLevel4, u"RF_PAGING_CALLBACK");
        m_script.writeContext(script, context.view());
        // The markup collected here is thrown away; the call is made for what m_script notes while
        // writing it.
        RFMarkup known; // which fields its script computes: they stay fields
        if (args.inputForm)
            m_script.writeClientColumns(known);
        return addScript(script);
    }
    // The user's own script file is included before the control's script is added.
    if (const std::u16string& own = args.scriptFiles[size_t(RFScriptFile::user)]; !own.empty())
        m_writer->includeScript(own);
    m_script.WriteScriptFunction(script, u"CommonClass");
    m_script.sections.ExpandSection(script, u"ControlCreation");
    m_script.writeControlState(script, args.isLevel4, u"RF_PAGING_POSTBACK");
    if (args.hasResourceCallback)
        script << args.objectName << u".oCVNETData = null;" << args.objectName << u".bSubmitted = false;\r\n";
    m_script.writeControlInfo(script, 0);
    m_script.writeContext(script, context.view());
    m_script.WriteScriptFunction(script, u"RF_RightTrim");
    if (args.inputForm)
        m_script.writeClientColumns(script);
    addScript(script);
    if (!args.fourGLWeb)
        writeSubmitForm();
}

void RFHTMLRenderer::WriteControlCompletion() {
    // Runs from EndDocument, when the rows have been written, and hands the script the first row
    // and the end of the range.
    RFMarkup& script = m_writer->script(true);
    if (!args.fourGLWeb)
        m_script.sections.ExpandSection(script, u"FormFieldAssign");
    m_script.sections.ExpandSection(script, u"ControlCompletion", {.numbers = {m_range.first, m_range.end}});
}

// The script moves these to the current row.
void RFHTMLRenderer::writeRowFocusIndicator() {
    const RFRowIndicator& indicator = m_instance.view.rowIndicator;
    const std::u16string id = args.objectName + u"_rowfocusindicator";
    // Only opens the DIV; the caller must write the end tag, after any content.
    const auto writeBox = [&](std::u16string_view part, std::u16string_view style) {
        m_writer->writeElement(u"DIV", {.attributes = rfJoined(u" style=\"POSITION:absolute;", style,
                                                               u" OVERFLOW: hidden; VISIBILITY: hidden;\""),
                                        .id = rfJoined(id, u'_', part)});
    };
    // A picture is one hidden box around one image. The picture is dereferenced untested, so each
    // kind other than frame must come with one.
    if (indicator.kind != RFRowIndicator::Kind::frame) {
        writeBox(u"wrapper", u"height:2in;width:32px;LEFT:0px; TOP:0px;");
        m_writer->WriteImage(rfPictureAddress(*indicator.picture),
                             {.attributes = rfJoined(u" ALT=\"Focus\" id=\"", id,
                                                     u"\" style=\"POSITION:absolute; LEFT:0px; TOP:0px;\"")});
        m_out << u"\r\n</DIV>\r\n";
        return;
    }
    // A frame is four separate boxes, one for each edge, hidden and without size until the script
    // moves them. For an object named rf1 the first has the id rf1_rowfocusindicator_left.
    for (const std::u16string_view side : {u"left", u"top", u"right", u"bottom"}) {
        writeBox(side, rfJoined(u" WIDTH:0px; HEIGHT:0px; BACKGROUND-COLOR:transparent; BORDER-", ShrUpper(side),
                                u":1px dotted;"));
        m_out << u"</DIV>\r\n";
    }
}

void RFHTMLRenderer::BeginDocument() {
    if (args.formAction)
        m_writer->WriteForm(u"", u"POST", *args.formAction);
    if (!args.isLive)
        return;
    RFWebGenState::renewGeneration(m_instance);
    if (args.generateScript)
        WriteClientControl();
    // For this browser each placed piece opens its own form through LayeredForm, so no common DIV
    // or form is opened. EndDocument repeats the same condition to decide what to close; keep the
    // two in step.
    if (args.browser.isOldNetscape() && m_placesObjects)
        return;
    if (args.clientCallbackable)
        m_writer->head << u"<DIV ID=\"" << args.objectName << u"\" >\r\n";
    if (args.generateScript && args.rowFocusIndicator && args.isLevel4)
        writeRowFocusIndicator();
    // Holds the fields of the page. Its handler returns false, so pressing Enter in a field does
    // not make the browser submit it.
    if (!args.fourGLWeb)
        m_writer->WriteForm(args.objectName + u"_dataForm", u"", u"", u" onSubmit=\"{return false;}\"");
}

// After 64 lines the length of the page can be estimated, and its memory is reserved at once.
void RFHTMLRenderer::BeginBlock(int row, bool isOuter) {
    // When saving, the body is handed on once it reaches kPiece characters and then cleared, so
    // memory stays bounded however many rows follow. The estimate below is not needed then.
    if (args.file) {
        if (m_out.view().size() < RFPageFile::kPiece)
            return;
        args.file->keepBody(m_out.view());
        m_out.clear();
        return;
    }
    constexpr int kSampleLines = 64;
    constexpr size_t kMostReserved = size_t(1) << 28;
    // Outer blocks are not counted, since the test stops before the increment. The counter passes
    // 64 once, so memory is reserved a single time, at the 65th inner block.
    if (isOuter || m_linesBegun++ != kSampleLines)
        return;
    // If 64 rows took 32,000 characters, that is 500 for each row; a range of 1,000 rows then
    // reserves 500 * 1,000 * 3 / 2 = 750,000. The half on top leaves room for longer rows. The max
    // with 1 prevents a division by zero when the row has not advanced.
    const size_t perRow = m_out.view().size() / size_t(std::max(row - m_range.first, 1));
    m_out.reserve(std::min(perRow * size_t(std::max(m_range.end - m_range.first, 0)) * 3 / 2, kMostReserved));
}

void RFHTMLRenderer::EndDocument(std::u16string& output) {
    // The same condition under which BeginDocument opened the common frame.
    const bool hasFrame = args.isLive && !(args.browser.isOldNetscape() && m_placesObjects);
    if (args.formAction || (hasFrame && !args.fourGLWeb))
        m_out << u"</FORM>\r\n";
    if (hasFrame && args.clientCallbackable)
        m_writer->tail << u"</DIV>\r\n";
    if (args.hasEvents())
        WriteControlCompletion();
    // The writer keeps head, body and tail apart, so this style can be added after the rows and
    // still belong to the head. It must happen before Finish puts the parts into the output.
    if (args.hasEvents() && !args.browser.isMsie()) {
        m_writer->head << u"<STYLE TYPE=\"text/css\">";
        rfWriteLookOfControls(m_writer->head, rfJoined(u"[id=\"", rowframeElementId(), u"\"]"),
                              rfAirOfField(m_instance));
        m_writer->head << u"</STYLE>\r\n";
    }
    m_writer->Finish(output);
    // The calendar frame is written once for the page, and only if some field asked for it. It
    // follows the finished document, outside the forms.
    if (m_hasCalendar && args.isLevel4 && args.hasEvents())
        m_frames += rfJoined(u"<iframe src=\"javascript:false;\" style=\"display:none;position:absolute;width:172px;"
                             u"height:182px;z-index:32767;\" id=\"",
                             args.objectName,
                             u"_calFrame\" marginheight=\"0\" marginwidth=\"0\" noresize frameborder=\"0\" "
                             u"scrolling=\"no\" onblur=\"{this.style.display='none';}\"></iframe>\r\n");
    output += m_frames;
    if (!m_frameScript.empty())
        args.tellHost(RF_WEB_SCRIPT, m_frameScript.view());
}

void RFHTMLRenderer::writeClientRows(int first, int end) {
    // A slave shares the rows of another control and so writes none itself, except in query mode.
    const bool isSlave = args.shareDataRendering && args.shareDataRenderingAsSlave && !m_instance.isQueryMode;
    const bool hasRows = args.inputForm && !isSlave;
    for (int row = first; row < end; ++row) {
        if (hasRows)
            m_script.WriteClientRow(m_writer->script(), row);
        // Without it a page cannot say which row it means.
        if (args.clientScriptable || (!args.inputForm && args.cvNetButtonRendering))
            m_script.WriteClientRowInfo(m_writer->script(), row, hasRows);
    }
}

RFWebStyle RFHTMLRenderer::beginBand(const RFBand& band, int row, int rowLimit) {
    const RFDataBuffer& rows = m_instance.columns->primary;
    const bool isDetail = band.kind == RFBandKind::detail;
    // m_row is -1 for a band that stands at no row, such as a heading over an empty report. The
    // items are given 0 instead, because they expect a row number that is not negative.
    m_row = rows.isRow(row) ? row : -1;
    m_items.beginBand(band, std::max(m_row, 0), rowLimit);
    if (isDetail && args.hasEvents())
        writeClientRows(row, rowLimit);

    RFWebStyle style;
    // A band without height has nothing to paint, and a colour with the kNoColor bit set means
    // that none was chosen.
    style.isTransparent = band.height == 0 || (m_items.bandColor() & kNoColor);
    style.backgroundColor = m_items.bandColor();
    // With several rows in one detail band, a single background could not show which of them is
    // selected, so the highlight is limited to one row per band. The flag is kept for highlight,
    // which colours the objects of this band.
    m_isSelected = isDetail && args.isLive && band.height != 0 && m_instance.rowsPerDetail == 1 && rows.isSelected(row);
    if (m_isSelected) {
        style.isTransparent = false;
        style.backgroundColor = GetSysColor(CVSystemColor::highlight);
    }
    return style;
}

RFTag RFHTMLRenderer::bandTag(const RFBand& band, const RFWebStyle& style) {
    // The returned tag holds only views of these two members and a pointer to the style. It must
    // be used before the next call of bandTag clears them, and while the caller's style still
    // exists.
    m_bandId.clear();
    m_bandEvents.clear();
    if (args.isLive || args.childRendering)
        rfAppendBandElementId(m_bandId, args.objectName, band, m_row);
    if (args.hasEvents()) {
        const RFWebBand place = RFWebBand::of(band);
        const RFHTMLTemplateArgs of{.row = m_row, .object = u"rowframe", .numbers = {-1, place.kind, place.level}};
        // With hooked events the element only carries its row and band as attributes; otherwise
        // the handlers are written out for each band.
        if (args.hooksEvents())
            m_bandEvents << u" rowno=" << m_row << u" bandid=" << place.kind << u" grouplevel=" << place.level;
        else
            writeEventSections(m_bandEvents, u"RegionEvents", of);
    }
    return {.style = &style, .attributes = m_bandEvents.view(), .id = m_bandId.view()};
}

void RFHTMLRenderer::writeEventSections(RFMarkup& out, std::u16string_view section,
                                        const RFHTMLTemplateArgs& of) const {
    // The general section comes first; the sections for double click and right button follow only
    // when the page asks for those events.
    m_script.sections.ExpandSection(out, section, of);
    if (args.doubleClickedEvent)
        m_script.sections.ExpandSection(out, u"DoubleClickedEvent", of);
    if (args.rButtonDownEvent)
        m_script.sections.ExpandSection(out, u"RButtonDownEvent", of);
}

// Lists that the browser draws keep their colours.
void RFHTMLRenderer::highlight(const RFGob& object, RFWebStyle& style) const {
    // Depends on beginBand having run for the band of this object. Pictures, lines and other
    // objects without text keep their look.
    if (!m_isSelected || !args.highlightText || !dynamic_cast<const RFTextualGob*>(&object))
        return;
    const auto* column = dynamic_cast<const RFColumnGob*>(&object);
    // A list that shows a report does not count as drawn by the browser when drop-downs are
    // dynamic, so it is highlighted like plain text.
    const bool isList =
        column && column->edit.control().isList && !(column->edit.control().listsReport && UsesDynamicDropDowns());
    // A protected list is highlighted too.
    if (isList && !rfWebIsProtected(style))
        return;
    style.textColor = GetSysColor(CVSystemColor::highlightText);
    style.backgroundColor = GetSysColor(CVSystemColor::highlight);
}

RFHTMLRenderer::LayeredForm::LayeredForm(RFHTMLRenderer& renderer, const RFWebStyle& style, bool hasSpanAnyway,
                                         std::u16string_view ofSpan)
    : m_renderer(renderer), m_hasForm(renderer.m_placesObjects && renderer.args.browser.isOldNetscape()),
      m_hasSpan(m_hasForm || (hasSpanAnyway && renderer.m_placesObjects)) {
    // The span must open before the form so that it encloses it. A form is never without a span,
    // while a span can stand alone when the caller wants one for a placed object.
    if (m_hasSpan)
        renderer.m_writer->writeElement(u"SPAN", {&style, ofSpan});
    if (m_hasForm)
        renderer.m_writer->WriteForm(renderer.args.objectName + u"_dataForm", u"", u"");
}

void RFHTMLRenderer::LayeredForm::close() {
    // Ends in the reverse order of the constructor, form before span. Nothing may be written into
    // the layer after this.
    if (m_hasForm)
        m_renderer.m_out << u"</FORM>\r\n";
    // The counter rises with each layered form, so the script gets a number of its own for every
    // one, in the order in which they are closed.
    if (m_hasForm && m_renderer.args.hasEvents())
        m_renderer.m_script.sections.ExpandSection(m_renderer.m_writer->script(), u"NSLayerFormCtrl",
                                                   {.numbers = {-1, -1, -1, -1, m_renderer.m_layerForms++}});
    if (m_hasSpan)
        m_renderer.m_out << u"</SPAN>";
}
