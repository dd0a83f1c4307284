// Whole pages as a printer gets them.
#include "platform/draw/text/text.h"
#include "rf/output/print/print_job.h"
#include "tests/rf/layout/painted_report.h"
#include "tests/support/logged.h"
#include "tests/support/picture_difference.h"

namespace {

// In pixels. The heights and widths in the tests are chosen to fill it exactly, so another size
// changes the page counts and the places checked below.
constexpr CVSize kSheet{300, 200};

// Keeps every sheet as a picture.
class PictureTarget final : public CVSheetTarget {
public:
    std::vector<CVPicture> sheets;

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override {
        // A new device for each sheet, so nothing painted on the last one shows through. The
        // target keeps ownership, and the returned pointer is good until the next beginSheet().
        m_device = std::make_unique<CVPictureDevice>(kSheet);
        return m_device.get();
    }
    bool endSheet() override {
        // Needs a beginSheet() before it, since it reads the device made there.
        sheets.push_back(m_device->picture());
        return true;
    }
    bool finish() override { return true; }

private:
    const CVDeviceMetrics m_metrics{CVDeviceKind::printer, 96, 96, kSheet};
    std::unique_ptr<CVPictureDevice> m_device;
};

// Begins and ends with a space, so that it can be put between other attributes. Its font, left
// alignment and black must agree with what showsText draws.
const std::string kLook =
    R"( font.face="DejaVu Sans" font.height="-9" alignment="0" border="0" color="0" background.mode="1" )";

std::string pageField(const std::string& expression) {
    // The expression stands in double quotes, so texts within it take single ones. The place from
    // x=10, 250 wide and 20 high, is the strip that showsText cuts out.
    return "compute(band=footer expression=\"" + expression + "\" x=\"10\" y=\"0\" width=\"250\" height=\"20\"" +
           kLook + ") ";
}

// The page shows the text in this line and nothing else there.
bool showsText(const CVPicture& page, std::u16string_view text, int y) {
    CVFontSpec spec;
    spec.face = u"DejaVu Sans";
    // The height in pixels for the -9 points of kLook at the 96 dots per inch of PictureTarget: 9
    // * 96 / 72 = 12.
    spec.height = -12;
    spec.weight = 0;
    spec.charset = 0;
    CVPictureDevice expected({250, 20}), found({250, 20});
    ShrDrawText(expected, text, {0, 0, 250, 20}, CVFont(spec), {CVTextBit::singleLine, CVTextBit::verticalCenter},
                kBlack);
    // Moves the strip from x=10 to 260 to the origin, where the expected text was drawn. Other
    // paint within these 250 pixels counts as a difference too.
    found.drawPicture(page, {0, 0, 250, 20}, {10, y, 260, y + 20});
    return cvPictureDifference(expected.picture(), found.picture()) < 0.005;
}

TEST(PaintedPages, RepeatHeadersAndCountPages) {
    std::vector<Sale> sales;
    // Nine rows of Bremen, then eleven of Wien. Between the two headers and the footer lie 140
    // pixels, room for seven rows. Page 1 takes rows 0 to 6, page 2 takes 7 and 8, the header of
    // Wien and 9 to 12, page 3 the last seven.
    for (int i = 0; i < 20; ++i)
        sales.push_back({"Name " + std::to_string(i), i < 9 ? "Bremen" : "Wien"});
    PaintedReport report(
        "header(height=20) detail(height=20) footer(height=20) summary(height=0) "
        "group(level=1 header.height=20 trailer.height=0 by=(\"city\")) "
        "text(band=header text=\"Customers\" x=\"10\" y=\"0\" width=\"100\" height=\"20\"" +
            kLook +
            ") "
            "compute(band=header.1 expression=\"'In ' + city\" x=\"10\" y=\"0\" width=\"100\" height=\"20\"" +
            kLook +
            ") "
            "column(band=detail id=1 x=\"10\" y=\"0\" width=\"100\" height=\"20\" tabsequence=10" +
            kLook + ") " + pageField("'Page ' + page() + ' of ' + pagecount()"),
        sales);
    ASSERT_TRUE(report.instance);
    PictureTarget target;
    ASSERT_TRUE(RFPrintJob(*report.instance, target, {}).run());
    ASSERT_EQ(target.sheets.size(), 3u);
    // The group header at the top of each page. Page 2 starts with row 7, still in Bremen, so the
    // header has to be repeated in the middle of the group.
    const char16_t* groups[] = {u"In Bremen", u"In Bremen", u"In Wien"};
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_TRUE(showsText(target.sheets[i], u"Customers", 0)) << i;
        EXPECT_TRUE(showsText(target.sheets[i], groups[i], 20)) << i;
        EXPECT_TRUE(showsText(target.sheets[i], u"Page " + ShrIntegerText(int(i) + 1) + u" of 3", 180)) << i;
    }
    EXPECT_TRUE(showsText(target.sheets[0], u"Name 0", 40));
    EXPECT_TRUE(showsText(target.sheets[1], u"Name 7", 40));
    for (size_t i = 0; i < target.sheets.size(); ++i)
        target.sheets[i].save(ShrFromUtf8(testing::TempDir() + "page" + std::to_string(i) + ".png"));
}

