// Nested reports on paper.
#include "rf/engine/render/grid/grid_columns.h"
#include "tests/rf/nested/family.h"

#include <set>

namespace {

using NestedPages = Family;

// The band starts at 32 and grows with the child in it, so a long child can carry its parent row
// on to further pages.
const std::string kGrowing = "detail(height=32 height.autosize=yes) ";
// Hands the n of the parent row to the child as its one argument, which the child's statement
// reads as :p. For the parent row 3 the condition "n <= :p * 2" therefore brings six rows.
const std::string kByRow = R"(nest_arguments=(("n")))";
// The unbound table gives a composite its single row without a select, so whatever appears on the
// paper comes from the children.
const std::string kComposite = R"(table(column=(type=char(1) name=a dbname="a") unbound="yes") )";

// Lines "PREFIX7.3": the argument and the number.
std::string lines(const std::string& prefix, const std::string& condition, const std::string& bands = {}) {
    // The fixed words head and foot show in the printed text where each part of the child begins
    // and ends. The condition may use :p, because numbers() is told of an argument by its second
    // parameter. Callers append further bands and objects to the result.
    return "header(height=16) detail(height=16) footer(height=16) " + bands + numbers(condition, true) +
           field("header", "'head'") + field("detail", "'" + prefix + "' + p + '.' + n") + field("footer", "'foot'");
}

// Sorts the texts of a page into strips 100 wide and wants at least 14 between two texts of a
// strip. With one at y 100, another at 113 fails, because lower_bound(100) finds the first, while
// one at 114 passes. Texts in different strips are not compared, so tests must keep neighbours in
// strips of their own. The last check wants text on the last page, which shows that no blank page
// trails; it needs at least one text.
void expectNothingCutOrCovered(const Printout& printout) {
    std::map<std::pair<int, int>, std::set<int>> taken;
    for (const PrintedText& one : printout.texts) {
        EXPECT_TRUE(one.isWhole) << one.text << " on page " << one.page;
        std::set<int>& column = taken[{one.page, one.x / 100}];
        const auto near = column.lower_bound(one.y - 13);
        EXPECT_TRUE(near == column.end() || *near > one.y + 13) << one.text << " on page " << one.page;
        column.insert(one.y);
    }
    EXPECT_EQ(printout.texts.back().page, printout.pages);
}

// Lines are 16 high, so 11 of them fill 176 of the 184. The first page holds P1 with its five
// lines and then P2, head, two rows and foot. The four rows of the second child are thus split two
// and two, with head and foot around both parts. The word end slides up or down to stay below the
// last part.
TEST_F(NestedPages, AChildGoesOnUnderItsHeaderAndWhatFollowsMovesDown) {
    define("c", lines("c", "n <= :p * 2"));
    open(kGrowing + numbers("n <= 3") + field("detail", "'P' + n") + child("detail", "c", kByRow, 16) +
         field("detail", "'end'", 0, 32, "slideup=allabove") + "detail(height=48 height.autosize=yes)");
    ASSERT_EQ(retrieve(), 3);
    EXPECT_EQ(printOf(*parent->instance, 184).words(),
              "P1 head c1.1 c1.2 foot end P2 head c2.1 c2.2 foot | head c2.3 c2.4 foot end P3 head c3.1 c3.2 c3.3 foot "
              "| head c3.4 c3.5 c3.6 foot end");
}

// Whatever the height of the paper and wherever the child stands.
TEST_F(NestedPages, NoRowIsLostDoubledOrCut) {
    // The remainder makes grandchildren of 0 to 4 rows. Rows whose n is a multiple of five have an
    // empty one, so the deep report also covers children that take no room between others that do.
    define("g", lines("xg", "n <= :p % 5"));
    define("plain", lines("x", "n <= :p * 4"));
    define("grid", lines("x", "n <= :p * 4"), "processing=1");
    // The columns are 100 wide to agree with the strips of expectNothingCutOrCovered(). Otherwise
    // rows side by side could be taken for rows that cover each other.
    define("columns", lines("x", "n <= :p * 4"), "print.columns=3 print.columns.width=100");
    define("deep", lines("x", "n <= :p * 4") + kGrowing + child("detail", "g", kByRow, 16));
    define("grouped", lines("x", "n <= :p * 4", "summary(height=16) ") + field("summary", "'sum'") +
                          R"srf(group(level=1 header.height=16 trailer.height=16 by=("int(n / 3)") ) )srf" +
                          field("header.1", "'open'") + field("trailer.1", "'close'"));
    // The first group holds all rows, as n > 0 is true throughout, and the second begins anew with
    // each row. A child in header.2 or trailer.2 therefore appears once for each parent row, just
    // as in the detail band.
    const std::string bands = "header(height=16) footer(height=16) detail(height=48 height.autosize=yes) "
                              "summary(height=48 height.autosize=yes) " +
                              numbers("n <= 4") + R"(group(level=1 header.height=16 trailer.height=16 by=("n > 0"))
        group(level=2 header.height=48 trailer.height=48 header.height.autosize=yes trailer.height.autosize=yes by=("n")) )" +
                              field("header", "'top'") + field("footer", "'bottom'") + field("trailer.1", "'last'");
    for (const std::string name : {"plain", "grid", "columns", "deep", "grouped"}) {
        for (const std::string band : {"detail", "header.2", "trailer.2", "summary"}) {
            // The closing word begins with x so that words("x") keeps it among the child's rows
            // and its place in the order is checked too. The word row stands at 300, to the right
            // of the three columns, where it cannot collide with them.
            open(bands + field(band, "'before'") + child(band, name, kByRow, 16) +
                 field(band, "'xend'", 0, 32, "slideup=allabove") + field("detail", "'row'", 300));
            ASSERT_EQ(retrieve(), 4);
            std::string expected;
            // The summary is printed once and takes its argument from the last parent row, so only
            // p = 4 with its 16 rows is expected there. The other bands give 4, 8, 12 and 16 rows.
            for (int p = band == "summary" ? 4 : 1; p <= 4; ++p) {
                for (int n = 1; n <= p * 4; ++n) {
                    expected += "x" + std::to_string(p) + "." + std::to_string(n) + " ";
                    for (int g = 1; name == "deep" && g <= n % 5; ++g)
                        expected += "xg" + std::to_string(n) + "." + std::to_string(g) + " ";
                }
                expected += "xend ";
            }
            // Steps of 7 do not divide the line height of 16, so the page ends fall at changing
            // places within a line. The 15 heights run from 240 to 338.
            for (int height = 240; height < 340; height += 7) {
                SCOPED_TRACE(name + " in " + band + " on sheets of " + std::to_string(height));
                const Printout printout = printOf(*parent->instance, height);
                // Page breaks are taken out before comparing, because where they fall depends on
                // the height while the order of the rows must not. A row lost, printed twice or
                // out of order changes the string.
                ASSERT_EQ(withoutPages(printout.words("x")) + " ", expected);
                // The band's own text must appear once for each parent row, even when the band
                // runs over several pages.
                EXPECT_EQ(printout.startingWith("row").size(), 4u);
                expectNothingCutOrCovered(printout);
                // The EXPECT checks above let the loop go on, so this ends the test at the first
                // height that fails, with the trace naming the combination.
                ASSERT_FALSE(HasFailure());
            }
        }
    }
}

