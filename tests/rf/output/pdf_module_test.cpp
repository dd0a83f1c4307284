/*
 * Writes small two-page PDF documents through the module and judges them from outside, with the
 * command line tools pdfinfo and pdftotext. The fixture records pages as drawings, and its write
 * helpers take them through Begin, setDocInfo, SavePageEx and Finish in that order. The tests then
 * look at the document's facts, password and permissions, archive standard and memory buffer, and
 * at whether a failed or abandoned document leaves a file. They share one file path, which is
 * cleared before and after each test.
 */
#include "rf/output/pdf/pdf_module.h"

#include "platform/draw/text/text.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include <unistd.h>

namespace {
// Error output is merged into the result, because a refusal such as "Incorrect password" must be
// found there as well. Reading goes on until fread returns 0; the exit status is dropped, so
// callers can judge only by the text.
std::string outputOf(const std::string& command) {
    std::string output;
    std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen((command + " 2>&1").c_str(), "r"), pclose);
    std::array<char, 4096> buffer;
    while (const std::size_t count = fread(buffer.data(), 1, buffer.size(), pipe.get()))
        output.append(buffer.data(), count);
    return output;
}

class PdfModule : public testing::Test {
protected:
    // Tests of several work trees run at the same time.
    std::filesystem::path m_file =
        std::filesystem::path(testing::TempDir()) / ("rowframe_module_" + std::to_string(getpid()) + ".pdf");
    void SetUp() override { std::filesystem::remove(m_file); }
    void TearDown() override { std::filesystem::remove(m_file); }

    CVRecording page(std::u16string_view text) {
        CVRecorder recorder({CVDeviceKind::recording, 96, 96, {400, 300}});
        ShrDrawText(recorder, text, {20, 20, 380, 60}, CVFont(), {}, kBlack);
        return recorder.take();
    }

    // Gives up at the first step that fails. Callers that need the error text or the buffer
    // afterwards pass their own module, since the other overload destroys its module on return.
    bool write(const RFNativePdfRequest& request, CHalcyraPDFDllManageEx& module) {
        if (!module.Begin(request, m_file.u16string(), {400, 300}, true))
            return false;
        module.setDocInfo(request, u"Sales & <more>", u"tests", u"sv");
        return module.SavePageEx(page(u"Number one")) && module.SavePageEx(page(u"Number two")) && module.Finish();
    }
    bool write(const RFNativePdfRequest& request) {
        CHalcyraPDFDllManageEx module;
        return write(request, module);
    }
};

TEST_F(PdfModule, WritesTheDocumentWithItsFacts) {
    RFNativePdfRequest request;
    request.author = u"J\u00F6rg";
    request.subject = u"Figures";
    request.keywords = u"a, b";
    ASSERT_TRUE(write(request));
    const std::string facts = outputOf("pdfinfo " + m_file.string());
    // Title and creator come from setDocInfo, the other texts from the request. The ampersand, the
    // angle brackets and the umlaut show that special characters survive the way into the file.
    for (const char* fact : {"Sales & <more>", "J\u00F6rg", "Figures", "a, b", "tests", "Pages:           2"})
        EXPECT_NE(facts.find(fact), facts.npos) << fact << "\n" << facts;
    EXPECT_NE(outputOf("pdftotext " + m_file.string() + " -").find("Number two"), std::string::npos);
}

TEST_F(PdfModule, AsksForThePassword) {
    RFNativePdfRequest request;
    request.userPassword = u"open sesame";
    request.permissions = 64; // no copying
    ASSERT_TRUE(write(request));
    EXPECT_NE(outputOf("pdftotext " + m_file.string() + " -").find("Incorrect password"), std::string::npos);
    const std::string facts = outputOf("pdfinfo -upw 'open sesame' " + m_file.string());
    EXPECT_NE(facts.find("copy:no"), facts.npos) << facts;
    EXPECT_NE(facts.find("print:yes"), facts.npos) << facts;
}

TEST_F(PdfModule, RestrictsWithoutAPassword) {
    RFNativePdfRequest request;
    request.permissions = 1; // no printing
    ASSERT_TRUE(write(request));
    EXPECT_NE(outputOf("pdfinfo " + m_file.string()).find("print:no"), std::string::npos);
}

TEST_F(PdfModule, WritesNothingRatherThanAnOpenDocument) {
    RFNativePdfRequest request;
    request.standard = 2;
    request.userPassword = u"secret";
    CHalcyraPDFDllManageEx module;
    EXPECT_FALSE(write(request, module));
    // The module outlives the failed write, so its error can still be read here.
    EXPECT_NE(module.GetError().find(u':'), std::u16string::npos);
    EXPECT_FALSE(std::filesystem::exists(m_file));
}

TEST_F(PdfModule, SaysWhichArchiveStandardItFollows) {
    for (int level = 1; level <= 7; ++level) {
        RFNativePdfRequest request;
        request.standard = level;
        request.author = u"A & B";
        ASSERT_TRUE(write(request)) << level;
        // Picks part and letter by level: level 1 gives "1a", level 4 "3b", level 5 "3u" and level
        // 7 "4f".
        const std::string name = std::string(1, "1133344"[level - 1]) + "ababuef"[level - 1];
        const std::string metadata = outputOf("pdfinfo -meta " + m_file.string());
        EXPECT_NE(metadata.find("<pdfaid:part>" + name.substr(0, 1)), metadata.npos) << metadata;
        EXPECT_NE(metadata.find("<rdf:li>A &amp; B</rdf:li>"), metadata.npos) << metadata;
        EXPECT_NE(outputOf("pdftotext " + m_file.string() + " -").find("Number two"), std::string::npos);
        const bool hasStructure =
            outputOf("pdfinfo " + m_file.string()).find("Tagged:          yes") != std::string::npos;
        // Only the names ending in 'a', levels 1 and 3, must be tagged; the others must not be.
        EXPECT_EQ(hasStructure, name[1] == 'a') << level;
    }
}

TEST_F(PdfModule, KeepsADocumentInMemory) {
    RFNativePdfRequest request;
    request.keepsInMemory = true;
    CHalcyraPDFDllManageEx module;
    ASSERT_TRUE(write(request, module));
    EXPECT_FALSE(std::filesystem::exists(m_file));
    const std::vector<std::byte> bytes = module.takeBuffer();
    ASSERT_GT(bytes.size(), 1000u);
    EXPECT_EQ(std::to_integer<char>(bytes[0]), '%');
}

TEST_F(PdfModule, LeavesNothingBehindWhenItIsGivenUp) {
    {
        // The inner block destroys the module after one saved page and without Finish, so the
        // check below sees what its destructor leaves.
        CHalcyraPDFDllManageEx module;
        ASSERT_TRUE(module.Begin({}, m_file.u16string(), {400, 300}, true));
        ASSERT_TRUE(module.SavePageEx(page(u"never seen")));
    }
    EXPECT_FALSE(std::filesystem::exists(m_file));
}
} // namespace
