/*
 * Turns a report into a web page, either as finished XHTML or as XML data with a stylesheet that
 * the browser applies, and also into a template document with its CSS. For a page, everything is
 * rendered first and put together afterwards, because style rules, scripts and the stylesheet are
 * gathered while the bands go by. Scripts, rules and data then go into the page itself or through
 * the publisher, which gives back an address to link to. Open tree nodes and the generation number
 * are carried from one answer to the next, and the number is put back when a page does not reach
 * the browser. The template takes the same renderer but publishes nothing.
 */
#include "rf/output/xhtml/xhtml_pages.h"

#include "include/rowframe/web.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/output_locale.h"
#include "rf/output/web/page_context.h"
#include "rf/output/web/page_look.h"
#include "rf/output/web/page_parts.h"
#include "rf/output/web/web_pictures.h"
#include "rf/output/xhtml/elements.h"
#include "rf/output/xhtml/publishing.h"
#include "rf/output/xhtml/xhtml_renderer.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>

namespace {

using Kind = RFPublishedKind;
using Purpose = RFXHTMLGenArgs::Purpose;
using Text = std::u16string_view;

// Works from left to right and does not search what it has put in. The text to look for must not
// be empty, or it would be found at the start for ever.
std::u16string replaced(Text text, Text what, Text by) {
    std::u16string result;
    for (size_t at; (at = text.find(what)) != text.npos; text.remove_prefix(at + what.size()))
        (result += text.substr(0, at)) += by;
    return result += text;
}

// The mark tells browsers its encoding, whatever that of the page.
std::string fileText(Text text) {
    // ASCII text has the same bytes in UTF-8, so it does without the mark.
    const bool isAscii = std::ranges::all_of(text, [](char16_t c) { return c < 128; });
    return isAscii ? ShrToUtf8(text) : "\xEF\xBB\xBF" + ShrToUtf8(text);
}

// The handler returns false, so that the Enter key in a field does not make the browser send the
// form; writeSubmitForm makes a separate form for posting.
ShrXmlNode& asDataForm(ShrXmlNode& form, Text name) {
    form.setAttribute(u"name", name).setAttribute(u"method", u"").setAttribute(u"action", u"");
    return form.setAttribute(u"onsubmit", u"{return false;}");
}

// A row behind all others that nobody else gets to see.
class SpareRow {
public:
    // Members are initialised in the order of their declaration, so the current row is noted
    // before InsertRow can move it.
    explicit SpareRow(RFRowframe& report)
        : m_report(report), m_currentRow(report.instance.columns->currentRow), m_number(report.InsertRow(0)) {
        m_report.instance.stopIfEnded();
    }
    // Nothing is taken back when no row came or the report has ended. The current row is restored
    // last, after both the insertion and the removal have had their effect on it.
    ~SpareRow() {
        if (m_number <= 0 || m_report.instance.hasEnded())
            return;
        m_report.DiscardRows(m_number, m_number);
        m_report.instance.columns->currentRow = m_currentRow;
    }
    // InsertRow counts from 1 and the rendering from 0: number 5 is row 4, and number 0 becomes
    // -1.
    int row() const { return m_number - 1; } // below 0 when the report takes none

private:
    RFRowframe& m_report;
    const int m_currentRow, m_number;
};

class Page {
public:
    // The renderer hands over each finished band, which goes to the XSLT writer for XML or
    // straight into m_bands for XHTML. The callback holds this object's address, so a Page must
    // stay where it was made.
    Page(RFInstance& instance, bool asXml)
        : m_instance(instance), m_locale(instance), m_args(instance, asXml ? Purpose::xml : Purpose::xhtml),
          m_publisher(instance, m_args.xslFlavourOld, m_args.hasListener() ? m_args.objectName : u""),
          m_posted(RFWebGenState::of(instance)), m_css(m_args.browser, m_args.treeView || m_args.pageRows == 0),
          m_xslt(m_args), m_renderer(m_args, m_css, [this](ShrXmlNode& band, const RFXSLTBand& about) {
              m_args.xmlWeb ? m_xslt.TranslateNode(band, about) : rfAppendXhtml(m_bands, band);
          }) {
        // The name needs the generation's id from the publisher, which itself is built from
        // m_args, so it can't be given any earlier.
        m_args.nameClient(m_publisher.generationId());
    }

