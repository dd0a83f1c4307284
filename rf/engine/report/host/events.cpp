/*
 * Raises an event at the host and brings back its answer. FireEvent first looks whether anybody
 * listens and whether the event's bit is set in one of the host's two masks. It then lays the
 * arguments into the instance's RFHostEvents, calls the host, and reads the answer and the refusal
 * that were left there. Nested events share this one state, so each call sets aside what the outer
 * event had there and puts it back at the end.
 */
#include "rf/engine/report/host/events.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/host_function.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

// Ties an event to its place in the masks: the member pointer chooses the mask, and the bit counts
// from 0 at the lowest.
struct EventBit {
    RFEventCode code;
    uint32_t RFHostEvents::*mask;
    int bit;
};

// Events that are not listed go out whatever the host asked for.
constexpr EventBit kEventBits[] = {
    {RFEventCode::itemChanging, &RFHostEvents::mask1, 21},
    {RFEventCode::itemRefused, &RFHostEvents::mask1, 19},
    {RFEventCode::retrieveStart, &RFHostEvents::mask1, 0},
    {RFEventCode::retrieveRow, &RFHostEvents::mask1, 1},
    {RFEventCode::retrieveEnd, &RFHostEvents::mask1, 2},
    {RFEventCode::updateStart, &RFHostEvents::mask2, 24},
    {RFEventCode::updateEnd, &RFHostEvents::mask2, 25},
    {RFEventCode::doubleClicked, &RFHostEvents::mask1, 15},
    {RFEventCode::clicked, &RFHostEvents::mask1, 16},
    {RFEventCode::rightDoubleClicked, &RFHostEvents::mask1, 6},
    {RFEventCode::databaseError, &RFHostEvents::mask1, 29},
    {RFEventCode::webServiceError, &RFHostEvents::mask2, 14},
    {RFEventCode::itemFocusChanged, &RFHostEvents::mask1, 20},
    {RFEventCode::rowFocusChanged, &RFHostEvents::mask2, 31},
    {RFEventCode::rowFocusChanging, &RFHostEvents::mask2, 22},
    {RFEventCode::tabbedOut, &RFHostEvents::mask2, 27},
    {RFEventCode::tabbedBackOut, &RFHostEvents::mask1, 31},
    {RFEventCode::movedUpOut, &RFHostEvents::mask2, 26},
    {RFEventCode::movedDownOut, &RFHostEvents::mask2, 28},
    {RFEventCode::enterPressed, &RFHostEvents::mask1, 7},
    {RFEventCode::focusGot, &RFHostEvents::mask2, 30},
    {RFEventCode::mouseMoved, &RFHostEvents::mask1, 12},
    {RFEventCode::mouseReleased, &RFHostEvents::mask1, 14},
    {RFEventCode::rightPressed, &RFHostEvents::mask1, 5},
    {RFEventCode::rightReleased, &RFHostEvents::mask1, 4},
    {RFEventCode::textEdited, &RFHostEvents::mask1, 30},
    {RFEventCode::scrolledAcross, &RFHostEvents::mask1, 22},
    {RFEventCode::scrolledDown, &RFHostEvents::mask2, 23},
    {RFEventCode::sqlPreview, &RFHostEvents::mask2, 29},
    {RFEventCode::resized, &RFHostEvents::mask1, 3},
    {RFEventCode::printStart, &RFHostEvents::mask1, 8},
    {RFEventCode::printPage, &RFHostEvents::mask1, 9},
    {RFEventCode::printEnd, &RFHostEvents::mask1, 11},
    {RFEventCode::keyPressed, &RFHostEvents::mask1, 18},
    {RFEventCode::dropDownPlaced, &RFHostEvents::mask1, 24},
    {RFEventCode::graphMade, &RFHostEvents::mask1, 23},
    {RFEventCode::marginsChanged, &RFHostEvents::mask1, 10},
    {RFEventCode::crosstabMessage, &RFHostEvents::mask1, 13},
    {RFEventCode::importError, &RFHostEvents::mask2, 21},
    {RFEventCode::nodeExpanding, &RFHostEvents::mask2, 20},
    {RFEventCode::nodeCollapsing, &RFHostEvents::mask2, 19},
    {RFEventCode::nodeExpanded, &RFHostEvents::mask2, 18},
    {RFEventCode::nodeCollapsed, &RFHostEvents::mask2, 17},
    {RFEventCode::nodeSelecting, &RFHostEvents::mask2, 16},
    {RFEventCode::nodeSelected, &RFHostEvents::mask2, 15},
    {RFEventCode::richTextRequest, &RFHostEvents::mask2, 13},
    {RFEventCode::richTextChanged, &RFHostEvents::mask2, 12},
    {RFEventCode::dropDownClosed, &RFHostEvents::mask2, 11},
};

} // namespace

