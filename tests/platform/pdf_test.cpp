/*
 * Writes small PDF files through CVPdfFile and judges them from outside, by what pdftoppm,
 * pdftotext, pdfinfo, pdfimages and qpdf make of them. A document goes one way: beginSheet lends a
 * device, the test draws on it, endSheet closes the page, and finish puts the file at its path, so
 * the tools can run only after finish. Pages are turned into pictures at 96 dpi, where one pixel
 * of the page is one of the picture, and then compared with a picture drawn directly, with the
 * archive variant or with a known colour.
 */
#include "platform/pdf/pdf_file.h"

#include "platform/draw/text/text.h"
#include "platform/pdf/photograph.h"
#include "tests/platform/drawing.h"
#include "tests/support/picture_difference.h"

#include <QBuffer>
#include <QImage>
#include <QImageWriter>
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <functional>

namespace {
// Gives what the shell command writes to its standard output. Its exit code and error output are
// not looked at, so a tool that is not installed shows up as an empty text.
std::string outputOf(const std::string& command) {
    std::string output;
    std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::array<char, 4096> buffer;
    // fread gives 0 at the end of the output, which ends the loop. The buffer has no closing zero,
    // so the count has to go along.
    while (const std::size_t count = fread(buffer.data(), 1, buffer.size(), pipe.get()))
        output.append(buffer.data(), count);
    return output;
}

// What a reader makes of the page: of a plain file, and of one for an archive.
std::array<CVPicture, 2> shownByReader(CVSize size, const std::function<void(CVDevice&)>& draw,
                                       const std::function<void(std::string path, bool isArchive)>& look = {}) {
    // With -singlefile pdftoppm adds ".png" to the name it is given, so the picture lies beside
    // the PDF under the same name.
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_shown";
    std::array<CVPicture, 2> pages;
    CVPdfOptions options;
    options.page = size;
    // The order gives the places in the result: false is index 0, the plain file, and true is
    // index 1, the archive. Callers unpack them as plain and archived.
    for (const bool isArchive : {false, true}) {
        options.archive = isArchive ? std::optional(CVPdfArchive{}) : std::nullopt;
        CVPdfFile file(path.u16string(), options);
        draw(*file.beginSheet());
        file.endSheet();
        // An EXPECT, since the ASSERT macros return without a value and do not compile in a
        // function that returns something.
        EXPECT_TRUE(file.finish());
        outputOf("pdftoppm -r 96 -png -singlefile " + path.string() + " " + path.string());
        pages[isArchive] = CVPicture::load(path.u16string() + u".png");
        // The PDF is still there for the caller to examine; the next pass writes to the same path.
        if (look)
            look(path.string(), isArchive);
        // Without this a conversion that fails in the second pass would load the picture of the
        // first.
        std::filesystem::remove(path.string() + ".png");
    }
    std::filesystem::remove(path);
    return pages;
}

TEST(PdfFile, HoldsTextThatCanBeFound) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_text.pdf";
    // A file left by an earlier run would spoil the check below that nothing exists before finish.
    std::filesystem::remove(path);
    CVPdfOptions options;
    options.page = {400, 300};
    options.title = u"Sales";
    CVPdfFile file(path.u16string(), options);
    for (std::u16string_view text : {u"First page: 1,234.56 \u20AC", u"Second page: Gr\u00FC\u00DFe"}) {
        CVDevice* device = file.beginSheet();
        ASSERT_TRUE(device);
        ShrDrawText(*device, text, {20, 20, 380, 60}, CVFont(), {}, kBlack);
        EXPECT_TRUE(file.endSheet());
    }
    EXPECT_FALSE(std::filesystem::exists(path)) << "nothing appears before all is written";
    ASSERT_TRUE(file.finish());

    const std::string text = outputOf("pdftotext " + path.string() + " -");
    EXPECT_NE(text.find("First page: 1,234.56 \u20AC"), text.npos) << text;
    EXPECT_NE(text.find("Second page: Gr\u00FC\u00DFe"), text.npos) << text;
    const std::string facts = outputOf("pdfinfo " + path.string());
    // A pixel is 72/96 of a point: 400 x 0.75 = 300 and 300 x 0.75 = 225.
    EXPECT_NE(facts.find("300 x 225 pts"), facts.npos) << facts;
    EXPECT_NE(facts.find("Sales"), facts.npos) << facts;
    std::filesystem::remove(path);
}

