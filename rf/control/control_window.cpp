/*
 * Owns the windows of reports in one table keyed by handle, and creates, finds, replaces and
 * destroys them through it. A mutex guards the table and is released before a window is ended,
 * because that may lead back into lookups. To destroy a report, its window is taken out of the
 * table and ended, then the report is deleted, and then the reports whose parent was this window
 * follow.
 */
#include "rf/control/control_window.h"

#include "include/rowframe.h"
#include "platform/process/library_call.h"
#include "rf/engine/report/rowframe.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Windows {
    std::mutex mutex;
    std::unordered_map<uint32_t, std::unique_ptr<RFRowframeCtrl>> byHandle;
};

Windows& windows() {
    // Never destroyed, because windows of reports that were not freed cannot be destroyed at the end of the program.
    static Windows& theWindows = *new Windows;
    return theWindows;
}

uint32_t keep(std::unique_ptr<RFRowframeCtrl> control) {
    std::lock_guard lock(windows().mutex);
    const uint32_t handle = control->handle();
    windows().byHandle[handle] = std::move(control);
    return handle;
}

// The caller must hold the mutex.
RFRowframeCtrl* find(uint32_t handle) {
    const auto found = windows().byHandle.find(handle);
    return found != windows().byHandle.end() ? found->second.get() : nullptr;
}

} // namespace

uint32_t rfControlCreate(RFInstance& instance, uint32_t style, std::u16string_view name, CVSize size, uint32_t parent) {
    return keep(std::make_unique<RFRowframeCtrl>(instance, style, name, size, parent));
}

void rfControlReplaceReport(uint32_t handle, RFInstance& instance) {
    const RFRowframeCtrl& old = *rfWindowGetRowframeCtrl(handle);
    const CVWindow* window = old.window();
    // Visibility is taken from the window as it is now, and the other style bits from the old
    // control.
    const uint32_t style = (old.style() & ~uint32_t(RF_VISIBLE)) | (window && window->isShown() ? RF_VISIBLE : 0);
    const uint32_t extendedStyle = old.extendedStyle(), parent = old.parent();
    const std::u16string title = old.title();
    const CVPoint corner = window ? window->corner() : CVPoint();
    const CVSize size = window ? window->size() : CVSize();
    rfDestroyReport(old.instance());
    // The new control gets the same handle, so the host can go on using it. The values it needs
    // were copied above, because old must not be used once its report is destroyed.
    keep(std::make_unique<RFRowframeCtrl>(instance, style, title, size, parent, handle));
    rfWindowGetRowframeCtrl(handle)->OnCreate(extendedStyle, corner, size);
}

RFInstance* rfControlReport(uint32_t handle) {
    const RFRowframeCtrl* control = rfWindowGetRowframeCtrl(handle);
    return control ? &control->instance() : nullptr;
}

// Unlike rfControlReport, this takes just the lock, without CVWorkplace::enter, and does not ask
// hasReport().
RFInstance* rfPeekAtReport(uint32_t handle) {
    std::lock_guard lock(windows().mutex);
    const RFRowframeCtrl* control = find(handle);
    return control ? &control->instance() : nullptr;
}

RFRowframeCtrl* rfWindowGetRowframeCtrl(uint32_t handle) {
    RFRowframeCtrl* control = CVWorkplace::enter(windows().mutex, [&] { return find(handle); });
    return control && control->hasReport() ? control : nullptr;
}

uint32_t rfControlOf(const RFInstance& instance) {
    std::lock_guard lock(windows().mutex);
    for (const auto& [handle, control] : windows().byHandle)
        if (&control->instance() == &instance && control->hasReport())
            return handle;
    return 0;
}

// A null child gives 0. A child that has no window yet gets one without a name, size or parent.
uint32_t rfNestedWindow(RFInstance* child) {
    const uint32_t known = child ? rfControlOf(*child) : 0;
    return known || !child ? known : rfControlCreate(*child, RF_DATA_STORE, {}, {}, 0);
}

void rfDestroyReport(RFInstance& instance) {
    const CVLibraryCall call;
    // Ends a running retrieve with its event. The host may destroy the report in it.
    if (instance.report && !instance.isRetrieving && instance.columns->ownsRows())
        instance.report->CancelRetrieve();
    if (instance.hasEnded())
        return;
    const uint32_t handle = rfControlOf(instance);
    std::unique_lock lock(windows().mutex);
    auto window = windows().byHandle.extract(handle);
    lock.unlock(); // destroying a window may look up other windows
    if (window) {
        window.mapped()->end();
        // Needs instance.born, so it has to come before the instance is deleted below.
        CVLibraryCall::hold(std::move(window.mapped()), instance.born);
    }
    std::unique_ptr<RFInstance>(&instance).reset();
    // Windows made without a parent, as in rfNestedWindow, have parent 0. Going on with handle 0
    // would destroy those unrelated reports.
    if (handle != 0)
        rfDestroyChildReports(handle);
}

// Destroying one report may destroy others, so each handle is looked up again.
void rfDestroyChildReports(uint32_t parent) {
    // The handles are collected first, because rfDestroyReport locks the same mutex, which one
    // thread must not lock twice, and takes entries out of the map.
    std::vector<uint32_t> children;
    {
        std::lock_guard lock(windows().mutex);
        for (const auto& [handle, control] : windows().byHandle)
            if (control->parent() == parent)
                children.push_back(handle);
    }
    for (const uint32_t child : children)
        if (RFInstance* instance = rfControlReport(child))
            rfDestroyReport(*instance);
}
