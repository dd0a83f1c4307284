// An empty database of any kind, for tests that must hold on all.
#pragma once

#include "runtime/database/transaction.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <string>
#include <string_view>

// The way that tests go to their databases. The variable ROWFRAME_TEST_ROAD chooses it: "bound" or "literal" lead
// through the driver module.
enum class TestRoad { classic, driverBound, driverLiteral };
TestRoad testRoad();
// What a statement is expected to say, where the test itself has not chosen how values travel.
inline std::string boundOrLiteral(std::string bound, std::string literal) {
    return testRoad() == TestRoad::driverLiteral ? literal : bound;
}

enum class TestDatabaseKind { sqlite, postgres, mariaDb };

class TestDatabase {
public:
    explicit TestDatabase(TestDatabaseKind kind);
    ~TestDatabase();
    TestDatabase(const TestDatabase&) = delete;

    const TestDatabaseKind kind;
    // How to log in, with settings that a test wants besides.
    ShrDbLogin login(std::u16string_view settings = {}, TestRoad road = testRoad()) const;
    std::unique_ptr<CVTransaction> connect(std::u16string_view settings = {}) const;

    // Runs statements separated by ";" and commits.
    void run(std::u16string_view statements);
    // All rows as text: "1|a\n2|\n", as others see them now.
    std::string query(std::u16string_view select);

private:
    ShrDbLogin classicLogin(std::u16string_view settings) const;

    std::filesystem::path m_file;
    std::unique_ptr<CVTransaction> m_transaction;
};

// The base of a test that runs on every kind of database.
class DatabaseTest : public testing::TestWithParam<TestDatabaseKind> {
protected:
    bool isPostgres() const { return GetParam() == TestDatabaseKind::postgres; }
    bool isMariaDb() const { return GetParam() == TestDatabaseKind::mariaDb; }
    bool isSqlite() const { return GetParam() == TestDatabaseKind::sqlite; }
    // Column types that every database names differently.
    std::u16string identityType() const {
        return isPostgres() ? u"serial" : isMariaDb() ? u"integer auto_increment" : u"integer";
    }
    std::u16string momentType() const { return isMariaDb() ? u"datetime(6)" : u"timestamp"; }
    TestDatabase database{GetParam()};
};

std::string testDatabaseName(const testing::TestParamInfo<TestDatabaseKind>& info);
#define ROWFRAME_ON_EVERY_DATABASE(Suite)                                                                              \
    INSTANTIATE_TEST_SUITE_P(                                                                                          \
        Database, Suite,                                                                                               \
        testing::Values(TestDatabaseKind::sqlite, TestDatabaseKind::postgres, TestDatabaseKind::mariaDb),              \
        testDatabaseName)
