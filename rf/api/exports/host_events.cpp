// Exported functions: the host's side of events.
#include "rf/api/entry.h"
#include "rf/engine/report/host/refusal.h"

namespace {

// Events come in the form of a command from a control: its number stands above the number of the control.
constexpr uint32_t kCommandMessage = 273;
// Leaves the low 16 bits to the number of the control: event 3 from control 100 becomes 3 * 65536
// + 100 = 196708. A control number above 65535 would run into the event code.
constexpr int kEventShift = 16;

// For functions that take a report or, without one, its window.
template <typename Result, typename Operation>
Result withEither(RFWindow window, RFInstance* instance, Result unknown, Operation operation) {
    return rfWithReport<Result>(instance ? instance : rfControlReport(window), unknown,
                                [&](RFRowframe& report) { return operation(report.instance.events); });
}

} // namespace

// The earlier handler is dropped first, so a null callback ends the notifications. The answer is 0
// with or without a report.
int32_t DS_SetNotifyFunc(RFInstance* instance, RFNotify callback) {
    return rfWithReport<int32_t>(instance, 0, [&](RFRowframe& report) {
        RFHostEvents& events = report.instance.events;
        events.handler = nullptr;
        if (callback)
            events.handler = [callback](RFInstance& instance, RFEventCode code) {
                // Looked up at each event and not when the callback is set, so the host gets the
                // window that belongs to the report at that moment.
                const RFWindow window = rfControlOf(instance);
                const uint32_t command = uint32_t(code) << kEventShift | instance.events.controlNumber;
                callback(window, kCommandMessage, command, window, instance.host.given(), &instance);
            };
        return 0;
    });
}

// Both masks are replaced, not merged: to add one flag, a host must pass the earlier ones again.
int16_t rfSetEventFlags(RFWindow window, uint32_t mask1, uint32_t mask2, RFInstance* instance) {
    return withEither<int16_t>(window, instance, RF_UNKNOWN, [&](RFHostEvents& events) {
        events.mask1 = mask1;
        events.mask2 = mask2;
        return 0;
    });
}

const int64_t* rfGetNotifyArgs(RFWindow window, RFInstance* instance) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    // A window takes precedence here, and the instance counts only without one. In rfSetRC it is
    // the other way round. The pointer leads into the report's own event state, so the host must
    // not free it.
    return withEither<const int64_t*>(window, window ? nullptr : instance, nullptr,
                                      [](RFHostEvents& events) { return events.hostArguments.data(); });
}

int16_t rfSetRC(RFWindow window, int32_t answer, RFInstance* instance) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return withEither<int16_t>(window, instance, RF_UNKNOWN, [&](RFHostEvents& events) {
        events.answer = answer;
        return 0;
    });
}

int16_t rfRefuseItem(RFWindow window, const char16_t* why) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFHostEvents& events = report.instance.events;
        // Only the innermost running event counts: a change with another event raised inside it
        // cannot be refused until that one is over. The test for empty must come first, as back()
        // needs an element.
        if (events.running.empty() || events.running.back() != RFEventCode::itemChanging)
            return rfRefuse(RF_FAILED, u"Only a value that is about to change can be refused.");
        events.isRefused = true;
        report.instance.states.of<RFHostsReason>().words = rfHostText(why);
        return 0;
    });
}
