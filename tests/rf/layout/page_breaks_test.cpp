// Which bands stand on which page.
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/render/layout/strip.h"
#include "tests/rf/layout/painted_report.h"

namespace {

// A page after the other: rows by number, group headers as "A" and "B" with their row, trailers as "a" and "b", "S" for
// the summary. "+" marks what began on an earlier page.
std::string pagesOf(RFInstance& instance) {
    // Page n is the strip from n * pageHeight up to the next multiple of it. The strip holds no
    // page headers or footers, so a header and a footer of 10 leave 80 of 100.
    const int32_t height = instance.pages.pageHeight;
    std::string pages;
    for (int page = 0; page < instance.pages.count(); ++page) {
        pages += page == 0 ? "" : " | ";
        std::string bands;
        const int32_t top = page * height;
        rfForEachStripBand(instance, top, top + height, [&](const RFStripBand& band) {
            bands += bands.empty() ? "" : " ";
            // A band that crosses a break is met in both strips. A row of 150 on pages of 100
            // begins at 0, above the top of the second page at 100, and reads "+0" there.
            if (band.top < top)
                bands += "+";
            // The index counts from 0, so the group of level 1 gives A and a, and that of level 2
            // gives B and b.
            const char level = char(band.band->index);
            if (band.band->kind == RFBandKind::groupHeader)
                bands += char('A' + level);
            else if (band.band->kind == RFBandKind::groupTrailer)
                bands += char('a' + level);
            // Headers and trailers have their letter already and get the row as well: A4 stands
            // above row 4, a3 below row 3. A line with several rows across is known by its first
            // row.
            bands += band.band->kind == RFBandKind::summary ? "S" : std::to_string(band.row);
        });
        pages += bands;
    }
    return pages;
}

// rows and across come last and have defaults, so a case gives them only where it departs from
// seven rows, one to a line.
struct Case {
    const char* what;
    const char* bands;
    const char* pages;
    int rows = 7;
    int across = 1;
};

constexpr const char* kText = R"( font.face="Liberation Sans" font.height="-9" color="0" alignment="0" border="0"
                                  background.mode="1" background.color="536870912")";

// On paper of 100 pixels. The first four of the sales are from Bremen, the others from Wien.
PaintedReport printed(const Case& test) {
    std::vector<Sale> sales;
    // Every name differs and the city changes once, between rows 3 and 4. A group by name
    // therefore holds a single row.
    for (int i = 0; i < test.rows; ++i)
        sales.push_back({"Name" + std::to_string(i), i < 4 ? "Bremen" : "Wien"});
    PaintedReport report(std::string(test.bands) + " text(band=summary text=\"all\" x=\"0\" y=\"0\" width=\"50\" " +
                             "height=\"10\"" + kText + ")",
                         sales, "units=1 rows_per_detail=" + std::to_string(test.across));
    if (report.instance) {
        // This has to precede layOut, since rows move to whole pages only in printing. Laid out
        // without it, as in the screen test below, a row of 30 that begins at 90 stays there and
        // crosses the line at 100.
        report.beginPrinting();
        report.layOut(300, 100);
    }
    return report;
}

