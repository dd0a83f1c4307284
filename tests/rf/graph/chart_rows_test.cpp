// From the rows of a report to its chart.
#include "include/rowframe/graph.h"
#include "platform/process/library_call.h"
#include "rf/engine/expr/web_paging.h"
#include "rf/graph/report/document_colors.h"
#include "tests/rf/graph/charted_report.h"
#include "tests/support/logged.h"
#include "tests/support/test_database.h"

namespace {

const std::string kTotals = ChartedReport::kTotals;

TEST(ChartRows, ListsGiveSeriesCategoriesAndPoints) {
    // A table names the categories, then each series with its values; - stands for a gap and * for
    // an overlay. Without a sort the order is that of the rows, and sort 3 reverses it. The third
    // series has no value of its own and takes the last one given, so it repeats the averages 16 /
    // 3 and 4 / 2. Graph type 14 has no shared categories, and its points are written x/y.
    const std::pair<std::string, std::string> cases[] = {
        {kTotals, "pears apples | south: 4 3 | north: 12 1"},
        {kTotals + R"(series.sort="1" category.sort="1")", "apples pears | north: 1 12 | south: 3 4"},
        {kTotals + R"(series.sort="2" category.sort="2")", "pears apples | south: 4 3 | north: 12 1"},
        {kTotals + R"(category.sort="3")", "apples pears | south: 3 4 | north: 1 12"},
        // Without a total the later row replaces the earlier; without series only the first value is shown.
        {R"(category="product" values="amount, 2")", "pears apples | : 10 1"},
        {R"-(series="'all', '@overlay~tmean', 'most'" category="product" values="sum(amount for graph), avg(amount for graph)")-",
         "pears apples | all: 16 4 | mean*: 5.333333333333333 2 | most: 5.333333333333333 2"},
        {R"-(category="region" values="sum(amount for graph) / sum(amount for all)")-", "south north | : 0.35 0.65"},
        {R"-(category="region" values="last(amount for graph)")-", "south north | : 3 10"},
        {R"-(category="sold" category.sort="1" values="count(amount for graph)")-",
         "2024-01-01 2024-02-01 2024-03-01 | : 2 1 2"},
        {R"-(category="amount > 2" values="count(amount for graph)")-", "true false | : 3 2"},
        {R"-(graphtype="14" series="region" category="month(sold)" values="sum(amount for graph)")-",
         "| south: 3/4 1/3 | north: 2/2 1/1 3/10"},
        {R"-(graphtype="13" category="region" values="sold")-", "south north | : - -"}, // a pie takes no dates
        {R"(category="region")", ""},
    };
    for (const auto& [graph, table] : cases) {
        const ChartedReport report(graph);
        EXPECT_EQ(report.table(), table) << graph;
        // The chart sorts and groups for itself; the rows of the report must keep their order.
        EXPECT_EQ(report.rows(), "south south north north north");
    }
}

TEST(ChartRows, NullsKeepTheirPlaceAndDatesShareAnAxisWithTimes) {
    const std::string rows = R"(table(column=(type=char(9) name=a dbname="a") column=(type=number name=n dbname="n")
        column=(type=date name=d dbname="d") column=(type=datetime name=t dbname="t"))
        data("x", null, 2024-01-02, 2024-01-01 10:00:00, null, 5, null, null, "y", 1, 2024-01-01, 2024-01-02 00:00:00,))";
    // The null category stands last in each of these orders, and a null value is a gap.
    for (const char* sort : {"0", "1", "2"}) {
        const ChartedReport report(R"(category="a" values="n" category.sort=")" + std::string(sort) + "\"", rows);
        EXPECT_EQ(report.table(), *sort == '2' ? "y x - | : 1 - 5" : "x y - | : - 1 5");
    }
    // A list of bars ends at the foot, where they begin.
    const std::string lastFirst = R"(category="a" values="n" category.sort="3" graphtype=)";
    EXPECT_EQ(ChartedReport(lastFirst + R"("2")", rows).table(), "- y x | : 5 1 -");
    EXPECT_EQ(ChartedReport(lastFirst + R"("7")", rows).table(), "y x - | : 1 - 5");
    // A date counts as midnight of its day, so January 2 from column d and 00:00 of that day from
    // column t make one category, with a value in both series. The row of nulls gives the last
    // category.
    const ChartedReport mixed(
        R"(series="'d', 't'" category="d, t" category.sort="1" values="7, 8" category.roundtounit="3")", rows);
    EXPECT_EQ(mixed.table(), "2024-01-01 00:00:00 2024-01-01 10:00:00 2024-01-02 00:00:00 - | d: 7 - 7 7 | t: - 8 8 8");
    EXPECT_EQ(mixed.chart()->categoryAxis.roundToUnit(), BGRUnit::days);
}

