// Somebody waits for the database: a user at a window, who is asked again and again whether the work shall go on, or a
// program, of which another thread may end it. Statements that run ask here, also while they wait for a lock that
// somebody else holds.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

class ShrDbConnection;

class ShrDbWaiting {
public:
    // For this thread, as long as the object lives. The question may let messages through, and so run any code of the
    // host; until it is answered the connection takes no other work. Without a question nobody is asked.
    explicit ShrDbWaiting(std::function<bool()> goesOn = nullptr);
    ~ShrDbWaiting();
    ShrDbWaiting(const ShrDbWaiting&) = delete;

    // From any thread: the statement that runs is ended, and no other one runs. Comes back when it has ended.
    void giveUp();

    // False when the statement shall end. Without a connection for a turn on one that is waited for.
    static bool isWanted(ShrDbConnection* busy);
    static bool isGivenUp();

    // For calls that return only with the database's answer: `cancel` ends them, from another thread.
    static void run(ShrDbConnection& busy, const std::function<void()>& call, const std::function<void()>& cancel);

    // Where the innermost one of the calling thread is kept. The driver module has these functions too, and must look
    // where the library does.
    using Place = ShrDbWaiting*& (*)();
    static ShrDbWaiting*& ofThread();
    static inline std::atomic<Place> place = ofThread;

private:
    class Caller;
    // The call that a thread is in, as other threads see it.
    struct Running {
        std::mutex mutex;
        std::condition_variable hasEnded;
        const std::function<void()>* cancel = nullptr; // null between two calls
        unsigned number = 0;
    };
    static ShrDbWaiting* withQuestion();

    const std::function<bool()> m_goesOn;
    ShrDbWaiting* const m_outer;
    const std::shared_ptr<Running> m_running; // one for each thread
    std::chrono::steady_clock::time_point m_nextQuestion;
    std::atomic<bool> m_isGivenUp = false;
    std::unique_ptr<Caller> m_caller;
};