// A reader's picture of the page beside our own.
TEST(PdfFile, LooksLikeThePicture) {
    CVPictureDevice picture({200, 100});
    drawOneOfEach(picture);
    for (const CVPicture& page : shownByReader({200, 100}, drawOneOfEach))
        EXPECT_LT(cvPictureDifference(page, picture.picture(), 100), 0.02);
}

// Old archives know no transparency. What is seen through looks there as everywhere, and the texts below it are whole.
TEST(PdfFile, HidesNothingUnderWhatIsSeenThrough) {
    const CVFont letters({.face = u"Liberation Sans", .height = -14}),
        mark({.face = u"Liberation Sans", .height = -60});
    CVPictureDevice stamp = CVPictureDevice::withoutGround({80, 30}, 1), code({30, 30});
    stamp.fillRect({0, 0, 80, 30}, cvRgb(255, 0, 0), 50);
    // Five black bars three pixels wide with gaps as wide, so that a shift or a blur of the
    // picture would show.
    for (int i = 0; i < 30; i += 6)
        code.fillRect({i, 0, i + 3, 30}, kBlack);
    const auto draw = [&](CVDevice& page) {
        // Eight rows of 25 pixels fill the page of 200. The grounds take turns in dark blue,
        // yellow and white, so what is seen through must mix with each of them.
        for (int row = 0; row < 8; ++row) {
            const CVColor ground = row % 3 == 0 ? cvRgb(0, 0, 120) : row % 3 == 1 ? cvRgb(255, 230, 120) : kWhite;
            page.fillRect({0, row * 25, 300, row * 25 + 25}, ground);
            ShrDrawText(page, u"2,044.05 and 1,374.02", {10, row * 25 + 3, 290, row * 25 + 25}, letters, {},
                        row % 3 == 0 ? kWhite : kBlack);
        }
        page.drawPicture(code.picture(), CVPoint{180, 60});
        page.drawPicture(code.picture(), CVPoint{70, 130});
        ShrDrawText(page, u"COPY", {40, 50, 300, 150}, mark, {}, cvRgb(255, 0, 0), 60);
        page.drawPicture(stamp.picture(), CVPoint{10, 140});
        page.fillRect({100, 0, 130, 200}, cvRgb(0, 160, 0), 70);
    };
    const auto [plain, archived] = shownByReader({300, 200}, draw, [](const std::string& path, bool isArchive) {
        // grep -c counts lines, one for each row. The text must stay text in both files, also
        // where the veils lie over it.
        EXPECT_EQ(outputOf("pdftotext -layout " + path + " - | grep -c '2,044.05 and 1,374.02'"), "8\n");
        // With --qdf the streams are unpacked, so that grep can find the names by which a PDF asks
        // for transparency. The plain file must have some of them and the archive none, hence the
        // comparison of empty with isArchive.
        EXPECT_EQ(outputOf("qpdf --qdf " + path + " - | grep -aE '/(SMask|ca|CA|Group) '").empty(), isArchive);
    });
    EXPECT_LT(cvPictureDifference(archived, plain, 60), 0.02);
}

// As the areas of a chart, before the lines of its grid.
TEST(PdfFile, ShowsVeilsOverVeilsInTheirColours) {
    const auto [plain, archived] = shownByReader({300, 200}, [](CVDevice& page) {
        for (int line = 1; line < 5; ++line)
            page.fillRect({0, line * 40, 300, line * 40 + 1}, kBlack);
        for (int area = 0; area < 6; ++area) {
            const CVColor color = cvRgb(area % 3 == 0 ? 255 : 0, area % 3 == 1 ? 255 : 0, area % 3 == 2 ? 255 : 0);
            // The upper edges cross: the first area goes from 0 at the left to 160 at the right,
            // the last from 150 to 10. So different sets of veils overlap from place to place, and
            // near the bottom all six do.
            const int left = area * 30, right = 160 - left;
            page.fillPolygon(std::array<CVPoint, 4>{{{0, 200}, {0, left}, {300, right}, {300, 200}}},
                             CVBrush::solid(color, 50), CVEdges::smooth);
        }
    });
    EXPECT_LT(cvPictureDifference(archived, plain, 40), 0.02);
}

