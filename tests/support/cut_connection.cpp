/*
 * Passes bytes between clients and a server on this machine, and disturbs them as the public
 * switches say. One thread runs serve, which waits for all sockets at once, accepts clients and
 * hands readable ends to pass; that forwards one block or asks for the connection to be cut. Each
 * connection is two sockets that name each other in m_ends. That map belongs to the thread until
 * it has been joined, so it needs no lock, while the switches are atomic because tests set them
 * from outside.
 */
#include "tests/support/cut_connection.h"

#include "runtime/text/text.h"

#include <algorithm>
#include <arpa/inet.h>
#include <array>
#include <chrono>
#include <poll.h>
#include <string_view>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

// bind and connect have the same signature, so one function makes both the listener and the
// connections to the server.
int openSocket(int port, int (*attach)(int, const sockaddr*, socklen_t)) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const void* const generic = &address;
    const int handle = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    attach(handle, static_cast<const sockaddr*>(generic), sizeof address);
    return handle;
}

} // namespace

// Port 0 lets the system choose a free one, which getsockname then tells. The thread starts last,
// when the listener and the port are ready.
CutConnection::CutConnection(int serverPort) : m_serverPort(serverPort), m_listener(openSocket(0, bind)) {
    listen(m_listener, 8);
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    void* const generic = &address;
    getsockname(m_listener, static_cast<sockaddr*>(generic), &size);
    m_port = ntohs(address.sin_port);
    m_thread = std::thread([this] { serve(); });
}

// The sockets are closed after the join, since serve may use them until then. It looks at the flag
// at least after each pause.
CutConnection::~CutConnection() {
    m_isOver = true;
    m_thread.join();
    for (const auto& [handle, end] : m_ends)
        close(handle);
    close(m_listener);
}

// Replaces the text from the last Port= up to the next semicolon, or to the end if there is none.
// The settings must contain Port=, or replace throws.
ShrDbLogin CutConnection::loginThrough(ShrDbLogin login) const {
    std::u16string& settings = *login.parameters;
    const size_t port = settings.rfind(u"Port=");
    settings.replace(port, std::min(settings.find(u';', port), settings.size()) - port,
                     u"Port=" + ShrIntegerText(m_port));
    return login;
}

void CutConnection::serve() {
    constexpr int kPause = 20; // milliseconds between two looks at whether all is over
    while (!m_isOver) {
        // The listener has to come first: index 0 is what is checked for new clients below.
        std::vector<pollfd> waiting = {{m_listener, POLLIN, 0}};
        for (const auto& [handle, end] : m_ends)
            waiting.push_back({handle, POLLIN, 0});
        // With nothing to wait for, poll just sleeps for the pause. The connections stay open and
        // unread, as with a server that hangs.
        if (isSilent)
            waiting.clear();
        if (isGone) {
            for (const auto& [handle, end] : m_ends)
                close(handle);
            m_ends.clear();
            // Only the listener is left, so that new clients are still accepted, and closed at
            // once.
            waiting.resize(std::min(waiting.size(), size_t(1)));
        }
        if (poll(waiting.data(), waiting.size(), kPause) <= 0)
            continue;
        if (waiting[0].revents) {
            const int client = accept(m_listener, nullptr, nullptr);
            if (isGone) {
                close(client);
                continue;
            }
            const int server = openSocket(m_serverPort, connect);
            m_ends[client] = {server, true};
            m_ends[server] = {client, false};
            continue;
        }
        for (const pollfd& one : waiting) {
            if (!one.revents || pass(one.fd))
                continue;
            const int peer = m_ends[one.fd].peer;
            // Both ends go together. The loop has to stop then, as the list may still name the
            // peer that was just closed.
            for (const int handle : {one.fd, peer}) {
                close(handle);
                m_ends.erase(handle);
            }
            break;
        }
    }
}

bool CutConnection::pass(int from) {
    std::array<char, 65536> bytes;
    const ssize_t count = recv(from, bytes.data(), bytes.size(), 0);
    if (count <= 0)
        return false;
    const End& end = m_ends[from];
    const std::string_view sent(bytes.data(), size_t(count));
    // READ COMMITTED also contains COMMIT, so statements that set the isolation level are left
    // out.
    const auto tells = [&](const char* statement) {
        return end.isClient && sent.find(statement) != sent.npos && sent.find("COMMITTED") == sent.npos;
    };
    const bool isCommit = tells("COMMIT");
    if (isCommit && when == When::beforeCommit)
        return false;
    // The statement itself is swallowed, but the connection stays.
    if (silentAt && tells(silentAt))
        return isSilent = true;
    if (goneAt && tells(goneAt))
        return isGone = true, false;
    // Several blocks from one client count as one question until an answer comes.
    if (end.isClient && std::exchange(m_lastAsked, from) != from)
        ++roundTrips;
    // Just the answer is delayed, so a round trip pays once. As there is one thread, other
    // connections wait as well.
    if (!end.isClient) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        m_lastAsked = -1;
    }
    // Without MSG_NOSIGNAL, a peer that has hung up would end the whole process with SIGPIPE.
    send(end.peer, bytes.data(), size_t(count), MSG_NOSIGNAL);
    if (!isCommit || when == When::never)
        return true;
    // Waiting for the answer makes sure that the server has dealt with the commit before the line
    // is cut.
    recv(end.peer, bytes.data(), bytes.size(), 0); // that it is done is never heard of
    return false;
}
