/*
 * Shows a status line on standard error while a Progress lives, repainted by a thread of its own.
 * What tell() sets is shared by all objects and appears at the next repaint. lineMutex guards it
 * and the terminal, and messages first wipe the line so that they do not mix with it. On
 * destruction the std::jthread is stopped and joined, and the thread wipes the line as it ends.
 */
#include "app/progress.h"

#include "app/text.h"

#include <chrono>
#include <condition_variable>
#include <iostream>
#include <mutex>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;
constexpr auto kPause = 250ms;

// There is one terminal.
std::mutex lineMutex;
std::string lineState;
bool isLineShown = false;

void clearLine() {
    if (isLineShown)
        std::cerr << "\r\033[K" << std::flush;
    isLineShown = false;
}

} // namespace

Progress::Progress(std::string work) : m_work(std::move(work)) {
    // Removes the state that earlier work has left.
    tell({});
    if (isatty(STDERR_FILENO))
        m_shower = std::jthread([this](const std::stop_token& stop) { showUntil(stop); });
}

void Progress::tell(std::string state) {
    const std::lock_guard lock(lineMutex);
    lineState = std::move(state);
}

void Progress::say(const std::string& message) {
    const std::lock_guard lock(lineMutex);
    clearLine();
    std::cerr << printable(toUtf16(message), u"\n\t") << '\n';
}

void Progress::sayDone(const std::string& message) {
    if (!isatty(STDOUT_FILENO))
        return;
    const std::lock_guard lock(lineMutex);
    clearLine();
    std::cout << message << std::endl;
}

// Runs in a thread of its own, so that the clock goes on while the database works.
void Progress::showUntil(const std::stop_token& stop) const {
    const auto start = std::chrono::steady_clock::now();
    std::condition_variable_any sleeper;
    std::unique_lock lock(lineMutex);
    // Waiting gives the lock back, so that others can speak meanwhile. The first line comes after
    // 250 ms, and a stop ends the wait at once.
    while (!sleeper.wait_for(lock, stop, kPause, [&] { return stop.stop_requested(); })) {
        const auto seconds = (std::chrono::steady_clock::now() - start) / 1s;
        std::cerr << '\r' << m_work << (lineState.empty() ? "" : ": ") << lineState << " (" << seconds << " s)\033[K"
                  << std::flush;
        isLineShown = true;
    }
    clearLine();
}
