// A graph in the window of its report: the mouse, changes that show at once, and the user's theme.
#include "include/rowframe/design.h"
#include "include/rowframe/graph_script.h"
#include "platform/desktop/clipboard.h"
#include "platform/files.h"
#include "rf/control/control_window.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/mouse/tooltip.h"
#include "rf/graph/render/draw_root.h"
#include "runtime/settings.h"
#include "tests/platform/drawing.h"
#include "tests/rf/graph/hosted_graph.h"
#include "tests/support/test_database.h"

#include <fstream>
#include <unistd.h>

namespace {

// Two columns, of 16 and 4, in a chart that has its corner at (10, 20) of a window of 400 by 200.
class GraphWindow : public testing::Test {
protected:
    // The functions are reached through the slots of this table, and each slot takes the table
    // itself as its first argument.
    GraphWindow() { rfCreateGraphFunctions(&functions); }

    CVWindow& window() const { return *rfWindowGetRowframeCtrl(report.window)->window(); }
    // The report is painted first. Tests that want to know whether a change shows by itself read
    // window().picture() instead, which paints nothing.
    CVPicture shown() const {
        rfSendMessage(report.window, RF_WM_PAINT, 0, 0);
        return window().picture();
    }
    // Two columns share the width, so seven tenths lies in the second one, and 4 pixels above the
    // bottom meets even a low column. The frame is measured from the corner of the chart: with a
    // left edge of 30, a width of 200 and a corner at 10, x is 10 + 30 + 140 = 180. The chart has
    // to be drawn before, as the place comes from its layout.
    CVPoint inSecondColumn(CVPoint corner) const {
        const CVRect frame = report.chart()->drawRoot->layout().frame();
        return {corner.x + frame.left + frame.width() * 7 / 10, corner.y + frame.bottom - 4};
    }

    // Nobody moves the pointer here, but the window can be moved under it. Gives the kind, the series and the point.
    std::array<int32_t, 3> objectAt(CVPoint point) const { return objectAt(point, report); }
    // With the window at the origin the position of the pointer is the same for the screen and the
    // window. A pointer at (500, 300) and a wanted point of (160, 28) then move the window to
    // (340, 272).
    std::array<int32_t, 3> objectAt(CVPoint point, const ChartedReport& shown) const {
        CVWindow& around = *rfWindowGetRowframeCtrl(shown.window)->window();
        around.move({0, 0});
        const CVPoint now = around.pointerPosition();
        around.move({now.x - point.x, now.y - point.y});
        std::array<int32_t, 3> found = {};
        // The slot gives the series, the point and the kind in this order, so the addresses are
        // mixed to put the kind first.
        functions->slots->ObjectAtPointer(functions, shown.instance, u"chart", &found[1], &found[2], &found[0]);
        return found;
    }

