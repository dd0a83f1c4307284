// Another thread, or an event, ends what writes or reads a file.
#include "tests/rf/files/saved_report.h"

#include <atomic>
#include <thread>

namespace {

constexpr int kRows = 30'000;

std::u16string manyRows() {
    std::u16string text;
    for (int row = 1; row <= kRows; ++row)
        text += ShrIntegerText(row) + u"\tcustomer\r\n";
    return text;
}

SavedReport& filled() {
    static SavedReport report(tableOf(u"long id, char(20) name") + uR"rf(detail(height=80)
        column(band=detail id=1 x="0" y="0" width="300" height="70")
        column(band=detail id=2 x="310" y="0" width="300" height="70"))rf");
    if (rfRowCount(report.window, RF_PRIMARY) == 0) {
        EXPECT_EQ(report.import(manyRows(), RF_IMPORT_STRING | RF_IMPORT_TABS), kRows);
    }
    return report;
}

// What the work answers that another thread ends as soon as it has begun. It is begun again if it was too quick.
int ended(const SavedReport& report, const std::function<int()>& work) {
    for (;;) {
        std::atomic<bool> isReady = false, isOver = false, isEnded = false;
        std::thread other([&] {
            isReady = true;
            while (!isOver && !isEnded)
                isEnded = rfDBCancel(report.window) == 1;
        });
        while (!isReady)
            std::this_thread::yield();
        const int answer = work();
        isOver = true;
        other.join();
        if (!isEnded)
            continue;
        EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
        return answer;
    }
}

TEST(EndedFiles, LeaveTheOlderOneAsItWas) {
    const SavedReport& report = filled();
    constexpr int kTypes[] = {RF_SAVE_TEXT,       RF_SAVE_CSV,       RF_SAVE_DBASE3, RF_SAVE_SQL,   RF_SAVE_REPORT,
                              RF_SAVE_HTML_TABLE, RF_SAVE_HTML_PAGE, RF_SAVE_XML,    RF_SAVE_XSLFO, RF_SAVE_PDF,
                              RF_SAVE_BIFF8,      RF_SAVE_XLSX,      RF_SAVE_XLSB};
    for (const int type : kTypes) {
        const Folder folder;
        const auto save = [&] { return report.save(folder.write("older", "older"), -type); };
        EXPECT_LT(ended(report, save), 0) << type;
        EXPECT_EQ(folder.read("older"), "older") << type;
        EXPECT_EQ(folder.fileCount(), 1) << type;
    }
    const Folder folder;
    EXPECT_LT(ended(report, [&] { return rfSavePictures(report.window, (folder / "page.png").c_str(), 30); }), 0);
    EXPECT_EQ(folder.fileCount(), 0);
}

TEST(EndedFiles, AreImportedUpToThere) {
    const SavedReport report(tableOf(u"long id, char(20) name"));
    const std::u16string text = manyRows();
    const auto import = [&] {
        report.send(RFM_RESET);
        return report.import(text, RF_IMPORT_STRING | RF_IMPORT_TABS);
    };
    EXPECT_EQ(ended(report, import), RF_IMPORT_CANCELLED);
    EXPECT_LT(rfRowCount(report.window, RF_PRIMARY), kRows);
    EXPECT_EQ(report.import(u"1\tx", RF_IMPORT_STRING | RF_IMPORT_TABS), 1) << "nothing is left of the cancel";
}

TEST(EndedFiles, SayThatTheHostStoppedThem) {
    SavedReport& report = filled();
    const Folder folder;
    report.during = [&](int event, const int64_t*) {
        if (event == RF_PRINT_PAGE) {
            EXPECT_EQ(report.send(RFM_PRINTCANCEL), 1);
        }
    };
    EXPECT_LT(rfSavePdf(report.window, (folder / "list.pdf").c_str()), 0);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
    EXPECT_EQ(folder.fileCount(), 0);
    report.during = nullptr;
}

} // namespace