    // An empty text means that there is nothing to render; no value means that the publishing
    // could not be completed.
    std::optional<std::u16string> generate() {
        if (!m_args.canBeRendered())
            return u"";
        // Only the script of a page asks for data alone.
        const bool wasPosted = m_posted.transformValues[0] != 0;
        const bool wantsData = wasPosted && !m_posted.hasStyleSheet && m_args.xmlWeb &&
                               m_args.pagingMethod == RFHtmlPaging::callback && !m_publisher.isFirstGeneration();
        // The number is kept before it is renewed, for the two ways out below that put it back.
        // The posted values are cleared once wasPosted has been read, so that the next generation
        // does not take them for a new post.
        const int32_t generation = m_posted.generation;
        m_posted.transformValues = {};
        RFWebGenState::renewGeneration(m_instance);
        render(wasPosted);

        // Rendering adds rules, so they can be written out only now. The stylesheet below also
        // needs the holder that render() creates.
        m_rules = rfJoined(m_css.WriteString(m_args.pageRows, m_args.rows.step), lookOfControls());
        if (m_args.xmlWeb)
            m_stylesheet = m_xslt.stylesheetText(m_frame.setAttribute(u"style", m_renderer.frameStyle()), *m_holder);
        // Data alone is of use only with the very stylesheets the browser got before. If these
        // have changed, the answer asks for a full page instead, and this generation does not
        // count.
        if (wantsData && !browserHasStyleSheets())
            return m_posted.generation = generation, u"<XSL-Required />";
        std::u16string page = wantsData ? dataAlone() : m_args.xmlWeb ? xmlPage() : xhtmlPage();
        if (m_publisher.commit())
            return page;
        m_posted.generation = generation; // the page that the browser has stays the last one
        return std::nullopt;
    }

private:
    RFClientScript& script() { return m_renderer.script; }
    // An answer to a page callback goes to a page whose control already exists, so the control is
    // not written again.
    bool hasControl() const { return m_args.hasEvents() && !m_args.pageCallbackRendering; }
    bool hasInlineRules() const { return m_args.treeView || m_args.usesResourceCallback; }

    // Each rule starts with the id of this report's frame, so the inputs elsewhere on the host's
    // page keep their look.
    std::u16string lookOfControls() const {
        const std::u16string frame = rfJoined(u"[id=\"", m_args.objectName, u"_rowframe\"]");
        RFMarkup rules;
        if (m_args.hasEvents() && !m_args.browser.isMsie())
            rfWriteLookOfControls(rules, frame, rfAirOfField(*m_args.instance));
        if (!m_args.inputForm)
            rfWriteBoxesToRead(rules, frame + u" input:disabled");
        return rules.release();
    }

    // The order matters: objects are arranged before anything is written, the callbacks are set
    // before rfRenderXHTML calls them, and the holder and lines come after the bands. Without
    // events no script can carry the context, so the renderer gets it.
    void render(bool wasPosted) {
        rfArrangeObjects(*m_instance.report);
        if (m_args.hasEvents())
            WriteClientControl();
        else
            m_renderer.context = BuildContext();
        m_renderer.takeRows = [this](int first, int end) { writeClientRows(first, end); };
        m_renderer.takeScript = [this](Text nested) { m_rows << nested; };
        m_renderer.endRows = [this] { m_args.xmlWeb ? m_xslt.FillDataRows() : void(); };
        followTree(wasPosted);
        rfRenderXHTML(m_renderer);
        if (m_args.pagesInBrowser())
            m_renderer.renderOtherPages();
        // A browser that has all the pages can add rows without asking, and needs a model for
        // them. There is none where rows can't be added simply: in a query, with groups or in a
        // read-only report.
        if (m_args.pagesInBrowser() && m_args.inputForm && !m_instance.isQueryMode &&
            m_instance.report->groups.empty() && !m_instance.report->settings.isReadOnly)
            writeSpareRow();
        // This comes after the bands because the context in it lists the open nodes, which addNode
        // collects during rendering.
        if (m_args.hasEvents())
            WriteControlCompletion();

        // The bands are written apart from this tree, so the holder stays empty; xhtmlPage uses
        // its address to tell it from the frame's other children.
        m_holder = &m_frame.addElement(m_args.fourGLWeb ? u"div" : u"form");
        if (!m_args.fourGLWeb)
            asDataForm(*m_holder, m_renderer.formName()).setAttribute(u"style", u"margin:0");
        // This sets the whole style attribute, so the margin from above is repeated.
        if (m_args.xmlWeb && !m_args.treeView) // the bands' rules say their order
            m_holder->setAttribute(u"style", u"margin:0;display:flex;flex-direction:column");
        m_frame.setAttribute(u"id", m_args.objectName + u"_rowframe");
        m_renderer.addGridLines(m_frame);
        if (hasControl() && m_args.rowFocusIndicator)
            WriteRowFocusIndicator();
    }

