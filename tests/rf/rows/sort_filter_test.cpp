/*
 * Sorts and filters a report of six rows and reads the order back as a list of ids from column 1.
 * Setting a sort or a condition just checks and keeps it; Sort and ApplyFilter then move the rows,
 * so the order of these calls matters. Rows that a condition hides go to the filtered buffer, and
 * they return when a later condition admits them. One larger report compares the sort with
 * std::stable_sort.
 */
#include "rf/engine/definition/requests/requests.h"
#include "tests/rf/rows/report.h"

#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

// An empty text for a number, a date or a region stands for no value: row 3 has no region and no
// day, row 4 no amount. Rows 1 and 6 share region and amount, so they show how ties are settled.
struct Sales : TestReport {
    Sales()
        : TestReport({{u"id", RFValueType::longInteger},
                      {u"region", RFValueType::string},
                      {u"amount", RFValueType::decimal},
                      {u"day", RFValueType::date}}) {
        add({u"1", u"north", u"10.50", u"2024-01-31"});
        add({u"2", u"South", u"10.25", u"2023-12-01"});
        add({u"3", u"", u"7", u""});
        add({u"4", u"south", u"", u"2024-01-30"});
        add({u"5", u"Abc", u"-3", u"2024-01-31"});
        add({u"6", u"north", u"10.50", u"1999-01-01"});
    }
};

} // namespace

TEST(Sort, ByAnyKeys) {
    struct Case {
        std::u16string_view sort, expected;
    };
    // Rows without a value come first in both directions, as row 4 does for amount A and amount D.
    // The letter a compares by locale, which puts south before South, while s compares by code
    // unit, which puts South before north. Columns may be given by number, with or without #. In
    // the case with len, rows 4 and 2 tie in length and in upper case, so id d decides.
    const Case cases[] = {
        {u"amount A, id D", u"4,5,3,2,6,1"},
        {u"amount D id A", u"4,1,6,2,3,5"},
        {u"region a, id a", u"3,5,1,6,4,2"},
        {u"region s, id a", u"3,5,2,1,6,4"},
        {u"4D, 1A", u"3,1,5,4,2,6"},
        {u"#2 D, #1 A", u"3,2,4,1,6,5"},
        {u"len(region) a, upper(region) d, id d", u"3,5,4,2,6,1"},
        {u"day A, id A", u"3,6,2,4,1,5"},
        {u"id > 3 d, id a", u"4,5,6,1,2,3"},
    };
    for (const Case& c : cases) {
        Sales report;
        EXPECT_EQ(report.report().SetSort(c.sort), 1);
        EXPECT_EQ(report.report().Sort(), 1);
        EXPECT_EQ(report.column(1), c.expected) << ShrToUtf8(c.sort);
    }
}

TEST(Sort, EqualRowsKeepTheirOrderAndRowsTheirIds) {
    Sales report;
    report.report().SetSort(u"region A");
    report.report().Sort();
    report.report().SetSort(u"amount A");
    report.report().Sort();
    // Rows 1 and 6 have the same amount and stay as the sort by region left them. Setting the
    // second sort replaces the first, whose effect lives on just in the order of the rows.
    EXPECT_EQ(report.column(1), u"4,5,3,2,1,6");
    for (int row = 0; row < 6; row++)
        EXPECT_EQ(report.table().primary.row(row).id, report.table().primary.item(row, 1).longInteger);
}

TEST(Sort, ABadTextLeavesTheOldOrder) {
    Sales report;
    report.report().SetSort(u"id D");
    // A text that fails gives -1 and does not touch the sort set before, so the next Sort still
    // goes by id D.
    EXPECT_EQ(report.report().SetSort(u"id A, nosuch A"), -1);
    EXPECT_EQ(report.report().SetSort(u"id ) A"), -1);
    report.report().Sort();
    EXPECT_EQ(report.column(1), u"6,5,4,3,2,1");
    EXPECT_EQ(report.report().SetSort(u""), 1);
    EXPECT_EQ(report.report().Sort(), 0);
}

// Many texts take other ways than few, and long common beginnings yet others: all must give the same order.
TEST(Sort, ManyTexts) {
    std::vector<std::u16string> texts;
    TestReport report({{u"s", RFValueType::string}, {u"n", RFValueType::longInteger}});
    uint32_t random = 1;
    const std::u16string_view letters[] = {u"a", u"B", u"é", u"z", u"-", u"7", u"ß", u"е", u" "};
    for (int i = 0; i < 30'000; i++) {
        std::u16string text = u"Customer ";
        for (int length = 0; length < 6; length++) {
            // The unsigned product wraps round by definition. The high half picks the letter
            // because the low bits of such a generator repeat after short periods.
            random = random * 1664525 + 1013904223;
            text += letters[(random >> 16) % std::size(letters)];
        }
        texts.push_back(text);
        report.add({text, ShrIntegerText(i % 100)});
    }
    std::stable_sort(texts.begin(), texts.end(),
                     [](const auto& a, const auto& b) { return ShrCompareLocale(a, b) < 0; });
    report.report().SetSort(u"s A");
    report.report().Sort();
    // Texts are compared exactly, so those that the locale holds equal must also stay in the order
    // in which they were added.
    for (int i = 0; i < int(texts.size()); i++)
        ASSERT_EQ(report.table().primary.item(i, 1).text, texts[i]) << i;
    report.report().SetSort(u"n A, s D");
    report.report().Sort();
    for (int i = 1; i < int(texts.size()); i++) {
        RFValueView n = report.table().primary.item(i, 2), before = report.table().primary.item(i - 1, 2);
        ASSERT_GE(n.longInteger, before.longInteger);
        if (n.longInteger != before.longInteger)
            continue;
        // Within one n the texts must fall or stay equal, as s goes down.
        ASSERT_LE(ShrCompareLocale(report.table().primary.item(i, 1).text, report.table().primary.item(i - 1, 1).text),
                  0);
    }
}