    // The sum for each product makes one series with two points.
    const ChartedReport report{"category='product' values='sum(amount for graph)' title='Fruit'", ChartedReport::kSales,
                               0};
    ICV_RF_GraphFunctions* functions = nullptr;
};

TEST_F(GraphWindow, TheMouseFindsPointsWhereTheyAreShown) {
    // The object of a call is evaluated before its arguments, so the painting in shown() is done
    // before inSecondColumn reads the layout.
    EXPECT_EQ(shown().pixel(inSecondColumn({10, 20})), BGRPalette().zivDefaultSeriesColor(1));
    EXPECT_EQ(objectAt(inSecondColumn({10, 20})), (std::array{2, 1, 2}));
    // The chart begins at (10, 20), so this is (150, 8) inside it, on the title. The next point
    // lies above the chart and finds nothing.
    EXPECT_EQ(objectAt({160, 28})[0], 4);
    EXPECT_EQ(objectAt({390, 5})[0], 0);

    // The chart now fills the window. Its corner moves to the origin, which is why the corners
    // below are empty.
    report.modify(u"chart.sizetodisplay=1");
    const CVPicture picture = shown();
    EXPECT_EQ(report.chart()->size, picture.size());
    EXPECT_EQ(picture.pixel(inSecondColumn({})), BGRPalette().zivDefaultSeriesColor(1));
    EXPECT_EQ(objectAt(inSecondColumn({})), (std::array{2, 1, 2}));

    // The window and the name go in, and the last two are filled with the series and the point.
    // The kind is the result of the call.
    RFHostValue arguments[] = {{.long_integer = int32_t(report.window), .type = RF_TYPE_UNSIGNED_LONG},
                               {.text = u"chart", .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
                               {.type = RF_TYPE_INTEGER},
                               {.type = RF_TYPE_INTEGER}};
    RFCall call = {.arguments = arguments, .count = 4};
    ASSERT_EQ(fngrObjectAtPointer(&call), 1);
    // The values are read before rfEndCall. The unary plus makes plain numbers of the fields, so
    // both tuples hold the same types.
    EXPECT_EQ(std::tuple(+call.result.integer, +arguments[2].integer, +arguments[3].integer), std::tuple(2, 1, 2));
    rfEndCall(&call);
}

TEST_F(GraphWindow, TheMouseFindsPointsOfASummary) {
    EXPECT_EQ(report.modify(u"destroy chart rowframe.summary.height='100'"), "");
    EXPECT_EQ(report.modify(u"create graph(band=summary name=chart x='10' y='0' width='300' height='90' graphtype='7' "
                            u"backcolor='16777215' category='product' values='sum(amount for graph)')"),
              "");
    shown();
    // The summary begins below five rows of 20 pixels, so the chart has its corner at (10, 100).
    const CVPoint below = inSecondColumn({10, 5 * 20}); // the rows
    EXPECT_EQ(shown().pixel(below), BGRPalette().zivDefaultSeriesColor(1));
    EXPECT_EQ(objectAt(below), (std::array{2, 1, 2}));
}

// One of them has one column, the other two.
TEST_F(GraphWindow, TheMouseFindsPointsOfEachGroup) {
    const std::string graph = R"x(create graph(band=trailer.1 name=chart range=1 x='10' y='0' width='300' height='80'
        graphtype='7' backcolor='16777215' category='product' values='1'))x";
    ChartedReport groups("",
                         R"(table(column=(type=char(9) name=g dbname="g") column=(type=char(9) name=product dbname="p"))
        data("1", "a", "2", "b", "2", "c",) group(level=1 header.height=0 trailer.height=80 by=("g")))",
                         0);
    // With rows of 10 pixels the first trailer covers 10 to 90. The second group has two rows and
    // its trailer covers 110 to 190, so both points below lie 50 pixels down in their charts.
    EXPECT_EQ(groups.modify(u"destroy chart rowframe.detail.height='10'"), "");
    EXPECT_EQ(groups.modify(ShrFromUtf8(graph).c_str()), "");
    rfSendMessage(groups.window, RF_WM_PAINT, 0, 0);
    EXPECT_EQ(objectAt({160, 60}, groups), (std::array{2, 1, 1}));
    EXPECT_EQ(objectAt({220, 160}, groups), (std::array{2, 1, 2}));
    // Going back to the first group shows that the answer follows the place under the mouse and
    // not the group that was asked last.
    EXPECT_EQ(objectAt({160, 60}, groups), (std::array{2, 1, 1}));
}

TEST_F(GraphWindow, AStyleShowsAtOnceAndGoesToTheClipboard) {
    // The first painting has to come before the change, so that there is a layout to find the
    // column in.
    shown();
    int32_t code = 0;
    functions->slots->SetItemColor(functions, report.instance, u"chart", 1, 2, 0, 0x0000FF, &code);
    // Nothing is painted by the test here, so the new colour is there only if the slot repainted
    // the window itself. Red is the lowest byte of a colour.
    EXPECT_EQ(window().picture().pixel(inSecondColumn({10, 20})), 0x0000FFu);
    functions->slots->Clipboard(functions, report.instance, u"chart", &code);
    // The clipboard holds the chart alone, without the window around it, so the corner is the
    // origin.
    EXPECT_EQ(cvClipboardPicture().pixel(inSecondColumn({})), 0x0000FFu);
}

