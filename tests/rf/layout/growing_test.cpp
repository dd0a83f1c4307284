// Bands that take the height of what stands in them, and objects that close the gaps.
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/label_layout.h"
#include "tests/rf/layout/painted_report.h"

#include <set>

namespace {

// Later attributes have to win over these: the test of the borders puts another border behind them
// and looks for a black line.
const std::string kLook =
    R"( font.face="DejaVu Sans" font.height="-9" alignment="0" border="0" color="0" background.mode="1" )";

std::string column(const std::string& more) {
    return "column(band=detail " + more + kLook + "tabsequence=10) ";
}

TEST(Growing, RowsTakeTheHeightOfTheirTexts) {
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                             column("id=1 x=\"0\" y=\"0\" width=\"100\" height=\"14\" height.autosize=yes"),
                         {{"short"}, {"a text that needs several lines in a column as narrow as this one"}, {"short"}});
    ASSERT_TRUE(report.instance);
    report.layOut(200, 300);
    const int line = report.instance->columns->columns[1].object->fontAt(*report.instance, 0).metrics().height;
    // 6 is what the band of 20 has below the column of 14, and 20 stays the least height.
    EXPECT_EQ(report.row(0).height, std::max(20, line + 6)) << "the space below stays";
    EXPECT_GE(report.row(1).height, 4 * line + 6);
    EXPECT_EQ((report.row(1).height - 6) % line, 0);
    EXPECT_EQ(report.row(2).top, report.row(1).top + report.row(1).height);
}

TEST(Growing, PicturesKeepTheirHeight) {
    // With bitmapname=yes the item names a picture and is not measured as text. A name keeps the
    // 50 of the column; an empty one takes no room, so the row stays at the 20 of its band.
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                             column("id=1 x=\"0\" y=\"0\" width=\"50\" height=\"50\" height.autosize=yes "
                                    "bitmapname=yes"),
                         {{"none.png"}, {""}});
    ASSERT_TRUE(report.instance);
    report.layOut(200, 300);
    EXPECT_GE(report.row(0).height, 50);
    EXPECT_EQ(report.row(1).height, 20);
}

// On paper, where it is known which row begins a page and shows the value again.
TEST(Growing, ARepetitionThatIsHiddenTakesNoRoom) {
    const std::string city = "a city whose name needs several lines in a column as narrow as this one";
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                             column("id=2 name=city x=\"0\" y=\"0\" width=\"100\" height=\"14\" height.autosize=yes") +
                             column("id=1 x=\"110\" y=\"0\" width=\"80\" height=\"14\"") + "sparse(names=\"city\")",
                         std::vector<Sale>(8, {"name", city}));
    ASSERT_TRUE(report.instance);
    report.beginPrinting();
    // This first layout finds the height of a row that shows the city; a page of 1000 has room for
    // the text in one piece.
    report.layOut(200, 1000);
    const int32_t shown = report.row(0).height;
    EXPECT_GT(shown, 60);
    for (const int32_t spare : {0, 1, 19}) { // below three rows on each page
        // A page holds a row that shows the city and two of 20 that hide it. A spare of up to 19
        // admits no fourth row, so the pattern is the same for 0, 1 and 19.
        report.layOut(200, shown + 40 + spare);
        std::string heights;
        for (int row = 0; row < 8; ++row)
            heights += report.row(row).height == shown ? 'S' : report.row(row).height == 20 ? '-' : '?';
        // Eight rows make pages of 3, 3 and 2, and S is the row that begins a page. A hidden city
        // that still took room would turn the rows after it into S.
        EXPECT_EQ(heights, "S--S--S-") << spare;
    }
}

TEST(Growing, AColumnThatIsMadeAsNarrowAsNothingMakesNoRowHigher) {
    // At 0 or 3 pixels hardly a letter fits. Breaking the text there would give a line for each
    // letter, while the row has to stay below 30.
    for (const int width : {0, 3}) {
        PaintedReport report(
            "header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                column("id=1 x=\"0\" y=\"0\" width=\"" + std::to_string(width) +
                       "\" height=\"14\" height.autosize=yes"),
            {{"a text of several words"}});
        report.layOut(200, 300);
        EXPECT_LT(report.row(0).height, 30) << width;
    }
}

