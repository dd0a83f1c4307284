// Another thread, or an event, ends what takes long.
#include "include/rowframe/call.h"
#include "include/rowframe/engine.h"
#include "include/rowframe/interfaces.h"
#include "include/rowframe/storage.h"
#include "tests/rf/files/saved_report.h"

#include <atomic>
#include <thread>

namespace {

// A work has to last long enough for another thread to reach it. With fewer rows more tries in
// ended() finish first and are repeated, and with far too few it might not come to an end.
constexpr int kRows = 30'000;

// The id of a row is its number, so row 2 is "2\tcustomer\r\n".
std::u16string manyRows(int rows = kRows) {
    std::u16string text;
    for (int row = 1; row <= rows; ++row)
        text += ShrIntegerText(row) + u"\tcustomer\r\n";
    return text;
}

// One report serves several tests, since filling it takes time. The rows are imported when the
// primary buffer is empty, so a test that changes them, or leaves a handler in the report, hands
// that on to the next.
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
        // The flags belong to one round. The thread refers to them, so it must be joined before
        // the round ends.
        std::atomic<bool> isReady = false, isOver = false, isEnded = false;
        std::thread other([&] {
            // The work waits for this flag, as starting a thread may take longer than the work
            // itself.
            isReady = true;
            // Asks again until a cancel is accepted, which is the answer 1. Before the work has
            // begun there is nothing to cancel and the answer is another one.
            while (!isOver && !isEnded)
                isEnded = rfDBCancel(report.window) == 1;
        });
        while (!isReady)
            std::this_thread::yield();
        const int answer = work();
        // Must come before join(): if no cancel was accepted, the thread would ask forever and
        // join() would not return.
        isOver = true;
        other.join();
        // The work ran to its end, so its answer says nothing about a cancel. As it is then done
        // again, each work passed in must be repeatable.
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
        // The older file is written anew in each try, because a try that was too quick has
        // replaced it. The negative type asks for headers.
        const auto save = [&] { return report.save(folder.write("older", "older"), -type); };
        EXPECT_LT(ended(report, save), 0) << type;
        EXPECT_EQ(folder.read("older"), "older") << type;
        // A count of 1 also shows that no half-written file was left beside the older one.
        EXPECT_EQ(folder.fileCount(), 1) << type;
    }
    const Folder folder;
    // Here no older file exists, so the folder must stay empty.
    EXPECT_LT(ended(report, [&] { return rfSavePictures(report.window, (folder / "page.png").c_str(), 30); }), 0);
    EXPECT_EQ(folder.fileCount(), 0);
}

