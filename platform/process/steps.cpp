/*
 * Steps wait in one queue, and a thread runs them in order; finish runs them itself when no thread
 * was started. One mutex guards the queue and the flags, and one condition serves both sides: the
 * thread waits for work, the callers for room or for the end. What a step throws is kept by
 * runNext and thrown again by goesOn in the caller's thread.
 */
#include "platform/process/steps.h"

#include <utility>

namespace {
// Waking a thread takes about as long as a short step, so the thread is woken for several steps at a time.
constexpr std::size_t kMostWaiting = 16, kPortion = 4;
} // namespace

bool CVSteps::add(Step step) {
    std::unique_lock lock(m_mutex);
    // The first step only waits here; the second finds it in the queue and starts the thread.
    if (!m_thread.joinable() && !m_waiting.empty())
        m_thread = std::thread([this] { run(); });
    m_news.wait(lock, [this] { return m_waiting.size() < kMostWaiting || m_hasFailed; });
    if (!m_hasFailed)
        m_waiting.push_back(std::move(step));
    if (m_waiting.size() == kPortion)
        m_news.notify_all();
    return goesOn();
}

bool CVSteps::finish(Step step) {
    std::unique_lock lock(m_mutex);
    if (m_hasFailed)
        return goesOn();
    m_waiting.push_back(std::move(step));
    m_isFinishing = true;
    m_news.notify_all();
    if (!m_thread.joinable())
        while (!m_waiting.empty() && runNext(lock)) {
        }
    m_news.wait(lock, [this] { return m_waiting.empty() || m_hasFailed; });
    return goesOn();
}

void CVSteps::end() {
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_news.notify_all();
    if (m_thread.joinable())
        m_thread.join();
}

bool CVSteps::goesOn() {
    // Taken out as it is thrown, so later calls just return false.
    if (m_thrown)
        std::rethrow_exception(std::exchange(m_thrown, nullptr));
    return !m_hasFailed;
}

void CVSteps::run() {
    std::unique_lock lock(m_mutex);
    do {
        if (m_waiting.empty())
            m_news.wait(lock, [this] {
                return m_waiting.size() >= kPortion || (m_isFinishing && !m_waiting.empty()) || m_isEnding;
            });
    } while (!m_isEnding && runNext(lock));
}

bool CVSteps::runNext(std::unique_lock<std::mutex>& lock) {
    // The emptied entry stays in the queue while the step runs: an empty queue thus means that all
    // is done, not merely begun.
    const Step step = std::move(m_waiting.front());
    lock.unlock();
    bool isDone = false;
    std::exception_ptr thrown; // would end the whole program here
    try {
        isDone = step();
    } catch (...) {
        thrown = std::current_exception();
    }
    lock.lock();
    m_thrown = thrown;
    m_hasFailed = !isDone;
    m_waiting.pop_front();
    if (m_waiting.empty() || m_waiting.size() == kMostWaiting / 2 || m_hasFailed)
        m_news.notify_all();
    return isDone;
}
