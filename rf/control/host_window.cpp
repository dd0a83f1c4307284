#include "rf/control/host_window.h"

#include "rf/control/control_window.h"

namespace {

class HostWindow final : public RFMessageTarget {
public:
    HostWindow(CVParent window, RFWindowProcedure procedure) : m_window(std::move(window)), m_procedure(procedure) {}

    int64_t WindowProc(uint32_t message, int64_t first, int64_t second) override {
        return m_procedure && m_window ? m_procedure(handle(), message, first, second) : 0;
    }
    CVParent asParent() const override { return m_window; }
    bool hearsChildren() const override { return m_procedure != nullptr; }

private:
    const CVParent m_window;
    const RFWindowProcedure m_procedure;
};

} // namespace

// Its handle holds it.
uint32_t rfHostWindowCreate(const CVParent& window, RFWindowProcedure procedure) {
    return (new HostWindow(window, procedure))->handle();
}

bool rfHostWindowRelease(uint32_t handle) {
    const auto* window = dynamic_cast<HostWindow*>(rfFindWindow(handle));
    if (!window)
        return false;
    delete window;
    rfDestroyChildReports(handle);
    return true;
}
