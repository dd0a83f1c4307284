/*
 * Compiles short report definitions and checks which attribute values are taken, what text the
 * report is written back as, and how it answers and obeys requests. CompiledReport holds the
 * result: it converts to false when compiling failed, with the reason in its error, and its
 * describe and modify put a request to the report it holds. Requests change that report in place,
 * so later questions in a test see earlier changes. The last test calls rfInstanceModify itself,
 * with a view attached that counts repaints.
 */
#include "tests/rf/definition/compiled_report.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/rendering_engine.h"

#include <algorithm>
#include <sstream>

TEST(ReportStatement, RangesAndReaders) {
    struct {
        const char* attribute;
        bool compiles;
    } cases[] = {
        {"processing=9", true},
        {"processing=10", false},
        {"units=4", false},
        {"print.quality=5", false},
        {"print.color=3", false},
        {"print.paper.size=32000", true},
        {"print.paper.size=32001", false},
        {"print.copies=0", true},
        {"print.copies=-1", false},
        {"rows_per_detail=0", false},
        {"row.resize=0", false},
        {"print.columns=0", false},
        {"print.columns.width=0", false},
        {"print.custompage.width=0", false},
        {"help.command=1", false}, // requests only
        {"label.shape=Ellipse", true},
        {"label.shape=circle", false},
        {"gradient.angle=\"45\"", true},
        {"gradient.angle=\"steep\"", false},
        {"color=\"45\"", false},
        {"print.documentname=", false},
        {"print.printername= htmlrf=yes", true},
        {"richtext.toolbar=yes", true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(bool(CompiledReport(std::string("rowframe(") + c.attribute + ")")), c.compiles) << c.attribute;
}

// The second rowframe statement puts back what the first one set: processing goes from 1 to 0,
// units from 2 to 0, color from 255 to 1073741824 and timer_interval from 9 to 0. The file name is
// the exception, since print.filename is still "a.prn" in the written text although the second
// statement does not name it.
TEST(ReportStatement, EveryStatementStartsAgainFromTheDefaults) {
    CompiledReport report("rowframe(processing=1 units=2 color=255 print.collate=no print.filename=\"a.prn\" "
                          "timer_interval=9) rowframe(rows_per_detail=2)");
    ASSERT_TRUE(report) << report.error;
    // The whole text is compared, so the order of attributes, the blanks inside the brackets and
    // the closing line break are part of what is expected.
    EXPECT_EQ(report.writtenStatement(),
              "rowframe ( units=0 data.export.format=1 timer_interval=0 processing=0 color=1073741824 brushmode=0 "
              "transparency=0 gradient.color=8421504 gradient.transparency=0 gradient.angle=0 "
              "gradient.repetition.mode=0 gradient.repetition.count=0 gradient.repetition.length=100 gradient.focus=0 "
              "gradient.scale=100 gradient.spread=100 picture.mode=0 picture.scale.x=100 picture.scale.y=100 "
              "picture.clip.left=0 picture.clip.right=0 picture.clip.top=0 picture.clip.bottom=0 picture.blur=0 "
              "picture.transparency=0 print.filename=\"a.prn\" print.orientation=0 print.margin.left=0 "
              "print.margin.right=0 print.margin.top=0 print.margin.bottom=0 print.paper.size=0 print.paper.source=0 "
              "selected.mouse=no hidegrayline=no showbackcoloronxp=no rows_per_detail=2 )\r\n");
}

// Without a processing attribute the report is a form, where grid.lines=3 is dropped from the
// written text and 4 is kept.
TEST(ReportStatement, KeepsTheAirOfAForm) {
    for (const auto& [lines, isKept] : {std::pair{"3", false}, {"4", true}}) {
        CompiledReport form(std::string("rowframe(grid.lines=") + lines + ")");
        EXPECT_EQ(form.writtenStatement().find("grid.lines=") != std::string::npos, isKept) << lines;
    }
}

// The written text is compared with a second writing and not with the source, because the source
// leaves out defaults that the writer spells out. Even the empty statement therefore has a text to
// compare.
TEST(ReportStatement, WrittenTextCompilesToTheSameReport) {
    const char* statements[] = {
        "",
        "rowframe(processing=1 grid.lines=3 grid.columnmove=no grid.color=70000 row.resize=1 selected.mouse=no)",
        "rowframe(processing=2 label.name=\"A ~\"4~\"\" label.width=70 label.shape=oval label.topdown=yes)",
        "rowframe(processing=4 crosstab.dynamic=yes pointer=\"hand.cur\")",
        "rowframe(processing=7 richtext.wordwrap=no richtext.readonly=yes richtext.backcolor=-5)",
        "rowframe(print.columns=2 print.columns.width=300 print.copies=3 print.duplex=1 print.collate=no "
        "print.scale=50 "
        "print.page.range=\"1-3\" print.custompage.width=100 ole.client.class=\"x\" font.bias=2 brushmode=9)",
    };
    for (const char* statement : statements) {
        CompiledReport first(statement);
        ASSERT_TRUE(first) << first.error;
        std::string written = first.writtenStatement();
        CompiledReport second(written);
        ASSERT_TRUE(second) << second.error << written;
        EXPECT_EQ(second.writtenStatement(), written);
    }
}

TEST(ReportRequests, ChangesAndAnswers) {
    CompiledReport report("rowframe(processing=0 timer_interval=5 print.copies=0)");
    ASSERT_TRUE(report) << report.error;
    // Each row reads as change, whether it is accepted, question and answer. The rows share one
    // report and their order matters: a refused change leaves the former answer, as
    // storagepagesize stays large after huge, and naming a printer turns
    // print.canusedefaultprinter from no back to yes. An accepted value may be answered as another
    // one, such as zoom 0 as 100 or timer_interval 0 as 60000.
    report.expectAnswers({
        {"type = \"grid\"", false, "type", "rowframe"},
        {"print.copies = 0", true, "print.copies", "1"},
        {"zoom = 0", true, "zoom", "100"},
        {"zoom = 150", true, "zoom", "150"},
        {"timer_interval = 0", true, "timer_interval", "60000"},
        {"print.paper.size = 40000", true, "print.paper.size", "0"},
        {"print.paper.size = 9", true, "print.paper.size", "9"},
        {"print.orientation = 4", false, "print.orientation", "0"},
        {"print.custompage.width = 0", false, "print.custompage.width", "0"},
        {"grid.color = 16777215", true, "grid.color", "?!"},
        {"brushmode = 7", true, "brushmode", "0"},
        {"data.export.format = 3", true, "data.export.format", "3"},
        {"units = 1", false, "units", "0"},
        {"label.shape = circle", true, "label.shape", "roundrectangle"},
        {"label.shape = Oval", true, "label.shape", "oval"},
        {"label.width = -1", true, "label.width", "0"},
        {"message.title = yes", true, "message.title", "?"},
        {"message.title = \"5~\" wide\"", true, "message.title", "5~\" wide"},
        {"print.canusedefaultprinter = no", true, "print.canusedefaultprinter", "no"},
        {"printer = \"\"", true, "print.canusedefaultprinter", "yes"},
        {"printer = \"Laser\"", true, "print.canusedefaultprinter", "yes"},
        {"print.canusedefaultprinter = no", true, "print.canusedefaultprinter", "no"},
        {"pushcutcontroltonextpage = perhaps", false, "pushcutcontroltonextpage", "?!"},
        {"help.typeid.setsort = \"Sorting\"", true, "help.typeid.setsort", "Sorting"},
        {"richtext.backcolor = 5", true, "richtext.backcolor", "?!"}, // no rich text here
        {"richtext.colour = 5", false, "richtext.colour", "?!"},
        {"selected.mouse = yes", true, "selected.mouse", "yes"},
        {"readonly = yes", true, "readonly", "yes"},
        {"storage = 1", false, "column.count", "2"},
        {"storagepagesize = Large", true, "storagepagesize", "large"},
        {"storagepagesize = huge", false, "storagepagesize", "large"},
        {"export = 1", false, "export", "?!"},
    });
    // The request for grid.color is answered with "?!", so the stored number has to be looked at
    // directly.
    EXPECT_EQ(report.report().settings.grid.lineColor, -1);
}

TEST(ReportRequests, WhatIsSeen) {
    CompiledReport report("rowframe(units=1)", "data(\"a\" 1 \"b\" 2)");
    ASSERT_TRUE(report) << report.error;
    EXPECT_EQ(report.describe("lastrowonpage"), "0");
    report.instance->view.firstRow = 1;
    report.instance->view.lastRow = 7; // not measured again since rows went
    report.instance->view.scrollX = 30;
    EXPECT_EQ(report.describe("firstrowonpage"), "2");
    // Rows are counted from 0 in the view and from 1 in answers, so firstRow 1 is answered as 2. A
    // lastRow of 7 would give 8, but the data has two rows and the answer stops there.
    EXPECT_EQ(report.describe("lastrowonpage"), "2");
    EXPECT_EQ(report.describe("horizontalscrollposition"), "30");
}

TEST(ReportRequests, PresentationsRefuseWhatTheyCannotDo) {
    CompiledReport grid("rowframe(processing=1)");
    // Nothing sets selected.mouse here. A grid has it on by default, while the form in the tests
    // above writes it as no.
    EXPECT_EQ(grid.describe("selected.mouse"), "yes");

    CompiledReport crosstab("rowframe(processing=4)");
    EXPECT_FALSE(crosstab.modify("processing = 1"));
    EXPECT_FALSE(crosstab.modify("readonly = yes"));

    CompiledReport label("rowframe(processing=2 print.preview=yes)");
    EXPECT_FALSE(label.modify("print.preview = no"));
    EXPECT_EQ(label.describe("print.preview"), "yes");

    CompiledReport graph("rowframe(processing=3)");
    // A graph accepts the change without an error and yet keeps its zoom of 100, unlike the form
    // above, which answers 150.
    EXPECT_TRUE(graph.modify("zoom = 50"));
    EXPECT_EQ(graph.describe("zoom"), "100");

    CompiledReport richText("rowframe(processing=7)");
    EXPECT_TRUE(richText.modify("richtext.toolbar = yes"));
    EXPECT_EQ(richText.describe("richtext.toolbar"), "yes");
    EXPECT_TRUE(richText.modify("richtext.initialfile = \"a.rtf\""));
    // The value is handed back in rest just as it stood behind the equals sign, with the leading
    // blank and the quotes.
    EXPECT_EQ(richText.rest, " \"a.rtf\"");
}

TEST(ReportRequests, AttributesNameThePartsToo) {
    CompiledReport report("");
    std::istringstream list(report.describe("attributes"));
    std::vector<std::string> names;
    for (std::string name; std::getline(list, name, '\t');)
        names.push_back(name);
    // The report's own names come first and in order, and zoom is the last of them, so its index
    // plus one is their count: index 166 gives 167.
    size_t own = size_t(std::find(names.begin(), names.end(), "zoom") - names.begin()) + 1;
    EXPECT_EQ(own, 167u); // all of the report but the seven that are not listed
    // Only the report's own names are sorted. The names of the parts begin behind them with
    // detail.height, which would break the order after zoom.
    EXPECT_TRUE(std::is_sorted(names.begin(), names.begin() + own));
    EXPECT_EQ(names[own], "detail.height");
    for (const char* hidden : {"grid.color", "queryclear", "datastorewidth"})
        EXPECT_EQ(std::find(names.begin(), names.end(), hidden), names.end()) << hidden;
}

TEST(ReportRequests, ChangesOfTheLookPaintTheWindowAgain) {
    // Only invalidateAll counts. Repainting a rectangle or calling Update leaves the count alone.
    struct CountingView : RFReportView {
        void Invalidate(const CVRect&, bool) override {}
        void invalidateAll(bool) override { ++count; }
        void Update() override {}
        int count = 0;
    } view;
    // The group is needed for the header of level 1, which one of the requests below colors.
    CompiledReport report("", "group(level=1 by=(1))");
    ASSERT_TRUE(report) << report.error;
    rfRendererOf(*report.instance).attachView(&view);
    struct {
        std::u16string_view request;
        int paintings;
    } cases[] = {
        {u"rowframe.color=255", 1},
        {u"rowframe.detail.height=20 rowframe.detail.color=255 rowframe.header.1.color=5", 1}, // once for all
        {u"rowframe.print.copies=2", 0},
        {u"rowframe.help.file=\"a.hlp\"", 0},
    };
    for (const auto& c : cases) {
        view.count = 0;
        // An empty optional means that all statements were applied. Three color and height changes
        // in one call must still give a single repaint, and print or help settings none.
        EXPECT_EQ(rfInstanceModify(*report.instance, c.request), std::nullopt);
        EXPECT_EQ(view.count, c.paintings) << ShrToUtf8(c.request);
    }
    // The renderer holds the address of a local object, so the view is detached before the test
    // ends.
    rfRendererOf(*report.instance).attachView(nullptr);
}
