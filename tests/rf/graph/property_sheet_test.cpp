// The five pages of a chart, worked by keys and clicks.
#include "include/rowframe/editing.h"
#include "include/rowframe/graph_pages.h"
#include "platform/dialogs/sheet.h"
#include "resources/dialogs/graph_pages.h"
#include "tests/rf/graph/hosted_graph.h"
#include "tests/support/scripted_user.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Fixture for the dialogs of a chart: it holds a filled chart, the record that tells a dialog
// which chart to edit, and a user who plays the steps handed to inNextDialog. A test hands over
// the steps first and then calls the dialog function, whose answer is 1 after OK and 0 after
// Cancel or Escape.
class PropertySheet : public testing::Test {
protected:
    // Each series is created three times under the same name, and the chart still ends up with
    // two, so creating one that exists has to return its number. The values follow from the
    // letters: for north and a, (110 + 97 * 7) % 20 + 1 = 10.
    PropertySheet() {
        for (const char16_t* series : {u"north", u"south"})
            for (const char16_t* category : {u"a", u"b", u"c"})
                ZIV_InsertItem(graph, ZIV_CreateSeries(graph, series, 0), 0, (series[0] + category[0] * 7) % 20 + 1,
                               category);
    }

    // Ctrl+A selects the old entry, so that typing replaces it. A tab or line feed at the end of
    // the text acts as a key that leaves or confirms the field and does not become part of the
    // entry.
    void enter(int edit, std::u16string_view text) {
        user.click(edit);
        user.press("Ctrl+A");
        user.type(text);
    }

    // With ROWFRAME_PHOTOS, for whoever wants to look at the pages.
    void look(const char* page) {
        // This check runs with or without photographs: no text on the page may be cut off by its
        // control.
        EXPECT_THAT(user.cutTexts(), IsEmpty());
        if (const char* folder = getenv("ROWFRAME_PHOTOS"))
            user.photograph(folder + std::string("/") + page + ".png");
    }

    ScriptedUser user;
    const HostedGraph graph;
    // Declared after the graph, because its initial value reads the handle from there.
    RFGraphDialogRecord record = {.graph = graph};
};

TEST_F(PropertySheet, TheGraphPageChangesTheChartOnlyWhenApplied) {
    using namespace graphpage;
    // The same steps are played twice, once discarded and once accepted, so the first run must
    // leave no trace or the checks at the start of the second would fail.
    auto edit = [&] {
        EXPECT_EQ(user.title(), "Graph");
        EXPECT_THAT(user.entries(kSheetTabs),
                    ElementsAre("Graph", "Series Axis", "Category Axis", "Value Axis", "Text"));
        EXPECT_FALSE(user.isEnabled(kDepth) || user.isEnabled(kApplyButton));
        user.pick(kTypes, u"3D Column");
        // A 3-D type swaps what can be set: the overlap is switched off, and the depth, disabled
        // at first, takes an entry further down.
        EXPECT_FALSE(user.isEnabled(kOverlap));
        enter(kTitle, u"Sales \"2026\" ~ all\t");
        user.pick(kCategorySort, u"Descending");
        user.pick(kLegend, u"Left");
        user.click(kGapSpin, {4, 6});
        EXPECT_EQ(user.text(kGap), "105");
        user.press("Alt+R, Right, Right");
        look("graph");
        enter(kDepth, u"250");
    };
    // Comparing the version is stricter than comparing contents: a change that was made and taken
    // back again would show as well.
    const uint64_t before = graph.chart().version();
    user.inNextDialog([&] { edit(), user.press("Escape"); });
    EXPECT_EQ(ZIV_GraphDefDlg(0, &record), 0);
    EXPECT_EQ(graph.chart().version(), before);

    user.inNextDialog([&] { edit(), user.press("Return"); });
    EXPECT_EQ(ZIV_GraphGalleryDlg(0, &record), 1);
    const BGRGRAPH& chart = graph.chart();
    EXPECT_EQ(std::tuple(chart.graphType(), chart.title, chart.GetGap(), chart.GetDepth(), chart.rotation,
                         chart.legend.position),
              std::tuple(BGRGraphType::column3D, u"Sales \"2026\" ~ all", 105, 250, -10, BGRLegendPlace::left));
    // Sorting in descending order turns the categories round, and the values have to move with
    // them: north has its 10 at a, now the last.
    EXPECT_EQ(graph.table(), "c b a | north: 4 17 10 | south: 9 2 15");
}

