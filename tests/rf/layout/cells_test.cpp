// Objects as they look, against pictures drawn by the rules written out here.
#include "platform/draw/text/text.h"
#include "tests/rf/layout/painted_report.h"
#include "tests/support/picture_difference.h"

#include <functional>

namespace {

// One row of the detail band, 60 high, fills the whole picture.
constexpr int kWidth = 160, kHeight = 60;
const std::string kBands = "header(height=0) detail(height=60) footer(height=0) summary(height=0) ";
// The same place as the rectangle 20, 10, 120, 30 that the expected drawings use; change both
// together.
constexpr const char* kPlace = R"( x="20" y="10" width="100" height="20" )";
constexpr const char* kLook = R"( font.face="DejaVu Sans" font.height="-9" )";

// The font that kLook asks for, in pixels: 9 points at 96 dots per inch are 9 * 96 / 72 = 12. The
// escapement counts in tenths of a degree, so 900 stands upright.
CVFont usualFont(int escapement = 0) {
    CVFontSpec spec;
    spec.face = u"DejaVu Sans";
    spec.height = -12;
    spec.weight = 0;
    spec.charset = 0;
    spec.escapement = escapement;
    return CVFont(spec);
}

using Drawing = std::function<void(CVDevice&)>;

// Compares the report's picture with one drawn by the rule and allows a small difference. On a
// failure both are saved under fixed names in the temporary folder, so the last failing case is
// the one found there.
void expectLooksLike(const CVPicture& picture, const Drawing& rule, const std::string& what) {
    CVPictureDevice expected({kWidth, kHeight});
    rule(expected);
    const double difference = cvPictureDifference(picture, expected.picture());
    EXPECT_LT(difference, 0.002) << what;
    if (difference >= 0.002) {
        const std::u16string name = ShrFromUtf8(testing::TempDir() + "cells_");
        picture.save(name + u"is.png");
        expected.picture().save(name + u"shall_be.png");
    }
}

// The drawing runs later and keeps just a view of the text, so the letters must live until then.
// Literals do, and so does the text of a case while its loop runs.
Drawing text(std::u16string_view text, CVTextFlags flags, CVColor color = kBlack, CVRect rect = {20, 10, 120, 30}) {
    return [=](CVDevice& device) { ShrDrawText(device, text, rect, usualFont(), flags, color); };
}

// Where the ink of a slanting word is seen in a picture of 200 by 200 pixels.
CVRect inkOf(const std::string& attributes) {
    PaintedReport report("header(height=0) detail(height=200) footer(height=0) summary(height=0) text(band=detail "
                         "border=\"0\" color=\"0\" background.mode=\"1\" " +
                             attributes + kLook + ")",
                         {{"row"}});
    const CVPicture picture = report.paint(200, 200);
    // Starts inside out, so the first dark pixel sets all four sides. Right and bottom lie one
    // past the last dark pixel.
    CVRect ink{200, 200, 0, 0};
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 200; ++x)
            if (cvRed(picture.pixel({x, y})) < 160)
                ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                       std::max(ink.bottom, y + 1)};
    return ink;
}

TEST(Cells, ASlantingWordStandsInTheMiddleOfAnObjectThatHasRoomForIt) {
    // The object spans x 40 to 160 and y 60 to 160, so its middle is 100, 110. The word must stand
    // there at every angle, and the alignment must not move it.
    for (const int tenths : {450, 200, 1350, -300})
        for (const int alignment : {0, 1, 2}) {
            const CVRect ink = inkOf(R"(text="HOHOHOH" x="40" y="60" width="120" height="100" font.escapement=")" +
                                     std::to_string(tenths) + "\" alignment=\"" + std::to_string(alignment) + "\"");
            EXPECT_NEAR((ink.left + ink.right) / 2, 100, 3) << tenths << " " << alignment;
            EXPECT_NEAR((ink.top + ink.bottom) / 2, 110, 3) << tenths << " " << alignment;
        }
    // One that is as low as a line is the heading of a column: the word begins there and rises out of it.
    const CVRect heading = inkOf(R"(text="HOHOHOH" x="40" y="100" width="20" height="16" font.escapement="450")");
    EXPECT_NEAR(heading.left, 36, 8);
    EXPECT_NEAR(heading.bottom, 114, 8);
    // The object begins at y 100, so ink above 80 shows that the word leaves it and is not cut
    // off.
    EXPECT_LT(heading.top, 80);
}