// A number that is too wide gets smaller letters, and no second line that would stay empty.
TEST(Growing, RowsStayLowUnderANumberThatIsTooWide) {
    for (const char* const value : {"1234567 + getrow()", "'1234567'"}) {
        PaintedReport report("header(height=0) detail(height=14 height.autosize=yes) footer(height=0) "
                             "summary(height=0) compute(band=detail expression=\"" +
                                 std::string(value) +
                                 "\" x=\"0\" y=\"0\" width=\"40\" height=\"14\" height.autosize=yes" + kLook + ")",
                             {{"a"}});
        report.layOut(100, 200);
        // The quote decides what is expected: the text breaks in a width of 40 and makes the row
        // higher than 20, the number does not.
        EXPECT_EQ(report.row(0).height > 20, value[0] == '\'') << value;
    }
}

TEST(Growing, BandsHaveRoomForTheBordersOfWhatGrows) {
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) "
                         "compute(band=detail expression=\"name\" x=\"9\" y=\"5\" width=\"80\" height=\"14\" "
                         "height.autosize=yes" +
                             kLook + "border=\"2\")",
                         {{"a text that needs several lines in a field as narrow as this one"}});
    const CVPicture page = report.paint(100, 200);
    EXPECT_GT(report.row(0).height, 40);
    // The last line of pixels in the row belongs to the lower border. Were the band only as high
    // as the text, the border would fall outside of it.
    EXPECT_EQ(page.pixel({40, report.row(0).height - 1}), kBlack);
}

TEST(Growing, ObjectsSlideUpAndLeft) {
    struct Case {
        const char* what;
        const char* above;
        const char* sliding;
        int32_t x, y; // of an object that stands at 120, 60
    };
    // Upwards the gap closes wholly: a text from 10 to 40 that is empty lets the object go to 10,
    // not to 30. To the left the distance stays: 120 less the empty width of 80 is 40. A text
    // without height.autosize keeps its 30 even when empty, and nothing moves.
    const Case cases[] = {
        {"an empty text above", "x=\"120\" y=\"10\" width=\"80\" height=\"30\" height.autosize=yes",
         "slideup=directlyabove", 120, 10},
        {"another one beside it", "x=\"0\" y=\"10\" width=\"80\" height=\"30\" height.autosize=yes",
         "slideup=directlyabove", 120, 60},
        {"any above", "x=\"0\" y=\"10\" width=\"80\" height=\"30\" height.autosize=yes", "slideup=allabove", 120, 10},
        {"one that keeps its height", "x=\"120\" y=\"10\" width=\"80\" height=\"30\"", "slideup=directlyabove", 120,
         60},
        {"an empty text at its left", "x=\"10\" y=\"60\" width=\"80\" height=\"20\"", "slideleft=yes", 40, 60},
    };
    for (const Case& test : cases) {
        PaintedReport report(
            "header(height=0) detail(height=90) footer(height=0) summary(height=0) " +
                column(std::string("id=1 ") + test.above) +
                column(std::string("id=2 x=\"120\" y=\"60\" width=\"80\" height=\"20\" ") + test.sliding),
            {{""}});
        ASSERT_TRUE(report.instance) << test.what;
        report.layOut(300, 300);
        const RFGob& object = *report.instance->columns->columns[2].object;
        const RFRect rect = rfObjectRowRect(*report.instance, object, 0);
        EXPECT_EQ(rect.left, test.x) << test.what;
        EXPECT_EQ(rect.top, test.y) << test.what;
    }
}

TEST(Growing, ObjectsSlideOverAnEmptyOneThatBeginsWhereAnotherEnds) {
    // In row 0 the city fills 0 to 20 and the empty name begins at 20 without height, so the line
    // goes from 45 to 20 and not up to 0. In row 1 the name has a line of text and holds the rule
    // below 30.
    PaintedReport report("header(height=0) detail(height=90) footer(height=0) summary(height=0) " +
                             column("id=2 x=\"0\" y=\"0\" width=\"80\" height=\"20\"") +
                             column("id=1 x=\"0\" y=\"20\" width=\"80\" height=\"20\" height.autosize=yes") +
                             "line(name=rule band=detail x1=\"0\" y1=\"45\" x2=\"80\" y2=\"45\" slideup=directlyabove)",
                         {{"", "Bremen"}, {"text", "Wien"}});
    report.layOut(300, 300);
    const RFGob& rule = *report.instance->report->detail->objects.back();
    EXPECT_EQ(rfObjectRowY(*report.instance, rule, 0), 20);
    EXPECT_GT(rfObjectRowY(*report.instance, rule, 1), 30);
}

