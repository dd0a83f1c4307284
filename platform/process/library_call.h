// Calls into the library, and out of it again. A host that is called back in the middle of some work may end what the
// work still uses:
//
//     host     rfRetrieve(window)         CVLibraryCall: this thread takes the report, which is closed to others
//     library      raises an event        CVHostCallback: the host's code runs
//     host             rfFree(report)     the report ends; its memory is held, since the retrieve knows it
//     library      sees that it ended, and returns: now its memory goes
#pragma once

#include "platform/process/forks.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

class CVWorkplace;

// A thread, as other threads see it that wait for what it has taken. A later thread may get the same when it has ended.
class CVThread {
public:
    static CVThread& current();

    uint64_t callsOut = 0;       // so far, for the thread itself
    std::atomic<uint64_t> isOut; // the number of the innermost that has not come back; 0 for none
};

// How long a thread waits for what another one, the holder, has taken. While the holder is in its host's code, the host
// may be waiting for this thread: it soon gives up then.
class CVPatience {
public:
    // `takenAt` is the holder's count of calls out when it took the thing. A thread that has taken others, which the
    // holder may want, does not wait for long either.
    bool mayGoOn(const CVThread& holder, uint64_t takenAt, bool hasOthers = false);

private:
    uint64_t m_out = UINT64_MAX;
    std::chrono::steady_clock::time_point m_since; // since when the holder is in that same call
};

// Somebody has come in: a host by one of our functions, or the desktop by a window, a timer or posted work. Everything
// that ends from now on stays in memory until this call returns.
class CVLibraryCall {
public:
    CVLibraryCall();
    ~CVLibraryCall();
    CVLibraryCall(const CVLibraryCall&) = delete;

    // When something came to be: later things have larger numbers.
    static uint64_t moment();
    // Of something that has ended, so that nobody finds it again. Without a call it goes at once.
    static void hold(std::shared_ptr<void> ended, uint64_t born);
    void letGo(); // of what it holds, before it returns

    // Why the call that runs did not get a workplace that it wanted; empty when it got all.
    static std::u16string_view refusal();

private:
    friend class CVHostCallback;
    friend class CVWorkplace;

    bool comesFromHost() const;

    CVLibraryCall* const m_outer;
    uint64_t m_leftAt = 0; // while it waits for the host's code: it cannot know anything younger
    std::vector<std::shared_ptr<void>> m_held;
    CVWorkplace* m_taken = nullptr; // the last one, which knows the one before
    std::u16string_view m_refusal;
};

// The host's code runs (runtime/host_function.h calls it), or users are waited for, perhaps for hours. What is both
// made and ended meanwhile goes at once.
class CVHostCallback {
public:
    CVHostCallback();
    ~CVHostCallback();
    CVHostCallback(const CVHostCallback&) = delete;

private:
    CVLibraryCall* const m_from;
    uint64_t m_before = 0, m_outBefore = 0;
};

// What only one thread at a time may be at work with: a report, together with all that share its rows or stand in it.
// Who comes in takes it, and keeps it until the call returns.
class CVWorkplace : public std::enable_shared_from_this<CVWorkplace> {
public:
    // Finds something that has a `workplace`, under the lock of who keeps it, and takes that. While another thread has
    // it, this one waits. It finds nothing where waiting could last for ever: when the other thread is in its host's
    // code, which may wait for us, or when this one has something that the other may want.
    template <typename Find>
    static auto enter(std::mutex& mutex, Find find) -> decltype(find()) {
        if (CVForks::isForkedInWork())
            throw CVForkedInWork();
        for (CVPatience patience;;) {
            std::shared_ptr<CVWorkplace> busy;
            {
                const std::lock_guard lock(mutex);
                const auto found = find();
                if (!found || !found->workplace || found->workplace->take())
                    return found;
                busy = found->workplace;
            }
            if (!busy->wait(patience))
                return nullptr;
        }
    }

    void join(CVWorkplace& other); // both are one from now on; this thread has them, or nobody knows them yet
    void stayHere();               // windows live on one thread alone
    void keepUntilLeft();          // the report has ended

private:
    friend class CVLibraryCall;

    bool take();
    bool wait(CVPatience& patience); // for a while, or until it may be free
    void leave();
    CVWorkplace& whole(); // of which it has become a part

    std::atomic<uintptr_t> m_thread = 0; // that is at work here, or one of the marks in library_call.cpp
    std::atomic<uintptr_t> m_home = 0;   // the only thread that may
    std::atomic<uint64_t> m_takenAt = 0;
    std::atomic<CVWorkplace*> m_joined = nullptr; // it is a part of that one
    std::shared_ptr<CVWorkplace> m_keepsJoined, m_keepsSelf;
    CVLibraryCall* m_call = nullptr; // that has taken it
    CVWorkplace* m_next = nullptr;
};