    // Nodes stay as the browser left them for as long as the page begins with the same row. Those that came since are
    // as the definition has them: a new row is seen.
    void followTree(bool wasPosted) {
        const RFPublishingSeries& last = m_publisher.lastSeries();
        RFPublishingSeries& next = m_publisher.series();
        const bool isKept = m_publisher.isFirstGeneration() ? wasPosted : last.treeStart == m_args.rows.first;
        next.treeNodes.clear();
        // The callback runs during the rendering, when this method has long returned. It therefore
        // copies isKept, while the others refer to objects held by the publisher and the posted
        // state.
        m_renderer.addNode = [this, isKept, &last, &next, &open = wasPosted ? m_posted.treeNodes : last.treeNodes](
                                 int node, int level, int firstRow) {
            next.treeStart = m_args.rows.first;
            const RFRow& row = m_instance.columns->primary.row(firstRow);
            next.nodeNumbers[{level, row.id}] = node;
            const auto before = last.nodeNumbers.find({level, row.id});
            const bool isKnown = isKept && (before != last.nodeNumbers.end() || !row.isNew());
            // Node numbers belong to one page and shift when groups come or go, so the list of
            // open nodes is asked for the node's former number. A node that was 3 and is now 4 is
            // open if the list has 3, and is then noted as 4.
            const int32_t number = before == last.nodeNumbers.end() ? node : before->second;
            const RFTree* tree = m_instance.report->tree.get();
            const auto* host = m_instance.states.find<RFHostSettings>();
            const bool isMarked = host && host->markedGroupHeaders.contains(node);
            // A marked header is open whatever the browser said. For an unknown node the
            // definition decides: with expandedLevels at 3, levels 0 and 1 are open and level 2 is
            // closed. Without a tree definition it is open.
            if (isMarked ||
                (isKnown ? std::ranges::count(open, number) > 0 : !tree || level < tree->expandedLevels - 1))
                next.treeNodes.push_back(node);
        };
    }

    // The client script
    void WriteClientControl() {
        // writeControl links the due files in the order of this list, so the user's file comes
        // ahead of those that are added later.
        if (const std::u16string& own = m_args.scriptFiles[size_t(RFScriptFile::user)]; !own.empty())
            script().dueFiles.push_back(own);
        script().WriteScriptFunction(m_control, u"CommonClass");
        script().sections.ExpandSection(m_control, u"ControlCreation");
        if (m_args.hasResourceCallback)
            m_control << m_args.objectName << u".oCVNETData = null;\r\n";
        script().WriteScriptFunction(m_control, u"RF_RightTrim");
        if (m_args.inputForm)
            script().writeClientColumns(m_control);
    }

