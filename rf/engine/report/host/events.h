// Events: how a rowframe tells its host what happens, and asks whether it may go on.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

struct RFInstance;

// What hosts know the events by. The arguments that go with each stand in include/rowframe.h.
enum class RFEventCode : uint16_t {
    itemChanging = 256,
    itemRefused = 512,
    retrieveStart = 768,
    retrieveEnd = 769,
    retrieveRow = 770,
    updateStart = 1024,
    updateEnd = 1025,
    doubleClicked = 1280,
    clicked = 1281,
    rightDoubleClicked = 1282,
    databaseError = 1536,
    webServiceError = 1537,
    webServiceCalling = 1538,
    settingsReading = 1539,
    itemFocusChanged = 1792,
    rowFocusChanged = 2048,
    selectionMoved = 2049,
    rowFocusChanging = 2050,
    tabbedOut = 2304,
    tabbedBackOut = 2305,
    movedUpOut = 2306,
    movedDownOut = 2307,
    enterPressed = 2308,
    focusLost = 2309,
    focusGot = 2310,
    mouseMoved = 2311,
    mouseReleased = 2313,
    rightPressed = 2314,
    rightReleased = 2315,
    textEdited = 2316,
    scrolledAcross = 2317,
    scrolledDown = 2318,
    sqlPreview = 2319,
    resized = 2320,
    moved = 2321,
    systemCharacter = 2322,
    printStart = 2323,
    printPage = 2324, // an answer other than 0 leaves the page out
    printEnd = 2325,
    keyPressed = 2326,
    dropDownPlaced = 2327,
    graphMade = 2328,
    marginsChanged = 2329,
    frameHitTest = 2336,
    frameRightPressed = 2337,
    crosstabMessage = 2338,
    framePressed = 2339,
    frameDoubleClicked = 2340,
    transactionMissing = 2341,
    buttonClicking = 2355,
    buttonClicked = 2356,
    gridColumnDragged = 2357,
    gridLaidOut = 2358,
    importError = 3072,
    nodeExpanding = 3073,
    nodeCollapsing = 3074,
    nodeExpanded = 3075,
    nodeCollapsed = 3076,
    nodeSelecting = 3077,
    nodeSelected = 3078,
    richTextRequest = 3088,
    richTextChanged = 3089,
    dropDownClosed = 3090,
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
    std::function<void(RFInstance&, RFEventCode)> parent; // the window around the report's; it hears them instead
    uint16_t controlNumber = 0;                           // that the host gave the window

    // The events that are running, each raised inside the one before it. The arguments are those of the last.
    std::vector<RFEventCode> running;
    bool isRunning(RFEventCode code) const;
    std::array<RFEventArgument, 8> arguments;
    std::array<int64_t, 8> hostArguments{}; // the same for hosts in other languages: numbers, and addresses of texts
    int32_t answer = 0;                     // set by the host during the event
    bool isRefused = false;                 // by the host as well; a later answer of 0 does not take it back

    // The statement about to run. During sqlPreview the host may put another one in its place.
    std::u16string statement;
};

// Whether the host asked for the event. Events without a bit of their own always go out.
bool rfInstanceWantsEvent(const RFInstance& instance, RFEventCode code);
