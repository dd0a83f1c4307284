// Every slot, and every function for paths and design records, with handles and arguments that make no sense. Most
// faults show under the sanitizers only.
#include "include/rowframe/design.h"
#include "include/rowframe/edit_functions.h"
#include "include/rowframe/paths.h"
#include "tests/rf/slots/slots.h"

#include <optional>

namespace {

// A report of two rows. tryAll takes any other row count as a sign that a slot has changed it, and
// the test of paths expects both cities to be left.
constexpr char16_t kCities[] = uR"rf(release 25;
rowframe(processing=1 print.printername="no such printer")
table(column=(type=char(10) update=yes key=yes name=city dbname="city") column=(type=long name=people dbname="people")
  retrieve="select city, people from cities" update="cities" updatewhere=0)
group(level=1 header.height=20 trailer.height=20 by=("city")) detail(height=80)
column(band=detail id=1 name=city x="0" y="0" width="300" height="70" tabsequence=10)
data("Bern", 134, "Oslo", 700))rf";

// Calls each slot with five numbers, each with and without text and room, and for three kinds of
// handle: a live report, none, and memory that is no report. A last call uses a report already
// freed. No answer is checked; what counts is that the calls return and that foreign memory stays
// untouched.
void tryAll(const std::vector<Slot>& slots) {
    // `foreign` poses as an instance: readable zeros, so reading it does not crash but writing to
    // it shows in the count below.
    std::vector<int64_t> room(1024), foreign(1024);
    std::optional<HostedReport> live;
    for (const Slot& slot : slots) {
        SCOPED_TRACE(slot.name);
        const auto call = [&](RFInstance* instance, RFWindow window, int64_t number, const char16_t* text, void* out) {
            // Cleared before each call, so that nothing a previous slot wrote is taken as input by
            // the next one.
            std::ranges::fill(room, 0);
            slot.call({instance, window, number, text, out});
        };
        // SlotArguments casts the number to the type of each parameter, so -1 also stands for the
        // largest value where a parameter is unsigned.
        for (const int64_t number : {int64_t(0), int64_t(1), int64_t(-1), int64_t(INT32_MIN), int64_t(1001)}) {
            for (void* out : {static_cast<void*>(nullptr), static_cast<void*>(room.data())}) {
                const char16_t* text = out ? u"/nowhere/\"~(" : nullptr;
                // The report is shared by the slots for as long as it keeps its two rows. One that
                // a slot has emptied, filled or destroyed is replaced before the next round.
                if (!live || rfRowCount(live->window, RF_PRIMARY) != 2)
                    live.emplace(kCities);
                call(live->instance, live->window, number, text, out);
                call(nullptr, 0, number, text, out);
                call(static_cast<RFInstance*>(static_cast<void*>(foreign.data())), UINT32_MAX, number, text, out);
            }
        }
        // Pointer and window are kept from a report whose instance is gone, so a slot has to
        // recognise a stale handle without looking into it.
        const HostedReport ended(kCities);
        rfFree(ended.instance);
        call(ended.instance, ended.window, 1, u"city", room.data());
        EXPECT_EQ(std::ranges::count(foreign, 0), 1024);
    }
}

TEST(Nonsense, Adapters) {
    tryAll(adapterSlots());
    rfSetDataStoreHWndBehavior(1);
}

TEST(Nonsense, RowFunctionsOfDataTables) {
    // Static, because the function below has to be a plain function pointer and so cannot capture
    // a local variable.
    static IRowframeFunctions* self = nullptr;
    const IRFDataTablesSlots slots{
        .Retrieve = [](IRFDataTables*, IRowframeFunctions* given, uint32_t, int32_t) { return self = given, 0; }};
    IRFDataTables tables{&slots};
    const HostedReport cities(kCities);
    // Without data tables the message fails. Once they are set, it reaches Retrieve, which keeps
    // the row functions it is given and answers 0.
    EXPECT_EQ(cities.send(RFM_DATATABLERETRIEVE), RF_FAILED);
    rfSetDataTables(&tables);
    EXPECT_EQ(cities.send(RFM_DATATABLERETRIEVE), 0);
    // `tables` is a local object, so it is taken back before the test ends. `cities` lives on to
    // the end, as the row functions were handed out for it.
    rfSetDataTables(nullptr);
    ASSERT_NE(self, nullptr);
    tryAll({
#include "include/rowframe/slots/IRowframeFunctions.inc"
    });
}

