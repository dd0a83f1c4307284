// Helpers that every exported function uses: they find the live report for a handle, and let no exception leave the
// library.
#pragma once

#include "include/rowframe.h"
#include "platform/desktop/application.h"
#include "platform/process/library_call.h"
#include "rf/control/control_window.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/written_rows.h"
#include "runtime/reason.h"

#include <atomic>
#include <limits>
#include <type_traits>

// Lengths and counts that are too large for the result type become its largest value. Truncated, they could be negative
// and look like failures.
template <typename Result, typename Value>
Result rfHostResult(Value value) {
    if constexpr (std::is_integral_v<Result> && std::is_integral_v<Value> && sizeof(Value) > sizeof(Result)) {
        constexpr Result kLargest = std::numeric_limits<Result>::max();
        if (value > Value(kLargest))
            return kLargest;
    }
    return static_cast<Result>(value);
}

class VmCall;

inline RFRowframe* rfLiveReport(RFInstance* instance) {
    return instance && rfInstanceIsAlive(instance) ? instance->report.get() : nullptr;
}

// The handle of a report for functions that take a window: that of its window, or a substitute number if it has none.
RFWindow rfHandleOf(RFInstance& instance);
RFInstance* rfReportOfHandle(RFWindow handle);
RFInstance* rfPeekAtHandle(RFWindow handle); // only the address, even while another thread works with the report
// The report that the next argument of a script's call names, by its window or as a data store.
RFRowframe* VmGetRowframeControl(VmCall&);

// The general meaning of a result code, for functions that fail without a reason. Empty when it depends on the
// function.
std::u16string_view rfReasonOfResult(int64_t result);
// The same, with the state of the report as a further source.
void rfExplainResult(const ShrReasonScope& call, const RFRowframe& report, int64_t result);
void rfNoteNoReport();
// The reason of the exception that is being handled.
std::u16string rfReasonOfException();
void rfNoteException() noexcept;

// A function that the host has called: every exported one has this first, and all that answers fail by `rfAnswered`.
class RFExportedCall : public ShrReasonScope {
public:
    RFExportedCall() { ++running; }
    ~RFExportedCall() {
        m_call.letGo(); // this may still need the application
        if (--running == 0)
            cvEndGuestApplication();
    }
    RFExportedCall(const RFExportedCall&) = delete;

private:
    static inline std::atomic<int> running = 0; // on all threads
    const ShrCallReasons m_entry;
    CVLibraryCall m_call;
};

// The result of a function that the host has called. When it is a failure, its reason is kept.
template <typename Result>
Result rfAnswered(const ShrReasonScope& call, Result result) {
    if constexpr (std::is_integral_v<Result> && std::is_signed_v<Result>) {
        if (result < 0)
            call.fail(rfReasonOfResult(result));
    }
    return result;
}

// Notes why a dialog has returned nothing.
inline constexpr std::u16string_view kNotConfirmed = u"The dialog was cancelled, or there is no user to ask.";

// Notes the reason of a failure that the result alone does not show.
template <typename Result>
Result rfRefuse(Result result, std::u16string_view reason) {
    ShrFail(reason);
    return result;
}

template <typename Result, typename Operation>
Result rfCaught(Operation operation) noexcept {
    try {
        const RFExportedCall call;
        return rfAnswered(call, rfHostResult<Result>(operation()));
    } catch (...) {
        rfNoteException();
        if constexpr (std::is_pointer_v<Result>)
            return nullptr;
        else
            return Result(RF_FAILED);
    }
}

// `find` must run after the call has begun, because that also reserves the report for this thread.
template <typename Result, typename Find, typename Operation>
Result rfWithFound(Find find, Result unknown, Operation operation) noexcept {
    return rfCaught<Result>([&]() -> Result {
        RFRowframe* report = find();
        if (!report)
            return rfNoteNoReport(), unknown;
        rfFollowRollback(report->instance);
        const ShrReasonScope call;
        const Result result = rfHostResult<Result>(operation(*report));
        if constexpr (std::is_integral_v<Result> && std::is_signed_v<Result>)
            rfExplainResult(call, *report, result);
        return result;
    });
}

template <typename Result, typename Operation>
Result rfWithReport(RFInstance* instance, Result unknown, Operation operation) noexcept {
    return rfWithFound<Result>([&] { return rfLiveReport(instance); }, unknown, operation);
}

template <typename Result, typename Operation>
Result rfWithWindow(RFWindow window, Result unknown, Operation operation) noexcept {
    const auto find = [&] {
        const RFInstance* instance = rfReportOfHandle(window); // taken, so that nobody else ends it
        return instance && !instance->hasEnded() ? instance->report.get() : nullptr;
    };
    return rfWithFound<Result>(find, unknown, operation);
}
