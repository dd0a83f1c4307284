/*
 * Saves one report as metafiles of both formats and checks the shapes and letters drawn in them,
 * the bytes of their headers, and that the view of the report stays as it was. reportWith builds
 * the syntax around a picture path, and the tests fill the report with rows and save it. The first
 * test also paints the mixed text by itself and compares its columns of ink with those in pictures
 * of the metafiles.
 */
#include "platform/draw/painter_device.h"
#include "platform/draw/text/text.h"
#include "runtime/storage/bytes.h"
#include "tests/rf/files/saved_report.h"

namespace {

// Hebrew, digits, Latin, brackets and Arabic in one line, so the order of the pieces on paper
// differs from their order in memory.
constexpr char16_t kMixed[] = u"פריט 12-45 A (אב) سلام";

// The 12 is a position in the text that tableOf returns. It has to fall between two objects of the
// syntax, so another beginning of that text needs another number here.
std::u16string reportWith(const std::u16string& picture) {
    const std::u16string font = u" font.face=\"DejaVu Sans\" font.height=\"-10\" color=\"0\" background.mode=\"1\" ";
    return tableOf(u"char(20) name").insert(12, u"rowframe(units=1 color=16777215) ") +
           u" header(height=100) detail(height=30) footer(height=30)"
           u" text(band=header text=\"Heading\" x=\"4\" y=\"4\" width=\"90\" height=\"20\"" +
           font +
           u")"
           u" text(band=header text=\"Turned\" x=\"110\" y=\"70\" width=\"70\" height=\"20\" font.escapement=\"900\"" +
           font +
           u")"
           u" ellipse(band=header x=\"200\" y=\"40\" width=\"92\" height=\"120\" brush.hatch=\"6\" brush.color=\"255\")"
           u" ellipse(band=header x=\"50\" y=\"50\" width=\"50\" height=\"40\" brush.hatch=\"8\" "
           u"background.brushmode=\"1\""
           u" background.color=\"16711680\" background.gradient.color=\"16711680\")"
           u" ellipse(band=header x=\"134\" y=\"4\" width=\"60\" height=\"60\" brush.hatch=\"0\" brush.color=\"255\")"
           u" bitmap(band=header filename=\"" +
           picture +
           u"\" x=\"4\" y=\"50\" width=\"40\" height=\"40\")"
           u" column(band=detail id=1 x=\"4\" y=\"4\" width=\"150\" height=\"20\"" +
           font +
           u")"
           u" text(band=footer text=\"Footer\" x=\"4\" y=\"4\" width=\"90\" height=\"20\"" +
           font + u")" + u" text(band=footer text=\"" + kMixed + u"\" x=\"100\" y=\"4\" width=\"190\" height=\"20\"" +
           font + u")";
}

// The height is the header of 100, three rows of 30 and the footer of 30; the ellipse furthest to
// the right ends at 200 + 92.
constexpr CVSize kSize = {300, 220};

// The columns of pixels in which the footer's mixed text has ink.
std::vector<bool> inkOfMixedText(const CVPicture& picture, CVPoint corner) {
    std::vector<bool> ink;
    for (int x = 100; x < kSize.width; ++x) {
        ink.push_back(false);
        // The footer begins at 190 and its text at 194, 20 pixels high; the scan starts two pixels
        // above.
        for (int y = 192; y < 214; ++y)
            ink.back() = ink.back() || cvGreen(picture.pixel({corner.x + x, corner.y + y})) < 160;
    }
    return ink;
}

TEST_F(Files, MetafilesHoldShapesPicturesAndText) {
    constexpr CVColor kRed = cvRgb(255, 0, 0), kGreen = cvRgb(0, 255, 0), kBlue = cvRgb(0, 0, 255);
    // Green above and blue below: a picture drawn upside down would swap the colours checked at
    // 24,57 and 24,83.
    CVPictureDevice flag({20, 20}, 96, kGreen);
    flag.fillRect({0, 10, 20, 20}, kBlue);
    ASSERT_TRUE(flag.picture().save(folder / "flag.png"));
    SavedReport report(reportWith(folder / "flag.png"));
    for (const char16_t* name : {u"first", u"Ελλάδα", u"last"})
        report.add({name});
    EXPECT_EQ(report.save(folder / "emf.emf", RF_SAVE_EMF), 3);
    EXPECT_EQ(report.save(folder / "wmf.wmf", RF_SAVE_WMF), 3);
    ASSERT_TRUE(folder.passes("pictures"));

    CVPictureDevice painted(kSize, 96, kWhite);
    ShrDrawText(painted, kMixed, {100, 194, 290, 214}, CVFont({.face = u"DejaVu Sans", .height = -13}),
                CVTextBit::rightToLeft, kBlack);
    const std::vector<bool> expected = inkOfMixedText(painted.picture(), {});

    for (const char* name : {"seen/emf.png", "seen/wmf.png"}) {
        const CVPicture seen = CVPicture::load(folder / name);
        const CVPoint corner{(seen.size().width - kSize.width) / 2, (seen.size().height - kSize.height) / 2};
        // The header cuts the ellipse off.
        const std::pair<CVPoint, CVColor> pixels[] = {{{52, 52}, kWhite},   {{246, 80}, kRed},  {{204, 44}, kWhite},
                                                      {{246, 115}, kWhite}, {{24, 57}, kGreen}, {{24, 83}, kBlue}};
        // 246,115 would lie inside the ellipse, which reaches down to 160, but the header ends at
        // 100.
        for (const auto& [at, color] : pixels)
            EXPECT_EQ(seen.pixel({corner.x + at.x, corner.y + at.y}), color) << name << " " << at.x << "," << at.y;
        EXPECT_NE(seen.pixel({corner.x + 75, corner.y + 70}), kWhite);
        for (int step = 0; step < 8; ++step) // no line of the hatch reaches the corner of its ellipse
            EXPECT_EQ(seen.pixel({corner.x + 135 + step, corner.y + 12 - step}), kWhite) << name << " " << step;
        int differences = 0;
        const std::vector<bool> ink = inkOfMixedText(seen, corner);
        // A column counts as different only if the pattern disagrees there and in both neighbours,
        // so letters may move by one pixel. The two ends are left out, as they lack a neighbour.
        for (size_t x = 1; x + 1 < ink.size(); ++x)
            differences += ink[x] != expected[x] && ink[x] != expected[x - 1] && ink[x] != expected[x + 1];
        EXPECT_LE(differences, 3) << name;
    }
}

TEST_F(Files, WindowsMetafilesLoseNoLetterThatNoCodePageHas) {
    SavedReport report(reportWith(u"none.png"));
    report.add({u"Hanoi"});
    report.add({u"Việt Nam"});
    ASSERT_EQ(report.save(folder / "f", RF_SAVE_WMF), 2);
    EXPECT_NE(folder.read("f").find("Hanoi"), std::string::npos);
    // A letter replaced by a question mark would leave these bytes behind.
    EXPECT_EQ(folder.read("f").find("?t Nam"), std::string::npos);
}

TEST_F(Files, AMetafileIsTheSameInAPreview) {
    SavedReport report(reportWith(u"none.png"));
    report.add({u"row"});
    ASSERT_EQ(report.save(folder / "window.emf", RF_SAVE_EMF), 1);
    report.modify(u"rowframe.print.preview=yes");
    ASSERT_EQ(report.save(folder / "preview.emf", RF_SAVE_EMF), 1);
    EXPECT_EQ(folder.read("preview.emf"), folder.read("window.emf"));
}

TEST_F(Files, AMetafileHasItsSizeAndLeavesTheViewAlone) {
    SavedReport report(reportWith(u"none.png"), 0);
    for (int row = 0; row < 1088; ++row)
        report.add({u"row"});
    report.send(RFM_SCROLLTOROW, 0, 500);
    const char16_t* const view = u"rowframe.firstrowonpage rowframe.lastrowonpage rowframe.verticalscrollposition";
    const std::string before = report.describe(view);

    // 100 + 1088 * 30 + 30 is three more than 32,767, the largest signed 16-bit number.
    EXPECT_EQ(rfMetaFile(report.window, 0, 400, 0), nullptr); // 32,770 pixels
    EXPECT_EQ(report.save(folder / "f", RF_SAVE_EMF), RF_FAILED);
    RFMetafilePicture* picture = rfMetaFile(report.window, 0, 384, 192);
    ASSERT_NE(picture, nullptr);
    EXPECT_EQ(std::tuple(picture->mapping_mode, picture->width, picture->height), std::tuple(8, 1016, 508));
    ShrByteReader header({reinterpret_cast<const char*>(picture->bytes), picture->size});
    header.take(6);
    // The header gives the size in words of two bytes, behind three 16-bit fields.
    EXPECT_EQ(header.read<uint32_t>() * 2, picture->size);
    rfFreeMetaFile(picture);
    EXPECT_EQ(report.describe(view), before);

    report.send(RFM_DELETEROW, 0, 1088);
    ASSERT_EQ(report.save(folder / "f", RF_SAVE_WMF), 1087);
    const std::u16string words = ShrTextOf(folder.read("f").substr(0, 22));
    // 300 pixels at 96 to the inch are 7937.5 hundredths of a millimetre, rounded up. The height
    // of 32,740 pixels goes beyond 16 bits and is held at 0x7FFF.
    EXPECT_EQ(words.substr(5, 3), (std::u16string{7938, 0x7FFF, 2540}));
    // The checksum joins the ten words before it by exclusive or; those that are zero change
    // nothing.
    EXPECT_EQ(words[10], 0xCDD7 ^ 0x9AC6 ^ 7938 ^ 0x7FFF ^ 2540);
}

} // namespace
