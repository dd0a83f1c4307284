// Letters that follow each other quickly make a word.
#pragma once

#include <chrono>

class RFLetterPace {
public:
    bool goesOn() const { return Clock::now() - m_last < kPause; }
    bool beginsWord() { // with the letter that comes now
        const bool begins = !goesOn();
        m_last = Clock::now();
        return begins;
    }
    void endWord() { m_last = {}; }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::seconds kPause{1};
    Clock::time_point m_last;
};