// Two lines of an address that may both be empty, and the town below them
TEST(Growing, LinesWithoutHeightStandInTheirOrder) {
    // Both columns begin at 20 and are 0 high, so their places alone do not tell which is first;
    // the order of definition does.
    const std::string line = " x=\"0\" y=\"20\" width=\"80\" height=\"0\" height.autosize=yes slideup=allabove";
    PaintedReport report("header(height=0) detail(height=90) footer(height=0) summary(height=0) " +
                             column("id=1" + line) + column("id=2" + line) +
                             "text(name=town band=detail text=\"York\" x=\"0\" y=\"20\" width=\"80\" height=\"15\" "
                             "slideup=allabove)",
                         {{"c/o Mill", "Flat 2"}, {"", "Flat 2"}, {"c/o Mill", ""}, {"", ""}});
    report.layOut(300, 300);
    const auto& objects = report.instance->report->detail->objects;
    for (int row = 0; row < 4; ++row) {
        // Each object has to begin where the heights of those before it end. With both texts empty
        // all three stand at 20; with one filled, the town is one line lower.
        int32_t y = 20;
        for (const auto& object : objects) {
            EXPECT_EQ(rfObjectRowY(*report.instance, *object, row), y) << row;
            y += rfObjectRowHeight(*report.instance, *object, row);
        }
    }
}

TEST(Growing, RowsSideBySideTakeTheHeightOfTheTallestInTheirLine) {
    const std::string tall = "a text that needs several lines in a column as narrow as this one";
    // Rows 0 and 1 share a line, and the second is tall. Row 2 would have row 3 beside it, but the
    // city changes there.
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) "
                         "group(level=1 header.height=0 trailer.height=0 by=(\"city\")) " +
                             column("id=1 x=\"0\" y=\"0\" width=\"99\" height=\"20\" height.autosize=yes") +
                             column("id=1 x=\"99\" y=\"0\" width=\"99\" height=\"20\" height.autosize=yes "
                                    "row_in_detail=2"),
                         {{"a", "Bremen"}, {tall, "Bremen"}, {"c", "Bremen"}, {tall, "Wien"}},
                         "units=1 rows_per_detail=2");
    report.layOut(200, 900);
    // Row 0 holds a single letter and gets its height from row 1 beside it.
    EXPECT_GT(report.row(0).height, 40);
    EXPECT_EQ(report.row(1).top, 0);
    EXPECT_EQ(report.row(2).height, 20) << "the next row belongs to another group and stands in its own line";
    EXPECT_EQ(report.row(3).height, report.row(0).height);
    EXPECT_EQ(rfInstanceRowColumnToObject(*report.instance, 3, 1).row, 3);
}

TEST(Growing, EveryRowHasItsOwnPlaces) {
    PaintedReport report("header(height=0) detail(height=20) footer(height=0) summary(height=0) " +
                             column("id=1 x=\"0\" y=\"0\" width=\"100\" height=\"20\"") +
                             column("id=2 x=\"110\" y=\"0\" width=\"80\" height=\"20\" slideleft=yes"),
                         {{""}, {std::string(80, 'W')}});
    report.paint(300, 300);
    const RFGob& city = *report.instance->columns->columns[2].object;
    // The name is 100 wide and the gap 10: without text the city goes to 0 + 10, with text it
    // stays at 110.
    EXPECT_EQ(rfInstanceGetObjectRect(*report.instance, 0, city)->left, 10);
    EXPECT_EQ(rfInstanceGetObjectRect(*report.instance, 1, city)->left, 110) << "a column never pushes to the right";
}

