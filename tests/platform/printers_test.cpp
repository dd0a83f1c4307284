/*
 * Tries the printing code against scripts in place of lpstat and lp, so that no job reaches a real
 * spooler. The fixture sets both up, print() takes a printer through beginSheet, endSheet and
 * finish, and the tests then read what the lp script left in its folder. The last two tests point
 * CUPS_SERVER at a port where nobody listens or nobody answers, and call cvForgetPrinters before
 * and after, so that no answer passes from one server to the other.
 */
#include "platform/printing/printers.h"

#include "platform/draw/text/text.h"
#include "tests/support/own_commands.h"
#include "tests/support/server_home.h"

#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <chrono>
#include <fstream>
#include <sstream>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {
// A spooler of our own, whose commands write down what they were asked.
class Printers : public testing::Test {
protected:
    void SetUp() override {
        m_commands.set("lpstat",
                       "case $1 in -e) printf 'Hall\\nDesk\\n';; -d) echo 'system default destination: Desk';; esac");
        // The empty loop leaves the last argument in $last, which is the file to print. It is
        // copied while lp runs.
        m_commands.set("lp", "cd " + m_commands.folder.string() +
                                 "; echo \"$@\" > arguments; for last; do :; done; cp \"$last\" document");
    }

    std::string content(const char* name) {
        std::ifstream stream(m_commands.folder / name);
        return std::string(std::istreambuf_iterator<char>(stream), {});
    }
    bool print(CVPrinter& printer) {
        CVDevice* device = printer.beginSheet();
        ShrDrawText(*device, u"on paper", {0, 0, 2000, 400}, CVFont(), {}, kBlack);
        return printer.endSheet() && printer.finish();
    }

    const OwnCommands m_commands;
};

TEST_F(Printers, AreListedWithTheDefaultOneFirst) {
    // The script names Hall first; Desk moves to the front as the default.
    EXPECT_EQ(cvPrinterNames(), (std::vector<std::u16string>{u"Desk", u"Hall"}));
    EXPECT_EQ(cvDefaultPrinterName(), u"Desk");
    m_commands.set("lpstat", "exit 1");
    EXPECT_TRUE(cvPrinterNames().empty());
    EXPECT_EQ(cvDefaultPrinterName(), u"");
}

TEST_F(Printers, GetTheirJobThroughTheSpooler) {
    CVPrinterSettings settings;
    settings.printer = u"Hall";
    settings.documentName = u"Sales of May";
    settings.copies = 3;
    // The numbers come out as words for lp: duplex 3 as two-sided-long-edge, color 2 as monochrome
    // and paperCode 9 as A4.
    settings.duplex = 3;
    settings.color = 2;
    settings.paperCode = 9;
    CVPrinter printer(settings);
    ASSERT_TRUE(print(printer));
    const std::string arguments = content("arguments");
    for (const char* part : {"-d Hall -t Sales of May", "-n 3", "collate=false", "sides=two-sided-long-edge",
                             "print-color-mode=monochrome", "media=A4"})
        EXPECT_NE(arguments.find(part), arguments.npos) << part << "\n" << arguments;
    EXPECT_TRUE(content("document").starts_with("%PDF"));
}

TEST_F(Printers, PrintNothingThatIsNotFinished) {
    {
        // Destroyed without finish, so lp must not have been called.
        CVPrinter printer({.printer = u"Hall"});
        ASSERT_TRUE(printer.beginSheet());
        printer.endSheet();
    }
    EXPECT_FALSE(std::filesystem::exists(m_commands.folder / "document"));
    m_commands.set("lp", "exit 1");
    CVPrinter refused({.printer = u"Hall"});
    EXPECT_FALSE(print(refused));
}

TEST_F(Printers, PrintIntoAFile) {
    CVPrinterSettings settings;
    settings.fileName = (m_commands.folder / "out.prn").u16string();
    CVPrinter printer(settings);
    ASSERT_TRUE(print(printer));
    EXPECT_TRUE(content("out.prn").starts_with("%PDF"));
    // With a file name the job goes there, and lp is never asked.
    EXPECT_FALSE(std::filesystem::exists(m_commands.folder / "arguments"));
}

TEST_F(Printers, KnowTheirPaper) {
    CVPrinterSettings settings;
    settings.printer = u"Hall";
    settings.customPaper = {2540, 1270}; // ten by five inches
    settings.isLandscape = true;
    const CVDeviceMetrics metrics = CVPrinter(settings).metrics();
    // Ten inches at 600 dots are 6000, five are 3000.
    EXPECT_EQ(metrics.size, (CVSize{6000, 3000})) << "with the border that printers cannot reach";
    settings.isLandscape = false;
    settings.scale = 50;
    // At a scale of 50 the page holds twice as much each way: 6000 x 100 / 50 = 12000.
    EXPECT_EQ(CVPrinter(settings).metrics().size, (CVSize{12000, 6000})) << "a band of labels is wider than long";
}

TEST(StoppedSpooler, IsCalledSo) {
    const int port = freePort();
    setenv("CUPS_SERVER", ("127.0.0.1:" + std::to_string(port)).c_str(), 1);
    cvForgetPrinters();
    std::thread([] { EXPECT_EQ(cvSpoolerTrouble(), u"The print service is not running."); }).join();
    unsetenv("CUPS_SERVER");
    cvForgetPrinters();
}

// Its port takes connections, and then nothing comes.
TEST(SilentSpooler, KeepsNobodyWaitingForLong) {
    using namespace std::chrono_literals;
    const int silent = socket(AF_INET, SOCK_STREAM, 0);
    // The system completes connections for a listening socket even if nobody accepts them, so a
    // client gets through and then waits.
    ASSERT_EQ(listen(silent, 100), 0); // on a port that the system chooses
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    void* const generic = &address;
    getsockname(silent, static_cast<sockaddr*>(generic), &size);
    setenv("CUPS_SERVER", ("127.0.0.1:" + std::to_string(ntohs(address.sin_port))).c_str(), 1);
    cvForgetPrinters();

    const auto begin = std::chrono::steady_clock::now();
    std::thread([] { // which asks for the server's address anew
        EXPECT_TRUE(cvPrinterNames().empty());
        EXPECT_EQ(cvDefaultPrinterName(), u"");
        EXPECT_EQ(cvPrinterObjection({.printer = u"Hall"}), u"");
        // Without an answer there must still be a page size to lay out on.
        EXPECT_GT(cvPrinterMetrics({.printer = u"Hall"}).size.height, 0);
        EXPECT_EQ(cvSpoolerTrouble(), u"The print spooler does not answer.");
    })
        .join();
    // The limit is for all five questions together, not for each.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    unsetenv("CUPS_SERVER");
    close(silent);
    cvForgetPrinters();
}
} // namespace
