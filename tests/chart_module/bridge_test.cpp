// What the outside 3-D module is told about a chart, and where the planes of a chart lie, for a layout of round
// numbers.
#include "platform/draw/painter_device.h"
#include "platform/process/module.h"
#include "rf/graph/bridge/chart_bridge.h"
#include "rf/graph/model/anchor.h"
#include "tests/rf/graph/hosted_graph.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;

// A plot of 200 by 100 at (100, 50). A value is as many pixels from the start of its axis; depth runs up and right.
class RoundLayout : public BGRPlotMeasures {
public:
    // The planes border on the plot: the horizontal one starts at its lower edge, y = 150, and the
    // vertical one ends at its left edge, x = 100. Areas without a case of their own get the plot
    // itself.
    CVRect area(BGRArea area) const override {
        return area == BGRArea::horizontalPlane ? CVRect::at(100, 150, 202, 10)
               : area == BGRArea::verticalPlane ? CVRect::at(90, 50, 10, 100)
               : area == BGRArea::floor         ? CVRect::at(300, 140, 20, 10)
                                                : CVRect::at(100, 50, 200, 100);
    }
    std::optional<CVRect> boundsOfTitle(BGRObjectKind) const override { return std::nullopt; }
    // A depth of 40 moves a point 10 to the right and 10 up.
    CVPoint project(CVPoint at, int depth) const override { return {at.x + depth / 4, at.y - depth / 4}; }
    bool DepthRunsRight() const override { return true; }
    bool DepthRunsUp() const override { return true; }
    double GetPieRadius(int) const override { return 40; }
    double zivBarWidth(int) const override { return 40; }
    double zivCategoryStep(int) const override { return 80; }
    double zivCategoryGap(int) const override { return 40; }
    double zivSeriesBarWidth(int) const override { return 20; }
    // The sign follows the direction of the axis: 30 on an axis from 150 up to 50 gives 120, and
    // from 100 to 300 it gives 130.
    int DataValueToPixel(const RFValue& value, int start, int end) const override {
        return start + int(value.view().number) * (end < start ? -1 : 1);
    }
    std::optional<int> OriginToPixel(int, int) const override { return std::nullopt; }
    int valueDivisions() const override { return 4; }
    std::vector<std::u16string> labelsOf(BGRAxisKind) override { return {u"p", u"q"}; }
};

class Bridge : public testing::Test {
protected:
    Bridge() {
        ZIV_SetNew3DRendering(graph, 1);
        ZIV_CreateSeries(graph, u"s", 0);
        ZIV_InsertItem(graph, 1, 0, 30, u"a");
        ZIV_InsertItem(graph, 1, 0, 10, u"b");
        // This throws away what the setup caused, so a test sees only its own calls.
        calls();
    }

    // Taking the calls also empties the module's list, so each result covers the time since the
    // last one.
    static std::string calls() {
        std::string calls;
        CVModule("voR3EVUZIV").entry<void(std::string&)>("takeCalls")(calls);
        return calls;
    }

    // The module has to be there and the anchor loaded before the chart is shown. The layout is
    // passed in directly, so the numbers in the result follow from RoundLayout.
    std::string show(int type) {
        ZIV_SetGraphType(graph, type);
        EXPECT_TRUE(zivEnsureDirectX(graph.chart()));
        graph.chart().anchor().LoadAnchorGraph();
        zivShowDirectXChart(graph.chart(), layout, device);
        return calls();
    }

    const HostedGraph graph;
    RoundLayout layout;
    CVPictureDevice device{{400, 300}};
};

TEST_F(Bridge, ColumnsAreHandedOverOnceAndAgainAfterAChange) {
    // Every second category label is left out, so b gets an empty text to show while its full one
    // is still passed.
    ZIV_SetAxisLabelEveryN(graph, ZIV_CATEGORY_AXIS, 2);
    // Half transparent becomes an opacity of 127, which is 255 * 50 / 100 rounded down.
    ZIV_SetItemTransparency(graph, 1, 2, 50);
    graph.chart().GetSeries(1)->setLabelling(1);
    // This part comes with every display, while the columns and tics before it come only when the
    // chart has to be built.
    const std::string shown = "SetView -0.349 0.349 2\nSetBkColor 16777215\nShowChart 100 50 200 100\n";
    EXPECT_EQ(show(ZIV_COLUMN_3D),
              "ColumnChart 1 -50 50 50 40 20 78 158 -140 100 2 4\n"
              "SeriesTic 0 'p' 'p'\nSeriesTic 1 'q' 'q'\nSeriesTitle ''\n"
              "CategoryTic 0 'p' 'p'\nCategoryTic 1 '' 'q'\nCategoryTitle ''\n"
              "ValuesTic 0 'p' 'p'\nValuesTic 1 'q' 'q'\nValuesTitle ''\n"
              "ColumnSeries 1 2 118 0\nColumn 1 1 -60 50 30 255 '30'\nColumn 1 2 20 50 10 127 '10'\n" +
                  shown);
    EXPECT_EQ(device.picture().pixel({100, 50}), cvRgb(255, 0, 0));
    EXPECT_EQ(show(ZIV_COLUMN_3D), shown);

    BGRClickedObject clicked;
    zivGetDirectXClickedObject(graph.chart(), {1, 2}, clicked);
    EXPECT_EQ(std::tuple(clicked.kind, clicked.series, clicked.point), std::tuple(BGRObjectKind::point, 1, 2));
    // The setter itself makes the module drop its chart, since no display lies between it and the
    // check.
    ZIV_SetGap(graph, 10);
    EXPECT_THAT(calls(), HasSubstr("DestroyChart"));
}

