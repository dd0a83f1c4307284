/*
 * Lets one thread at a time work with a shared transaction, and lets other threads end that work.
 * Turns are counted under one mutex, so the thread that has one can take more at once, and the
 * last to go wakes a waiter. Works stand in a list under a second mutex, which also decides
 * whether a commit or an end comes first.
 */
#include "runtime/database/turn.h"

#include "platform/process/library_call.h"
#include "runtime/database/statement.h"

#include <utility>

ShrDbTurn::ShrDbTurn(std::shared_ptr<ShrDbTurns> turns, Wait wait) : m_kept(std::move(turns)) {
    constexpr std::chrono::milliseconds kPause(50); // between two questions whether somebody still waits
    if (!m_kept)
        return;
    const CVThread& self = CVThread::current();
    const auto isOurs = [&] { return m_kept->count == 0 || m_kept->thread == &self; };
    std::unique_lock lock(m_kept->mutex);
    for (CVPatience patience; !m_kept->isFree.wait_for(lock, kPause, isOurs);) {
        if (wait == Wait::always)
            continue;
        if (!patience.mayGoOn(*m_kept->thread, m_kept->takenAt)) {
            m_refusal = u"Another thread is at work with the transaction.";
            return;
        }
        lock.unlock(); // a user who is asked may do anything
        if (!ShrDbWaiting::isWanted(nullptr)) {
            m_refusal = ShrDbOutcome::kGivenUpText;
            m_kind = ShrFailureKind::cancelled;
            return;
        }
        lock.lock();
    }
    if (m_kept->count++ == 0) {
        m_kept->thread = &self;
        m_kept->takenAt = self.callsOut;
    }
    // Set last: a refused turn keeps this null, and its destructor leaves the count alone.
    m_turns.reset(m_kept.get());
}

void ShrDbTurn::Leave::operator()(ShrDbTurns* turns) const {
    const std::lock_guard lock(turns->mutex);
    if (--turns->count == 0)
        turns->isFree.notify_one();
}

ShrDbWork::ShrDbWork(std::shared_ptr<ShrDbTurns> turns) : m_turns(std::move(turns)) {
    const std::lock_guard lock(m_turns->worksMutex);
    m_turns->works.push_back(this);
}

ShrDbWork::~ShrDbWork() {
    const std::lock_guard lock(m_turns->worksMutex);
    std::erase(m_turns->works, this);
}

bool ShrDbWork::settle() {
    // endAll holds the same mutex: either the work was given up before and the commit is not made,
    // or a later end can only hurry it.
    const std::lock_guard lock(m_turns->worksMutex);
    if (ShrDbWaiting::isGivenUp())
        return false;
    m_isSettled = true;
    return true;
}

bool ShrDbWork::endAll(ShrDbTurns& turns) {
    const std::lock_guard lock(turns.worksMutex);
    bool hasEnded = false;
    for (ShrDbWork* work : turns.works) {
        work->m_isSettled ? work->m_waiting.hurry() : work->m_waiting.giveUp();
        hasEnded |= !work->m_isSettled;
    }
    return hasEnded;
}
