// Other threads end what takes long, and share a connection.
#include "include/rowframe/transaction.h"
#include "rf/api/entry.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"
#include "tests/support/cut_connection.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace {

using namespace std::chrono_literals;

// Ends retrieves, updates and statements from a second thread, and lets several threads share one
// transaction. Usually one thread runs the work while another calls rfDBCancel() or
// rfTransactionCancel() until the answer is 1; the work then has to come back early and give the
// cancel as its reason. Some tests lead the connection through a CutConnection, whose isSilent
// makes the server seem to hang. Limits of some seconds tell work that was ended from work that
// ran its course. A report on a shared transaction has to be freed before the transaction is.
constexpr char16_t kOneText[] = u"column=(type=char(99) name=a dbname=\"a\") retrieve=\"select 'x'\"";

class OtherThreads : public ReportTest {
protected:
    // It would take half a minute.
    std::u16string slowSelect() const {
        // PostgreSQL and MariaDB can sleep, and the result is made a text to fit the text column
        // of the report. SQLite has no such function, so it counts to 1000000000 instead.
        return isPostgres()  ? u"select cast(pg_sleep(30) as varchar(9))"
               : isMariaDb() ? u"select concat(sleep(30), '')"
                             : u"with recursive n(i) as (select 1 union all select i + 1 from n where i < 1000000000) "
                               u"select max(i) from n";
    }
    RFTransaction* share() const { return share(database.login()); }
    // Connects a transaction through the public interface. The caller owns it and has to give it
    // to rfFreeTransaction().
    static RFTransaction* share(const ShrDbLogin& login) {
        // What the login does not give becomes an empty text. The pointers lead into the login
        // itself, which has to live until the transaction has been created.
        const auto text = [](const std::optional<std::u16string>& given) { return given ? given->c_str() : u""; };
        const RFLogin texts = {
            text(login.dbms),        text(login.database), text(login.server),           text(login.logId),
            text(login.logPassword), text(login.userId),   text(login.databasePassword), text(login.parameters)};
        RFTransaction* const transaction = rfCreateTransaction(&texts);
        EXPECT_EQ(rfTransactionConnect(transaction), 0) << ShrToUtf8(rfGetFailure());
        return transaction;
    }
    // What the work answers when another thread ends it, as soon as there is something to end after the pause.
    int ended(std::chrono::milliseconds pause, const std::function<int(RFWindow)>& work) {
        const RFWindow window = rfHandleOf(*instance);
        const auto begin = std::chrono::steady_clock::now();
        std::thread other([&] {
            std::this_thread::sleep_for(pause);
            // With a pause of 0 the first cancel may come before the work has begun. It is then
            // refused with this one reason and tried again. The ten seconds keep the loop from
            // running on if nothing can ever be ended.
            while (rfDBCancel(window) != 1 && std::chrono::steady_clock::now() - begin < 10s)
                EXPECT_EQ(ShrToUtf8(rfGetFailure()), "Nothing runs that could be ended.");
        });
        const int result = work(window);
        // The slow select takes 30 seconds where the server sleeps, so less than 10 means that it
        // did not simply finish.
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
        other.join();
        return result;
    }
};
ROWFRAME_ON_EVERY_DATABASE(OtherThreads);

TEST_P(OtherThreads, EndASlowSelect) {
    compile(kOneText);
    ASSERT_EQ(report().Retrieve(), 1);
    // Without a pause the cancel falls into the beginning of the work, perhaps while it still
    // connects. After 300 ms the select is well under way. Each round uses the same report, so a
    // cancel left over from one would spoil the next.
    for (const auto pause : {0ms, 0ms, 300ms}) {
        report().SetSQLSelect(slowSelect());
        EXPECT_EQ(ended(pause, [](RFWindow window) { return rfRetrieve(window, nullptr, 0); }), RF_FAILED);
        EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
        EXPECT_EQ(rows(), "x\n") << "the old rows stay";
        report().SetSQLSelect(u"select 'x'");
        EXPECT_EQ(report().Retrieve(), 1) << "nothing is left of the cancel";
    }
}

