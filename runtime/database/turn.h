// A transaction can be shared between threads, and one of them works with it at a time: a whole retrieve or update, so
// that no statement comes between those of another. The others wait.
#pragma once

#include "runtime/database/waiting.h"
#include "runtime/reason.h"

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

class CVThread;

class ShrDbWork;

struct ShrDbTurns {
    std::mutex mutex;
    std::condition_variable isFree;
    const CVThread* thread = nullptr; // that works
    uint64_t takenAt = 0;
    int count = 0; // of its turns: work may begin other work

    std::mutex worksMutex;
    std::vector<ShrDbWork*> works; // that other threads may end
};

class ShrDbTurn {
public:
    enum class Wait { always, asLongAsWanted };
    ShrDbTurn() = default;
    explicit ShrDbTurn(std::shared_ptr<ShrDbTurns> turns, Wait wait = Wait::always);
    ShrDbTurn(ShrDbTurn&&) = default;
    ShrDbTurn& operator=(ShrDbTurn&&) = default;

    // False when whoever waited for it has given up, or might have waited for ever. The text says which.
    explicit operator bool() const { return m_turns != nullptr; }
    std::u16string_view refusal() const { return m_refusal; }
    ShrFailureKind kindOfRefusal() const { return m_kind; }

private:
    struct Leave {
        void operator()(ShrDbTurns* turns) const;
    };
    std::shared_ptr<ShrDbTurns> m_kept; // beyond the transaction, if need be
    std::unique_ptr<ShrDbTurns, Leave> m_turns;
    std::u16string_view m_refusal;
    ShrFailureKind m_kind = ShrFailureKind::locked;
};

// What a host does with its transaction without a report.
class ShrDbWork {
public:
    explicit ShrDbWork(std::shared_ptr<ShrDbTurns> turns);
    ~ShrDbWork();
    ShrDbWork(const ShrDbWork&) = delete;

    // From any thread: ends them all, also those that wait for their turn. False when there is none.
    static bool endAll(ShrDbTurns& turns);
    // Called before a commit: from then on nobody can end the work. False when somebody has ended it already.
    bool settle();

private:
    const std::shared_ptr<ShrDbTurns> m_turns;
    bool m_isSettled = false;
    ShrDbWaiting m_waiting;
};
