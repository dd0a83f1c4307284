#include "tests/support/postgres_server.h"

#include <algorithm>
#include <arpa/inet.h>
#include <fstream>
#include <pwd.h>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

namespace fs = std::filesystem;

// The newest version installed.
fs::path programFolder() {
    std::vector<fs::path> found;
    for (const auto& version : fs::directory_iterator("/usr/lib/postgresql"))
        found.push_back(version.path() / "bin");
    return found.empty() ? throw std::runtime_error("PostgreSQL is not installed")
                         : *std::max_element(found.begin(), found.end());
}

int freePort() {
    const int socketHandle = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    void* generic = &address;
    bind(socketHandle, static_cast<sockaddr*>(generic), size);
    getsockname(socketHandle, static_cast<sockaddr*>(generic), &size);
    close(socketHandle);
    return ntohs(address.sin_port);
}

// The server refuses to run as root.
const passwd* otherUser() {
    return geteuid() == 0 ? getpwnam("postgres") : nullptr;
}

pid_t start(const fs::path& program, const std::vector<std::string>& arguments, const fs::path& log) {
    std::vector<char*> words;
    std::string name = program;
    words.push_back(name.data());
    for (const std::string& argument : arguments)
        words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);
    const passwd* user = otherUser();

    const pid_t parent = getpid();
    const pid_t process = fork();
    if (process != 0)
        return process;
    if (user && (setgid(user->pw_gid) != 0 || setuid(user->pw_uid) != 0))
        _exit(126);
    prctl(PR_SET_PDEATHSIG, SIGINT);
    if (getppid() != parent || !freopen(log.c_str(), "a", stdout) || dup2(1, 2) < 0 || chdir("/") != 0)
        _exit(126);
    execv(name.c_str(), words.data());
    _exit(127);
}

int wait(pid_t process) {
    int status = 0;
    waitpid(process, &status, 0);
    return status;
}

pid_t parentOf(const fs::path& process) {
    std::ifstream file(process / "status");
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with("PPid:"))
            return std::stoi(line.substr(5));
    }
    return 0;
}

} // namespace

PostgresServer& PostgresServer::instance() {
    static PostgresServer server;
    return server;
}

PostgresServer::PostgresServer() {
    std::string name = fs::temp_directory_path() / "rowframe-test-XXXXXX";
    if (!mkdtemp(name.data()))
        throw std::runtime_error("no temporary folder");
    m_folder = name;
    std::ofstream(m_folder / "password") << kPassword;
    if (const passwd* user = otherUser()) {
        if (chown(m_folder.c_str(), user->pw_uid, user->pw_gid) != 0)
            throw std::runtime_error("cannot give the folder away");
    }

    const fs::path programs = programFolder();
    const fs::path data = m_folder / "data";
    const fs::path log = m_folder / "log";
    if (wait(start(programs / "initdb",
                   {"-D", data, "-U", std::string(kUser), "--pwfile", m_folder / "password", "-A", "scram-sha-256",
                    "-E", "UTF8", "--locale", "C.UTF-8", "--no-sync"},
                   log)) != 0)
        throw std::runtime_error("initdb failed: see " + log.string());

    m_port = freePort();
    m_process = start(programs / "postgres",
                      {"-D", data, "-p", std::to_string(m_port), "-c", "listen_addresses=127.0.0.1", "-c",
                       "unix_socket_directories=" + m_folder.string(), "-c", "fsync=off"},
                      log);
    for (int tries = 0; tries < 300; ++tries) {
        std::ifstream state(data / "postmaster.pid");
        for (std::string line; std::getline(state, line);) {
            if (line.starts_with("ready"))
                return;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    throw std::runtime_error("the server does not start: see " + log.string());
}

PostgresServer::~PostgresServer() {
    kill(m_process, SIGINT);
    wait(m_process);
    fs::remove_all(m_folder);
}

// Sent to the server's children: each of them serves one connection or keeps the house.
void PostgresServer::cutConnections() {
    for (const auto& entry : fs::directory_iterator("/proc")) {
        std::ifstream file(entry.path() / "cmdline");
        std::string title;
        std::getline(file, title, '\0');
        if (title.starts_with("postgres: " + std::string(kUser) + " ") && parentOf(entry.path()) == m_process)
            kill(std::stoi(entry.path().filename()), SIGTERM);
    }
}
