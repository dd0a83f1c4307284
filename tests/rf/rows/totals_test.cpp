/*
 * Checks totals over whole tables, groups and pages, and the group breaks that they rest on. An
 * expression is compiled against the names of the report and evaluated for one row. The engine
 * keeps totals between evaluations, so many tests ask once, change something and ask again. Groups
 * take effect when the engine is told that the rows are ordered, which finds the breaks and sorts
 * groups by their own totals. The longest test compares totals after random edits with a full
 * calculation.
 */
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/items.h"
#include "rf/engine/rows/totals/group_order.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/text/text.h"
#include "tests/rf/rows/report.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct Sales : TestReport {
    Sales()
        : TestReport({{u"region", RFValueType::string},
                      {u"city", RFValueType::string},
                      {u"n", RFValueType::number},
                      {u"price", RFValueType::decimal},
                      {u"day", RFValueType::date}}) {}

    // The level is the place in the list, from 0, while expressions count groups from 1. Adding a
    // group finds no breaks yet: call ordered() after the last one.
    void group(std::u16string_view by, std::u16string_view sort = {}) {
        auto group = std::make_unique<RFGroup>(instance);
        group->level = int(report().groups.size());
        group->breaks = {compile(by)};
        group->sort = sort;
        report().groups.push_back(std::move(group));
    }
    RFProperty compile(std::u16string_view text) {
        std::u16string message;
        RFProperty property = rfExprCompile(*instance.names, text, RFExprKind::any, RFExprForm::whole, message);
        EXPECT_EQ(message, u"") << ShrToUtf8(text);
        // A text that fails has already been reported; the empty expression lets callers
        // dereference the result and the test go on.
        return property ? property : std::make_shared<RFPropertyExpr>(RFExprKind::any);
    }
    // "-" for no value.
    std::string value(std::u16string_view text, int row = 0) {
        RFValue value = rfExprEvaluate(*compile(text), {instance, table(), row});
        return value.isNull() ? "-" : ShrToUtf8(value.view().asText());
    }
    // Stands for the notice that a sort gives, and must come after the rows and groups are in
    // place. Without it the rows have no breaks for the groups just added.
    void ordered() { rfInstanceRowsChanged(instance, {RFRowsChange::ordered}); }
};

struct Case {
    std::u16string_view total;
    std::string_view expected;
};

} // namespace

