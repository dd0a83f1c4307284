// Shapes, buttons and the parts of items, by pixels that their rules fix.
#include "platform/draw/recording.h"
#include "tests/rf/layout/painted_report.h"
#include "tests/support/fallbacks.h"
#include "tests/support/picture_difference.h"

#include <chrono>

namespace {

constexpr CVColor kRed = cvRgb(255, 0, 0), kBlue = cvRgb(0, 0, 255), kYellow = cvRgb(255, 255, 0);
const CVColor kFace = GetSysColor(CVSystemColor::buttonFace), kShadow = GetSysColor(CVSystemColor::buttonShadow),
              kDark = GetSysColor(CVSystemColor::darkShadow), kSelected = GetSysColor(CVSystemColor::highlight);
// The detail band is as high as the pictures of paint and print, so one row fills them.
const std::string kBands = "header(height=0) detail(height=40) footer(height=0) summary(height=0) ";
// The object covers 10 to 89 across and 10 to 29 down; points at 9 or 90 lie outside it.
const std::string kPlace = R"( x="10" y="10" width="80" height="20" )";
const std::string kFont = R"( font.face="DejaVu Sans" font.height="-9" )";

// "kind attributes" in the usual place.
std::string object(const std::string& words) {
    // words needs a blank, since substr throws for npos. A kind without attributes is therefore
    // passed with a blank behind it.
    const size_t blank = words.find(' ');
    const std::string kind = words.substr(0, blank);
    return kind + "(band=detail" + (kind == "column" ? " id=1 tabsequence=10" : "") + words.substr(blank) + kPlace +
           ")";
}

CVPicture paint(const std::string& statements, const std::string& item = "") {
    PaintedReport report(kBands + statements, {{item}});
    // A definition without an instance ends in an empty picture, which the test of absurd sizes
    // checks for.
    return report.instance ? report.paint(100, 40) : CVPicture();
}

CVPicture print(PaintedReport& report) {
    CVRecorder printer({.kind = CVDeviceKind::printer, .size = {100, 40}});
    RFUnits& units = report.instance->units;
    units.printerX = units.printerY = 96;
    // Set before layOut and cleared after painting, so that both work for the printer and the
    // units go back to the screen. The recorder takes down the drawing, and its replay onto a
    // picture gives pixels to read.
    units.isPrinting = true;
    report.layOut(100, 40);
    rfPaintReport(*report.instance, printer, CVRect{0, 0, 100, 40});
    units.isPrinting = false;
    CVPictureDevice paper({100, 40});
    printer.take().replay(paper);
    return paper.picture();
}

TEST(PaintedObjects, ShapesHaveTheirPensAndBrushes) {
    // Both colours of the gradient are yellow, so a point in it has one colour wherever it lies.
    const std::string gradient =
        R"( background.color="65535" background.gradient.color="65535" background.brushmode="1")";
    // The pixels show how a pen lies on the edge at 10. Four wide, style 0 straddles it from 8 to
    // 11, while style 6 lies inside from 10 to 13. Style 5 draws no edge, and the brush ends at
    // 88. Between the lines of hatch 0, at 16 and 24, background mode 2 shows the ground; hatch 2
    // in mode 1 leaves white there.
    const std::pair<std::string, Pixels> cases[] = {
        {R"(rectangle pen.width="1" pen.color="255" brush.hatch="6" brush.color="16711680")",
         {{{9, 20}, kWhite}, {{10, 20}, kRed}, {{11, 20}, kBlue}, {{89, 29}, kRed}, {{90, 29}, kWhite}}},
        {R"(rectangle pen.style="0" pen.width="4" pen.color="255")",
         {{{8, 20}, kRed}, {{11, 20}, kRed}, {{12, 20}, kWhite}}},
        {R"(rectangle pen.style="6" pen.width="4" pen.color="255")", {{{9, 20}, kWhite}, {{13, 20}, kRed}}},
        {R"(rectangle pen.style="1" pen.width="4" pen.color="255")", {{{15, 10}, kRed}, {{15, 11}, kWhite}}},
        {R"(rectangle pen.style="5" brush.hatch="6" brush.color="255")", {{{88, 28}, kRed}, {{89, 28}, kWhite}}},
        {R"(rectangle brush.hatch="0" brush.color="255" background.mode="2" background.color="65535")",
         {{{50, 16}, kRed}, {{50, 17}, kYellow}, {{50, 24}, kRed}}},
        {R"(rectangle brush.hatch="2" brush.color="255" background.mode="1" background.color="65535")",
         {{{16, 20}, kRed}, {{17, 20}, kWhite}}},
        {R"(ellipse brush.hatch="8" background.mode="1" background.color="65535")",
         {{{50, 20}, kYellow}, {{11, 11}, kWhite}}},
        {R"(rectangle brush.hatch="0" brush.color="255")" + gradient, {{{50, 16}, kRed}, {{50, 17}, kYellow}}},
        {R"(rectangle brush.hatch="7")" + gradient, {{{50, 17}, kWhite}}},
    };
    for (const auto& [words, pixels] : cases)
        expectPixels(paint(object(words)), pixels, words);
}

TEST(PaintedObjects, ASettingThatIsLeftOutCountsAsItsTableSays) {
    const std::string ground = R"( background.color="65535" background.gradient.color="255" background.brushmode=)";
    const std::string looks[] = {" ", R"( background.color="65535")", ground + R"("1")",
                                 ground + R"("3" background.gradient.repetition.mode="1")"};
    for (const std::string& look : looks) {
        for (const std::string kind :
             {R"(text text="Words")", R"(text text="W" font.face="DejaVu Sans" font.height="-9" color="255")", "column",
              R"(compute expression="name")", R"(rectangle brush.hatch="1")", R"(rectangle pen.style="1")",
              R"(roundrectangle ellipsewidth="9" ellipseheight="9" brush.hatch="8")", R"(ellipse pen.width="3")",
              R"(groupbox text="Group")", R"(button text="Push")"}) {
            const std::string given = object(kind + look);
            PaintedReport report(kBands + given);
            // This report serves only to reach the attribute table of its one object. The
            // definition is then painted twice, as given and with the fallbacks added, and the
            // pictures have to agree.
            const RFAttributeTable& table = report.report().detail->objects.front()->attributes();
            const std::string all = object(kind + look + fallbacksBeside(given, table));
            EXPECT_EQ(cvPictureDifference(paint(given, "item"), paint(all, "item"), 0), 0) << all;
        }
    }
}

// In a column that is read from the right, "Lis S.A." stands there and is no ".Lis S.A".
TEST(PaintedObjects, EachTextHasItsOwnDirection) {
    // alignment 1 puts the text at the right edge as well, so both columns have it in the same
    // place and only the order of its characters could differ.
    const std::string fromLeft = object("column alignment=\"1\"" + kFont),
                      fromRight = object("column righttoleft=1" + kFont);
    for (const char* text : {"Lis S.A.", "5 boxes, 3 bags", "12-50 (7)", "HP אב."})
        EXPECT_EQ(cvPictureDifference(paint(fromRight, text), paint(fromLeft, text), 0), 0) << text;
    // From the left, its end stands before it.
    for (const std::string kind : {"text text=", "button text=", "groupbox text=", "compute expression="}) {
        // A compute takes an expression, so its text needs single quotes within the double ones.
        // The other kinds take the text as it is.
        const auto painted = [&](const std::string& text) {
            return paint(object(kind + (kind.starts_with("c") ? "\"'" + text + "'\"" : "\"" + text + "\"") + kFont));
        };
        // The second text starts with a left-to-right mark, which puts its period left of the
        // letters. The first has no mark and has to look the same by the direction of its Hebrew
        // letters alone.
        EXPECT_EQ(cvPictureDifference(painted("אב."), painted("\u200E.אב"), 0), 0) << kind;
    }
}

TEST(PaintedObjects, ItemsHaveTheButtonsOfTheirStyle) {
    // The drop-down button stands at the right, with its arrow at 81 and its dark edge at 89. Read
    // from the right it changes sides, and the arrow is at 18, the mirror of 81 since 10 + 89 = 81
    // + 18. With ddlb.showlist the frame stays and the button goes. The two spin buttons end at 19
    // and 29, each with half the height.
    const std::pair<std::string, Pixels> cases[] = {
        {"column ddlb.useasborder=yes",
         {{{9, 20}, kBlack}, {{72, 14}, kWhite}, {{75, 14}, kFace}, {{81, 20}, kBlack}, {{89, 20}, kDark}}},
        {"column ddlb.useasborder=yes righttoleft=1", {{{18, 20}, kBlack}, {{26, 20}, kDark}, {{75, 14}, kWhite}}},
        {"column ddlb.useasborder=yes ddlb.showlist=yes", {{{9, 20}, kBlack}, {{75, 14}, kWhite}}},
        {"column ddlb.useasborder=no", {{{9, 20}, kWhite}, {{75, 14}, kWhite}}},
        {R"(column editmask.mask="##" editmask.spin=yes)", {{{80, 19}, kDark}, {{80, 29}, kDark}, {{9, 20}, kWhite}}},
        {R"(column checkbox.text="" checkbox.on="Y" checkbox.off="N" checkbox.scale=no border="2")",
         {{{9, 20}, kWhite}, {{10, 20}, kDark}, {{11, 20}, kWhite}, {{22, 20}, kDark}}},
        {R"(column checkbox.text="" checkbox.on="Y" checkbox.off="N" checkbox.threed=yes checkbox.lefttext=yes)",
         {{{77, 20}, kShadow}, {{78, 20}, kDark}, {{10, 20}, kWhite}}},
    };
    for (const auto& [words, pixels] : cases)
        expectPixels(paint(object(words)), pixels, words);
}

TEST(PaintedObjects, TheCurrentDropDownShowsItsArrow) {
    // The arrow's button is known by its face at (75, 14). The current row counts from 0, while
    // the current column is 1, like the id.
    const auto hasArrow = [](const std::string& attributes, bool hasFocus, int currentColumn) {
        PaintedReport report(kBands + object("column ddlb.useasborder=no " + attributes), {{"row"}});
        report.instance->view.hasFocus = hasFocus;
        report.instance->columns->currentRow = 0;
        report.instance->columns->currentColumn = currentColumn;
        return report.paint(100, 40).pixel({75, 14}) == kFace;
    };
    // Focus, the current column and no protection are all needed. Each check below takes one of
    // them away.
    EXPECT_TRUE(hasArrow("", true, 1));
    EXPECT_FALSE(hasArrow("", false, 1));
    EXPECT_FALSE(hasArrow("", true, 2));
    EXPECT_FALSE(hasArrow("protect=\"1\"", true, 1));
}

TEST(PaintedObjects, PaperShowsLessThanTheScreen) {
    const std::tuple<std::string, const char*, bool> cases[] = {
        {"button text=\"\"", "", false},
        {"button text=\"\"", "print.buttons=yes", true},
        {R"(column editmask.mask="dd" editmask.ddcalendar=yes)", "", false},
        {"column ddlb.useasborder=yes", "", true},
    };
    for (const auto& [words, settings, isPrinted] : cases) {
        PaintedReport report(kBands + object(words), {{""}}, std::string("units=1 ") + settings);
        // The screen comes first, because print lays the same report out anew for paper.
        EXPECT_EQ(report.paint(100, 40).pixel({75, 14}), kFace) << words;
        EXPECT_EQ(print(report).pixel({75, 14}) == kFace, isPrinted) << words;
    }
}

TEST(PaintedObjects, DefinitionsAreShownInsteadOfValues) {
    // Each picture has to equal that of a plain text with the words on the right. So alignment has
    // no effect here, a password is not masked, and bitmap(name) is written out instead of drawn.
    // A column that is given no name shows that of its data.
    const std::pair<std::string, std::string> cases[] = {
        {"column name=who alignment=\"1\"", "who"},
        {"column edit.password=yes", "name"},
        {"compute expression=\"amount * 2\"", "amount * 2"},
        {"compute expression=\"bitmap(name)\"", "bitmap(name)"},
    };
    for (const auto& [words, shown] : cases) {
        PaintedReport report(kBands + object(words + kFont), {{"Smith"}});
        report.report().settings.showsDefinition = true;
        EXPECT_EQ(cvPictureDifference(report.paint(100, 40), paint(object("text text=\"" + shown + "\"" + kFont))), 0)
            << words;
    }
}

TEST(PaintedObjects, RowsSideBySideAreMarkedOneByOne) {
    // Rows 0 and 1 share the first line, and row 2 begins the second at 40. Each mark covers half
    // a line: row 1 at 55, row 2 at 5. The place beside row 2 has no row and stays white.
    PaintedReport report(kBands + R"(column(band=detail id=1 x="0" y="0" width="40" height="20")
        column(band=detail id=1 row_in_detail=2 x="50" y="0" width="40" height="20"))",
                         {{""}, {""}, {""}}, "units=1 rows_per_detail=2");
    report.instance->columns->primary.layout(1).isSelected = true;
    report.instance->columns->primary.layout(2).isSelected = true;
    expectPixels(report.paint(100, 80),
                 {{{5, 5}, kWhite}, {{45, 5}, kWhite}, {{55, 5}, kSelected}, {{5, 45}, kSelected}, {{55, 45}, kWhite}});
}

TEST(PaintedObjects, SelectedLabelsAreMarkedOnPaperToo) {
    const std::string labels = " processing=2 label.width=100 label.height=40 label.rows=1 label.columns=1";
    // A selected row is printed as a label and in a plain report, and only the label keeps its
    // mark.
    for (const auto& [settings, color] : {std::pair(labels, kSelected), std::pair(std::string(), kWhite)}) {
        PaintedReport report(kBands + object("column color=\"0\""), {{""}}, "units=1" + settings);
        report.instance->columns->primary.layout(0).isSelected = true;
        expectPixels(print(report), {{{50, 20}, color}}, settings);
    }
}

TEST(PaintedObjects, AbsurdSizesDoNoHarm) {
    // The bracket stays open in each entry, since band, place and the closing bracket are added
    // behind it. Twelve kinds in five places make 60 pictures.
    const char* kinds[] = {
        R"(rectangle(brush.hatch="5" pen.style="2")",
        R"(ellipse(brush.hatch="3" pen.style="3")",
        R"(ellipse(brush.hatch="6" pen.style="0" pen.width="2000000000")",
        R"(roundrectangle(brush.hatch="8" ellipsewidth="-9" ellipseheight="2000000000" background.brushmode="5")",
        R"(text(text="a b" border="3" font.height="-2000000000")",
        R"(text(text="a b" font.height="2000000000" font.width="2000000000" font.escapement="2000000000")",
        R"(text(text="a b" font.height="-9000" font.weight="-5" font.face="")",
        R"(button(text="a" defaultpicture=yes action="15")",
        R"(groupbox(text="a" border="5")",
        R"(column(id=1 checkbox.text="a" checkbox.on="a" checkbox.off="b" font.height="-2000000000")",
        R"(column(id=1 ddlb.useasborder=yes)",
        R"(column(id=1 editmask.mask="#" editmask.spin=yes)",
    };
    const char* places[] = {
        R"(x="0" y="0" width="2000000000" height="2000000000")",
        R"(x="-30000000" y="-30000000" width="60000000" height="60000000")",
        R"(x="5" y="5" width="-7" height="0")",
        R"(x="5" y="5" width="1" height="1")",
        R"(x="5" y="5" width="50" height="30")",
    };
    // The limit in time catches work that grows with the size of the object, such as dashes drawn
    // one by one far outside the picture. steady_clock does not jump when the system time is
    // changed.
    const auto expectQuick = [](const std::string& statement) {
        const auto start = std::chrono::steady_clock::now();
        EXPECT_TRUE(paint(statement, "a")) << statement;
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5)) << statement;
    };
    for (const char* kind : kinds)
        for (const char* place : places)
            expectQuick(std::string(kind) + " band=detail " + place + ")");
    // Each end fits a 32-bit int, but the distance between them, 4000000000, does not.
    expectQuick(R"(line(band=detail x1="-2000000000" y1="-2000000000" x2="2000000000" y2="2000000000" pen.style="2"))");
}

} // namespace