TEST(Cells, ShowTextsWhereTheyBelong) {
    constexpr CVTextBit kLine = CVTextBit::singleLine, kWrap = CVTextBit::wordBreak;
    // Each case sets the attributes of a text object against direct drawing calls that must give
    // the same picture.
    struct Case {
        const char* what;
        std::string attributes;
        Drawing rule;
    };
    const Case cases[] = {
        {"left", R"(text="Left" alignment="0" border="0" color="0" background.mode="1")", text(u"Left", kLine)},
        {"right", R"(text="Right" alignment="1" border="0" color="255" background.mode="1")",
         text(u"Right", {kLine, CVTextBit::right}, cvRgb(255, 0, 0))},
        {"centred", R"(text="Mid" alignment="2" border="0" color="0" background.mode="1")",
         text(u"Mid", {kLine, CVTextBit::center})},
        {"a letter for the keyboard", R"(text="&File && more" alignment="0" border="0" color="0")",
         text(u"&File && more", kLine)},
        {"cut at the right", R"(text="Much more than there is room for" alignment="0" border="0" color="0")",
         text(u"Much more than there is room for", kLine)},
        {"on a ground",
         R"(text="Ground" alignment="0" border="0" color="0" background.mode="2" background.color="65535")",
         [](CVDevice& device) {
             // The ground comes first, or it would cover the word. Colours have red in the lowest
             // byte, so 65535 is full red and green, which is yellow.
             device.fillRect({20, 10, 120, 30}, cvRgb(255, 255, 0));
             text(u"Ground", CVTextBit::singleLine)(device);
         }},
        {"in a box", R"(text="Box" alignment="0" border="2" color="0" background.mode="1")",
         [](CVDevice& device) {
             // The frame lies one pixel outside the object on every side.
             device.drawShape(CVShape::rectangle({19, 9, 121, 31}), CVPen::solid(kBlack), CVBrush::none());
             text(u"Box", CVTextBit::singleLine)(device);
         }},
        {"upright from the lower left corner, in one piece",
         R"(text="Up it goes" font.escapement="900" alignment="0" border="0" color="0")",
         [](CVDevice& device) {
             // The word turns around the lower left corner of the object, 20, 30, and its
             // rectangle begins there instead of at the top.
             ShrDrawEscapedText(device, u"Up it goes", {20, 30, 120, 50}, usualFont(900), CVTextBit::singleLine, kBlack,
                                {20, 30});
         }},
        {"a transparent one", R"(text="Pale" transparency="60" alignment="0" border="0" color="0")",
         [](CVDevice& device) {
             ShrDrawText(device, u"Pale", {20, 10, 120, 30}, usualFont(), CVTextBit::singleLine, kBlack, 60);
         }},
    };
    for (const Case& test : cases) {
        PaintedReport report(kBands + "text(band=detail " + test.attributes + kPlace + kLook + ")", {{"row"}});
        expectLooksLike(report.paint(kWidth, kHeight), test.rule, test.what);
    }
    // Ends at 10 + 40 = 50. This object is high enough for several lines, so the text wraps and is
    // justified; in the one-line objects above, a long text is cut.
    PaintedReport tall(kBands + R"(text(band=detail text="Two lines of text need more room" x="20" y="10" width="100"
                                    height="40" alignment="3" border="0" color="0")" +
                           kLook + ")",
                       {{"row"}});
    expectLooksLike(tall.paint(kWidth, kHeight),
                    text(u"Two lines of text need more room", {kWrap, CVTextBit::justify}, kBlack, {20, 10, 120, 50}),
                    "wrapped and justified");
}

