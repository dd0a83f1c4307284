// Every exported function with arguments that make no sense. Most faults show under the sanitizers only.
#include "include/rowframe/call.h"
#include "include/rowframe/interfaces.h"
#include "include/rowframe/storage.h"
#include "include/rowframe/transaction.h"
#include "runtime/reason.h"
#include "tests/rf/host/hosted_report.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <set>
#include <thread>
#include <tuple>

namespace {

// The data clause gives three rows, Bern, Oslo and Rome, and Stock::renew() compares the row count
// with 3 to see whether a call has changed the report. Adding or dropping a row here means
// changing the 3 there. The null for people in Rome also passes through sum(people).
constexpr char16_t kCities[] = uR"rf(release 25;
rowframe(processing=1 print.printername="no such printer")
table(column=(type=char(10) update=yes key=yes name=city dbname="city")
  column=(type=long update=yes name=people dbname="people" values="few	1/")
  column=(type=datetime name=seen dbname="seen") retrieve="select city, people, seen from cities" update="cities" updatewhere=0)
group(level=1 header.height=20 trailer.height=20 by=("city")) header(height=60) detail(height=80)
text(band=header name=title text="City" x="0" y="0" width="300" height="60" font.height="-10")
column(band=detail id=1 name=city x="0" y="0" width="300" height="70" tabsequence=10 font.height="-10")
column(band=detail id=2 x="310" y="0" width="300" height="70" tabsequence=20 font.height="-10")
compute(band=detail name=share x="620" y="0" width="300" height="70" expression="people / sum(people)" font.height="-10")
data("Bern", 134, null, "Oslo", 700, null, "Rome", null, null))rf";

// What the arguments are chosen from. The first of each kind makes sense.
class Stock {
public:
    // The local report ends with the constructor body, so m_endedWindow holds a handle that was
    // good once and names nothing afterwards. A handle of this kind differs from 0 and UINT32_MAX,
    // which are tried beside it.
    explicit Stock(uint32_t style) : m_style(style) {
        const HostedReport ended(kCities);
        m_endedWindow = ended.window;
        CVStgCreateDocfile(nullptr, 0, 0, &m_storage);
    }
    ~Stock() { m_storage->functions->Release(m_storage); }

    // A report with rows, whatever the last call did to it.
    void renew() {
        // A new report is built when there is none yet or the count is not 3: after a deletion it
        // is 2, and a destroyed report gives RF_UNKNOWN. Changes that keep three rows stay in
        // place for the next call. emplace() destroys the old HostedReport first and builds the
        // new one in place, as the class cannot be copied.
        if (!m_live || rfRowCount(m_live->window, RF_PRIMARY) != 3)
            m_live.emplace(kCities, m_style);
        // Eight elements of 8 bytes, so the first 64 bytes are zero again before each try. What
        // calls wrote beyond that stays.
        std::fill_n(m_room.begin(), 8, 0);
    }

    // Picks the values by the exact argument type, and index 0 has to be the sensible one, because
    // tryAll() leaves the other arguments at choice 0. The pointers in the result lead into
    // members of the Stock, so they outlive the returned vector, but the live handles hold good
    // only until renew() replaces the report.
    template <typename T>
    std::vector<T> of() {
        using Pointee = std::remove_pointer_t<T>;
        // The order of the branches matters. A window handle takes plain numbers, so it must be
        // caught before the integral branch, and the array of texts before the branch for pointers
        // to pointers, which offers nothing but nullptr. For unsigned types T(-1) equals the
        // maximum and the minimum equals 0, so some values come twice, which does no harm.
        if constexpr (std::is_same_v<T, RFWindow>)
            return {m_live->window, 0, m_endedWindow, UINT32_MAX};
        else if constexpr (std::is_same_v<T, RFInstance*>)
            return {m_live->instance, nullptr, static_cast<RFInstance*>(static_cast<void*>(m_room.data()))};
        else if constexpr (std::is_same_v<T, RFStorage*>)
            return {m_storage, nullptr};
        else if constexpr (std::is_integral_v<T>)
            return {1, 0, T(-1), 2, 1001, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()};
        else if constexpr (std::is_same_v<T, const char16_t*>)
            return {u"city", nullptr, u"", u"\"'(\t~\xD800 %s", m_longText.c_str()};
        else if constexpr (std::is_same_v<T, const char16_t* const*>)
            return {m_texts.data(), nullptr};
        else if constexpr (std::is_function_v<Pointee> || std::is_void_v<Pointee> || std::is_pointer_v<Pointee>)
            return {nullptr};
        else
            return {static_cast<T>(static_cast<void*>(m_room.data())), nullptr};
    }

private:
    const uint32_t m_style;
    // Optional because the report is built by the first renew(), not by the constructor. of()
    // reads through it for handles and instances, so renew() has to come first.
    std::optional<HostedReport> m_live;
    RFWindow m_endedWindow = 0;
    RFStorage* m_storage = nullptr;
    // 32767 elements of 8 bytes make 262136 bytes, so a buffer whose capacity is passed as an
    // int16_t fits even at its largest value.
    std::vector<int64_t> m_room = std::vector<int64_t>(INT16_MAX);
    // As many texts as an int16_t can count, each "1", so an array argument with such a count is
    // read within its bounds.
    const std::vector<const char16_t*> m_texts = std::vector<const char16_t*>(INT16_MAX, u"1");
    const std::u16string m_longText = std::u16string(5000, u'x');
};

