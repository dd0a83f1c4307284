// Somebody waits for the database: a user at a window, who is asked again and again whether the work shall go on, or a
// program, of which another thread may end it. Statements that run ask here, also while they wait for a lock that
// somebody else holds.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <sys/types.h>
#include <utility>

class ShrDbConnection;

class ShrDbWaiting {
public:
    // For this thread, as long as the object lives. The question may let messages through, and so run any code of the
    // host; until it is answered the connection takes no other work. Without a question nobody is asked.
    explicit ShrDbWaiting(std::function<bool()> goesOn = nullptr);
    ~ShrDbWaiting();
    ShrDbWaiting(const ShrDbWaiting&) = delete;

    // From any thread, which does not wait for it: the statement that runs is ended, and no other one runs. A server
    // that does not react loses the connection.
    void giveUp();
    // The same for a commit that runs, which is not given up: it goes on as long as the server may still answer.
    void hurry(std::chrono::seconds toHear = std::chrono::seconds(10));

    // False when the statement shall end. `busy` is null while the thread waits for its turn.
    static bool isWanted(ShrDbConnection* busy);
    static bool isGivenUp();

    // For calls that return only with the database's answer: `cancel` asks the server to end them, from another thread.
    // It is false when the server has not heard that.
    static void run(ShrDbConnection& busy, const std::function<void()>& call, const std::function<bool()>& cancel);
    // For those that are made even if the work is given up: they log in, end what was begun, or leave the server.
    static void finish(ShrDbConnection& busy, const std::function<void()>& call);

    // Where the innermost one of the calling thread is kept. The driver module has these functions too, and must look
    // where the library does.
    using Place = ShrDbWaiting*& (*)();
    static ShrDbWaiting*& ofThread();
    static inline std::atomic<Place> place = ofThread;

private:
    friend class ShrDbServerCall;
    friend class ShrDbSettling;
    class Caller;
    class Ending;

    // The call to a server that some thread is in.
    struct ServerCall {
        std::atomic<pid_t> thread = 0;    // none between two of them
        std::atomic<uint32_t> number = 0; // grows with each

        void enter(pid_t newThread) {
            number.store(number.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
            thread.store(newThread, std::memory_order_release);
        }
    };
    // What a thread does, for other threads that may end it.
    struct Running {
        std::mutex mutex;
        const std::function<bool()>* cancel = nullptr; // null between two statements
        ServerCall call;
        bool isSettling = false; // of interest to the thread itself
    };
    static ShrDbWaiting* withQuestion();
    bool show(const std::function<bool()>* cancel);
    bool ask(ShrDbConnection* busy);
    void askDuring(ShrDbConnection& busy, const std::function<void()>& call);

    const std::function<bool()> m_goesOn;
    bool m_isAsking = false;
    ShrDbWaiting* const m_outer;
    const std::shared_ptr<Running> m_running; // one for each thread
    std::chrono::steady_clock::time_point m_nextQuestion;
    std::atomic<bool> m_isGivenUp = false;
    std::unique_ptr<Caller> m_caller;
    std::once_flag m_ends;
    std::unique_ptr<Ending> m_ending;
};

// While it lives, this thread leaves a server: it closes what was open there. One that does not answer is not waited
// for.
class ShrDbParting {
public:
    ShrDbParting() { m_waiting.giveUp(); }

private:
    // Work further out waits on as before when this is over.
    struct Alone {
        ShrDbWaiting* const outer = std::exchange(ShrDbWaiting::place.load()(), nullptr);
        Alone() = default;
        ~Alone() { ShrDbWaiting::place.load()() = outer; }
        Alone(const Alone&) = delete;
    };
    const Alone m_alone;
    ShrDbWaiting m_waiting;
};

// While it lives, this thread commits. A user who has had enough cannot end that, but the server has to hurry.
class ShrDbSettling {
public:
    ShrDbSettling();
    ~ShrDbSettling();
    ShrDbSettling(const ShrDbSettling&) = delete;

private:
    bool* const m_isOn;
};

// While it lives, this thread is in code that talks to a server and to nobody else. Whoever gives the work up need not
// wait for the answer.
class ShrDbServerCall {
public:
    ShrDbServerCall();
    ~ShrDbServerCall();
    ShrDbServerCall(const ShrDbServerCall&) = delete;

private:
    ShrDbWaiting::ServerCall* const m_call;
    const pid_t m_outer;
};