// Newspaper columns take the rest of their page, and below them the band is empty.
TEST_F(NestedPages, NoPageIsBegunForBlankSpace) {
    // Below the line P1 there is room for five rows of 16 in the 84 that remain, so the eight rows
    // need both columns and end on the same page. Only newpage=yes of the group may then begin the
    // second page, not the height that the band has left over.
    define("c", "detail(height=16) " + numbers("n <= 8") + field("detail", "'c' + n"),
           "print.columns=2 print.columns.width=150");
    open("detail(height=64 height.autosize=yes) " + numbers("n <= 2") +
         "group(level=1 header.height=0 trailer.height=0 newpage=yes by=(\"n\")) " + field("detail", "'P' + n") +
         child("detail", "c", "", 16));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance, 100).words(), "P1 c1 c2 c3 c4 c5 c6 c7 c8 | P2 c1 c2 c3 c4 c5 c6 c7 c8");
}

// The footer leaves 64 of the 80, enough for four lines. The child's six rows begin in the group
// header and fill the first page alone, so count(n for page) is 0 there. The parent row comes on
// the second page after the last two lines, and there the count is 1.
TEST_F(NestedPages, ARowCountsOnItsPageNotOnThatOfItsHeader) {
    define("c", "detail(height=16) " + numbers("n <= 6") + field("detail", "'c'"));
    open("detail(height=16) footer(height=16) " + numbers("n <= 2") +
         "group(level=1 header.height=16 header.height.autosize=yes trailer.height=0 newpage=yes by=(\"n\")) " +
         child("header.1", "c") + field("detail", "'row'") + field("footer", "count(n for page)"));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance, 80).words(), "c c c c 0 | c c row 1 | c c c c 0 | c c row 1");
}