    // New memory is most of what a long page costs, so it gets all of it at once. But one long text among the first
    // rows says nothing about the others.
    void makeRoom(int row) {
        // Acts once, when the 33rd row is about to come, and takes the average of the first 32
        // with a quarter added. If these took 64000 characters and the page has 1000 rows, 2000 *
        // 1000 * 5 / 4 = 2500000 are reserved. The limit is 67108864. Shorter pages, and calls
        // that step over that row, do without.
        constexpr int kSample = 32;
        constexpr size_t kMostRoom = 1 << 26;
        if (row != m_args.rows.first + kSample)
            return;
        for (RFMarkup* text : {&m_bands, &m_rows})
            text->reserve(std::min(text->view().size() / kSample * size_t(m_args.rows.end - m_args.rows.first) * 5 / 4,
                                   kMostRoom));
    }

    void writeClientRows(int first, int end) {
        // This comes before the test for events because m_bands grows without them too.
        makeRoom(first);
        for (int row = first; row < end && m_args.hasEvents(); ++row) {
            if (m_args.inputForm)
                script().WriteClientRow(m_rows, row);
            if (m_args.clientScriptable || (!m_args.inputForm && m_args.cvNetButtonRendering))
                script().WriteClientRowInfo(m_rows, row, m_args.inputForm);
        }
    }

    void writeSpareRow() {
        // The row exists until the end of this method, so both its band and its script have to be
        // written here.
        const SpareRow spare(*m_instance.report);
        if (spare.row() < 0)
            return;
        m_renderer.renderSpareRow(spare.row());
        RFMarkup row;
        script().WriteClientRow(row, spare.row());
        script().sections.ExpandSection(m_rows, u"ClientSideRowCreation");
        // The section leaves a string open, and the row's script goes into it from behind its
        // first bracket, escaped, before the quote closes it. If there were no bracket, npos + 1
        // is 0 and the whole text would go in.
        m_rows << RFScriptText{row.view().substr(row.view().find(u'(') + 1), 0} << u"\";\r\n";
    }

    // The script sends this back with its next request. For an object r from row 0, generation id
    // 17, count 2 and open nodes 1 and 4, it begins (r 0)(xsl 17 2 (tree 1 4) and goes on with the
    // changed rows and a last bracket.
    std::u16string BuildContext() {
        RFMarkup context;
        context << u'(' << m_args.objectName << u' ' << m_args.rows.first << u")(xsl " << m_publisher.generationId()
                << u' ' << m_publisher.generationCount() << u' ';
        if (m_args.treeView) {
            context << u"(tree";
            for (const int32_t node : m_publisher.series().treeNodes)
                context << u' ' << node;
            context << u')';
            if (!m_posted.selectedNode.empty())
                context << u"(SelectNode " << rfScriptIdentifier(m_posted.selectedNode) << u')';
            context << u' ';
        }
        rfAppendRowChanges(context, m_args);
        return rfJoined(context, u')');
    }

    void WriteControlCompletion() {
        const bool callsBack = m_args.pagingMethod == RFHtmlPaging::callback;
        // With XML a callback brings data alone, which relies on stylesheets that stay as they
        // are. When these are made anew each time, the page has to be posted. XHTML has no such
        // condition.
        const Text paging =
            m_args.pagesInBrowser() ? u"RF_PAGING_XMLCLIENTSIDE"
            : (m_args.xmlWeb ? callsBack && !m_args.regenerateStyleSheets : callsBack || m_args.pageCallbackRendering)
                ? u"RF_PAGING_CALLBACK"
                : u"RF_PAGING_POSTBACK";
        script().writeControlState(m_rows, true, paging);
        m_rows << m_args.objectName << u".pageRows = " << m_args.pageRows << u";\r\n";
        if (const RFTree* tree = m_instance.report->tree.get(); tree && tree->selectsNodeByMouse)
            m_rows << m_args.objectName << u".bSelectNodeByMouse = true;\r\n";
        script().writeControlInfo(m_rows, m_args.xmlWeb ? 2 : 1);
        script().writeContext(m_rows, BuildContext());
        script().sections.ExpandSection(m_rows, u"FormFieldAssign");
        script().sections.ExpandSection(m_rows, u"ControlCompletion",
                                        {.numbers = {m_args.rows.first, m_args.rows.end}});
    }

