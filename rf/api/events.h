// Events: how a rowframe tells its host what happens, and asks whether it may go on.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>

struct RFInstance;

enum class RFEventCode : uint16_t {
    retrieveStart = 768,
    retrieveEnd = 769,
    retrieveRow = 770,
    updateStart = 1024,
    updateEnd = 1025,
    databaseError = 1536,
    scrolledAcross = 2317, // to a position in report units, in a pane counted from 1
    scrolledDown = 2318,   // to a position in report units
    sqlPreview = 2319,
    printStart = 2323,
    printPage = 2324, // an answer other than 0 leaves the page out
    printEnd = 2325,
    transactionMissing = 2341,
};

// A number or a text. Texts live as long as the event.
struct RFEventArgument {
    RFEventArgument(int64_t number = 0) : number(number) {}
    RFEventArgument(std::u16string_view text) : text(text), isText(true) {}

    int64_t number = 0;
    std::u16string_view text;
    bool isText = false;
};

// The host's side of an instance: which events it wants, who takes them, and the event that is running.
struct RFHostEvents {
    uint32_t mask1 = 0;
    uint32_t mask2 = 0;
    std::function<void(RFInstance&, RFEventCode)> handler;

    std::array<RFEventArgument, 8> arguments;
    int32_t answer = 0; // set by the host during the event

    // The statement about to run. During sqlPreview the host may put another one in its place.
    std::u16string statement;
};

// Whether the host asked for the event. Events without a bit of their own always go out.
bool rfInstanceWantsEvent(const RFInstance& instance, RFEventCode code);