// A break may come before the page is full, to keep a trailer or the summary with the last row.
// Where headers of groups come again, page one has a header and three rows, 20 + 60 = 80. Row 3
// would still fit, but its trailer would end at 110, so both go on. Page two then takes 20 + 20 +
// 10 + 20 + 20 = 90.
TEST(PageBreaks, PutWholeRowsOnPages) {
    // The rule has limits. With a trailer of 70, row 3 would need 20 + 20 + 70 = 110 on a new
    // page, more than the paper, so it stays and the trailer goes alone. A header of 99 would
    // leave 1 pixel, and the pages are expected to hold five rows of 20 as if it took nothing.
    const Case cases[] = {
        {"an exact fit", "header(height=0) detail(height=20) footer(height=0) summary(height=0)", "0 1 2 3 4 | 5 6 S"},
        {"room for the summary below the last row",
         "header(height=10) detail(height=20) footer(height=10) summary(height=30)", "0 1 2 3 | 4 5 | 6 S"},
        {"rows taller than a page go on", "header(height=0) detail(height=150) footer(height=0) summary(height=20)",
         "0 | +0 | 1 | +1 S", 2},
        {"headers of groups come again",
         "header(height=0) detail(height=20) footer(height=0) summary(height=0) "
         "group(level=1 header.height=20 trailer.height=10 by=(\"city\"))",
         "A0 0 1 2 | A3 3 a3 A4 4 | A5 5 6 a6 S"},
        {"those of a tree, too",
         "header(height=0) detail(height=20) footer(height=0) summary(height=0) "
         "group(level=1 header.height=20 trailer.height=10 by=(\"city\")) tree(type=1 defaultexpandtolevel=2)",
         "A0 0 1 2 | A3 3 a3 A4 4 | A5 5 6 a6 S"},
        {"unless the group suppresses them",
         "header(height=0) detail(height=20) footer(height=0) summary(height=0) "
         "group(level=1 header.height=20 trailer.height=10 header.suppress=yes by=(\"city\"))",
         "A0 0 1 2 | 3 a3 A4 4 5 | 6 a6 S"},
        {"a group on a new page",
         "header(height=0) detail(height=10) footer(height=0) summary(height=0) "
         "group(level=1 header.height=20 trailer.height=0 newpage=yes by=(\"city\"))",
         "A0 0 1 2 3 | A4 4 5 6 S"},
        {"groups in groups",
         "header(height=0) detail(height=10) footer(height=0) summary(height=0) "
         "group(level=1 header.height=10 trailer.height=10 by=(\"city\")) "
         "group(level=2 header.height=10 trailer.height=10 by=(\"name\"))",
         "A0 B0 0 b0 B1 1 b1 B2 2 b2 | A3 B3 3 b3 a3 A4 B4 4 b4 | A5 B5 5 b5 B6 6 b6 a6 S"},
        {"an inner group on a new page, also where the outer one begins",
         "header(height=0) detail(height=10) footer(height=0) summary(height=0) "
         "group(level=1 header.height=0 trailer.height=0 by=(\"city\")) "
         "group(level=2 header.height=0 trailer.height=0 newpage=yes by=(\"name\"))",
         "0 | 1 | 2 | 3 | 4 | 5 | 6 S"},
        {"headers that leave no room", "header(height=99) detail(height=20) footer(height=0) summary(height=0)",
         "0 1 2 3 4 | 5 6 S"},
        {"headers taller than the paper", "header(height=900) detail(height=20) footer(height=900) summary(height=0)",
         "0 1 2 3 4 | 5 6 S"},
        {"group headers taller than the paper do not come again",
         "header(height=0) detail(height=50) footer(height=0) summary(height=0) "
         "group(level=1 header.height=150 trailer.height=0 by=(\"city\"))",
         "A0 | +A0 0 | 1 S", 2},
        {"three across, and the last one alone",
         "header(height=0) detail(height=40) footer(height=0) summary(height=20)", "0 3 | 6 S", 7, 3},
        {"a group ends its line, and its trailer stays with it",
         "header(height=0) detail(height=30) footer(height=0) summary(height=0) "
         "group(level=1 header.height=20 trailer.height=30 by=(\"city\"))",
         "A0 0 | A2 2 a3 | A4 4 | A6 6 a6 S", 7, 2},
        {"the summary stays with a last line that a group shortened",
         "header(height=0) detail(height=30) footer(height=0) summary(height=20) "
         "group(level=1 header.height=0 trailer.height=0 by=(\"city\"))",
         "0 3 | 4 S", 7, 3},
        {"a last row stays where it is when a page has no room for it, its header and the trailer",
         "header(height=0) detail(height=20) footer(height=0) summary(height=0) "
         "group(level=1 header.height=20 trailer.height=70 by=(\"city\"))",
         "A0 0 1 2 3 | a3 S", 4},
        {"a header stays with its trailer where rows have no height",
         "header(height=0) detail(height=0) footer(height=0) summary(height=0) "
         "group(level=1 header.height=30 trailer.height=30 by=(\"city\"))",
         "A0 0 3 a3 | A4 4 6 a6 S"},
        {"rows without height", "header(height=0) detail(height=0) footer(height=0) summary(height=0)", ""},
    };
    for (const Case& test : cases) {
        PaintedReport report = printed(test);
        // A fatal check, because the next line dereferences the instance. It ends the whole test,
        // and the cases after it are not run.
        ASSERT_TRUE(report.instance) << test.what;
        EXPECT_EQ(pagesOf(*report.instance), test.pages) << test.what;
    }
}

