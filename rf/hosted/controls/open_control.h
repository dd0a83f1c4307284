// The one control of a report that is open for editing, in its place, and what the host knows of it.
#pragma once

#include "rf/hosted/controls/container.h"

struct RFOpenControl {
    RFOleControlInfo info = {};
    std::shared_ptr<RFControlContainer> container; // null: none is open
    // Of a blob. The row counts from 0, and is the right one as long as the rows have not changed.
    int column = 0, row = 0;
    uint32_t rowChanges = 0;

    // Null when none is open. That of a blob whose row may be elsewhere is none any more.
    static std::shared_ptr<RFControlContainer> of(const RFInstance&);
    void begin(std::shared_ptr<RFControlContainer>);
    void forget();
    void reportEnded() { std::exchange(container, nullptr).reset(); }
};

enum class RFControlClosing { noneOpen, busy, refused, closed };
RFControlClosing rfCloseControl(RFInstance&);
// Its bytes go into its object or row.
void rfTakeControlData(RFControlContainer&);

// What controls are given to call. It needs windows, so it comes from above, before the first control can be made.
using RFControlNotifier = int32_t (*)(RFControlNotice*, void* record);
inline std::atomic<RFControlNotifier> rfControlNotifier;
