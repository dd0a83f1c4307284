// Stands between a client and a database server. It cuts their connection in the middle of a commit, or lets nothing
// through any more, as a server does that hangs: at once, or from a statement on.
#pragma once

#include <atomic>
#include <map>
#include <thread>

class CutConnection {
public:
    enum class When { never, beforeCommit, afterCommit }; // the server gets the commit only in the last case

    explicit CutConnection(int serverPort);
    ~CutConnection();
    CutConnection(const CutConnection&) = delete;

    int port() const { return m_port; }
    std::atomic<When> when = When::never;
    std::atomic<bool> isSilent = false;
    std::atomic<const char*> silentAt = nullptr; // a part of that statement

private:
    void serve();
    bool pass(int from); // false when the connection is to end

    const int m_serverPort;
    int m_listener = -1;
    int m_port = 0;
    struct End {
        int peer;
        bool isClient;
    };
    std::map<int, End> m_ends;
    std::atomic<bool> m_isOver = false;
    std::thread m_thread;
};
