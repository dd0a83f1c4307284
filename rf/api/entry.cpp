#include "rf/api/entry.h"

#include "vm/call.h"

#include <mutex>
#include <unordered_map>

namespace {

// Numbers of reports without a window lie above those of all windows, and are never given twice.
constexpr RFWindow kFirstNumber = 0x40000000;

struct Numbers {
    std::mutex mutex;
    std::unordered_map<RFWindow, RFInstance*> reports;
    RFWindow next = kFirstNumber;
};

Numbers& numbers() {
    static Numbers& theNumbers = *new Numbers; // reports may outlive the end of the program
    return theNumbers;
}

struct ReportNumber {
    explicit ReportNumber(RFInstance& report) {
        const std::lock_guard lock(numbers().mutex);
        value = numbers().next++;
        numbers().reports[value] = &report;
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
        return u"There is no such row, the report has not what this needs, or its rows are being saved just now.";
    case RF_NO_COLUMN:
        return u"There is no such column.";
    case RF_NO_CURRENT:
        return u"There is no current row or item.";
    case RF_WRONG_TYPE:
        return u"The column has another type, or no object.";
    case RF_UNKNOWN:
        return u"The handle names no report, an argument is missing, or this kind of report cannot do that.";
    case RF_NO_EXPRESSION:
        return u"There is no such expression, or it does not compile.";
    case RF_NO_STORAGE:
        return u"The report file cannot be opened.";
    case RF_REFUSED:
        return u"The host or the user refused.";
    case RF_NOT_AVAILABLE:
        return u"This is not available here.";
    case -16: // of trees
        return u"The report is no tree.";
    case RF_NO_CODE:
        return u"The column's list of values has no such entry.";
    default:
        return u"";
    }
}

RFWindow rfHandleOf(RFInstance& report) {
    const RFWindow window = rfControlOf(report);
    return window ? window : report.states.of<ReportNumber>(report).value;
}

RFInstance* rfReportOfHandle(RFWindow handle) {
    if (handle < kFirstNumber)
        return rfControlReport(handle);
    const std::lock_guard lock(numbers().mutex);
    const auto found = numbers().reports.find(handle);
    return found != numbers().reports.end() ? found->second : nullptr;
}

RFRowframe* VmGetRowframeControl(VmCall& call) {
    const RFHostValue& control = call.VmPopValueArg();
    if (VmIsNull(control) || VmIsArray(control))
        return nullptr;
    if (control.type == RF_TYPE_DATA_STORE)
        return rfLiveReport(static_cast<RFInstance*>(control.pointer));
    const bool isWindow = control.type == RF_TYPE_UNSIGNED_LONG || control.type == RF_TYPE_LONG;
    return isWindow ? rfLiveReport(rfReportOfHandle(control.unsigned_long)) : nullptr;
}
