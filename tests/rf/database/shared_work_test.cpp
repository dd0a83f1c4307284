// Several work with the same tables, in transactions of their hosts.
#include "rf/api/entry.h"
#include "rf/data/database/retrieve/replace_select.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class SharedWork : public ReportTest {
protected:
    // In SQLite the names ignore case, so a plain comparison would take zoe for Zoe;
    // AnotherSpellingIsAChange needs just that trap.
    void SetUp() override {
        database.run(u"create table t (id integer primary key, name varchar(40)" +
                     std::u16string(isSqlite() ? u" collate nocase" : u"") +
                     u", pieces integer); insert into t values (1, 'Ann', 1), (2, 'Zoe', 2)");
        open(1);
    }
    // The host's transaction must be handed over again after each compile. The list of messages
    // starts with one empty text, because the tests print messages.back() even when nothing was
    // reported.
    void open(int updateWhere) {
        compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=char(40) name=name "
                u"dbname=\"name\" update=yes) column=(type=long name=pieces dbname=\"pieces\" update=yes) retrieve=\""
                u"select id, name, pieces from t order by id\" update=\"t\" updatewhere=" +
                ShrIntegerText(updateWhere));
        report().SetTransaction(transaction.get());
        messages = {""};
        ASSERT_GE(report().Retrieve(), 0) << messages.back();
    }
    int update() { return rfUpdate(rfHandleOf(*instance)); }
    int retrieve() { return rfRetrieve(rfHandleOf(*instance), nullptr, 0); }
    std::string stored() { return database.query(u"select id, name, pieces from t order by id"); }

    // The report works in this connection, while database.run and database.query use another one.
    // So run() can play the colleague, and stored() tells what has been committed.
    const std::unique_ptr<CVTransaction> transaction = database.connect();
};
ROWFRAME_ON_EVERY_DATABASE(SharedWork);

// Another desk's booking must be seen before a room is given away.
TEST_P(SharedWork, WhoeverHasSavedNothingSeesWhatOthersSave) {
    // None of these acts has saved anything, so none may leave a transaction open. With one left
    // open, rows that others add later might stay unseen.
    const std::pair<const char*, std::function<void()>> acts[] = {
        {"a reselect", [&] { EXPECT_EQ(report().ReselectRow(1), 1); }},
        {"an update without changes", [&] { EXPECT_EQ(update(), 0); }},
        {"a refused update",
         [&] {
             // Zoe has the key 2 already, so the server refuses the statement, and the work that
             // began with it must end at once.
             change(0, 1, u"2");
             EXPECT_EQ(update(), -1);
             EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_DUPLICATE);
         }},
        {"a retrieve that fails",
         [&] {
             // The failing source is replaced right after the retrieve, as the one in the loop
             // must work again.
             report().table->setSource(RFTableKind::select, u"select id, name, pieces from nowhere");
             EXPECT_EQ(retrieve(), -1);
             report().table->setSource(RFTableKind::select, u"select id, name, pieces from t");
         }},
        {"another select",
         [&] { rfReplaceSelect(report(), u"select id, name, pieces from t where upper(name) <> 'X'"); }},
    };
    int rows = 2;
    // The table starts with two rows and gets one more behind each act, so the retrieves must find
    // 3, 4, 5, 6 and at last 7. The select of the last act keeps them all, as no name is X.
    for (const auto& [what, act] : acts) {
        act();
        EXPECT_FALSE(transaction->connection->isWorking()) << what;
        ++rows;
        database.run(u"insert into t values (" + ShrIntegerText(rows) + u", 'new', 0)");
        EXPECT_EQ(retrieve(), rows) << what << ": " << messages.back();
    }
}

TEST_P(SharedWork, AnotherSpellingIsAChange) {
    // They differ from Zoe in case, in an accent and in a trailing blank, which some collations
    // take for equal. Both ways of comparing are tried, as each of them has the changed name in
    // its condition.
    for (const std::u16string_view theirs : {u"zoe", u"Zoë", u"Zoe "}) {
        for (const int updateWhere : {1, 2}) {
            // The round before has left Zoe Miller, so the row is put back before the report reads
            // it. Their spelling comes only after the retrieve.
            database.run(u"update t set name = 'Zoe' where id = 2");
            open(updateWhere);
            database.run(u"update t set name = '" + std::u16string(theirs) + u"' where id = 2");
            change(1, 2, u"Zoe Miller");
            EXPECT_EQ(update(), -1) << ShrToUtf8(theirs) << updateWhere;
            EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CONFLICT);
            EXPECT_EQ(stored(), "1|Ann|1\n2|" + ShrToUtf8(theirs) + "|2\n");
            // Reading the row again makes their spelling the original value, so the same change
            // now finds its row. The commit ends the host's work before the next round writes to
            // this row from the other connection.
            EXPECT_EQ(report().ReselectRow(2), 1);
            change(1, 2, u"Zoe Miller");
            EXPECT_EQ(update(), 0) << messages.back();
            EXPECT_TRUE(ShrDbCommit(*transaction));
        }
    }
}

TEST_P(SharedWork, OthersAreSeenInTheMiddleOfTheWork) {
    if (isSqlite())
        GTEST_SKIP() << "whoever has begun to write keeps all others from it";
    // This update stays uncommitted, so both retrieves run inside open work, and still the second
    // one must count the colleague's row.
    change(0, 3, u"10");
    ASSERT_EQ(update(), 0) << messages.back();
    EXPECT_EQ(retrieve(), 2);
    database.run(u"insert into t values (3, 'new', 0)");
    EXPECT_EQ(retrieve(), 3);
}