// Pages of 100 pixels: below four rows there is room for the text of a trailer, and not for the space under it.
TEST(PageBreaks, KeepBlankRoomWhereAFormStandsInTheForeground) {
    // The band is 60 high and its text only 10. After four rows it begins at 80, so the text ends
    // at 90 and the band at 140.
    const std::string trailer = "summary(height=0) group(level=1 header.height=0 trailer.height=60 by=(\"city\")) "
                                "text(band=trailer.1 text=\"total\" x=\"0\" y=\"0\" width=\"50\" height=\"10\"" +
                                std::string(kText) + ") ";
    const auto over = [](int top, const std::string& visible = "1") {
        return "rectangle(band=foreground x=\"0\" y=\"" + std::to_string(top) + "\" width=\"200\" height=\"" +
               std::to_string(100 - top) + "\" visible=\"" + visible + "\") ";
    };
    // With the foreground from 65 on, the full 60 pixels count: row 3 goes on with its trailer,
    // and 20 + 60 + 20 fill page two. An expression in visible counts as shown, even one that
    // holds for the last page alone. A plain 0 changes nothing, nor does a rectangle from the top.
    const std::pair<std::string, std::string> cases[] = {
        {trailer, "0 1 2 3 a3 | 4 5 | 6 a6 S"},
        {trailer + over(65), "0 1 2 | 3 a3 4 | 5 6 a6"},
        {trailer + over(65, "0~tif(page() = pageCount(), 1, 0)"), "0 1 2 | 3 a3 4 | 5 6 a6"},
        {trailer + over(65, "0"), "0 1 2 3 a3 | 4 5 | 6 a6 S"},
        {trailer + over(0), "0 1 2 3 a3 | 4 5 | 6 a6 S"}, // a frame around the page
    };
    for (const auto& [more, pages] : cases) {
        const std::string bands = "header(height=0) detail(height=20) footer(height=0) " + more;
        PaintedReport report = printed({"", bands.c_str(), ""});
        ASSERT_TRUE(report.instance) << bands;
        EXPECT_EQ(pagesOf(*report.instance), pages) << bands;
    }
}

// Two rows of 50 fill a page. Wien begins with row 4 on page 3, where the group's own count starts
// again at 1. Row 6 is on page 4, the second of its group: 4/2.
TEST(PageBreaks, CountPagesAnewWhereAGroupAsksForIt) {
    PaintedReport report = printed({"",
                                    "header(height=0) detail(height=50) footer(height=0) summary(height=0) "
                                    "group(level=1 header.height=0 trailer.height=0 newpage=yes resetpagecount=yes "
                                    "by=(\"city\"))",
                                    ""});
    std::string numbers;
    for (int row = 0; row < 7; ++row)
        numbers += std::to_string(report.row(row).page) + "/" + std::to_string(report.row(row).groupPage) + " ";
    EXPECT_EQ(numbers, "1/1 1/1 2/2 2/2 3/1 3/1 4/2 ");
}

// Without beginPrinting a page is a view of 100 over rows that follow without gaps. Seven rows of
// 30 make 210 pixels, thus three views. The expected page is the one in which a row ends: row 3
// runs from 90 to 120 and counts to page 2, which reads 23.
TEST(PageBreaks, OnTheScreenCountViewsAndMoveNoRow) {
    PaintedReport report("header(height=0) detail(height=30) footer(height=0) summary(height=0)", std::vector<Sale>(7));
    report.layOut(300, 100);
    std::string pages;
    for (int row = 0; row < 7; ++row) {
        EXPECT_EQ(report.row(row).top, 30 * row);
        const std::string question = "evaluate('page() * 10 + pagecount()', " + std::to_string(row + 1) + ")";
        pages += ShrToUtf8(rfInstanceDescribe(*report.instance, ShrFromUtf8(question))) + " ";
    }
    EXPECT_EQ(pages, "13 13 13 23 23 23 33 ");
}

// The report is laid out 50 wide and painted on a sheet of 100. The point at 70 lies beyond the 50
// but within the 90 of the rectangle, so it is black only where the title may run past that width.
TEST(NewspaperColumns, LetATitleThatStandsOnceRunAcross) {
    for (const bool standsOnce : {false, true}) {
        PaintedReport report(
            R"(header(height=20) detail(height=20) rectangle(band=header x="0" y="0" width="90" height="20"
                                brush.hatch="6" brush.color="0" hidesnaked=)" +
                std::to_string(standsOnce) + ")",
            {{"a"}});
        report.beginPrinting();
        report.layOut(50, 100);
        report.instance->view.printColumn = 1;
        CVPictureDevice sheet({100, 100});
        rfPaintReport(*report.instance, sheet, CVRect{0, 0, 100, 100});
        EXPECT_EQ(sheet.picture().pixel({70, 10}), standsOnce ? kBlack : kWhite);
    }
}

