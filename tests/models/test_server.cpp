// The PostgreSQL server of the tests, for a script: it tells how to connect, and ends with the script.
#include "tests/support/postgres_server.h"

#include <iostream>

int main() {
    std::cout << "host=127.0.0.1 port=" << PostgresServer::instance().port() << " user=" << PostgresServer::kUser
              << " password=" << PostgresServer::kPassword << std::endl;
    std::cin.get();
}