// What is pale covers nothing, and what is small can be read.
TEST(PdfFile, HasDarkLettersInBlackWithoutColours) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_grey";
    CVPdfOptions options;
    options.page = {40, 40};
    options.isColor = false;
    // Each pair is the colour asked for and the one printed. Red and dark blue become pure black,
    // while the pale red becomes the grey that Qt's qGray gives too: (11 x 255 + 16 x 214 + 5 x
    // 214) / 32 = 228.
    const std::pair<CVColor, CVColor> letters[] = {{cvRgb(255, 0, 0), kBlack},
                                                   {cvRgb(0, 0, 128), kBlack},
                                                   {cvRgb(255, 214, 214), cvRgb(228, 228, 228)},
                                                   {kWhite, kWhite}};
    for (const auto& [color, printed] : letters) {
        CVPdfFile file(path.u16string(), options);
        CVDevice& page = *file.beginSheet();
        // A ground that is neither black nor white nor 228 when grey, so a letter that is left out
        // would be noticed, a white one too.
        page.fillRect({0, 0, 40, 40}, cvRgb(0, 255, 0));
        // The full block fills its whole cell, and at this size and place it covers the pixel that
        // is examined below.
        ShrDrawText(page, u"\u2588", {-10, -10, 60, 60}, CVFont({.height = -60}), {}, color);
        file.endSheet();
        ASSERT_TRUE(file.finish());
        outputOf("pdftoppm -r 96 -png -singlefile " + path.string() + " " + path.string());
        EXPECT_EQ(CVPicture::load(path.u16string() + u".png").pixel({10, 20}), printed);
        std::filesystem::remove(path.string() + ".png");
    }
    std::filesystem::remove(path);
}

TEST(PdfFile, HoldsPhotographsAsFineAsThePaperNeeds) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_photograph.pdf";
    const std::u16string photograph = path.u16string() + u".jpg";
    CVPictureDevice drawn({2400, 1600});
    // Saved and loaded again, so that the picture comes from a JPEG file and can go into the PDF
    // as one.
    ASSERT_TRUE(drawn.picture().save(photograph));
    const CVPicture picture = CVPicture::load(photograph);
    CVPdfOptions options;
    options.page = {1000, 1000};
    options.dpi = 100;
    CVPdfFile file(path.u16string(), options);
    CVDevice& page = *file.beginSheet();
    for (const int width : {110, 120, 300, 900}) // the first two are near enough to share one
        page.drawPicture(picture, {0, 0, width, width * 2 / 3}, {0, 0, 2400, 1600});
    file.endSheet();
    ASSERT_TRUE(file.finish());
    // awk passes over the two heading lines and prints width, height and encoding; sort -nu folds
    // lines of equal width into one. Widths 110 and 120 share the quarter of 600 dots, 300 takes
    // the half of 1200, and 900 takes all 2400.
    EXPECT_EQ(outputOf("pdfimages -list " + path.string() + " | awk 'NR > 2 {print $4, $5, $9}' | sort -nu"),
              "600 400 jpeg\n1200 800 jpeg\n2400 1600 jpeg\n");
    std::filesystem::remove(path);
    std::filesystem::remove(photograph);
}

// What else a photograph brings could be lines that another program obeys.
TEST(PdfFile, TakesNothingOfAPhotographButItsPicture) {
    QImage drawn(64, 48, QImage::Format_RGB32);
    for (int y = 0; y < drawn.height(); ++y)
        for (int x = 0; x < drawn.width(); ++x)
            drawn.setPixel(x, y, qRgb(x * 4, y * 5, x * y % 256));
    // Four files in all: in one scan or progressive, and each in colour and in grey.
    for (const bool comesInScans : {false, true})
        for (const QImage& image : {drawn, drawn.convertToFormat(QImage::Format_Grayscale8)}) {
            QBuffer buffer;
            QImageWriter writer(&buffer, "jpeg");
            writer.setProgressiveScanWrite(comesInScans);
            ASSERT_TRUE(writer.write(image));
            std::string file = buffer.data().toStdString();
            // A JPEG comment segment: its marker, then the length 0x0010 = 16, which counts its
            // own two bytes and the 14 of the order. The length 4 is given since the zero byte
            // would otherwise end the string.
            const std::string order = "\n.shell order\n", comment = std::string("\xFF\xFE\0\x10", 4) + order;
            file.insert(file.rfind("\xFF\xDA"), comment); // between its scans, if it has several
            // Position 2 is right behind the start marker. With the text appended below, the order
            // stands in three places: at the front, before the last scan and behind the end.
            file.insert(2, comment);
            const std::string alone = cvpdf::pictureAlone(file + order);
            EXPECT_EQ(alone.find("order"), alone.npos);
            // Equal dot for dot, which holds only if the compressed data is taken over and not
            // compressed anew.
            EXPECT_EQ(QImage::fromData(QByteArray::fromStdString(alone)), QImage::fromData(buffer.data()));
            // A file that breaks off gives nothing at all, not the half that could be read.
            EXPECT_EQ(cvpdf::pictureAlone(file.substr(0, file.size() / 2)), "");
        }
}