template <typename T>
constexpr bool kIsHandle = std::is_same_v<T, RFWindow> || std::is_same_v<T, RFInstance*>;

// Chosen when both pointers have the same type, as the more specialized overload. Function
// pointers of different types cannot be compared with ==, so the overload below answers false for
// them without comparing.
template <typename Function>
bool isSame(Function function, Function other) {
    return function == other;
}
template <typename Function, typename Other>
bool isSame(Function, Other) {
    return false;
}

// Lets one list mix functions of different signatures: each pair goes to the fitting isSame()
// overload, and the fold stops at the first match.
bool isOneOf(auto function, auto... others) {
    return (isSame(function, others) || ...);
}

// The parameter is the window style. GoogleTest builds a new fixture for every test and style, so
// each starts with its own Stock.
class Nonsense : public testing::TestWithParam<uint32_t> {
protected:
    // Tries every value of each two arguments, while the others make sense. A function whose first handle names no
    // report must give the answer for that; without one it only has to survive.
    template <typename Result, typename... Arguments>
    void tryAll(const char* name, Result (*function)(Arguments...), std::optional<int64_t> unknown) {
        constexpr size_t kCount = sizeof...(Arguments);
        constexpr std::array<bool, kCount> kHandles = {kIsHandle<Arguments>...};
        // Position of the first handle among the arguments. Without a handle find() returns the
        // end, so this equals kCount, and the tests for handle < kCount below switch off the
        // checks of the answer.
        const size_t handle = size_t(std::ranges::find(kHandles, true) - kHandles.begin());
        // Must come before of() is first used, here and in the thread below, since that reads the
        // live report.
        m_stock.renew();
        // A report in a window is closed to other threads. Two functions do not enter it, and two have none.
        const bool isForAnyThread = isOneOf(function, rfGetProgram, rfDBCancel, CVStgCreateDocfile, CVStgOpenStorage);
        if (unknown && handle < kCount && !isForAnyThread && GetParam() != RF_DATA_STORE) {
            // An empty choice means index 0 throughout, so every argument is sensible and only the
            // thread is wrong. give() is used rather than call(), because renew() would enter, and
            // perhaps rebuild, the report from the wrong thread. The failure is read inside the
            // thread that made the call, and join() keeps the captured references alive until it
            // is done.
            std::thread([&] {
                EXPECT_EQ(give(name, function, {}, std::index_sequence_for<Arguments...>()), *unknown) << name;
                EXPECT_STREQ(ShrToUtf8(rfGetFailure()).c_str(),
                             "The report has a window, which belongs to another thread.")
                    << name;
            }).join();
        }
        const std::array<size_t, kCount> sizes = {m_stock.of<Arguments>().size()...};
        for (size_t a = 0; a < kCount; ++a) {
            // With two or more arguments b starts behind a, so each pair comes once. With a single
            // argument both are 0 and the loop still runs; the remainder then overwrites the
            // quotient, and each value is tried several times.
            for (size_t b = a + (kCount > 1); b < kCount; ++b) {
                // Counts through the pair like a number with two digits. For a window (4 values)
                // and an int32_t (7 values) there are 28 tries; n = 9 gives choice[b] = 9 / 4 = 2
                // and choice[a] = 9 % 4 = 1, which is the window 0 with the number -1.
                for (size_t n = 0; n < sizes[a] * sizes[b]; ++n) {
                    std::array<size_t, kCount> choice{};
                    choice[b] = n / sizes[a];
                    choice[a] = n % sizes[a];
                    const int64_t answer = call(name, function, choice, std::index_sequence_for<Arguments...>());
                    // Choice 0 is the live report, whose answers may be anything. Just the first
                    // handle counts: a bad second one, as in rfShareData, is tried without a fixed
                    // answer.
                    if (unknown && handle < kCount && choice[handle] != 0) {
                        // Leaves tryAll() at the first wrong answer, so one broken function
                        // reports once, and the next function in the list still gets its turn.
                        ASSERT_EQ(answer, *unknown) << name << " with choices " << testing::PrintToString(choice);
                    }
                }
            }
        }
    }

