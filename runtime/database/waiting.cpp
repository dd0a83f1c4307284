#include "runtime/database/waiting.h"

#include "runtime/database/statement.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

namespace {
constexpr std::chrono::milliseconds kPause(50); // between two questions
}

thread_local ShrDbWaiting* ShrDbWaiting::s_innermost = nullptr;

// A thread that makes one call after the other: to start one for each would cost more than most statements.
class ShrDbWaiting::Caller {
public:
    void begin(const std::function<void()>& call) {
        const std::lock_guard lock(m_mutex);
        m_call = &call;
        m_news.notify_all();
    }
    bool isDoneWithin(std::chrono::milliseconds time) {
        std::unique_lock lock(m_mutex);
        return m_news.wait_for(lock, time, [&] { return !m_call; });
    }

private:
    void work(const std::stop_token& stop) {
        std::unique_lock lock(m_mutex);
        while (m_news.wait(lock, stop, [&] { return m_call != nullptr; })) {
            lock.unlock();
            (*m_call)();
            lock.lock();
            m_call = nullptr;
            m_news.notify_all();
        }
    }

    std::mutex m_mutex;
    std::condition_variable_any m_news;
    const std::function<void()>* m_call = nullptr;
    std::jthread m_thread{[this](const std::stop_token& stop) { work(stop); }};
};

ShrDbWaiting::ShrDbWaiting(std::function<bool()> goesOn)
    : m_goesOn(std::move(goesOn)), m_outer(std::exchange(s_innermost, this)) {}

ShrDbWaiting::~ShrDbWaiting() {
    s_innermost = m_outer;
}

bool ShrDbWaiting::isWanted(ShrDbConnection& busy) {
    ShrDbWaiting* const waiting = s_innermost;
    if (!waiting || waiting->m_isGivenUp || std::chrono::steady_clock::now() < waiting->m_nextQuestion)
        return !isGivenUp();
    const bool wasBusy = std::exchange(busy.isBusy, true);
    waiting->m_isGivenUp = !waiting->m_goesOn();
    busy.isBusy = wasBusy;
    waiting->m_nextQuestion = std::chrono::steady_clock::now() + kPause;
    return !waiting->m_isGivenUp;
}

void ShrDbWaiting::run(ShrDbConnection& busy, const std::function<void()>& call, const std::function<void()>& cancel) {
    ShrDbWaiting* const waiting = s_innermost;
    if (!waiting)
        return call();
    if (!waiting->m_caller)
        waiting->m_caller = std::make_unique<Caller>();
    waiting->m_caller->begin(call);
    // A cancel may come too early for the statement, so it is repeated.
    while (!waiting->m_caller->isDoneWithin(kPause))
        if (!isWanted(busy))
            cancel();
}
