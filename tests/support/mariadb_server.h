// A MariaDB server of the tests' own, in a temporary folder and on a free port of this machine. It lets everybody in.
#pragma once

#include "tests/support/server_home.h"

class MariaDbServer {
public:
    // Started by the first test that asks for it.
    static MariaDbServer& instance();
    int port() const { return m_port; }

private:
    MariaDbServer();
    ~MariaDbServer() { m_home.end(m_process); }

    ServerHome m_home;
    int m_port = freePort();
    pid_t m_process = -1;
};
