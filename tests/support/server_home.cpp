/*
 * Makes a temporary folder, runs server programs whose output goes to a log in it, and clears both
 * away. The constructor creates the folder and hands it to the server's user; giveAway can be
 * repeated for what is put there afterwards. Then start forks and gives the process number, which
 * end needs to signal the server, wait for it and remove the folder.
 */
#include "tests/support/server_home.h"

#include <arpa/inet.h>
#include <pwd.h>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Servers refuse to run as root.
const passwd* otherUser(const char* name) {
    // Null means that nobody has to be changed: giveAway then leaves the owners alone and start
    // keeps the current user.
    return geteuid() == 0 ? getpwnam(name) : nullptr;
}

} // namespace

ServerHome::ServerHome(const char* user, int endSignal) : m_user(user), m_endSignal(endSignal) {
    // mkdtemp writes the real name over the six X in place, so it needs a string of its own.
    std::string name = fs::temp_directory_path() / "rowframe-test-XXXXXX";
    if (!mkdtemp(name.data()))
        throw std::runtime_error("no temporary folder");
    folder = name;
    giveAway();
}

void ServerHome::giveAway() const {
    const passwd* owner = otherUser(m_user);
    if (!owner)
        return;
    bool isGiven = chown(folder.c_str(), owner->pw_uid, owner->pw_gid) == 0;
    // lchown changes a link itself and not its target. A failure is remembered while the loop goes
    // on, and reported after it.
    for (const fs::path& path : fs::recursive_directory_iterator(folder))
        isGiven &= lchown(path.c_str(), owner->pw_uid, owner->pw_gid) == 0;
    if (!isGiven)
        throw std::runtime_error("cannot give the folder away");
}

void ServerHome::end(pid_t server) const {
    kill(server, m_endSignal);
    // Waiting comes before the removal, so that the server no longer writes into the folder while
    // it is emptied.
    waitFor(server);
    fs::remove_all(folder);
}

int freePort() {
    const int socketHandle = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    void* generic = &address;
    // The port in the zeroed address is 0, which lets the kernel choose a free one; getsockname
    // then reads it back.
    bind(socketHandle, static_cast<sockaddr*>(generic), size);
    getsockname(socketHandle, static_cast<sockaddr*>(generic), &size);
    close(socketHandle);
    return ntohs(address.sin_port);
}

pid_t ServerHome::start(const fs::path& program, const std::vector<std::string>& arguments) const {
    std::vector<char*> words;
    std::string name = program;
    words.push_back(name.data());
    // The words point into the caller's strings, which have to stay until execv; a null pointer
    // ends the list.
    for (const std::string& argument : arguments)
        words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);
    const passwd* user = otherUser(m_user);
    const fs::path log = this->log();

    const pid_t parent = getpid();
    const pid_t process = fork();
    if (process != 0)
        return process;
    // The group goes first, because after setuid the process would no longer have the right to
    // change it.
    if (user && (setgid(user->pw_gid) != 0 || setuid(user->pw_uid) != 0))
        _exit(126);
    // Linux clears this setting when the user or group changes, so it must follow setuid. The
    // parent may have died before it took effect, which the comparison with getppid finds out.
    prctl(PR_SET_PDEATHSIG, m_endSignal);
    if (getppid() != parent || !freopen(log.c_str(), "a", stdout) || dup2(1, 2) < 0 || chdir("/") != 0)
        _exit(126);
    execv(name.c_str(), words.data());
    _exit(127);
}

int waitFor(pid_t process) {
    int status = 0;
    waitpid(process, &status, 0);
    return status;
}
