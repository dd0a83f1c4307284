/*
 * Calls the exported control and rich-text functions with arguments that fit no real use and
 * checks that each returns and replaces or clears an older failure text. callWith plants that
 * text, picks one argument for each parameter by its type and compares afterwards, while the test
 * feeds it combinations of instance, window, number and text.
 */
#include "include/rowframe/rich_text.h"
#include "runtime/reason.h"
#include "tests/rf/hosted/hosted.h"
#include "tests/rf/slots/slots.h"

namespace {

template <typename Result, typename... Arguments>
void callWith(const SlotArguments& given, Result (*function)(Arguments...)) {
    // A function that returned early without touching the failure would leave these words behind,
    // and the comparison after the call would catch it.
    ShrFail(u"Something older.");
    function(given.of<Arguments>()...);
    EXPECT_NE(ShrToUtf8(rfGetFailure()), "Something older.") << typeid(function).name();
}

TEST(HostedNonsense, HarmsNobody) {
    const HostedReport report(blobReport(R"(tableblob(filetype="rtf")"));
    for (const int64_t number : {0, 1, -1, 3, INT32_MAX, INT32_MIN}) {
        for (const bool hasReport : {false, true}) {
            // Without a report the instance is null and the window is 77777. Number 0 also makes
            // the text null, so null text is tried both with and without a report.
            const SlotArguments given{hasReport ? report.instance : nullptr, hasReport ? report.window : 77777, number,
                                      number ? u"shown" : nullptr};
            const auto all = [&](auto... functions) { (callWith(given, functions), ...); };
            all(rfRegisterControl, rfUnregisterControl, rfGetPaintCanvas, rfOleEmbed, rfOleSortCmp, rfOleGetControlInfo,
                rfOleDeactivate, rfOleIPactivate, rfOleIPResize, rfOleReset, rfOleActivateItem, RF_ole_control_notify);
            all(rfrte_check_tblcol_compute, rfrte_check_gobcol_update, rfrte_column, rfrte_column_name,
                rfrte_column_updateable, rfrte_compute, rfrte_delete_row, rfrte_expr_compute, rfrte_format_column,
                rfrte_get_initial_value, rfrte_insert_row, rfrte_next_column, rfrte_next_compute, rfrte_notify,
                rfrte_print_info, rfrte_printingmore_off, rfrte_print_cleanup, rfrte_print_info_set,
                rfrte_print_info_set_margins, rfrte_print_preview_set, rfrte_retrieve_as_required,
                rfrte_retrieve_pending, rfrte_WndProc, rfrte_set_notifyarg, rfrte_set_notifyarg_rfo, rfrte_set_units,
                rfrte_terminate_check, rfrte_terminate_save, rfrte_update_inputfield);
        }
    }
    RFControlNotice notice = {50};
    EXPECT_EQ(RF_ole_control_notify(&notice, &notice), 0);
    EXPECT_EQ(notice.window, 0u);
}

} // namespace