TEST_F(PropertySheet, AWrongEntryKeepsItsPage) {
    using namespace graphpage;
    user.inNextDialog([&] {
        enter(kOverlap, u"150\t");
        // An overlap that is too large is brought down to 100 without a message, unlike the gap
        // below, which is refused.
        EXPECT_EQ(user.text(kOverlap), "100");
        enter(kGap, u"1200\n");
        user.wait();
        enter(kGap, u"wide");
        // Changing the page is refused while the entry is wrong: the preview of the first page
        // stays visible and the focus goes back to the gap.
        user.pick(kSheetTabs, u"Text");
        user.wait();
        EXPECT_TRUE(user.sees(kPreview));
        EXPECT_EQ(user.focused(), kGap);
        user.click(kCancelButton);
    });
    EXPECT_EQ(ZIV_Graph3DDlg(0, &record), 0);
    EXPECT_EQ(user.messages.at(0), "Entry '1200' not valid!\n\nGap must be a whole percentage.");
    EXPECT_EQ(user.messages.at(1), "Entry 'wide' not valid!\n\nGap must be a whole percentage.");
    // The field had accepted 100, but the dialog was cancelled, so the chart keeps its 0.
    EXPECT_EQ(ZIV_GetOverlap(graph), 0);
}

TEST_F(PropertySheet, AxesOfferWhatTheirTypeAllows) {
    using namespace axispage;
    record.axis = ZIV_VALUE_AXIS;
    user.inNextDialog([&] {
        EXPECT_EQ(user.title(), "Value Axis");
        EXPECT_THAT(user.entries(kUnit), ElementsAre("Units"));
        EXPECT_FALSE(user.isEnabled(kMinimum));
        // Minimum and maximum can be edited only without automatic scaling, so it has to be
        // switched off first.
        user.click(kAutoScale);
        enter(kMaximum, u"-5\t");
        user.wait();
        enter(kMaximum, u"42.5\t");
        // Automatic scaling empties the field but does not forget the number: switching it off
        // again brings back 42.5.
        user.click(kAutoScale);
        EXPECT_EQ(user.text(kMaximum), "");
        user.click(kAutoScale);
        EXPECT_EQ(user.text(kMaximum), "42.5");
        enter(kLabel, u"Tons");
        user.pick(kMajorGrid, u"Dot");
        user.pick(kMinorTicks, u"Inside");
        enter(kMajorNumber, u"4");
        look("axis");
        user.pick(kSheetTabs, u"Series Axis");
        EXPECT_FALSE(user.isEnabled(kLabel));
        user.pick(kSheetTabs, u"Category Axis");
        EXPECT_FALSE(user.isEnabled(kScale) || user.isEnabled(kDropLines));
        // What was entered so far reaches the chart here. The data type chosen afterwards is given
        // up by Escape, which is why the checks below find the new axis but still three
        // categories.
        user.click(kApplyButton);
        EXPECT_EQ(ZIV_GetCategoryCount(graph), 3);
        user.pick(kDataType, u"Date");
        EXPECT_THAT(user.entries(kUnit), ElementsAre("Years", "Months", "Days", "Default"));
        user.press("Escape");
    });
    ZIV_GraphAXDlg(0, &record);
    EXPECT_THAT(
        user.messages,
        ElementsAre("Entry '-5' not valid!\n\nMaximum Value must be a valid value greater than Minimum Value."));
    const BGRAXIS& axis = graph.chart().valueAxis;
    EXPECT_EQ(
        std::tuple(axis.title, axis.autoScale, axis.maximum, axis.majorGridLine, axis.minorTick, axis.majorDivisions),
        std::tuple(u"Tons", 0, 42.5, BGRLineStyle::dot, BGRTick::inside, 4));
    EXPECT_EQ(ZIV_GetCategoryCount(graph), 3);
    record.axis = 3;
    // No axis has the number 3, so no dialog opens and no steps are prepared for one.
    EXPECT_EQ(ZIV_GraphAXDlg(0, &record), -1);
}