TEST(Totals, OfAllKinds) {
    Sales report;
    report.add({u"b", u"x", u"2", u"2.00", u"2024-01-02"});
    report.add({u"a", u"x", u"", u"", u""});
    report.add({u"B", u"y", u"4", u"4.50", u"2024-01-01"});
    report.add({u"", u"y", u"4", u"4.50", u"2024-01-03"});
    // Values that are missing are left out: n holds 2, 4 and 4, so the average is 10 / 3 and
    // last(region) passes over the last row. Distinct n are 2 and 4, which add up to 6. Distinct
    // by region tells b from B, and no region counts as one more value. The minimum B shows that
    // texts go by code unit. The squared deviations add up to 8 / 3, divided by 2 for var and by 3
    // for varp. The third largest n is 2, in the row of region b; places 0 and 4 do not exist.
    const Case cases[] = {
        {u"sum(n)", "10"},
        {u"sum(price)", "11"},
        {u"avg(n)", "3.3333333333333335"},
        {u"count(n)", "3"},
        {u"count(region)", "3"},
        {u"count(day)", "3"},
        {u"count(n for all distinct)", "2"},
        {u"count(n for all distinct region)", "3"},
        {u"sum(n for all distinct)", "6"},
        {u"first(n)", "2"},
        {u"last(region)", "B"},
        {u"max(n)", "4"},
        {u"min(price)", "2"},
        {u"max(region)", "b"},
        {u"min(region)", "B"},
        {u"max(day)", "2024-01-03"},
        {u"var(n)", "1.3333333333333333"},
        {u"varp(n)", "0.8888888888888888"},
        {u"stdevp(n)", "0.9428090415820634"},
        {u"median(n)", "4"},
        {u"median(price)", "4.5"},
        {u"mode(n)", "4"},
        {u"mode(price)", "4.5"},
        {u"large(region, n, 3)", "b"},
        {u"large(region, n, 4)", "-"},
        {u"small(region, n, 1)", "b"},
        {u"small(region, n, 0)", "-"},
        {u"sum(n * 2 + 1)", "23"},
        {u"percent(n)", "0.2"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(report.value(c.total), c.expected) << ShrToUtf8(c.total);
}

TEST(Totals, OfNothing) {
    Sales report;
    report.add({u"a"});
    report.add({u"b"});
    // Without any value sums and counts are 0, while the other kinds have no value at all.
    const Case cases[] = {
        {u"avg(price)", "-"},    {u"large(price, n, 3)", "-"}, {u"sum(n)", "0"},        {u"sum(price)", "0"},
        {u"avg(n)", "-"},        {u"count(n)", "0"},           {u"first(n)", "-"},      {u"max(day)", "-"},
        {u"stdev(n)", "-"},      {u"median(n)", "-"},          {u"median(price)", "-"}, {u"mode(n)", "-"},
        {u"small(n, n, 1)", "-"}};
    for (const Case& c : cases)
        EXPECT_EQ(report.value(c.total), c.expected) << ShrToUtf8(c.total);
}

TEST(Totals, OfMoneyAreExact) {
    Sales report;
    for (int row = 0; row < 3000; row++) // more than one stretch
        report.add({u"", u"", u"3", row % 3 == 0 ? u"0.10" : row % 3 == 1 ? u"0.20" : u"-0.30"});
    report.add({u"", u"", u"3", u""});
    // Prices of 0.10, 0.20 and -0.30 cancel out exactly, which binary fractions would not do. The
    // row asked about is the second, so the running sum is 0.30 + 0.60 = 0.90. The row without a
    // price counts as 0 where if says so and is left out elsewhere: both sides of the last case
    // come to 3000.
    const Case cases[] = {
        {u"sum(if(isnull(price), 0, price) for all)", "0"},
        {u"sum(if(isnull(price), 0, price) for all) > 0", "0"},
        {u"sum(price * n for all) = 0", "1"},
        {u"cumulativesum(price * n for all) * 10 = 9", "1"},
        {u"max(if(isnull(price), 0, price) for all) * 3 = 0.60", "1"},
        {u"avg(price + 1 for all) * count(price for all) = sum(price + 1 for all)", "1"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(report.value(c.total, 1), c.expected) << ShrToUtf8(c.total);
}

TEST(Totals, ExactForLargeCloseValues) {
    Sales report;
    for (std::u16string_view n : {u"1000000001", u"1000000002", u"1000000003"})
        report.add({u"", u"", n});
    // The squares are near 10^18, beyond the 2^53 up to which a double holds every whole number,
    // so a difference of plain sums of squares would lose the 1.
    EXPECT_EQ(report.value(u"var(n)"), "1");
}

TEST(Totals, DistinctOverSeveralTexts) {
    Sales report;
    report.add({u"ab", u"c", u"1"});
    report.add({u"a", u"bc", u"1"});
    report.add({u"a", u"bc", u"1"});
    // Both pairs join to abc, so the texts of a key must stay apart. The third row repeats the
    // second and adds nothing.
    EXPECT_EQ(report.value(u"sum(n for all distinct region, city)"), "2");
}

TEST(Totals, FollowChanges) {
    Sales report;
    report.add({u"a", u"", u"1"});
    report.add({u"a", u"", u"2"});
    EXPECT_EQ(report.value(u"sum(n)"), "3");
    // Row and column count from 1 in this call, unlike the row given to value(). The sum was asked
    // for before, so the kept total has to take the change from 1 to 10.
    rfTableSetItemTyped(report.table(), {0, 1, 3}, RFValueView::ofNumber(10));
    EXPECT_EQ(report.value(u"sum(n)"), "12");
    report.report().DeleteRow(1);
    EXPECT_EQ(report.value(u"sum(n)"), "2");
    report.report().SetFilter(u"n > 2");
    report.report().ApplyFilter();
    // The filter leaves no row, as the remaining n is 2.
    EXPECT_EQ(report.value(u"sum(n)"), "0");
}

TEST(Totals, OverAPage) {
    Sales report;
    for (std::u16string_view n : {u"1", u"2", u"3", u"4"})
        report.add({u"", u"", n});
    // The rows of a page count from 0 and include the last: rows 1 and 2 hold 2 and 3.
    report.instance.view.firstRow = 1;
    report.instance.view.lastRow = 2;
    EXPECT_EQ(report.value(u"sum(n for page)"), "5");
    // A last row of -1 means an empty page. The view is written directly, so the totals have to be
    // told; otherwise the 5 just calculated could be given again.
    report.instance.view.lastRow = -1;
    report.instance.totals->pageChanged();
    EXPECT_EQ(report.value(u"sum(n for page)"), "0");
}

TEST(Groups, BreaksAndTotals) {
    Sales report;
    report.add({u"a", u"x", u"1"});
    report.add({u"a", u"x", u"2"});
    report.add({u"a", u"y", u"3"});
    report.add({u"b", u"y", u"4"});
    report.add({u"", u"", u"5"});
    report.add({u"", u"", u"6"});
    report.group(u"region");
    report.group(u"city");
    report.ordered();

    std::string breaks;
    for (int row = 0; row < 6; row++) {
        const auto& groupBreak = report.table().primary.layout(row).groupBreak;
        breaks += groupBreak
                      ? std::to_string(groupBreak->firstBeginning) + "/" + std::to_string(groupBreak->firstEnding)
                      : "none";
        breaks += " ";
    }
    // Each pair holds the outermost level that begins at the row and the outermost that ends
    // there, or -1. Row 2 begins a city and ends a region, hence 1/0. Rows without a value form a
    // group of their own.
    EXPECT_EQ(breaks, "0/-1 -1/1 1/0 0/0 0/-1 -1/0 ");

    std::string sums;
    for (int row = 0; row < 6; row++)
        sums += report.value(u"sum(n for group 1)", row) + "/" + report.value(u"count(n for group 2)", row) + "/" +
                report.value(u"cumulativesum(n for group 1)", row) + " ";
    // Row 3 has the same city as row 2 but another region, so its inner group starts anew and
    // counts 1.
    EXPECT_EQ(sums, "6/2/1 6/2/3 6/1/6 4/1/4 11/2/5 11/2/11 ");
    EXPECT_EQ(report.value(u"cumulativesum(n)", 3), "10");

    // An item changes: nobody has to say so twice.
    rfTableSetItemTyped(report.table(), {0, 4, 1}, RFValueView::ofText(u"a"));
    // Row 4 counted from 1 moves from b to a, which joins it to the first group: 1 + 2 + 3 + 4.
    // The edit alone must renew the breaks and the totals.
    EXPECT_EQ(report.value(u"sum(n for group 1)", 0), "10");
}

TEST(Groups, MayGoWhileTheirTotalsAreKept) {
    Sales report;
    report.add({u"a", u"x", u"1"});
    report.group(u"region");
    report.ordered();
    const RFProperty sum = report.compile(u"sum(n for group 1)");
    const auto value = [&] { return rfExprEvaluate(*sum, {report.instance, report.table(), 0}); };
    // Asking once makes the engine keep a total for the group before the group goes away.
    EXPECT_EQ(value().view().asNumber(), 1);
    report.report().groups.clear();
    report.ordered();
    for (int n = 2; n < 4; n++) {
        // A total over a group that no longer exists has no value, and edits to its column must
        // not disturb the total still kept for it.
        EXPECT_TRUE(value().isNull());
        rfTableSetItemTyped(report.table(), {0, 1, 3}, RFValueView::ofNumber(n));
    }
    EXPECT_TRUE(value().isNull());
}

TEST(Groups, OrderedByTheirTotals) {
    Sales report;
    report.add({u"a", u"x", u"1"});
    report.add({u"a", u"y", u"2"});
    report.add({u"b", u"x", u"9"});
    report.add({u"c", u"x", u""});
    report.add({u"d", u"x", u"1"});
    report.add({u"d", u"y", u"4"});
    report.group(u"region", u"avg(n for group 1) d");
    report.group(u"city");
    report.ordered();
    // The averages are 1.5 for a, 9 for b and 2.5 for d, and c has none. Going down, that gives b,
    // d, a after c.
    EXPECT_EQ(report.column(1), u"c,b,d,d,a,a") << "no value first, in both directions";
    EXPECT_EQ(report.column(2), u"x,x,x,y,x,y") << "what is inside keeps its order";
    EXPECT_EQ(report.value(u"sum(n for group 1)", 2), "5");
    const auto compare = [&](int row, int other) { return rfCompareRowsByGroups(report.instance, row, other); };
    // The results are -1 for before, 1 for after and 0 for a row with itself. Rows 3 and 2 both
    // belong to d and still have an order.
    EXPECT_EQ(std::vector({compare(0, 1), compare(4, 3), compare(3, 2), compare(2, 2)}), (std::vector{-1, 1, 1, 0}));
    report.report().resetRows();
    EXPECT_EQ(report.value(u"sum(n for group 1)"), "-");
}

TEST(Groups, OrderedByTextsInTheSameOrderEverywhere) {
    Sales report;
    for (const char16_t* region : {u"b", u"C", u"a"})
        report.add({region, u"x", u"1"});
    report.group(u"region", u"max(region for group 1) a");
    report.ordered();
    // Groups sorted by a text total go by code unit, like max itself, so C comes before a.
    EXPECT_EQ(report.column(1), u"C,a,b");
}

TEST(Totals, AfterAnyEditAreWhatAFullCalculationGives) {
    // A region spans 2100 rows and a city 7, so there are groups both far longer and far shorter
    // than the edits between two checks.
    constexpr int kRows = 5000, kRegion = 2100, kCity = 7;
    std::mt19937 random(1);
    const auto upTo = [&](int end) { return int(random() % unsigned(end)); };
    const auto number = [&] { return ShrFromUtf8(std::to_string(upTo(1000) / 10.0)); };
    const auto name = [](int i) { return std::u16string(1, char16_t(u'a' + i % 26)); };
    Sales report;
    for (int row = 0; row < kRows; row++)
        report.add({name(row / kRegion), name(row / kCity), number(), number(), u"2024-01-02"});
    report.group(u"region");
    report.group(u"upper(city)");
    report.ordered();

    std::vector<std::pair<std::u16string, RFProperty>> totals;
    for (const std::u16string_view total :
         {u"sum(n", u"sum(price", u"avg(n", u"count(n", u"max(n", u"min(city", u"last(price", u"first(n", u"median(n",
          u"cumulativesum(n", u"cumulativesum(price", u"large(city, n, 2", u"stdev(n", u"sum(n * getrow()"})
        for (const std::u16string_view range : {u")", u" for group 1)", u" for group 2)", u" for all distinct)"})
            if (const std::u16string text = std::u16string(total).append(range);
                !text.starts_with(u"large") || !text.ends_with(u"distinct)"))
                totals.emplace_back(text, report.compile(text));
    // Besides giving the values to compare, this makes the engine keep the totals, so the call
    // before the edits gives them something to bring up to date.
    const auto valuesAt = [&](int row) {
        std::vector<std::string> values;
        for (const auto& [text, total] : totals) {
            const RFValue value = rfExprEvaluate(*total, {report.instance, report.table(), row});
            values.push_back(ShrToUtf8(text) + " = " + (value.isNull() ? "-" : ShrToUtf8(value.view().asText())));
        }
        return values;
    };
    for (int check = 0; check < 40; check++) {
        const int row = upTo(kRows);
        valuesAt(row);
        for (int edits = 1 + upTo(4); edits > 0; edits--) {
            // About half the edits hit the row that is asked about, the others any row. Columns 1
            // to 4 include both that the groups break by, so an edit may split or join groups.
            const int at = upTo(2) ? row : upTo(kRows), column = 1 + upTo(4);
            const RFValue value =
                *RFValue::parse(column < 3 ? name(upTo(4)) : number(), report.table().columns[size_t(column)].type);
            // One edit in four takes the value away, which changes counts as well as sums.
            rfTableSetItemTyped(report.table(), {0, at + 1, column}, upTo(4) ? value.view() : RFValueView());
        }
        const std::vector<std::string> values = valuesAt(row);
        // This notice makes the engine give up what it kept, so the second call calculates afresh.
        // A difference means that an edit left some total stale.
        report.instance.totals->rowsChanged({RFRowsChange::moved});
        ASSERT_EQ(values, valuesAt(row)) << "row " << row;
    }
}

TEST(Totals, CannotDependOnThemselves) {
    struct Names : RFExprContext {
        using RFExprContext::RFExprContext;
        // Gives the current field for any name asked, so what ring means changes with field.
        const RFPropertyExpr* computedField(std::u16string_view) const override { return field.get(); }
        RFProperty field;
    };
    Sales report;
    report.add({u"", u"", u"1"});
    auto names = std::make_unique<Names>(report.instance);
    // The object stays where it is when its owner is moved, so the reference remains usable.
    Names& known = *names;
    report.instance.names = std::move(names);
    // The name needs some expression behind it before a text that uses it can be compiled. The
    // second assignment then closes the circle, as ring now stands for the sum that contains it.
    known.field = report.compile(u"n + 1");
    known.field = report.compile(u"sum(n + ring)");
    // The evaluation must come to an end with 0 instead of calling itself without limit.
    EXPECT_EQ(report.value(u"ring"), "0");
}