// "Read it anew" must not lead to the old row again, nor cost the work that was done before.
TEST_P(SharedWork, AConflictIsMendedInTheMiddleOfTheWork) {
    if (isSqlite())
        GTEST_SKIP() << "whoever has begun to write keeps all others from it";
    // Leaves a conflict inside open work: Ann is written but not committed, the colleague adds 5
    // to Zoe's pieces after the retrieve, and the report's own change to Zoe is then refused.
    const auto meetColleague = [&](std::u16string_view pieces) {
        change(0, 3, pieces);
        ASSERT_EQ(update(), 0) << messages.back();
        EXPECT_EQ(retrieve(), 2);
        database.run(u"update t set pieces = pieces + 5 where id = 2");
        change(1, 3, u"20");
        EXPECT_EQ(update(), -1);
        EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CONFLICT);
    };
    meetColleague(u"10");
    // The retrieve shows both sides: Ann's 10, which only this transaction knows yet, and Zoe's 2
    // + 5 = 7 from the colleague.
    EXPECT_EQ(retrieve(), 2) << messages.back();
    EXPECT_EQ(rows(), "1|Ann|10\n2|Zoe|7\n");
    EXPECT_EQ(report().ReselectRow(2), 1);
    change(1, 3, u"8");
    EXPECT_EQ(update(), 0) << messages.back();
    EXPECT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(stored(), "1|Ann|10\n2|Zoe|8\n");
    if (!isMariaDb())
        return;
    // A session may be told to go on showing what was there when the work began.
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"set tx_isolation = 'REPEATABLE-READ'"));
    // Zoe had 8 before, so the colleague leaves 13. In a repeatable read a plain select would go
    // on showing the 8, so the retrieve fails instead of bringing the old row back, while
    // ReselectRow gets the 13.
    meetColleague(u"11");
    EXPECT_EQ(retrieve(), -1);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_LOST);
    EXPECT_EQ(report().ReselectRow(2), 1);
    EXPECT_EQ(rows(), "1|Ann|11\n2|Zoe|13\n");
}

// Without an answer about its columns, values might be rounded and somebody's new accent be overwritten.
TEST_P(SharedWork, NothingIsWrittenByGuess) {
    if (!isPostgres())
        GTEST_SKIP() << "the others tell of a table that somebody has locked";
    const auto hasty = database.connect(u"Timeout=1"), other = database.connect();
    report().SetTransaction(hasty.get());
    change(1, 2, u"Zoe Miller");
    ASSERT_TRUE(ShrDbExecuteImmediate(*other, u"lock table t"));
    // From here on the host hears only of this update, so a preview in the list would mean that a
    // statement was made without knowledge of the columns.
    host->heard.clear();
    EXPECT_EQ(update(), -1);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_LOCKED) << ShrToUtf8(rfGetFailure());
    EXPECT_THAT(host->heard, testing::Not(testing::Contains(HasSubstr("preview"))));
}

// The driver asks the catalogue, too, and tells nobody that it had to wait too long.
TEST_P(SharedWork, NobodyRollsBackWhatNobodyHasDone) {
    if (!isPostgres())
        GTEST_SKIP() << "other drivers ask nothing";
    const auto hasty = database.connect(u"Timeout=1"), other = database.connect();
    report().SetTransaction(hasty.get());
    change(1, 2, u"Zoe Miller");
    // PostgreSQL keeps the defaults of columns in pg_attrdef, so with this lock a question about
    // the columns has to wait while the table t itself is free.
    ASSERT_TRUE(ShrDbExecuteImmediate(*other, u"lock table pg_attrdef"));
    EXPECT_EQ(update(), -1);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_LOCKED) << ShrToUtf8(rfGetFailure());
    ASSERT_TRUE(ShrDbRollback(*other));
    // Once the lock is gone, the same update goes through on the same connection, without a
    // rollback by the host in between.
    EXPECT_EQ(update(), 0) << messages.back();
}

// The server lets a procedure read, and refuses what it does behind its rows.
TEST_P(SharedWork, AProcedureThatWritesBehindItsRowsRunsOnce) {
    if (!isMariaDb())
        GTEST_SKIP() << "only MariaDB's procedures go on behind their rows";
    // Puts the given statements behind the select of p, so the same procedure once only reads and
    // once also writes.
    const auto define = [&](std::u16string_view body) {
        const auto host = database.connect();
        ASSERT_TRUE(ShrDbExecuteImmediate(*host, u"create or replace procedure p() begin select id, name, pieces from "
                                                 u"t order by id; " +
                                                     std::u16string(body) + u" end"));
    };
    compile(
        u"column=(type=long name=id dbname=\"id\") column=(type=char(40) name=name dbname=\"name\") column=(type=long "
        u"name=pieces dbname=\"pieces\") procedure=\"1 execute p\"");
    report().SetTransaction(transaction.get());
    define(u"");
    EXPECT_EQ(retrieve(), 2) << messages.back();
    EXPECT_FALSE(transaction->connection->isWorking());
    // The rows come from the select before the update, so they show 1 and 2. The work stays open
    // for the host, and after its commit the pieces are 2 and 3; a second run of the procedure
    // would have made them 3 and 4.
    define(u"update t set pieces = pieces + 1;");
    EXPECT_EQ(retrieve(), 2) << messages.back();
    EXPECT_EQ(rows(), "1|Ann|1\n2|Zoe|2\n");
    EXPECT_TRUE(transaction->connection->isWorking());
    EXPECT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(stored(), "1|Ann|2\n2|Zoe|3\n");
}

} // namespace
