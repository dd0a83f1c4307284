/*
 * Maps handle numbers to the living objects that take messages. A target enters itself when it is
 * constructed and leaves when it is destroyed, or earlier through dropHandle. Sending and posting
 * go by the number, so a message to a target that has left is dropped with the answer 0.
 */
#include "rf/control/handles.h"

#include "platform/desktop/timer.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Handles {
    std::mutex mutex;
    std::unordered_map<uint32_t, RFMessageTarget*> targets;
    uint32_t last = 0;
};

Handles& handles() {
    static Handles& theHandles = *new Handles; // never destroyed, because windows may still exist when the program ends
    return theHandles;
}

uint32_t enter(RFMessageTarget& target, uint32_t formerHandle) {
    std::lock_guard lock(handles().mutex);
    // Counting begins at 1, which leaves 0 free to mean no former handle.
    const uint32_t handle = formerHandle ? formerHandle : ++handles().last;
    handles().targets[handle] = &target;
    return handle;
}

} // namespace

RFMessageTarget::RFMessageTarget(uint32_t formerHandle, std::shared_ptr<CVWorkplace> workplace)
    : workplace(std::move(workplace)), m_handle(enter(*this, formerHandle)) {}

RFMessageTarget::~RFMessageTarget() {
    dropHandle();
}

void RFMessageTarget::dropHandle() {
    std::lock_guard lock(handles().mutex);
    handles().targets.erase(m_handle);
}

RFMessageTarget* rfFindWindow(uint32_t handle) {
    return CVWorkplace::enter(handles().mutex, [&] {
        const auto found = handles().targets.find(handle);
        return found == handles().targets.end() ? nullptr : found->second;
    });
}

// The lookup ends before WindowProc runs, as a message may create or destroy targets, which lock
// the same mutex. The target is not touched afterwards.
int64_t rfSendToWindow(uint32_t handle, uint32_t message, int64_t first, int64_t second) {
    RFMessageTarget* target = rfFindWindow(handle);
    return target ? target->WindowProc(message, first, second) : 0;
}

void rfPostMessage(uint32_t handle, uint32_t message, int64_t first, int64_t second) {
    // The target is looked up when the message is handled, not now. An address passed as a number
    // must still be valid then.
    cvPost([=] { rfWithoutExceptions([&] { rfSendToWindow(handle, message, first, second); }); });
}
