/*
 * Writes PDF files and has the tools pdftotext and pdfinfo read them back, so the text and the
 * facts are judged from outside the library. Sheets are drawn one after the other, each between
 * beginSheet() and endSheet(), and finish() makes the file appear. A CVPdfFile destroyed without
 * it must leave nothing.
 */
#include "platform/draw/pdf_file.h"

#include "platform/draw/text.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>

namespace {
std::string outputOf(const std::string& command) {
    std::string output;
    // Closes the pipe on every way out. Only the standard output is collected, not the error
    // messages.
    std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::array<char, 4096> buffer;
    while (const std::size_t count = fread(buffer.data(), 1, buffer.size(), pipe.get()))
        output.append(buffer.data(), count);
    return output;
}

TEST(PdfFile, HoldsTextThatCanBeFound) {
    const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "rowframe_text.pdf";
    // A file left by an earlier run would spoil the check below that nothing appears too early.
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
    // The page is given in units of 1/96 inch and a point is 1/72, so 400 by 300 becomes 300 by
    // 225.
    EXPECT_NE(facts.find("300 x 225 pts"), facts.npos) << facts;
    EXPECT_NE(facts.find("Sales"), facts.npos) << facts;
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
    // Looks at the folder, not at a.pdf alone, to catch temporary files as well.
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    std::filesystem::remove_all(folder);
    EXPECT_EQ(CVPdfFile(u"/no/such/folder/a.pdf", {}).beginSheet(), nullptr);
}
} // namespace
