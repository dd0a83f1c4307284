// Web pages beside a loop that formats, escapes and appends the same values; posted changes beside searches.
#include "bench/ratio.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/search.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/html/html_pages.h"
#include "rf/output/web/markup.h"
#include "rf/output/web/posts/web_actions.h"
#include "rf/output/xhtml/xhtml_pages.h"
#include "runtime/text/text.h"

#include <libxml/parser.h>

#include <filesystem>
#include <unistd.h>

namespace {

// Times three kinds of web output and input on one sort of report, which orders() fills in memory
// without a database. The request string given to orders() sets the properties in which the cases
// differ. HTML pages run against a bare loop over the same values, published XHTML or XML against
// libxml2 reparsing a page, and a posted batch of changes against one fruitless search. The
// formats stand in column order and serve both the report definition and the bare loop, so a new
// column needs an entry here.
constexpr std::u16string_view kFormats[] = {u"[general]", u"[general]", u"[general]",
                                            u"#,##0.00",  u"0.0",       u"yyyy-mm-dd"};

// The caller owns the finished instance. Rows go straight into the primary buffer, then the
// runtime is initialised, and the request is applied last.
std::unique_ptr<RFInstance> orders(int rows, std::u16string_view request) {
    std::u16string error, text = uR"(release 25; rowframe(units=2) detail(height=200)
        table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(40) update=yes name=name dbname="name")
          column=(type=char(20) name=city dbname="city") column=(type=decimal(2) name=price dbname="price")
          column=(type=number name=weight dbname="weight") column=(type=date name=due dbname="due")
          retrieve="select * from orders" update="orders"))";
    for (int column = 0; const std::u16string_view format : kFormats) {
        // The fourth format, at index 3, gives id=4, tabsequence=40 and x="3000" with "#,##0.00".
        // Ids count from 1 while the array counts from 0.
        text += rfJoined(u" column(band=detail id=", column + 1, u" tabsequence=", column * 10 + 10, u" x=\"",
                         column * 1000,
                         u"\" y=\"0\" width=\"1000\" height=\"180\" font.face=\"Arial\" font.height=\"-9\" format=\"",
                         format, u"\")");
        ++column;
    }
    auto instance = rfCompile(rfExtensions(), text, error);
    RFDataBuffer& buffer = instance->columns->primary;
    for (int row = 0; row < rows; ++row) {
        // PutItem takes rows from 0 and columns from 1. The id equals the row index, and replay
        // relies on that to name rows that exist.
        buffer.PutItem(row, 1, RFValueView::ofLong(row));
        // The ampersand makes sure that both sides have something to escape in every row.
        buffer.PutItem(row, 2, RFValueView::ofText(u"Smith & Sons " + ShrIntegerText(row)));
        buffer.PutItem(row, 3, RFValueView::ofText(u"Springfield"));
        buffer.PutItem(row, 4, RFValueView::ofNumber(row * 1.25));
        buffer.PutItem(row, 5, RFValueView::ofNumber(row * 0.37));
        // Row 100 gets month 1 + 4 and day 1 + 16, so 2024-05-17. Days stay within 1 to 28 and are
        // valid in every month.
        buffer.PutItem(row, 6,
                       RFValueView::ofDateTime(RFDateTime::date(2024, 1 + row % 12, 1 + row % 28), RFValueType::date));
    }
    instance->isDataStore = true;
    instance->report->InitRuntime();
    rfInstanceModify(*instance, request);
    return instance;
}

// Does the least work that a page of these values needs: format, escape, append. It uses the
// instance's own formatter, so the difference to the generated page lies outside the formatting
// rules.
std::u16string bareValues(RFInstance& instance) {
    const RFDataBuffer& rows = instance.columns->primary;
    std::u16string page, value;
    for (int row = 0; row < rows.rowCount(); ++row) {
        for (int column = 1; column <= int(std::size(kFormats)); ++column) {
            instance.formats.format(kFormats[column - 1], rows.item(row, column), value);
            page += u"<TD>";
            // Only & and < need replacing in element text: "Smith & Sons 3" becomes "Smith &amp;
            // Sons 3".
            for (const char16_t c : value)
                c == u'&' ? page += u"&amp;" : c == u'<' ? page += u"&lt;" : page += c;
            page += u"</TD>";
        }
    }
    return page;
}

