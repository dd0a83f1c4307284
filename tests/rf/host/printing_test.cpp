// Printing and the print preview as a host drives them.
#include "include/rowframe.h"
#include "runtime/text/text.h"
#include "tests/support/own_commands.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include <sys/resource.h>
#include <unistd.h>

namespace {

// No printer has that name: the preview is a letter sheet of 816 by 1056 pixels, and takes 20 rows.
class PrintedReport {
public:
    // With a header of 56 and rows of 50, a sheet takes (1056 - 56) / 50 = 20 rows. A column wider
    // than the 816 of the paper needs a second sheet across.
    explicit PrintedReport(int rows, int width = 100, uint32_t style = RF_HORIZONTAL_BAR | RF_VERTICAL_BAR) {
        std::string text = "release 25; rowframe(units=1 print.printername=\"none\") header(height=56) "
                           "detail(height=50) table(column=(type=long name=n dbname=\"n\")) "
                           "column(name=n band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"" +
                           std::to_string(width) + "\") data(";
        for (int row = 1; row <= rows; ++row)
            text += (row > 1 ? "," : "") + std::to_string(row);
        instance = rfCompile(ShrFromUtf8(text + ")").c_str(), nullptr, nullptr);
        window = rfCreateWindow(nullptr, nullptr, style, 0, 0, 500, 500, 0, nullptr, nullptr, instance);
    }
    ~PrintedReport() { rfFree(instance); }

    std::string describe(const char16_t* request) const { return take(rfDescribe(window, request)); }
    void modify(const char16_t* request) const { EXPECT_EQ(take(rfModify(window, request)), ""); }
    int64_t send(uint32_t message, int64_t first = 0, int64_t second = 0) const {
        return rfSendMessage(window, message, first, second);
    }
    // The first row on the sheet and, behind the point, which one across it is.
    std::string sheet() const {
        return describe(u"rowframe.firstrowonpage") + "." + describe(u"evaluate('pageacross()', 1)");
    }
    std::string scrolled(int code, int times = 1) const {
        while (times-- > 0)
            send(RF_WM_VSCROLL, code);
        return sheet();
    }