bool RFHostEvents::isRunning(RFEventCode code) const {
    // Also true for an outer event while another one runs inside it, not just for the innermost.
    return std::ranges::find(running, code) != running.end();
}

bool rfInstanceWantsEvent(const RFInstance& instance, RFEventCode code) {
    for (const EventBit& event : kEventBits) {
        // For itemChanging, bit 21 of mask1 counts: with mask1 = 0x200000 the shift leaves 1, and
        // the event goes out.
        if (event.code == code)
            return ((instance.events.*event.mask >> event.bit) & 1) != 0;
    }
    return true;
}

int32_t RFRowframe::FireEvent(RFEventCode code, std::initializer_list<RFEventArgument> arguments) {
    RFHostEvents& events = instance.events;
    instance.stopIfEnded();
    // Callers cannot tell this 0 from a host that was asked and answered 0.
    if ((!events.handler && !events.parent) || !rfInstanceWantsEvent(instance, code))
        return 0;

    // An event may be raised while the host still handles another one, whose arguments and answer must survive.
    const auto outerArguments = std::exchange(events.arguments, {});
    // The addresses in here lead to the texts of the outer FireEvent, which is still on the stack,
    // so they hold again once they are put back.
    const auto outerHostArguments = std::exchange(events.hostArguments, {});
    events.running.push_back(code);
    // Answer and refusal start afresh, so a host that sets neither gives 0 and does not pass on
    // what it said to the outer event.
    const int32_t outerAnswer = std::exchange(events.answer, 0);
    const bool wasRefused = std::exchange(events.isRefused, false);
    // Arguments beyond the eighth are dropped; places without an argument stay the number 0.
    std::copy_n(arguments.begin(), std::min(arguments.size(), events.arguments.size()), events.arguments.begin());

    std::array<std::u16string, 8> texts; // hosts read up to a zero
    for (size_t i = 0; i < texts.size(); ++i) {
        const RFEventArgument& argument = events.arguments[i];
        texts[i] = argument.text;
        // A view need not end with a zero, hence the copy in texts, whose address stays good until
        // this call returns. An empty text still gets the address of its closing zero, so it
        // differs from the number 0.
        events.hostArguments[i] = argument.isText ? std::bit_cast<int64_t>(texts[i].c_str()) : argument.number;
    }

    const ShrHostFunction handler(events.parent ? events.parent : events.handler); // it may install another one
    handler(instance, code);
    // Host code may have ended the report meanwhile, so this is asked again before the work goes
    // on.
    instance.stopIfEnded();

    events.arguments = outerArguments;
    events.hostArguments = outerHostArguments;
    events.running.pop_back();
    const int32_t answer = std::exchange(events.answer, outerAnswer);
    // The exchange has to stand before the comparison: behind it, any answer other than 0 would
    // skip it, and the outer event would lose its own refusal. A refusal with answer 0 gives 1,
    // while a refusal with answer 2 stays 2.
    return std::exchange(events.isRefused, wasRefused) && answer == 0 ? 1 : answer;
}