TEST(Growing, ObjectsThatWaitForEachOtherStillGetAPlace) {
    // Two objects at the same place that both slide both ways have each other to wait for; a
    // negative width and no height leave nothing to tell them apart.
    const std::string slides = " slideleft=yes slideup=allabove height.autosize=yes";
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                             column("id=1 x=\"50\" y=\"10\" width=\"-9\" height=\"0\"" + slides) +
                             column("id=2 x=\"50\" y=\"10\" width=\"-9\" height=\"0\"" + slides),
                         {{"", ""}});
    report.paint(100, 100);
    // The layout has to come to an end and leave the row at the height of its band.
    EXPECT_EQ(report.row(0).height, 20);
}

// Any pixel that is not plain white counts, so the soft edges of letters do too. y has to be
// inside the picture.
bool hasInk(const CVPicture& picture, int y) {
    for (int x = 0; x < picture.size().width; ++x)
        if (picture.pixel({x, y}) != kWhite)
            return true;
    return false;
}

// The heights of what is printed, from the top of the first page to the end of the last one.
std::vector<int> lettersPrinted(PaintedReport& report, int pageHeight) {
    // Printing has to begin before the layout, which then divides the rows for paper.
    report.beginPrinting();
    report.layOut(40, pageHeight);
    std::vector<int> heights;
    for (int page = 0; page < report.instance->pages.count(); ++page) {
        // The layout's own page height moves the view from page to page, while the picture has the
        // height that was asked for.
        const CVPicture picture = report.paint(40, pageHeight, page * report.instance->pages.pageHeight);
        for (int y = 0; y < pageHeight; ++y) {
            // A run of ink begins where the line above has none or at the top of a page. A letter
            // that a page end cuts in two thus gives two entries, each shorter than a whole one.
            if (hasInk(picture, y) && (y == 0 || !hasInk(picture, y - 1)))
                heights.push_back(0);
            if (hasInk(picture, y))
                ++heights.back();
        }
    }
    return heights;
}

TEST(Growing, ThePageEndCutsNoLineOfATextInAnyBand) {
    constexpr int kLines = 15;
    // An E is one unbroken run of ink from top to bottom, so each line of text gives one entry of
    // the same height.
    std::string text = "E";
    for (int line = 1; line < kLines; ++line)
        text += "\nE";
    const std::string bands = "header(height=0) footer(height=0) ", growing = "(height=0 height.autosize=yes) ";
    const auto group = [](const std::string& grows, const std::string& other) {
        return "detail(height=14) summary(height=0) group(level=1 " + grows + ".height=0 " + grows +
               ".height.autosize=yes " + other + ".height=0 by=(\"city\")) ";
    };
    const std::string longText = "id=1 x=\"0\" y=\"3\" width=\"40\" height=\"14\" height.autosize=yes";
    const std::string row = column("id=2 x=\"0\" y=\"0\" width=\"40\" height=\"14\"");
    const auto in = [&](const std::string& band) {
        std::string object = column(longText);
        return object.replace(object.find("band=detail"), 11, "band=" + band);
    };
    struct Case {
        std::string bands;
        int others; // than the lines of the text
    };
    // In the first case the second row brings one more E. In the others both rows show an E of
    // their own beside the long text, which makes 2.
    const Case cases[] = {
        {"detail" + growing + "summary(height=0) " + column(longText), 1},
        {"detail(height=14) summary" + growing + row + in("summary"), 2},
        {group("header", "trailer") + row + in("header.1"), 2},
        {group("trailer", "header") + row + in("trailer.1"), 2},
    };
    // Twenty page heights in a row let the page end fall at different places within a line.
    for (const Case& test : cases)
        for (int pageHeight = 90; pageHeight < 110; ++pageHeight) {
            const bool isInRow = test.others == 1;
            PaintedReport report(bands + test.bands, isInRow ? std::vector<Sale>{{text}, {"E"}}
                                                             : std::vector<Sale>{{text, "E"}, {text, "E"}});
            const std::vector<int> letters = lettersPrinted(report, pageHeight);
            ASSERT_FALSE(letters.empty());
            // Letters cut by a page end would add entries and differ in height from the first. The
            // detail case expects 15 + 1, the others 15 + 2.
            EXPECT_EQ(letters, std::vector<int>(size_t(kLines + test.others), letters.front()))
                << test.bands << pageHeight;
        }
}