// Also while the report lives on, and however the end came.
TEST_P(OtherThreads, LeaveNothingLocked) {
    database.run(u"create table t (n integer); insert into t values (0), (1), (2), (3), (4), (5), (6), (7), (8), (9)");
    const auto expectFree = [&] {
        // With this short timeout a lock that was left behind shows as a failed update and not as
        // a test that hangs.
        const auto other = database.connect(u"Timeout=1");
        EXPECT_TRUE(ShrDbExecuteImmediate(*other, u"update t set n = n + 1")) << ShrToUtf8(other->errorText);
        EXPECT_TRUE(ShrDbCommit(*other)) << ShrToUtf8(other->errorText);
    };
    // Seven times the ten rows make 10,000,000. The order by needs them all before the first can
    // be given, so after 100 ms the work is still going on.
    compile(u"column=(type=long name=n dbname=\"n\") retrieve=\"select a.n from t a, t b, t c, t d, t e, t f, t g "
            u"order by a.n * b.n + c.n\"");
    EXPECT_EQ(ended(100ms, [](RFWindow window) { return rfRetrieve(window, nullptr, 0); }), RF_FAILED);
    expectFree();
    compile(u"column=(type=long name=n dbname=\"n\") retrieve=\"select n from t\" retrieve.asneeded=yes");
    report().detail->height = report().settings.viewHeight = 100;
    ASSERT_EQ(report().Retrieve(), 2);
    // Here no call is running: 2 of the 10 rows are shown, and the select is open for the rest.
    // The cancel has to close it, although the report stays.
    std::thread([&] { EXPECT_EQ(rfDBCancel(rfHandleOf(*instance)), 1); }).join();
    expectFree();
}

// A server may hang without closing. Neither the work nor whoever ends it waits for that.
TEST_P(OtherThreads, NeedNoAnswerFromTheServer) {
    if (isSqlite())
        GTEST_SKIP() << "it has no server";
    CutConnection line(isPostgres() ? PostgresServer::instance().port() : MariaDbServer::instance().port());
    compile(kOneText, u"Timeout=2");
    // Only the report's connection goes through the line. The fixture's own does not, so it still
    // reaches the server when the line is silent.
    report().table->connection.login = line.loginThrough(report().table->connection.login);
    report().SetSQLSelect(slowSelect());
    // The silence begins at 500 ms and the cancel comes at 800 ms, so neither the select nor the
    // cancel can count on an answer through the line.
    std::thread hangs([&] {
        std::this_thread::sleep_for(500ms);
        line.isSilent = true;
    });
    auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(ended(800ms, [](RFWindow window) { return rfRetrieve(window, nullptr, 0); }), RF_FAILED);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
    // The silence is certain from here on, so the next retrieve has to fail while it connects. The
    // timeout of 2 seconds keeps that short.
    hangs.join();
    begin = std::chrono::steady_clock::now();
    EXPECT_EQ(report().Retrieve(), -1) << "nobody lets us in";
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    // The same report has to connect anew once the server answers again.
    line.isSilent = false;
    report().SetSQLSelect(u"select 'x'");
    EXPECT_EQ(report().Retrieve(), 1) << messages.back();
}

// A connection on which nothing runs is closed soon as well, although the server hangs.
TEST_P(OtherThreads, LeaveAServerThatHangs) {
    if (isSqlite())
        GTEST_SKIP() << "it has no server";
    CutConnection line(isPostgres() ? PostgresServer::instance().port() : MariaDbServer::instance().port());
    database.run(u"create table t (a integer)");
    // Three connections are caught by the silence: one that has done nothing, one with an insert
    // that is not committed, and that of the report, whose select is still open.
    RFTransaction* const idle = share(line.loginThrough(database.login()));
    RFTransaction* const working = share(line.loginThrough(database.login()));
    EXPECT_EQ(rfTransactionExecute(working, u"insert into t values (1)"), 0) << ShrToUtf8(rfGetFailure());
    // It fetches 10 rows at a time of 500 and shows 2, so most of them have not been fetched when
    // the line goes silent.
    compile(
        u"column=(type=long name=n dbname=\"n\") retrieve=\"with recursive n(i) as (select 1 union all select i + 1 "
        u"from n where i < 500) select i from n\" retrieve.asneeded=yes",
        u"Fetch=10");
    report().table->connection.login = line.loginThrough(report().table->connection.login);
    report().detail->height = report().settings.viewHeight = 100;
    ASSERT_EQ(report().Retrieve(), 2);

    line.isSilent = true;
    const auto begin = std::chrono::steady_clock::now();
    std::thread patience([&] { // or a failure would last for ever
        // After 20 seconds the line speaks again, so that a close that waits for the server comes
        // back and fails the limit of 10 seconds below. Setting isSilent to false ends this loop
        // early.
        while (line.isSilent && std::chrono::steady_clock::now() - begin < 20s)
            std::this_thread::sleep_for(50ms);
        line.isSilent = false;
    });
    EXPECT_EQ(rfDBCancel(rfHandleOf(*instance)), 1);
    EXPECT_EQ(rfFreeTransaction(idle), 1);
    EXPECT_EQ(rfFreeTransaction(working), 1);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    line.isSilent = false;
    patience.join();
    // The insert was never committed, so freeing its transaction must not have saved it.
    EXPECT_EQ(database.query(u"select a from t"), "");
}

