// Work that goes on in a thread of its own, one step after the other, while whoever orders it does something else.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

class CVSteps {
public:
    using Step = std::function<bool()>; // false when it fails: none comes after it

    CVSteps() = default;
    ~CVSteps() { end(); }
    CVSteps(const CVSteps&) = delete;

    // Waits when too much is waiting already. False once a step has failed.
    bool add(Step step);
    // Waits for all. False when one of them has failed.
    bool finish();
    void end(); // what has not begun is left out

private:
    void run();

    std::mutex m_mutex;
    std::condition_variable m_news;
    std::deque<Step> m_waiting; // the first one may be running
    bool m_hasFailed = false, m_isEnding = false;
    std::thread m_thread; // since the first step
};
