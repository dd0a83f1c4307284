#include "platform/pdf/pdf_file.h"

#include "platform/draw/text/text.h"
#include "tests/platform/drawing.h"
#include "tests/support/picture_difference.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>

namespace {
std::string outputOf(const std::string& command) {
    std::string output;
    std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::array<char, 4096> buffer;
    while (const std::size_t count = fread(buffer.data(), 1, buffer.size(), pipe.get()))
        output.append(buffer.data(), count);
    return output;
}

TEST(PdfFile, HoldsTextThatCanBeFound) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_text.pdf";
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
    EXPECT_NE(facts.find("300 x 225 pts"), facts.npos) << facts;
    EXPECT_NE(facts.find("Sales"), facts.npos) << facts;
    std::filesystem::remove(path);
}

// A reader's picture of the page beside our own.
TEST(PdfFile, LooksLikeThePicture) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_look";
    CVPictureDevice picture({200, 100});
    drawOneOfEach(picture);
    CVPdfOptions options;
    options.page = {200, 100};
    for (const bool isArchive : {false, true}) {
        options.archive = isArchive ? std::optional(CVPdfArchive{}) : std::nullopt;
        CVPdfFile file(path.u16string(), options);
        drawOneOfEach(*file.beginSheet());
        file.endSheet();
        ASSERT_TRUE(file.finish());
        outputOf("pdftoppm -r 96 -png -singlefile " + path.string() + " " + path.string());
        const CVPicture page = CVPicture::load(path.u16string() + u".png");
        EXPECT_LT(cvPictureDifference(page, picture.picture(), 100), 0.02) << isArchive;
        std::filesystem::remove(path.string() + ".png");
    }
    std::filesystem::remove(path);
}

// What is pale covers nothing, and what is small can be read.
TEST(PdfFile, HasDarkLettersInBlackWithoutColours) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_grey";
    CVPdfOptions options;
    options.page = {40, 40};
    options.isColor = false;
    const std::pair<CVColor, CVColor> letters[] = {{cvRgb(255, 0, 0), kBlack},
                                                   {cvRgb(0, 0, 128), kBlack},
                                                   {cvRgb(255, 214, 214), cvRgb(228, 228, 228)},
                                                   {kWhite, kWhite}};
    for (const auto& [color, printed] : letters) {
        CVPdfFile file(path.u16string(), options);
        CVDevice& page = *file.beginSheet();
        page.fillRect({0, 0, 40, 40}, cvRgb(0, 255, 0));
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
    EXPECT_EQ(outputOf("pdfimages -list " + path.string() + " | awk 'NR > 2 {print $4, $5, $9}' | sort -nu"),
              "600 400 jpeg\n1200 800 jpeg\n2400 1600 jpeg\n");
    std::filesystem::remove(path);
    std::filesystem::remove(photograph);
}

TEST(PdfFile, HoldsTextOfEveryDirection) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_directions.pdf";
    CVPdfFile file(path.u16string(), {});
    const std::u16string_view texts[] = {u"\u0645\u0631\u062D\u0628\u0627", u"\u05E9\u05DC\u05D5\u05DD",
                                         u"e\u0301t\u00E9"};
    CVDevice& device = *file.beginSheet();
    int y = 0;
    for (std::u16string_view text : texts)
        ShrDrawText(device, text, {20, y += 40, 380, y + 30}, CVFont(), {}, kBlack);
    file.endSheet();
    ASSERT_TRUE(file.finish());
    const std::string text = outputOf("pdftotext " + path.string() + " -");
    for (const char* expected : {"\u0645\u0631\u062D\u0628\u0627", "\u05E9\u05DC\u05D5\u05DD", "t\u00E9"})
        EXPECT_NE(text.find(expected), text.npos) << text;
    std::filesystem::remove(path);
}

TEST(PdfFile, LeavesNothingBehindWhenItIsGivenUp) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "rowframe_given_up";
    std::filesystem::create_directories(folder);
    {
        CVPdfFile file((folder / "a.pdf").u16string(), {});
        ASSERT_TRUE(file.beginSheet());
        file.endSheet();
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    std::filesystem::remove_all(folder);
    EXPECT_EQ(CVPdfFile(u"/no/such/folder/a.pdf", {}).beginSheet(), nullptr);
    CVPdfFile full(u"/dev/full", {});
    ASSERT_TRUE(full.beginSheet());
    full.endSheet();
    EXPECT_FALSE(full.finish());
}
} // namespace