// The page header grows to 32 for two lines and the footer takes 16, which leaves room for two
// rows on 80. The first page begins with row 1 and shows its child, the second begins with row 3
// and shows h3.1 and h3.2. The footer's child has no arguments and is the same on both pages.
TEST_F(NestedPages, HeadersAndFootersShowTheChildOfTheirRow) {
    define("h", "detail(height=16) " + numbers("n <= 2", true) + field("detail", "'h' + p + '.' + n"));
    define("f", "detail(height=16) " + numbers("n = 9") + field("detail", "'f' + n"));
    open("header(height=16 height.autosize=yes) detail(height=16) footer(height=16) " + numbers("n <= 3") +
         child("header", "h", kByRow) + field("detail", "'r' + n") + child("footer", "f"));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance, 80).words(), "h1.1 h1.2 r1 r2 f9 | h3.1 h3.2 r3 f9");
}

// The statement gives 0, 3 and 8 rows for the three parents. With none, not even head and foot
// appear. In the fixed box of 70 these two take 32, and the remaining 38 hold two rows of 16, so
// c2.3 and the rows from c3.3 on are left out.
TEST_F(NestedPages, ABoxShowsTheRowsThatFitAndAnEmptyChildNothing) {
    define("c", lines("c", "n < :p * :p"));
    open("detail(height=80) " + numbers("n <= 3") +
         child("detail", "c", kByRow + R"( height.autosize=no height="70")"));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance).words(), "head c2.1 c2.2 foot head c3.1 c3.2 foot");
}

// The group header takes 64 with its child and the row 32, together 96. On a sheet of 170 the
// second header would still end at 160, but its row would need to reach 192, so both move to the
// next page.
TEST_F(NestedPages, AHeaderWithAChildStaysWithItsRow) {
    define("c", lines("c", "n = :p"));
    open("detail(height=32) " + numbers("n <= 2") +
         "group(level=1 header.height=32 header.height.autosize=yes trailer.height=0 by=(\"n\")) " +
         field("header.1", "'G' + n") + child("header.1", "c", kByRow, 16) + field("detail", "'row' + n"));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance, 170).words(), "G1 head c1.1 foot row1 | G2 head c2.2 foot row2");
}

