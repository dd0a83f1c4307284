// Several threads and one report: one of them is at work with it, and the others wait or hear why not.
#include "include/rowframe/interfaces.h"
#include "tests/rf/host/hosted_report.h"

#include <atomic>
#include <chrono>
#include <fstream>
#include <future>
#include <list>
#include <thread>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;

// Checks that calls from several threads on one report are done one after the other or refused
// with a reason, and do not block each other for good. Several tests use a host's callback to hold
// a report in the middle of its work; meanwhile another thread calls the same report, one that
// shares its rows or an unrelated one. Return codes and the text of rfGetFailure show whether the
// call was done, refused or too late. One test apart from these measures the memory left after
// large reports have ended.
constexpr char16_t kNumbers[] = uR"rf(release 25;
table(column=(type=long name=a dbname="a") column=(type=char(20) name=b dbname="b"))
data(3, "c", 1, "a", 2, "b"))rf";

const std::string kIsBusy = "Another thread is at work with the report.";

// What another thread answers that the calling one waits for, and what it gives as its reason.
std::pair<int64_t, std::string> elsewhere(const std::function<int64_t()>& call) {
    // The call runs in a thread of its own, which is joined, so a call that waited for the
    // caller's report would hang here. Braces evaluate from left to right, so rfGetFailure is
    // asked after the call and in the same thread.
    std::pair<int64_t, std::string> answer;
    std::thread([&] { answer = {call(), ShrToUtf8(rfGetFailure())}; }).join();
    return answer;
}

