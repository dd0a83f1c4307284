// Debian's fop makes PDF of the files, and poppler reads that.
#include "tests/rf/xml/xml_fixture.h"

#include <gmock/gmock.h>

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

// Turns a report into text again by way of XSL-FO and PDF, so that the tests compare what a reader
// would see on the pages. f.fo and f.pdf stay in the folder, and some tests look into them
// afterwards.
class Xslfo : public Xml {
protected:
    // The text of each page, with single blanks between its words.
    std::vector<std::string> pagesOf(const SavedReport& report) const {
        // Saving as XSL-FO answers with the number of rows, so an empty report gives 0 here and
        // that is no failure.
        EXPECT_EQ(report.save(folder / "f.fo", RF_SAVE_XSLFO), rfRowCount(report.window, RF_PRIMARY));
        // DejaVu Sans is registered under the family name Cyberbit. A character without a glyph
        // would make fop complain, and the check of its output below refuses that.
        folder.write("fop.xml", R"(<fop version="1.0"><renderers><renderer mime="application/pdf"><fonts>
            <font embed-url="file:///usr/share/fonts/truetype/dejavu/DejaVuSans.ttf">
              <font-triplet name="Cyberbit" style="normal" weight="normal"/></font>
            </fonts></renderer></renderers></fop>)");
        EXPECT_THAT(run("HOME=. fop -c fop.xml f.fo f.pdf"), Not(ContainsRegex("ERROR|SEVERE|Glyph|failed$")));
        // pdftotext ends a page with a form feed, so there is one entry to start with and a new
        // one after each form feed. Blanks and line ends in a row become one blank, and none is
        // kept at the start of a page.
        std::vector<std::string> pages(1);
        for (const char c : run("pdftotext -layout f.pdf -"))
            if (c == '\f')
                pages.emplace_back();
            else if (c != ' ' && c != '\n')
                pages.back() += c;
            else if (!pages.back().empty() && !pages.back().ends_with(' '))
                pages.back() += ' ';
        // The form feed of the last page has opened an entry that nothing follows.
        pages.pop_back();
        return pages;
    }
};

std::u16string box(int x, int y = 0) {
    return u" x=\"" + ShrIntegerText(x) + u"\" y=\"" + ShrIntegerText(y) +
           u"\" width=\"150\" height=\"20\" font.height=\"-10\" font.face=\"Arial\" font.family=\"2\" ";
}

// In pixels: a page has room for 960.
std::u16string list(std::u16string_view footer, std::u16string_view group = {}) {
    // The first 11 characters of what tableOf gives are cut off, which is the length of "release
    // 25;", because the definition here begins with that itself. The page number and the page
    // count are separate objects, 200 pixels apart.
    return u"release 25; rowframe(units=1 color=16777215) header(height=48) detail(height=192) summary(height=24) "
           u"footer(" +
           std::u16string(footer) + u") " + tableOf(u"long id, char(9) team").substr(11) +
           u" group(level=1 by=(\"team\") header.height=48 " + std::u16string(group) +
           u") text(band=header text=\"Top\"" + box(0) + u") column(band=header.1 id=2 name=team" + box(0) +
           u") column(band=detail id=1 name=id" + box(0) + u") text(band=summary text=\"End\"" + box(0) +
           u") compute(band=footer expression=\"'Page ' + page() + ' of'\"" + box(0) +
           u") compute(band=footer expression=\"string(pagecount())\"" + box(200) + u")";
}

void addRows(SavedReport& report, int count, int inFirstTeam) {
    for (int row = 1; row <= count; ++row)
        report.add({ShrIntegerText(row).c_str(), row <= inFirstTeam ? u"Red" : u"Blue"});
    // The groups are worked out once, after the last row is in; the page breaks and group headers
    // depend on them.
    rfGroupCalc(report.window);
}

TEST_F(Xslfo, LongReportsRepeatTheirHeadersAndCountTheirPages) {
    SavedReport report(list(u"height=24"));
    addRows(report, 260, 6);
    ASSERT_EQ(report.save(folder / "before.pdf", RF_SAVE_PDF), 1);
    const std::vector<std::string> pages = pagesOf(report);
    // Header and footer leave 960 - 48 - 24 = 888 pixels. A group header and four rows take 48 + 4
    // * 192 = 816, so 260 rows fill 65 pages. Page 2 has two group headers and four rows, 864
    // pixels, and still fits.
    ASSERT_EQ(pages.size(), 65u);
    EXPECT_EQ(pages[0], "Top Red 1 2 3 4 Page 1 of 65 ");
    EXPECT_EQ(pages[1], "Top Red 5 6 Blue 7 8 Page 2 of 65 ");
    EXPECT_EQ(pages[31], "Top Blue 125 126 127 128 Page 32 of 65 ");
    EXPECT_EQ(pages[64], "Top Blue 257 258 259 260 End Page 65 of 65 ");
    // The file holds what describe gives, as UTF-16 behind the byte order mark FF FE.
    EXPECT_TRUE(folder.read("f.fo") ==
                "\xFF\xFE" + ShrToUtf16Bytes(ShrFromUtf8(report.describe(u"rowframe.data.xslfo"))));

    report.save(folder / "after.pdf", RF_SAVE_PDF);
    // The boxes of the words in the PDF are the same before and after, so the export to XSL-FO has
    // left no trace in the layout of the report.
    EXPECT_TRUE(run("pdftotext -bbox before.pdf - | grep '<word'") ==
                run("pdftotext -bbox after.pdf - | grep '<word'"));
    // During the export a page number may be written as markup; an expression that is evaluated
    // later must give plain text again.
    EXPECT_THAT(report.describe(u"evaluate(\"'' + page()\", 1)"), Not(HasSubstr("fo:")));
}

