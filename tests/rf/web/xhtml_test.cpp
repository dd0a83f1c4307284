// The files of XHTML and XML pages, and export templates. tests/web/xhtml.py has what browsers make of them.
#include "platform/files.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/xhtml/css_writer.h"
#include "rf/output/xhtml/elements.h"
#include "rf/output/xhtml/xhtml_pages.h"
#include "rf/storage/report_file.h"
#include "tests/rf/web/web_report.h"

#include <filesystem>
#include <regex>
#include <set>

using testing::HasSubstr;
using testing::Not;

namespace {

// One column for each way of editing: a plain field, a check box, radio buttons and a drop-down
// list. In values, a tab parts the shown text from the stored code, so "Small" is stored as S.
// There are no rows, and a test may append its own data. The template is a stub that useTemplate
// overwrites.
constexpr char kChoices[] = R"x(release 25; rowframe(units=1) header(height=20) detail(height=40) table(
    column=(type=char(20) name=name dbname="name") column=(type=char(1) name=paid dbname="paid")
    column=(type=char(1) name=size dbname="size" values="Small	S/Large	L/")
    column=(type=char(1) name=state dbname="state" values="Open	o/Done	d/"))
    text(band=header name=title text="Staff" html.link="top.html" x="0" y="0" width="90" height="18")
    column(band=detail id=1 tabsequence=10 edit.limit=9 x="0" y="0" width="90" height="18")
    column(band=detail id=2 tabsequence=20 checkbox.text="" checkbox.on="Y" checkbox.off="N" x="100" y="0" width="90" height="18")
    column(band=detail id=3 tabsequence=30 radiobuttons.columns=1 x="200" y="0" width="90" height="38")
    column(band=detail id=4 tabsequence=40 ddlb.limit=0 x="300" y="0" width="90" height="18")
    line(band=detail x1="0" y1="38" x2="300" y2="38" pen.width="1" pen.style="0")
    export.xhtml(usetemplate="t" template=(name="t" xhtml="<a/>")))x";

// Reports opened in one test publish into the same folder, which is how the tests see whose files
// survive. The fixture does not create that folder itself, and files() throws if nothing has been
// published yet.
class Xhtml : public testing::Test {
protected:
    // remove_all accepts a folder that was never made, as in tests that publish nothing.
    ~Xhtml() override { std::filesystem::remove_all(folder); }

    // Pages refer to their files under /r while the files themselves are written to the folder.
    // What a test adds comes after these settings and so overrides them, as an empty objectname
    // does with 'p'.
    WebReport open(std::string_view definition, const std::string& more = {}) const {
        std::string request = "rowframe.htmlgen.objectname='p' ";
        for (const std::string kind : {"css", "js", "xml", "xslt"})
            request +=
                "rowframe." + kind + "gen.resourcebase='/r' rowframe." + kind + "gen.publishpath='" + folder + "' ";
        return WebReport(definition, request + more);
    }
    std::set<std::string> files() const {
        std::set<std::string> names;
        for (const auto& file : std::filesystem::directory_iterator(folder))
            names.insert(file.path().filename());
        return names;
    }
    std::string content(const std::string& name) const { return cvReadFile(ShrFromUtf8(folder + "/" + name)).value(); }
    // Gives the last group of the pattern, or the whole match if it has no group, or an empty text
    // if nothing matches. A dot does not cross a line break, so a pattern ending in ".*" stops at
    // the end of its line.
    static std::string find(const std::string& text, const std::string& pattern) {
        std::smatch found;
        return std::regex_search(text, found, std::regex(pattern)) ? found[found.size() - 1].str() : "";
    }
    // The number of a generation, read from the script of rows that the page links. The numbered
    // .xml and .css files of that page carry the same one.
    static std::string numberOf(const std::string& page) { return find(page, "_rows(\\d+)\\.js"); }
    // The cast is unchecked and index 0 must exist, so this works only with a definition that
    // declares an XHTML export template, such as kChoices.
    static void useTemplate(WebReport& report, const std::string& text) {
        static_cast<RFXHTMLTemplate&>(*report.instance->report->output->xhtmlExport->templates[0]).xhtml =
            ShrFromUtf8(text);
    }