// Months to come are no months without sales.
TEST(ChartRows, SumsOfNothingAreGaps) {
    const std::string rows =
        R"(table(column=(type=long name=m dbname="m") column=(type=decimal(2) name=plan dbname="plan")
        column=(type=decimal(2) name=sold dbname="sold")) data(1, 5, 4, 1, 1, null, 2, 6, 0, 3, 7, null, 3, null, null,))";
    // Month 3 has no sold amount at all, so its sum is a gap, also when halved; month 2 sums to a
    // real 0. Next to a sum that has a value the empty one counts as 0: 7 - 0 = 7. A count of
    // nothing is 0, no gap.
    const std::pair<std::string, std::string> cases[] = {
        {"sum(plan for graph), sum(sold for graph)", "1 2 3 | plan: 6 6 7 | sold: 4 0 -"},
        {"sum(plan for graph), sum(sold for graph) / 2", "1 2 3 | plan: 6 6 7 | sold: 2 0 -"},
        {"sum(plan for graph), sum(plan for graph) - sum(sold for graph)", "1 2 3 | plan: 6 6 7 | sold: 2 6 7"},
        {"sum(plan for graph), count(sold for graph)", "1 2 3 | plan: 6 6 7 | sold: 1 1 0"}};
    for (const auto& [values, table] : cases) {
        const ChartedReport report(R"-(series="'plan', 'sold'" category="m" values=")-" + values + "\"", rows);
        EXPECT_EQ(report.table(), table) << values;
    }
}

// Empty text and null share one series: 1 + 2 + 8 = 11.
TEST(ChartRows, SeriesThatReadAlikeAreOne) {
    const ChartedReport report(R"-(series="s" category="'all'" values="sum(n for graph)")-",
                               R"(table(column=(type=char(9) name=s dbname="s") column=(type=number name=n dbname="n"))
           data("", 1, null, 2, "x", 4, null, 8,))");
    EXPECT_EQ(report.table(), "all | : 11 | x: 4");
}

TEST(ChartRows, TotalsAreThoseOfTheDatabaseAndAllRowsAreFetched) {
    TestDatabase database(TestDatabaseKind::sqlite);
    // s depends on i modulo 7, c on i modulo 53, and v is null where 11 divides i. As 7 * 53 * 11
    // = 4081 is below 5000, each pair of s and c that occurs has a row with a value. So the chart
    // has no gaps, for which the grouped query would give no line.
    database.run(u"create table t as with recursive n(i) as (select 1 union all select i + 1 from n where i < 5000) "
                 u"select 's' || (i * i % 7) s, i * 31 % 53 c, case when i % 11 then i % 97 end v from n");
    const ChartedReport report(
        R"-(series="s" series.sort="1" category="c" category.sort="1" values="sum(v for graph)")-",
        R"(table(column=(type=char(9) name=s dbname="s") column=(type=long name=c dbname="c")
                                  column=(type=long name=v dbname="v") retrieve="select s, c, v from t" retrieve.asneeded=yes))");
    EXPECT_EQ(report.table(), "");
    rfSetDBvendor(report.window, u"SQLite");
    rfSetDBdatabase(report.window, database.login().database->c_str());
    // The report asks for rows as needed, but the chart needs its totals over all of them, so the
    // retrieve must bring in all 5000.
    ASSERT_EQ(rfRetrieve(report.window, nullptr, 0), 5000);
    const auto chart = report.chart();
    std::string points;
    for (const auto& series : chart->allSeries())
        for (int i = 1; i <= series->GetItemCount(); i++)
            points += ShrToUtf8(series->name()) + "|" + textOf(*chart->categories.GetAt(i)) + "|" +
                      textOf(series->GetItem(i)->y) + "\n";
    EXPECT_EQ(points, database.query(u"select s, c, sum(v) from t group by s, c order by s, c"));
}