TEST_F(PropertySheet, TextsAreEditedOneAfterTheOther) {
    using namespace textpage;
    record.text = ZIV_LEGEND;
    user.inNextDialog([&] {
        EXPECT_THAT(user.entries(kAlignment), ElementsAre("Auto"));
        EXPECT_FALSE(user.isEnabled(kRotation) || user.isEnabled(kHeight));
        enter(kExpression, u"6\" nails");
        // Choosing another object must first store the expression of the legend, which is checked
        // after the dialog has closed.
        user.pick(kObjects, u"Value Axis Text");
        enter(kExpression, u"value / 1000");
        enter(kFormat, u"0.000\" t\"");
        user.click(kAutoSize);
        enter(kHeight, u"18");
        user.pick(kStyle, u"Bold Italic");
        user.pick(kTextColor, u"Navy");
        user.pick(kRotation, u"45 Degrees Left");
        look("text");
        // The button opens a second dialog on top of the first, and its steps are handed over in
        // the same way.
        user.click(kFormats);
        user.inNextDialog([&] {
            EXPECT_EQ(user.title(), "Modify Expression");
            user.press("Return");
        });
        user.click(kMore);
        user.click(kOkButton);
    });
    EXPECT_EQ(ZIV_GraphTextDlg(0, &record), 1);
    // The one message comes from a library that cannot be loaded; the dialog survives it, and OK
    // still applies the texts.
    EXPECT_THAT(user.messages, ElementsAre("Error loading library: cvrfp.so"));
    const QMCPPDISPLAYDEF& look = graph.chart().valueAxis.labelText;
    // Free text is stored as a quoted expression, with a tilde before the quote inside it. The
    // calculation below is stored as it was typed.
    EXPECT_EQ(graph.chart().legend.text.expression, u"\"6~\" nails\"");
    // 18 points are 18 * 96 / 72 = 24 pixels, negative because the height is that of the
    // characters. Bold is weight 700, 45 degrees are 450 tenths, and Navy has its blue in the
    // highest of the three colour bytes.
    EXPECT_EQ(std::tuple(look.expression, look.displayFormat(), look.font.height, look.font.weight,
                         look.font.escapement, look.colors.color),
              std::tuple(u"value / 1000", u"0.000\" t\"", -24, 700, 450, 0x800000u));
}

TEST_F(PropertySheet, LookingThroughAllTypesLosesNoData) {
    for (const char* given : {"graphtype='14' category='sold' values='amount'", "category='sold' values='amount'",
                              "category='product' values='max(sold for graph)'", ChartedReport::kTotals}) {
        const ChartedReport report(given);
        const std::string before = report.table();
        record.graph = std::bit_cast<RFGraph>(report.handle());
        user.inNextDialog([&] {
            // The type to return to has to be read before the loop changes it. Passing through
            // types that use the data differently must not cost a series, category or value once
            // the first type is chosen again.
            const std::u16string first = ZIV_GetGraphType(record.graph) == ZIV_SCATTER ? u"Scatter" : u"Column";
            for (const std::string& type : user.entries(graphpage::kTypes))
                user.pick(graphpage::kTypes, ShrFromUtf8(type));
            user.pick(graphpage::kTypes, first);
            for (const char16_t* page : {u"Series Axis", u"Category Axis", u"Value Axis", u"Text"})
                user.pick(kSheetTabs, page);
            user.click(kOkButton);
        });
        EXPECT_EQ(ZIV_GraphDefDlg(0, &record), 1);
        EXPECT_EQ(report.table(), before) << given;
    }
    EXPECT_THAT(user.messages, IsEmpty());
}