// The rows that have come by then stay, as when the host stops them in an event.
TEST_P(OtherThreads, EndASelectWithManyRows) {
    database.run(u"create table t (n integer); insert into t values (0), (1), (2), (3), (4), (5), (6), (7), (8), (9)");
    // There is no order by here, so rows can arrive before the select is over. That is why the
    // cancel may find some of the 10,000,000 in the report.
    compile(u"column=(type=long name=n dbname=\"n\") retrieve=\"select a.n from t a, t b, t c, t d, t e, t f, t g\"");
    const int count = ended(50ms, [](RFWindow window) { return rfRetrieve(window, nullptr, 0); });
    EXPECT_LT(count, 10'000'000);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
    // The count is negative if the cancel came before the first row, and the report is then empty.
    // Otherwise it is the number of rows that stay.
    EXPECT_EQ(report().RowCount(), std::max(count, 0));
}

// Who asks for rows takes 0 for an empty table.
TEST_P(OtherThreads, EndASelectThatHasGivenNoRow) {
    compile(u"column=(type=char(99) name=a dbname=\"a\") retrieve=\"select a from (select 'x' a) t where a = 'y'\"");
    const RFWindow window = rfHandleOf(*instance);
    EXPECT_EQ(rfRetrieve(window, nullptr, 0), 0);
    // The cancel comes in the last event, when the select is over and has given nothing. The event
    // waits for the other thread, so the cancel is certain to arrive before rfRetrieve() returns.
    // The answer has to be RF_FAILED, since 0 would look like the empty table above.
    host->actions[RFEventCode::retrieveEnd] = [&](RFInstance&) {
        std::thread([&] { EXPECT_EQ(rfDBCancel(window), 1); }).join();
    };
    EXPECT_EQ(rfRetrieve(window, nullptr, 0), RF_FAILED);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
}

// What follows the rows of a procedure may take longer than they did.
TEST_P(OtherThreads, EndAProcedureThatHasGivenItsRows) {
    if (!isMariaDb())
        GTEST_SKIP() << "its procedures are over by then";
    RFTransaction* const transaction = share();
    // MariaDB commits by itself when it creates a procedure, so it is still there after the
    // transaction has been freed.
    EXPECT_EQ(rfTransactionExecute(transaction, u"create procedure slow() begin select 'x'; do sleep(30); end"), 0);
    rfFreeTransaction(transaction);
    compile(kOneText);
    report().SetSQLSelect(u"call slow()");
    // The row has long arrived when the cancel meets the sleep behind it. So the answer is the 1
    // row, and only the failure text tells of the cancel.
    EXPECT_EQ(ended(300ms, [](RFWindow window) { return rfRetrieve(window, nullptr, 0); }), 1);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
}

// Without a report.
TEST_P(OtherThreads, EndAStatement) {
    RFTransaction* const transaction = share();
    for (const auto pause : {0ms, 300ms}) {
        std::thread other([&] {
            std::this_thread::sleep_for(pause);
            // As long as no statement runs the answer is not 1, and the cancel is tried again. So
            // it does not matter which of the two threads is first.
            while (rfTransactionCancel(transaction) != 1)
                std::this_thread::yield();
        });
        const auto begin = std::chrono::steady_clock::now();
        EXPECT_EQ(rfTransactionExecute(transaction, slowSelect().c_str()), RF_FAILED);
        EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
        other.join();
        // PostgreSQL refuses further statements in a transaction after an error until it is rolled
        // back. The select below shows that the connection can be used again.
        EXPECT_EQ(rfTransactionRollback(transaction), 0) << ShrToUtf8(rfGetFailure());
        EXPECT_EQ(rfTransactionExecute(transaction, u"select 'x'"), 0) << ShrToUtf8(rfGetFailure());
    }
    // Nothing runs now. A cancel has to say so and must not wait for the next statement.
    EXPECT_EQ(rfTransactionCancel(transaction), RF_NO_CURRENT);
    rfFreeTransaction(transaction);
}