    Stock m_stock{GetParam()};

private:
    // Here a negative result is an ordinary answer, not a failure. TRY passes the text of its
    // whole list as the name, so the lookup works just for a function that stands alone in its
    // TRY, as these two do. Putting them into a longer list would bring the check back.
    static inline const std::set<std::string> kAnswersBelowZero = {"rfTabSortCmp", "rfGetDBError"};

    template <typename Result, typename... Arguments, size_t... Index>
    int64_t call(const char* name, Result (*function)(Arguments...),
                 const std::array<size_t, sizeof...(Arguments)>& choice, std::index_sequence<Index...>) {
        m_stock.renew();
        return give(name, function, choice, std::index_sequence<Index...>());
    }

    // Those that tidy up after a failure, or tell of it, keep its reason.
    static void checkReason(const char* name, auto function, bool hasFailed) {
        const std::string reason = ShrToUtf8(rfGetFailure());
        const bool mayKeep =
            !hasFailed && isOneOf(function, rfFree, rfDestroyWindow, DS_Destroy, rfFreeContext, rfEndCall,
                                  rfGetMessageText, rfGetFailure, rfGetDBErrorLength, rfGetNotifyArgs, rfSetRC);
        const bool isOwn = reason != "Something older." && (!hasFailed || !reason.empty());
        EXPECT_TRUE(isOwn || mayKeep || kAnswersBelowZero.contains(name)) << name;
    }

    template <typename Result, typename... Arguments, size_t... Index>
    int64_t give(const char* name, Result (*function)(Arguments...),
                 const std::array<size_t, sizeof...(Arguments)>& choice, std::index_sequence<Index...>) {
        ShrFail(u"Something older.");
        if constexpr (std::is_void_v<Result>) {
            function(m_stock.of<Arguments>()[choice[Index]]...);
            checkReason(name, function, false);
            return 0;
        } else {
            // The vectors are temporaries, yet the chosen elements are copied into the arguments,
            // so nothing refers to a vector after the call.
            const Result result = function(m_stock.of<Arguments>()[choice[Index]]...);
            bool hasFailed = false;
            // Only signed results can tell of failure by their sign. For a pointer or an unsigned
            // result hasFailed stays false, so a null answer needs no reason, though the planted
            // one must still be replaced.
            if constexpr (std::is_signed_v<Result>)
                hasFailed = result < 0;
            // Comes before the text is freed, so that the reason read is the one the tried
            // function left, not one from rfStgFree().
            checkReason(name, function, hasFailed);
            if constexpr (std::is_same_v<Result, char16_t*>)
                rfStgFree(0, result);
            // A pointer becomes 1 or 0, which is why the lists below can give 0 as the expected
            // answer of functions that return pointers.
            if constexpr (std::is_pointer_v<Result>)
                return result != nullptr;
            else
                return result;
        }
    }
};

INSTANTIATE_TEST_SUITE_P(Exports, Nonsense, testing::Values(uint32_t(RF_DATA_STORE), uint32_t(RF_VERTICAL_BAR)),
                         [](const auto& style) { return style.param == RF_DATA_STORE ? "DataStore" : "Window"; });

