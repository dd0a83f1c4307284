// The exported functions, called rightly and with nonsense.
#include "include/rowframe/call.h"
#include "include/rowframe/transaction.h"
#include "runtime/value/datetime.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/support/scripted_user.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <string>
#include <tuple>

namespace {

constexpr char16_t kList[] = uR"(release 25;
table(column=(type=char(10) update=yes key=yes name=city dbname="city") column=(type=long update=yes name=people dbname="people")
  update="cities" updatewhere=0)
data("Bern", 134, "Oslo", 700, "Rome", 2800))";

struct Report : HostedReport {
    explicit Report(const char16_t* definition = kList) : HostedReport(definition) {}
};

TEST(Exports, ADefinitionThatDoesNotCompileSaysWhere) {
    char16_t error[256] = {};
    EXPECT_EQ(rfCompile(u"release 25; table(column=(type=wrong))", error, nullptr), nullptr);
    EXPECT_NE(std::u16string(error).find(u"Line 1"), std::u16string::npos);
}

TEST(Exports, WithoutAPlaceForTheErrorTheUserReadsIt) {
    ScriptedUser user;
    EXPECT_EQ(rfCompile(u"release 26;", nullptr, nullptr), nullptr);
    EXPECT_EQ(user.messages, std::vector<std::string>{"Rowframe syntax has incorrect release number."});
    EXPECT_EQ(user.lastMessageTitle, "Rowframe Error");

    RFCall call = {};
    call.context = rfCreateContext();
    EXPECT_EQ(rfCompile2(u"release 25; nonsense", &call), nullptr);
    EXPECT_EQ(user.messages.size(), 2u);
    EXPECT_EQ(rfContextSetMessages(call.context, u"My application", 1), 0);
    EXPECT_EQ(rfCompile2(u"release 25; nonsense", &call), nullptr);
    EXPECT_EQ(user.messages.size(), 2u);
    RFInstance* const instance = rfCompile2(kList, &call);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, 0, 0, 0, 400, 200, 0, nullptr, nullptr, instance);
    EXPECT_TRUE(RF_User_Prompts_Are_NOT_Allowed(instance));
    char16_t* const title = rfDescribe(window, u"rowframe.message.title");
    EXPECT_EQ(std::u16string(title), u"My application");
    rfStgFree(window, title);
    rfDestroyWindow(window);
    rfFreeContext(call.context);
}

// A host that frees something twice must not end what was made meanwhile.
TEST(Exports, WhatHasEndedIsNeverTakenForALaterOne) {
    constexpr char16_t kReport[] = u"release 25; table(column=(type=long name=a dbname=\"a\"))";
    const RFLogin login = {.vendor = u"SQLite"};
    RFInstance* const instance = rfCompile(kReport, nullptr, nullptr);
    RFTransaction* const transaction = rfCreateTransaction(&login);
    EXPECT_EQ(rfFree(instance) + rfFreeTransaction(transaction), 2);
    for (int i = 0; i < 100; ++i) {
        RFInstance* const later = rfCompile(kReport, nullptr, nullptr);
        RFTransaction* const laterTransaction = rfCreateTransaction(&login);
        EXPECT_EQ(rfFree(instance) + rfFreeTransaction(transaction), 0);
        EXPECT_EQ(rfFree(later) + rfFreeTransaction(laterTransaction), 2);
    }
}

TEST(Exports, ATextFromOutsideStaysAText) {
    Report report(uR"(release 25; table(column=(type=long name=a dbname="a")) detail(height=9)
        text(band=detail name=t text="old" x="0" y="0" width="9" height="9"))");
    constexpr const char16_t* kCases[][2] = {
        {u"x~tupper('a')", u"x~tupper('a')"},
        {u"x\tupper('a')", u"x upper('a')"},
        {u"\"x~tupper('a')\"", u"\"~\"x~tupper('a')~\"\""}, // as Describe quotes it
        {u"\" destroy t t.text=\"", u"\"~\" destroy t t.text=~\"\""},
        {u"C:\\new", u"C:\\new"},
        {u"yes", u"yes"},
        {u"", u""}};
    for (const auto& [given, kept] : kCases) {
        EXPECT_EQ(rfSetPropertyText(report.instance, u"t.text", given), 0);
        EXPECT_EQ(report.describe(u"t.text"), ShrToUtf8(kept));
    }
    for (const char16_t* const wrong : {u"", u"t.colour", u"t.text=\"a\" t.text", u"destroy t"})
        EXPECT_EQ(rfSetPropertyText(report.instance, wrong, u"x"), RF_FAILED) << ShrToUtf8(wrong);
}