TEST(EndedPost, SaysSo) {
    std::u16string post = u"(htmlrf 0)(7 )(";
    // The many entries make reading the post last long enough to be ended; the bracket that closes
    // the list is added in the call below.
    for (int entry = 0; entry < 300'000; ++entry)
        post += u"(CurrentKey 5 ())";
    const SavedReport& report = filled();
    EXPECT_LT(ended(report, [&] { return int(rfSetHTMLAction(report.window, u"", (post + u")").c_str())); }), 0);
}

TEST(EndedFiles, LeaveTheOlderRowsOfAReportFile) {
    const SavedReport& report = filled();
    const SavedReport older(tableOf(u"long id, char(20) name"));
    const Folder folder;
    const std::u16string file = folder / "rows.kvr";
    ASSERT_GE(older.save(file, RF_SAVE_REPORT), 0);
    const std::string before = folder.read("rows.kvr");
    // Puts the old bytes back before each try, for the same reason as in the test of the other
    // types.
    const auto save = [&] { return rfSaveData(folder.write("rows.kvr", before).c_str(), report.window); };
    EXPECT_LT(ended(report, save), 0);
    // Compared inside EXPECT_TRUE so that a failure doesn't print the whole file.
    EXPECT_TRUE(folder.read("rows.kvr") == before);
    // The same call without a cancel succeeds, so the refusal above came from the cancel and
    // doesn't last.
    EXPECT_EQ(rfSaveData(file.c_str(), report.window), 0) << ShrToUtf8(rfGetFailure());
    // The older report had no rows; 30,000 new ones must add more than one byte each.
    EXPECT_GT(folder.read("rows.kvr").size(), before.size() + kRows);
}

TEST(EndedFiles, GiveTheHostNoBlockAndNoText) {
    const SavedReport& report = filled();
    ICV_RF_SemanticFunctions* const methods = CreateSemanticFunctions();
    ICV_RF_ExternalFunctions* const functions = CreateExternalFunctions();
    auto* const json = static_cast<IRowframeEx*>(CreateRowframeInterface(report.instance, RF_EXTENDED_INTERFACE));
    // Turns a text into 0 and a null pointer into -1, as ended() compares numbers. After the free
    // the pointer is tested for null but not followed.
    const auto described = [&](const char16_t* request) {
        char16_t* const text = rfDescribe(report.window, request);
        rfStgFree(report.window, text);
        return text ? 0 : -1;
    };
    // Shared by the first two works. The exchange empties it after each try, so the next one
    // doesn't start with a pointer that has been freed.
    void* block = nullptr;
    const std::function<int()> works[] = {
        [&] {
            int32_t length = 0, result = 0;
            methods->slots->GetFullState(methods, report.instance, &block, &length, &result);
            rfFreeBlob(report.window, std::exchange(block, nullptr));
            // Negative as soon as one of the two is, so a failure reported in either place counts.
            return std::min(length, result);
        },
        [&] {
            int32_t length = 0, code = 0;
            functions->slots->SaveDataToMemory(functions, report.instance, &block, &length, &code);
            rfFreeBlob(report.window, std::exchange(block, nullptr));
            return code;
        },
        [&] { return json->slots->ExportJson15(json, 1) ? 0 : -1; },
        [&] { return json->slots->ExportJson16(json) ? 0 : -1; },
        [&] { return described(u"rowframe.data.html"); },
        [&] { return described(u"rowframe.data.xml"); },
        [&] { return described(u"rowframe.data.xslfo"); },
    };
    for (const auto& work : works)
        EXPECT_LT(ended(report, work), 0);
    EXPECT_NE(json->slots->ExportJson16(json), nullptr) << "nothing is left of the cancel";
    json->slots->DeleteThis(json);
}

TEST(EndedFiles, AreImportedUpToThere) {
    const SavedReport report(tableOf(u"long id, char(20) name"));
    const std::u16string text = manyRows();
    const auto import = [&] {
        // Each try starts without rows. Otherwise a repeated import would add to the rows of the
        // last one, and the count below could not be compared with kRows.
        report.send(RFM_RESET);
        return report.import(text, RF_IMPORT_STRING | RF_IMPORT_TABS);
    };
    do
        EXPECT_EQ(ended(report, import), RF_IMPORT_CANCELLED);
    while (rfRowCount(report.window, RF_PRIMARY) == kRows); // it may have come with the last one
    EXPECT_EQ(report.import(u"1\tx", RF_IMPORT_STRING | RF_IMPORT_TABS), 1) << "nothing is left of the cancel";
}

TEST(EndedFiles, SayThatTheHostStoppedThem) {
    SavedReport& report = filled();
    const Folder folder;
    // The cancel comes from inside the event for a page, on the thread that prints, so no second
    // thread and no repetition are needed.
    report.during = [&](int event, const int64_t*) {
        if (event == RF_PRINT_PAGE) {
            EXPECT_EQ(report.send(RFM_PRINTCANCEL), 1);
        }
    };
    EXPECT_LT(rfSavePdf(report.window, (folder / "list.pdf").c_str()), 0);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
    EXPECT_EQ(folder.fileCount(), 0);
    // The report outlives this test; the handler would go on cancelling the pages of later ones.
    report.during = nullptr;
}

// Rows that are sorted, filtered or searched by a function of the host. While it answers for the row that it waits for,
// another thread ends the work.
class EndedRows : public testing::Test {
protected:
    EndedRows() {
        const uint16_t number = RF_TYPE_LONG;
        rfContextAddFunction(context, u"asked", nullptr, number, &number, 1, answer, this);
        // The groups call the function with -1 to -7, the rows with their id from 1 up. By that
        // sign answer() tells which of the two is being worked on.
        instance = rfCompile((tableOf(u"long id, char(20) name") + uR"rf(detail(height=9)
            group(level=1 header.height=9 trailer.height=0 by=("mod(id, 7)") sort="asked(-1 - mod(id, 7))"))rf")
                                 .c_str(),
                             nullptr, context);
        window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
        std::u16string text = manyRows(kCount);
        RFImportRequest request = {.text = text.data(), .flags = RF_IMPORT_STRING | RF_IMPORT_TABS};
        EXPECT_EQ(rfSendMessage(window, RFM_IMPORTFILE, 0, std::bit_cast<int64_t>(&request)), kCount);
    }
    ~EndedRows() override {
        rfDestroyWindow(window);
        rfFreeContext(context);
    }

    static void answer(void* user, RFCall* call) {
        EndedRows& test = *static_cast<EndedRows*>(user);
        const bool isForGroups = call->arguments[0].long_integer < 0;
        // Calls for groups are not counted. For rows the work ends at call number endsAt; 0 and
        // kAtGroups can't equal a count that starts at 1.
        if (isForGroups ? test.endsAt == kAtGroups : ++test.calls == test.endsAt) {
            // Cleared first, so that the groups, which would all match kAtGroups, send one cancel
            // and not one each.
            test.endsAt = 0;
            // Joined before the function answers, so the cancel has arrived while the work still
            // waits for this very row.
            std::thread([&] { EXPECT_EQ(rfDBCancel(test.window), 1); }).join();
        }
        // The value comes back unchanged, so sorting by asked(id) orders like id.
        call->result = call->arguments[0];
    }

    // The rows that are shown, and those that are not.
    std::vector<int> rows() const {
        std::vector<int> all;
        for (const int16_t buffer : {RF_PRIMARY, RF_FILTERED}) {
            for (int row = 1; row <= rfRowCount(window, buffer); ++row) {
                double id = 0;
                rfGetItemDouble(window, row, 1, &id, buffer, 0);
                all.push_back(int(id));
            }
            // No id is 0, so it marks where a buffer ends, and a row that moved from one buffer to
            // the other makes a difference.
            all.push_back(0);
        }
        return all;
    }
    std::string arrangement() const {
        char16_t* const text = rfDescribe(window, u"rowframe.table.sort rowframe.table.filter");
        const std::string copy = ShrToUtf8(text);
        rfStgFree(window, text);
        return copy;
    }

    static constexpr int kCount = 10'000, kAtGroups = -1;
    // Made before the body of the constructor runs, which needs it; endsAt is 0 by then too, so
    // the import there isn't cancelled.
    RFContext* const context = rfCreateContext();
    RFInstance* instance = nullptr;
    RFWindow window = 0;
    int calls = 0, endsAt = 0;
};

TEST_F(EndedRows, StayAsTheyWere) {
    const std::function<int()> works[] = {
        [&] { return rfSetSort(window, u"asked(id) D"); },
        [&] { return rfSetFilter(window, u"asked(id) > 9"); },
        [&] { return rfSetFilter(window, u"asked(id) > 9 and id <> id[-1]"); }, // needs all rows in their places
        [&] { return rfGroupCalc(window); },
        [&] { return int(rfSendMessage(window, RFM_SORT, 0, 0)); },
        [&] { return rfFind(window, u"asked(id) < 0", 1, kCount); },
    };
    // Places in works: rfGroupCalc asks for groups but not for rows, rfFind for rows but not for
    // groups. Both must follow if the list changes.
    constexpr size_t kCalc = 3, kFind = 5;
    ASSERT_EQ(rfSetSort(window, u"mod(id, 7), asked(id)"), 1);
    // Hides the ids that 3 divides and leaves 6667 of 10,000. The latest cancel, at call 10,000 *
    // 2 / 3 = 6666, is thus still reached by a work that asks just for the shown rows.
    ASSERT_GT(rfSetFilter(window, u"mod(id, 3) > 0"), 0);
    const std::vector<int> before = rows();
    const std::string arranged = arrangement();
    for (size_t i = 0; i < std::size(works); ++i)
        for (const int when : {1, kCount / 2, kCount * 2 / 3, kAtGroups}) {
            if (i == (when == kAtGroups ? kFind : kCalc))
                continue;
            calls = 0;
            endsAt = when;
            EXPECT_LT(works[i](), 0);
            EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
            EXPECT_TRUE(rows() == before) << i << ", " << when;
            EXPECT_EQ(arrangement(), arranged);
        }
    endsAt = 0;
    EXPECT_EQ(rfSetFilter(window, u""), 0) << "nothing is left of the cancel";
    EXPECT_EQ(rfSetSort(window, u"id"), 1);
    // The groups are sorted by -1 - mod(id, 7). Remainder 6 gives -7, the lowest, and 6 is the
    // smallest id that has it.
    EXPECT_EQ(rows().front(), 6) << "its group comes first";
}

TEST_F(EndedRows, AreNotCalledCancelledWhenTheyHaveTheirOrder) {
    // Static because the notify function is a plain pointer, for which the lambda may not capture
    // anything.
    static int late;
    late = 0;
    DS_SetNotifyFunc(instance, [](RFWindow own, uint32_t, uint32_t event, RFWindow, void*, RFInstance*) -> int64_t {
        // The upper 16 bits of the event hold its code.
        if (event >> 16 == RF_ROW_FOCUS_CHANGED)
            std::thread([&] { late = rfDBCancel(own); }).join();
        return 0;
    });
    ASSERT_EQ(rfSetCurrentRowCol(window, 5, 1), 0);
    // Moving to row 5 may have called the function already; what counts is the call during the
    // sort.
    late = 0;
    EXPECT_EQ(rfSetSort(window, u"id D"), 1);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "");
    // When the focus event arrives the sort is already done, so a cancel from there finds no work
    // and the sort still answers 1.
    EXPECT_EQ(late, RF_NO_CURRENT);
}

} // namespace