// What has run is never called cancelled, and what was cancelled never says that it has run.
TEST_P(OtherThreads, HearWhetherAStatementWasEnded) {
    RFTransaction* const transaction = share();
    // The other thread waits 0 to 290 microseconds between its tries, depending on the round. So
    // the cancels fall before, into and just behind the short selects.
    for (int round = 0; round < 300; ++round) {
        std::atomic<bool> isEnded = false;
        std::thread other([&] {
            while (rfTransactionCancel(transaction) != 1)
                std::this_thread::sleep_for(round % 30 * 10us);
            isEnded = true;
        });
        int result = 0;
        // The selects go on until one fails or the cancel has been told that it worked. If that
        // was said of a statement that ran to its end, isEnded stops the loop with a result of 0,
        // and the check below fails. Without isEnded the loop would then never end.
        while (result == 0 && !isEnded)
            result = rfTransactionExecute(transaction, u"select 'x'");
        EXPECT_EQ(result, RF_FAILED);
        EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
        other.join();
    }
    // No round rolls back by itself, so each one also starts on whatever the cancel before it has
    // left.
    EXPECT_EQ(rfTransactionRollback(transaction), 0) << ShrToUtf8(rfGetFailure());
    rfFreeTransaction(transaction);
}

// The next commit must not save the statement either. Work before it may be lost with it, but then the host is told.
TEST_P(OtherThreads, LeaveNothingOfAStatementThatTheyEnd) {
    database.run(u"create table t (a integer)");
    RFTransaction* const transaction = share();
    int saved = 0;
    for (int round = 0; round < 100; ++round) {
        // With one statement to a commit the cancel often meets the commit. With 50 there is
        // usually work before it that may be lost.
        const int most = round % 2 == 0 ? 1 : 50; // statements of one commit
        std::thread other([&] {
            while (rfTransactionCancel(transaction) != 1)
                std::this_thread::sleep_for(round % 30 * 10us);
        });
        // Only inserts that answered 0 and whose commit answered 0 are counted. If the cancel
        // meets the 21st insert of a commit, written is 20: either the commit works and saved
        // grows by 20, or it fails, the rollback drops them and saved stays.
        for (int result = 0; result == 0;) {
            int written = 0;
            while (written < most && (result = rfTransactionExecute(transaction, u"insert into t values (1)")) == 0)
                ++written;
            if (rfTransactionCommit(transaction) == 0)
                saved += written;
            else
                result = rfTransactionRollback(transaction) == 0 ? RF_FAILED : 0;
        }
        other.join();
        EXPECT_EQ(rfTransactionRollback(transaction), 0) << ShrToUtf8(rfGetFailure());
        // The fixture asks on its own connection, so it sees only what was committed. A row too
        // many is a cancelled insert that was saved, a row too few is a loss that nobody was told
        // of.
        ASSERT_EQ(database.query(u"select count(*) from t"), std::to_string(saved) + "\n") << round;
    }
    rfFreeTransaction(transaction);
}

TEST_P(OtherThreads, EndAnUpdateThatWaitsForALock) {
    database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 1)");
    // The timeout is far longer than the test, so it is the cancel that ends the waiting and not
    // the timeout.
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
            u"retrieve=\"select id, a from t\" update=\"t\"",
            u"Timeout=60");
    ASSERT_EQ(report().Retrieve(), 1);
    change(0, 2, u"5");
    const auto other = database.connect();
    // This is not committed and so keeps its lock, on which the update of the report has to wait.
    ASSERT_TRUE(ShrDbExecuteImmediate(*other, u"update t set a = 3"));
    EXPECT_EQ(ended(100ms, [](RFWindow window) { return rfUpdate(window); }), RF_FAILED);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled. Nothing was saved.");
    // Only now is the lock gone. The value 3 goes with it, so the second update meets the row as
    // it was retrieved.
    ASSERT_TRUE(ShrDbRollback(*other));
    EXPECT_EQ(report().Update(), 0) << "the change is still to be saved";
    EXPECT_EQ(database.query(u"select a from t"), "5\n");
}

// What was saved is never called cancelled, however late somebody comes.
TEST_P(OtherThreads, HearWhetherAnUpdateWasEnded) {
    database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 0)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
            u"retrieve=\"select id, a from t\" update=\"t\"");
    ASSERT_EQ(report().Retrieve(), 1);
    const RFWindow window = rfHandleOf(*instance);
    int saved = 0;
    for (int round = 1; round <= 100; ++round) {
        int cancel = 0;
        change(0, 2, ShrIntegerText(round));
        std::thread other([&] {
            // The cancel comes 0.1 ms after the start in the first round and 10 ms in the last, so
            // it wanders over the update and past its end.
            std::this_thread::sleep_for(round * 100us);
            cancel = rfDBCancel(window);
        });
        const int result = rfUpdate(window);
        // The failure belongs to this thread and is read right after the update. The variable
        // cancel may be read only after the join, since the other thread writes it.
        const std::string reason = ShrToUtf8(rfGetFailure());
        other.join();
        // Both sides must tell the same story: a cancel that heard 1 goes with a failed update,
        // and any other answer with a saved one.
        EXPECT_EQ(result, cancel == 1 ? RF_FAILED : 0);
        EXPECT_EQ(reason, cancel == 1 ? "The work was cancelled. Nothing was saved." : "");
        saved = result == 0 ? round : saved;
        // After a cancelled round the table still has the value of the last round that was saved,
        // and the report goes on with the next number.
        ASSERT_EQ(database.query(u"select a from t"), std::to_string(saved) + "\n");
    }
}

