// Charts through the functions of include/rowframe/graph.h.
#include "runtime/settings.h"
#include "tests/rf/graph/hosted_graph.h"

#include <cmath>
#include <random>

namespace {

// Only the address is stored, so the value behind it must outlive the call that reads the record.
// The type has to fit what is there: below, 4 goes with a double, 6 with a text, and 12 and 14
// with a date and time.
RFGraphValue record(uint16_t type, const void* address) {
    return {.value = {.address = address}, .type = type};
}

// The same steps on a plain table: rows of a category and one value for each of two series.
TEST(FlatGraph, PointsStayWithTheirCategories) {
    using Row = std::pair<std::u16string, std::array<std::optional<int>, 2>>;
    // A seed always gives the same run, so the seed and step in a failure message are enough to
    // repeat it.
    for (unsigned seed = 0; seed < 20; seed++) {
        std::mt19937 random(seed);
        const HostedGraph graph;
        ZIV_CreateSeries(graph, u"a", 0);
        ZIV_CreateSeries(graph, u"b", 0);
        std::vector<Row> rows;
        int sort = ZIV_ASCENDING;
        for (int step = 0; step < 400; step++) {
            // Just 60 names for 400 steps make sure that many steps meet a category that is
            // already there.
            const std::u16string name = ShrIntegerText(random() % 60);
            // The position runs from 0 to two past the last row, so the values outside the table
            // are tried as well. The draws must keep their order, or a seed means another run.
            const size_t position = random() % (rows.size() + 3), series = random() % 2;
            auto row = std::ranges::find(rows, name, &Row::first);
            // Of 40 outcomes, 0 changes the sorting, 1 to 7 delete a category, 8 to 13 insert a
            // bare category and the rest insert a value.
            const auto what = random() % 40;
            if (what == 0) {
                // The assignment inside the call keeps the model's sorting equal to that of the
                // chart.
                ZIV_SetCategorySort(graph, sort = int(random() % 3));
            } else if (what < 8) {
                EXPECT_EQ(ZIV_DeleteCategory(graph, name.c_str()), row == rows.end() ? -1 : 0);
                std::erase_if(rows, [&](const Row& each) { return each.first == name; });
            } else {
                // A position matters only for a new category; a known one stays where it is. With
                // three rows, position 2 inserts before the second row, while 0, 4 and 5 append.
                if (row == rows.end())
                    row = rows.insert(position == 0 || position > rows.size() ? rows.end()
                                                                              : rows.begin() + long(position - 1),
                                      {name, {}});
                // A bare category leaves existing values alone. The other branch sets the model's
                // value within the argument, so both sides get the number of the step.
                if (what < 14)
                    ZIV_InsertCategory(graph, int(position), name.c_str());
                else
                    ZIV_InsertItem(graph, int(series) + 1, int(position), row->second[series].emplace(step),
                                   name.c_str());
            }
            // Names compare as text, so 10 comes before 9. They are unique in the model, so the
            // values never decide. Without sorting, the rows keep the order they had last.
            if (sort != ZIV_UNSORTED)
                std::ranges::sort(rows,
                                  [&](const Row& a, const Row& b) { return sort == ZIV_ASCENDING ? a < b : a > b; });
            // Two rows could give "7 12 | a: 3 - | b: - 5 ", where a dash is a missing value. Each
            // entry ends in a space, hence the one added to table() in the comparison.
            std::array<std::string, 3> lines = {"", "| a: ", "| b: "};
            for (const auto& [category, values] : rows) {
                lines[0] += ShrToUtf8(category) + " ";
                for (size_t i = 0; i < 2; i++)
                    lines[i + 1] += (values[i] ? std::to_string(*values[i]) : "-") + " ";
            }
            // The test stops at the first difference, as all later steps would build on it.
            ASSERT_EQ(graph.table() + " ", lines[0] + lines[1] + lines[2]) << "seed " << seed << ", step " << step;
        }
    }
}

TEST(FlatGraph, SettingsAreBroughtIntoTheirRange) {
    // The overlap of 65586 is 65536 + 50 and only its low 16 bits count, which leaves 50. An
    // answer of 1 comes both when a value was cut to its limit and when it was already set; -1 is
    // a refusal. Where the getter belongs to another setting, the row shows a side effect: type 14
    // moves the elevation from 20 to -60.
    const std::tuple<int32_t (*)(RFGraph, int32_t), int32_t (*)(RFGraph), int, int, int, int> cases[] = {
        // before, given, answer, after
        {ZIV_SetOverlap, ZIV_GetOverlap, 0, 65586, 0, 50},
        {ZIV_SetOverlap, ZIV_GetOverlap, 0, 150, 1, 100},
        {ZIV_SetGap, ZIV_GetGap, 100, 1000, 1, 999},
        {ZIV_SetDepth, ZIV_GetDepth, 100, 5, 1, 10},
        {ZIV_SetElevation, ZIV_GetElevation, 20, -120, 1, -90},
        {ZIV_SetRotation, ZIV_GetRotation, -20, 45, 0, 45},
        {ZIV_SetPerspective, ZIV_GetPerspective, 2, 0, 1, 1},
        {ZIV_Set3D, ZIV_Get3D, 0, 1, -1, 0},
        {ZIV_SetGraphType, ZIV_GetGraphType, 6, 6, 1, 6},
        {ZIV_SetGraphType, ZIV_GetGraphType, 6, 20, 0, 20},
        {ZIV_SetGraphType, ZIV_GetElevation, 20, 14, 0, -60},
        {ZIV_SetGraphType, ZIV_GetStacked, 0, 5, 0, 1},
        {ZIV_SetLegend, ZIV_GetLegend, 4, 1, 0, 1},
        {ZIV_SetFill, ZIV_GetFill, 0, 0, 1, 0},
    };
    // A new chart for each case makes "before" the default and keeps the cases independent.
    for (const auto& [set, get, before, given, answer, after] : cases) {
        const HostedGraph graph;
        EXPECT_EQ(get(graph), before) << given;
        EXPECT_EQ(set(graph, given), answer) << given;
        EXPECT_EQ(get(graph), after) << given;
    }
}

TEST(FlatGraph, SeriesTakeTheLooksOfTheirPlace) {
    // The settings must be in force before the chart is made, as its title is expected to have
    // their font from the start.
    const ShrSettingsOverride classic(u"[Graph]\nModernLook=no\nFontName=Mono");
    const HostedGraph graph;
    EXPECT_EQ(graph.chart().titleText.font.face, u"Mono");
    // The two long names differ only in their 201st character and must still count as two series.
    const std::u16string longName(200, u'x');
    for (const std::u16string& name : {std::u16string(u"C"), std::u16string(u"A"), longName + u"1", longName + u"2"})
        ZIV_CreateSeries(graph, name.c_str(), 0);
    EXPECT_EQ(ZIV_CreateSeries(graph, u"B", 1), 2);
    // What stands before the tab makes the series an overlay; only the rest is its name.
    EXPECT_EQ(ZIV_CreateSeries(graph, u"@overlay\tmean", 0), 1);
    EXPECT_EQ(ZIV_GetSeriesByName(graph, u"mean"), 1);
    EXPECT_EQ(ZIV_GetSeriesCount(graph), 6);
    EXPECT_EQ(got<int32_t>(ZIV_GetSeriesOverlay, RFGraph(graph), 1), 1);
    // The other series move up by one, and their colours are then those of their new places.
    ZIV_DestroySeries(graph, 1);
    EXPECT_EQ(got<uint32_t>(ZIV_GetSeriesColor, RFGraph(graph), 1), 0x0000FF);
    EXPECT_EQ(got<uint32_t>(ZIV_GetSeriesShadeColor, RFGraph(graph), 2), 0x007F00);
    ZIV_SetGraphType(graph, ZIV_LINE);
    EXPECT_EQ(got<int32_t>(ZIV_GetSeriesBitmapEnum, RFGraph(graph), 3), 3);
    EXPECT_EQ(ZIV_SetSeriesOverlay(graph, 1, 1), 1);
    // The unknown symbol is refused and the old one stays. Series 9 does not exist, since five are
    // left, and gives -2.
    EXPECT_EQ(ZIV_SetSeriesBitmapEnum(graph, 1, 77), -1);
    EXPECT_EQ(got<int32_t>(ZIV_GetSeriesBitmapEnum, RFGraph(graph), 1), 1);
    EXPECT_EQ(got<int32_t>(ZIV_GetSeriesBitmapEnum, RFGraph(graph), 9), -2);
}

TEST(FlatGraph, PointsFollowTheirSeriesUntilToldOtherwise) {
    const HostedGraph owner;
    const RFGraph graph = owner;
    ZIV_CreateSampleData(graph, 0);
    ZIV_SetItemColor(graph, 1, 2, 7);
    ZIV_SetItemFill(graph, 1, 2, 3);
    // Set after the colour of point 2, to show that a point's own colour survives a later change
    // of its series while point 1 follows it.
    ZIV_SetSeriesColor(graph, 1, 9);
    ZIV_SetSeriesLineColor(graph, 1, 11);
    ZIV_SetSeriesLineTypeEx(graph, 1, ZIV_DOT, 3);
    EXPECT_EQ(got<uint32_t>(ZIV_GetItemColor, graph, 1, 1), 9);
    EXPECT_EQ(got<uint32_t>(ZIV_GetItemLineColor, graph, 1, 1), 11);
    // The point's own colour also wins over the line colour of the series, 11.
    EXPECT_EQ(got<uint32_t>(ZIV_GetItemLineColor, graph, 1, 2), 7);
    int32_t style = 0;
    EXPECT_EQ(got<int16_t>(ZIV_GetItemLineTypeEx, graph, 1, 1, &style), 3);
    EXPECT_EQ(style, ZIV_DOT);
    EXPECT_EQ(got<int32_t>(ZIV_GetItemLineType, graph, 1, 6), 99);
    EXPECT_EQ(ZIV_SetItemPieExplodePercent(graph, 1, 2, 501), -1);
    ZIV_SetItemPieExplodePercent(graph, 1, 2, 50);

    const HostedGraph copy(ZIV_CopyGraph(graph));
    EXPECT_EQ(copy.table(), owner.table());
    EXPECT_EQ(got<uint32_t>(ZIV_GetItemColor, RFGraph(copy), 1, 2), 7);
    // A copy takes over the colours of points, but not how far a slice is pulled out.
    EXPECT_EQ(got<int32_t>(ZIV_GetItemPieExplodePercent, RFGraph(copy), 1, 2), 0);
    // The colour goes back to the 9 of the series; the fill is no colour and stays.
    ZIV_ResetItemColors(graph, 1, 2);
    EXPECT_EQ(got<uint32_t>(ZIV_GetItemColor, graph, 1, 2), 9);
    EXPECT_EQ(got<int16_t>(ZIV_GetItemFill, graph, 1, 2), 3);
    ZIV_SetGraphType(graph, ZIV_PIE);
    // In a pie each point has a colour of its own, so the 9 of the series no longer shows.
    EXPECT_EQ(got<uint32_t>(ZIV_GetItemColor, graph, 1, 3), 0x1FB7FF);
}

// The number of the colour stands where the colour itself is kept afterwards.
TEST(FlatGraph, ColoursOfTheDesktopStayWhatTheyAre) {
    const HostedGraph graph;
    ZIV_CreateSampleData(graph, 0);
    const std::pair<uint32_t, uint32_t> cases[] = {
        {0x0800000D, 0xD77800}, {0x08000008, kBlack}, {0x04000000, 0x04F0F0F0}, {0x20123456, 0x20123456}};
    for (const auto& [set, kept] : cases) {
        ZIV_SetSeriesColor(graph, 1, set);
        const auto color = uint32_t(got<uint32_t>(ZIV_GetSeriesColor, RFGraph(graph), 1));
        EXPECT_EQ(color, kept);
        // Writing back what was read must answer 1, for no change; otherwise reading and writing a
        // colour could alter it step by step.
        EXPECT_EQ(ZIV_SetSeriesColor(graph, 1, color), 1);
    }
}

TEST(FlatGraph, ARefusedPointChangesNothing) {
    const HostedGraph graph;
    ZIV_CreateSeries(graph, u"s", 0);
    const double one = 1, nan = NAN;
    // Years count from 1900 and months from 0, so 124, 2, 5 is 2024-03-05 and the second one is 31
    // February, which does not exist.
    const RFDateTimeValue day = {0, 124, 2, 5, 10, 0, 0, 0}, noDay = {0, 124, 1, 31, 0, 0, 0, 0};
    auto insert = [&](RFGraphValue x, RFGraphValue y) {
        // The temporary array lives until the end of the full expression, which is long enough for
        // the call.
        return ZIV_InsertItemObData(graph, 1, 0, std::array{x, y}.data(), 2);
    };
    // The one accepted point, against which the refusals are measured. The answer is the number of
    // the point.
    EXPECT_EQ(insert(record(6, u"a"), {.value = {.integer = -5}, .type = 1}), 1);
    EXPECT_EQ(insert(record(4, &one), record(6, u"text")), -1);
    EXPECT_EQ(insert(record(4, &nan), record(4, &one)), -1);
    EXPECT_EQ(insert(record(12, &noDay), record(4, &one)), -1);
    EXPECT_EQ(insert(record(6, nullptr), record(4, &one)), -1);
    EXPECT_EQ(ZIV_InsertItem(graph, 1, INT32_MAX, 1, nullptr), -1);
    EXPECT_EQ(ZIV_SetItemObData(graph, 1, INT32_MAX, std::array{record(12, &day)}.data(), 1), -1);
    EXPECT_EQ(ZIV_InsertItemDouble(graph, 1, 1, std::array{nan, one}.data(), 2), -1);
    EXPECT_EQ(graph.table(), "a | s: -5");
    // An infinite value is not refused: the category is added and its point stays empty.
    EXPECT_EQ(ZIV_InsertItem(graph, 1, 0, INFINITY, u"b"), 2);
    EXPECT_EQ(graph.table(), "a b | s: -5 -");

    EXPECT_EQ(insert(record(12, &day), record(4, &one)), 1); // another type of category starts anew
    EXPECT_EQ(graph.table(), "2024-03-05 | s: 1");
    const RFDateTimeValue* lent = nullptr;
    ASSERT_EQ(ZIV_GetItemDateTime(graph, 1, 1, ZIV_OF_CATEGORY, &lent), 0);
    // Type 12 keeps the day alone, so the 10 hours given are gone and the hour reads 255. The plus
    // signs turn the small fields into plain ints.
    EXPECT_EQ(std::pair(+lent->day, +lent->hour), std::pair(5, 255));
    // Type 14 brings its hour along and still finds the category of that day.
    EXPECT_EQ(ZIV_FindCategoryObData(graph, std::array{record(14, &day)}.data()), 1);
}

TEST(FlatGraph, MadeUpDataLastUntilAReset) {
    const HostedGraph graph;
    ZIV_CreateTestData(graph);
    EXPECT_EQ(ZIV_GetSeriesName(graph, 1), std::u16string_view(u"Mac"));
    ZIV_SetGraphType(graph, ZIV_SCATTER);
    EXPECT_EQ(ZIV_GetItemNumber(graph, 1, 2, ZIV_OF_CATEGORY), 45);
    ZIV_SetGraphType(graph, ZIV_PIE);
    EXPECT_EQ(graph.table(), "A B C D E | Unix: 250 150 200 130 100");
    // Until here a change of type also changed the data. After the reset, the switch to bars must
    // leave the real point alone.
    ZIV_Reset(graph, 0);
    ZIV_InsertItem(graph, ZIV_CreateSeries(graph, u"real", 0), 0, 1, u"x");
    ZIV_SetGraphType(graph, ZIV_BAR);
    EXPECT_EQ(graph.table(), "x | real: 1");
}

TEST(FlatGraph, AxesKeepTheirLimitsInOrderAndThroughRecords) {
    const HostedGraph graph;
    const double hundred = 100, five = 5;
    char16_t text[20];
    EXPECT_EQ(ZIV_SetAxisMinVal(graph, ZIV_VALUE_AXIS, &hundred), -1);
    EXPECT_EQ(ZIV_SetAxisMinVal(graph, ZIV_CATEGORY_AXIS, &five), 1);
    EXPECT_EQ(ZIV_SetAxisMinMaxValString(graph, ZIV_VALUE_AXIS, u"2.5", u"x"), -2);
    EXPECT_EQ(ZIV_SetAxisMinMaxValString(graph, ZIV_VALUE_AXIS, u"2.5", u"9"), 0);
    EXPECT_EQ(ZIV_GetAxisMinValString(graph, ZIV_VALUE_AXIS, text, 20), std::u16string_view(u"2.5"));
    EXPECT_EQ(ZIV_GetAxisMinValString(graph, ZIV_SERIES_AXIS, text, 20), nullptr);
    EXPECT_EQ(ZIV_SetAxisRoundToUnit(graph, ZIV_VALUE_AXIS, 3), -1);
    // From here on limits are read as times, so this must come before "8:00" and "12:30".
    EXPECT_EQ(ZIV_SetValueDataType(graph, ZIV_TIMES), 0);
    EXPECT_EQ(graph.chart().valueAxis.labelText.displayFormat(), u"[TIME]");
    EXPECT_EQ(ZIV_SetAxisMinMaxValString(graph, ZIV_VALUE_AXIS, u"8:00", u"12:30"), 0);
    ZIV_SetAxisAutoScale(graph, ZIV_VALUE_AXIS, 0);
    ZIV_SetAxisRoundToUnit(graph, ZIV_VALUE_AXIS, 5);

    // Members not named here start as zero. The axis and the title's look are then read from the
    // first chart, so the new one mixes both sources: "Copy" and the gap of 30 come from here, the
    // weight of 700 from the record of the title.
    BGRGRAPHSETTINGS settings = {
        .graph_type = ZIV_LINE, .width = 9, .height = 9, .title = u"Copy", .gap = 30, .legend = 2};
    ZIV_GetAxisValues(graph, ZIV_VALUE_AXIS, &settings.value_axis);
    ZIV_GetDisplayAttributes(graph, ZIV_TITLE, &settings.title_text);
    const HostedGraph made(ZIV_ReCreateGraph(nullptr, nullptr, &settings));
    const BGRGRAPH& chart = made.chart();
    EXPECT_EQ(textOf(chart.valueAxis.maximumDateTime), "12:30:00");
    EXPECT_EQ(chart.valueAxis.roundToUnit(), BGRUnit::minutes);
    EXPECT_EQ(std::tuple(chart.title, chart.titleText.font.weight, chart.GetGap(), chart.legend.text.expression),
              std::tuple(u"Copy", 700, 30, u"series"));
    EXPECT_EQ(ZIV_SetAxisValues(graph, ZIV_VALUE_AXIS, &settings.value_axis), 0); // with the chart's own texts
}

} // namespace
