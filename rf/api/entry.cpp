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
