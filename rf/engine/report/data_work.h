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
    // Before what cannot be taken back: whoever would end the report's work now comes too late, and hears so. False
    // when somebody has ended it already.
    static bool settle(RFInstance& instance);

    // The same for a part that other work of the report may need whole: there it goes on, and the other work ends
    // later.
    void goOn() const;   // throws RFGivenUp
    void finish() const; // the last look: throws it too, and nobody ends the work from now on

    // More rows can be had on demand.
    void leaveRows(const std::shared_ptr<RFRetrieveBase>& rows);

    // Ends what another thread does for the report, or the rows that it left: whether there was any such thing. Nothing
    // when this thread does that, or left them; then the report may be asked itself. It may be gone already.
    static std::optional<bool> endElsewhere(const RFInstance* instance);

    // The report works with its host's transaction from now on, or with none. Whoever ends what runs there ends the
    // report's work, too.
    static void shareTurns(RFInstance& instance, std::shared_ptr<ShrDbTurns> turns);
    static bool endAllWith(const ShrDbTurns& turns);

private:
    struct Seen;
    const std::shared_ptr<Seen> m_seen;
    const ShrReasonScope m_call;
    ShrDbWaiting m_waiting;
    bool m_isOutermost = false;
};

// Many small steps of such work, which cost more than a look at whether it was ended.
class RFWorkSteps {
public:
    explicit RFWorkSteps(const RFDataWork* work) : m_work(work) {} // null for work that nobody ends
    void next() {
        constexpr unsigned kBetweenLooks = 4096;
        if (++m_steps % kBetweenLooks == 0 && m_work)
            m_work->goOn();
    }

private:
    const RFDataWork* const m_work;
    unsigned m_steps = 0;
};
