/*
 * Empties a database of the wanted kind and then runs statements and queries on it through one
 * transaction, kept as long as the object lives. The constructor does the emptying, which differs
 * by kind, and connects with what login puts together; connect opens further transactions of the
 * same sort. Work done by run is committed, while query ends with a rollback. A failure of the
 * database becomes an exception with its error text.
 */
#include "tests/support/test_database.h"

#include "runtime/text/text.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"

#include <fstream>
#include <stdexcept>
#include <unistd.h>

namespace {

[[noreturn]] void give_up(const ShrDbOutcome& outcome) {
    throw std::runtime_error(ShrToUtf8(outcome.errorText));
}

} // namespace

TestDatabase::TestDatabase(TestDatabaseKind kind) : kind(kind) {
    if (kind == TestDatabaseKind::sqlite) {
        std::string name = std::filesystem::temp_directory_path() / "rowframe-XXXXXX.db";
        // The 3 is the length of ".db", which mkstemps must leave in place behind the X. The file
        // stays empty, and SQLite takes an empty file for an empty database.
        close(mkstemps(name.data(), 3));
        m_file = name;
    }
    if (kind == TestDatabaseKind::mariaDb) {
        // This first login names no database, because `tests` may not exist yet and is about to be
        // dropped. The transaction is replaced below by one that is logged in to the new database.
        ShrDbLogin toServer = login();
        toServer.database = u"";
        m_transaction = std::make_unique<CVTransaction>(toServer);
        if (!ShrDbConnect(*m_transaction))
            give_up(*m_transaction);
        run(u"drop database if exists tests; create database tests");
    }
    m_transaction = connect();
    if (kind == TestDatabaseKind::postgres)
        run(u"drop schema public cascade; create schema public");
}

TestDatabase::~TestDatabase() {
    // The connection has to close before its file is removed.
    m_transaction = nullptr;
    if (!m_file.empty())
        std::filesystem::remove(m_file);
}

TestRoad testRoad() {
    // Without the variable the road is classic; a value other than "bound" leads to driverLiteral,
    // whatever it says.
    const char* const name = std::getenv("ROWFRAME_TEST_ROAD");
    return !name                               ? TestRoad::classic
           : std::string_view(name) == "bound" ? TestRoad::driverBound
                                               : TestRoad::driverLiteral;
}

ShrDbLogin TestDatabase::login(std::u16string_view settings, TestRoad road) const {
    ShrDbLogin login = classicLogin(settings);
    // "SQLite" becomes "ADO SQLite" and "ODBC" becomes "ADO ODBC"; the rest of the login stays the
    // same.
    if (road != TestRoad::classic)
        login.dbms->insert(0, u"ADO ");
    // This goes behind the caller's settings, so a DisableBind among those wins.
    if (road == TestRoad::driverBound)
        *login.parameters += u";DisableBind=0"; // the first of a name counts
    return login;
}

ShrDbLogin TestDatabase::classicLogin(std::u16string_view settings) const {
    ShrDbLogin login = {u"SQLite", u"", u"", u"", u"", u"", u"", std::u16string(settings)};
    if (kind == TestDatabaseKind::sqlite) {
        login.database = m_file.u16string();
        return login;
    }
    login.dbms = u"ODBC";
    login.server = u"127.0.0.1";
    if (kind == TestDatabaseKind::mariaDb) {
        login.database = u"tests";
        login.logId = u"tester";
        *login.parameters += u";Driver={MariaDB Unicode};Port=" + ShrIntegerText(MariaDbServer::instance().port());
        return login;
    }
    login.database = u"postgres";
    login.logId = ShrFromUtf8(PostgresServer::kUser);
    login.logPassword = ShrFromUtf8(PostgresServer::kPassword);
    *login.parameters += u";Driver={PostgreSQL Unicode};Port=" + ShrIntegerText(PostgresServer::instance().port());
    return login;
}

std::unique_ptr<CVTransaction> TestDatabase::connect(std::u16string_view settings) const {
    auto transaction = std::make_unique<CVTransaction>(login(settings));
    if (!ShrDbConnect(*transaction))
        give_up(*transaction);
    return transaction;
}

void TestDatabase::run(std::u16string_view statements) {
    while (!statements.empty()) {
        // Without a further semicolon find gives npos, which min turns into the rest of the text.
        // The cut is made at each semicolon, even inside quotes, so no statement may contain one.
        const size_t end = std::min(statements.find(u';'), statements.size());
        if (!ShrDbExecuteImmediate(*m_transaction, statements.substr(0, end)))
            give_up(*m_transaction);
        statements.remove_prefix(std::min(end + 1, statements.size()));
    }
    if (!ShrDbCommit(*m_transaction))
        give_up(*m_transaction);
}

std::string TestDatabase::query(std::u16string_view select) {
    const auto statement = ShrDbPrepare(*m_transaction, select);
    if (!statement)
        give_up(*m_transaction);
    // Every column is fetched as a string, so that the three kinds can be compared as text.
    const std::vector<ShrDbWanted> wanted(statement->describe().size(), {RFValueType::string});
    statement->fetchAs(wanted);
    if (!statement->execute({}))
        give_up(*statement);
    std::u16string text;
    while (statement->fetch()) {
        for (const RFValueView& value : statement->row())
            text.append(value.isNull() ? std::u16string(u"null") : value.asText()).append(u"|");
        // Each value brings a bar behind it, and the last bar of a row becomes the line feed: 1
        // and null give "1|null|" and then "1|null\n".
        text.back() = u'\n';
    }
    // fetch ends the loop at the last row and on an error alike; the status tells which it was.
    if (statement->status != ShrDbOutcome::kNoRow)
        give_up(*statement);
    ShrDbRollback(*m_transaction);
    return ShrToUtf8(text);
}

std::string testDatabaseName(const testing::TestParamInfo<TestDatabaseKind>& info) {
    // Indexed by the value of the enum, so the order must be that of TestDatabaseKind. GoogleTest
    // accepts letters, digits and underscores in such names, hence no blanks.
    constexpr const char* kNames[] = {"SQLite", "PostgreSQL", "MariaDB"};
    return kNames[size_t(info.param)];
}
