// Somebody waits at a window for the database. While a statement runs, or waits for a lock that somebody else holds,
// the connections ask again and again whether it shall go on. Where nobody waits they ask nobody.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

class ShrDbConnection;

class ShrDbWaiting {
public:
    // For this thread, as long as the object lives. The question may let messages through, and so run any code of the
    // host; until it is answered the connection takes no other work.
    explicit ShrDbWaiting(std::function<bool()> goesOn);
    ~ShrDbWaiting();
    ShrDbWaiting(const ShrDbWaiting&) = delete;

    // False when the statement shall end.
    static bool isWanted(ShrDbConnection& busy);
    static bool isGivenUp() { return s_innermost && s_innermost->m_isGivenUp; }

    // For calls that return only with the database's answer: another thread waits in them, and `cancel` ends them.
    static void run(ShrDbConnection& busy, const std::function<void()>& call, const std::function<void()>& cancel);

private:
    class Caller;

    const std::function<bool()> m_goesOn;
    ShrDbWaiting* const m_outer;
    std::chrono::steady_clock::time_point m_nextQuestion;
    bool m_isGivenUp = false;
    std::unique_ptr<Caller> m_caller;
    static thread_local ShrDbWaiting* s_innermost;
};