TEST_F(Xslfo, TotalsOfAPageNeedNobodyWhoLooksAtIt) {
    SavedReport report(list(u"height=24") + u" compute(band=footer expression=\"'Sum ' + sum(id for page)\"" +
                       box(400) + u")");
    addRows(report, 2, 2);
    // The sum for the page is 1 + 2 = 3, though no window has ever shown that page.
    EXPECT_THAT(pagesOf(report), testing::ElementsAre("Top Red 1 2 End Page 1 of 1 Sum 3 "));
}

TEST_F(Xslfo, GroupsAndTallFootersEndPages) {
    SavedReport report(list(u"height=200", u"newpage=yes header.suppress=yes"));
    // A report without rows still gets one page with header and footer, but no summary.
    EXPECT_THAT(pagesOf(report), testing::ElementsAre("Top Page 1 of 1 "));
    addRows(report, 5, 1);
    // Blue starts a new page because of newpage. With the tall footer 960 - 48 - 200 = 712 pixels
    // are left: a group header and three rows take 624, a fourth row would make it 816. Row 5 goes
    // on to page 3, where the group header is not repeated.
    EXPECT_THAT(pagesOf(report), testing::ElementsAre("Top Red 1 Page 1 of 3 ", "Top Blue 2 3 4 Page 2 of 3 ",
                                                      "Top 5 End Page 3 of 3 "));
}

TEST_F(Xslfo, ColoursOfReportAndBandLieBehindTheHeader) {
    for (const char16_t* colour :
         {u"rowframe.color=16777215", u"rowframe.color=65535", u"rowframe.header.color=65535"}) {
        const SavedReport report(list(u"height=24"));
        report.modify(colour);
        pagesOf(report);
        // At 96 dots to the inch a dot is a pixel of the report. The piece of 40 by 20 dots has
        // one byte for each dot, so the last 800 bytes are the picture without its file header.
        const std::string corner = run("pdftoppm -gray -r 96 -x 24 -y 24 -W 40 -H 20 f.pdf | tail -c 800");
        // Dark dots prove that the header's text lies above the colour and is not covered by it.
        EXPECT_TRUE(std::ranges::any_of(corner, [](unsigned char grey) { return grey < 80; }));
        // The last dot is plain background. It is white for 16777215 alone, the one setting that
        // ends in "215".
        EXPECT_EQ(corner.back() == '\xFF', std::u16string_view(colour).ends_with(u"215"));
    }
}