// The text of a header is that of the first row on its page, and may name the page.
TEST(Growing, HeadersHaveRoomForTheTextOfEveryPage) {
    const std::string row = column("id=2 x=\"0\" y=\"0\" width=\"40\" height=\"14\"");
    const std::string place = R"(x="0" y="0" width="40" height="14" height.autosize=yes)" + kLook;
    // One line on the first page and three on later ones, so a height measured once for page 1
    // would be too small.
    const std::string onLaterPages = "expression=\"if(page() > 1, 'E~r~nE~r~nE', 'E')\" " + place + ")";
    struct Case {
        const char* what;
        std::string bands;
        // Lines of the header or footer on all pages together: 1 + 3 + 1 where the text follows
        // the row, 1 + 3 + 3 where it follows the page.
        int lines;
    };
    const std::vector<Sale> sales = {{"E", "E"}, {"E\nE\nE", "E"}, {"E", "E"}};
    const Case cases[] = {
        {"another row", "header(height=14 height.autosize=yes) footer(height=0) column(id=1 band=header " + place + ")",
         5},
        {"its foot", "footer(height=14 height.autosize=yes) header(height=0) column(id=1 band=footer " + place + ")",
         5},
        {"another page", "header(height=14 height.autosize=yes) footer(height=0) compute(band=header " + onLaterPages,
         7},
        {"a group that goes on",
         "header(height=0) footer(height=0) group(level=1 header.height=14 header.height.autosize=yes trailer.height=0 "
         "by=(\"city\")) compute(band=header.1 " +
             onLaterPages,
         7},
    };
    for (const Case& test : cases) {
        // Two rows of 150 do not fit in a page of 240, so each of the three rows has its own page.
        PaintedReport report("detail(height=150) summary(height=0) " + test.bands + row, sales);
        ASSERT_TRUE(report.instance) << test.what;
        const std::vector<int> letters = lettersPrinted(report, 240);
        ASSERT_FALSE(letters.empty()) << test.what;
        EXPECT_EQ(letters, std::vector<int>(size_t(test.lines) + sales.size(), letters.front())) << test.what;
    }
}

// Its room is that of one row.
TEST(Growing, ALetterheadCostsTheFirstPageAlone) {
    const std::string place = R"( x="0" y="0" width="90" height="40")" + kLook + ")";
    // The first becomes empty after page 1 and is as high as its text; the second turns invisible
    // and has its full 40 on page 1.
    for (const std::string& letterhead :
         {"compute(band=header height.autosize=yes expression=\"if(page() = 1, 'A', '')\"" + place,
          "text(band=header text=\"A\" visible=\"1~tif(page() = 1, 1, 0)\"" + place}) {
        PaintedReport report(
            "header(height=0 height.autosize=yes) detail(height=20) summary(height=0) footer(height=0) " + letterhead,
            std::vector<Sale>(12, {"E", "E"}));
        report.beginPrinting();
        report.layOut(300, 100);
        const RFInstance& instance = *report.instance;
        EXPECT_EQ(instance.pages.pageHeight, 100);
        const int32_t first = instance.columns->primary.layout(0).top;
        EXPECT_GT(first, 0);
        EXPECT_EQ(rfBandPlaces(instance).headers[0].height(), first);
        // Row 3 ends at first + 80, which fits in 100 up to a letterhead of 20.
        EXPECT_EQ(instance.columns->primary.layout(3).page, first > 20 ? 2 : 1);
        // Page 1 holds three or four rows and later pages five each, which puts the twelfth on
        // page 3. With 40 kept on each page there would be three rows to a page and it would stand
        // on page 4.
        EXPECT_EQ(instance.columns->primary.layout(11).page, 3);
    }
}