// Rows that would come on demand do not come any more. A cancel that comes too late does nothing.
TEST_P(OtherThreads, EndWhatWouldComeOnDemand) {
    compile(
        u"column=(type=long name=n dbname=\"n\") retrieve=\"with recursive n(i) as (select 1 union all select i + 1 "
        u"from n where i < 500) select i from n\" retrieve.asneeded=yes");
    report().detail->height = report().settings.viewHeight = 100;
    const int shown = report().Retrieve();
    ASSERT_EQ(shown, 2);
    const RFWindow window = rfHandleOf(*instance);
    // The select is open with 498 rows to come, which counts as something that can be ended,
    // although no call is running.
    std::thread([&] { EXPECT_EQ(rfDBCancel(window), 1); }).join();
    report().RetrieveMore(true);
    EXPECT_EQ(report().RowCount(), shown);
    std::thread([&] { EXPECT_EQ(rfDBCancel(window), RF_NO_CURRENT); }).join();
    // A new retrieve starts from the beginning. It shows 2 rows and can fetch up to all 500, so
    // the cancels have left nothing behind.
    EXPECT_EQ(report().Retrieve(), shown);
    report().RetrieveMore(true);
    EXPECT_EQ(report().RowCount(), 500);
}

// A report of a thread's own, on a transaction that others use as well.
class Sharing {
public:
    Sharing(RFTransaction* transaction, const std::u16string& table)
        : m_instance(rfCompile((u"release 25; table(" + table + u")").c_str(), nullptr, nullptr)),
          window(rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, m_instance)) {
        rfSetTrans(window, transaction);
    }
    // Freeing the instance is all there is to do here. The transaction belongs to whoever passed
    // it in and has to outlive this object.
    ~Sharing() { rfFree(m_instance); }
    // Two copies would free the same instance.
    Sharing(const Sharing&) = delete;

private:
    // This stands before window on purpose: members are initialised in the order of their
    // declaration, and the window is created from the instance.
    RFInstance* const m_instance;

public:
    const RFWindow window;
};

