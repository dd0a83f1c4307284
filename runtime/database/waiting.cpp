#include "runtime/database/waiting.h"

#include "runtime/database/statement.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

namespace {
constexpr std::chrono::milliseconds kPause(50); // between two questions
}

ShrDbWaiting*& ShrDbWaiting::ofThread() {
    thread_local ShrDbWaiting* innermost = nullptr;
    return innermost;
}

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
    : m_goesOn(std::move(goesOn)), m_outer(std::exchange(place.load()(), this)),
      m_running(m_outer ? m_outer->m_running : std::make_shared<Running>()) {}

ShrDbWaiting::~ShrDbWaiting() {
    place.load()() = m_outer;
}

void ShrDbWaiting::giveUp() {
    m_isGivenUp = true;
    std::unique_lock lock(m_running->mutex);
    const auto hasEnded = [&, number = m_running->number] { return !m_running->cancel || m_running->number != number; };
    // A cancel may come too early for the statement, so it is repeated.
    while (!hasEnded()) {
        (*m_running->cancel)();
        m_running->hasEnded.wait_for(lock, kPause, hasEnded);
    }
}

bool ShrDbWaiting::isGivenUp() {
    for (const ShrDbWaiting* waiting = place.load()(); waiting; waiting = waiting->m_outer)
        if (waiting->m_isGivenUp)
            return true;
    return false;
}

ShrDbWaiting* ShrDbWaiting::withQuestion() {
    ShrDbWaiting* waiting = place.load()();
    while (waiting && !waiting->m_goesOn)
        waiting = waiting->m_outer;
    return waiting;
}

bool ShrDbWaiting::isWanted(ShrDbConnection* busy) {
    ShrDbWaiting* const waiting = withQuestion();
    if (!waiting || isGivenUp() || std::chrono::steady_clock::now() < waiting->m_nextQuestion)
        return !isGivenUp();
    const bool wasBusy = busy && std::exchange(busy->isBusy, true);
    if (!waiting->m_goesOn())
        waiting->m_isGivenUp = true;
    if (busy)
        busy->isBusy = wasBusy;
    waiting->m_nextQuestion = std::chrono::steady_clock::now() + kPause;
    return !isGivenUp();
}

void ShrDbWaiting::run(ShrDbConnection& busy, const std::function<void()>& call, const std::function<void()>& cancel) {
    ShrDbWaiting* const innermost = place.load()();
    if (!innermost)
        return call();
    ShrDbWaiting* const waiting = withQuestion();
    if (!waiting) {
        Running& running = *innermost->m_running;
        const auto show = [&](const std::function<void()>* shown) {
            const std::lock_guard lock(running.mutex);
            running.cancel = isGivenUp() ? nullptr : shown;
            ++running.number;
            running.hasEnded.notify_all();
            return running.cancel != nullptr;
        };
        if (show(&cancel))
            call();
        show(nullptr);
        return;
    }
    if (!waiting->m_caller)
        waiting->m_caller = std::make_unique<Caller>();
    waiting->m_caller->begin(call);
    while (!waiting->m_caller->isDoneWithin(kPause))
        if (!isWanted(&busy))
            cancel();
}