TEST(Growing, ATextThatNoPageHoldsBeginsWhereItStands) {
    const auto pageOfText = [](int linesBefore, int lines) {
        const auto text = [](int count) {
            std::string words = "E";
            while (--count > 0)
                words += "\nE";
            return words;
        };
        PaintedReport report(
            "header(height=0) detail(height=0 height.autosize=yes) footer(height=0) summary(height=0) " +
                column("id=1 x=\"0\" y=\"0\" width=\"40\" height=\"14\" height.autosize=yes"),
            {{text(linesBefore)}, {text(lines)}});
        report.beginPrinting();
        report.layOut(40, 100);
        return report.row(1).page;
    };
    // Fifteen lines are more than a page of 100 holds, so moving them would not keep them whole
    // and they begin below the three lines.
    EXPECT_EQ(pageOfText(3, 15), 1);
    EXPECT_EQ(pageOfText(3, 5), 2) << "a page holds it whole";
    EXPECT_EQ(pageOfText(6, 15), 2) << "one line would stand alone";
}

// Most are not measured: they lack the same texts as an earlier one, and keep to one line like that.
TEST(Growing, RowsOnPaperAreAsHighAsEachIsAlone) {
    const auto heights = [](const std::vector<Sale>& sales) {
        PaintedReport report(
            "header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                column("id=1 x=\"0\" y=\"0\" width=\"80\" height=\"14\" height.autosize=yes") +
                column("id=2 x=\"90\" y=\"9\" width=\"80\" height=\"5\" height.autosize=yes") +
                column("id=3 x=\"180\" y=\"4\" width=\"9\" height=\"5\" height.autosize=yes format=\"#;;\""),
            sales);
        report.beginPrinting();
        report.layOut(300, 500);
        std::vector<int32_t> found;
        for (int row = 0; row < int(sales.size()); ++row)
            found.push_back(report.row(row).height);
        return found;
    };
    // The rows cover texts that are missing, blank, broken by a new line or too long, and numbers
    // at the limits of their column: -7 gives nothing with the format #;; while 123 is too wide
    // for 9 pixels.
    std::vector<Sale> sales = {{"word", "word", 7},
                               {"word", "", 7},
                               {"word", "  ", 7},
                               {"", "word"},
                               {"word", "word", -7},
                               {"", "word", 123},
                               {"word", "two\nlines"},
                               {"", ""},
                               {"word", "some words that need more than one line"}};
    // The mirrored copy lets each row come both before and after the others, so a height taken
    // over from an earlier row is tried in both orders.
    const std::vector<Sale> again(sales.rbegin(), sales.rend());
    sales.insert(sales.end(), again.begin(), again.end());
    const std::vector<int32_t> together = heights(sales);
    for (size_t row = 0; row < sales.size(); ++row)
        EXPECT_EQ(together[row], heights({sales[row]})[0]) << row;
    // At least four different heights, else equal rows would prove nothing.
    EXPECT_GT(std::set(together.begin(), together.end()).size(), 3u);
}

// The layout is not made anew for each change: what stands in the row by then is painted in its own height.
TEST(Growing, ItemsOnPaperAreAsHighAsTheyAreByNow) {
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                             column("id=1 name=a x=\"0\" y=\"0\" width=\"80\" height=\"14\" height.autosize=yes") +
                             column("id=2 name=b x=\"90\" y=\"0\" width=\"80\" height=\"14\" height.autosize=yes"),
                         {{"word", "word"}, {"word", "some words that need more than one line"}, {"word", " "}});
    report.beginPrinting();
    report.layOut(300, 500);
    RFInstance& instance = *report.instance;
    const int line = instance.columns->columns[1].object->fontAt(instance, 0).metrics().height;
    const auto lines = [&](int row, int column) {
        return rfObjectRowHeight(instance, *instance.columns->columns[size_t(column)].object, row) / line;
    };
    for (int row = 0; row < 3; ++row) {
        EXPECT_EQ(lines(row, 1), 1) << row;
        EXPECT_EQ(lines(row, 2), row == 0 ? 1 : row == 1 ? 4 : 0) << row;
    }

    instance.columns->primary.SetItem(0, 1, RFValueView::ofText(u"other words for two"));
    // The change is announced but no layout follows, and yet the height asked for next is that of
    // the new text.
    rfInstanceRowsChanged(instance, {RFRowsChange::itemChanged, 0, 1});
    EXPECT_EQ(lines(0, 1), 2);
    // A result here would be an error message. At 20 wide even the single word of row 2 needs more
    // than one line.
    EXPECT_FALSE(rfInstanceModify(instance, u"a.width=20"));
    EXPECT_GT(lines(2, 1), 1);
}

