// The expressions behind the texts of a chart.
#include "include/rowframe/graph.h"
#include "platform/process/library_call.h"
#include "rf/graph/model/anchor.h"
#include "rf/graph/model/graph_values.h"
#include "tests/rf/graph/charted_report.h"
#include "vm/context.h"

namespace {

// The order of calls matters: the anchor is built from the expression and format just set, then
// the values of the chart are loaded, then those of one point. The chart keeps the expression, so
// a later LoadAnchorDataPoint fills the same label again.
std::string labelOf(BGRGRAPH& chart, std::u16string_view expression, int series, int point,
                    std::u16string_view format = {}) {
    chart.pieText.expression = expression;
    chart.pieText.keepDisplayFormat(format);
    BGRAnchor& anchor = chart.anchor();
    EXPECT_TRUE(anchor.BuildExpressionAnchor());
    anchor.LoadAnchorGraph();
    anchor.LoadAnchorDataPoint(series, point);
    return ShrToUtf8(anchor.Text(BGRText::pieLabels).text);
}

TEST(Anchor, AllTwentyColumnsDescribeThePoint) {
    // pears apples | south: 4 3 | north: 12 1
    const ChartedReport report(ChartedReport::kTotals +
                               std::string("graphtype='17' title='T' series.label='S' category.label='C'"));
    // The point asked for is series 2, category 1: north pears, 12. All points add up to 20, north
    // to 12 + 1 = 13 and pears to 4 + 12 = 16, hence 12 / 20 = 0.6, 12 / 16 = 0.75, 13 / 20 = 0.65
    // and 16 / 20 = 0.8. The last two texts are no valid expressions and must come out as written,
    // with quotes, tilde and backslash.
    const std::pair<const char16_t*, const char*> cases[] = {
        {u"title + seriesaxislabel + categoryaxislabel + valuesaxislabel", "TSC(None)"},
        {u"series + category", "northpears"},
        {u"value", "12"},
        {u"sumforgraph", "20"},
        {u"sumforseries", "13"},
        {u"sumforcategory", "16"},
        {u"percentofgraph", "0.6"},
        {u"round(percentofseries * 13, 5)", "12"},
        {u"percentofcategory", "0.75"},
        {u"seriespercentofgraph", "0.65"},
        {u"categorypercentofgraph", "0.8"},
        {u"seriescount * 10 + categorycount", "22"},
        {u"graphtype", "17"},
        {u"seriesnumber * 10 + categorynumber", "21"},
        {u"value > 3", "true"},
        {u"'a~~b' + \"~\"\"", "a~b\""},
        {u"no \"expression\" ~n at all\\", "no \"expression\" ~n at all\\"},
        {u"x\" name=y) destroy displaytitle", "x\" name=y) destroy displaytitle"},
    };
    for (const auto& [expression, label] : cases)
        EXPECT_EQ(labelOf(*report.chart(), expression, 2, 1), label);
    EXPECT_EQ(labelOf(*report.chart(), u"value", 2, 1, u"0.0\" kg\""), "12.0 kg");
}

TEST(Anchor, SlicesOfAPieAreSharesOfAllSlices) {
    const auto chart = emptyChart();
    chart->SetGraphType(BGRGraphType::pie);
    BGRSERIES& series = *chart->GetSeries(chart->appendSeries(u"s"));
    for (const double value : {30, -50, 10})
        series.InsertItem(0, std::u16string(1, char16_t(u'a' + series.GetItemCount())), value);
    // The negative slice is left out of the shares: 30 / (30 + 10) = 0.75 and 10 / 40 = 0.25. The
    // plain sum still counts it: 30 - 50 + 10 = -10.
    EXPECT_EQ(labelOf(*chart, u"percentofseries", 1, 1), "0.75");
    EXPECT_EQ(labelOf(*chart, u"percentofgraph", 1, 3), "0.25");
    EXPECT_EQ(labelOf(*chart, u"sumforgraph", 1, 1), "-10");
}

TEST(Anchor, ALabelNeverShowsThePointBefore) {
    const auto chart = emptyChart();
    chart->createSampleData(BGRSampleData::oneSeries);
    chart->GetSeries(1)->SetItemNull(2);
    // The first sample value is 250 and, with one series, its share of the category is 1; the two
    // strings are joined to 2501.
    EXPECT_EQ(labelOf(*chart, u"string(value) + string(percentofcategory)", 1, 1), "2501");
    // Only the point is loaded anew, without a rebuild, so a text left from point 1 would show
    // here.
    chart->anchor().LoadAnchorDataPoint(1, 2);
    EXPECT_EQ(chart->anchor().Text(BGRText::pieLabels).text, u"");

    // A reference taken before a rebuild must still resolve after it.
    const RFInstanceRef kept(*chart->anchor().GetExpressionAnchor());
    chart->anchor().BuildExpressionAnchor();
    EXPECT_TRUE(kept.get());
    chart->SetDataType(BGRAxisKind::category, RFValueType::date);
    EXPECT_EQ(labelOf(*chart, u"category", 1, 3, u"mmm yyyy"), "Mar 1995");
}

TEST(Anchor, FunctionsOfTheHostMayEndIt) {
    const CVLibraryCall call; // as every host comes in
    VmFunctionTable host;
    const auto chart = emptyChart();
    host.add(u"twice", VmType::number, {VmType::any}, [](auto arguments) {
        return VmValue(VmType::number, RFValueView::ofNumber(2 * arguments[0].value.view().asNumber()));
    });
    // Changes the chart while its own label is being computed. The text then comes out empty, not
    // as 1 + 250.
    host.add(u"wreck", VmType::number, {}, [&](auto) {
        chart->SetGraphType(BGRGraphType::line);
        return VmValue(VmType::number, RFValueView::ofNumber(1));
    });
    chart->home.host = &host;
    chart->createSampleData(BGRSampleData::oneSeries);
    EXPECT_EQ(labelOf(*chart, u"twice(value)", 1, 1), "500");
    EXPECT_EQ(labelOf(*chart, u"wreck() + value", 1, 1), "");
}

TEST(Anchor, HostsBorrowItAsAWindow) {
    const RFGraph graph = ZIV_CreateGraph(nullptr, nullptr, 0, 100, 100);
    RFWindow window = 0;
    ASSERT_EQ(ZIV_SetExpressionAnchorEx(graph, 0, &window, ZIV_SERIES_LABELS), 0);
    EXPECT_EQ(rfGetColumnNumber(window, u"seriesnumber"), 12);
    EXPECT_EQ(rfGetColumnNumber(window, u"category"), 0);
    ZIV_SetTitle(graph, u"Lent");
    char16_t* title = nullptr;
    rfGetItemStringEx(window, 1, int16_t(ZIV_GetExpressionComputeColumnNumber(graph, ZIV_TITLE)), &title, 0, 0, 0);
    EXPECT_EQ(std::u16string_view(title), u"Lent");
    rfStgFree(window, title);
    // While the window is lent, the call answers 1 and the program stays. Once released, it
    // answers 0 and the program is gone.
    EXPECT_EQ(ZIV_DestroyExpressionAnchor(graph), 1);
    EXPECT_NE(rfGetProgram(window), nullptr);
    ZIV_ReleaseExpressionAnchor(graph);
    EXPECT_EQ(ZIV_DestroyExpressionAnchor(graph), 0);
    EXPECT_EQ(rfGetProgram(window), nullptr);

    ZIV_SetTitle(graph, u"New");
    ZIV_GetExpressionAnchor(graph, &window);
    rfGetItemStringEx(window, 1, 1, &title, 0, 0, 0);
    EXPECT_EQ(std::u16string_view(title ? title : u""), u"New");
    rfStgFree(window, title);
    // The host may destroy the window itself; asking for the anchor afterwards must still succeed.
    rfDestroyWindow(window);
    EXPECT_EQ(ZIV_GetExpressionAnchor(graph, &window), 0);
    {
        // The setter returns the former value, which is put back below because the setting belongs
        // to no single report.
        const int32_t before = rfSetDataStoreHWndBehavior(0);
        const ChartedReport parent(ChartedReport::kTotals, ChartedReport::kSales, RF_DATA_STORE | RF_RIGHT_TO_LEFT);
        EXPECT_EQ(ZIV_SetExpressionAnchor(graph, parent.window, &window), 0);
        EXPECT_NE(rfGetProgram(window), nullptr);
        rfSetDataStoreHWndBehavior(before);
    }
    // The anchor was opened under the parent, so it ends with it at the close of the block. The
    // graph lives on and can be asked again.
    EXPECT_EQ(rfGetProgram(window), nullptr);
    EXPECT_EQ(ZIV_GetExpressionAnchor(graph, &window), 0);
    ZIV_DestroyGraph(graph);
    EXPECT_EQ(rfGetProgram(window), nullptr);
}

} // namespace