    RFInstance* instance = nullptr;
    RFWindow window = 0;

private:
    std::string take(char16_t* text) const {
        // Copied before the text goes back to the window's storage; null is read as empty.
        const std::string copy = text ? ShrToUtf8(text) : "";
        rfStgFree(window, text);
        return copy;
    }
};

TEST(PrintPreview, TurnsSheetsByMessage) {
    // Fifty rows fill sheets that begin with rows 1, 21 and 41, and a width of 1000 makes two of
    // each: six sheets, turned across first, then down.
    const PrintedReport wide(50, 1000);
    wide.modify(u"rowframe.print.preview=yes");
    struct Step {
        uint32_t message;
        int64_t argument;
        const char* sheet;
    };
    // Each step starts from the sheet where the one before has ended. Turning stops at both ends,
    // row 40 lies on the sheet that begins with 21, and row 999 leads to the last rows.
    const Step steps[] = {
        {RFM_SCROLLPRIORPAGE, 0, "1.1"}, {RFM_SCROLLNEXTPAGE, 0, "1.2"}, {RFM_SCROLLNEXTPAGE, 0, "21.1"},
        {RFM_SCROLLPRIORPAGE, 0, "1.2"}, {RFM_SCROLLTOROW, 40, "21.1"},  {RFM_NAVIGATE4, 0, "21.2"},
        {RFM_NAVIGATE2, 0, "21.1"},      {RFM_NAVIGATE3, 0, "41.1"},     {RFM_SCROLLNEXTPAGE, 0, "41.2"},
        {RFM_SCROLLNEXTPAGE, 0, "41.2"}, {RFM_NAVIGATE1, 0, "1.1"},      {RFM_SCROLLTOROW, 999, "41.1"},
    };
    for (const Step& step : steps) {
        const int64_t answer = wide.send(step.message, 0, step.argument);
        EXPECT_EQ(wide.sheet(), step.sheet) << "step " << &step - steps;
        // The number is read up to the point, so for 21.2 the message has to answer 21, the first
        // row of the sheet.
        EXPECT_EQ(answer, std::stoi(step.sheet));
    }
    EXPECT_EQ(wide.send(RFM_GETROW), 1) << "turning sheets is no move of the current row";
}

TEST(PrintPreview, ScrollsThroughASheetBeforeItTurns) {
    const PrintedReport list(50);
    list.modify(u"rowframe.print.preview=yes");
    EXPECT_EQ(list.scrolled(RF_SCROLL_PAGE_FORWARD, 2), "1.1") << "the window ends with the paper";
    EXPECT_EQ(list.scrolled(RF_SCROLL_LINE_FORWARD), "21.1");
    // Going back from the head of a sheet leads to the foot of the one before, so a single line
    // forward turns again.
    EXPECT_EQ(list.scrolled(RF_SCROLL_LINE_BACK), "1.1");
    EXPECT_EQ(list.scrolled(RF_SCROLL_LINE_FORWARD), "21.1") << "it was at the foot of the first sheet";
    EXPECT_EQ(list.scrolled(RF_SCROLL_BOTTOM), "41.1");
    EXPECT_EQ(list.scrolled(RF_SCROLL_TOP), "1.1");
    list.send(RF_WM_VSCROLL, RF_PAIR(RF_SCROLL_THUMB_DRAGGED, 4000));
    EXPECT_EQ(list.sheet(), "21.1");

    list.modify(u"rowframe.print.preview.zoom=200 rowframe.horizontalscrollposition=100");
    EXPECT_EQ(list.describe(u"rowframe.horizontalscrollposition"), "100");
    // At 30 percent the paper is about 245 by 317 pixels and fits into the window of 500, so
    // nothing is left to scroll sideways and a single line turns the sheet.
    list.modify(u"rowframe.print.preview.zoom=30");
    EXPECT_EQ(list.describe(u"rowframe.horizontalscrollmaximum"), "0");
    EXPECT_EQ(list.scrolled(RF_SCROLL_LINE_FORWARD), "41.1") << "the whole sheet is seen";
}

TEST(PrintPreview, FollowsRowsAndSettings) {
    const PrintedReport list(50);
    const std::string onScreen = list.describe(u"rowframe.lastrowonpage");
    list.modify(u"rowframe.print.preview=yes");
    EXPECT_EQ(list.scrolled(RF_SCROLL_BOTTOM), "41.1");
    // The margin leaves (1056 - 50 - 56) / 50 = 19 rows, so the sheets now begin with 1, 20 and
    // 39.
    list.modify(u"rowframe.print.margin.top=50");
    EXPECT_EQ(list.sheet(), "39.1");
    // Thirty rows remain, on sheets that begin with 1 and 20, so the view falls back to the last
    // of them.
    for (int row = 0; row < 20; ++row)
        list.send(RFM_DELETEROW, 0, 1);
    EXPECT_EQ(list.sheet(), "20.1") << "its sheet is gone";
    list.send(RFM_RESET);
    EXPECT_EQ(list.describe(u"evaluate('pagecount()', 0)"), "1");
    for (int row = 0; row < 50; ++row)
        list.send(RFM_INSERTROW);
    list.modify(u"rowframe.print.preview=no");
    EXPECT_EQ(list.describe(u"rowframe.lastrowonpage"), onScreen);
}

TEST(PrintPreview, SaysWhenItsBandsLeaveNoRoom) {
    const PrintedReport list(5);
    const auto message = [&] {
        char16_t* const text = rfGetExceedPageMessage(list.window, nullptr, nullptr);
        const std::string copy = text ? ShrToUtf8(text) : "";
        EXPECT_EQ(rfFreeBlob(list.window, text), 0);
        return copy;
    };
    // Leaves 1056 - 1050 = 6 pixels, too few for a row of 50. That is a matter of paper, so
    // nothing is said until the preview is on.
    list.modify(u"rowframe.header.height=1050");
    EXPECT_EQ(message(), "");
    list.modify(u"rowframe.print.preview=yes");
    EXPECT_EQ(message(), "Height of bands exceeds page. Increase paper size.");
    list.modify(u"rowframe.header.height=56");
    EXPECT_EQ(list.sheet(), "1.1");
    EXPECT_EQ(message(), "");
}

TEST(PrintPreview, FindsRowsUnderPointsOfTheWindow) {
    const PrintedReport list(100);
    list.modify(u"rowframe.print.preview=yes rowframe.print.preview.zoom=50 rowframe.print.preview.rulers=yes "
                u"rowframe.print.columns=2");
    list.send(RFM_SCROLLNEXTPAGE);
    // The third row of the second newspaper column, which begins in the middle of the paper.
    int32_t point[2] = {18 + 204 + 5, 18 + (56 + 100) / 2 + 4};
    int32_t row = 0;
    int16_t column = 0;
    rfGetRowColUnderPoint(list.window, point[0], point[1], &row, &column);
    // Two columns of 20 rows put 40 on a sheet, so the second sheet begins with 41 and its second
    // column with 61. At half size that column starts 816 / 2 / 2 = 204 pixels into the paper.
    EXPECT_EQ(row, 63);
    EXPECT_EQ(column, 1);
    EXPECT_EQ(rfClientToObject(list.window, u"n", point, row), 0);
    EXPECT_EQ(std::pair(point[0], point[1]), std::pair(5, 4));
    EXPECT_EQ(list.sheet(), "41.1");
}

TEST(PrintPreview, HasNeitherMarginsNorRulersInAWindowOfThatStyle) {
    const PrintedReport list(50, 100, RF_NO_MARGINS);
    list.modify(u"rowframe.print.preview=yes rowframe.print.preview.rulers=yes rowframe.print.margin.top=300");
    // The margin of 300 would have left (1056 - 300 - 56) / 50 = 14 rows. The 316 below is the
    // paper's 816 less the window's 500, with nothing added for rulers.
    EXPECT_EQ(list.describe(u"rowframe.lastrowonpage"), "20");
    EXPECT_EQ(list.describe(u"rowframe.horizontalscrollmaximum"), "316");
}

TEST(PrintPreview, TellsADataStoreItsPages) {
    const PrintedReport store(50, 100, RF_DATA_STORE);
    store.modify(u"rowframe.print.preview=yes");
    EXPECT_EQ(store.describe(u"evaluate('page() * 10 + pagecount()', 30)"), "23");
    // Turned, the paper is 816 high and takes (816 - 56) / 50 = 15 rows, so 50 rows need four
    // pages.
    store.modify(u"rowframe.print.orientation=1");
    EXPECT_EQ(store.describe(u"evaluate('pagecount()', 1)"), "4");
}

// Sheets of 400 by 300 pixels, each for four rows.
struct HostPrinter {
    std::vector<uint32_t> pixels = std::vector<uint32_t>(400 * 300);
    int sheets = 0;
    std::function<int32_t()> whenDone = [] { return 0; };
    // Holds the addresses of the pixels and of the printer itself, so the pixels must be declared
    // first and a printer must not be copied or moved.
    const RFHostPrinter record{{pixels.data(), 400, 300, 400 * 4}, 96, endSheet, this};

