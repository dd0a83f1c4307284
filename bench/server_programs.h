// Programs at work with the tests' servers: ours, and what comes with the database.
#pragma once

#include "bench/processes.h"
#include "runtime/text/text.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

inline std::string portOf(TestDatabaseKind kind) {
    return std::to_string(kind == TestDatabaseKind::mariaDb ? MariaDbServer::instance().port()
                                                            : PostgresServer::instance().port());
}

// What follows "--db" for our program. A PostgreSQL password stays out of the text and goes into
// the environment, which the started program inherits. Other kinds give the database named in
// their login, or an empty text if it has none.
inline std::string loginOf(const TestDatabase& database) {
    switch (database.kind) {
    case TestDatabaseKind::postgres:
        setenv("ROWFRAME_PASSWORD", std::string(PostgresServer::kPassword).c_str(), 1);
        return "Driver={PostgreSQL Unicode};SERVER=127.0.0.1;DATABASE=postgres;UID=" +
               std::string(PostgresServer::kUser) + ";PORT=" + portOf(database.kind);
    case TestDatabaseKind::mariaDb:
        return "Driver={MariaDB Unicode};SERVER=127.0.0.1;DATABASE=tests;UID=tester;PORT=" + portOf(database.kind);
    default:
        return ShrToUtf8(database.login().database.value_or(u""));
    }
}

inline Used ours(const TestDatabase& database, std::vector<std::string> arguments) {
    // The login goes in front, so callers pass only what the program shall do with it.
    arguments.insert(arguments.begin(), {"--db", loginOf(database)});
    return usedBy(program(std::move(arguments)));
}

// psql or mariadb. `more` is what the server's client is called with, such as "-c" and a command.
inline Used client(TestDatabaseKind kind, const std::vector<std::string>& more) {
    // psql takes its password from this variable and so does not stop to ask for one. It is set
    // for either server, though mariadb does not read it.
    setenv("PGPASSWORD", std::string(PostgresServer::kPassword).c_str(), 1);
    std::vector<std::string> words;
    if (kind == TestDatabaseKind::mariaDb)
        words = {"mariadb", "--local-infile=1", "-h", "127.0.0.1", "-P", portOf(kind), "-u", "tester", "tests"};
    else
        words = {"psql", "-q",      "-h", "127.0.0.1", "-p", portOf(kind), "-U", std::string(PostgresServer::kUser),
                 "-d",   "postgres"};
    // The caller's words come last, after the connection options and the database.
    words.insert(words.end(), more.begin(), more.end());
    return usedBy(words);
}