// They may be longer than all numbers of the column, which keep to one line.
TEST(Growing, WordsForAMissingNumberAreWholeOnPaper) {
    PaintedReport report("header(height=0) detail(height=20 height.autosize=yes) footer(height=0) summary(height=0) " +
                             column("id=3 name=amount x=\"0\" y=\"0\" width=\"60\" height=\"14\" height.autosize=yes "
                                    "format=\"0;0;0;'not yet known'\""),
                         {{"", "", 7}, {"", "", 8}});
    // Row 1 loses its 8, and the fourth part of the format gives the words for a missing value.
    report.instance->columns->primary.SetItem(1, 3, {});
    report.beginPrinting();
    const CVPicture paper = report.paint(200, 200);
    EXPECT_TRUE(hasInk(paper, report.row(1).top + 20)) << "the second line";
}

TEST(Growing, ObjectsThatThePageEndWouldCutGoToTheNextPage) {
    for (const bool isAskedFor : {false, true}) {
        PaintedReport report("header(height=0) detail(height=300) footer(height=0) summary(height=0) " +
                                 column("id=1 x=\"0\" y=\"90\" width=\"40\" height=\"20\" slideup=allabove") +
                                 column("id=2 x=\"50\" y=\"90\" width=\"40\" height=\"120\" slideup=allabove"),
                             {{"a", "b"}});
        report.report().settings.pushesCutControlToNextPage = isAskedFor;
        report.beginPrinting();
        report.layOut(100, 100);
        const auto top = [&](int column) {
            return rfObjectRowY(*report.instance, *report.instance->columns->columns[column].object, 0);
        };
        // The first column reaches from 90 to 110 and is cut at 100. When asked for, it begins at
        // 101, behind the page end; there is nothing above that slideup could close.
        EXPECT_EQ(top(1), isAskedFor ? 101 : 90);
        EXPECT_EQ(top(2), 90) << "no page holds it";
    }
}

TEST(Growing, TextsStayOnTheirLabel) {
    for (const std::string band : {"detail(height=20) ", "detail(height=20 height.autosize=yes) "}) {
        // Five lines do not fit in a label of 30. The two rows after it are empty, so ink in their
        // labels could only come from the first.
        PaintedReport report(band + column("id=1 x=\"0\" y=\"0\" width=\"40\" height=\"14\" height.autosize=yes"),
                             {{"E\nE\nE\nE\nE"}, {}, {}, {"E"}},
                             "units=1 processing=2 label.width=40 label.height=30 label.rows=3 label.columns=1");
        rfPrepareLabelLayout(report.report());
        report.instance->units.isPreview = false;
        const CVPicture sheet = report.paint(40, 180);
        EXPECT_TRUE(hasInk(sheet, 8));
        for (int y = 31; y < 90; ++y)
            ASSERT_FALSE(hasInk(sheet, y)) << y;
        // Three labels of 30 make a sheet of 90, so the fourth row begins the second sheet.
        EXPECT_EQ(report.instance->columns->primary.layout(3).top, 90) << "no label moves the next ones";
    }
}

TEST(Growing, SurvivesAbsurdSizes) {
    for (const char* height : {"2000000000", "-5", "0"}) {
        PaintedReport report(
            "header(height=0) detail(height=" + std::string(height) + ") footer(height=0) " + "summary(height=0) " +
                column("id=1 x=\"2000000000\" y=\"-2000000000\" width=\"2000000000\" height=\"2147483647\"") +
                column("id=2 x=\"0\" y=\"0\" width=\"-40\" height=\"-40\"") +
                column("id=2 x=\"0\" y=\"0\" width=\"400\" height=\"40\" font.height=\"-20000\""),
            std::vector<Sale>(200, {"name", "city"}));
        if (!report.instance)
            continue;
        report.paint(100, 100);
        report.paint(100, 100, 1000000);
        // The number of pages stays bounded even where 200 rows of 2000000000 would ask for far
        // more.
        EXPECT_LE(report.instance->pages.count(), 200000) << height;
    }
}

} // namespace
