// Work that goes on in a thread of its own, one step after the other, while whoever orders it does something else.
#pragma once

#include <condition_variable>
#include <deque>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>

class CVSteps {
public:
    using Step = std::function<bool()>; // false when it fails: none comes after it

    CVSteps() = default;
    ~CVSteps() { end(); }
    CVSteps(const CVSteps&) = delete;

    // Waits when too much is waiting already. False once a step has failed; what one has thrown comes out here.
    bool add(Step step);
    // The last one, and waits for all. Where there were but two, they are done here: a thread would cost more.
    bool finish(Step step);
    void end(); // what has not begun is left out

private:
    void run();
    bool runNext(std::unique_lock<std::mutex>&);
    bool goesOn();

    std::mutex m_mutex;
    std::condition_variable m_news;
    std::deque<Step> m_waiting; // the first one may be running
    bool m_hasFailed = false, m_isFinishing = false, m_isEnding = false;
    std::exception_ptr m_thrown;
    std::thread m_thread; // since the second step
};