// The row is the same in all cases: "Smith & Sons", "HB" and -12.5. What changes is the column
// shown and how its edit style turns the value into text.
TEST(Cells, ShowItemsByTheirEditStyle) {
    struct Case {
        const char* what;
        std::string attributes;
        std::u16string text;
        CVColor color = kBlack;
        const char* values = "";
    };
    // The password shows 12 stars for 12 letters. The code table turns HB into Bremen, and without
    // an entry HB itself is shown. The mask of two capitals and ten small letters fits the name
    // exactly; the one with room for four letters does not, so the name appears as it is.
    const Case cases[] = {
        {"as it is", "id=1", u"Smith & Sons"},
        {"a password", "id=1 edit.password=yes", u"************"},
        {"a code table", "id=2 edit.codetable=yes", u"Bremen", kBlack, "Bremen~tHB/Wien~tW/"},
        {"a list without its arrow", "id=2 ddlb.vscrollbar=yes", u"Bremen", kBlack, "Bremen~tHB/Wien~tW/"},
        {"a value that the list does not have", "id=2 ddlb.vscrollbar=yes", u"HB", kBlack, "Wien~tW/"},
        {"a colour of the format", "id=3 format=\"0.0;[red](0.0)\"", u"(12.5)", cvRgb(255, 0, 0)},
        {"a mask for numbers", "id=3 editmask.mask=\"#,##0.00\"", u"-12.50"},
        {"a mask for texts", "id=1 editmask.mask=\"!!-^^^^^^^^^^\"", u"SM-ith & sons"},
        {"a text that has more letters than its mask", "id=1 editmask.mask=\"!!-^^\"", u"Smith & Sons"},
    };
    for (const Case& test : cases) {
        const std::string table = R"(table(column=(type=char(40) name=name dbname="name")
            column=(type=char(40) name=city dbname="city" values=")" +
                                  std::string(test.values) + R"(")
            column=(type=number name=amount dbname="amount")) )";
        PaintedReport report(kBands + "column(band=detail " + test.attributes + kPlace + kLook +
                                 R"(alignment="0" border="0" color="0" background.mode="1" tabsequence=10))",
                             {{"Smith & Sons", "HB", -12.5}}, "units=1", table);
        // Data is drawn without the keyboard mark: the ampersand in the name must appear, while in
        // a text object it underlines the next letter.
        expectLooksLike(report.paint(kWidth, kHeight),
                        text(test.text, {CVTextBit::singleLine, CVTextBit::noPrefix}, test.color), test.what);
    }
}

TEST(Cells, ThatRepeatTheValueAboveAreNotShown) {
    // Left open on purpose: the caller adds the id and the closing bracket.
    const std::string column =
        std::string(R"(column(band=detail x="0" y="0" width="100" height="18" alignment="0" border="4"
                                   color="0" background.mode="1" tabsequence=10 )") +
        kLook;
    // Three rows of 20 fill the height of 60, and the second repeats the city of the first.
    PaintedReport report("header(height=0) detail(height=20) footer(height=0) summary(height=0) " + column + "id=2) " +
                             "sparse(names=\"city\")",
                         {{"a", "Bremen"}, {"b", "Bremen"}, {"c", "Wien"}});
    expectLooksLike(
        report.paint(kWidth, kHeight),
        [](CVDevice& device) {
            text(u"Bremen", CVTextBit::singleLine, kBlack, {0, 0, 100, 18})(device);
            text(u"Wien", CVTextBit::singleLine, kBlack, {0, 40, 100, 58})(device);
            // The line of border 4 lies under an object 18 high, at y 18 and 40 + 18 = 58. None is
            // expected at 38, so the repeated cell loses its border along with its text.
            device.fillRect({0, 18, 100, 19}, kBlack);
            device.fillRect({0, 58, 100, 59}, kBlack);
        },
        "the second Bremen");
}

} // namespace