    // The script moves these to the current row.
    void WriteRowFocusIndicator() {
        const RFRowIndicator& indicator = m_instance.view.rowIndicator;
        const std::u16string id = m_args.objectName + u"_rowfocusindicator";
        const auto addBox = [&](Text part, Text style) -> ShrXmlNode& {
            ShrXmlNode& box = m_frame.addElement(u"div").setAttribute(u"id", rfJoined(id, u'_', part));
            return box.setAttribute(u"style", rfJoined(u"position:absolute;overflow:hidden;visibility:hidden;", style));
        };
        // A frame is four hidden boxes without size, each with a border on its own side, which the
        // script stretches around the row. Any other kind is one image in a wrapper and must have
        // a picture.
        if (indicator.kind == RFRowIndicator::Kind::frame) {
            for (const Text side : {u"left", u"top", u"right", u"bottom"})
                addBox(side, rfJoined(u"width:0;height:0;border-", side, u":1px dotted;"));
            return;
        }
        ShrXmlNode& image = addBox(u"wrapper", u"").addElement(u"img").setAttribute(u"id", id);
        image.setAttribute(u"src", rfPictureAddress(*indicator.picture)).setAttribute(u"alt", u"Focus");
    }

    // The parts of a page
    void writeScript(Text id, Text address, Text text = {}) {
        m_out << (id.empty() ? u"<script" : rfJoined(u"<script id=\"", id, u'"'));
        m_out << u" type=\"text/javascript\"";
        // A file is linked and ends the element at once, so the text counts only when there is no
        // address.
        if (!address.empty()) {
            m_out << rfJoined(u" src=\"", ShrXmlText(address), u"\"></script>\r\n");
            if (m_args.xmlWeb)
                m_args.tellHost(RF_WEB_SCRIPT_FILES, rfJoined(address, u'\n'));
            return;
        }
        m_out << u">/*<![CDATA[ */\r\n";
        // The closing mark of a CDATA section inside the script would end it early. A space
        // changes nothing for the script: a[b[0]]>1 becomes a[b[0]] >1.
        rfAppendRawText(m_out, replaced(text, u"]]>", u"]] >"));
        m_out << u"//]]></script>\r\n";
        m_args.tellHost(RF_WEB_SCRIPT, text);
    }

    void writeSubmitForm() {
        ShrXmlNode form(ShrXmlNode::Kind::element, u"form");
        form.setAttribute(u"name", m_args.objectName + u"_submitForm").setAttribute(u"method", u"POST");
        form.setAttribute(u"action", rfWebSelfLink(m_instance, kFirstRow)).setAttribute(u"style", u"margin:0");
        for (const auto& [name, value] : rfWebPostedFields(m_args, kFirstRow)) {
            ShrXmlNode& input = form.addElement(u"input").setAttribute(u"type", u"hidden");
            input.setAttribute(u"name", name).setAttribute(u"value", value);
        }
        rfAppendXhtml(m_out, form);
    }

    void writeControl() {
        if (!hasControl())
            return;
        // The files come first, because the control script that follows can use what they define.
        for (const std::u16string& address : script().dueFiles)
            writeScript({}, address);
        if (!m_args.fourGLWeb)
            writeSubmitForm();
        if (m_args.usesResourceCallback)
            writeScript({}, {}, m_control.view());
        else
            writeScript({}, m_publisher.publish(Kind::controlScript, fileText(m_control.view()), false));
    }

    void writeRowsScript() {
        const std::u16string id = m_args.objectName + u"_rowscript";
        // m_rows has to be complete by now: rows, spare row and the completion of the control are
        // all in it.
        if (!m_args.hasEvents())
            return;
        if (m_args.xmlInline || m_args.usesResourceCallback)
            writeScript(id, {}, m_rows.view());
        else
            writeScript(id, m_publisher.publish(Kind::rowsScript, fileText(m_rows.view()), true));
    }