TEST_F(PropertySheet, AnExpressionThatCannotBeTriedKeepsItsText) {
    using namespace textpage;
    // Without the extensions of its home the expression cannot be evaluated, even one as simple as
    // 1. The page then has to refuse the change of object and leave the entry as it is.
    graph.chart().home.extensions = nullptr;
    record.text = ZIV_TITLE;
    user.inNextDialog([&] {
        enter(kExpression, u"1");
        user.pick(kObjects, u"Legend");
        user.wait();
        EXPECT_EQ(user.text(kExpression), "1");
        user.click(kCancelButton);
    });
    ZIV_GraphTextDlg(0, &record);
    EXPECT_THAT(user.messages, ElementsAre("Expression is not valid:\n\n1", "Entry '1' not valid!"));
}

TEST_F(PropertySheet, PagesStandInTheWindowsOfAHost) {
    // Static, because the window procedure below has to be a plain function and so cannot capture
    // a local variable. It is cleared since it outlives a single run of the test.
    static std::vector<std::pair<uint32_t, int64_t>> heard;
    heard.clear();
    struct Host : CVSheetOwner {
        bool apply() override {
            // The host passes its own Apply on to the pages as a notice; an answer of 0 lets the
            // sheet go on.
            const RFGraphPageNotice notice = {.code = ZIV_PAGE_APPLY};
            return CVBGraphDefDlgProc(window, ZIV_PAGE_NOTIFY, 0, std::bit_cast<int64_t>(&notice)) == 0;
        }
        RFWindow window = 0;
    } host;
    CVSheet sheet(u"Host", host);
    // The sheet needs its owner before the owner can have a window, so the handle is filled in
    // here, before any notice is sent.
    host.window = rfAdoptWindow(RF_QT_WIDGET, std::bit_cast<uintptr_t>(sheet.addPage(u"Ours").widget()),
                                [](RFWindow, uint32_t message, int64_t first, int64_t) -> int64_t {
                                    return heard.emplace_back(message, first), 0;
                                });
    ZIV_Reset(graph, 0);
    int applied = 0;
    GraphPropertyRequest request = {.graph = graph,
                                    .kind = 2,
                                    .object = 1,
                                    .on_apply = [](void* count) { ++*static_cast<int*>(count); },
                                    .argument = &applied};
    ASSERT_EQ(ZIV_GetPropertyPages(&request), 0);
    // The unary plus yields a copy of the field's value, so that the macro binds its reference to
    // the copy and not to the field itself.
    EXPECT_EQ(+request.start_page, 2);
    // The chart was reset just before, yet the working copy has three series to show. They stay in
    // the copy: after applying, the chart is a pie with no series.
    EXPECT_EQ(ZIV_GetSeriesCount(request.working_copy), 3);
    ASSERT_EQ(request.pages[0].procedure(host.window, ZIV_PAGE_BEGIN, 0, std::bit_cast<int64_t>(+request.pages)), 1);
    user.inNextDialog([&] {
        // Messages from building the pages are dropped, so that what is heard below was caused by
        // the user's steps.
        heard.clear();
        user.pick(graphpage::kTypes, u"Pie");
        user.click(kOkButton);
    });
    sheet.run(0);
    EXPECT_THAT(heard, testing::IsSupersetOf(
                           {std::pair<uint32_t, int64_t>(ZIV_PAGE_UNUSABLE, 7), {ZIV_PAGE_CHANGED, host.window}}));
    EXPECT_EQ(std::tuple(applied, +request.applied, ZIV_GetGraphType(graph), ZIV_GetSeriesCount(graph)),
              std::tuple(1, 1, ZIV_PIE, 0));
    // The handle is saved before the request is freed, to show that the copy has gone with it: its
    // type is then -1.
    const RFGraph copy = request.working_copy;
    ZIV_FreePropertyPages(&request);
    EXPECT_EQ(ZIV_GetGraphType(copy), -1);
    rfDestroyWindow(host.window);
}

} // namespace
