/*
 * Keeps a stack of calls for each thread and hangs on it the ended objects that running work may
 * still use and the workplaces that the thread has taken. While the host's code runs, a CVCallOut
 * stamps the call and its workplaces with a number from one rising counter. By that number hold()
 * picks the call that must keep an object, and waitsFor() sees whether a place has stayed left.
 * Joined workplaces are taken through the one at the end of their chain.
 */
#include "platform/call_in.h"

#include <condition_variable>
#include <utility>

namespace {

thread_local CVCallIn* innermost = nullptr;

// Marks beside the number of a thread, which is an address.
constexpr uintptr_t kIsWanted = 1, kIsPart = 2;

// The address differs between running threads and is not 0, and the alignment of a pointer leaves
// its two lowest bits free for the marks.
uintptr_t thisThread() {
    return reinterpret_cast<uintptr_t>(&innermost);
}

// Threads that wait for any workplace. They are rare, and told only of those that somebody waits for.
struct Waiting {
    std::mutex mutex;
    std::condition_variable news;
};

Waiting& waiting() {
    static Waiting& theWaiting = *new Waiting; // a thread may still run when the program ends
    return theWaiting;
}

} // namespace

CVCallIn::CVCallIn() : m_outer(std::exchange(innermost, this)) {}

CVCallIn::~CVCallIn() {
    // This call is still the innermost here, so what these objects end in turn can join the same
    // list and go with it.
    letGo();
    while (m_taken)
        std::exchange(m_taken, m_taken->m_next)->leave();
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
    // Goes outwards as long as the outer call may know the object. If that call left at 5, an
    // object born at 3 moves out to it, while one born at 7 stays with the inner call.
    while (call->m_outer && (call->m_outer->m_leftAt == 0 || born < call->m_outer->m_leftAt))
        call = call->m_outer;
    call->m_held.push_back(std::move(ended));
}

// In the order in which they ended. Any of them may end others as it goes.
void CVCallIn::letGo() {
    // Counts by index and empties the slot first, because an object that goes may call hold() and
    // make the vector grow.
    for (size_t i = 0; i < m_held.size(); ++i)
        std::exchange(m_held[i], nullptr);
    m_held.clear();
}

std::u16string_view CVCallIn::refusal() {
    const CVCallIn* call = innermost;
    while (call && call->m_refusal.empty())
        call = call->m_outer && call->m_outer->m_leftAt == 0 ? call->m_outer : nullptr;
    return call ? call->m_refusal : std::u16string_view();
}

CVCallOut::CVCallOut() : m_from(innermost) {
    if (!m_from)
        return;
    m_now = CVCallIn::moment();
    m_before = std::exchange(m_from->m_leftAt, m_now);
    // Places that an outer CVCallOut has stamped keep their older number, and the destructor
    // clears only its own, so they stay marked as left.
    for (const CVCallIn* call = m_from; call; call = call->m_outer)
        for (CVWorkplace* place = call->m_taken; place; place = place->m_next)
            if (place->m_leftAt == 0)
                place->m_leftAt = m_now;
}

CVCallOut::~CVCallOut() {
    if (!m_from)
        return;
    m_from->m_leftAt = m_before;
    for (const CVCallIn* call = m_from; call; call = call->m_outer)
        for (CVWorkplace* place = call->m_taken; place; place = place->m_next)
            if (place->m_leftAt == m_now)
                place->m_leftAt = 0;
}

CVWorkplace& CVWorkplace::whole() {
    CVWorkplace* place = this;
    while (CVWorkplace* joined = place->m_joined)
        place = joined;
    return *place;
}

bool CVWorkplace::take() {
    if (!innermost)
        return true;
    for (CVWorkplace* place = this;;) {
        uintptr_t thread = place->m_thread.load(std::memory_order_relaxed);
        if ((thread & ~kIsWanted) == thisThread())
            return true;
        if (thread == kIsPart) {
            place = place->m_joined;
            continue;
        }
        const uintptr_t home = place->m_home.load(std::memory_order_relaxed);
        if (thread != 0 || (home != 0 && home != thisThread()))
            return false;
        if (!place->m_thread.compare_exchange_strong(thread, thisThread(), std::memory_order_acquire))
            continue;
        place->m_call = innermost;
        place->m_next = std::exchange(innermost->m_taken, place);
        return true;
    }
}

// Another thread may take it and end it as soon as it is free.
void CVWorkplace::leave() {
    const std::shared_ptr<CVWorkplace> self = std::move(m_keepsSelf);
    m_call = nullptr;
    m_leftAt.store(0, std::memory_order_relaxed);
    // The call and the stamp are cleared before this, since the next thread may set its own at
    // once.
    if ((m_thread.exchange(m_joined ? kIsPart : 0) & kIsWanted) == 0)
        return;
    // A waiter sets kIsWanted under this mutex and releases it only by waiting, so the news cannot
    // come too early for it.
    const std::lock_guard lock(waiting().mutex);
    waiting().news.notify_all();
}

void CVWorkplace::join(CVWorkplace& other) {
    CVWorkplace *stays = &whole(), *joins = &other.whole();
    if (stays == joins)
        return;
    // The one that was taken first is left last.
    const CVCallIn* call = joins->m_call ? stays->m_call : nullptr;
    // Looks for the call of the joining place from the staying one's call outwards. If it is
    // found, that place was taken by the same or an outer call and must be the one that stays.
    // Otherwise the whole would become free when the inner call returns, with the outer one still
    // at work.
    while (call && call != joins->m_call)
        call = call->m_outer;
    if (call || !stays->m_call)
        std::swap(stays, joins);
    if (joins->m_home != 0)
        stays->m_home = joins->m_home.load();
    joins->m_keepsJoined = stays->shared_from_this();
    joins->m_joined = stays;
    if (!joins->m_call)
        joins->m_thread = kIsPart;
}

void CVWorkplace::stayHere() {
    whole().m_home = thisThread();
}

void CVWorkplace::keepUntilLeft() {
    for (CVWorkplace* place = this; place; place = place->m_joined)
        if (place->m_call)
            place->m_keepsSelf = place->shared_from_this();
}

bool CVWorkplace::Patience::waitsFor(CVWorkplace& busy) {
    constexpr std::chrono::milliseconds kPause(50), kLongest(1000);
    CVWorkplace& place = busy.whole();
    if (const uintptr_t home = place.m_home; home != 0 && home != thisThread()) {
        innermost->m_refusal = u"The report has a window, which belongs to another thread.";
        return false;
    }
    bool hasOthers = false;
    for (const CVCallIn* call = innermost; call; call = call->m_outer)
        hasOthers |= call->m_taken != nullptr;
    const uint64_t leftAt = place.m_leftAt;
    const auto now = std::chrono::steady_clock::now();
    if (std::exchange(m_leftAt, leftAt) != leftAt)
        m_since = now;
    // Patience has no limit only while the other thread is at work itself and this one holds no
    // place. Two threads that each hold what the other wants would wait forever, so here a second
    // without a new stamp is enough to refuse.
    if ((leftAt != 0 || hasOthers) && now - m_since > kLongest) {
        innermost->m_refusal = u"Another thread is at work with the report.";
        return false;
    }
    std::unique_lock lock(waiting().mutex);
    uintptr_t thread = place.m_thread;
    while (thread != 0 && thread != kIsPart && !place.m_thread.compare_exchange_weak(thread, thread | kIsWanted)) {
    }
    if (thread != 0 && thread != kIsPart)
        waiting().news.wait_for(lock, kPause);
    return true;
}