    // Makes the bytes of the CSS files, with CR LF for each LF; a last line without an end stays
    // so. Both writeRules and browserHasStyleSheets call it, and the comparison with published
    // files works because equal rules give equal bytes.
    std::array<std::string, 2> ruleFiles() const {
        std::string text;
        const std::string rules = fileText(m_rules);
        text.reserve(rules.size() + size_t(std::ranges::count(rules, '\n')));
        for (std::string_view rest = rules; !rest.empty();) {
            const size_t end = std::min(rest.find('\n'), rest.size());
            text += rest.substr(0, end);
            text += end < rest.size() ? "\r\n" : "";
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
        const size_t cut = rfCssSplitPoint(text);
        if (cut == text.size())
            return {std::move(text), ""};
        // Each file is read by itself, so the second one repeats the three bytes of the encoding
        // mark.
        const bool hasMark = text.starts_with('\xEF');
        return {text.substr(0, cut), text.substr(0, hasMark ? 3 : 0) + text.substr(cut)};
    }

    void writeStyleBlocks() {
        constexpr size_t kLargestBlock = 150'000;
        // Two hyphens are not allowed inside a markup comment, and the rules are placed in one.
        // The second hyphen becomes its CSS escape, whose space ends it, so the rule still means
        // the same.
        const std::u16string rules = replaced(replaced(m_rules, u"--", u"-\\2d "), u"--", u"-\\2d ");
        for (Text rest = rules; !rest.empty();) {
            // Blocks end behind a line, so that no rule line is torn apart. The search begins at
            // index 149999, which makes a block 150000 characters at most, line end included. If
            // no line ends before that, the whole rest becomes one block.
            const size_t cut = rest.size() <= kLargestBlock ? rest.npos : rest.rfind(u'\n', kLargestBlock - 1);
            const Text block = rest.substr(0, cut == rest.npos ? cut : cut + 1);
            m_out << rfJoined(u"<style id=\"", m_args.objectName, u"_stylesheet\" type=\"text/css\"><!--\n");
            rfAppendRawText(m_out, block);
            m_out << u"--></style>\r\n";
            rest.remove_prefix(block.size());
        }
        // The host gets the rules in one piece and without the escapes, which only the comment in
        // the page needs.
        m_args.tellHost(RF_WEB_STYLES, m_rules);
    }

    void writeRules() {
        if (hasInlineRules())
            return writeStyleBlocks();
        const std::array<std::string, 2> files = ruleFiles();
        for (size_t file = 0; file < (files[1].empty() ? 1u : 2u); ++file) {
            const std::u16string address =
                m_publisher.publish(file ? Kind::secondCss : Kind::css, files[file], m_args.regenerateStyleSheets);
            m_out << rfJoined(u"<link id=\"", m_args.objectName, Text(file ? u"_stylesheet1" : u"_stylesheet"),
                              u"\" rel=\"Stylesheet\" href=\"", ShrXmlText(address),
                              u"\" type=\"text/css\" media=\"all\" />\r\n");
        }
    }

    // The last div closes the one that the page opened first: the root or the frame in XHTML, the
    // positioned one in XML.
    std::u16string finish() {
        if (m_renderer.hasCalendar() && hasControl())
            m_out << rfJoined(
                u"<iframe src=\"javascript:false;\" style=\"display:none;position:absolute;width:172px;"
                u"height:182px;z-index:32767;\" id=\"",
                m_args.objectName,
                u"_calFrame\" marginheight=\"0\" marginwidth=\"0\" noresize=\"noresize\" frameborder=\"0\" "
                u"scrolling=\"no\" onblur=\"{this.style.display='none';}\"></iframe>\r\n");
        return (m_out << u"</div>").release();
    }

    // The three kinds of answer
    std::u16string xhtmlPage() {
        m_frame.setAttribute(u"style", m_renderer.frameStyle());
        const bool hasOwnRoot = m_args.clientCallbackable; // a host exchanges what is in it
        if (hasOwnRoot)
            m_out << rfJoined(u"<div id=\"", m_args.objectName, u"\">");
        else
            rfAppendStartTag(m_out, m_frame);
        writeRules();
        writeControl();
        if (hasOwnRoot)
            rfAppendStartTag(m_out, m_frame);
        rfAppendStartTag(m_out, *m_holder);
        // Releasing the text empties m_out, which then collects what follows the bands.
        const std::u16string head = m_out.release();
        m_out << u"</" << m_holder->name << u'>';
        for (const ShrXmlNode& child : m_frame.children)
            if (&child != m_holder)
                rfAppendXhtml(m_out, child);
        m_out << (hasOwnRoot ? u"</div>\r\n" : u"\r\n");
        writeRowsScript();
        // The bands are by far the longest part: the others join them.
        const std::u16string tail = finish();
        // With room for all three parts, the bands move up once for the head and the tail is added
        // behind them, without another copy of the long text.
        m_bands.reserve(head.size() + m_bands.view().size() + tail.size());
        std::u16string page = m_bands.release();
        page.insert(0, head).append(tail);
        return page;
    }

    std::u16string xmlPage() {
        m_out << u"<div style=\"position:relative\">"; // the foreground is placed in it
        writeRules();
        writeControl();
        writeRowsScript();
        // The stylesheet is published before the data because the data document names its address.
        const std::u16string stylesheet = m_publisher.publish(Kind::xsl, m_stylesheet, m_args.regenerateStyleSheets);
        const bool isInline = m_args.xmlInline && !m_args.xslFlavourOld;
        const std::u16string rows = isInline
                                        ? ShrFromUtf8(m_xslt.GetDataDocumentText(stylesheet))
                                        : m_publisher.publish(Kind::data, m_xslt.GetDataDocumentText(stylesheet), true);
        if (!m_args.hasEvents()) { // it takes script all the same to transform
            RFMarkup least;
            script().WriteScriptFunction(least, u"CommonClass");
            for (const std::u16string& address : script().dueFiles)
                writeScript({}, address);
            writeScript({}, {}, (least << u"var " << m_args.objectName << u" = null;\r\n").view());
        }
        // An ampersand in the page could be read as the start of an entity, so it becomes an octal
        // escape in the script string. This comes after the general escaping, which would
        // otherwise double its backslash.
        const auto inScript = [](Text text) { return replaced(rfJoined(RFScriptText{text, 0}), u"&", u"\\046"); };
        // The old flavour comes first and has no inline form, as isInline is false for it. For the
        // others, the inline sections take the data itself where the plain ones take its address.
        const Text section = m_args.xslFlavourOld    ? u"TransformMSXML25"
                             : m_args.hasMozillaXslt ? (isInline ? u"TransformInlineMozilla" : u"TransformMozilla")
                                                     : (isInline ? u"TransformInlineMSXML40" : u"TransformMSXML40");
        RFMarkup transform;
        script().sections.ExpandSection(transform, section,
                                        {.numbers = {m_args.treeView ? int(m_instance.report->groups.size()) + 1 : 0},
                                         .a = inScript(stylesheet),
                                         .b = inScript(rows),
                                         .d = m_args.clientObjectId});
        m_out << transform.view();
        if (m_args.hasListener())
            m_args.tellHost(RF_WEB_SCRIPT, deferredTransform(transform.view()));
        m_out << m_xslt.GetFragmentText();
        return finish();
    }

    // In one line, without the elements, a moment after the host has placed the page.
    static std::u16string deferredTransform(Text section) {
        constexpr Text kScript = u"<script language=\"JavaScript\">", kEnd = u"</script>";
        const size_t start = section.find(kScript) + kScript.size();
        std::u16string script(section.substr(start, section.rfind(kEnd) - start));
        std::erase_if(script, [](char16_t c) { return c == u'\r' || c == u'\n'; });
        return rfJoined(u"window.setTimeout(", RFScriptText{rfJoined(u"CV_ShowMask();", script, u";CV_HideMask();")},
                        u", 200);");
    }

    // Compares by content, so a changed rule or layout shows. Stylesheets that are made anew each
    // time never count as present.
    bool browserHasStyleSheets() const {
        const std::array<std::string, 2> files = ruleFiles();
        return !m_args.regenerateStyleSheets && m_publisher.hasPublished(Kind::xsl, m_stylesheet) &&
               m_publisher.hasPublished(Kind::css, files[0]) &&
               (files[1].empty() || m_publisher.hasPublished(Kind::secondCss, files[1]));
    }

    std::u16string dataAlone() {
        writeRules(); // they stay published
        // There is no page around this answer to hold a script, so the rows' script travels inside
        // the data document.
        return ShrFromUtf8(
            m_xslt.GetDataDocumentText(m_publisher.publish(Kind::xsl, m_stylesheet, false), m_rows.view()));
    }

    // The order of these members is the order of construction: the locale is in force before the
    // arguments are read, and the publisher, the writers and the renderer each need the arguments.
    RFInstance& m_instance;
    const RFOutputLocale m_locale; // of the script too
    RFXHTMLGenArgs m_args;
    RFPublisher m_publisher;
    RFWebGenState& m_posted;
    RFCSSWriter m_css;
    RFXSLTWriter m_xslt;
    RFXHTMLRenderer m_renderer;

    ShrXmlNode m_frame{ShrXmlNode::Kind::element, u"div"};
    ShrXmlNode* m_holder = nullptr; // of the bands
    // m_control has the script that creates the control, m_rows that of the rows and the
    // completion, m_bands the XHTML of the bands, and m_out the page around them.
    RFMarkup m_control, m_rows, m_bands, m_out;
    std::u16string m_rules;
    std::string m_stylesheet;
};

template <bool AsXml>
constexpr RFAttributeCodec kPage = {nullptr,
                                    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
                                        const auto& report = *rfattribute::ownerAs<RFRowframe>(member);
                                        // A page that could not be published is answered with an
                                        // exclamation mark, which tells it from the empty answer
                                        // of a report with nothing to render.
                                        if (const auto page = rfGenerateXHTML(report, AsXml))
                                            context.answerText(*page);
                                        else
                                            context.answer += u'!';
                                    },
                                    nullptr};

} // namespace

