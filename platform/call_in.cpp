#include "platform/call_in.h"

#include <atomic>
#include <utility>

namespace {
thread_local CVCallIn* innermost = nullptr;
} // namespace

CVCallIn::CVCallIn() : m_outer(std::exchange(innermost, this)) {}

CVCallIn::~CVCallIn() {
    letGo();
    innermost = m_outer;
}

uint64_t CVCallIn::moment() {
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

void CVCallIn::hold(std::shared_ptr<void> ended, uint64_t born) {
    CVCallIn* call = innermost;
    if (!call)
        return;
    while (call->m_outer && (call->m_outer->m_leftAt == 0 || born < call->m_outer->m_leftAt))
        call = call->m_outer;
    call->m_held.push_back(std::move(ended));
}

// In the order in which they ended. Any of them may end others as it goes.
void CVCallIn::letGo() {
    for (size_t i = 0; i < m_held.size(); ++i)
        std::exchange(m_held[i], nullptr);
    m_held.clear();
}

CVCallOut::CVCallOut() : m_from(innermost) {
    if (m_from)
        m_before = std::exchange(m_from->m_leftAt, CVCallIn::moment());
}

CVCallOut::~CVCallOut() {
    if (m_from)
        m_from->m_leftAt = m_before;
}