    // Must stay above folder, whose initializer reads its path; members are initialized in the
    // order of their declaration.
    const CVTempFile reserved;
    const std::string folder = reserved.path() + "_files";
};

} // namespace

TEST_F(Xhtml, AGenerationRemovesOnlyWhatItsPredecessorNeededAlone) {
    WebReport one = open(kPeople, "rowframe.htmlgen.pagesize=1"), other = open(kPeople, "rowframe.htmlgen.pagesize=1");
    const std::string first = numberOf(one.ask("rowframe.data.xmlweb")),
                      foreign = numberOf(other.ask("rowframe.data.xmlweb"));
    const std::string second = numberOf(one.ask("rowframe.data.xmlweb"));
    // The other report made a page in between, yet this number rose by just one: each report
    // counts for itself.
    EXPECT_EQ(std::stoi(second), std::stoi(first) + 1);
    // The first page's .xml and rows script are gone. The files without a number serve both
    // reports and stay, and so does the pair that the other report's page still needs.
    EXPECT_EQ(files(), (std::set<std::string>{"webRF.css", "webRF.xsl", "webRF_control.js", "webRF" + second + ".xml",
                                              "webRF_rows" + second + ".js", "webRF" + foreign + ".xml",
                                              "webRF_rows" + foreign + ".js"}));
    EXPECT_THAT(content("webRF.xsl"), Not(HasSubstr("Ann")));

    const std::string shared = content("webRF.css");
    // With another colour the rules no longer match the shared stylesheet, so this page gets a
    // numbered one. Overwriting webRF.css would restyle the page of the first report.
    other.modify("name.color=255");
    const std::string page = other.ask("rowframe.data.xmlweb");
    EXPECT_THAT(page, HasSubstr("href=\"/r/webRF" + numberOf(page) + ".css\""));
    EXPECT_EQ(content("webRF.css"), shared);
}

TEST_F(Xhtml, AFileThatCannotBePublishedFailsTheRequestAndLeavesTheLastPageWhole) {
    for (const std::string kind : {"css", "js", "xml", "xslt"}) {
        WebReport report = open(kPeople);
        report.ask("rowframe.data.xmlweb");
        // Taken anew for each kind, since the folder still holds what earlier rounds published.
        const std::set<std::string> before = files();
        // /dev/null is no folder, so nothing can be created below it. Only one kind fails at a
        // time, which shows that files of the other kinds are neither left behind nor removed when
        // the request fails.
        report.modify("rowframe." + kind + "gen.publishpath='/dev/null/x'");
        EXPECT_EQ(report.ask("rowframe.data.xmlweb"), "!") << kind;
        EXPECT_EQ(files(), before) << kind;
    }
}

