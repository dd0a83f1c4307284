/*
 * Lets one thread end the database work that another thread does for a report. Each report has a
 * shared record, listed under its address while the report lives; a work object enters its thread
 * and its wait there when it starts and takes the wait out when it ends. Another thread finds the
 * record by address and either gives up the running wait or marks rows left for later as unwanted.
 * The next work on the report picks up that mark.
 */
#include "rf/data/data_work.h"

#include "rf/engine/report/instance.h"
#include "runtime/database/statement.h"

#include <mutex>
#include <thread>
#include <unordered_map>
#include <utility>

struct RFDataWork::Seen {
    std::mutex mutex;
    std::thread::id thread; // that works, or did last
    ShrDbWaiting* running = nullptr;
    // isUnwanted is a wish left by another thread while nothing ran; the next work consumes it.
    bool hasMoreRows = false, isUnwanted = false;

    struct All {
        std::mutex mutex;
        std::unordered_map<const RFInstance*, std::shared_ptr<Seen>> works;
    };
    static All& all() {
        static All& theAll = *new All; // reports may outlive the end of the program
        return theAll;
    }

    // As long as the report lives.
    struct Entry {
        explicit Entry(const RFInstance& instance) : report(&instance) {
            const std::lock_guard lock(all().mutex);
            all().works[report] = seen;
        }
        ~Entry() {
            const std::lock_guard lock(all().mutex);
            all().works.erase(report);
        }
        Entry(const Entry&) = delete;

        const RFInstance* const report;
        const std::shared_ptr<Seen> seen = std::make_shared<Seen>();
    };
};

RFDataWork::RFDataWork(RFInstance& report, Kind kind) : m_seen(report.states.of<Seen::Entry>(report).seen) {
    const std::lock_guard lock(m_seen->mutex);
    m_seen->thread = std::this_thread::get_id();
    m_seen->hasMoreRows = false;
    // Work can start inside other work on the same report. Only the outermost enters its wait and
    // removes it, so an inner one that ends does not hide the outer one.
    m_isOutermost = !m_seen->running;
    if (m_isOutermost)
        m_seen->running = &m_waiting;
    // The mark is cleared for both kinds, but it ends only a fetch of further rows. A new retrieve
    // is not stopped by a wish that was meant for the rows of the old one.
    if (std::exchange(m_seen->isUnwanted, false) && kind == Kind::fetchesMore)
        m_waiting.giveUp();
}

RFDataWork::~RFDataWork() {
    const std::lock_guard lock(m_seen->mutex);
    if (m_isOutermost)
        m_seen->running = nullptr;
    if (!ShrDbWaiting::isGivenUp())
        return;
    // Whoever ended it was told so, and this thread hears the same, also when rows had come.
    m_call.explain(ShrDbOutcome::kGivenUpText);
    m_call.fail({});
}

void RFDataWork::leaveRows() {
    const std::lock_guard lock(m_seen->mutex);
    m_seen->hasMoreRows = true;
}

// The address serves only as a key and is never followed, so the report may be gone. The shared
// pointer keeps the record alive after the lock on the list is released.
std::optional<bool> RFDataWork::endElsewhere(const RFInstance* report) {
    std::shared_ptr<Seen> seen;
    {
        const std::lock_guard lock(Seen::all().mutex);
        const auto found = Seen::all().works.find(report);
        if (found == Seen::all().works.end())
            return std::nullopt;
        seen = found->second;
    }
    const std::lock_guard lock(seen->mutex);
    if (seen->thread == std::this_thread::get_id())
        return std::nullopt;
    // The lock is held during giveUp, because the destructor of the work needs it to take its wait
    // out of the record; the wait cannot vanish meanwhile.
    if (seen->running)
        seen->running->giveUp();
    else
        seen->isUnwanted = seen->hasMoreRows;
    // True when work was running or rows had been left, false when the other thread had finished
    // with no rows outstanding.
    return seen->running || seen->isUnwanted;
}