TEST_F(GraphWindow, APartThatIsInvertedTwiceIsAsBefore) {
    const CVPicture before = shown();
    const auto graph = std::bit_cast<RFGraph>(report.handle());
    // The area is measured from the chart and moved by its corner to fit the window.
    const CVRect title = report.chart()->drawRoot->area(BGRArea::title).moved(10, 20);
    ASSERT_EQ(ZIV_InvertPainterObject(graph, report.window, 10, 20, 4), 0);
    // The right edge is not part of the area: the last pixel before it turns from white to black,
    // and the one on it stays white.
    EXPECT_EQ(window().picture().pixel({title.right - 1, title.top}), kBlack);
    EXPECT_EQ(window().picture().pixel({title.right, title.top}), kWhite);
    ZIV_InvertPainterObject(graph, report.window, 10, 20, 4);
    EXPECT_TRUE(pixelsOf(window().picture()) == pixelsOf(before));
    // A part can also be refused: kind 3 gives -1 here.
    EXPECT_EQ(ZIV_InvertPainterObject(graph, report.window, 0, 0, 3), -1);
}

TEST_F(GraphWindow, TheTipShowsUnderTheMouse) {
    report.modify(u"chart.tooltip.enabled='1' chart.tooltip.tip='All fruit'");
    shown();
    // The reference is kept over both moves, so the same mouse is seen to open the tip and to drop
    // it.
    const RFMouse& mouse = rfWindowGetRowframeCtrl(report.window)->mouse();
    const auto [x, y] = inSecondColumn({10, 20});
    report.send(RF_WM_MOUSEMOVE, 0, RF_PAIR(x, y));
    ASSERT_TRUE(mouse.tooltip());
    EXPECT_EQ(ShrToUtf8(mouse.tooltip()->look().text), "All fruit");
    // This point is outside the chart, so the tip has to go.
    report.send(RF_WM_MOUSEMOVE, 0, RF_PAIR(390, 5));
    EXPECT_FALSE(mouse.tooltip());
}

TEST_F(GraphWindow, AThemeGivesTheBorder) {
    // The chart begins at x = 10, so the border is looked for one pixel to the left of it.
    EXPECT_EQ(shown().pixel({9, 100}), kWhite);
    // The file is declared before the override that names it and is therefore removed after it.
    const CVTempFile file;
    // The stream is a temporary and closes with this statement, so the theme is complete before
    // anything reads it.
    std::ofstream(file.path()) << "[report]\n[report/graph]\nborder=always\nborder.color=#010203\n";
    const ShrSettingsOverride settings(u"[Theme]\nFile=" + std::u16string(file.name()));
    report.send(RF_WM_THEMECHANGED);
    // A theme writes red first, while a colour holds it in the lowest byte, so #010203 becomes
    // 0x030201.
    EXPECT_EQ(shown().pixel({9, 100}), 0x030201u);
}

TEST(GraphObject, ThatFillsTheWindowIsNothingToScrollTo) {
    const HostedReport report(
        uR"-(release 25; rowframe(units=1) detail(height=9) table(column=(type=long name=n dbname="n"))
        graph(band=background name=chart x="0" y="0" width="900" height="9" sizetodisplay=1 category="n" values="n")
        column(band=detail id=1 x="0" y="0" width="70" height="9"))-");
    // Only the column of 70 counts. The 900 of the graph are ignored, as it takes its size from
    // the window.
    EXPECT_EQ(rfInfoGetRFWidth(report.window), 70);
}

