// A transaction can be shared between threads, and one of them works with it at a time: a whole retrieve or update, so
// that no statement comes between those of another. The others wait.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

struct ShrDbTurns {
    std::mutex mutex;
    std::condition_variable isFree;
    std::thread::id thread; // that works
    int count = 0;          // of its turns: work may begin other work
};

class ShrDbTurn {
public:
    enum class Wait { always, asLongAsWanted };
    ShrDbTurn() = default;
    explicit ShrDbTurn(std::shared_ptr<ShrDbTurns> turns, Wait wait = Wait::always);
    ShrDbTurn(ShrDbTurn&&) = default;
    ShrDbTurn& operator=(ShrDbTurn&&) = default;

    // False when whoever waited for it has given up.
    explicit operator bool() const { return m_turns != nullptr; }

private:
    struct Leave {
        void operator()(ShrDbTurns* turns) const;
    };
    std::shared_ptr<ShrDbTurns> m_kept; // beyond the transaction, if need be
    std::unique_ptr<ShrDbTurns, Leave> m_turns;
};
