#include "runtime/database/waiting.h"

#include "platform/process/stuck_thread.h"
#include "runtime/database/statement.h"

#include <condition_variable>
#include <thread>
#include <unistd.h>
#include <utility>

namespace {

constexpr std::chrono::milliseconds kPause(50); // between two questions
// A second cancel that comes sooner can hit what the driver does because of the first: it takes the failed statement
// back, and without that the server refuses the rest of the transaction.
constexpr std::chrono::milliseconds kToTakeBack(500);

bool isStoppedWithin(const std::stop_token& stop, std::chrono::milliseconds time) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any never;
    never.wait_for(lock, stop, time, [] { return false; });
    return stop.stop_requested();
}

pid_t ownThread() {
    thread_local const pid_t number = gettid();
    return number;
}

} // namespace

ShrDbWaiting*& ShrDbWaiting::ofThread() {
    thread_local ShrDbWaiting* innermost = nullptr;
    return innermost;
}

// Only one thread at a time changes the mark.
ShrDbServerCall::ShrDbServerCall()
    : m_call(ShrDbWaiting::place.load()() ? &ShrDbWaiting::place.load()()->m_running->call : nullptr),
      m_outer(m_call ? m_call->thread.load(std::memory_order_relaxed) : 0) {
    if (m_call)
        m_call->enter(ownThread());
}

ShrDbServerCall::~ShrDbServerCall() {
    if (m_call)
        m_call->enter(m_outer);
}

ShrDbSettling::ShrDbSettling()
    : m_isOn(ShrDbWaiting::place.load()() ? &ShrDbWaiting::place.load()()->m_running->isSettling : nullptr) {
    if (m_isOn)
        *m_isOn = true;
}

ShrDbSettling::~ShrDbSettling() {
    if (m_isOn)
        *m_isOn = false;
}

// A thread that makes one call after the other: to start one for each would cost more than most statements.
class ShrDbWaiting::Caller {
public:
    explicit Caller(ShrDbWaiting& waiting) : m_waiting(waiting) {}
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
        place.load()() = &m_waiting;
        std::unique_lock lock(m_mutex);
        while (m_news.wait(lock, stop, [&] { return m_call != nullptr; })) {
            lock.unlock();
            (*m_call)();
            lock.lock();
            m_call = nullptr;
            m_news.notify_all();
        }
    }

    ShrDbWaiting& m_waiting;
    std::mutex m_mutex;
    std::condition_variable_any m_news;
    const std::function<void()>* m_call = nullptr;
    std::jthread m_thread{[this](const std::stop_token& stop) { work(stop); }};
};

// Sees to it that given-up work comes to its end, whatever its servers do. It asks them, which may take as long as the
// work itself; so somebody else looks at both, and cuts the connections on which nobody answers.
class ShrDbWaiting::Ending {
public:
    Ending(std::shared_ptr<Running> running, std::chrono::seconds toHear)
        : m_running(std::move(running)), m_toHear(toHear) {}

private:
    void ask(const std::stop_token& stop) {
        bool isHeard = false;
        do { // again and again: it may come too early for the statement
            isHeard = false;
            const std::lock_guard lock(m_running->mutex);
            if (!m_running->cancel)
                continue;
            const uint32_t asked = m_running->call.number;
            const auto begin = std::chrono::steady_clock::now();
            m_asked = asked;
            m_question.enter(ownThread());
            isHeard = (*m_running->cancel)(); // a driver says yes even if its connection was cut, or nothing runs on it
            m_question.enter(0);
            m_heard = isHeard && std::chrono::steady_clock::now() - begin < m_toHear ? asked : 0;
        } while (!isStoppedWithin(stop, isHeard ? kToTakeBack : kPause));
    }

