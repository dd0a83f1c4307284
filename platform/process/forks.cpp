#include "platform/process/forks.h"

#include "platform/desktop/host_program.h"

#include <QThreadPool>

#include <atomic>
#include <chrono>
#include <pthread.h>
#include <string_view>
#include <thread>

namespace {
std::atomic<int> threadsAtWork = 0;
std::atomic<int> forks = 0; // that wait or happen just now
thread_local bool isAtWork = false;
bool forkedInWork = false; // set where there is one thread alone

// Where no bus of the desktop runs, Qt's thread for it starts one, while a window waits for that thread. Its child
// becomes another program at once.
bool startsBus() {
    char name[16] = {};
    return pthread_getname_np(pthread_self(), name, sizeof name) == 0 && std::string_view(name) == "QDBusConnection";
}

void waitForOthers() {
    using namespace std::chrono_literals;
    if (startsBus())
        return;
    constexpr std::chrono::seconds kLongest(3); // nobody else can begin anything meanwhile
    ++forks;
    const auto end = std::chrono::steady_clock::now() + kLongest;
    while (threadsAtWork > isAtWork && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(100us);
    // The child would wait for threads that Qt keeps for large pictures.
    if (threadsAtWork == isAtWork && !cvIsHostOfQt())
        QThreadPool::globalInstance()->waitForDone();
}

void goOnInParent() {
    if (startsBus())
        return;
    --forks;
    forks.notify_all();
}

void beginInChild() {
    forkedInWork |= threadsAtWork > isAtWork;
    threadsAtWork = isAtWork;
    forks = 0;
}
} // namespace

void CVForks::enter() {
    [[maybe_unused]] static const int isHeard = pthread_atfork(waitForOthers, goOnInParent, beginInChild);
    while (++threadsAtWork, forks > 0) {
        --threadsAtWork;
        for (int others = forks; others > 0; others = forks)
            forks.wait(others);
    }
    isAtWork = true;
}

void CVForks::leave() {
    isAtWork = false;
    --threadsAtWork;
}

bool CVForks::isForkedInWork() {
    return forkedInWork;
}