// Rendering evaluates expressions, and one of these could ask for the page again. Such a request
// gets an empty text instead of a second generation inside the first.
std::optional<std::u16string> rfGenerateXHTML(const RFRowframe& report, bool asXml) {
    if (RFWebPaging::of(report.instance) || rfIsAskedByExpression(report.instance))
        return u"";
    return Page(report.instance, asXml).generate();
}

std::span<const RFAttribute> rfXhtmlAnswers() {
    // Static, because the span that is returned only points to the array.
    static constexpr RFAttribute kAnswers[] = {custom(u"data.xhtml", kPage<false>).answersOnly(),
                                               custom(u"data.xmlweb", kPage<true>).answersOnly()};
    return kAnswers;
}

std::optional<RFBuiltTemplate> rfBuildXHTMLTemplateText(RFRowframe& report) {
    // These tests come before a row is inserted, so a report that gives no template is left as it
    // was.
    bool hasObjects = false;
    report.forEachBand([&](const RFBand& band) { hasObjects |= !band.objects.empty(); });
    if (!hasObjects || RFWebPaging::of(report.instance) ||
        !RFXHTMLGenArgs(report.instance, Purpose::exportTemplate).canBeRendered())
        return std::nullopt;
    // An empty report gets a row for the time of the rendering, so that its detail band can be
    // rendered. It goes when this function returns; a report with rows is not touched.
    std::optional<SpareRow> spare;
    if (report.RowCount() == 0)
        spare.emplace(report);
    // Built anew rather than kept from the test above, because the report may have gained a row
    // since.
    RFXHTMLGenArgs args(report.instance, Purpose::exportTemplate);
    args.nameClient(0);
    rfArrangeObjects(report);

    ShrXmlNode form(ShrXmlNode::Kind::element, u"form");
    RFCSSWriter css(args.browser, false);
    // The callback gets a reference to a band that the renderer owns, so the form takes a copy.
    RFXHTMLRenderer renderer(args, css, [&](ShrXmlNode& band, const RFXSLTBand&) { form.addCopy(band); });
    rfRenderXHTML(renderer);
    // The rules are complete only after the rendering, which adds to them.
    RFBuiltTemplate built{{}, css.documentText()};
    RFMarkup document;
    rfAppendXhtml(document, asDataForm(form, args.clientObjectId + u"_dataForm"));
    built.document = document.release();
    return built;
}
