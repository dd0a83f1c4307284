/*
 * Translates between reports and the handles hosts know them by, and turns results and exceptions
 * into reasons a person can read. A report with a window is known by that window; any other gets a
 * number that is registered in a shared table while its ReportNumber exists. A handle's size tells
 * which of the two it is, so lookups need no further mark. The functions for reasons pass their
 * texts on to the failure notes of the calling thread's work or return them.
 */
#include "rf/api/entry.h"

#include "rf/engine/report/data_work.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/statement.h"
#include "runtime/text/text.h"
#include "vm/call.h"

#include <mutex>
#include <unordered_map>

namespace {

// Numbers of reports without a window lie above those of all windows, and are never given twice.
constexpr RFWindow kFirstNumber = 0x40000000;

// The mutex guards both the map and the next number.
struct Numbers {
    std::mutex mutex;
    std::unordered_map<RFWindow, RFInstance*> reports;
    RFWindow next = kFirstNumber;
};

Numbers& numbers() {
    static Numbers& theNumbers = *new Numbers; // never destroyed, because reports may still exist when the program ends
    return theNumbers;
}

// The caller must hold the mutex of the table.
RFInstance* find(RFWindow number) {
    const auto found = numbers().reports.find(number);
    return found != numbers().reports.end() ? found->second : nullptr;
}

// Enters the report in the table for as long as this object lives. It is kept among the states of
// the report, so the entry goes away with them.
struct ReportNumber {
    explicit ReportNumber(RFInstance& instance) {
        const std::lock_guard lock(numbers().mutex);
        value = numbers().next++;
        numbers().reports[value] = &instance;
    }
    ~ReportNumber() {
        const std::lock_guard lock(numbers().mutex);
        numbers().reports.erase(value);
    }
    RFWindow value;
};

} // namespace

std::u16string_view rfReasonOfResult(int64_t result) {
    switch (result) {
    case RF_FAILED:
        return u"There is no such row.";
    case RF_NO_COLUMN:
        return u"There is no such column.";
    case RF_NO_CURRENT:
        return u"There is no current row or item.";
    case RF_WRONG_TYPE:
        return u"The column has another type.";
    case RF_UNKNOWN:
        return u"This report cannot do that with these arguments.";
    case RF_NULL:
        return u"The item has no value.";
    case RF_NO_EXPRESSION:
        return u"The expression does not compile.";
    case RF_NO_STORAGE:
        return u"The report file cannot be opened.";
    case RF_REFUSED:
        return u"The host refused.";
    case RF_NOT_AVAILABLE:
        return u"This is not available here.";
    case -16: // of trees
        return u"The report is no tree.";
    case RF_NO_CODE:
        return u"The column's list of values has no such entry.";
    default:
        return u"The function gives no reason.";
    }
}

void rfExplainResult(const ShrReasonScope& call, const RFRowframe& report, int64_t result) {
    const RFInstance& instance = report.instance;
    // A missing value is negative too, but it is an answer and not a failure.
    if (result >= 0 || result == RF_NULL)
        return;
    // The state of the report comes before the code: a refusal in a report that has ended is
    // explained by the end. Other codes get no reason here.
    if (instance.hasEnded())
        call.explain(u"The report was ended meanwhile.");
    else if (instance.isRetrieving || instance.columns->rows().isInPass())
        call.explain(u"The rows are being retrieved or saved just now.");
    else if (result == RF_REFUSED)
        call.explain(rfReasonOfResult(result), ShrFailureKind::cancelled);
}

std::u16string rfReasonOfException() {
    try {
        // Throws the current exception again to sort it by type, so this may only be called while
        // one is being handled; otherwise the program ends. Special types must stand before
        // std::exception, which would catch bad_alloc and system_error as well.
        throw;
    } catch (const RFInvalidObjectException&) {
        return u"The report was ended meanwhile.";
    } catch (const RFGivenUp&) {
        // Noted as cancelled, so that giving up can be told from an error.
        ShrNoteReason(ShrDbOutcome::kGivenUpText, ShrFailureKind::cancelled);
        return std::u16string(ShrDbOutcome::kGivenUpText);
    } catch (const std::bad_alloc&) {
        return u"Out of memory.";
    } catch (const CVForkedInWork& error) {
        return ShrFromUtf8(error.what());
    } catch (const std::system_error& error) {
        return ShrFromUtf8(error.what());
    } catch (const std::exception& error) {
        return u"An error inside the library: " + ShrFromUtf8(error.what());
    }
}

void rfNoteException() noexcept {
    ShrFail(rfReasonOfException());
}

void rfNoteNoReport() {
    const std::u16string_view refusal = CVLibraryCall::refusal();
    // If the library call itself was refused, that reason is given instead of blaming the handle.
    ShrFail(refusal.empty() ? u"There is no such report, or no longer." : refusal);
}

RFWindow rfHandleOf(RFInstance& instance) {
    const RFWindow window = rfControlOf(instance);
    // A window of 0 means the report has none, and its number is used.
    return window ? window : instance.states.of<ReportNumber>(instance).value;
}

RFInstance* rfReportOfHandle(RFWindow handle) {
    // 0x3FFFFFFF is still looked up as a window, 0x40000000 is the first number of the table.
    if (handle < kFirstNumber)
        return rfControlReport(handle);
    return CVWorkplace::enter(numbers().mutex, [&] { return find(handle); });
}

RFInstance* rfPeekAtHandle(RFWindow handle) {
    if (handle < kFirstNumber)
        return rfPeekAtReport(handle);
    const std::lock_guard lock(numbers().mutex);
    return find(handle);
}

// Takes the next argument as a report, given either directly as a data store or as a handle in a
// long or unsigned long. Null, arrays and other types give null.
RFRowframe* VmGetRowframeControl(VmCall& call) {
    const RFHostValue& control = call.VmPopValueArg();
    if (VmIsNull(control) || VmIsArray(control))
        return nullptr;
    if (control.type == RF_TYPE_DATA_STORE)
        return rfLiveReport(static_cast<RFInstance*>(control.pointer));
    const bool isWindow = control.type == RF_TYPE_UNSIGNED_LONG || control.type == RF_TYPE_LONG;
    return isWindow ? rfLiveReport(rfReportOfHandle(control.unsigned_long)) : nullptr;
}
