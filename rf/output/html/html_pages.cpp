/*
 * Answers every request for a report as HTML: a page or table as text, a saved file, a form for
 * the host, or the child report of a drop-down column. Each way in fills an RFHTMLGenArgs, changes
 * the settings that differ for it, and ends in render, directly or through WriteHTMLPage. There a
 * report without a layout becomes a plain table of values, while for the others rendererFor picks
 * one of three renderers and a driver runs it over the rows. Markup is appended to the caller's
 * string, so whatever stands there already comes first. When a file is saved, the renderer also
 * gets an RFPageFile that takes pieces of the body while rows are still being written.
 */
#include "rf/output/html/html_pages.h"

#include "include/rowframe.h"
#include "platform/files.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/bands/file_language.h"
#include "rf/output/html/positioned_renderer.h"
#include "rf/output/html/table_renderer.h"
#include "rf/output/web/page_file.h"
#include "runtime/log.h"

#include "runtime/text/text.h"

#include <algorithm>
#include <filesystem>

namespace {

bool canBeLaidOut(const RFHTMLGenArgs& args) {
    // A live page counts as having objects even when its bands are empty, so it still gets its
    // frame and scripts. Any other report needs an object in at least one band, or render falls
    // back to the plain table of values.
    bool hasObjects = args.isLive;
    args.instance->report->forEachBand([&](const RFBand& band) { hasObjects |= !band.objects.empty(); });
    return hasObjects && args.instance->presentation != RFPresentation::composite && args.hasLayout();
}

// The graph of a graph report, or of a grid that has nothing else, stands in no band of rows.
bool isAllGraph(const RFInstance& instance) {
    if (instance.presentation == RFPresentation::graph)
        return true;
    // The count covers the whole report, so a grid with a graph and one column gives 2 and is
    // written as a grid.
    size_t count = 0;
    instance.report->forEachObject([&](RFGob&) { ++count; });
    const auto& layer = instance.report->foreground;
    return rfIsGrid(instance.presentation) && count == 1 && layer && !layer->objects.empty() &&
           layer->objects.front()->kind == RFObjectKind::graph;
}

// A grid is a table, unless the host has its own resources and wants a live page or the layers, for which a table
// has no place.
std::unique_ptr<RFHTMLRenderer> rendererFor(RFHTMLGenArgs args, const RFSGMLTableRenderer::Options& columns = {}) {
    // With gridStyle off and isLevel4 on, the grid test below fails and the positioned test
    // succeeds, so a graph ends in the positioned renderer whatever the definition asked for.
    if (isAllGraph(*args.instance)) {
        args.renderBackground = args.renderForeground = args.isLevel4 = args.hasStyleSheet = true;
        args.gridStyle = false;
    }
    // An open grid is written as any other table when its title stands over all columns, or no host wants its cells.
    const bool isOpen = args.isLevel4 && rfIsOpenGrid(*args.instance);
    const RFBand* const title = args.instance->report->foreground.get();
    const bool hasTitle = isOpen && title && !title->objects.empty();
    if (args.gridStyle && !args.hasResourceCallback && !hasTitle && RFHTMLGridRenderer::suits(args))
        return std::make_unique<RFHTMLGridRenderer>(std::move(args));
    // isOpen implies isLevel4, so clearing gridStyle here is enough to reach the positioned
    // renderer. The foreground is switched on because the title of an open grid stands there.
    if (isOpen) {
        args.gridStyle = false;
        args.renderForeground = true;
    }
    const bool needsPlaces = args.isLive || args.childRendering || (args.renderBackground && args.renderForeground);
    if (args.isLevel4 && (!args.gridStyle || (args.hasResourceCallback && needsPlaces)))
        return std::make_unique<RFHTMLAbsPositionRenderer>(std::move(args));
    // Of the three renderers this is the one that receives the column range of a form request.
    return std::make_unique<RFHTMLTableRenderer>(std::move(args), columns);
}

// Names and values of all columns: for reports whose objects do not lie in bands.
void rfHtmlWriteColumnNameRow(const RFInstance& instance, std::u16string& output) {
    const RFColumnTable& table = *instance.columns;
    RFMarkup out;
    out << u"<TABLE BORDER>\r\n";
    // Row 0 stands for the headings and data rows count from 1 to rowCount() inclusive. A report
    // without rows therefore still gets its heading line.
    for (int row = 0; row <= table.primary.rowCount(); ++row) {
        out << u"<TR>";
        for (int column = 1; column < table.count(); ++column) {
            const RFColumnDef& definition = table.columns[size_t(column)];
            // A column without a name is headed by the last part of its database name:
            // "staff.dept.id" gives "id". Without a dot rfind returns npos, and npos + 1 wraps to
            // 0, so the whole name is used.
            const std::u16string& source = definition.databaseName;
            // Columns can lack an object on the layout, hence the null test. The check runs for
            // the heading row as well as for data rows, so a column that is skipped loses both and
            // the cells stay under their headings.
            const bool isPassword = definition.object && definition.object->edit.has(RFEditOption::password);
            if (definition.isDeleted() || isPassword)
                continue;
            if (row > 0)
                out << u"<TD>" << RFElementText{rfTableGetItemString(table, {0, row, column}).value} << u"</TD>";
            else
                out << u"<TH>"
                    << RFElementText{definition.name.empty() ? source.substr(source.rfind(u'.') + 1) : definition.name}
                    << u"</TH>";
        }
        out << u"</TR>\r\n";
    }
    output += (out << u"</TABLE>\r\n").view();
}

void warnOfWhatIsLeftOut(const RFHTMLGenArgs& args) {
    if (!canBeLaidOut(args))
        return ShrLog(ShrLogSeverity::warning,
                      u"This kind of report has no layout in HTML: only its values are written.");
    struct Kind {
        std::u16string_view name;
        std::initializer_list<RFObjectKind> kinds;
        bool isWritten = false;
    };
    using enum RFObjectKind;
    // Kinds keep isWritten false unless a third value is given, as for graphs, whose warning
    // depends on renderGraph.
    const Kind kKinds[] = {{u"Nested reports", {report}},
                           {u"Ellipses and round rectangles", {ellipse, roundRectangle}},
                           {u"Embedded objects", {ole, tableBlob, custom}},
                           {u"Ink pictures", {inkPicture}},
                           {u"Graphs", {graph}, args.renderGraph}};
    for (const Kind& kind : kKinds) {
        // One warning is logged for a kind however many objects use it: three ellipses and a round
        // rectangle give a single line.
        bool isUsed = false;
        args.instance->report->forEachObject(
            [&](const RFGob& object) { isUsed |= std::ranges::find(kind.kinds, object.kind) != kind.kinds.end(); });
        if (isUsed && !kind.isWritten)
            ShrLog(ShrLogSeverity::warning, rfJoined(kind.name, u" are left out of an HTML page."));
    }
}

// Gives the height of the content.
int render(RFHTMLGenArgs args, std::u16string& output, const RFSGMLTableRenderer::Options& columns = {}) {
    RFInstance& instance = *args.instance;
    if (RFWebPaging::of(instance)) // an expression of the page asks for the page itself
        return 0;
    warnOfWhatIsLeftOut(args);
    // The height is 0 here, which callers read as known to the browser alone. The DIV is opened
    // and closed under the same test of the title, so the two must change together.
    if (!canBeLaidOut(args)) {
        if (!args.title.empty())
            output += rfJoined(u"<DIV ROLE=main><H1>", RFElementText{args.title}, u"</H1>\r\n");
        rfHtmlWriteColumnNameRow(instance, output);
        output += args.title.empty() ? u"" : u"</DIV>";
        return 0;
    }
    rfArrangeObjects(*instance.report);
    // args is moved away in the next statement, so anything needed from it must be read before.
    // The instance reference stays good, since it does not point into args.
    const int rowsPerPage = args.isLive ? rfWebPageStep(instance) : 0;
    const std::unique_ptr<RFHTMLRenderer> renderer = rendererFor(std::move(args), columns);
    // This also stores the range in the renderer, whose forms, scripts and memory estimate use it
    // later, so it must come before Render.
    const RFRenderedRows rows = renderer->GetRowRange();
    // The object has a name so that it lives until the function returns and covers both the
    // rendering and the question for the height.
    const RFWritingPage writing(instance, rows.first, rows.end, rowsPerPage);
    RFRenderDriver(*renderer, instance).Render(output);
    return renderer->GetContentHeight();
}

void WriteHTMLPage(RFInstance& instance, bool isTable, bool mayHaveTitle, std::u16string& output,
                   RFPageFile* file = nullptr, std::u16string_view titleOfFile = {}) {
    RFHTMLGenArgs args(instance);
    args.file = file;
    // A table drops these three even when the definition sets them.
    if (isTable)
        args.isLive = args.inputForm = args.isSpoken = false;
    if (!rfMayWriteRows(instance))
        return;
    // A title given by the save-as code wins over the document name of the print settings.
    const std::u16string_view title = titleOfFile.empty() ? instance.report->settings.print.documentName : titleOfFile;
    if (!args.isLive && mayHaveTitle)
        output += rfJoined(u"<title>", RFAttributeText{title}, u"</title>\r\n");
    // Requests for text pass no titleOfFile, so they can get a title element but no title in args,
    // and hence no H1 from render.
    if (!args.isLive)
        args.title = titleOfFile;
    render(std::move(args), output);
}

} // namespace