    static int32_t endSheet(void* context) {
        HostPrinter& printer = *static_cast<HostPrinter*>(context);
        // The pixels start as zero, so a white corner shows that the paper was painted, and the
        // count that something stands on it.
        EXPECT_EQ(printer.pixels.back(), 0xFFFFFFFF);
        EXPECT_LT(std::ranges::count(printer.pixels, 0xFFFFFFFF), 400 * 300) << "an empty sheet";
        ++printer.sheets;
        return printer.whenDone();
    }
};

TEST(HostPrinting, GivesEverySheetToTheHost) {
    const OwnCommands commands;
    // An lpstat that knows one printer, Desk, so that the name in the report is not found,
    // whatever the machine has.
    commands.set("lpstat", "[ $1 != -e ] || echo Desk");
    const PrintedReport list(10);
    HostPrinter printer;
    // Static, so that the lambda below can use it without a capture; without one it converts to a
    // plain function pointer.
    static std::u16string said;
    rfInitLog([](int32_t, const char16_t* text) { said = text; });
    EXPECT_EQ(rfPrintObject(list.instance, 0, nullptr), RF_FAILED);
    EXPECT_EQ(said, u"There is no printer \"none\".");
    rfInitLog(nullptr);
    EXPECT_EQ(rfPrintObject(list.instance, 1, &printer.record), 0);
    EXPECT_EQ(printer.sheets, 3);
    // Page 2 twice: two sheets more than the three from before, which took 4 + 4 + 2 rows.
    list.modify(u"rowframe.print.copies=2 rowframe.print.page.range='2'");
    EXPECT_EQ(list.send(RFM_PRINT, 0, std::bit_cast<int64_t>(&printer.record)), 0);
    EXPECT_EQ(printer.sheets, 5);
    EXPECT_EQ(list.send(RFM_PRINTCANCEL), RF_FAILED);

    const RFHostPrinter nothing{};
    EXPECT_EQ(rfPrintObject(list.instance, 0, &nothing), RF_FAILED);
    EXPECT_EQ(rfPrintObject(nullptr, 0, &printer.record), RF_FAILED);
}

TEST(HostPrinting, TheReportMayBringItsPaper) {
    struct Case {
        const char16_t* settings;
        int sheets;
        int left, top, right, bottom; // what of the sheet has ink
    };
    // Without overrideprintjob the report's own paper and scale count for nothing: four rows, the
    // last ending at 56 + 3 * 50 + 18 = 224. Turned, six rows end at 56 + 5 * 50 + 18 = 324, and
    // at half size ten rows at (56 + 9 * 50 + 18) / 2 = 262. Forty millimetres at 96 pixels to the
    // inch are 151, enough for one row.
    const Case cases[] = {
        {u"rowframe.print.orientation=2", 3, 0, 56, 50, 224},
        // Upright on a sheet that is not: the page is turned, and takes six rows.
        {u"rowframe.print.orientation=2 rowframe.print.overrideprintjob=yes", 2, 56, 250, 324, 300},
        // 10 by 4 centimetres
        {u"rowframe.print.paper.size=256 rowframe.print.custompage.width=100 rowframe.print.custompage.length=40 "
         u"rowframe.print.overrideprintjob=yes",
         10, 0, 56, 50, 74},
        // Half as large: 800 by 600 pixels of the report, for ten rows.
        {u"rowframe.print.scale=50 rowframe.print.overrideprintjob=yes", 1, 0, 28, 25, 262},
        {u"rowframe.print.scale=50", 3, 0, 56, 50, 224},
    };
    for (const auto& [settings, sheets, left, top, right, bottom] : cases) {
        const PrintedReport list(10);
        HostPrinter printer;
        list.modify(settings);
        // Returns -1 at the first stray pixel, which ends the job instead of reporting thousands
        // of them.
        printer.whenDone = [&] {
            for (int i = 0; i < 400 * 300; ++i)
                if (printer.pixels[size_t(i)] != 0xFFFFFFFF &&
                    !(i % 400 >= left && i % 400 < right && i / 400 >= top && i / 400 < bottom))
                    return ADD_FAILURE() << sheets << ": ink at " << i % 400 << ", " << i / 400, -1;
            return 0;
        };
        EXPECT_EQ(rfPrintObject(list.instance, 0, &printer.record), 0);
        EXPECT_EQ(printer.sheets, sheets);
    }
}

TEST(HostPrinting, TheReportMayAskForGreyPages) {
    const PrintedReport list(10);
    list.modify(u"n.color='255' n.background.mode='0' n.background.color='65535' rowframe.print.color=2");
    for (const bool overrides : {false, true}) {
        if (overrides)
            list.modify(u"rowframe.print.overrideprintjob=yes");
        HostPrinter printer;
        int coloured = 0;
        printer.whenDone = [&] {
            // Grey has three equal bytes. The lowest times 0x010101 repeats it: 0x808080 gives
            // itself, while 0xFFFF00 gives 0 and is counted as coloured. The top byte is masked
            // out.
            coloured += int(std::ranges::count_if(
                printer.pixels, [](uint32_t pixel) { return (pixel & 0xFF) * 0x010101 != (pixel & 0xFFFFFF); }));
            return 0;
        };
        EXPECT_EQ(rfPrintObject(list.instance, 0, &printer.record), 0);
        EXPECT_EQ(coloured == 0, overrides);
    }
}

TEST(HostPrinting, StopsInEveryWayThatAHostHas) {
    // Each is called from within the printing, after the first sheet, and has to stop the job by
    // what it returns or what it calls.
    const std::function<int32_t(const PrintedReport&)> ways[] = {
        [](const PrintedReport&) { return -1; },
        [](const PrintedReport& list) { return int32_t(list.send(RFM_PRINTCANCEL)); },
        [](const PrintedReport&) { return rfPrtAbortDlg(0, 273, 2, 0), rfPrtAbortProc(nullptr, 0); },
        [](const PrintedReport& list) { return rfFree(list.instance); },
    };
    for (const auto& way : ways) {
        const PrintedReport list(10);
        HostPrinter printer;
        printer.whenDone = [&] { return way(list); };
        EXPECT_EQ(rfPrintObject(list.instance, 0, &printer.record), RF_FAILED) << &way - ways;
        EXPECT_EQ(printer.sheets, 1);
    }
}

TEST(HostPrinting, ADialogThatNobodySeesIsCancelled) {
    const PrintedReport list(3);
    const auto file = std::filesystem::path(testing::TempDir()) / ("asked_" + std::to_string(getpid()) + ".pdf");
    const std::u16string request = u"rowframe.print.printername='' rowframe.print.filename='" + file.u16string() + u"'";
    list.modify(request.c_str());
    const std::string nobody = "The report is not printed: nobody is there to answer the dialog.";
    EXPECT_EQ(list.send(RFM_PRINTDIALOG), 0);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), nobody);
    EXPECT_EQ(list.send(RFM_PRINT, 16), RF_FAILED);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), nobody);
    EXPECT_FALSE(std::filesystem::exists(file));
    // The same print without a dialog goes through, so it was the dialog alone that failed before,
    // and not the name of the file.
    EXPECT_EQ(list.send(RFM_PRINT), 0);
    EXPECT_TRUE(std::filesystem::remove(file));
}

