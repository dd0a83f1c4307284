// The control that is open for editing in a report. There is at most one.
#pragma once

#include "rf/hosted/controls/container.h"

struct RFOpenControl {
    RFOleControlInfo info = {};
    std::shared_ptr<RFControlContainer> container; // null: none is open
    // For a blob: its column and row. The row counts from 0, and is valid as long as `rowChanges` is that of the table.
    int column = 0, row = 0;
    uint32_t rowChanges = 0;

    // Null when none is open, or when rows were changed since a blob was opened, because its row may have moved.
    static std::shared_ptr<RFControlContainer> of(const RFInstance&);
    void begin(std::shared_ptr<RFControlContainer>);
    void forget();
    void reportEnded() { std::exchange(container, nullptr).reset(); }
};

enum class RFControlClosing { noneOpen, busy, refused, closed };
RFControlClosing rfCloseControl(RFInstance&);
// Stores the control's data in its object or row.
void rfTakeControlData(RFControlContainer&);

// The function that controls call to notify the report. It needs windows, so that rf/api/assembly.cpp sets it before
// the first control is created.
using RFControlNotifier = int32_t (*)(RFControlNotice*, void* record);
inline std::atomic<RFControlNotifier> rfControlNotifier;
