// Interfaces are tables of functions, made from the lists in include/rowframe/slots. These helpers make their slots
// safe: no exception leaves them, and destroyed reports and missing out-parameters are noticed.
#pragma once

#include "rf/api/entry.h"

#include <functional>

template <typename>
struct RFClassOfMember;
template <typename Member, typename Class>
struct RFClassOfMember<Member Class::*> {
    using Type = Class;
};

// What stands in a table. An interface without state has plain functions as its bodies. Otherwise they are members of a
// class whose static `of(self)` gives the object behind an interface, or null when there is none any more.
template <auto Body, typename Result, typename Self, typename... Arguments>
Result rfRunSlot([[maybe_unused]] Self* self, Arguments... arguments) noexcept {
    const CVLibraryCall call;
    try {
        if constexpr (std::is_member_function_pointer_v<decltype(Body)>) {
            if (auto* object = RFClassOfMember<decltype(Body)>::Type::of(self))
                return std::invoke(Body, object, arguments...);
        } else {
            return Body(arguments...);
        }
    } catch (...) {
        rfNoteException();
    }
    return Result();
}

// Slots that free something or report an error keep the reason of the last failure, as the exported functions do.
constexpr ShrCallReasons::Earlier rfEarlierReason(std::string_view slot) {
    for (const std::string_view start : {"Free", "Release", "Destr", "DeleteThis"})
        if (slot.starts_with(start))
            return ShrCallReasons::Earlier::kept;
    for (const std::string_view name : {"GetMessageText", "GetDBError", "GetDBErrorLength", "GetNotifyArgs", "SetRC"})
        if (slot == name)
            return ShrCallReasons::Earlier::kept;
    return ShrCallReasons::Earlier::forgotten;
}

template <auto Body, ShrCallReasons::Earlier Earlier, typename Result, typename Self, typename... Arguments>
Result rfSlot(Self* self, Arguments... arguments) noexcept {
    const ShrCallReasons entry(Earlier);
    return rfRunSlot<Body, Result>(self, arguments...);
}

// Out-parameters may be null.
template <typename Out, typename Value>
void rfPut(Out* out, Value value) {
    if (out)
        *out = rfHostResult<Out>(value);
}

// A slot without a result: 1, or 0 when there is no such report.
template <typename Operation>
int32_t rfSlotDoes(RFInstance* instance, Operation operation) {
    RFRowframe* report = rfLiveReport(instance);
    if (!report)
        return rfNoteNoReport(), 0;
    try {
        rfFollowRollback(*instance);
        operation(*report);
    } catch (const RFInvalidObjectException&) {
        // The host ended the report meanwhile.
    }
    return 1;
}

// The ordinary slot: the operation's answer becomes the result. Without a report that is `missing`, and the slot gives
// 0.
template <typename Result, typename Operation>
int32_t rfSlotAnswers(RFInstance* instance, Result* result, Operation operation, int missing = RF_NOT_AVAILABLE) {
    RFRowframe* report = rfLiveReport(instance);
    const RFExportedCall call;
    try {
        if (report) {
            rfFollowRollback(*instance);
            rfPut(result, rfAnswered(call, std::invoke(operation, *report)));
        } else {
            rfNoteNoReport(), rfPut(result, missing);
        }
    } catch (...) {
        rfNoteException();
        rfPut(result, RF_FAILED);
    }
    return report != nullptr;
}

// The same for an operation that is exported: the export is the body of both.
template <typename Result, typename Export, typename... Arguments>
int32_t rfSlotCalls(RFInstance* instance, Result* result, Export exported, Arguments... arguments) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return exported(rfHandleOf(report.instance), arguments...); });
}

// The same for what a window does on a message. A report without a window answers `otherwise`.
inline int32_t rfSlotSends(RFInstance* instance, int32_t* result, int otherwise, uint32_t message, int64_t first = 0,
                           int64_t second = 0) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int64_t {
        const RFWindow window = rfControlOf(report.instance);
        return window ? rfSendMessage(window, message, first, second) : otherwise;
    });
}
