// Work of a report that may take long, as other threads see it: with its source, with files, or with many rows. They
// may end it, and touch nothing else of the report.
#pragma once

#include "runtime/database/waiting.h"
#include "runtime/reason.h"

#include <exception>
#include <memory>
#include <optional>

class RFRetrieveBase;
struct RFInstance;
struct ShrDbTurns;

// Another thread has ended the work: thrown where that has many steps.
struct RFGivenUp : std::exception {};

class RFDataWork {
public:
    enum class Kind { begins, fetchesMore, leavesSource };
    explicit RFDataWork(RFInstance& instance, Kind kind = Kind::begins);
    ~RFDataWork();
    RFDataWork(const RFDataWork&) = delete;

    static bool isGivenUp() { return ShrDbWaiting::isGivenUp(); }
    static void stopIfGivenUp(); // throws RFGivenUp
    // To be called before something that cannot be taken back. Who tries to end the report's work from now on is told
    // that it is too late. False when somebody has ended it already.
    static bool settle(RFInstance& instance);

    // For work that may be part of other work of the report, which may need it whole: these two do nothing there.
    void goOn() const;   // throws RFGivenUp
    void finish() const; // throws RFGivenUp a last time; nobody can end the work from now on

    // Keeps the retrieve from which more rows can be had on demand, so that other threads can end it.
    void leaveRows(const std::shared_ptr<RFRetrieveBase>& rows);

    // Ends the work that another thread does for the report, or the retrieve that it left open. False when there was
    // neither. Nothing when they are this thread's own: then the report itself may be asked. The report may have ended
    // already.
    static std::optional<bool> endElsewhere(const RFInstance* instance);

    static bool isCommitting(const RFInstance* instance); // or does something else that cannot be taken back

    // The report works with its host's transaction from now on, or with none. Ending what runs in that transaction ends
    // the report's work, too.
    static void shareTurns(RFInstance& instance, std::shared_ptr<ShrDbTurns> turns);
    static bool endAllWith(const ShrDbTurns& turns);

private:
    struct Seen;
    const std::shared_ptr<Seen> m_seen;
    const ShrReasonScope m_call;
    ShrDbWaiting m_waiting;
    bool m_isOutermost = false;
};

// For work of many small steps. Looking whether it was ended costs more than a step, so that is done only now and then.
class RFWorkSteps {
public:
    explicit RFWorkSteps(const RFDataWork* work) : m_work(work) {} // null for work that nobody ends
    void next() {
        constexpr unsigned kBetweenLooks = 16;
        if (++m_steps % kBetweenLooks == 0 && m_work)
            m_work->goOn();
    }

private:
    const RFDataWork* const m_work;
    unsigned m_steps = 0;
};