TEST_F(NestedPages, AChildHasItsGroundsWhereItsObjectShowsThem) {
    // The child asks for its background in both rounds, so the difference in the picture can come
    // only from showbackground of the object.
    define("c", "header(height=16 color=\"255\") detail(height=16 color=\"255\") " + numbers("n = 1"),
           "print.preview.background=yes");
    for (const bool isShown : {false, true}) {
        open("detail(height=80) " + numbers("n <= 2") + child("detail", "c", isShown ? "showbackground=yes" : ""), "",
             RF_VERTICAL_BAR);
        retrieve();
        // The picture starts out white, so pixels that nobody paints are not counted. The canvas
        // gets its line length in bytes, 400 pixels of 4 bytes each.
        std::vector<uint32_t> pixels(400 * 200, 0xFFFFFFFF);
        const RFCanvas canvas{pixels.data(), 400, 200, 1600};
        rfPaintDC(parent->window, &canvas, nullptr);
        // The threshold of 1000 is low: one band 16 high passes it at a width of 63. It tells
        // painted bands from a few stray pixels without fixing their exact size.
        EXPECT_EQ(std::ranges::count(pixels, 0xFFFF0000) > 1000, isShown);
    }
}

// White headings would be missing without a word.
TEST_F(NestedPages, PrintingTellsOfGroundsThatItsObjectLeavesOut) {
    define("c", "detail(height=16 color=\"255\") " + numbers("n = 1"), "print.background=yes");
    for (const bool isShown : {false, true}) {
        open("detail(height=80) " + numbers("n <= 2") + child("detail", "c", isShown ? "showbackground=yes" : ""));
        retrieve();
        // Drops what open and retrieve may have reported, so that only the print is judged. Two
        // parent rows show the child, yet one warning is expected for the whole print.
        warnings.clear();
        printOf(*parent->instance);
        EXPECT_EQ(
            std::ranges::count_if(warnings, [](const auto& one) { return one.find("showbackground=yes") != one.npos; }),
            isShown ? 0 : 1);
    }
}

// Four labels of 120 by 40 fit on a sheet, so the fifth row goes to a second one. The child is 110
// wide to stay within its label. With the table emptied before printing, a select made during the
// print would bring no rows and its labels would lack their text.
TEST_F(NestedPages, EachLabelShowsTheChildOfItsRow) {
    define("c", "detail(height=16) " + numbers("n = :p", true) + field("detail", "'c' + n"));
    open("detail(height=40) " + numbers("n <= 5") + child("detail", "c", kByRow + R"( width="110")"),
         "processing=2 label.width=120 label.height=40 label.rows=2 label.columns=2");
    retrieve();
    database.run(u"DELETE FROM t"); // the retrieve has brought them all
    EXPECT_EQ(printOf(*parent->instance, 100).words(), "c1 c2 c3 c4 | c5");
}

// The sheets are 400 wide.
TEST_F(NestedPages, TheChildrenDecideHowManySheetsGoAcross) {
    std::string cells;
    // The six cells begin at 2, 104, 206, 308, 410 and 512 and are taken as 100 wide. The fourth
    // would reach 408 and so cannot stay whole on a sheet of 400.
    for (int cell = 0; cell < 6; ++cell)
        cells += field("detail", "'c" + std::to_string(cell) + "'", 2 + cell * 102);
    define("grid", "detail(height=16) " + numbers("n = 1") + cells, "processing=1");
    define("narrow", "detail(height=16) " + numbers("n = 1") + field("detail", "'c'"));
    define("inner", kGrowing + kComposite + child("detail", "grid", R"(slideleft=yes x="50")"), "processing=5");
    // Each case has the object, its text and the number of sheets. An object 900 wide with narrow
    // contents still takes one sheet, as the contents count and not the box. In the last case the
    // offsets 100 and 50 add up, so c2 would span 356 to 456 and moves on, and c5 needs a third
    // sheet.
    const std::tuple<std::string, std::string, int> cases[] = {
        {child("detail", "narrow", R"(width="900")"), "c", 1},
        {child("detail", "grid", "slideleft=yes"), "c0 c1 c2 | c3 c4 c5", 2},
        {child("detail", "inner", R"(x="100")"), "c0 c1 | c2 c3 c4 | c5", 3},
    };
    for (const auto& [object, expected, sheets] : cases) {
        open(kGrowing + kComposite + object, "processing=5");
        retrieve();
        const Printout printout = printOf(*parent->instance);
        EXPECT_EQ(printout.words(), expected);
        EXPECT_EQ(printout.pages, sheets);
        for (const PrintedText& cell : printout.texts)
            EXPECT_LE(cell.x + 100, 400) << cell.text;
    }
}