TEST(Exports, HostsCompareAsTheReportDoes) {
    Report report;
    rfSetSort(report.window, u"people d"); // Rome, Oslo, Bern
    EXPECT_EQ(rfTableSortCmp(report.instance, 1, 2), -1);
    EXPECT_EQ(rfTableSortCmp(report.instance, 3, 1), 1);
    EXPECT_EQ(rfTableSortCmp(report.instance, 2, 2), 0);
    EXPECT_EQ(rfTableGroupSortCmp(report.instance, 3, 2), 1);

    const double one = 1, two = 2;
    const RFRankedValue small = {0, &one}, large = {0, &two}, null = {};
    for (const int16_t isDescending : {0, 1}) {
        const RFValueOrder order = {isDescending, RF_ORDER_NUMBER};
        EXPECT_EQ(rfTableAggrSortCmp(&order, &small, &large), isDescending ? 1 : -1);
        EXPECT_EQ(rfTableAggrSortCmp(&order, &null, &large), -1) << "in both directions";
    }
    const auto morning = std::bit_cast<RFDateTimeValue>(RFDateTime::time(8, 0, 0)),
               evening = std::bit_cast<RFDateTimeValue>(RFDateTime::time(20, 0, 0));
    const RFRankedValue early = {0, &morning}, late = {0, &evening};
    const RFValueOrder moments = {0, RF_ORDER_DATETIME};
    EXPECT_EQ(rfTableAggrSortCmp(&moments, &early, &late), -1);
}

TEST(Exports, RowsAndItems) {
    Report report;
    ASSERT_NE(report.instance, nullptr);
    EXPECT_EQ(rfRowCount(report.window, RF_PRIMARY), 3);
    EXPECT_EQ(report.item(2, 1), "Oslo");

    const int32_t people = 701;
    EXPECT_EQ(rfSetItemLong(report.window, 2, 2, &people), 0);
    EXPECT_EQ(rfGetItemStatus(report.window, 2, 0, RF_PRIMARY), RF_DATA_MODIFIED);
    EXPECT_EQ(rfGetNextModifiedRow(report.window, 0, RF_PRIMARY), 2);
    double before = 0;
    EXPECT_EQ(rfGetItemDouble(report.window, 2, 2, &before, RF_PRIMARY, 1), 0);
    EXPECT_EQ(before, 700);

    EXPECT_EQ(rfSetItemString(report.window, 1, 1, nullptr), 0);
    EXPECT_EQ(rfGetItemDouble(report.window, 1, 1, &before, RF_PRIMARY, 0), RF_WRONG_TYPE);
    EXPECT_EQ(rfFind(report.window, u"people > 1000", 1, 3), 3);
    EXPECT_EQ(rfFind(report.window, u"people > 100", 3, 1), 3);
    EXPECT_EQ(rfFind(report.window, u"people >", 1, 3), RF_UNKNOWN);
}

TEST(Exports, FiltersThatDoNotCompileChangeNothing) {
    Report report;
    EXPECT_EQ(rfSetFilter(report.window, u"people > 500"), 1);
    EXPECT_EQ(rfRowCount(report.window, RF_PRIMARY), 2);
    EXPECT_EQ(report.message(), "");
    EXPECT_LT(rfSetFilter(report.window, u"people > 'x"), 0);
    EXPECT_NE(report.message(), "");
    EXPECT_EQ(rfRowCount(report.window, RF_PRIMARY), 2);
    rfSetFilter(report.window, u"");
    EXPECT_EQ(rfRowCount(report.window, RF_PRIMARY), 3);
}

TEST(Exports, TextsThatDoNotFitAreCut) {
    Report report;
    char16_t text[3] = {u'x', u'x', u'x'};
    rfGetItemString(report.window, 1, 1, text, 3, RF_PRIMARY, 0);
    EXPECT_EQ(std::u16string(text), u"Be");
}

TEST(Exports, RecordsThatHoldNoValueAreRefused) {
    Report report(
        uR"(release 25; table(column=(type=datetime name=a dbname="a") column=(type=decimal(2) name=b dbname="b"))
        data(null, 1.5))");
    const std::pair<RFDateTimeValue, int> times[] = {
        {{0, 124, 1, 29, 255}, 0},
        {{0, 123, 1, 29, 255}, RF_WRONG_TYPE},
        {{0, 124, 200, 1, 12}, RF_WRONG_TYPE},
        {{-1, 124, 0, 1, 12}, RF_WRONG_TYPE},
        {{0, -32767, 0, 0, 12}, RF_WRONG_TYPE}, // a time alone
    };
    for (const auto& [time, result] : times)
        EXPECT_EQ(rfSetItemDateTime(report.window, 1, 1, &time), result);
    RFDateTimeValue stored;
    ASSERT_EQ(rfGetItemDateTime(report.window, 1, 1, &stored, RF_PRIMARY, 0), 0);
    EXPECT_EQ(std::tuple(stored.day, stored.hour), std::tuple(29, 0));

    RFDecimalValue decimal;
    std::ranges::fill(decimal.bytes, 0xFC);
    EXPECT_EQ(rfSetItemDecimal(report.window, 1, 2, &decimal), RF_WRONG_TYPE);
}