TEST(Filter, WhatWasHiddenBeforeMakesNoDifference) {
    // With ids going down, the running sums are 6, 11, 15 and 18, so a limit of 16 keeps three
    // rows. id[1] looks at the next row, which makes row 4 match because 3 follows it. Counting
    // from the rows left by the earlier filter would change these results.
    for (const auto& [condition, expected] :
         {std::pair{u"getrow() <= 2", u"6,5"}, {u"cumulativesum(id) < 16", u"6,5,4"}, {u"id[1] = 3 or id = 6", u"6,4"}})
        for (const std::u16string_view before : {u"", u"id < 4", u"1 = 2"}) {
            Sales report;
            report.report().SetSort(u"id d");
            report.report().Sort();
            report.report().SetFilter(before);
            report.report().ApplyFilter();
            EXPECT_EQ(report.report().SetFilter(condition), 0);
            report.report().ApplyFilter();
            EXPECT_EQ(report.column(1), expected) << ShrToUtf8(before);
        }
}

TEST(Filter, AnOrderByTotalsFollowsTheRowsThatAreSeen) {
    // The average follows the rows that are seen: for 3 to 6 it is 4.5, so 5 and 6 lead. In the
    // last case the condition is asked in the order of all six rows, average 3.5, which is
    // 4,5,6,1,2,3; places 1 and 4 hold 4 and 1. The kept average of 2 would have given 3 and 6.
    for (const auto& [condition, expected] : {std::pair{u"id > 2", u"5,6,3,4"},
                                              {u"id > 2 and getrow() > 0", u"5,6,3,4"},
                                              {u"getrow() = 1 or getrow() = 4", u"4,1"}}) {
        Sales report;
        report.report().SetSort(u"if(id > avg(id for all), 0, 1) a, id a");
        report.report().Sort();
        report.report().SetFilter(u"id < 4");
        report.report().ApplyFilter();
        EXPECT_EQ(rfInstanceDescribe(report.instance, u"evaluate('avg(id for all)', 1)"), u"2"); // a field shows it
        report.report().SetFilter(condition);
        report.report().ApplyFilter();
        EXPECT_EQ(report.column(1), expected) << ShrToUtf8(condition);
    }
}

TEST(Filter, HidesRowsAndBringsThemBack) {
    Sales sales;
    RFRowframe& report = sales.report();
    EXPECT_EQ(report.SetFilter(u"amount > 8 and region like 'n%'"), 0);
    EXPECT_EQ(sales.column(1), u"1,2,3,4,5,6") << "not applied yet";
    // The result is the number of rows hidden, not of those left.
    EXPECT_EQ(report.ApplyFilter(), 4);
    EXPECT_EQ(sales.column(1), u"1,6");
    EXPECT_EQ(sales.column(1, RFBufferKind::filtered), u"5,4,3,2");

    // Unknown is not true: rows 3 and 4 have no region or no amount.
    report.SetFilter(u"region <> 'north'");
    EXPECT_EQ(report.ApplyFilter(), 3);
    EXPECT_EQ(sales.column(1), u"2,4,5") << "in the order of the select";

    EXPECT_EQ(report.SetFilter(u"region = "), -1);
    EXPECT_EQ(report.SetFilter(u"amount"), -1);
    EXPECT_EQ(report.ApplyFilter(), 3) << "the old condition holds";

    // Sort is not called here: ApplyFilter itself applies the new order to the returning rows.
    report.SetSort(u"id A");
    EXPECT_EQ(report.SetFilter(u""), 0);
    EXPECT_EQ(report.ApplyFilter(), 0);
    EXPECT_EQ(sales.column(1), u"1,2,3,4,5,6") << "rows that come back are put in order";

    report.SetFilter(u"id < 4");
    report.ApplyFilter();
    // The maximum is 6 although rows 4 to 6 are hidden at this moment; taken over the seen rows it
    // would be 3.
    report.SetFilter(u"id = max(id)");
    report.ApplyFilter();
    EXPECT_EQ(sales.column(1), u"6") << "totals of a condition are those of all rows that it is asked about";
}

TEST(Filter, ComparesByCodeUnitWhenAsked) {
    Sales report;
    report.report().SetFilter(u"region > 'Z'");
    report.report().ApplyFilter();
    EXPECT_EQ(report.column(1), u"");
    // By locale no region comes after Z. By code unit small letters do, but South and Abc do not.
    report.report().SetFilter(u"region > 'Z' \\s  ");
    report.report().ApplyFilter();
    EXPECT_EQ(report.column(1), u"1,4,6");
}