TEST_P(OtherThreads, ShareATransaction) {
    database.run(
        u"create table t (id integer primary key, a integer); insert into t values (1, 0), (2, 0), (3, 0), (4, 0)");
    RFTransaction* const transaction = share();
    constexpr int kThreads = 4, kRounds = 25;
    std::vector<std::thread> threads;
    for (int thread = 1; thread <= kThreads; ++thread)
        threads.emplace_back([=] {
            const std::u16string id = ShrIntegerText(thread);
            const Sharing report(transaction,
                                 u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a "
                                 u"dbname=\"a\" update=yes) retrieve=\"select id, a from t where id = " +
                                     id + u"\" update=\"t\"");
            // This select cannot work. Its failure in every round has to reach only the thread
            // that asked, and must not spoil the work of the others.
            const Sharing wrong(transaction,
                                u"column=(type=long name=a dbname=\"a\") retrieve=\"select no from where\"");
            for (int32_t round = 1; round <= kRounds; ++round) {
                ASSERT_EQ(rfRetrieve(report.window, nullptr, 0), 1) << ShrToUtf8(rfGetFailure());
                ASSERT_EQ(rfSetItemLong(report.window, 1, 2, &round), 0);
                ASSERT_EQ(rfUpdate(report.window), 0) << ShrToUtf8(rfGetFailure());
                // The transaction is shared, so this also commits what other threads have saved by
                // then.
                ASSERT_EQ(rfTransactionCommit(transaction), 0) << ShrToUtf8(rfGetFailure());
                ASSERT_EQ(rfRetrieve(wrong.window, nullptr, 0), RF_FAILED);
                ASSERT_THAT(ShrToUtf8(rfGetFailure()), testing::StartsWith("Select Error: "));
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(rfFreeTransaction(transaction), 1);
    // Each thread ends with the value of its last round, so the 4 rows all have 25.
    EXPECT_EQ(database.query(u"select count(*) from t where a = 25"), "4\n");
}

// In an event of a retrieve the host waits for another thread that needs the same transaction.
TEST_P(OtherThreads, DoNotWaitForATransactionForEver) {
    RFTransaction* const transaction = share();
    {
        const Sharing busy(transaction, kOneText), other(transaction, kOneText);
        // These are static because the function below is passed as a plain pointer and so can
        // capture nothing.
        static RFWindow wanted;
        static std::string refusal;
        wanted = other.window;
        DS_SetNotifyFunc(rfGetProgram(busy.window),
                         [](RFWindow, uint32_t, uint32_t event, RFWindow, void*, RFInstance*) -> int64_t {
                             // The upper half of the number tells the event. At this point the
                             // retrieve holds the transaction, and its thread waits in join() for
                             // another that wants it too. If that one waited without end, neither
                             // could go on, so it has to be refused.
                             if (event >> 16 == RF_SQL_PREVIEW)
                                 std::thread([] {
                                     EXPECT_EQ(rfRetrieve(wanted, nullptr, 0), RF_FAILED);
                                     refusal = ShrToUtf8(rfGetFailure());
                                 }).join();
                             return 0;
                         });
        EXPECT_EQ(rfRetrieve(busy.window, nullptr, 0), 1) << ShrToUtf8(rfGetFailure());
        EXPECT_EQ(refusal, "Another thread is at work with the transaction.");
        // The refusal was only for that moment. With the first retrieve over, the same report gets
        // the transaction.
        EXPECT_EQ(rfRetrieve(wanted, nullptr, 0), 1) << ShrToUtf8(rfGetFailure());
    }
    rfFreeTransaction(transaction);
}

// Whichever of the two calls somebody knows, it ends whatever waits there, and costs nothing of what was done before.
TEST_P(OtherThreads, EndWhateverWaitsForATable) {
    if (isSqlite())
        GTEST_SKIP() << "nobody can hold one for long there";
    database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 0); "
                 u"create table done (a integer)");
    RFTransaction* const transaction = share();
    {
        const Sharing report(transaction, u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a "
                                          u"dbname=\"a\" update=yes) retrieve=\"select id, a from t\" update=\"t\"");
        ASSERT_EQ(rfRetrieve(report.window, nullptr, 0), 1) << ShrToUtf8(rfGetFailure());
        constexpr int32_t kNew = 5;
        // This change stays unsaved through all the cancels below, and the update at the end has
        // to save it.
        ASSERT_EQ(rfSetItemLong(report.window, 1, 2, &kNew), 0);
        // This is work of the host in the same transaction, not yet committed. None of the cancels
        // may undo it, which the last query checks.
        ASSERT_EQ(rfTransactionExecute(transaction, u"insert into done values (1)"), 0);
        const auto other = database.connect();
        // These locks keep out readers too, so the retrieve and the reselect have to wait as well
        // as the updates.
        ASSERT_TRUE(ShrDbExecuteImmediate(*other, isPostgres() ? u"lock table t in access exclusive mode"
                                                               : u"lock tables t write"));

        // Each answers less than 0 when it fails. The reselect gives 1 for success, so its answer
        // is turned into 0 or -1.
        const std::pair<const char*, std::function<int64_t()>> works[] = {
            {"retrieve", [&] { return rfRetrieve(report.window, nullptr, 0); }},
            {"update", [&] { return rfUpdate(report.window); }},
            {"part of a save", [&] { return rfSendMessage(report.window, RFM_UPDATE, 0, 1); }},
            {"reselect", [&] { return rfSendMessage(report.window, RFM_RESELECTROW, 0, 1) == 1 ? 0 : -1; }},
        };
        for (const bool isByTransaction : {false, true})
            for (const auto& [name, work] : works) {
                const auto begin = std::chrono::steady_clock::now();
                std::thread watchdog([&] {
                    std::this_thread::sleep_for(200ms);
                    // The cancel begins after 200 ms, when the work should be waiting, and is
                    // tried again until it is heard. After 20 seconds it gives up, so that the
                    // join below comes back.
                    while ((isByTransaction ? rfTransactionCancel(transaction) : rfDBCancel(report.window)) != 1 &&
                           std::chrono::steady_clock::now() - begin < 20s)
                        std::this_thread::sleep_for(10ms);
                });
                EXPECT_LT(work(), 0) << name;
                EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CANCELLED) << name << ": " << ShrToUtf8(rfGetFailure());
                watchdog.join();
                EXPECT_LT(std::chrono::steady_clock::now() - begin, 3s) << name;
            }
        // Only PostgreSQL ties the lock to the transaction. In MariaDB a rollback would leave the
        // table locked.
        ASSERT_TRUE(ShrDbExecuteImmediate(*other, isPostgres() ? u"rollback" : u"unlock tables"));
        EXPECT_EQ(rfUpdate(report.window), 0) << ShrToUtf8(rfGetFailure());
    }
    EXPECT_EQ(rfTransactionCommit(transaction), 0) << ShrToUtf8(rfGetFailure());
    rfFreeTransaction(transaction);
    EXPECT_EQ(database.query(u"select a from done") + database.query(u"select a from t"), "1\n5\n");
}

