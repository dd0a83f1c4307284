#include "rf/engine/report/data_work.h"

#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/statement.h"

#include <mutex>
#include <thread>
#include <unordered_map>
#include <unordered_set>
#include <utility>

struct RFDataWork::Seen {
    std::mutex mutex;
    std::thread::id thread; // the thread that does the work, or did it last
    ShrDbWaiting *running = nullptr, *settled = nullptr;
    std::weak_ptr<RFRetrieveBase> rows; // the retrieve from which more rows can be had on demand
    bool isUnwanted = false;
    std::shared_ptr<ShrDbTurns> turns; // of the host's transaction

    std::optional<bool> end();

    struct All {
        std::mutex mutex;
        std::unordered_map<const RFInstance*, std::shared_ptr<Seen>> works;
    };
    static All& all() {
        static All& theAll = *new All; // reports may outlive the end of the program
        return theAll;
    }

    static std::shared_ptr<Seen> find(const RFInstance* instance) {
        const std::lock_guard lock(all().mutex);
        const auto found = all().works.find(instance);
        return found == all().works.end() ? nullptr : found->second;
    }

    // Removes the report from `works` when it ends.
    struct Entry {
        explicit Entry(const RFInstance& instance) : instance(&instance) {}
        ~Entry() {
            const std::lock_guard lock(all().mutex);
            all().works.erase(instance);
        }
        Entry(const Entry&) = delete;

        const RFInstance* const instance;
        const std::shared_ptr<Seen> own = std::make_shared<Seen>();
    };

    // The work can be ended by any of the reports that show these rows.
    static std::shared_ptr<Seen> of(RFInstance& instance) {
        const std::shared_ptr<Seen> seen = instance.states.of<Entry>(instance).own;
        for (const RFColumnTable* table : instance.columns->rows().reports()) {
            table->instance.states.of<Entry>(table->instance);
            const std::lock_guard lock(all().mutex);
            all().works[&table->instance] = seen;
        }
        return seen;
    }
};

RFDataWork::RFDataWork(RFInstance& instance, Kind kind) : m_seen(Seen::of(instance)) {
    const std::lock_guard lock(m_seen->mutex);
    m_seen->thread = std::this_thread::get_id();
    m_isOutermost = !m_seen->running;
    if (m_isOutermost)
        m_seen->running = &m_waiting;
    if (kind == Kind::leavesSource)
        return;
    m_seen->rows.reset();
    if (std::exchange(m_seen->isUnwanted, false) && kind == Kind::fetchesMore)
        m_waiting.giveUp();
}

RFDataWork::~RFDataWork() {
    const std::lock_guard lock(m_seen->mutex);
    if (m_isOutermost)
        m_seen->running = m_seen->settled = nullptr;
    if (!isGivenUp())
        return;
    // The thread that ended the work was told so. This one has to fail for the same reason, even when rows have come.
    m_call.explain(ShrDbOutcome::kGivenUpText, ShrFailureKind::cancelled);
    m_call.fail({});
}

void RFDataWork::stopIfGivenUp() {
    if (isGivenUp())
        throw RFGivenUp();
}

bool RFDataWork::settle(RFInstance& instance) {
    const std::shared_ptr<Seen> seen = Seen::of(instance);
    const std::lock_guard lock(seen->mutex);
    if (isGivenUp())
        return false;
    if (seen->running)
        seen->settled = std::exchange(seen->running, nullptr);
    return true;
}

void RFDataWork::goOn() const {
    if (m_isOutermost && !ShrDbWaiting::isWanted(nullptr))
        throw RFGivenUp();
}

void RFDataWork::finish() const {
    if (!m_isOutermost)
        return;
    const std::lock_guard lock(m_seen->mutex);
    stopIfGivenUp();
    m_seen->running = nullptr;
}

void RFDataWork::leaveRows(const std::shared_ptr<RFRetrieveBase>& rows) {
    const std::lock_guard lock(m_seen->mutex);
    m_seen->rows = rows;
}

std::optional<bool> RFDataWork::Seen::end() {
    const std::lock_guard lock(mutex);
    ShrDbWaiting closing;
    const std::shared_ptr<RFRetrieveBase> pending = running ? nullptr : rows.lock();
    // Only with work or rows of its own may this thread ask the report itself: otherwise another thread may be at work
    // there, and would have to be waited for.
    if (thread == std::this_thread::get_id() && (running || pending))
        return std::nullopt;
    if (running)
        running->giveUp();
    else if (settled)
        settled->hurry();
    isUnwanted = pending != nullptr;
    if (pending) {
        closing.giveUp(); // a server may keep even that waiting
        pending->close();
    }
    return running || pending;
}

std::optional<bool> RFDataWork::endElsewhere(const RFInstance* instance) {
    const std::shared_ptr<Seen> seen = Seen::find(instance);
    return seen ? seen->end() : false;
}

bool RFDataWork::isCommitting(const RFInstance* instance) {
    const std::shared_ptr<Seen> seen = Seen::find(instance);
    if (!seen)
        return false;
    const std::lock_guard lock(seen->mutex);
    return seen->settled != nullptr;
}

void RFDataWork::shareTurns(RFInstance& instance, std::shared_ptr<ShrDbTurns> turns) {
    const std::shared_ptr<Seen> seen = Seen::of(instance);
    const std::lock_guard lock(seen->mutex);
    seen->turns = std::move(turns);
}

bool RFDataWork::endAllWith(const ShrDbTurns& turns) {
    std::unordered_set<std::shared_ptr<Seen>> works;
    {
        const std::lock_guard lock(Seen::all().mutex);
        for (const auto& [report, seen] : Seen::all().works)
            works.insert(seen);
    }
    bool hasEnded = false;
    for (const std::shared_ptr<Seen>& seen : works) {
        const bool isThere = [&] {
            const std::lock_guard lock(seen->mutex);
            return seen->turns.get() == &turns;
        }();
        hasEnded |= isThere && seen->end().value_or(false);
    }
    return hasEnded;
}
