// A graph in the window of its report: the mouse, changes that show at once, and the user's theme.
#include "include/rowframe/graph_script.h"
#include "platform/clipboard.h"
#include "platform/files.h"
#include "rf/control/control_window.h"
#include "rf/graph/render/draw_root.h"
#include "runtime/settings.h"
#include "tests/platform/drawing.h"
#include "tests/rf/graph/hosted_graph.h"

#include <fstream>

namespace {

// Two columns, of 16 and 4, in a chart that has its corner at (10, 20) of a window of 400 by 200.
class GraphWindow : public testing::Test {
protected:
    GraphWindow() { rfCreateGraphFunctions(&functions); }

    CVWindow& window() const { return *rfWindowGetRowframeCtrl(report.window)->window(); }
    CVPicture shown() const {
        rfSendMessage(report.window, RF_WM_PAINT, 0, 0);
        return window().picture();
    }
    CVPoint inSecondColumn(CVPoint corner) const {
        const CVRect frame = report.chart()->drawRoot->layout().frame();
        return {corner.x + frame.left + frame.width() * 7 / 10, corner.y + frame.bottom - 4};
    }

    // Nobody moves the pointer here, but the window can be moved under it. Gives the kind, the series and the point.
    std::array<int32_t, 3> objectAt(CVPoint point) const {
        window().move({0, 0});
        const CVPoint now = window().pointerPosition();
        window().move({now.x - point.x, now.y - point.y});
        std::array<int32_t, 3> found = {};
        functions->slots->ObjectAtPointer(functions, report.report, u"chart", &found[1], &found[2], &found[0]);
        return found;
    }

    const ChartedReport report{"category='product' values='sum(amount for graph)' title='Fruit'", ChartedReport::kSales,
                               0};
    ICV_RF_GraphFunctions* functions = nullptr;
};

TEST_F(GraphWindow, TheMouseFindsPointsWhereTheyAreShown) {
    EXPECT_EQ(shown().pixel(inSecondColumn({10, 20})), BGRPalette().zivDefaultSeriesColor(1));
    EXPECT_EQ(objectAt(inSecondColumn({10, 20})), (std::array{2, 1, 2}));
    EXPECT_EQ(objectAt({160, 28})[0], 4);
    EXPECT_EQ(objectAt({390, 5})[0], 0);

    report.modify(u"chart.sizetodisplay=1");
    const CVPicture picture = shown();
    EXPECT_EQ(report.chart()->size, picture.size());
    EXPECT_EQ(picture.pixel(inSecondColumn({})), BGRPalette().zivDefaultSeriesColor(1));
    EXPECT_EQ(objectAt(inSecondColumn({})), (std::array{2, 1, 2}));

    RFHostValue arguments[] = {{.long_integer = int32_t(report.window), .type = RF_TYPE_UNSIGNED_LONG},
                               {.text = u"chart", .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
                               {.type = RF_TYPE_INTEGER},
                               {.type = RF_TYPE_INTEGER}};
    RFCall call = {.arguments = arguments, .count = 4};
    ASSERT_EQ(fngrObjectAtPointer(&call), 1);
    EXPECT_EQ(std::tuple(+call.result.integer, +arguments[2].integer, +arguments[3].integer), std::tuple(2, 1, 2));
    rfEndCall(&call);
}

TEST_F(GraphWindow, AStyleShowsAtOnceAndGoesToTheClipboard) {
    shown();
    int32_t code = 0;
    functions->slots->SetItemColor(functions, report.report, u"chart", 1, 2, 0, 0x0000FF, &code);
    EXPECT_EQ(window().picture().pixel(inSecondColumn({10, 20})), 0x0000FFu);
    functions->slots->Clipboard(functions, report.report, u"chart", &code);
    EXPECT_EQ(cvClipboardPicture().pixel(inSecondColumn({})), 0x0000FFu);
}

TEST_F(GraphWindow, APartThatIsInvertedTwiceIsAsBefore) {
    const CVPicture before = shown();
    const auto graph = std::bit_cast<RFGraph>(report.handle());
    const CVRect title = report.chart()->drawRoot->area(BGRArea::title).moved(10, 20);
    ASSERT_EQ(ZIV_InvertPainterObject(graph, report.window, 10, 20, 4), 0);
    EXPECT_EQ(window().picture().pixel({title.right - 1, title.top}), kBlack);
    EXPECT_EQ(window().picture().pixel({title.right, title.top}), kWhite);
    ZIV_InvertPainterObject(graph, report.window, 10, 20, 4);
    EXPECT_TRUE(pixelsOf(window().picture()) == pixelsOf(before));
    EXPECT_EQ(ZIV_InvertPainterObject(graph, report.window, 0, 0, 3), -1);
}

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
        RFGraphSortContext context = {report.report, u"chart"};
        const int order = rfGraphSortCmp(&context, row, other);
        return std::pair((order > 0) - (order < 0), context.series_changed);
    };
    EXPECT_EQ(compared(3, 1), std::pair(-1, 1));
    EXPECT_EQ(compared(1, 2), std::pair(1, 0));
    EXPECT_EQ(compared(3, 5), std::pair(0, 0));
    report.modify(u"chart.graphtype='14'");
    EXPECT_EQ(compared(3, 5), std::pair(-1, 0));
}

} // namespace