TEST(PageBreaks, ATextMayFillABook) {
    // Far more lines than a page of 100 can hold: the row has to grow over many pages without its
    // height being cut.
    constexpr int kLines = 2000;
    std::string text;
    for (int line = 0; line < kLines; ++line)
        text += "line\n";
    PaintedReport report("detail(height=10 height.autosize=yes) column(band=detail id=1 x=\"0\" y=\"0\" width=\"200\" "
                         "height=\"10\" height.autosize=yes" +
                             std::string(kText) + ")",
                         {{text}, {"short"}});
    report.beginPrinting();
    report.layOut(300, 100);
    const int line = report.instance->columns->columns[1].object->fontAt(*report.instance, 0).metrics().height;
    EXPECT_GE(report.row(0).height, kLines * line);
}

// The first height is the largest that a 32-bit int holds, the second its negative, and 101 is one
// more than the paper. Two of the first added together exceed that range. No exact pages are
// expected, only that layout and painting come to an end.
TEST(PageBreaks, EndWhateverTheHeights) {
    for (const std::string height : {"2147483647", "-2147483647", "101"}) {
        const std::string group = " header.height=" + height + " trailer.height=" + height;
        const std::string bands = "header(height=" + height + ") detail(height=" + height +
                                  ") footer(height=" + height + ") summary(height=" + height + ") group(level=1" +
                                  group + " by=(\"city\"))" + " group(level=2" + group + " by=(\"name\"))";
        PaintedReport report = printed({"", bands.c_str(), ""});
        ASSERT_TRUE(report.instance) << height;
        EXPECT_LE(report.instance->pages.count(), 7 * 500) << height;
        // No row may begin above the end of the one before it, which a sum that wrapped round
        // would break.
        for (int row = 1; row < 7; ++row)
            EXPECT_GE(report.row(row).top, report.row(row - 1).top + report.row(row - 1).height) << height;
        report.paint(300, 100);
    }
}

// Whatever runs over the end of a page: a row, the trailer of its group or the summary.
TEST(PageBreaks, WhatIsCarriedForwardIsBroughtForward) {
    const std::string place = std::string(" x=\"0\" y=\"0\" width=\"90\" height=\"10\"") + kText + ")";
    // brought takes the row's own amount off again, so in the header it is the sum before the
    // first row of the page. carried, in the footer, includes the last row.
    const std::string sums = " compute(name=brought band=header expression=\"cumulativeSum(amount for all) - amount\"" +
                             place + " compute(name=carried band=footer expression=\"cumulativeSum(amount for all)\"" +
                             place;
    for (const char* detail : {"20", "30", "45", "130", "250"})
        for (const char* trailer : {"0", "50", "150"}) {
            PaintedReport report(
                "header(height=10) footer(height=10) summary(height=90) detail(height=" + std::string(detail) +
                    ") group(level=1 header.height=20 trailer.height=" + trailer + " by=(\"city\"))" + sums,
                {{"a", "Bremen", 1}, {"b", "Bremen", 2}, {"c", "Wien", 4}, {"d", "Wien", 8}, {"e", "Wien", 16}});
            report.beginPrinting();
            report.layOut(300, 100);
            RFInstance& instance = *report.instance;
            const auto shown = [&](const char16_t* name, int row) {
                RFShownText text;
                const auto& field = static_cast<const RFComputeGob&>(*instance.report->FindObjectByName(name));
                return ShrToUtf8(field.GetText(instance, row, text));
            };
            std::string carried = "0";
            for (int page = 1; page <= instance.pages.count(); ++page) {
                instance.view.pageNumber = page;
                // Pages count from 1, the strip from 0. Page and scroll position are set before
                // the visible rows are computed, since firstRow and lastRow are read right after.
                instance.view.scrollY = (page - 1) * instance.pages.pageHeight;
                rfInstanceComputeVisibleRows(instance);
                // If page one ends with row 2, its footer shows 1 + 2 + 4 = 7. Page two then
                // begins with row 3 and shows 15 - 8 = 7. A row skipped or counted twice at a
                // break would make the two differ.
                EXPECT_EQ(shown(u"brought", instance.view.firstRow), carried)
                    << detail << " " << trailer << " " << page;
                carried = shown(u"carried", instance.view.lastRow);
            }
            // This is 1 + 2 + 4 + 8 + 16, so the last page has to reach the last row.
            EXPECT_EQ(carried, "31");
        }
}

} // namespace