std::u16string rfGenerateHTMLPage(const RFRowframe& report) {
    std::u16string page;
    WriteHTMLPage(report.instance, false, true, page);
    return page;
}

std::u16string rfGenerateHTMLTable(const RFRowframe& report) {
    std::u16string page;
    WriteHTMLPage(report.instance, true, true, page);
    return page;
}

std::span<const RFAttribute> rfHtmlAnswers() {
    // The array is static, so the span stays valid after the return.
    static constexpr RFAttribute kAnswers[] = {
        answer<rfGenerateHTMLPage>(u"data.html"),
        answer<rfGenerateHTMLTable>(u"data.htmltable"),
        answer<rfGenerateHTMLTable>(u"htmltable.stylesheet").unlisted(),
    };
    return kAnswers;
}

int rfSaveAsHTMLFile(RFRowframe& report, const RFSaveAsInfo& info) {
    const bool isPage = info.format == RF_SAVE_HTML_PAGE;
    CVOutputFile file(info.file);
    if (!file.isOpen())
        return RF_FAILED;
    std::u16string text = isPage ? u"<HTML>\n<BODY>\n" : u"", title;
    // Only a page for display gets a language and a title. Hosts process the others further, and know their text.
    if (isPage && report.output->htmlGen->runtime.displayOnly) {
        text = rfJoined(u"<HTML LANG=\"", ShrFromUtf8(rfFileLanguage(report.instance)),
                        rfRunsFromRight(report.instance) ? u"\" DIR=RTL>\n<BODY>\n" : u"\">\n<BODY>\n");
        // Without a document name the file name serves, less folder and extension:
        // "out/sales.html" gives "sales".
        title = report.settings.print.documentName;
        if (title.empty())
            title = ShrFromUtf8(std::filesystem::path(ShrToUtf8(info.file)).stem().string());
    }
    if (isPage && info.encoding == ShrEncoding::utf8) // browsers would take it for a code page
        text += u"<meta charset=\"utf-8\">\n";
    // A title is set only in the branch for display above, so here and at the note on missing rows
    // a filled title also means a page for display.
    if (!title.empty())
        text += u"<meta name=viewport content=\"width=device-width,initial-scale=1\">\n";
    RFPageFile page(file, info.encoding);
    WriteHTMLPage(report.instance, !isPage, isPage, text, &page, title);
    if (const std::u16string note = title.empty() ? u"" : rfMissingRowsNote(report.instance); !note.empty())
        text += rfJoined(u"<P STYLE=\"color:#c00000; font:9pt Arial, sans-serif\">", RFElementText{note}, u"</P>");
    text += isPage ? u"\n</BODY>\n</HTML>\n" : u"";
    page.write(text);
    // The order matters: a page with a failed write is not committed. Success gives the row count,
    // which is 0 for an empty report, so callers must compare with RF_FAILED.
    return page.isSound() && file.commit() ? report.RowCount() : RF_FAILED;
}