TEST_F(NestedPages, AFrameMovesToTheNextSheetWithItsGrid) {
    define("grid", "detail(height=16) " + numbers("n = 1") + field("detail", "'c0'", 2) + field("detail", "'c1'", 104),
           "processing=1 grid.lines=1");
    // At 150 the second cell ends at 354 and all stays on the first sheet. At 350 the first cell
    // would already pass 400, so the grid begins on the second sheet and leaves the first without
    // text.
    for (const auto& [x, expected] : {std::pair("150", "c0 c1"), std::pair("350", "| c0 c1")}) {
        open(kGrowing + kComposite + child("detail", "grid", std::string("slideleft=yes border=\"2\" x=\"") + x + "\""),
             "processing=5");
        retrieve();
        const Printout printout = printOf(*parent->instance);
        EXPECT_EQ(printout.words(), expected);
        ASSERT_FALSE(printout.filled.empty());
        // The first filled area must be on the page of the first text. A border or grid line left
        // behind on the sheet before would come first and fail here.
        EXPECT_EQ(printout.filled.front(), printout.texts.front().page);
    }
}

TEST_F(NestedPages, WhatReplacesAGridThatHasMovedStandsInItsDefinedPlace) {
    const std::string row = "detail(height=16) " + numbers("n = 1") + field("detail", "'c0'", 2);
    define("grid", row, "processing=1");
    define("plain", row);
    open(kGrowing + kComposite + child("detail", "grid", "slideleft=yes x=\"730\""), "processing=5", 0);
    retrieve();
    RFInstance& instance = *parent->instance;
    // The shift is read only after a new layout, since the object's place on paper depends on what
    // it holds at the time. The object is looked up by name on each call.
    auto shift = [&] {
        instance.report->Relayout(true);
        return rfShiftOnPaper(instance, *instance.report->FindObjectByName(u"grid"));
    };
    // The cell would span 732 to 832 and cross the sheet edge at 800, so the grid is pushed to the
    // right. The object keeps the name grid when another report takes its place, and the plain
    // report must not inherit that push.
    EXPECT_GT(shift(), 0);
    EXPECT_EQ(parent->modify(u"grid.dataobject='plain'"), "");
    retrieve();
    EXPECT_EQ(shift(), 0);
}

TEST_F(NestedPages, ACompositeStartsPagesAndKeepsFootersDown) {
    // The text shows the child's own page and page count, then the page of the whole print after
    // the @, then the sum over all the child's rows. For b, whose rows 1 to 7 add up to 28, that
    // sum stays the same on both of its pages.
    const std::string page = "'p' + page() + '/' + pageCount() + '@' + pageAbs() + ' ' + sum(n for all)";
    define("a",
           "detail(height=16) footer(height=16) " + numbers("n <= 2") + field("detail", "'a'") + field("footer", page));
    define("b",
           "detail(height=16) footer(height=16) " + numbers("n <= 7") + field("detail", "'b'") + field("footer", page));
    // In the first case a takes 48 with its footer, and the 52 left hold two rows and the footer
    // of b. With newpage the first child begins no page of its own, as nothing precedes it. With
    // trail_footer=no the footer of a goes to the foot of the sheet, so b has to begin on the
    // next.
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"", "", "a a p1/1@1 3 b b p1/2@1 28 | b b b b b p2/2@2 28"},
        {"newpage=yes", "newpage=yes", "a a p1/1@1 3 | b b b b b p1/2@2 28 | b b p2/2@3 28"},
        {"trail_footer=no", "", "a a p1/1@1 3 | b b b b b p1/2@2 28 | b b p2/2@3 28"},
    };
    for (const auto& [first, second, expected] : cases) {
        open(kGrowing + kComposite + child("detail", "a", first) +
                 child("detail", "b", second + " slideup=allabove", 16),
             "processing=5");
        ASSERT_EQ(retrieve(), 1);
        const Printout printout = printOf(*parent->instance, 100);
        EXPECT_EQ(printout.words(), expected) << first;
        // A footer 16 high at the foot of a sheet of 100 begins at 84, so its text lies below that
        // only when it does not trail the rows.
        EXPECT_EQ(printout.startingWith("p")[0].y > 84, first == "trail_footer=no");
    }
}

