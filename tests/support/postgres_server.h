// A PostgreSQL server of the tests' own: it lives in a temporary folder, listens on a free port of this machine and
// ends with the test program.
#pragma once

#include "tests/support/server_home.h"

#include <string>
#include <string_view>

class PostgresServer {
public:
    static constexpr std::string_view kUser = "tester";
    static constexpr std::string_view kPassword = "very;secret}+%41";

    // Started by the first test that asks for it.
    static PostgresServer& instance();

    int port() const { return m_port; }
    // The server ends every connection, and says so.
    void cutConnections();
    // The connections of this process are cut without a word, as by a network that breaks.
    void breakNetwork();

    PostgresServer(const PostgresServer&) = delete;

private:
    PostgresServer();
    ~PostgresServer();

    ServerHome m_home;
    int m_port = 0;
    pid_t m_process = -1;
};
