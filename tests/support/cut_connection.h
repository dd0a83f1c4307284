// Stands between a client and a database server. It cuts their connection in the middle of a commit, ends as a server
// does that is stopped, or lets nothing through any more, like one that hangs: at once, or from a statement on. It can
// also be a long line, and counts how often somebody waits for an answer.
#pragma once

#include "runtime/database/login.h"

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
    std::atomic<bool> isGone = false;
    std::atomic<const char*> goneAt = nullptr;
    std::atomic<int> milliseconds = 0; // that a question and its answer take on the line
    std::atomic<int> roundTrips = 0;

    ShrDbLogin loginThrough(ShrDbLogin) const;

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
    int m_lastAsked = -1; // the client that has sent something since the last answer
    std::atomic<bool> m_isOver = false;
    std::thread m_thread;
};