TEST_F(NestedPages, ACompositeHasNoEmptyPages) {
    for (const char* name : {"a", "b"})
        define(name, "detail(height=16) " + numbers("n <= 2") + field("detail", std::string("'") + name + "'"));
    define("none", "detail(height=16) " + numbers("n > 99") + field("detail", "'x'"));
    // Children without rows ask for a new page and a footer at the foot as well, once between a
    // and b and once at the end. Neither may add a page, so only b begins one.
    const std::string below = "newpage=yes trail_footer=no slideup=allabove";
    open(kGrowing + kComposite + child("detail", "a", "trail_footer=no") + child("detail", "none", below, 24) +
             child("detail", "b", below, 48) + child("detail", "none", below, 72),
         "processing=5");
    ASSERT_EQ(retrieve(), 1);
    EXPECT_EQ(printOf(*parent->instance, 100).words(), "a a | b b");
}

TEST_F(NestedPages, AChildFillsMoreThanAHundredPagesButAnAbsurdRowDoesNot) {
    // The table is joined with itself, so its 60 rows give 3600. At ten lines on a sheet of 160
    // that makes 360 pages, and none may be dropped.
    define("long",
           "detail(height=16) " +
               std::string(R"(table(column=(type=long name=n dbname="n") retrieve="SELECT a.n FROM t a, t b") )") +
               field("detail", "'x'"));
    open(kGrowing + kComposite + child("detail", "long"), "processing=5");
    retrieve();
    const Printout printout = printOf(*parent->instance, 160);
    EXPECT_EQ(printout.texts.size(), 3600u);
    EXPECT_EQ(printout.pages, 360);

    // Header and row together come to 4000000000, more than a signed 32-bit number holds, and on
    // sheets of 160 one such row would run to millions of pages. The print must come to an end
    // with at most 300.
    define("tall", "header(height=2000000000) detail(height=2000000000) " + numbers("n <= 2") + field("detail", "'x'"));
    open(kGrowing + kComposite + child("detail", "tall"), "processing=5");
    retrieve();
    EXPECT_LE(printOf(*parent->instance, 160).pages, 300);
}

TEST_F(NestedPages, ThePreviewHasThePrintersPagesAtAnyZoom) {
    define("c", lines("c", "n <= :p * 9"));
    open(kGrowing + numbers("n <= 6") + child("detail", "c", kByRow, 16), "print.paper.size=9", RF_VERTICAL_BAR);
    retrieve();
    EXPECT_EQ(parent->describe(u"rowframe.print.preview"), "yes");
    int printed = 0;
    // Picks the number of printed pages out of the event that ends the print and leaves it alone
    // for all other events. The handler has to be in place before the PDF is saved.
    parent->during = [&](int event, const int64_t* arguments) {
        printed = event == RF_PRINT_END ? int(arguments[0]) : printed;
    };
    ASSERT_EQ(rfSavePdf(parent->window, (folder / "out.pdf").u16string().c_str()), 1);
    // The preview is compared only after a print of more than two pages, since with a single page
    // the counts could agree by chance.
    EXPECT_GT(printed, 2);
    for (const char16_t* zoom : {u"rowframe.print.preview.zoom=30", u"rowframe.print.preview.zoom=250"}) {
        parent->modify(zoom);
        EXPECT_EQ(parent->describe(u"evaluate('pageCount()', 1)"), std::to_string(printed));
    }
}

} // namespace
