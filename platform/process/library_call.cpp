#include "platform/process/library_call.h"

#include "platform/process/forks.h"

#include <condition_variable>
#include <malloc.h>
#include <utility>

namespace {

thread_local CVLibraryCall* innermost = nullptr;

// Marks beside the number of a thread, which is an address.
constexpr uintptr_t kIsWanted = 1, kIsPart = 2;

uintptr_t numberOf(const CVThread& thread) {
    return reinterpret_cast<uintptr_t>(&thread);
}

// Threads are never freed: who waits may look at one that has ended.
struct EndedThreads {
    std::mutex mutex;
    std::vector<CVThread*> all;
};

EndedThreads& endedThreads() {
    static EndedThreads& theEndedThreads = *new EndedThreads;
    return theEndedThreads;
}

CVThread* newThread() {
    const std::lock_guard lock(endedThreads().mutex);
    std::vector<CVThread*>& ended = endedThreads().all;
    if (ended.empty())
        return new CVThread;
    CVThread* const thread = ended.back();
    ended.pop_back();
    return thread;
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

CVThread& CVThread::current() {
    thread_local CVThread* thread = nullptr;
    if (thread)
        return *thread;
    struct Return {
        ~Return() {
            const std::lock_guard lock(endedThreads().mutex);
            endedThreads().all.push_back(std::exchange(thread, nullptr));
        }
    };
    thread = newThread();
    thread_local const Return atItsEnd;
    return *thread;
}

bool CVPatience::mayGoOn(const CVThread& holder, uint64_t takenAt, bool hasOthers) {
    constexpr std::chrono::seconds kLongest(1);
    const uint64_t out = holder.isOut;
    const auto now = std::chrono::steady_clock::now();
    if (std::exchange(m_out, out) != out)
        m_since = now;
    return (out <= takenAt && !hasOthers) || now - m_since <= kLongest;
}

CVLibraryCall::CVLibraryCall() : m_outer(std::exchange(innermost, this)) {
    if (comesFromHost())
        CVForks::enter();
}

CVLibraryCall::~CVLibraryCall() {
    letGo();
    while (m_taken)
        std::exchange(m_taken, m_taken->m_next)->leave();
    innermost = m_outer;
    if (comesFromHost())
        CVForks::leave();
}

bool CVLibraryCall::comesFromHost() const {
    return !m_outer || m_outer->m_leftAt != 0;
}

uint64_t CVLibraryCall::moment() {
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

void CVLibraryCall::hold(std::shared_ptr<void> ended, uint64_t born) {
    CVLibraryCall* call = innermost;
    if (!call)
        return;
    while (call->m_outer && (call->m_outer->m_leftAt == 0 || born < call->m_outer->m_leftAt))
        call = call->m_outer;
    call->m_held.push_back(std::move(ended));
}

// The system's allocator keeps what was freed, for each thread by itself: a service would be left with the memory of
// every large report that it ever made.
static void giveBackMemory() {
    constexpr size_t kMuch = 32 << 20;
    if (mallinfo2().fordblks > kMuch)
        malloc_trim(0);
}

// In the order in which they ended. Any of them may end others as it goes.
void CVLibraryCall::letGo() {
    if (m_held.empty())
        return;
    for (size_t i = 0; i < m_held.size(); ++i)
        std::exchange(m_held[i], nullptr);
    m_held.clear();
    giveBackMemory();
}

std::u16string_view CVLibraryCall::refusal() {
    const CVLibraryCall* call = innermost;
    while (call && call->m_refusal.empty())
        call = call->m_outer && call->m_outer->m_leftAt == 0 ? call->m_outer : nullptr;
    return call ? call->m_refusal : std::u16string_view();
}

CVHostCallback::CVHostCallback() : m_from(innermost) {
    if (!m_from)
        return;
    m_before = std::exchange(m_from->m_leftAt, CVLibraryCall::moment());
    if (m_before == 0)
        CVForks::leave();
    CVThread& thread = CVThread::current();
    m_outBefore = thread.isOut.exchange(++thread.callsOut);
}

CVHostCallback::~CVHostCallback() {
    if (!m_from)
        return;
    if (m_before == 0)
        CVForks::enter();
    m_from->m_leftAt = m_before;
    CVThread::current().isOut = m_outBefore;
}

CVWorkplace& CVWorkplace::whole() {
    CVWorkplace* place = this;
    while (CVWorkplace* joined = place->m_joined)
        place = joined;
    return *place;
}

bool CVWorkplace::take() {
    CVLibraryCall* const call = innermost;
    if (!call)
        return true;
    const CVThread& self = CVThread::current();
    const uintptr_t number = numberOf(self);
    for (CVWorkplace* place = this;;) {
        uintptr_t thread = place->m_thread.load(std::memory_order_relaxed);
        if ((thread & ~kIsWanted) == number)
            return true;
        if (thread == kIsPart) {
            place = place->m_joined;
            continue;
        }
        const uintptr_t home = place->m_home.load(std::memory_order_relaxed);
        if (thread != 0 || (home != 0 && home != number))
            return false;
        if (!place->m_thread.compare_exchange_strong(thread, number, std::memory_order_acquire))
            continue;
        place->m_takenAt.store(self.callsOut, std::memory_order_relaxed);
        place->m_call = call;
        place->m_next = std::exchange(call->m_taken, place);
        return true;
    }
}

// Another thread may take it and end it as soon as it is free. One that begins to wait between the two looks at the
// mark is not told, and looks again by itself: every call would pay for more.
void CVWorkplace::leave() {
    const std::shared_ptr<CVWorkplace> self = std::move(m_keepsSelf);
    m_call = nullptr;
    const uintptr_t free = m_joined.load(std::memory_order_relaxed) ? kIsPart : 0;
    const bool isWanted = (m_thread.load(std::memory_order_relaxed) & kIsWanted) != 0;
    m_thread.store(free, std::memory_order_release);
    if (!isWanted)
        return;
    const std::lock_guard lock(waiting().mutex);
    waiting().news.notify_all();
}

void CVWorkplace::join(CVWorkplace& other) {
    CVWorkplace *stays = &whole(), *joins = &other.whole();
    if (stays == joins)
        return;
    // The one that was taken first is left last.
    const CVLibraryCall* call = joins->m_call ? stays->m_call : nullptr;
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
    whole().m_home = numberOf(CVThread::current());
}

void CVWorkplace::keepUntilLeft() {
    for (CVWorkplace* place = this; place; place = place->m_joined)
        if (place->m_call)
            place->m_keepsSelf = place->shared_from_this();
}

bool CVWorkplace::wait(CVPatience& patience) {
    constexpr std::chrono::milliseconds kPause(5); // between two looks
    CVWorkplace& place = whole();
    if (const uintptr_t home = place.m_home; home != 0 && home != numberOf(CVThread::current())) {
        innermost->m_refusal = u"The report has a window, which belongs to another thread.";
        return false;
    }
    bool hasOthers = false;
    for (const CVLibraryCall* call = innermost; call; call = call->m_outer)
        hasOthers |= call->m_taken != nullptr;
    std::unique_lock lock(waiting().mutex);
    uintptr_t thread = place.m_thread;
    while (thread != 0 && thread != kIsPart && !place.m_thread.compare_exchange_weak(thread, thread | kIsWanted)) {
    }
    if (thread == 0 || thread == kIsPart)
        return true;
    if (!patience.mayGoOn(*reinterpret_cast<const CVThread*>(thread & ~kIsWanted), place.m_takenAt, hasOthers)) {
        innermost->m_refusal = u"Another thread is at work with the report.";
        return false;
    }
    waiting().news.wait_for(lock, kPause);
    return true;
}