TEST(HostPrinting, APdfWithoutANameGetsOne) {
    const PrintedReport list(3, 100, RF_DATA_STORE);
    EXPECT_EQ(rfSavePdf(list.window, nullptr), 1);
    EXPECT_TRUE(std::filesystem::remove("temp.pdf"));
}

// A file that is whole is never called cancelled, however late somebody comes.
TEST(HostPrinting, APdfIsEitherEndedOrThere) {
    const PrintedReport list(200, 100, RF_DATA_STORE);
    const auto file = std::filesystem::path(testing::TempDir()) / ("ended_" + std::to_string(getpid()) + ".pdf");
    // The cancel comes 0 to 19.8 milliseconds after its thread has started, 0.2 later in each
    // round, so that it may fall on different moments of the work or after it.
    for (int round = 0; round < 100; ++round) {
        int cancel = 0;
        std::thread other([&] {
            std::this_thread::sleep_for(round * std::chrono::microseconds(200));
            cancel = rfDBCancel(list.window);
        });
        const int32_t result = rfSavePdf(list.window, file.u16string().c_str());
        // Read at once, on the thread that saved. The value of cancel may be read only after the
        // join, which makes the other thread's write visible.
        const std::string reason = ShrToUtf8(rfGetFailure());
        other.join();
        EXPECT_EQ(result, cancel == 1 ? RF_FAILED : 1);
        EXPECT_EQ(reason, cancel == 1 ? "The work was cancelled." : "");
        EXPECT_EQ(std::filesystem::remove(file), cancel != 1);
    }
}