    void cut(const std::stop_token& stop) {
        constexpr std::chrono::seconds kToEnd(5);      // once the server has been asked
        constexpr std::chrono::seconds kForNothing(1); // the same question, when what it would end is over
        struct Watched {
            const ServerCall* call;
            uint32_t number;
            std::chrono::steady_clock::time_point since = std::chrono::steady_clock::now();
        };
        Watched all[] = {{&m_running->call, m_running->call.number}, {&m_question, 0}};
        while (!isStoppedWithin(stop, kPause))
            for (Watched& watched : all) {
                const uint32_t number = watched.call->number;
                const pid_t thread = watched.call->thread;
                const auto now = std::chrono::steady_clock::now();
                const bool isQuestion = watched.call == &m_question;
                const bool isOver = m_running->call.thread == 0 || m_running->call.number != m_asked;
                const std::chrono::seconds patience = !isQuestion && number == m_heard ? kToEnd
                                                      : isQuestion && isOver           ? kForNothing
                                                                                       : m_toHear;
                if (thread == 0 || number != watched.number)
                    watched = {watched.call, number, now};
                else if (now - watched.since > patience)
                    cvCutConnectionOf(thread);
            }
    }

    const std::shared_ptr<Running> m_running;
    const std::chrono::seconds m_toHear;
    ServerCall m_question;
    std::atomic<uint32_t> m_asked = 0; // the call that the question is about
    std::atomic<uint32_t> m_heard = 0; // the one that the server has been asked to end
    std::jthread m_cuts{[this](const std::stop_token& stop) { cut(stop); }}; // ends last
    std::jthread m_asks{[this](const std::stop_token& stop) { ask(stop); }};
};

ShrDbWaiting::ShrDbWaiting(std::function<bool()> goesOn)
    : m_goesOn(std::move(goesOn)), m_outer(std::exchange(place.load()(), this)),
      m_running(m_outer ? m_outer->m_running : std::make_shared<Running>()) {}

ShrDbWaiting::~ShrDbWaiting() {
    place.load()() = m_outer;
}

void ShrDbWaiting::giveUp() {
    m_isGivenUp = true;
    hurry(std::chrono::seconds(1));
}

void ShrDbWaiting::hurry(std::chrono::seconds toHear) {
    try {
        std::call_once(m_ends, [&] { m_ending = std::make_unique<Ending>(m_running, toHear); });
    } catch (const std::exception&) {
        // Memory or threads have run out, and nobody can hurry the server: its own answer is waited for.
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
    if (waiting && !isGivenUp() && std::chrono::steady_clock::now() >= waiting->m_nextQuestion && !waiting->ask(busy))
        waiting->m_isGivenUp = true;
    return !isGivenUp();
}

bool ShrDbWaiting::ask(ShrDbConnection* busy) {
    const bool wasBusy = busy && std::exchange(busy->isBusy, true);
    const bool goesOn = m_goesOn();
    if (busy)
        busy->isBusy = wasBusy;
    m_nextQuestion = std::chrono::steady_clock::now() + kPause;
    return goesOn;
}

// Shows other threads how to cancel the call, and only then asks whether the work is given up: a cancel in between
// would find nothing to end.
bool ShrDbWaiting::show(const std::function<bool()>* cancel) {
    const std::lock_guard lock(m_running->mutex);
    m_running->cancel = cancel;
    return !isGivenUp();
}

void ShrDbWaiting::run(ShrDbConnection& busy, const std::function<void()>& call, const std::function<bool()>& cancel) {
    ShrDbWaiting* const innermost = place.load()();
    if (!innermost)
        return call();
    const std::function<bool()>* const outer = innermost->m_running->cancel; // a question may begin other work
    ShrDbWaiting* const waiting = withQuestion();
    if (innermost->show(&cancel))
        waiting ? waiting->askDuring(busy, call) : call();
    innermost->show(outer);
}

void ShrDbWaiting::finish(ShrDbConnection& busy, const std::function<void()>& call) {
    ShrDbWaiting* const waiting = withQuestion();
    waiting ? waiting->askDuring(busy, call) : call();
}

void ShrDbWaiting::askDuring(ShrDbConnection& busy, const std::function<void()>& call) {
    if (m_isAsking) // by somebody who was let through meanwhile
        return call();
    m_isAsking = true;
    if (!m_caller)
        m_caller = std::make_unique<Caller>(*this);
    const pid_t ours = m_running->call.thread.exchange(0); // this thread talks to the user now
    m_caller->begin(call);
    while (!m_caller->isDoneWithin(kPause))
        if (isGivenUp() || !ask(&busy))
            m_running->isSettling ? hurry() : giveUp();
    m_running->call.thread = ours;
    m_isAsking = false;
}
