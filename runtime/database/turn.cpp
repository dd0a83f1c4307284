#include "runtime/database/turn.h"

#include "runtime/database/waiting.h"

#include <utility>

ShrDbTurn::ShrDbTurn(std::shared_ptr<ShrDbTurns> turns, Wait wait) : m_kept(std::move(turns)) {
    constexpr std::chrono::milliseconds kPause(50); // between two questions whether somebody still waits
    if (!m_kept)
        return;
    const auto isOurs = [&] { return m_kept->count == 0 || m_kept->thread == std::this_thread::get_id(); };
    std::unique_lock lock(m_kept->mutex);
    while (!m_kept->isFree.wait_for(lock, kPause, isOurs)) {
        lock.unlock(); // a user who is asked may do anything
        if (wait == Wait::asLongAsWanted && !ShrDbWaiting::isWanted(nullptr))
            return;
        lock.lock();
    }
    m_kept->thread = std::this_thread::get_id();
    ++m_kept->count;
    m_turns.reset(m_kept.get());
}

void ShrDbTurn::Leave::operator()(ShrDbTurns* turns) const {
    const std::lock_guard lock(turns->mutex);
    if (--turns->count == 0)
        turns->isFree.notify_one();
}