// Each slot gets a copy of the object's first word, which is no object of ours.
#define WITH_COPY_OF(object)                                                                                           \
    auto copy = *(object);                                                                                             \
    auto* self = &copy;

TEST(Nonsense, ListsThatAreNone) {
    std::vector<int64_t> room(8);
    // Each slot has to notice that its object is none of ours and answer 0, although a usable
    // number and room are given.
    const auto answerZero = [&](const std::vector<Slot>& slots) {
        for (const Slot& slot : slots)
            EXPECT_EQ(slot.call({.number = 1, .room = room.data()}), 0) << slot.name;
    };
    IRF_DataTemplateList* list = CreateExportDataList();
    IRF_String* encoding = nullptr;
    EXPECT_EQ(rfXMLGetDefaultEncoding(nullptr), RF_E_FAIL);
    ASSERT_EQ(rfXMLGetDefaultEncoding(&encoding), 0);
    encoding->slots->Release(encoding);
    IRF_ExportDataXMLTemplate* xml = CreateXMLTemplate();
    IRF_ExportDataXHTMLTemplate* xhtml = CreateXHTMLTemplate();
    IRF_DataTemplateList* pdf = list->slots->FindList(list, RF_LIST_PDF);
    {
        // The copy has the right table of slots but another address, so a valid table is not
        // enough to be accepted. The braces round each use keep apart the `copy` and `self` that
        // the macro declares.
        WITH_COPY_OF(list);
        answerZero({
#include "include/rowframe/slots/IRF_DataTemplateList.inc"
        });
    }
    {
        WITH_COPY_OF(xml);
        answerZero({
#include "include/rowframe/slots/IRF_ExportDataXMLTemplate.inc"
        });
    }
    {
        WITH_COPY_OF(static_cast<IRF_ExportDataPDFProperties*>(pdf->slots->GetProperties(pdf)));
        answerZero({
#include "include/rowframe/slots/IRF_ExportDataPDFProperties.inc"
        });
    }

    // A circle, and a template of the wrong kind.
    xml->slots->SetNext(xml, xml);
    // An XHTML template is refused by this list, which shows in the first template still being
    // null.
    list->slots->SetFirstTemplate(list, xhtml);
    EXPECT_EQ(list->slots->GetFirstTemplate(list), nullptr);
    list->slots->SetFirstTemplate(list, xml);
    // The template was told to follow itself, so a search that ends only at a null successor would
    // run for ever on a name it does not find.
    EXPECT_EQ(list->slots->IsTemplateNameValid(list, u"other"), 0);
    xhtml->slots->Remove(xhtml);
    // The table is kept aside because `list` may not be read after its release. GetNext is then
    // called with the dead pointer and has to answer null.
    const IRF_DataTemplateListSlots* table = list->slots;
    EXPECT_EQ(table->Release(list), 0);
    EXPECT_EQ(table->GetNext(list), nullptr);
    EXPECT_EQ(table->Release(CreateImportDataList()), 0);
    IRF_String* empty = rfCreateString(nullptr);
    EXPECT_EQ(empty->slots->Release(empty), 0);
}