TEST_F(Xhtml, LargeRulesAreSplitBehindALine) {
    // Up to 180,224 bytes the split point is the length itself, so all stays in one file. One byte
    // more and the cut falls much earlier, right behind a line break.
    EXPECT_EQ(rfCssSplitPoint(std::string(180'224, '\n')), 180'224u);
    EXPECT_EQ(rfCssSplitPoint(std::string(180'225, '\n')), 60'076u);
    WebReport report = open(kPeople);
    for (int row = 0; row < 900; ++row)
        report.instance->report->InsertRow(0);
    for (const char* kind : {"xhtml", "xmlweb"}) {
        const std::string number = numberOf(report.ask("rowframe.data." + std::string(kind)));
        EXPECT_LT(content("webRF" + number + ".css").size(), 3000u) << "rows that look alike share their rules";
    }
    // Positions that depend on the row leave no rules to share, which drives the stylesheet over
    // the limit. With the three rows of kPeople there are 903; the last is 902 in class names but
    // 903 for getrow(), so its pay column lands at 1103 - 903 = 200.
    report.modify("id.x='0~t2000 + getrow()' name.x='0~t3000 + getrow()' pay.x='0~t1103 - getrow()'");
    // The start of the page is enough for the two links and spares the regex search all the rows.
    const std::string page = report.ask("rowframe.data.xhtml").substr(0, 2000);
    const std::string first = content(find(page, "_stylesheet\"[^>]*/r/([^\"]*)"));
    const std::string second = content(find(page, "_stylesheet1\"[^>]*/r/([^\"]*)"));
    // The first file ends with a whole rule and the second begins with a selector, so no rule is
    // torn apart.
    EXPECT_TRUE(first.ends_with("}\r\n") && second.starts_with("."));
    EXPECT_THAT(second, HasSubstr(".p_pay_902{position:absolute;left:200px;top:0px;width:90px;height:18px;}"));
}

TEST_F(Xhtml, ALongTextTakesNoMemoryForRowsToCome) {
    std::string definition = R"x(release 25; rowframe(units=1) detail(height=20)
        table(column=(type=char(1000000) name=a dbname="a"))
        column(band=detail id=1 x="0" y="0" width="90" height="18") data(")x";
    definition.append(1'000'000, 'x').append("\"");
    // Makes 5,000 rows, of which only the first holds a text. Room reserved by the size of that
    // row would come to 1,000,000 * 5,000 = 5,000,000,000 characters, far over the bound below.
    for (int row = 1; row < 5'000; ++row)
        definition += ",null";
    const WebReport report = open(definition + ")");
    EXPECT_LT(rfGenerateXHTML(*report.instance->report, false).value().capacity(), 100'000'000u);
}

TEST_F(Xhtml, TheSpareRowLeavesNoTrace) {
    WebReport report = open(kPeople, "rowframe.htmlgen.pagesize=2 rowframe.htmlgen.pagingmethod=2");
    // The rows are read before the page is made, as declarators are evaluated from left to right;
    // the comparison below depends on it.
    const std::string before = report.rows(), number = numberOf(report.ask("rowframe.data.xmlweb"));
    // The page's data has a row numbered -1 that the report does not have. It must not show up as
    // an insertion in the script, as a row of the report or among its deleted rows.
    EXPECT_THAT(content("webRF" + number + ".xml"), HasSubstr("<detail row=\"-1\""));
    EXPECT_THAT(content("webRF_rows" + number + ".js"), Not(HasSubstr("InsertRow")));
    EXPECT_EQ(report.rows(), before);
    EXPECT_EQ(report.instance->report->DeletedCount(), 0);
}

TEST_F(Xhtml, AReportOfALibraryGivesItsNameToFilesAndClientObject) {
    // The empty name undoes the 'p' that open sets, so the name has to come from the file record.
    WebReport report = open(kPeople, "rowframe.htmlgen.objectname=''");
    report.instance->states.of<RFReportFileRecord>().name = u"unit-price.rfo";
    const std::string page = report.ask("rowframe.data.xhtml");
    EXPECT_THAT(files(), testing::Contains("unit-price_control.js"));
    // Files keep the hyphen, but a name in script cannot contain one, so the client object is
    // called unit_price.
    EXPECT_THAT(page, AllOf(HasSubstr("name=\"unit_price_submitForm\""), HasSubstr("class=\"unit_price_pay_0\"")));
}

// At namespace scope because the callback below captures nothing. Each entry is the digit of the
// kind followed by the text: 0 for script, 1 for style rules, 2 for the address of a script file.
std::vector<std::string> loaded;

TEST_F(Xhtml, AHostHearsWhatAPageBringsAlong) {
    const auto hear = [](WebReport& report) {
        loaded.clear();
        const RFWebTextCallback callback = [](void*, int32_t kind, const char16_t* text) {
            loaded.push_back(std::to_string(kind) + ShrToUtf8(text));
        };
        report.instance->states.of<RFHostSettings>().webTextCallback = callback;
    };
    WebReport report = open(kPeople);
    hear(report);
    const std::string number = numberOf(report.ask("rowframe.data.xmlweb"));
    ASSERT_EQ(loaded.size(), 3u);
    EXPECT_EQ(loaded[0], "2/r/webRF_control_p_" + number + ".js\n"); // its own, for each client object
    EXPECT_EQ(loaded[1], "2/r/webRF_rows" + number + ".js\n");
    // The script arrives bare, without tags. Its inner quotes are escaped because the code is
    // itself a quoted argument of setTimeout.
    EXPECT_THAT(loaded[2], AllOf(testing::StartsWith("0window.setTimeout(\"CV_ShowMask();var rfxml_p = null;"),
                                 HasSubstr("rfXMLfile = \\\"/r/webRF" + number + ".xml\\\";"),
                                 testing::EndsWith(";CV_HideMask();\", 200);"), Not(HasSubstr("<"))));

    WebReport tree = open(R"x(release 25; rowframe(units=1 processing=8) detail(height=20)
        table(column=(type=long name=id dbname="id")) xmlgen(inline="1")
        column(band=detail id=1 x="0" y="0" width="90" height="18") data(1))x");
    hear(tree);
    tree.ask("rowframe.data.xhtml");
    // Here the rules come as text and not as a file, and no script address is announced.
    ASSERT_EQ(loaded.size(), 2u);
    EXPECT_THAT(loaded[0], AllOf(testing::StartsWith("1."), HasSubstr("\n.p_band_0{")));
    EXPECT_THAT(loaded[1], testing::StartsWith("0p.rowCount = 1;"));
}

TEST_F(Xhtml, ATemplateIsBuiltEditedAndMerged) {
    WebReport report = open(kChoices);
    char16_t *document = nullptr, *rules = nullptr;
    ASSERT_EQ(rfBuildXHTMLTemplate(rfHandleOf(*report.instance), &document, &rules), 0);
    // Copied first, because both buffers belong to the caller and are freed below.
    std::string text = ShrToUtf8(document);
    EXPECT_THAT(ShrToUtf8(rules), HasSubstr("<selector>.p_name</selector><declarations><position>absolute</position>"));
    EXPECT_THAT(text, HasSubstr("<div class=\"p_detail_0\" __cvband=\"detail\">"));
    rfStgFree(0, document);
    rfStgFree(0, rules);
    // Building a template from a report without rows must not leave one behind.
    EXPECT_EQ(report.rows(), "");

    // Replaces the report and its instance. The lambda below holds a reference to the variable, so
    // it asks the new one.
    report = open(kChoices + std::string(R"( data("Ann", "Y", "S", "o", "Bob", "N", "L", "d"))"));
    const auto bands = [&] { return find(report.ask("rowframe.data.xhtml"), "<form name=\"p_dataForm\".*</form>"); };
    useTemplate(report, "<form name='p_dataForm'/>");
    const std::string plain = bands();
    useTemplate(report, text);
    // An empty form stands for the built-in layout. The built template must reproduce it, except
    // that its name and state fields also carry ids, which are stripped before comparing.
    EXPECT_EQ(std::regex_replace(bands(), std::regex(" id=\"p_(name|state)_\\d\""), ""), plain);

    // Each pair is a pattern and its replacement, where $& repeats the match so that the addition
    // follows it. The edits empty one attribute, leave one style without a value, and swap the
    // kinds of fields: check box to radio buttons, radio buttons to check box, list to text.
    for (const auto& [pattern, edited] : {
             std::pair{"maxlength=\"9\"", "maxlength='' title='Who' style='color:red;left:7px;text-align:'"},
             {"<a name=\"p_title_a\"", "$& rel='up'"},
             {"<input class=\"p_paid_css\"[^>]*>",
              "<input type='radio' name='p_paid' value='Y'/>Yes<input type='radio' name='p_paid' value='N'/>No"},
             {"<input class=\"p_size_css_0\".*Large</div>", "<input type='checkbox' name='p_size'/>Large"},
             {"<select.*</select>", "<input type='text' name='p_state'/>"},
             {"<div class=\"p_band_0\"", "$& style='background-color:lime'"},
             {"<hr class=\"p_hr1\"", "$& style='background-color:red'"},
         })
        text = std::regex_replace(text, std::regex(pattern), edited);
    useTemplate(report, text);
    const std::string page = report.ask("rowframe.data.xhtml"), css = content("webRF" + numberOf(page) + ".css");
    const auto tag = [&](const std::string& pattern) { return find(page, "<input[^>]*" + pattern + "[^>]*>"); };
    // Row 1 is Bob. The emptied maxlength is gone altogether, not written as an empty attribute.
    EXPECT_THAT(tag("name=\"p_name_1\""),
                AllOf(HasSubstr("title=\"Who\""), HasSubstr("value=\"Bob\""), Not(HasSubstr("maxlength"))));
    // A style in the template ends up in the stylesheet: the colour in the rule both rows share,
    // the left edge in the row's own position rule. The text-align without a value is dropped.
    EXPECT_THAT(find(css, "\\.p_name_0,\\.p_name_1\\{.*"),
                AllOf(HasSubstr("color:red;"), Not(HasSubstr("text-align"))));
    EXPECT_THAT(find(css, "\\.p_name_1\\{position.*"), HasSubstr("left:7px;"));
    EXPECT_THAT(find(css, "\\.p_band_0\\{.*"), HasSubstr("background-color:lime;"));
    EXPECT_THAT(find(css, "\\.p_hr1,\\.p_hr2\\{.*"), HasSubstr("background-color:red;"));
    EXPECT_THAT(page, HasSubstr("<a href=\"top.html\" name=\"p_title_a\" rel=\"up\">Staff</a>"));
    // Bob's paid is N, so of the two buttons only the one for N is checked.
    EXPECT_THAT(tag("name=\"p_paid_1\"[^>]* value=\"N\""), AllOf(HasSubstr("type=\"radio\""), HasSubstr("checked")));
    EXPECT_THAT(tag("name=\"p_paid_1\"[^>]* value=\"Y\""),
                AllOf(HasSubstr("type=\"radio\""), Not(HasSubstr("checked"))));
    // Ann's size is S and the box stands for L, so it is unchecked but still carries S as its
    // value. Bob's L matches, and his box is checked.
    EXPECT_THAT(tag("name=\"p_size_0\""),
                AllOf(HasSubstr("type=\"checkbox\""), HasSubstr("value=\"S\""), Not(HasSubstr("checked"))));
    EXPECT_THAT(tag("name=\"p_size_1\""), AllOf(HasSubstr("checkvalue=\"L\""), HasSubstr("checked=")));
    // As a text field, the former list shows the stored code d and not the word Done.
    EXPECT_THAT(tag("name=\"p_state_1\""), AllOf(HasSubstr("type=\"text\""), HasSubstr("value=\"d\"")));

    // Any value fits into a field for text, but a text has no code for a box to send.
    useTemplate(report,
                R"(<form name='p_dataForm'><div class='p_size'>Size: <input type='text' name='p_size'/> or so</div>
        <input type='password' name='p_paid'/><input type='checkbox' name='p_name' title='Who'/></form>)");
    const std::string changed = report.ask("rowframe.data.xhtml");
    EXPECT_THAT(find(changed, "Size: (<input[^>]*name=\"p_size_1\"[^>]*>) or so</div>"),
                AllOf(HasSubstr("type=\"text\""), HasSubstr("value=\"L\""), Not(HasSubstr("check"))));
    EXPECT_THAT(find(changed, "<input[^>]*name=\"p_paid_0\"[^>]*>"),
                AllOf(HasSubstr("type=\"password\""), HasSubstr("value=\"Y\""), Not(HasSubstr("check"))));
    // The name column has no codes for on and off, so the requested check box turns into a text
    // field. The title from the template is kept.
    EXPECT_THAT(find(changed, "<input[^>]*name=\"p_name_0\"[^>]*>"),
                AllOf(HasSubstr("type=\"text\""), HasSubstr("value=\"Ann\""), HasSubstr("title=\"Who\"")));

    // A template that declares an external entity has no effect at all: neither its title nor any
    // text of the entity appears, and the built-in layout comes out.
    useTemplate(report, "<!DOCTYPE a [<!ENTITY e SYSTEM '/etc/passwd'>]><input name='name' title='x'>&e;</input>");
    EXPECT_EQ(bands(), plain);
}

TEST(XhtmlElements, ReadTextsOfAttributes) {
    ShrXmlNode element(ShrXmlNode::Kind::element, u"td");
    // Names become lower case, values may be bare or in either kind of quotes, and a name alone
    // gets itself as value. The malformed <x>=2, the control character and the lone word at the
    // very end are left out.
    rfApplyAttributeText(element, u" A=1 b = 'x y' nowrap <x>=2 c=\"<&\x01\" last");
    RFMarkup text;
    rfAppendXhtml(text, element);
    EXPECT_EQ(ShrToUtf8(text.view()), "<td a=\"1\" b=\"x y\" nowrap=\"nowrap\" c=\"&lt;&amp;\"></td>");
}
