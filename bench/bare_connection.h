// A driver of ODBC with nothing of ours above it.
#pragma once

#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

#include <sqlext.h>

#include <stdexcept>
#include <string>

// One login with one statement. Autocommit is off, so what is inserted stays only after commit();
// callers run, bind and fetch on the public statement themselves.
class Bare {
public:
    explicit Bare(TestDatabaseKind kind) {
        std::string login = kind == TestDatabaseKind::mariaDb
                                ? "Driver={MariaDB Unicode};SERVER=127.0.0.1;DATABASE=tests;UID=tester;PORT=" +
                                      std::to_string(MariaDbServer::instance().port())
                                : "Driver={PostgreSQL Unicode};SERVER=127.0.0.1;DATABASE=postgres;UID=tester;PWD=" +
                                      inBraces(PostgresServer::kPassword) +
                                      ";PORT=" + std::to_string(PostgresServer::instance().port());
        // The version has to be set before a connection can be allocated from the environment.
        SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &m_environment);
        SQLSetEnvAttr(m_environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
        SQLAllocHandle(SQL_HANDLE_DBC, m_environment, &m_connection);
        check(SQLDriverConnect(m_connection, nullptr, text(login), SQL_NTS, nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT));
        SQLSetConnectAttr(m_connection, SQL_ATTR_AUTOCOMMIT, SQLPOINTER(SQL_AUTOCOMMIT_OFF), 0);
        SQLAllocHandle(SQL_HANDLE_STMT, m_connection, &statement);
    }
    ~Bare() {
        // From the inside out: ODBC does not free a handle while others that depend on it are
        // allocated.
        SQLFreeHandle(SQL_HANDLE_STMT, statement);
        SQLDisconnect(m_connection);
        SQLFreeHandle(SQL_HANDLE_DBC, m_connection);
        SQLFreeHandle(SQL_HANDLE_ENV, m_environment);
    }
    static void check(SQLRETURN result) {
        if (!SQL_SUCCEEDED(result))
            throw std::runtime_error("the driver failed");
    }
    // By way of void*, since char* does not cast to unsigned char* directly. The pointer holds
    // only as long as the string lives unchanged.
    static SQLCHAR* text(std::string& text) { return static_cast<SQLCHAR*>(static_cast<void*>(text.data())); }
    void prepare(std::string sql) { check(SQLPrepare(statement, text(sql), SQL_NTS)); }
    void commit() { check(SQLEndTran(SQL_HANDLE_DBC, m_connection, SQL_COMMIT)); }

    SQLHANDLE statement = nullptr;

private:
    // A closing brace is doubled, or it would end the value early: "a}b" becomes "{a}}b}". The
    // append adds one brace or none.
    static std::string inBraces(std::string_view text) {
        std::string braced = "{";
        for (const char c : text)
            braced.append(c == '}', '}').push_back(c);
        return braced + "}";
    }

    SQLHANDLE m_environment = nullptr, m_connection = nullptr;
};