void page(benchmark::State& state, std::u16string_view request) {
    const auto instance = orders(int(state.range(0)), request);
    compareWithYardstick(
        state, [&] { benchmark::DoNotOptimize(rfGenerateHTMLPage(*instance->report)); },
        [&] { benchmark::DoNotOptimize(bareValues(*instance)); });
    // Generates the page once more, outside the timing, and divides its UTF-16 length by the
    // number of rows.
    state.counters["letters_per_row"] = double(rfGenerateHTMLPage(*instance->report).size()) / double(state.range(0));
}
BENCHMARK_CAPTURE(page, table, u"rowframe.htmlgen.displayonly=yes")->Arg(5000)->Arg(50000)->Iterations(7);
BENCHMARK_CAPTURE(page, saved, u"rowframe.htmlgen.displayonly=yes rowframe.htmlgen.htmlversion='4.0'")
    ->Arg(5000)
    ->Arg(50000)
    ->Iterations(7);
// As the example host answers a visitor: the script is a file.
BENCHMARK_CAPTURE(
    page, form,
    u"rowframe.htmlrf=yes rowframe.htmlgen.browser='Mozilla/5.0 (X11)' rowframe.htmlgen.commonjsfile='a.js' "
    u"rowframe.htmlgen.datejsfile='a.js' rowframe.htmlgen.numberjsfile='a.js' "
    u"rowframe.htmlgen.stringjsfile='a.js'")
    ->Arg(15)
    ->Iterations(200);
BENCHMARK_CAPTURE(page, live, u"rowframe.htmlrf=yes rowframe.htmlgen.browser='Mozilla/5.0 (X11)'")
    ->Arg(5000)
    ->Arg(50000)
    ->Iterations(7);

// With all its files. The yardstick is libxml2 parsing and writing the XHTML page.
void published(benchmark::State& state, bool asXml) {
    // The process id keeps the files of two runs at the same time apart.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("bench_web" + std::to_string(getpid()));
    std::u16string request = u"rowframe.xhtmlgen.browser='Mozilla/5.0 (X11)'";
    // Each kind adds two properties; css, for example, sets rowframe.cssgen.resourcebase and
    // rowframe.cssgen.publishpath. All four kinds publish into the same folder.
    for (const std::u16string_view kind : {u"css", u"js", u"xml", u"xslt"})
        request += rfJoined(u" rowframe.", kind, u"gen.resourcebase='/' rowframe.", kind, u"gen.publishpath='",
                            ShrFromUtf8(folder.native()), u'\'');
    const auto instance = orders(int(state.range(0)), request);
    // Made once before the timing, and with false even when asXml is true, so both cases are
    // measured against the same XHTML. value() throws if no page came.
    const std::string page = ShrToUtf8(rfGenerateXHTML(*instance->report, false).value());
    compareWithYardstick(
        state, [&] { benchmark::DoNotOptimize(rfGenerateXHTML(*instance->report, asXml).value()); },
        [&] {
            xmlDoc* document = xmlReadMemory(page.data(), int(page.size()), nullptr, "UTF-8", XML_PARSE_NONET);
            // libxml2 allocates this buffer, so xmlFree has to release it. The length stays 0 when
            // the page could not be parsed, which is how the check below notices.
            xmlChar* written = nullptr;
            int length = 0;
            xmlDocDumpMemory(document, &written, &length);
            if (length == 0)
                state.SkipWithError("the page is not well-formed");
            xmlFree(written);
            xmlFreeDoc(document);
        });
    std::filesystem::remove_all(folder);
}
BENCHMARK_CAPTURE(published, xhtml, false)->Arg(500)->Arg(5000)->Iterations(7);
BENCHMARK_CAPTURE(published, xml, true)->Arg(500)->Arg(5000)->Iterations(7);

// No posted number is that of its row. The yardstick is one search through all rows.
void replay(benchmark::State& state) {
    constexpr int kRows = 100'000, kChanges = 1000;
    const auto instance = orders(kRows, u"rowframe.htmlrf=yes");
    std::u16string context = u"(htmlrf 0)(7 )(";
    // Change 3 names id 3 * 100 + 1 = 301, and the last one 99901, so the changes are spread
    // evenly over the rows. Starting at 1 avoids id 0, which belongs to row index 0.
    for (int change = 0; change < kChanges; ++change)
        context += rfJoined(u"(ModifyRow 0 ((1 0 '", change * (kRows / kChanges) + 1, u"')) ((2 0 'Other')))");
    context += u')';
    // Each pass posts the same text to the same instance. That works because only the name is
    // changed and the ids used to find the rows stay. The search asks for id -1, which no row has,
    // so it cannot stop early.
    compareWithYardstick(
        state,
        [&] {
            if (rfPerformWebAction(*instance->report, u"", context) != 0)
                state.SkipWithError("the changes were refused");
        },
        [&] { benchmark::DoNotOptimize(rfFindRow(*instance, u"id.original = -1", 1, kRows)); });
}
BENCHMARK(replay)->Iterations(7);

} // namespace

BENCHMARK_MAIN();