// The functions, and what they answer for a handle that names no report.
#define TRY(unknown, ...)                                                                                              \
    std::apply([&](auto... function) { (tryAll(#__VA_ARGS__, function, unknown), ...); }, std::make_tuple(__VA_ARGS__))

// Empty, so tryAll() skips both the try from another thread and the comparison of answers. The
// reason is still checked after each call.
constexpr std::optional<int64_t> kAnything;

TEST_P(Nonsense, ContextsAndTransactions) {
    TRY(kAnything, rfFreeContext, rfContextAddFunction, rfContextSetErrorEvent, rfContextSetMessages, rfEndCall);
    TRY(kAnything, rfFreeTransaction, rfTransactionConnect, rfTransactionExecute, rfTransactionCommit);
    TRY(kAnything, rfTransactionRollback, rfTransactionCancel, rfTransactionError);
    EXPECT_EQ(rfCreateTransaction(nullptr), nullptr);
    EXPECT_EQ(rfCallAlloc(nullptr, 1), nullptr);
    rfSetDataTables(nullptr);
    EXPECT_TRUE(CreateSemanticFunctions() && CreateExternalFunctions());
    RFContext* context = rfCreateContext();
    EXPECT_EQ(rfFreeContext(context), 1);
    // The pointer is stale by now, and the second call must recognize that and answer 0.
    EXPECT_EQ(rfFreeContext(context), 0);
}

TEST_P(Nonsense, Reports) {
    TRY(0, rfFree, rfDestroyWindow, DS_Destroy, rfGetProgram, RF_User_Prompts_Are_NOT_Allowed, rfGetMessageText,
        rfGetFailure, rfGetFailureKind);
    TRY(0, rfDescribe, rfModify, rfInitLog);
    // The address is that of a live object that never was a blob. With a handle that names no
    // report, the function has to refuse before it frees anything.
    EXPECT_EQ(rfFreeBlob(UINT32_MAX, &m_stock), RF_UNKNOWN);
    TRY(0, rfTableSortCmp, rfTableGroupSortCmp);
    EXPECT_EQ(rfTableAggrSortCmp(nullptr, nullptr, nullptr), 0);
    TRY(RF_UNKNOWN, rfPosition, rfGroupCalc, rfStorageDump, rfSetLibrary, rfSetPropertyText, rfSetWebLoadCallback,
        rfExprValidate);
    TRY(kAnything, rfCompile, rfCompile2);
    // Alone in its TRY so that its name matches kAnswersBelowZero.
    TRY(kAnything, rfTabSortCmp);
    rfStgFree(UINT32_MAX, nullptr);
    WEP();
}

TEST_P(Nonsense, Windows) {
    m_stock.renew();
    TRY(RF_UNKNOWN, rfStyleChange, rfGDICacheControl);
    TRY(0, rfSetTransparency, rfPaintDC);
    for (RFWindow window : m_stock.of<RFWindow>())
        if (!rfGetProgram(window) || GetParam() == RF_DATA_STORE) { // any other would wait for a user
            EXPECT_LT(rfShowWindow(window), 0);
        }
    // The first instance already has its window, the second is null and the third points to zeroed
    // memory. None of them may get a window.
    for (RFInstance* taken : m_stock.of<RFInstance*>())
        EXPECT_EQ(rfCreateWindow(nullptr, nullptr, GetParam(), 0, 0, 0, 0, 0, nullptr, nullptr, taken), 0u);
    for (int32_t number : m_stock.of<int32_t>()) {
        RFInstance* instance = rfCompile(kCities, nullptr, nullptr);
        rfCreateWindow(nullptr, nullptr, GetParam(), number, number, number, 50, UINT32_MAX, nullptr, nullptr,
                       instance);
        // Whether the window came about with such numbers is left open, but the instance must
        // still be there to be freed once. From here on the pointer is stale, and the two calls
        // below must answer 0 for it.
        EXPECT_EQ(rfFree(instance), 1);
        constexpr uint32_t kAllStyles = ~uint32_t(RF_REPORT_IN_RECORD); // that one makes the last argument a record
        EXPECT_EQ(rfCreateWindowEx(UINT32_MAX, u"", u"", kAllStyles, 0, 0, number, 0, 0, nullptr, nullptr, instance),
                  0u);
        EXPECT_EQ(rfCreateRichTextWindow(UINT32_MAX, number, nullptr, nullptr, kAllStyles, number, 0, 0, 0, UINT32_MAX,
                                         nullptr, nullptr, instance),
                  0u);
        rfSetDataStoreHWndBehavior(rfSetDataStoreHWndBehavior(number));
    }
}

TEST_P(Nonsense, Messages) {
    constexpr uint32_t kLastMessage = 2100;
    constexpr uint32_t kWithAddress[] = {
        RFM_GETGRAPH,      RFM_PRINT,        RFM_RETRIEVE,      RF_WM_GETMINMAXINFO, RF_WM_PRINTCLIENT, RFM_SETSORT,
        RFM_SETFILTER,     RFM_GETSQLSELECT, RFM_SETSQLSELECT,  RFM_SAVEAS,          RFM_IMPORTFILE,    RFM_SAVEROWSAS,
        RFM_LOADTYPEDROWS, RFM_GETCHILDHWND, RFM_MATCHDROPDOWN, RFM_GETLASTTEXT,     RFM_QUICKFILTER};
    for (uint32_t message = 0; message <= kLastMessage; ++message) {
        if (message == RFM_PRINTDIALOG)
            continue;
        // Any number but 0 would be taken for an address by these messages, so they are sent with
        // two zeros only.
        const bool takesAddress = std::ranges::count(kWithAddress, message) > 0;
        for (int64_t first : {int64_t(0), int64_t(1), int64_t(-1), int64_t(INT32_MIN), INT64_MIN, INT64_MAX}) {
            for (int64_t second : {int64_t(0), first}) {
                if (takesAddress && first != 0)
                    continue;
                // A message may have emptied or ended the report, so the handles are fetched anew
                // after this; a vector kept from an earlier round could hold a dead window at
                // index 0.
                m_stock.renew();
                const std::vector<RFWindow> windows = m_stock.of<RFWindow>();
                rfSendMessage(windows[0], message, first, second);
                ASSERT_EQ(rfWinProc(windows[2], message, first, second), 0) << message;
            }
        }
    }
}

TEST_P(Nonsense, Database) {
    TRY(RF_UNKNOWN, rfSetDBvendor, rfGetDBvendor, rfGetDBvendorLength, rfSetDBserver, rfGetDBserver,
        rfGetDBserverLength, rfSetDBdatabase, rfGetDBdatabase, rfGetDBdatabaseLength, rfSetDBlogid, rfGetDBlogid,
        rfGetDBlogidLength, rfSetDBlogpass, rfGetDBlogpass, rfGetDBlogpassLength, rfSetDBuserid, rfGetDBuserid,
        rfGetDBuseridLength, rfSetDBdatabasepass, rfGetDBdatabasepass, rfGetDBdatabasepassLength, rfSetDBparm,
        rfGetDBparm, rfGetDBparmLength);
    TRY(RF_UNKNOWN, rfSetTrans, rfResetTrans, rfRetrieve, rfDBCancel, rfUpdate, rfGetDBErrorLength, rfSQLSetSyntax,
        rfUpdateSQLGetRow, rfUpdateSQLGetQ);
    TRY(RF_UNKNOWN, rfGetDBError);
    TRY(0, rfSQLGetSyntax);
}

TEST_P(Nonsense, Rows) {
    // With choice 0 for both handles rfShareData is asked to share a report with itself. Calls
    // that add or remove rows are undone by the next renew().
    TRY(RF_UNKNOWN, rfRowCount, rfInsertRow, rfDeleteRow, rfRowsDiscard, rfRowsMove, rfGetNextModifiedRow,
        rfClearOriginalValues, rfShareData, rfShareDataOff, rfSetDetailHeight, rfSetFilter, rfSetSort, rfFind,
        rfFindGroupChange, rfFindRequired);
}

TEST_P(Nonsense, Columns) {
    // The table has three columns, so the numbers 1 and 2 name real ones, while 1001 and the
    // limits of the type lie outside.
    TRY(RF_UNKNOWN, rfGetColumnNumber, rfGetColumnType, rfGetItemType, rfGetColumnFormat, rfGetColumnFormatLength,
        rfSetColumnFormat, rfGetColumnValidation, rfGetColumnValidationLength, rfSetColumnValidation, rfGetColumnValue,
        rfGetColumnValueLength, rfSetColumnValue, rfResetColumnValues, rfFitColumn);
}

TEST_P(Nonsense, Items) {
    TRY(RF_UNKNOWN, rfGetItemString, rfGetItemStringLong, rfGetItemLength, rfGetItemLengthLong, rfGetItemDouble,
        rfGetItemDecimal, rfGetItemDateTime, rfGetItemStatus, rfSetItemText, rfSetItemString, rfSetItemDouble,
        rfSetItemLong, rfSetItemULong, rfSetItemReal, rfSetItemDecimal, rfSetItemDateTime, rfSetItemStatus);
    // Stock has nothing but nullptr for a pointer to a pointer, so this wrapper supplies a real
    // address, and a null one when row is 2. The plus turns the lambda into a plain function
    // pointer, from which tryAll() can deduce the arguments.
    TRY(
        RF_UNKNOWN, +[](RFWindow window, int32_t row, int16_t column, int32_t capacity, int16_t rows) {
            char16_t* text = nullptr;
            const int16_t result =
                rfGetItemStringEx(window, row, column, row == 2 ? nullptr : &text, capacity, rows, 0);
            // Runs before give() looks at the reason, so freeing must not wipe out what a failed
            // rfGetItemStringEx left. The text is still null if nothing was handed out.
            rfStgFree(window, text);
            return result;
        });
    TRY(0, rfGetItemText);
}

TEST_P(Nonsense, WhatPeopleLookAt) {
    TRY(RF_UNKNOWN, rfGetCurrentRowCol, rfGetCurrentCol, rfSetCurrentRowCol, rfGetCurrentText, rfGetCurrentTextLength,
        rfSetCurrentText, rfClientToObject, rfGetBandUnderMouse, rfGetObjectUnderMouse, rfDragObjectDestroy);
    TRY(0, rfGetRowColUnderPoint, rfIsPointOutsideEditCol);
    TRY(
        RF_UNKNOWN, +[](RFWindow window, int32_t x, int32_t y, int32_t* row) {
            const RFObjectInfo* object = nullptr; // never given back: it goes with the report
            return rfDragObjectCreate(window, x, y, x == 2 ? nullptr : &object, row);
        });
}

TEST_P(Nonsense, ReportFiles) {
    TRY(RF_UNKNOWN, rfSaveFile, rfSaveStorage, rfLoadData, rfLoadDataProg, rfLoadDataStorage, rfLoadUnsavedData,
        rfSaveOle, rfSaveObjects, rfSaveLibrary);
    TRY(kAnything, rfSaveData, rfSaveDataStorage); // these take the window 0
    TRY(RF_FAILED, rfGetKvrDataVersion, rfSaveDataCopy, rfSaveDataCopyStorage);
    // CVStgCreateDocfile hands the storage out through a pointer to a pointer, for which the stock
    // has only nullptr, hence this answer whatever the rest says.
    TRY(RF_STG_INVALID_POINTER, CVStgCreateDocfile, CVStgOpenStorage);
    TRY(0, rfLoadRF, rfLoadDataOle, rfLoadLibrary, rfLoadMemory);
    // Frees at once whatever could be loaded. Neither argument is a handle, so the 0 is not
    // compared with the sum.
    TRY(
        0, +[](const char16_t* file, RFStorage* storage) {
            return rfFree(rfLoadFile(file, nullptr)) + rfFree(rfLoadStorage(storage, nullptr));
        });
    TRY(RF_UNKNOWN, rfSaveRfoFile);
}

TEST_P(Nonsense, OutputAndEvents) {
    TRY(RF_UNKNOWN, rfSavePdf);
    TRY(RF_FAILED, rfPrintObject, rfGraphSaveAsPdf);
    TRY(0, rfGetExceedPageMessage, rfGetGapsOnPages);
    TRY(kAnything, rfPrtAbortProc, rfPrtAbortDlg);
    TRY(
        RF_UNKNOWN, +[](RFWindow window, const char16_t* file, int32_t dots) {
            // Caps the upper end alone: 1001 and INT32_MAX become 30, while 0, -1 and INT32_MIN go
            // through as they are.
            return rfSavePictures(window, file, std::min(dots, 30)); // fine pictures take long
        });
    TRY(0, DS_SetNotifyFunc);
    TRY(kAnything, rfSetEventFlags, rfGetNotifyArgs, rfSetRC); // these take either handle
    TRY(RF_UNKNOWN, rfRefuseItem);
}

TEST_P(Nonsense, WhatThisBuildLacks) {
    // Even here a handle that names no report must be noticed and get its usual answer. What the
    // live report answers is not compared.
    TRY(RF_UNKNOWN, rfGenerateHTMLForm, rfBuildXHTMLTemplate, rfSetHTMLAction, rfOleActivateItem);
    TRY(0, rfCrosstabDLG);
    TRY(RF_FAILED, rfSaveAsAscii);
}

} // namespace
