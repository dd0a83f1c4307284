/*
 * Tracks the one control open for editing in a report: begin installs it, rfCloseControl asks it
 * to close and forget drops it, while rfTakeControlData hands its saved bytes to takeData.
 */
#include "rf/hosted/controls/open_control.h"

#include "rf/engine/report/above/display.h"
#include "rf/engine/rows/store/column_table.h"

static_assert(sizeof(RFOleControlInfo) == 70 && sizeof(RFControlNotice) == 24);

std::shared_ptr<RFControlContainer> RFOpenControl::of(const RFInstance& instance) {
    const RFOpenControl* open = instance.states.find<RFOpenControl>();
    const bool isThere = open && (open->column == 0 || open->rowChanges == instance.columns->rowChanges);
    return isThere ? open->container : nullptr;
}

void RFOpenControl::begin(std::shared_ptr<RFControlContainer> opened) {
    info.report = &opened->instance;
    info.object = opened->object;
    info.container = opened.get();
    column = 0;
    // The new control is in place before the old one is released, because releasing runs control
    // code and may throw. A blob's column must be set after begin, which resets it.
    container.swap(opened);
    RFControlContainer::VmOleRelease(opened);
}

void RFOpenControl::forget() {
    info.object = info.container = nullptr;
    RFControlContainer::VmOleRelease(container);
}

RFControlClosing rfCloseControl(RFInstance& instance) {
    RFOpenControl* open = instance.states.find<RFOpenControl>();
    if (!open || !open->container)
        return RFControlClosing::noneOpen;
    // A control without activate, or a blob whose rows changed since opening, closes whatever the
    // answer; otherwise only 1 agrees.
    const bool mayRefuse = open->container->controlClass->table.activate && RFOpenControl::of(instance);
    const int32_t answer = open->container->call(&RFHostedControl::activate, RF_CONTROL_CLOSE, 0);
    if (mayRefuse && answer != 1)
        return answer == RF_CONTROL_BUSY ? RFControlClosing::busy : RFControlClosing::refused;
    open->forget();
    instance.display->invalidateAll();
    return RFControlClosing::closed;
}

void rfTakeControlData(RFControlContainer& control) {
    const std::shared_ptr<RFControlContainer> kept = control.shared_from_this();
    if (const std::optional<std::string> stored = control.takeData ? control.VmOleGetData() : std::nullopt;
        stored && control.takeData)
        std::function(control.takeData)(*stored);
}
