/*
 * Registers windows of the host, so that they can contain reports and hear from them. A HostWindow
 * enters itself in a common set when made and leaves it when deleted, and rfHostWindowAround
 * searches that set. Messages to it go to the host's procedure, or get 0 without one.
 */
#include "rf/control/host_window.h"

#include "rf/control/control_window.h"
#include "runtime/host_function.h"

#include <set>

namespace {

class HostWindow final : public RFMessageTarget {
public:
    HostWindow(CVParent window, RFWindowProcedure procedure) : m_window(std::move(window)), m_procedure(procedure) {
        all().insert(this);
    }
    ~HostWindow() override { all().erase(this); }

    // Needs no lock, because host windows are only used on the thread of the windows.
    static std::set<const HostWindow*>& all() {
        // Never freed, so the set still exists for windows deleted while the program ends.
        static auto& windows = *new std::set<const HostWindow*>;
        return windows;
    }

    int64_t WindowProc(uint32_t message, int64_t first, int64_t second) override {
        return m_procedure && m_window ? m_procedure(handle(), message, first, second) : 0;
    }
    CVParent asParent() const override { return m_window; }
    bool hearsChildren() const override { return bool(m_procedure); }

private:
    const CVParent m_window;
    const ShrHostFunction<RFWindowProcedure> m_procedure;
};

} // namespace

// The window is owned through its handle, until rfHostWindowRelease.
uint32_t rfHostWindowCreate(const CVParent& window, RFWindowProcedure procedure) {
    return (new HostWindow(window, procedure))->handle();
}

bool rfHostWindowRelease(uint32_t handle) {
    const auto* window = dynamic_cast<HostWindow*>(rfFindWindow(handle));
    if (!window)
        return false;
    // Only the number is needed to find the child reports afterwards.
    delete window;
    rfDestroyChildReports(handle);
    return true;
}

uint32_t rfHostWindowAround(const CVParent& inner) {
    // Pairs compare by depth first: depth 0 wins over 2, and equal depths give the smaller handle.
    std::pair<int, uint32_t> nearest{INT32_MAX, 0};
    for (const HostWindow* window : HostWindow::all())
        if (const int depth = window->asParent().depthOf(inner); depth >= 0)
            nearest = std::min(nearest, {depth, window->handle()});
    return nearest.second;
}