std::optional<std::u16string> rfGenerateHTMLFormText(RFRowframe& report, const RFHTMLFormRequest& request) {
    RFHTMLGenArgs args(report.instance);
    args.isLive = args.renderGraph = false;
    args.inputForm = true;
    args.formAction = request.action;
    // Request rows count from 1 and the renderer's from 0, with an end that is not included. Rows
    // 3 to 5 become first 2 and end 5. A first row of 0 gives -1, which GetRowRange raises to 0,
    // and an end of -1 means no limit.
    args.formFirstRow = std::max(request.firstRow, 0) - 1;
    args.formEndRow = request.lastRow < 1 ? -1 : request.lastRow;
    // Tested before render, which would otherwise answer with a plain table of values that has no
    // fields.
    if (!canBeLaidOut(args))
        return std::nullopt;
    std::u16string form;
    render(std::move(args), form,
           {std::max(request.firstColumn, 0), request.lastColumn < 1 ? INT_MAX : request.lastColumn});
    return form;
}

// The child is written for its parent's browser and host.
RFRenderedChild rfRenderDropDownHTML(const RFHTMLGenArgs& parent, RFInstance& child, std::u16string_view usualName) {
    RFHTMLGenArgs args(child);
    if (!child.report->output->htmlGen->objectName)
        args.objectName = usualName;
    args.browser = parent.browser;
    args.hasStyleSheet = parent.hasStyleSheet;
    args.isLevel4 = parent.isLevel4;
    args.hasResourceCallback = parent.hasResourceCallback;
    args.standardCompliant = parent.standardCompliant;
    // A child takes no input and runs no live page of its own. childRendering still makes its
    // bands carry element ids.
    args.isLive = args.inputForm = false;
    args.childRendering = true;
    // The name is copied before args is moved into render.
    RFRenderedChild rendered{.name = args.objectName};
    rendered.heightInPixels = render(std::move(args), rendered.markup);
    return rendered;
}

std::optional<std::u16string> rfGenerateHTMLFragment(RFRowframe& report, std::u16string_view name) {
    // A dynamic_cast of null gives null, so an unknown name and an object that is no column both
    // end in the empty answer below.
    const auto* column = dynamic_cast<const RFColumnGob*>(report.FindObjectByName(ShrLower(name)));
    const RFDropDownReport* list = column ? RFDropDownReport::of(report.instance, *column) : nullptr;
    if (!list)
        return std::nullopt;
    const RFHTMLGenArgs parent(report.instance);
    return rfRenderDropDownHTML(parent, list->child(), parent.objectName + u'_' + rfScriptIdentifier(column->name))
        .markup;
}
