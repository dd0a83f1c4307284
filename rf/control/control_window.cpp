#include "rf/control/control_window.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Windows {
    std::mutex mutex;
    std::unordered_map<uint32_t, RFControlWindow> byHandle;
    uint32_t lastHandle = 0;
};

Windows& windows() {
    static Windows theWindows;
    return theWindows;
}

} // namespace

uint32_t rfControlCreate(RFInstance& report, uint32_t style, std::u16string_view name) {
    if (rfControlOf(report) != 0)
        return 0;
    std::lock_guard lock(windows().mutex);
    const uint32_t handle = ++windows().lastHandle;
    windows().byHandle[handle] = {handle, style, std::u16string(name), &report};
    return handle;
}

RFInstance* rfControlReport(uint32_t handle) {
    RFInstance* report = nullptr;
    {
        std::lock_guard lock(windows().mutex);
        const auto found = windows().byHandle.find(handle);
        if (found != windows().byHandle.end())
            report = found->second.report;
    }
    return report && rfInstanceIsAlive(report) ? report : nullptr;
}

uint32_t rfControlOf(const RFInstance& report) {
    std::lock_guard lock(windows().mutex);
    for (const auto& [handle, window] : windows().byHandle)
        if (window.report == &report)
            return handle;
    return 0;
}

void rfControlForget(const RFInstance& report) {
    std::lock_guard lock(windows().mutex);
    std::erase_if(windows().byHandle, [&](const auto& entry) { return entry.second.report == &report; });
}