// However the work breaks: whoever reads "locked" or "lost" would save once more what somebody has cancelled.
TEST_P(OtherThreads, HearOfACancelWhateverTheServerDoes) {
    if (isSqlite())
        GTEST_SKIP() << "it has no server";
    CutConnection line(isPostgres() ? PostgresServer::instance().port() : MariaDbServer::instance().port());
    database.run(u"create table t (id integer primary key, a integer)");
    RFTransaction* const transaction = share(line.loginThrough(database.login()));
    {
        const Sharing report(transaction,
                             u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=long "
                             u"name=a dbname=\"a\" update=yes) retrieve=\"select id, a from t\" update=\"t\"");
        const auto other = database.connect();
        // The silence falls at once, or 200 or 600 ms later, so it meets the ending of the update
        // at different steps. The reason has to be the cancel in each case.
        for (const auto pause : {0ms, 200ms, 600ms}) { // between the cancel and the silence
            ASSERT_EQ(rfRetrieve(report.window, nullptr, 0), 0) << ShrToUtf8(rfGetFailure());
            ASSERT_EQ(rfSendMessage(report.window, RFM_INSERTROW, 0, 0), 1);
            constexpr int32_t kNew = 5;
            ASSERT_EQ(rfSetItemLong(report.window, 1, 1, &kNew), 0);
            // The lock keeps the insert waiting, so that the cancel after 300 ms finds the update
            // still at work.
            ASSERT_TRUE(ShrDbExecuteImmediate(*other, isPostgres() ? u"lock table t in access exclusive mode"
                                                                   : u"lock tables t write"));
            std::thread watchdog([&] {
                std::this_thread::sleep_for(300ms);
                EXPECT_EQ(rfDBCancel(report.window), 1);
                std::this_thread::sleep_for(pause);
                line.isSilent = true;
            });
            EXPECT_EQ(rfUpdate(report.window), RF_FAILED);
            EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CANCELLED) << ShrToUtf8(rfGetFailure());
            watchdog.join();
            line.isSilent = false;
            ASSERT_TRUE(ShrDbExecuteImmediate(*other, isPostgres() ? u"rollback" : u"unlock tables"));
            // The answer is not checked, since the connection may be lost by now. Connecting again
            // gives the next round a working one.
            rfTransactionRollback(transaction);
            ASSERT_EQ(rfTransactionConnect(transaction), 0) << ShrToUtf8(rfGetFailure());
        }
    }
    rfFreeTransaction(transaction);
    // The row was inserted in three rounds and cancelled in each, so none may be there.
    EXPECT_EQ(database.query(u"select id from t"), "");
}

// What is in the host's transaction can still be taken back, up to the last word of the server.
TEST_P(OtherThreads, EndAnUpdateAtItsLastStep) {
    if (!isPostgres())
        GTEST_SKIP() << "the last step needs no server";
    CutConnection line(PostgresServer::instance().port());
    database.run(u"create table t (id integer primary key)");
    RFTransaction* const transaction = share(line.loginThrough(database.login()));
    {
        const Sharing report(transaction, u"column=(type=long name=id dbname=\"id\" key=yes update=yes) "
                                          u"retrieve=\"select id from t\" update=\"t\"");
        ASSERT_EQ(rfSendMessage(report.window, RFM_INSERTROW, 0, 0), 1);
        constexpr int32_t kNew = 5;
        ASSERT_EQ(rfSetItemLong(report.window, 1, 1, &kNew), 0);
        // The line goes silent when this statement passes. The insert is done by then, and only
        // the end of the update is still open.
        line.silentAt = "release savepoint";
        std::thread watchdog([&] {
            // Waiting for the silence makes sure that the cancel comes at this last step and not
            // before.
            while (!line.isSilent)
                std::this_thread::sleep_for(50ms);
            EXPECT_EQ(rfDBCancel(report.window), 1);
        });
        const auto begin = std::chrono::steady_clock::now();
        EXPECT_EQ(rfSendMessage(report.window, RFM_UPDATE, 0, 1), RF_FAILED);
        EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CANCELLED) << ShrToUtf8(rfGetFailure());
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 9s);
        watchdog.join();
        // This goes first, or the same statement could silence the line again.
        line.silentAt = nullptr;
        line.isSilent = false;
        EXPECT_EQ(rfTransactionRollback(transaction), 0);
    }
    rfFreeTransaction(transaction);
}

