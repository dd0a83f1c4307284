/*
 * Creates a database cluster with initdb, starts postgres on it and waits until the server calls
 * itself ready, all in the constructor of the one static instance. The two ways to lose
 * connections work through /proc: one signals the server's session processes, found by title and
 * by their parent m_process, the other shuts down this process's own sockets whose peer has the
 * port m_port.
 */
#include "tests/support/postgres_server.h"

#include <algorithm>
#include <arpa/inet.h>
#include <csignal>
#include <fstream>
#include <netinet/in.h>
#include <stdexcept>
#include <sys/socket.h>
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

// Gives 0, which is no server's id, when the process has ended in the meantime. std::stoi skips
// the tab after "PPid:".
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

PostgresServer::PostgresServer() : m_home("postgres", SIGINT) {
    std::ofstream(m_home.folder / "password") << kPassword;
    const fs::path programs = programFolder();
    const fs::path data = m_home.folder / "data";
    const fs::path log = m_home.log();
    // initdb has to finish first, since postgres needs a complete data folder.
    if (waitFor(m_home.start(programs / "initdb",
                             {"-D", data, "-U", std::string(kUser), "--pwfile", m_home.folder / "password", "-A",
                              "scram-sha-256", "-E", "UTF8", "--locale", "C.UTF-8", "--no-sync"})) != 0)
        throw std::runtime_error("initdb failed: see " + log.string());

    m_port = freePort();
    m_process = m_home.start(programs / "postgres",
                             {"-D", data, "-p", std::to_string(m_port), "-c", "listen_addresses=127.0.0.1", "-c",
                              "unix_socket_directories=" + m_home.folder.string(), "-c", "fsync=off"});
    // The server keeps its state in postmaster.pid, and "ready" appears there once it accepts
    // connections. 300 tries make about 15 seconds.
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
    m_home.end(m_process);
}

// Sent to the server's children: each of them serves one connection or keeps the house.
void PostgresServer::cutConnections() {
    for (const auto& entry : fs::directory_iterator("/proc")) {
        std::ifstream file(entry.path() / "cmdline");
        std::string title;
        // Arguments end with a zero byte. Sessions carry the user's name in their title, which
        // leaves out helpers such as "postgres: checkpointer".
        std::getline(file, title, '\0');
        if (title.starts_with("postgres: " + std::string(kUser) + " ") && parentOf(entry.path()) == m_process)
            kill(std::stoi(entry.path().filename()), SIGTERM);
    }
}

void PostgresServer::breakNetwork() {
    for (const auto& entry : fs::directory_iterator("/proc/self/fd")) {
        const int file = std::stoi(entry.path().filename());
        sockaddr_in peer = {};
        socklen_t size = sizeof peer;
        // Fails for files that are not connected sockets. The descriptor stays open after the
        // shutdown, so its owner meets the broken connection and still closes it itself.
        if (getpeername(file, reinterpret_cast<sockaddr*>(&peer), &size) == 0 && peer.sin_family == AF_INET &&
            ntohs(peer.sin_port) == m_port)
            shutdown(file, SHUT_RDWR);
    }
}