// A report reads its pictures again when it has more of them than it remembers.
TEST(PdfFile, HoldsAPictureOnceHoweverOftenItIsRead) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_again.pdf";
    CVPictureDevice drawn({40, 40});
    drawn.fillRect({10, 10, 30, 30}, kBlack);
    // Taken before the loop, which changes the drawing; these bytes stay the same for all 600
    // passes.
    const std::vector<std::byte> bytes = drawn.picture().png();
    CVPdfFile file(path.u16string(), {});
    CVDevice& page = *file.beginSheet();
    for (int time = 0; time < 600; ++time) {
        page.drawPicture(CVPicture::load(bytes), CVPoint{0, 0});
        page.drawPicture(CVPicture::load(bytes).withTransparentColor(kBlack), CVPoint{0, 50});
        // The corner gets a new colour in each pass, so each pass loads a picture not seen before.
        drawn.fillRect({0, 0, 1, 1}, CVColor(time)); // others come between
        EXPECT_TRUE(CVPicture::load(drawn.picture().png()));
    }
    file.endSheet();
    ASSERT_TRUE(file.finish());
    // Every row names a kind and an object number, and sort -u leaves one row for each object.
    // Three remain for 1200 drawings: the plain picture, the one with a transparent colour, and
    // the mask that a PDF keeps as an image of its own.
    EXPECT_EQ(outputOf("pdfimages -list " + path.string() + " | awk 'NR > 2 {print $3, $11}' | sort -u | wc -l"),
              "3\n");
    std::filesystem::remove(path);
}

TEST(PdfFile, HoldsTextOfEveryDirection) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_directions.pdf";
    CVPdfFile file(path.u16string(), {});
    const std::u16string_view texts[] = {u"\u0645\u0631\u062D\u0628\u0627", u"\u05E9\u05DC\u05D5\u05DD",
                                         u"e\u0301t\u00E9"};
    CVDevice& device = *file.beginSheet();
    int y = 0;
    // Braces are evaluated from left to right, so the bottom already uses the raised y: the first
    // text gets 40 to 70, the second 80 to 110.
    for (std::u16string_view text : texts)
        ShrDrawText(device, text, {20, y += 40, 380, y + 30}, CVFont(), {}, kBlack);
    file.endSheet();
    ASSERT_TRUE(file.finish());
    const std::string text = outputOf("pdftotext " + path.string() + " -");
    // The third text is looked for from its t on, which leaves open in what form the separate
    // accent of its first letter comes back.
    for (const char* expected : {"\u0645\u0631\u062D\u0628\u0627", "\u05E9\u05DC\u05D5\u05DD", "t\u00E9"})
        EXPECT_NE(text.find(expected), text.npos) << text;
    std::filesystem::remove(path);
}

TEST(PdfFile, LeavesNothingBehindWhenItIsGivenUp) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "rowframe_given_up";
    std::filesystem::create_directories(folder);
    {
        // The block ends without finish, so the destructor has to clear away whatever was written,
        // under any name in the folder.
        CVPdfFile file((folder / "a.pdf").u16string(), {});
        ASSERT_TRUE(file.beginSheet());
        file.endSheet();
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    std::filesystem::remove_all(folder);
    EXPECT_EQ(CVPdfFile(u"/no/such/folder/a.pdf", {}).beginSheet(), nullptr);
    // On Linux this device can be opened but refuses every write for lack of space, so the failure
    // must come out of finish.
    CVPdfFile full(u"/dev/full", {});
    ASSERT_TRUE(full.beginSheet());
    full.endSheet();
    EXPECT_FALSE(full.finish());
}
} // namespace
