// Every slot of the engine's interfaces, with reports and arguments that make no sense.
#include "rf/engine/report/instance.h"
#include "runtime/reason.h"
#include "tests/rf/json/json_report.h"
#include "tests/rf/slots/slots.h"

namespace {

// All but the two that end the object.
void tryAll(const std::vector<Slot>& slots, RFInstance* instance) {
    // Eight zeroed words serve as the target for slots that write through their last pointer. They
    // are passed only together with a text, so the other round has null for both.
    std::vector<int64_t> room(8);
    for (const Slot& slot : slots) {
        if (slot.name == "Destroy" || slot.name == "DeleteThis" || slot.name == "CreateDataCommand")
            continue;
        for (const int64_t number : {int64_t(0), int64_t(1), int64_t(-1), int64_t(INT32_MIN), int64_t(INT32_MAX)})
            for (const char16_t* text : {static_cast<const char16_t*>(nullptr), u"/nowhere/[{\"i\":1}]"}) {
                // A stale failure is planted before each call. The slot must clear or replace it,
                // and a negative answer must come with a reason.
                ShrFail(u"Something older.");
                const int64_t answer = slot.call({instance, 0, number, text, text ? room.data() : nullptr});
                const std::string reason = ShrToUtf8(rfGetFailure());
                EXPECT_TRUE(reason != "Something older." && (answer >= 0 || !reason.empty())) << slot.name << reason;
            }
    }
}

TEST(JsonNonsense, EverySlot) {
    // This block is zeroed memory that never was a report. With the live, the freed and the null
    // instance it makes four kinds of handle, and the slots must cope with each.
    std::vector<int64_t> foreign(1024);
    const JsonReport live("i long", "data(1)"), ended("i long");
    rfFree(ended.instance);
    for (RFInstance* instance : {live.instance, ended.instance, static_cast<RFInstance*>(nullptr),
                                 static_cast<RFInstance*>(static_cast<void*>(foreign.data()))}) {
        {
            auto* self = static_cast<IRowframeEx*>(CreateRowframeInterface(instance, RF_EXTENDED_INTERFACE));
            const std::vector<Slot> slots = {
#include "include/rowframe/slots/IRowframeEx.inc"
            };
            // The count and the three names pin the order of the table, so a slot that is added,
            // lost or moved shows up here.
            ASSERT_EQ(slots.size(), 48u);
            EXPECT_EQ(slots[15].name + slots[33].name + slots[46].name, "ExportJson1ImportJsonChecked1DeleteThis");
            tryAll(slots, instance);
            // Null text counts as an empty document and gives -4, but without a live report the
            // answer is -7.
            EXPECT_EQ(self->slots->ImportJson14(self, nullptr), instance == live.instance ? -4 : -7);
            // After Destroy with 0 the object can still be called and exports null. Destroy with 1
            // must come last, as self is not used after it.
            self->slots->Destroy(self, 0);
            EXPECT_EQ(self->slots->ExportJson16(self), nullptr);
            self->slots->Destroy(self, 1);
        }
        {
            auto* self = static_cast<IBaseRowframe*>(CreateRowframeInterface(instance, RF_BASE_INTERFACE));
            const std::vector<Slot> slots = {
#include "include/rowframe/slots/IBaseRowframe.inc"
            };
            tryAll(slots, instance);
            self->slots->DeleteThis(self);
        }
        auto* self = static_cast<IRestRowframe*>(CreateRowframeInterface(instance, RF_REST_INTERFACE));
        const std::vector<Slot> slots = {
#include "include/rowframe/slots/IRestRowframe.inc"
        };
        tryAll(slots, instance);
        self->slots->DeleteThis(self);
    }
    EXPECT_EQ(CreateRowframeInterface(live.instance, 3), nullptr);
    EXPECT_FALSE(NewOrDefaultRowframeRetrieve() || NewOrDefaultRowframeReselectRow() || NewOrDefaultRowframeUpdate() ||
                 NewOrDefaultSyntaxFromSQL());
    ISettings* settings = CreateDotNetDataStoreSettings();
    settings->slots->DeleteThis(settings);
    // The settings must still answer after DeleteThis, with an empty text rather than null.
    EXPECT_EQ(*settings->slots->GetFirstText(settings), 0);
}

TEST(JsonNonsense, StylesWithoutRowsOfTheirOwn) {
    JsonReport report("i long", "data(1)");
    for (const RFPresentation style :
         {RFPresentation::crosstab, RFPresentation::composite, RFPresentation::ole, RFPresentation::richText}) {
        report.instance->presentation = style;
        EXPECT_EQ(report.byPosition("[[1]]"), RF_JSON_WRONG_STYLE);
        EXPECT_EQ(report.whole() + report.plain(), "(null)(null)");
    }
    // The loop leaves the style at richText, so it is set to simple again before the report is
    // destroyed.
    report.instance->presentation = RFPresentation::simple;
}

} // namespace