TEST(Nonsense, Paths) {
    const HostedReport cities(kCities);
    EXPECT_EQ(rfCreateObjectStorage(UINT32_MAX, nullptr, nullptr), nullptr);
    EXPECT_EQ(rfNewRfoObject(cities.instance, nullptr, 9), nullptr);
    RFObjectStorage* root = rfCreateObjectStorage(cities.window, nullptr, nullptr);
    // The pointer is null while the numbers beside it are not, so whoever trusts the numbers alone
    // reads from nowhere.
    RFHostArray hollow{nullptr, 5, -1, 1};
    const RFHostValue values[] = {
        {.pointer = root, .form = RF_FORM_POINTER, .type = RF_TYPE_OBJECT},
        {.pointer = &hollow, .form = RF_FORM_POINTER, .type = RF_TYPE_OBJECT},
        {.text = u"data", .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
        {.text = nullptr, .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
        {.long_integer = -1, .form = RF_FORM_LONG, .type = RF_TYPE_LONG},
        {.array = &hollow, .form = RF_FORM_ARRAY, .type = RF_TYPE_ANY},
        {.array = nullptr, .form = RF_FORM_POINTER, .type = RF_TYPE_STRUCTURE},
    };
    // The wrappers fix the second argument of two functions, so that all four steps can be called
    // alike.
    const std::function<int32_t(RFCall*)> steps[] = {rfGetPropertyItem, rfSetPropertyItem,
                                                     [](RFCall* call) { return rfSetProperty(call, 2); },
                                                     [](RFCall* call) { return rfInvokeMethod(call, 0); }};
    for (const auto& step : steps) {
        EXPECT_EQ(step(nullptr), 0);
        // Counts through all choices for the first three arguments, with argument counts from 0 to
        // 5. The digits of n to base 7 choose the values and n / 343 is the count: 1000 gives
        // values 6, 2 and 6 with a count of 2, so the third is not passed on. The last two
        // arguments are always the same.
        for (size_t n = 0; n < 7 * 7 * 7 * 6; ++n) {
            RFHostValue arguments[] = {values[n % 7], values[n / 7 % 7], values[n / 49 % 7], values[5], values[4]};
            RFCall call{.arguments = arguments, .count = int32_t(n / 343)};
            ASSERT_EQ(step(&call), 0) << n;
            // Failing is not enough: the reason has to be set as well. Each call is ended,
            // whatever it came to.
            ASSERT_NE(call.error, 0);
            rfEndCall(&call);
        }
    }
    // The real root was among the values, yet none of the calls may have changed the rows.
    EXPECT_EQ(cities.rows(), "Bern Oslo");
    RFHostValue object = values[0];
    RFCall call{.arguments = &object, .count = 1};
    // Destroying the same storage again counts as success, but a property can no longer be read
    // through it.
    for (int twice = 0; twice < 2; ++twice)
        EXPECT_EQ(rfDestroyObjectStorage(&call), 1);
    EXPECT_EQ(rfGetProperty(&call), 0);
    rfEndCall(&call);
}

TEST(Nonsense, EditFunctionsWithoutAnEditor) {
    for (const auto function :
         {RF_Undo, RF_Clear, RF_Copy, RF_Cut, RF_Paste, RF_ReplaceText, RF_SelectText, RF_SelectedLength, RF_Position,
          RF_SelectedStart, RF_SelectedLine, RF_LineCount, RF_Scroll, RF_CanUndo, RF_SelectedText, RF_TextLine}) {
        function(nullptr);
        RFHostValue control{.unsigned_long = UINT32_MAX, .form = RF_FORM_LONG, .type = RF_TYPE_UNSIGNED_LONG};
        // A count of 0 hides the control from the function, while 1 hands it a window that does
        // not exist. Both have to be answered with 1 and a result of the function's own type.
        for (const int32_t count : {0, 1}) {
            RFCall call{.arguments = &control, .count = count};
            EXPECT_EQ(function(&call), 1);
            const RFHostValue& result = call.result;
            EXPECT_TRUE(count > 0 || (result.form & RF_FORM_NULL));
            // A text comes back empty, an integer as -1, and a result of any other type as 0: the
            // comparison gives 1 or 0, and the minus sign turns that into -1 or 0.
            EXPECT_TRUE(result.type == RF_TYPE_TEXT ? !*result.text
                                                    : result.integer == -(result.type == RF_TYPE_INTEGER));
            rfEndCall(&call);
        }
    }
}

// Calls each function twice, without a record and with an empty one of its own type. The record is
// allocated at exactly its size, so that a write past its end shows under the sanitizers.
template <typename... Record>
void fillAll(RFInfoContext* context, const void* object, void (*... fill)(RFInfoContext*, const void*, Record*)) {
    ((fill(context, object, nullptr), fill(context, object, std::make_unique<Record>().get())), ...);
}

TEST(Nonsense, DesignRecords) {
    const HostedReport cities(kCities), ended(kCities);
    // One context for each state: open, begun on an instance that is freed afterwards, begun
    // without an instance, and not begun at all but with an allocation list that points to the
    // context itself.
    RFInfoContext open, outlived, closed, foreign{.allocations = &foreign};
    rfInfoBegin(cities.instance, &open);
    rfInfoBegin(ended.instance, &outlived);
    rfInfoBegin(nullptr, &closed);
    rfInfoBegin(cities.instance, nullptr);
    rfFree(ended.instance);
    for (RFInfoContext* context : {&open, &outlived, &closed, &foreign, static_cast<RFInfoContext*>(nullptr)}) {
        // Only the open context may answer with data; the others get the same zeros, nulls and -1
        // as a wrong call.
        const bool isOpen = context == &open;
        RFRegionInfo region;
        RFColumnInfo column;
        EXPECT_EQ(rfInfoGetFirstObject(context), nullptr);
        // Asked for the next region before the first, even the open context has none to give.
        EXPECT_EQ(rfInfoRegionNext(context, &region), 0);
        EXPECT_EQ(rfInfoRegionFirst(context, &region), isOpen);
        EXPECT_EQ(rfInfoGetFirstColumn(context, &column), isOpen);
        EXPECT_EQ(rfInfoGetNextColumn(context, nullptr), 0);
        EXPECT_EQ(rfInfoGetNextObject(context), nullptr);
        EXPECT_EQ(rfInfoGetObjectType(context, &region), -1);
        EXPECT_EQ(rfInfoSparse(context), nullptr);
        rfInfoRowframe(context, std::make_unique<RFRowframeInfo>().get());
        rfInfoTable(context, std::make_unique<RFTableInfo>().get());
        // Moves on to the detail region. The kind is read only after a success, because the other
        // contexts leave the record unfilled.
        while (rfInfoRegionNext(context, &region) && region.kind != RF_REGION_DETAIL) {
        }
        // The region is passed as an object too, though it is none, so each function has to check
        // what it was given before it reads it.
        for (const void* object : {rfInfoGetFirstObject(context), static_cast<const void*>(&region)})
            fillAll(context, object, rfInfoBitmap, rfInfoColumn, rfInfoCompute, rfInfoOval, rfInfoLine, rfInfoRect,
                    rfInfoRoundRect, rfInfoText, rfInfoBlob, rfInfoGraph, rfInfoCrosstab, rfInfoReport, rfInfoOle,
                    rfInfoButton, rfInfoGroupBox, rfInfoInkpic, rfInfoWpf);
        rfInfoEnd(context);
        // Ending a context a second time has to be harmless.
        rfInfoEnd(context);
    }
    // The first has an expression but a freed report, the second a live report but no expression.
    RFExprCheck dead{.report = ended.instance, .source = u"1 = 1"}, empty{.report = cities.instance};
    for (RFExprCheck* check : {&dead, &empty, static_cast<RFExprCheck*>(nullptr)})
        EXPECT_FALSE(rfInfoVerifyCompute(check) || rfInfoVerifyFilter(check) || rfInfoVerifyStmt(check) ||
                     rfInfoParseStmt(check));
    EXPECT_FALSE(rfInfoProcessType(ended.instance) || rfInfoTableExtract(ended.instance));
    EXPECT_EQ(rfInfoGetRFWidth(ended.window), RF_UNKNOWN);
    rfInfoSetKVRFileName(ended.instance, u"x");
    rfInfoSetKVRFileName(cities.instance, u"/nowhere/x");
    rfInfoFunctions(nullptr, UINT32_MAX, -7, nullptr, nullptr);
    // Without any input the answer is still a list, empty but allocated, and the caller has to
    // free it.
    RFTextList* names = rfInfoResourceNames(nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(names->count, 0);
    rfStgFree(0, static_cast<char16_t*>(static_cast<void*>(names)));
    rfSetNewSolution(256);
    EXPECT_EQ(rfUpdateDependentGroups(nullptr), 1);
    RFDependentGroups* groups = rfGetDependentGroups();
    // RF_NO_NODE marks an empty list. The plus sign passes the value on, as EXPECT_EQ would
    // otherwise bind a reference to the member.
    EXPECT_EQ(+groups->first, RF_NO_NODE);
    // The groups carry the allocator they came from, and they have to go back to that one.
    groups->allocator->slots->Free(groups->allocator, groups);
    rfGetLastCompiledRfEntryInfo(nullptr, nullptr, nullptr);
}

} // namespace