TEST_F(Bridge, EachTypeHasItsEntries) {
    EXPECT_THAT(show(ZIV_BAR_3D), HasSubstr("BarSeries 1 2 118 0\nBar 1 1 -50 -70 30 255 ''"));
    EXPECT_THAT(show(ZIV_AREA_3D), HasSubstr("AreaSeries 1 2 118 0\nArea 1 1 -60 20 255 ''"));
    EXPECT_THAT(show(ZIV_LINE_3D), HasSubstr("CreateLineChartSeries 1 2 118\nLine 1 1 -60 20"));
    ZIV_SetItemPieExplodePercent(graph, 1, 2, 100);
    const std::string pie = show(ZIV_PIE_3D);
    // 30 of 40 is 75 percent, so the slice runs from 1.57 over three quarters of 6.28 to 6.28.
    EXPECT_THAT(pie, HasSubstr("CreatePieSlice 1 1 1.57 6.28 0 0 8050944 255 '75.00%' font"));
    // The middle of this slice points at 45 degrees, so moving it out by the full radius of 40
    // gives 40 * 0.707 = 28 both ways.
    EXPECT_THAT(pie, HasSubstr("CreatePieSlice 1 2 6.28 7.85 28 28"));
    EXPECT_THAT(pie, HasSubstr("ShowChart 110 55 190 95"));
    ZIV_CreateSeries(graph, u"t", 0);
    // A pie shows one series, so the second is not handed over.
    EXPECT_THAT(show(ZIV_PIE_3D), Not(HasSubstr("CreatePieChartSeries 2")));
}

TEST_F(Bridge, DrawingLeavesTheBodyToTheModule) {
    ZIV_SetGraphType(graph, ZIV_COLUMN_3D);
    EXPECT_EQ(graph.chart().Draw(device, {0, 0, 400, 300}), 0);
    // Draw uses the chart's own layout, so the labels are the real b and 10 and not the p and q of
    // RoundLayout.
    EXPECT_THAT(calls(), testing::AllOf(HasSubstr("CategoryTic 1 'b' 'b'"), HasSubstr("ValuesTic 1 '10' '10'"),
                                        HasSubstr("Column 1 2 "), HasSubstr("ShowChart")));
    EXPECT_EQ(graph.chart().GetClickedObject({200, 10}).kind, BGRObjectKind::title);
    // The columns belong to the module, so along this line the chart finds only itself and no
    // point.
    for (int x = 0; x < 400; x += 5)
        EXPECT_EQ(graph.chart().GetClickedObject({x, 200}).kind, BGRObjectKind::graph);
}

TEST_F(Bridge, PlanesAnswerForTheirAxes) {
    using Kind = BGRObjectKind;
    // Columns have their categories on the horizontal plane, and bars their values. The floor
    // slants with depth: at 80 it has moved by 20 and covers x 320 to 340 and y 120 to 130, so 335
    // hits it and 305 does not. Flat charts have no floor and pies no axes.
    const std::tuple<int, CVPoint, Kind> cases[] = {
        {ZIV_COLUMN_3D, {150, 155}, Kind::categoryAxis},
        {ZIV_BAR_3D, {150, 155}, Kind::valueAxis},
        {ZIV_COLUMN, {95, 60}, Kind::valueAxis},
        {ZIV_COLUMN_3D, {335, 125}, Kind::seriesAxis},
        {ZIV_COLUMN_3D, {305, 125}, Kind::graph},
        {ZIV_COLUMN, {305, 145}, Kind::graph},
        {ZIV_PIE, {150, 155}, Kind::graph},
    };
    for (const auto& [type, point, kind] : cases) {
        ZIV_SetGraphType(graph, type);
        EXPECT_EQ(zivHitTestPlotArea(graph.chart(), layout, point), kind) << type << " at " << point.x;
    }
}

} // namespace
