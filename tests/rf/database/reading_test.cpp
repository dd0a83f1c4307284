// Rows that were only read leave no trace on a host's transaction.
#include "tests/rf/database/report.h"

namespace {

// Checks that a report working on a host's transaction neither holds locks after reading nor
// commits what the host has begun. The report uses the transaction of this fixture, while the
// database helper plays the other users who change, query or rename the table in between.
class Reading : public ReportTest {
protected:
    void SetUp() override {
        database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 1)");
        compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
                u"retrieve=\"select id, a from t\" update=\"t\" updatewhere=1");
        report().SetTransaction(transaction.get());
    }
    // The report holds a plain pointer, and the transaction is destroyed before the base class
    // that owns the report.
    void TearDown() override { report().SetTransaction(nullptr); }
    // As long as a transaction has seen the table, nobody else can change it.
    void expectTableIsFree() {
        // Without a timeout a blocked rename would wait and hang the test instead of failing it.
        if (!isSqlite())
            database.run(isPostgres() ? u"set lock_timeout = '1s'" : u"set lock_wait_timeout = 1");
        EXPECT_NO_THROW(database.run(u"alter table t rename to u; alter table u rename to t"));
    }

    std::unique_ptr<CVTransaction> transaction = database.connect();
};
ROWFRAME_ON_EVERY_DATABASE(Reading);

TEST_P(Reading, LeavesNoTransactionOpen) {
    for (const int value : {1, 2, 3}) {
        // A snapshot left open by the previous round would still show the old value here.
        database.run(u"update t set a = " + std::u16string(1, char16_t(u'0' + value)));
        ASSERT_EQ(report().Retrieve(), 1);
        EXPECT_EQ(rows(), "1|" + std::to_string(value) + "\n");
        expectTableIsFree();
    }
}

TEST_P(Reading, SeesWhyASaveWasRefused) {
    ASSERT_EQ(report().Retrieve(), 1);
    database.run(u"update t set a = 7");
    // The report still believes a is 1 while the table has 7, so the save is refused.
    change(0, 2, u"5");
    EXPECT_EQ(report().Update(), -1);
    expectTableIsFree();
    EXPECT_EQ(report().ReselectRow(1), 1);
    EXPECT_EQ(rows(), "1|7\n");
    change(0, 2, u"5");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // Another connection still sees 7, because the update stays uncommitted until the host
    // commits.
    EXPECT_EQ(database.query(u"select a from t"), "7\n");
    EXPECT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(database.query(u"select a from t"), "5\n");
}

// What the host did before stays its own, whatever is read or refused in between.
TEST_P(Reading, LeavesTheHostsWorkAlone) {
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (2, 2)"));
    ASSERT_EQ(report().Retrieve(), 2);
    // Key 2 already belongs to the host's uncommitted row, so this save must collide.
    change(0, 1, u"2");
    EXPECT_EQ(report().Update(), -1);
    // Only the old row is visible outside: the refused save did not commit the host's insert.
    EXPECT_EQ(database.query(u"select id from t"), "1\n");
    ASSERT_TRUE(ShrDbRollback(*transaction));
    ASSERT_EQ(report().Retrieve(), 1);
    expectTableIsFree();
}

} // namespace