TEST(ChartRows, RangesAreTheGroupOrThePage) {
    const std::string grouped =
        ChartedReport::kSales + std::string(R"( group(level=1 header.height=0 trailer.height=0 by=("region")))");
    ChartedReport report(kTotals + "range=1", grouped);
    // Builds the chart for one row, counted from 0: row 1 lies in the group of the south, row 3 in
    // that of the north.
    auto tableAt = [&](int row) {
        return tableOf(*zivFindGraph(
            rfFindGraphObject(*report.instance->report, u"chart")->BuildGraph(*report.instance, row, {})));
    };
    EXPECT_EQ(tableAt(1), "pears apples | south: 4 3");
    EXPECT_EQ(tableAt(3), "pears apples | north: 12 1");

    EXPECT_EQ(report.modify(u"chart.range=-1"), "");
    // The page is given by its first and last row, both included and counted from 0: south apples
    // 3 and north pears 2.
    report.instance->view.firstRow = 1;
    report.instance->view.lastRow = 2;
    EXPECT_EQ(tableAt(1), "apples pears | south: 3 - | north: - 2");
    // While a web page is written, its rows count instead of those in view. endRow is excluded, so
    // rows 3 and 4 give apples 1 and pears 10.
    report.instance->states.of<RFWebPaging>() = {.isWriting = true, .rowsPerPage = 3, .firstRow = 3, .endRow = 5};
    EXPECT_EQ(tableAt(1), "apples pears | north: 1 10");
}

TEST(ChartRows, AChartInTheBandOfAGroupMeansThatGroup) {
    // A chart in the header or trailer of a group gets the level of that group as its range,
    // unless a range is written out. Under release 22 it keeps the whole report, and the log names
    // the range to write.
    const struct {
        std::string release, band, range;
        const char* means;
    } cases[] = {{"25", "trailer.2", "", "2"},
                 {"25", "header.1", "", "1"},
                 {"25", "summary", "", "0"},
                 {"22", "trailer.2", "", "0"},
                 {"25", "trailer.2", "range=0", "0"}};
    for (const auto& [release, band, range, means] : cases) {
        // Empties the log, so that the last check sees the messages of this case only.
        takeLogged();
        const HostedReport report(
            ShrFromUtf8("release " + release + "; detail(height=20) " + ChartedReport::kSales +
                        R"( group(level=1 by=("region")) group(level=2 by=("product")) graph(name=chart band=)" + band +
                        R"( x="0" y="0" width="9" height="9" )" + kTotals + range + ")"));
        EXPECT_EQ(report.describe(u"chart.range"), means) << release << band << range;
        EXPECT_EQ(takeLogged().find("Write range=2") != std::string::npos, release == "22");
    }
}

// In the order of the whole report; the host hears of one chart only.
TEST(ChartRows, EveryGroupKeepsTheColoursOfTheOthers) {
    const std::string grouped =
        R"(table(column=(type=char(9) name=g dbname="g") column=(type=char(9) name=s dbname="s"))
        data("1", "b", "1", "c", "2", "a", "2", "c", "3", "d", "3", "b",)
        group(level=1 header.height=0 trailer.height=0 by=("g")))";
    // Once as series and once as slices of a pie, whose colours belong to the items; hence the
    // host sets both kinds below.
    for (const std::string things :
         {R"(graphtype="7" series="s" category="'all'")", R"(graphtype="13" category="s")"}) {
        ChartedReport report(things + R"( values="1" range=1)", grouped);
        const CVColor ofHost = 0x123456;
        report.during = [&](int, const int64_t*) {
            const auto chart = rfSendMessage(report.window, RFM_GETGRAPH, 0, int64_t(u"chart"));
            ZIV_SetSeriesColor(RFGraph(chart), 2, ofHost);
            ZIV_SetItemColor(RFGraph(chart), 1, 2, ofHost);
        };
        const BGRPalette palette;
        const auto usual = [&](int number) { return palette.zivDefaultSeriesColor(number); };
        // Over the whole report the names come in the order b, c, a, d. The host recolours c,
        // second in the first group, and the group of a and c must show that colour too. There a
        // has colour 3, and in the last group d has 4 and b keeps 1.
        const std::pair<int, std::vector<uint32_t>> cases[] = {
            {0, {usual(1), ofHost}}, {2, {usual(3), ofHost}}, {4, {usual(4), usual(1)}}};
        for (const auto& [row, expected] : cases) {
            const BGRHandle handle =
                rfFindGraphObject(*report.instance->report, u"chart")->BuildGraph(*report.instance, row, {300, 160});
            EXPECT_EQ(RFDocumentColors::shownBy(*zivFindGraph(handle)), expected) << things << " in row " << row;
        }
    }
}