// It may still be done, so it gets ten seconds, but no more when the server lets nobody in who would ask about it.
TEST_P(OtherThreads, WaitTenSecondsForACommit) {
    if (isSqlite())
        GTEST_SKIP() << "it has no server";
    CutConnection line(isPostgres() ? PostgresServer::instance().port() : MariaDbServer::instance().port());
    database.run(u"create table t (id integer primary key)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) retrieve=\"select id from t\" update=\"t\"");
    report().table->connection.login = line.loginThrough(report().table->connection.login);
    ASSERT_EQ(report().Retrieve(), 0);
    ASSERT_EQ(report().InsertRow(0), 1);
    change(0, 1, u"5");
    RFTransaction* const transaction = share(line.loginThrough(database.login()));
    ASSERT_EQ(rfTransactionExecute(transaction, u"insert into t values (6)"), 0) << ShrToUtf8(rfGetFailure());

    // The first commit to pass silences the line. That is the update's, since the host's thread
    // waits for the silence before it commits.
    line.silentAt = "COMMIT";
    const auto waitForSilence = [&] {
        while (!line.isSilent)
            std::this_thread::sleep_for(50ms);
    };
    // This name hides the fixture's host until the end of the test. The thread commits on a
    // connection that is already silent, so its commit is known not to have arrived, unlike that
    // of the update.
    std::thread host([&] {
        waitForSilence();
        EXPECT_EQ(rfTransactionCommit(transaction), RF_FAILED);
        EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_DISCONNECTED) << "the server has not heard of this one";
        const auto begin = std::chrono::steady_clock::now();
        EXPECT_EQ(rfTransactionRollback(transaction), 0) << ShrToUtf8(rfGetFailure());
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 8s);
    });
    std::thread watchdog([&] {
        waitForSilence();
        // By now the update waits for the answer to its commit, and the host's thread is busy with
        // its own failed one. Neither can be taken back any more, so both cancels are refused.
        std::this_thread::sleep_for(300ms);
        EXPECT_EQ(rfDBCancel(rfHandleOf(*instance)), RF_NO_CURRENT) << "it is too late";
        EXPECT_EQ(rfTransactionCancel(transaction), RF_NO_CURRENT);
    });
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(rfUpdate(rfHandleOf(*instance)), RF_FAILED);
    // Nobody can tell whether the row was saved, so the failure is neither a cancel nor a plain
    // loss of the connection.
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_UNCERTAIN) << ShrToUtf8(rfGetFailure());
    // The ten seconds of waiting and some room for the attempts to ask.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 14s);
    watchdog.join();
    host.join();
    line.isSilent = false;
    rfFreeTransaction(transaction);
}

// A slow one can be ended, and so can the waiting for it.
TEST_P(OtherThreads, NeedNotWaitForEachOther) {
    RFTransaction* const transaction = share();
    {
        const Sharing slow(transaction,
                           u"column=(type=char(99) name=a dbname=\"a\") retrieve=\"" + slowSelect() + u"\"");
        const Sharing quick(transaction, kOneText);
        std::thread first([&] { EXPECT_EQ(rfRetrieve(slow.window, nullptr, 0), RF_FAILED); });
        // The slow retrieve should have the transaction by now, so that the quick one has to wait
        // for it.
        std::this_thread::sleep_for(200ms);
        std::thread second([&] {
            EXPECT_EQ(rfRetrieve(quick.window, nullptr, 0), RF_FAILED);
            EXPECT_EQ(ShrToUtf8(rfGetFailure()), "The work was cancelled.");
        });
        std::this_thread::sleep_for(100ms);
        // The quick one is ended first, while the slow one still runs. If its waiting could not be
        // ended, the join below would last until the slow select is over.
        EXPECT_EQ(rfDBCancel(quick.window), 1);
        second.join();
        EXPECT_EQ(rfDBCancel(slow.window), 1);
        first.join();
        // The transaction is free again, and neither cancel is held against the next retrieve.
        EXPECT_EQ(rfRetrieve(quick.window, nullptr, 0), 1) << ShrToUtf8(rfGetFailure());
    }
    rfFreeTransaction(transaction);
}

} // namespace
