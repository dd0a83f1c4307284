// What the processes of one user on this machine tell each other: that something has been done, that somebody else did
// it, and a number that came of it. A server's workers need it, for each gets what another one may have had before. The
// marks lie in a file of the user's. Old ones make way for new ones.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>

class CVSharedMarks {
public:
    static CVSharedMarks& ofUser();

    void set(uint64_t what, uint64_t process, int64_t number = 0);
    bool isSetByAnother(uint64_t what, uint64_t process) const;
    // Nothing when nobody has done it; 0 for a number that is too large.
    std::optional<int64_t> numberOf(uint64_t what) const;
    // A secret that they share, also after a restart.
    const std::string& key() const { return m_key; }

    // For tests: while it lives, nobody here has done anything, as on another machine.
    class Elsewhere {
    public:
        Elsewhere() : m_marks(std::exchange(ofUser().m_marks, nullptr)) {}
        ~Elsewhere() { ofUser().m_marks = m_marks; }
        Elsewhere(const Elsewhere&) = delete;

    private:
        std::atomic<uint64_t>* const m_marks;
    };

private:
    using Mark = std::atomic<uint64_t>;

    CVSharedMarks();
    static std::string keyFrom(Mark* words);
    std::optional<size_t> placeOf(uint64_t what) const;
    size_t nextPlace(size_t group);
    bool isRecent(size_t place) const;
    void forget(size_t place, uint64_t what);

    Mark* m_marks = nullptr;
    Mark* m_numbers = nullptr; // behind them
    Mark* m_counts = nullptr;  // behind those: how many marks each group has had
    std::string m_key;         // its words come last
};