TEST(ChartRows, TheChartFollowsWhatItIsMadeOfAndNothingElse) {
    ChartedReport report(
        R"-(series="region" category="product" values="sum(worth for graph)")-",
        ChartedReport::kSales +
            std::string(R"( compute(band=detail name=worth expression="amount" x="0" y="0" width="9" height="9"))"));
    const BGRHandle first = report.handle();
    // Column 5 and the place of worth do not enter the chart, so its handle stays the same and
    // 2328 is heard once, though the chart is asked for twice.
    rfSetItemString(report.window, 1, 5, u"not shown");
    EXPECT_EQ(report.modify(u"worth.x='5'"), "");
    EXPECT_EQ(report.handle(), first);
    EXPECT_EQ(std::ranges::count(report.heard, 2328), 1);

    // South pears goes from 4 to 40. The new value makes a new chart, and the old handle finds
    // nothing any more.
    const double amount = 40;
    rfSetItemDouble(report.window, 1, 3, &amount);
    EXPECT_EQ(report.table(), "pears apples | south: 40 3 | north: 12 1");
    EXPECT_EQ(zivFindGraph(first), nullptr);
    // worth is computed from amount, so the chart must follow its expression too: 40 * 2 = 80 and
    // 12 * 2 = 24.
    report.modify(u"worth.expression='amount * 2'");
    EXPECT_EQ(report.table(), "pears apples | south: 80 6 | north: 24 2");
    rfSetFilter(report.window, u"region = 'north'");
    report.send(RFM_FILTER);
    EXPECT_EQ(report.table(), "pears apples | north: 24 2");
    report.modify(u"chart.values='max(amount for graph)'");
    EXPECT_EQ(report.table(), "pears apples | north: 10 1");
    rfSetGraphSampleData(*report.instance->report, true);
    EXPECT_EQ(report.chart()->GetSeries(3)->name(), u"Series 3");

    const BGRHandle last = report.handle();
    EXPECT_EQ(report.modify(u"destroy chart"), "");
    EXPECT_EQ(zivFindGraph(last), nullptr);
    // Sample data is still switched on, so the new chart under the old name shows neither the
    // regions nor the value 1.
    EXPECT_EQ(
        report.modify(
            u"create graph(band=detail name=chart x='0' y='0' width='9' height='9' category='region' values='1')"),
        "");
    EXPECT_EQ(report.table(), "A B C D E | Series 1: 250 150 200 130 100");
}

TEST(ChartRows, TheHostMayDoAnythingWhenItHearsOfAChart) {
    const CVLibraryCall call; // as every host comes in
    ChartedReport report;
    report.during = [&](int, const int64_t* arguments) {
        EXPECT_EQ(textArgument(arguments[0]), "chart");
        // The chart is complete when the host hears of it, so it can be read from within. Then the
        // host removes the chart and the report under the call still running, which must end in an
        // exception and leave no graph behind.
        EXPECT_EQ(report.table(), "pears apples | south: 4 3 | north: 12 1");
        report.modify(u"chart.title='again'");
        report.modify(u"destroy chart");
        rfFree(report.instance);
    };
    EXPECT_ANY_THROW(report.handle());
    EXPECT_EQ(zivFindGraph(zivLastGraph()), nullptr);
}

} // namespace
