// Hosts that fork while their threads are at work here. The child has the forking thread alone, and whatever the others
// had locked, above all Qt's fonts, stays locked there for ever. So a fork waits until each of them has left the
// library. Where that takes too long, the child is told so instead of hanging.
#pragma once

#include <exception>

// A report is wanted in a child that has no use of the library.
struct CVForkedInWork : std::exception {
    const char* what() const noexcept override {
        return "This process was forked while other threads were at work with reports, so it can make none itself. "
               "Fork "
               "before such threads begin, or start a new program.";
    }
};

class CVForks {
public:
    // This thread is at work from now on, or no longer. While another one forks, it waits to begin.
    static void enter();
    static void leave();
    static bool isForkedInWork();
};
