#include "app/signals.h"

#include "app/progress.h"

#include <atomic>
#include <chrono>
#include <csignal>
#include <poll.h>
#include <thread>
#include <unistd.h>

namespace {

using std::chrono::steady_clock;
std::atomic<int> signalThatCame = 0;
std::atomic<steady_clock::time_point> timeOfSignal;
std::atomic<bool> hasReaderRows = false;
std::atomic<RFWindow> working = 0;
int arrival[2]; // a pipe: a handler may do little more than write

void raiseAgain(int number) {
    std::signal(number, SIG_DFL);
    raise(number);
}

// Whoever sends a second one does not want to wait. But `timeout` sends each of its own twice.
void onSignal(int number) {
    constexpr std::chrono::milliseconds kTwice(300);
    const auto now = steady_clock::now();
    if (signalThatCame != 0)
        return now - timeOfSignal.load() > kTwice ? raiseAgain(number) : void();
    timeOfSignal = now;
    signalThatCame = number;
    [[maybe_unused]] const auto written = write(arrival[1], "", 1);
}

void endWork() {
    char byte = 0;
    while (read(arrival[0], &byte, 1) != 1) {
    }
    // The work may be between two statements just now, or in a commit, whose answer is waited for. Once nothing is
    // left, somebody only looks at a window; and a server that stays silent keeps nobody here.
    constexpr int kPause = 100, kMostPauses = 150, kMostIdle = 5;
    bool commits = false;
    for (int pauses = 0, idle = 0; pauses < kMostPauses && idle < kMostIdle; pauses++) {
        const bool isEnded = rfDBCancel(working) == 1;
        commits = !isEnded && rfGetFailureKind() == RF_FAILURE_UNCERTAIN;
        idle = isEnded || commits ? 0 : idle + 1;
        poll(nullptr, 0, kPause);
    }
    if (commits)
        Progress::say("rowframe: the database does not answer. Nobody knows whether the changes are saved: look there "
                      "before you save them again");
    raiseAgain(signalThatCame);
}

} // namespace

void endWorkBySignals(RFWindow window) {
    if (working.exchange(window) != 0 || pipe(arrival) != 0)
        return;
    std::thread(endWork).detach();
    for (const int number : {SIGINT, SIGTERM, SIGHUP}) {
        struct sigaction before = {}, now = {};
        now.sa_handler = onSignal;
        now.sa_flags = SA_RESTART;
        if (sigaction(number, nullptr, &before) == 0 && before.sa_handler != SIG_IGN) // as nohup has it
            sigaction(number, &now, nullptr);
    }
}

void endWorkWithoutReader() {
    struct sigaction atWriting = {};
    if (working == 0 || sigaction(SIGPIPE, nullptr, &atWriting) != 0 || atWriting.sa_handler == SIG_IGN)
        return;
    std::thread([] {
        pollfd reader = {STDOUT_FILENO, 0, 0};
        while (poll(&reader, 1, -1) != 1) {
        }
        if (!hasReaderRows)
            onSignal(SIGPIPE);
    }).detach();
}

void noteReaderHasRows() {
    hasReaderRows = true;
}

bool isEndedBySignal() {
    return signalThatCame != 0;
}

void endBySignal() {
    if (signalThatCame != 0)
        raiseAgain(signalThatCame);
}