TEST(Exports, TheLastDatabaseErrorStays) {
    Report report(uR"(release 25; table(column=(type=long name=a dbname="a") retrieve="select a from nowhere"))");
    rfSetDBvendor(report.window, u"SQLite");
    rfSetDBdatabase(report.window, u":memory:");
    EXPECT_EQ(rfRetrieve(report.window, nullptr, 0), RF_FAILED);
    std::u16string text(size_t(rfGetDBErrorLength(report.window)) + 1, u' ');
    EXPECT_NE(rfGetDBError(report.window, text.data(), int16_t(text.size())), 0);
    EXPECT_NE(text.find(u"nowhere"), text.npos);
    const std::u16string whole = text.c_str();
    EXPECT_EQ(whole.size() + 1, text.size());
    rfGetDBError(report.window, text.data(), 5);
    EXPECT_EQ(text.c_str(), whole.substr(0, 4)) << "a zero stands behind what has room";
}

TEST(Exports, EventsBringTheNumberOfTheirWindow) {
    static uint32_t heard;
    RFInstance* instance = rfCompile(kList, nullptr, nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0,
                                           std::bit_cast<void*>(uintptr_t(77)), nullptr, instance);
    DS_SetNotifyFunc(instance, [](RFWindow, uint32_t, uint32_t event, RFWindow, void*, RFInstance*) -> int64_t {
        return heard = event;
    });
    rfSetEventFlags(0, 0, 1u << 22, instance);
    rfSetCurrentRowCol(window, 2, 0);
    EXPECT_EQ(heard, uint32_t(RF_ROW_FOCUS_CHANGING << 16 | 77));
    rfFree(instance);
}

TEST(Exports, HandlesThatNameNoReport) {
    RFWindow gone;
    RFInstance* freed;
    {
        Report report;
        gone = report.window;
        freed = report.instance;
    }
    int stranger = 0;
    for (RFWindow window : {0u, gone, 4000000000u}) {
        EXPECT_EQ(rfRowCount(window, RF_PRIMARY), RF_UNKNOWN);
        EXPECT_EQ(rfRetrieve(window, nullptr, 0), RF_UNKNOWN);
        EXPECT_EQ(rfDescribe(window, u"rowframe.units"), nullptr);
        EXPECT_EQ(rfSavePdf(window, u"x.pdf"), RF_UNKNOWN);
    }
    EXPECT_EQ(rfFree(freed), 0);
    EXPECT_EQ(rfFree(nullptr), 0);
    EXPECT_EQ(rfFree(reinterpret_cast<RFInstance*>(&stranger)), 0);
    EXPECT_EQ(rfCompile(nullptr, nullptr, nullptr), nullptr);
}

TEST(Exports, NullPointersAndWildNumbers) {
    Report report;
    const RFWindow window = report.window;
    EXPECT_EQ(rfGetItemString(window, 1, 1, nullptr, 5, 0, 0), RF_UNKNOWN);
    EXPECT_EQ(rfGetItemDouble(window, 1, 2, nullptr, 0, 0), RF_UNKNOWN);
    EXPECT_LT(rfGetItemStatus(window, -7, 1, 0), 0);
    EXPECT_LT(rfGetItemStatus(window, 1, 99, 0), 0);
    EXPECT_LT(rfGetItemStatus(window, 1, 1, 77), 0);
    EXPECT_LT(rfRowsDiscard(window, 3, 900000, 0), 1);
    EXPECT_EQ(rfRowsMove(window, 1, 2, 0, 12345, 1, 0, 0), RF_UNKNOWN);
    EXPECT_EQ(rfGetColumnNumber(window, nullptr), RF_UNKNOWN);
    rfSetSort(window, nullptr);
    rfStgFree(window, rfModify(window, nullptr));
    rfStgFree(window, rfDescribe(window, nullptr));
    EXPECT_EQ(rfGetDBErrorLength(window), 0);
}

TEST(Exports, PasswordsDoNotComeBack) {
    Report report(uR"(release 25; table(column=(type=long name=a dbname="a") retrieve="select 1"))");
    EXPECT_EQ(rfSetDBlogpass(report.window, u"secret"), 0);
    char16_t text[20] = {};
    EXPECT_LT(rfGetDBlogpass(report.window, text, 20), 0);
    EXPECT_EQ(std::u16string(text), u"");
    EXPECT_EQ(rfGetDBlogpassLength(report.window), 0);
}

TEST(Exports, LengthsBeyondTheResultDoNotReadAsFailures) {
    Report report(uR"(release 25; table(column=(type=long name=a dbname="a") retrieve="select 1"))");
    rfSetDBserver(report.window, std::u16string(40'000, u'x').c_str());
    EXPECT_EQ(rfGetDBserverLength(report.window), INT16_MAX);
}

// The handler of an event ends the report that the event is about.
TEST(Exports, AReportMayBeFreedByItsOwnEvent) {
    char16_t error[256];
    RFInstance* instance =
        rfCompile(uR"(release 25; table(column=(type=long name=a dbname="a") retrieve="select 1"))", error, nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
    rfSetEventFlags(window, ~0u, ~0u, nullptr);
    rfSetDBvendor(window, u"SQLite");
    rfSetDBdatabase(window, u":memory:");
    DS_SetNotifyFunc(instance, [](RFWindow, uint32_t, uint32_t, RFWindow, void*, RFInstance* instance) -> int64_t {
        return rfFree(instance);
    });
    EXPECT_LT(rfRetrieve(window, nullptr, 0), 0);
    EXPECT_EQ(rfFree(instance), 0);
}

} // namespace
