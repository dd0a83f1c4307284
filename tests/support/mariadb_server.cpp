/*
 * Starts mariadbd when the static instance is made and lets the constructor return as soon as the
 * server's log says that it is ready. An init file written beforehand creates the mysql database
 * and its proc table, whose definition comes from the installed SQL script. The instance is
 * destroyed when the program exits, and ends the process then.
 */
#include "tests/support/mariadb_server.h"

#include <csignal>
#include <fstream>
#include <stdexcept>
#include <thread>

MariaDbServer& MariaDbServer::instance() {
    static MariaDbServer server;
    return server;
}

namespace {

// The server starts without any tables of its own, and can keep no procedures before it has this one.
std::string tableOfProcedures() {
    std::ifstream tables("/usr/share/mysql/mysql_system_tables.sql");
    for (std::string line; std::getline(tables, line);) {
        // Takes the whole statement from this one line. No database is selected in the init file,
        // so "proc (" becomes "mysql.proc (".
        if (line.starts_with("CREATE TABLE IF NOT EXISTS proc "))
            return line.insert(line.find("proc "), "mysql.");
    }
    throw std::runtime_error("MariaDB's own tables are not described where they should be");
}

} // namespace

MariaDbServer::MariaDbServer() : m_home("mysql", SIGKILL) {
    const std::string folder = m_home.folder;
    std::ofstream(m_home.folder / "first") << "create database mysql;\n" << tableOfProcedures() << "\n";
    m_process = m_home.start(
        "/usr/sbin/mariadbd",
        {"--no-defaults", "--datadir=" + folder, "--tmpdir=" + folder, "--socket=" + folder + "/socket",
         "--bind-address=127.0.0.1", "--port=" + std::to_string(m_port), "--skip-grant-tables", "--skip-name-resolve",
         "--character-set-server=utf8mb4", "--innodb-log-file-size=4M", "--innodb-flush-log-at-trx-commit=0",
         "--innodb-file-per-table=0", "--debug-no-sync", "--init-file=" + folder + "/first"});
    // 1200 tries, 50 ms apart, make about a minute. The log is read from its start each time.
    for (int tries = 0; tries < 1200; ++tries) {
        std::ifstream log(m_home.log());
        for (std::string line; std::getline(log, line);) {
            if (line.find("ready for connections") != line.npos)
                return;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    throw std::runtime_error("the server does not start: see " + m_home.log().string());
}
