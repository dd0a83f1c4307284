/*
 * Runs a program beside the library on one document and collects what it writes. The document goes
 * into a file in memory, which the child gets as its standard input, while its standard output is
 * a pipe that is read here up to a limit and a deadline. After that the child is killed and waited
 * for, whether it was done or not.
 */
#include "platform/process/guarded_program.h"

#include "platform/process/module.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds kPatience(20);
constexpr int kCannotStart = 127; // as shells and the system's loader say it

struct Descriptor {
    explicit Descriptor(int number = -1) : number(number) {}
    ~Descriptor() { end(); }
    Descriptor(const Descriptor&) = delete;
    void end() {
        if (number >= 0)
            close(std::exchange(number, -1));
    }

    int number;
};

// A write may take less than it was given: if 4 of 10 bytes go, 6 are left for the next round. An
// interrupted one counts as 0 and is repeated.
bool writeAll(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count = write(file, bytes.data(), bytes.size());
        if (count < 0 && errno != EINTR)
            return false;
        bytes.remove_prefix(size_t(std::max<ssize_t>(count, 0)));
    }
    return true;
}

// What a program needs to find libraries and fonts. The host's passwords stand in the environment, too.
std::vector<char*> harmlessEnvironment() {
    // Names that end in = match one variable alone, the others a whole family: LC_ALL passes by
    // LC_.
    constexpr std::string_view kNeeded[] = {"FONTCONFIG_", "HOME=", "LANG=",   "LC_", "LD_",
                                            "PATH=",       "QT_",   "TMPDIR=", "XDG_"};
    std::vector<char*> kept;
    for (char** setting = environ; *setting; ++setting)
        if (std::ranges::any_of(kNeeded, [&](auto name) { return std::string_view(*setting).starts_with(name); }))
            kept.push_back(*setting);
    kept.push_back(nullptr);
    return kept;
}

// 0 when it cannot be made.
pid_t start(const std::string& file, std::span<const std::string> arguments, int input, int output) {
    std::vector<char*> words{const_cast<char*>(file.c_str())};
    for (const std::string& argument : arguments)
        words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The copies lose the close-on-exec mark of their sources. Closing the rest must stay last, or
    // the sources would be gone before they are copied.
    posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0); // a document may speak there
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1); // the host's files and connections
    posix_spawnattr_t settings;
    posix_spawnattr_init(&settings);
    sigset_t signals; // whatever the host does with them
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&settings, &signals);
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&settings, &signals);
    posix_spawnattr_setflags(&settings, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
    pid_t program = 0;
    const int error =
        posix_spawn(&program, file.c_str(), &files, &settings, words.data(), harmlessEnvironment().data());
    posix_spawnattr_destroy(&settings);
    posix_spawn_file_actions_destroy(&files);
    return error == 0 ? program : 0;
}

// Nothing when there is too much, or the program does not come to an end.
std::string readAll(int pipe, size_t limit) {
    std::string answer;
    const auto end = Clock::now() + kPatience;
    for (char block[65536];;) {
        // Rounded up, so that a last fraction of a millisecond does not become 0, which means that
        // the time is over.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        pollfd waiting{pipe, POLLIN, 0};
        const int isReady = left > 0 ? poll(&waiting, 1, int(left)) : 0;
        // With no data in time count is 0, as at the end of the pipe; isReady tells the two apart.
        const ssize_t count = isReady > 0 ? read(pipe, block, sizeof block) : isReady;
        if (count < 0 && errno == EINTR)
            continue;
        if (count == 0 && isReady > 0)
            return answer;
        // Exactly limit bytes still pass; one more drops all that came before.
        if (count <= 0 || answer.size() + size_t(count) > limit)
            return {};
        answer.append(block, size_t(count));
    }
}

} // namespace

CVGuardedAnswer cvRunGuarded(std::string_view program, std::span<const std::string> arguments,
                             std::string_view document, size_t limit) {
    Descriptor input(memfd_create("document", MFD_CLOEXEC));
    int ends[2] = {-1, -1};
    // The child shares the position in the file, so without going back it would begin at the end.
    if (input.number < 0 || !writeAll(input.number, document) || lseek(input.number, 0, SEEK_SET) != 0 ||
        pipe2(ends, O_CLOEXEC) != 0)
        return {};
    Descriptor answers(ends[0]), output(ends[1]);
    const pid_t child = start(cvFileBesideLibrary(program), arguments, input.number, output.number);
    // While this end is open here, the pipe would never end and reading would last all 20 seconds.
    output.end();
    if (child == 0)
        return {};
    CVGuardedAnswer answer{true, readAll(answers.number, limit)};
    kill(child, SIGKILL); // it has nothing more to say
    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    // An end by a signal still means that it had started.
    answer.hasStarted = !WIFEXITED(status) || WEXITSTATUS(status) != kCannotStart;
    return answer;
}