TEST(PaintedPages, TellOfWhatANewspaperColumnCutsOff) {
    // The page column is 150 wide: the first width just fills it, the second reaches 10 beyond.
    // Printing succeeds either way, and only the log differs.
    for (const std::string width : {"150", "160"}) {
        PaintedReport report(
            "detail(height=20) column(name=who band=detail id=1 x=\"0\" y=\"0\" height=\"20\" width=\"" + width + "\"" +
                kLook + ")",
            {{"Ann"}}, "units=1 print.columns=2 print.columns.width=150");
        ASSERT_TRUE(report.instance);
        PictureTarget target;
        // Drops what was logged so far, so that the comparison below sees the messages of the
        // print job alone.
        takeLogged();
        EXPECT_TRUE(RFPrintJob(*report.instance, target, {}).run());
        EXPECT_EQ(takeLogged(),
                  width == "150" ? "" : "who: It reaches beyond its column of the page, and is cut there.\n");
    }
}

TEST(PaintedPages, ShowNewspaperColumnsBesideEachOther) {
    std::vector<Sale> sales;
    // The footer leaves 100 pixels, five rows for each page column and ten for a sheet. Twelve
    // rows therefore need two sheets, and Name 5 opens the second column of the first.
    for (int i = 0; i < 12; ++i)
        sales.push_back({"Name " + std::to_string(i)});
    PaintedReport report("header(height=0) detail(height=20) footer(height=100) summary(height=0) "
                         "column(band=detail id=1 x=\"0\" y=\"0\" width=\"100\" height=\"20\" tabsequence=10" +
                             kLook + ") " + pageField("page()"),
                         sales, "units=1 print.columns=2 print.columns.width=150");
    ASSERT_TRUE(report.instance);
    PictureTarget target;
    ASSERT_TRUE(RFPrintJob(*report.instance, target, {}).run());
    ASSERT_EQ(target.sheets.size(), 2u);
    CVPictureDevice second({100, 20});
    // The second page column starts at x=150. Its first row is cut out and then set at x=10 on an
    // otherwise empty picture, because showsText looks there.
    second.drawPicture(target.sheets[0], {0, 0, 100, 20}, {150, 0, 250, 20});
    CVPictureDevice expected({260, 20});
    expected.drawPicture(second.picture(), CVPoint{10, 0});
    EXPECT_TRUE(showsText(expected.picture(), u"Name 5", 0));
}

TEST(PaintedPages, ShowEveryColumnOfAWideGridWhole) {
    std::string objects = "header(height=20) detail(height=20) footer(height=0) summary(height=0) ";
    // Five columns, 110 apart, reach to 540, far beyond the 270 pixels that the margins leave on a
    // sheet.
    for (int i = 0; i < 5; ++i) {
        const std::string place = " x=\"" + std::to_string(i * 110) + "\" y=\"0\" width=\"100\" height=\"20\"" + kLook;
        objects += "compute(band=detail name=c" + std::to_string(i) + " expression=\"'Value " + std::to_string(i) +
                   "'\"" + place + ") text(band=header name=c" + std::to_string(i) + "_t text=\"Column " +
                   std::to_string(i) + "\"" + place + ") ";
    }
    for (const char* lines : {"0", "1"}) {
        PaintedReport report(objects, {{"a"}, {"b"}},
                             "units=1 processing=1 print.margin.left=20 print.margin.right=10 grid.lines=" +
                                 std::string(lines));
        ASSERT_TRUE(report.instance);
        // Kept to show that the job puts the layout back after spreading the columns over the
        // sheets.
        const int contentWidth = report.instance->contentWidth;
        PictureTarget target;
        ASSERT_TRUE(RFPrintJob(*report.instance, target, {}).run());
        EXPECT_EQ(report.instance->contentWidth, contentWidth) << "on the screen they stand side by side again";
        ASSERT_EQ(target.sheets.size(), 3u); // two columns fit on one
        for (size_t i = 0; i < 3; ++i)
            target.sheets[i].save(ShrFromUtf8(testing::TempDir() + "grid" + lines + std::to_string(i) + ".png"));
        if (*lines == '0')
            continue; // the lines would be taken for text
        for (int i = 0; i < 5; ++i) {
            // Behind the margin of 20 and 2 more pixels, each column takes 102. Column 3 is the
            // second on sheet 1, so it starts at 22 + 102 = 124.
            const int left = 20 + 2 + i % 2 * 102;
            CVPictureDevice column({260, 41}); // a line's room lies between the header and the rows
            column.drawPicture(target.sheets[size_t(i / 2)], {10, 0, 110, 41}, {left, 0, left + 100, 41});
            EXPECT_TRUE(showsText(column.picture(), u"Column " + ShrIntegerText(i), 0)) << i;
            EXPECT_TRUE(showsText(column.picture(), u"Value " + ShrIntegerText(i), 21)) << i;
        }
    }
}

} // namespace
