// Handles of everything that takes numbered messages: windows of reports, editors, lists, dialogs and windows of the
// host. A handle is a small number that is never used twice, so that the handle of a destroyed window finds nothing.
#pragma once

#include "platform/process/library_call.h"
#include "platform/windows/parent.h"

#include <cstdint>
#include <exception>

class RFMessageTarget {
public:
    // The handle of the same window, when it gets another report; and what one thread at a time may use, if not the
    // thread of the windows alone.
    explicit RFMessageTarget(uint32_t formerHandle = 0, std::shared_ptr<CVWorkplace> workplace = nullptr);
    virtual ~RFMessageTarget();
    RFMessageTarget(const RFMessageTarget&) = delete;

    uint32_t handle() const { return m_handle; }
    const std::shared_ptr<CVWorkplace> workplace;
    // Handles a message. 0 for an unknown one. The target may be destroyed by it.
    virtual int64_t WindowProc(uint32_t message, int64_t first, int64_t second) = 0;

    // For parents of reports: their platform window, and whether they get events as RF_WM_COMMAND.
    virtual CVParent asParent() const { return {}; }
    virtual bool hearsChildren() const { return false; }

protected:
    void dropHandle(); // to be called early if destroying the target takes time

private:
    const uint32_t m_handle;
};

RFMessageTarget* rfFindWindow(uint32_t handle); // null when there is none, or another thread is at work with it
int64_t rfSendToWindow(uint32_t handle, uint32_t message, int64_t first = 0, int64_t second = 0);
// The message is handled after the present event, if the window still exists.
void rfPostMessage(uint32_t handle, uint32_t message, int64_t first = 0, int64_t second = 0);

// For callbacks of platform windows, which must not throw. An exception means that the host has destroyed the report
// with its window, or that memory ran out. The work is then dropped.
template <typename Work>
void rfWithoutExceptions(Work work) noexcept {
    const CVLibraryCall call;
    try {
        work();
    } catch (const std::exception&) {
    }
}
