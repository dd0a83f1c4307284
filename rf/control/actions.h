// Actions in a report's window, besides typing and moving the current item. Each action is one row of a table
// (actions.cpp): its keys, and what it does wherever they work. Hosts' messages and menus lead there, too, so another
// key for an action, or another action, is one line.
#pragma once

#include "platform/windows/input.h"

#include <cstdint>
#include <optional>

class RFRowframeCtrl;

enum class RFAction : uint8_t {
    cut,
    copy,
    paste,
    clear,
    eraseCells,
    undo,
    redo,
    enterText, // to correct it
    save,      // as the report's own button does
    find,      // a text that the user names
    findNext,
    toggleList,
    larger,
    smaller,
    sizeColumn, // of a grid, as dragging its heading does
    moveColumn,
};

std::optional<RFAction> rfActionOfKey(CVKey, CVHeldKeys);
// False when the key has no action here, or when the field with the focus carries it out itself.
bool rfActByKey(RFRowframeCtrl&, CVKey, CVHeldKeys);
// The same for callers that must survive the end of the report.
bool rfActByKeyOfEditor(RFRowframeCtrl&, const CVKeyStroke&);
void rfAct(RFRowframeCtrl&, RFAction);
