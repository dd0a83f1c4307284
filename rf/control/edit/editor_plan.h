// How an item is edited, worked out from the settings of its edit style.
#pragma once

#include "platform/windows/editor.h"
#include "runtime/mask/edit_mask.h"

#include <optional>

class RFColumnGob;
struct RFInstance;

struct RFListPlan {
    bool isReport = false;
    bool filters = false, completes = false; // while people type
    bool isAlwaysOpen = false, isSorted = false;
    bool hasVerticalBar = false, hasHorizontalBar = false, splits = false;
    int percentWidth = 0; // of the item; 0: as wide
    int lines = 0;        // 0: as many as usual

    bool operator==(const RFListPlan&) const = default;
};

struct RFMaskPlan {
    ShrMaskSettings settings;
    bool skipsWhenFilled = false, spins = false;

    bool operator==(const RFMaskPlan&) const = default;
};

struct RFEditorPlan {
    CVEditorLook look;
    std::optional<RFListPlan> list;
    std::optional<RFMaskPlan> mask;
    bool selectsAll = false;   // on arrival
    bool takesEnter = false;   // as a new line
    bool growsToLines = false; // one line high at first, grows with its text
    bool isNote = false;       // a click puts the cursor into the text
    bool hasCalendar = false;
    bool hasButton = false; // an arrow, or two for spinning
    bool isButtonAtLeft = false;
    bool startsAtRight = false; // and so do its list and its calendar
};

// The object of the current item when users may change that: not in a report that is read-only, a print preview or a
// list itself, and not while it is protected.
const RFColumnGob* rfEditableObject(RFInstance&);
// For the current row. Nothing for check boxes and radio buttons.
std::optional<RFEditorPlan> rfEditorPlan(RFInstance&, const RFColumnGob&);
