/*
 * Raises events at the host and returns its answer. An event goes out only if a handler is
 * installed and the host's masks do not leave it out. Arguments and answer travel through one
 * record in the instance, which is saved before the handler runs and restored after it, so that
 * events can nest.
 */
#include "rf/api/events.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"

#include <algorithm>
#include <utility>

namespace {

struct EventBit {
    RFEventCode code;
    uint32_t RFHostEvents::*mask;
    int bit;
};

// Bits count from 0: a `mask1` of 4 asks for `retrieveEnd` and for nothing else in that mask.
constexpr EventBit kEventBits[] = {
    {RFEventCode::retrieveStart, &RFHostEvents::mask1, 0},   {RFEventCode::retrieveRow, &RFHostEvents::mask1, 1},
    {RFEventCode::retrieveEnd, &RFHostEvents::mask1, 2},     {RFEventCode::databaseError, &RFHostEvents::mask1, 29},
    {RFEventCode::updateStart, &RFHostEvents::mask2, 24},    {RFEventCode::updateEnd, &RFHostEvents::mask2, 25},
    {RFEventCode::sqlPreview, &RFHostEvents::mask2, 29},     {RFEventCode::printStart, &RFHostEvents::mask1, 8},
    {RFEventCode::printPage, &RFHostEvents::mask1, 9},       {RFEventCode::printEnd, &RFHostEvents::mask1, 11},
    {RFEventCode::scrolledAcross, &RFHostEvents::mask1, 22}, {RFEventCode::scrolledDown, &RFHostEvents::mask2, 23},
};

} // namespace

bool rfInstanceWantsEvent(const RFInstance& instance, RFEventCode code) {
    for (const EventBit& event : kEventBits) {
        if (event.code == code)
            return ((instance.events.*event.mask >> event.bit) & 1) != 0;
    }
    return true;
}

int32_t RFRowframe::FireEvent(RFEventCode code, std::initializer_list<RFEventArgument> arguments) {
    RFHostEvents& events = instance.events;
    if (!events.handler || !rfInstanceWantsEvent(instance, code))
        return 0;

    // An event may be raised while the host still handles another one, whose arguments and answer must survive.
    const auto outerArguments = std::exchange(events.arguments, {});
    const int32_t outerAnswer = std::exchange(events.answer, 0);
    // Arguments after the eighth are dropped, and places without one hold the number 0.
    std::copy_n(arguments.begin(), std::min(arguments.size(), events.arguments.size()), events.arguments.begin());

    const RFInstanceGuard guard(instance);
    const auto handler = events.handler; // the host may install another one meanwhile
    handler(instance, code);
    // Must precede the restoring below: the record lies in the instance, which the handler may
    // have ended.
    guard.requireAlive();

    events.arguments = outerArguments;
    return std::exchange(events.answer, outerAnswer);
}
