// Work for later, on the thread that runs the windows.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

class QTimer;

// Runs after what is being done now, before users are heard again.
void cvPost(std::function<void()> work);

// Its work may destroy the timer.
class CVTimer {
public:
    explicit CVTimer(std::function<void()> work) : m_work(std::move(work)) {}
    ~CVTimer();
    CVTimer(const CVTimer&) = delete;

    void startOnce(std::chrono::milliseconds delay) { start(delay, true); }
    void startRepeating(std::chrono::milliseconds interval) { start(interval, false); }
    void stop();
    bool isRunning() const;

private:
    void start(std::chrono::milliseconds, bool isOnce);

    std::function<void()> m_work;
    QTimer* m_timer = nullptr; // from its first start on
};