TEST(Threads, ChangeOneReportInTurn) {
    const HostedReport report(kNumbers);
    const RFWindow window = report.window;
    constexpr int kThreads = 8, kRounds = 200;
    std::vector<std::thread> threads;
    for (int number = 0; number < kThreads; ++number)
        threads.emplace_back([=] {
            // A row is added before one is deleted, so there are at least four at the time of a
            // deletion. The filter can hide just the one with a = 1, as new rows have no value in
            // a; row 1 therefore exists whatever the other threads do.
            for (int round = 0; round < kRounds; ++round) {
                const int32_t row = rfInsertRow(window, 0);
                EXPECT_GT(row, 0) << ShrToUtf8(rfGetFailure());
                EXPECT_EQ(rfSetSort(window, round % 2 ? u"a D" : u"b A"), 1) << ShrToUtf8(rfGetFailure());
                EXPECT_GE(rfSetFilter(window, round % 3 ? u"" : u"isnull(a) or a > 1"), 0);
                EXPECT_GE(rfFind(window, u"a = 2", 1, 1'000'000), 0);
                EXPECT_EQ(rfDeleteRow(window, 1), 1);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    rfSetFilter(window, u"");
    // Eight threads have added 200 rows each and deleted as many, so three are left, whichever
    // they are.
    EXPECT_EQ(rfRowCount(window, RF_PRIMARY) + rfRowCount(window, RF_FILTERED), 3);
}

#ifndef __SANITIZE_ADDRESS__ // which keeps what was freed
// The allocator does not give it back by itself.
TEST(Reports, LeaveTheirMemoryWhenTheyEnd) {
    const auto megabytes = [] {
        int64_t pages = 0;
        // The second number in statm is the resident size in pages; reading twice into one
        // variable skips the first. The product shifted by 20 bits gives megabytes.
        std::ifstream("/proc/self/statm") >> pages >> pages;
        return pages * sysconf(_SC_PAGESIZE) >> 20;
    };
    const auto work = [](const char16_t* rows) {
        const HostedReport report(uR"x(release 25; header(height=100) detail(height=80)
            table(column=(type=long name=i dbname="i") column=(type=char(40) name=town dbname="town")
                  arguments=(("rows", number)) retrieve="with recursive n(i) as (select 1 union all select i + 1 from n
                      where i < :rows) select i, 'Town ' || i % 997 from n")
            group(level=1 by=("town") header.height=80 trailer.height=80)
            compute(band=trailer.1 expression="sum(i for group 1)" x="0" y="0" width="900" height="70"))x");
        rfSetDBvendor(report.window, u"SQLite");
        rfSetDBdatabase(report.window, u":memory:");
        EXPECT_GT(rfRetrieve(report.window, &rows, 1), 0);
        rfSetSort(report.window, u"town A, i D");
        EXPECT_NE(report.describe(u"evaluate('pagecount()', 1)"), "!");
    };
    // A small run first, so that memory taken once for good is part of the starting value.
    work(u"10");
    const int64_t before = megabytes();
    work(u"300000");
    // A second large run would add to whatever the first one kept.
    work(u"300000");
    EXPECT_LT(megabytes(), before + 25);
}
#endif

TEST(Threads, EndAReportThatOthersUse) {
    for (int round = 0; round < 50; ++round) {
        RFInstance* const instance = rfCompile(kNumbers, nullptr, nullptr);
        const RFWindow window =
            rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
        std::vector<std::thread> threads;
        for (int number = 0; number < 4; ++number)
            threads.emplace_back([=] {
                // The && stops at the first call that fails, so the failure read after the loop is
                // from the call that ended it. rfRowCount in between may meet the end of the
                // report too and then gives RF_UNKNOWN.
                while (rfSetSort(window, u"a A") == 1 && rfSendMessage(window, RFM_GETROW, 0, 0) >= 0)
                    EXPECT_GE(rfRowCount(window, RF_PRIMARY), RF_UNKNOWN);
                EXPECT_EQ(ShrToUtf8(rfGetFailure()), "There is no such report, or no longer.");
            });
        std::this_thread::sleep_for(1ms);
        EXPECT_EQ(rfFree(instance), 1);
        for (std::thread& thread : threads)
            thread.join();
    }
}

// A host may hand work on in an event, and wait for it: nobody would ever let go of the report.
TEST(Threads, AreRefusedWhereTheyWouldWaitForEachOther) {
    HostedReport report(kNumbers);
    HostedReport sharing(kNumbers);
    ASSERT_EQ(rfShareData(sharing.window, report.window), 0);
    const HostedReport other(kNumbers);
    int events = 0;
    report.during = [&](int event, const int64_t*) {
        // The count is reached for this event alone, and the calls below are made at its first
        // occurrence.
        if (event != RF_ROW_FOCUS_CHANGING || events++ > 0)
            return;
        EXPECT_EQ(elsewhere([&] { return rfDeleteRow(report.window, 1); }), std::pair(int64_t(RF_UNKNOWN), kIsBusy));
        // The sharing report shows the same rows, so it is as busy as the report itself.
        EXPECT_EQ(elsewhere([&] { return rfDeleteRow(sharing.window, 1); }), std::pair(int64_t(RF_UNKNOWN), kIsBusy));
        EXPECT_EQ(elsewhere([&] { return rfFree(report.instance); }), std::pair(int64_t(0), kIsBusy));
        EXPECT_EQ(elsewhere([&] { return rfDeleteRow(other.window, 1); }).first, 1);
        EXPECT_EQ(rfRowCount(report.window, RF_PRIMARY), 3) << "this thread has it";
    };
    EXPECT_EQ(rfSetCurrentRowCol(report.window, 2, 1), 0);
    EXPECT_EQ(events, 1);
    // The call refused above succeeds after the event, so nothing is still held.
    EXPECT_EQ(elsewhere([&] { return rfDeleteRow(sharing.window, 1); }).first, 1);
    EXPECT_EQ(rfRowCount(report.window, RF_PRIMARY), 2);
}

// The same in every other function of the host: each of these reports calls one of them.
TEST(Threads, AreRefusedWhateverTheHostIsCalledFor) {
    // The callbacks below capture nothing. They find the work of their own thread through this
    // pointer, which a thread sets before it calls its report.
    thread_local const std::function<void()>* whenCalled = nullptr;
    constexpr auto answer = [](void*, RFCall*) { (*whenCalled)(); };
    constexpr auto run = [](RFInstance*, const char16_t*, RFCall*) { return (*whenCalled)(), 1; };
    constexpr auto find = [](const char16_t*, char16_t*, int32_t, uint8_t, void*) { return (*whenCalled)(), 0; };
    constexpr auto ask = [](RFInstance*, const char16_t*, const char16_t**) { return (*whenCalled)(), 0; };
    constexpr auto endSheet = [](void*) { return (*whenCalled)(), 0; };

    RFContext* const context = rfCreateContext();
    rfContextAddFunction(context, u"asked", nullptr, RF_TYPE_LONG, nullptr, 0, answer, nullptr);
    ICV_RF_ExternalFunctions* const functions = CreateExternalFunctions();
    ICV_RF_SemanticFunctions* const pictures = CreateSemanticFunctions();
    const auto evaluate = [](const HostedReport& report) { report.describe(u"evaluate('asked()', 1)"); };
    const struct {
        std::string function;
        std::function<void(RFInstance*)> prepare;
        std::function<void(const HostedReport&)> work;
    } cases[] = {
        {"of its scripts", [](RFInstance*) {}, evaluate},
        {"for all scripts",
         [=](RFInstance* instance) { functions->slots->SetHostFunctionCallback(functions, instance, run); }, evaluate},
        {"for files", [=](RFInstance* instance) { functions->slots->SetResourceCallback(functions, instance, find); },
         [=](const HostedReport& report) {
             pictures->slots->SetRowFocusIndicatorByName(pictures, report.instance, u"hand.png", 0, nullptr);
         }},
        {"for criteria", [=](RFInstance* instance) { functions->slots->SetCriteriaCallback(functions, instance, ask); },
         [](const HostedReport& report) { rfRetrieve(report.window, nullptr, 0); }},
        {"for printed sheets", [](RFInstance*) {},
         [=](const HostedReport& report) {
             std::vector<uint32_t> pixels(400 * 300);
             const RFHostPrinter printer{{pixels.data(), 400, 300, 400 * 4}, 96, endSheet, nullptr};
             rfPrintObject(report.instance, 0, &printer);
         }},
    };
    // A list keeps its elements in place as more are added; threads already running hold
    // references to them.
    std::list<HostedReport> reports;
    std::vector<std::thread> threads;
    for (const auto& each : cases) {
        const HostedReport& report = reports.emplace_back(uR"rf(release 25; detail(height=100)
            table(column=(type=long name=a dbname="a" criteria.dialog=yes) retrieve="select 1 as a")
            column(band=detail id=1 x="0" y="0" width="100" height="90") data(1, 2))rf",
                                                          RF_DATA_STORE, 0, context);
        rfSetDBvendor(report.window, u"SQLite");
        rfSetDBdatabase(report.window, u":memory:");
        each.prepare(report.instance);
        threads.emplace_back([&] {
            std::future<int> other;
            const std::function<void()> asked = [&] {
                // A callback may come more than once; the first call has already started the other
                // thread.
                if (other.valid())
                    return;
                other = std::async(std::launch::async, [&] { return int(rfRowCount(report.window, RF_PRIMARY)); });
                // The wait is inside the callback, while this thread still has the report. If the
                // other one waited for the report too, neither would go on and the 20 seconds
                // would run out.
                EXPECT_EQ(other.wait_for(20s), std::future_status::ready) << each.function;
            };
            whenCalled = &asked;
            each.work(report);
            // Not valid means that the callback was never called and the case has tested nothing.
            ASSERT_TRUE(other.valid()) << each.function;
            EXPECT_EQ(other.get(), RF_UNKNOWN) << each.function;
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    functions->slots->Release(functions);
    pictures->slots->Release(pictures);
    rfFreeContext(context);
}

// There may be nothing to end: the search that could be ended is over.
TEST(Threads, DoNotWaitWhenTheyEndWork) {
    HostedReport report(kNumbers);
    EXPECT_EQ(rfFind(report.window, u"a = 2", 1, 3), 3);
    std::atomic<bool> isBusy = false, mayGoOn = false;
    report.during = [&](int event, const int64_t*) {
        // Stays true until mayGoOn is set, because the loop holds the thread in this event, so the
        // main thread cannot miss it. Other events set it to false and pass.
        isBusy = event == RF_ROW_FOCUS_CHANGING;
        while (isBusy && !mayGoOn)
            std::this_thread::yield();
    };
    std::thread other([&] { EXPECT_EQ(rfSetCurrentRowCol(report.window, 2, 1), 0); });
    while (!isBusy)
        std::this_thread::yield();
    // Must come back while the other thread is held in its event: mayGoOn is set only below, so
    // waiting here would not end.
    EXPECT_EQ(rfDBCancel(report.window), RF_NO_CURRENT);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "Nothing runs that could be ended.");
    mayGoOn = true;
    other.join();
}

// Two threads in events, each of which wants the other's report.
TEST(Threads, DoNotWaitForEachOtherForEver) {
    HostedReport first(kNumbers), second(kNumbers);
    std::atomic<int> inEvents = 0, refused = 0;
    const auto wants = [&](const HostedReport& wanted) {
        return [&](int event, const int64_t*) {
            if (event != RF_ROW_FOCUS_CHANGING)
                return;
            ++inEvents;
            // Neither thread asks before both are in their events, so each has its own report when
            // it wants the other's.
            while (inEvents < 2)
                std::this_thread::yield();
            refused += rfRowCount(wanted.window, RF_PRIMARY) == RF_UNKNOWN;
        };
    };
    first.during = wants(second);
    second.during = wants(first);
    std::thread other([&] { EXPECT_EQ(rfSetCurrentRowCol(second.window, 2, 1), 0); });
    EXPECT_EQ(rfSetCurrentRowCol(first.window, 2, 1), 0);
    other.join();
    // One refusal breaks the circle; when that thread leaves its event, the other may still get
    // its answer.
    EXPECT_GE(refused, 1);
    EXPECT_EQ(rfRowCount(first.window, RF_PRIMARY), 3);
}

} // namespace