TEST(NestedGraph, FillsItsPlaceWithTheRowsOfEachParentRow) {
    // The process number keeps runs at the same time out of each other's folder.
    const std::filesystem::path folder = testing::TempDir() + "nested_graph_" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    std::ofstream(folder / "chart.srf") << R"-(release 25; rowframe(units=1 processing=3) detail(height=0)
        table(column=(type=char(9) name=side dbname="side") column=(type=long name=size dbname="size")
              retrieve="SELECT side, size FROM sizes WHERE id = :id ORDER BY side" arguments=(("id", number)))
        graph(band=background name=chart x="0" y="0" width="9" height="9" sizetodisplay=1 graphtype="7"
              backcolor="16777215" category="side" values="size" values.label="" category.label=""))-";
    TestDatabase database(TestDatabaseKind::sqlite);
    // The two ids have their values the other way round, so a chart with the rows of the wrong
    // parent is noticed.
    database.run(u"CREATE TABLE sizes (id integer, side char(9), size integer);"
                 u"INSERT INTO sizes VALUES (1, 'left', 9), (1, 'right', 0), (2, 'left', 0), (2, 'right', 9)");
    const auto transaction = database.connect();
    const HostedReport parent(uR"-(release 25; rowframe(units=1) detail(height=95)
        table(column=(type=long name=id dbname="id") retrieve="SELECT DISTINCT id FROM sizes ORDER BY id")
        report(band=detail name=inner dataobject="chart" nest_arguments=(("id")) x="0" y="0" width="380" height="90"))-",
                              0);
    // The array of libraries holds only the pointer, so the text needs a variable of its own.
    const std::u16string library = folder.u16string();
    const char16_t* libraries[] = {library.c_str()};
    rfSetLibrary(parent.instance, libraries, 1);
    // The transaction has to be set before the retrieve. It is declared before the report and so
    // outlives it.
    rfSetTrans(parent.window, transaction.get());
    EXPECT_EQ(rfRetrieve(parent.window, nullptr, 0), 2);

    rfSetGraphSampleData(*parent.instance->report, true); // only for children without rows
    parent.send(RF_WM_PAINT);
    const CVPicture picture = rfWindowGetRowframeCtrl(parent.window)->window()->picture();
    const CVColor column = BGRPalette().zivDefaultSeriesColor(1);
    // Rows are 95 pixels high, so 45 in the first row is 140 in the second. The tall column is on
    // the left for id 1 and on the right for id 2.
    EXPECT_EQ(std::pair(picture.pixel({135, 45}), picture.pixel({275, 45})), std::pair(column, kWhite));
    EXPECT_EQ(std::pair(picture.pixel({135, 140}), picture.pixel({275, 140})), std::pair(kWhite, column));
    std::filesystem::remove_all(folder);
}

// The theme has two colours, so the third series starts again with the first. The background is a
// single colour for the series.
TEST(GraphTheme, GivesTheColoursOfSeriesInTurn) {
    const CVTempFile file;
    std::ofstream(file.path()) << "[graph]\ncolor1=#010203\ncolor2=#040506\nseriesBackground=#070809\n";
    const ShrSettingsOverride settings(u"[Theme]\nFile=" + std::u16string(file.name()));
    const HostedGraph graph;
    ZIV_SetSeriesSort(graph, ZIV_UNSORTED);
    ZIV_CreateTestData(graph);
    for (const auto& [series, color] : {std::pair(1, 0x030201), {2, 0x060504}, {3, 0x030201}})
        EXPECT_EQ(got<uint32_t>(ZIV_GetSeriesColor, RFGraph(graph), series), color);
    EXPECT_EQ(got<uint32_t>(ZIV_GetSeriesBkColor, RFGraph(graph), 2), 0x090807);
}

TEST(GraphRowOrder, GoesBySeriesAndThenByCategory) {
    const ChartedReport report; // south pears, south apples, north pears, north apples, north pears
    auto compared = [&](int row, int other) {
        RFGraphSortContext context = {report.instance, u"chart"};
        const int order = rfGraphSortCmp(&context, row, other);
        // Only the sign of the order counts, so it is reduced to -1, 0 or 1: an order of 7 gives 1
        // - 0 = 1.
        return std::pair((order > 0) - (order < 0), context.series_changed);
    };
    // North comes before south, and the context tells that the series differ. In the next line
    // both rows are south, so the categories decide and pears come after apples.
    EXPECT_EQ(compared(3, 1), std::pair(-1, 1));
    EXPECT_EQ(compared(1, 2), std::pair(1, 0));
    EXPECT_EQ(compared(3, 5), std::pair(0, 0));
    report.modify(u"chart.graphtype='14'");
    // Rows 3 and 5 have the same series and category and were equal before. With this type the
    // earlier row comes first.
    EXPECT_EQ(compared(3, 5), std::pair(-1, 0));
}

} // namespace
