// Calls into the library, and out of it again. Code of the host that is called in the middle of some work may end
// anything that the work still uses. What has ended is held until nobody who knows it is at work any more.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// Somebody has come in: a host by one of our functions, or the desktop by a window, a timer or posted work. Everything
// that ends from now on stays in memory until this call returns.
class CVCallIn {
public:
    CVCallIn();
    ~CVCallIn();
    CVCallIn(const CVCallIn&) = delete;

    // When something came to be: later things have larger numbers.
    static uint64_t moment();
    // Of something that has ended, so that nobody finds it again. Without a call it goes at once.
    static void hold(std::shared_ptr<void> ended, uint64_t born);
    void letGo(); // of what it holds, before it returns

private:
    friend class CVCallOut;

    CVCallIn* const m_outer;
    uint64_t m_leftAt = 0; // while it waits for the host's code: it cannot know anything younger
    std::vector<std::shared_ptr<void>> m_held;
};

// The host's code runs, or users are waited for, perhaps for hours. What is both made and ended meanwhile goes at once.
class CVCallOut {
public:
    CVCallOut();
    ~CVCallOut();
    CVCallOut(const CVCallOut&) = delete;

private:
    CVCallIn* const m_from;
    uint64_t m_before = 0;
};