TEST_F(Xslfo, EveryKindOfObjectReachesThePage) {
    // ROWFRAME_SOURCES must be set, for a string cannot be made from a null pointer. The copy gets
    // an ampersand in its name, which has to survive as markup and as a file name.
    const std::string picture = std::string(std::getenv("ROWFRAME_SOURCES")) + "/examples/hills.png";
    std::filesystem::copy_file(picture, folder.path + "/a&b.png");
    std::u16string objects;
    // The objects stand 30 pixels below one another, so the text comes out in the order of the
    // list. Those that say "Hidden" must not be found on the page.
    int y = 0;
    for (const std::u16string_view object :
         {u"text(text=\"Save && &Exit <now>&nbsp;!\"", u"column(id=1 name=note accelerator=\"e\"",
          u"column(id=1 edit.password=yes",
          u"text(text=\"Ελλάδα\" font.underline=\"1\" font.strikethrough=\"1\" border=\"4\"",
          u"column(id=2 checkbox.text=\"Paid\" checkbox.on=\"Y\" checkbox.off=\"N\"",
          u"column(id=3 radiobuttons.columns=2", u"button(text=\"Go\" action=\"0\"",
          u"button(text=\"Hidden\" action=\"10\"", u"text(text=\"Hidden\" visible=\"0\"", u"groupbox(text=\"Hidden\"",
          u"button(text=\"Hidden\" filename=\"a&b.png\"", u"column(id=4 bitmapname=yes",
          u"compute(expression=\"bitmap('a&b.png')\"",
          u"text(text=\"Night\" color=\"16777215\" background.mode=\"2\" background.color=\"0\""})
        objects += std::u16string(object) + u" band=detail" + box(0, y += 30) + u") ";
    SavedReport report(
        u"release 25; rowframe(units=1 color=16777215) detail(height=600) " +
        tableOf(u"char(20) note, char(1) paid, char(1) sure values=\"Yes~tY/No~tN/\", char(9) view").substr(11) +
        objects +
        u"bitmap(band=detail filename=\"a&b.png\" x=\"300\" y=\"30\" width=\"96\" height=\"48\") "
        u"rectangle(band=detail x=\"0\" y=\"0\" width=\"960\" height=\"9\") "
        u"line(band=detail x1=\"396\" y1=\"96\" x2=\"300\" y2=\"192\")");
    // The value has eight characters, hence eight stars in the password field. The control
    // character \1 is not allowed in XML 1.0 and is missing from the page.
    report.add({u"R&D \1\"x\"", u"Y", u"N", u"a&b.png"});
    EXPECT_THAT(pagesOf(report), testing::ElementsAre(testing::MatchesRegex(
                                     "Save & Exit <now>.+! R&D \"x\" \\*{8} Ελλάδα Paid Yes No Go Night ")));
    // The four pictures are those of the button, the column, the expression and the bitmap object.
    EXPECT_EQ(run("pdfimages -list f.pdf | grep -c ' image '"), "4\n");
    // At 96 pixels to the inch, 300 becomes 3.125in, and the 96 pixels between the ends of the
    // line become 1.000in. The line runs from the lower left to the upper right of its box,
    // whichever end the definition names first.
    for (const char* markup : {R"(page-width="10.500in")", R"(background-color="#010000")", R"(points="2,5 3,7 8,1")",
                               R"(left="3.125in" top="1.000in" width="1.000in" height="1.000in")",
                               R"(<svg:line x1="0" y1="1.000in" x2="1.000in" y2="0.000in"/>)", R"(fill="black")"})
        EXPECT_THAT(textOf(report, u"xslfo"), HasSubstr(markup));
}

TEST_F(Xslfo, GrowingRowsMakeRoomForLongValues) {
    SavedReport report(
        u"release 25; rowframe(units=2) detail(height=200 height.autosize=yes) " +
        tableOf(u"char(99) note").substr(11) +
        u"column(band=detail id=1 name=note x=\"0\" y=\"0\" width=\"2000\" height=\"200\" font.height=\"-10\")");
    report.add({u"aaaaaaaaaaaaaaaaaaaa bbbbbbbbb"});
    report.add({u"c"});
    // In these units 1000 make an inch. The long value breaks into two lines and doubles its row
    // from 0.200in to 0.400in; the next row starts there and keeps its own height.
    EXPECT_THAT(textOf(report, u"xslfo"), HasSubstr(R"(top="0.000in" width="2.000in" height="0.400in")"));
    EXPECT_THAT(textOf(report, u"xslfo"), HasSubstr(R"(top="0.400in" width="2.000in" height="0.200in")"));
    // A report that consists of its table alone has nothing to lay out, and saving it fails.
    EXPECT_EQ(SavedReport(tableOf(u"long id")).save(folder / "f.fo", RF_SAVE_XSLFO), -1);
}

TEST_F(Xslfo, LongTextsKeepTheirLinesAndRichTextLosesItsMarkup) {
    const std::u16string_view font = u" width=\"2000\" font.height=\"-10\" ";
    SavedReport report(u"release 25; rowframe(units=2) detail(height=900) " + tableOf(u"char(99) note").substr(11) +
                       u"column(band=detail id=1 x=\"0\" y=\"0\" height=\"400\"" + std::u16string(font) +
                       u") column(band=detail id=1 x=\"0\" y=\"500\" height=\"200\"" + std::u16string(font) +
                       u") compute(band=detail expression=\"richtext('{\\rtf1 Three {\\b boxes}}')\" x=\"0\" y=\"700\" "
                       u"height=\"200\"" +
                       std::u16string(font) + u")");
    report.add({u"12 Fossgate\r\nYork"});
    // pagesOf turns line ends into blanks, so it shows which words are there but not how they are
    // broken.
    EXPECT_EQ(pagesOf(report), std::vector<std::string>{"12 Fossgate York 12 Fossgate York Three boxes "});
    // The PDF is read again with its line ends. The field of height 400 puts York on a line of its
    // own, while the one of height 200 has both parts on one line: two lines with York, one of
    // them with Fossgate before it.
    EXPECT_EQ(run("pdftotext -layout f.pdf - | grep -c York"), "2\n");
    EXPECT_EQ(run("pdftotext -layout f.pdf - | grep -c 'Fossgate York'"), "1\n");
}

} // namespace