TEST(HostPrinting, KeepsAnOlderPdfWhenTheDiskIsFull) {
    const PrintedReport list(2000, 100, RF_DATA_STORE);
    const auto folder = std::filesystem::path(testing::TempDir()) / ("rowframe_full_" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    const std::filesystem::path file = folder / "list.pdf";
    std::ofstream(file) << "older";

    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Lowers the soft limit alone, to 8000 bytes; with the hard one left as it is, the soft one
    // can be raised again below.
    const rlimit little{8000, before.rlim_max};
    // By default this signal ends the process. Ignored, a write past the limit fails with an error
    // that can be reported.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &little);
    const int32_t open = rfSavePdf(list.window, file.u16string().c_str());
    list.modify(u"rowframe.export.pdf.nativepdf.userpassword='secret'");
    const int32_t locked = rfSavePdf(list.window, file.u16string().c_str());
    // Restored before anything is checked, as the limit holds for every file that this process
    // writes.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);

    EXPECT_EQ(open, RF_FAILED);
    EXPECT_EQ(locked, RF_FAILED);
    EXPECT_NE(std::u16string(rfGetMessageText(list.window)).find(u"File too large"), std::u16string::npos);
    // The five letters of the older file.
    EXPECT_EQ(std::filesystem::file_size(file), 5u);
    // The list and its folder, so no half-written file stands beside them.
    EXPECT_EQ(std::filesystem::remove_all(folder), 2u) << "nothing else was left behind";
}

} // namespace
