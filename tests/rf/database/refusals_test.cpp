// A row counts as saved only when the database has it.
#include "rf/engine/report/form_habits.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"
#include "tests/support/cut_connection.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

// These tests need a database server, so SQLite is left out. A test about only one of the two
// servers skips itself on the other.
class Refusals : public ReportTest {};
INSTANTIATE_TEST_SUITE_P(Database, Refusals, testing::Values(TestDatabaseKind::postgres, TestDatabaseKind::mariaDb),
                         testDatabaseName);

// A program goes by the kind, which is the same whatever the database says.
class Failures : public ReportTest {
protected:
    // Runs an update that has to fail and returns the kind recorded for it. Both scopes are open
    // before Update() runs and still open when the kind is read. The kind is taken without a
    // check, so a failure without one ends the test here.
    ShrFailureKind kindOfUpdate() {
        const ShrCallReasons call;
        const ShrReasonScope reasons;
        EXPECT_EQ(report().Update(), -1);
        reasons.fail(u"?");
        return ShrKindOfFailure().value();
    }
};
ROWFRAME_ON_EVERY_DATABASE(Failures);

// Each constraint of the table stands for one way to be refused. With updatewhere=1 the old value
// of "a" is compared too, which is what lets somebody else's change be noticed.
TEST_P(Failures, HaveAKindOfTheirOwn) {
    database.run(u"create table t (id integer primary key, a integer unique, b integer not null, check (a < 100));"
                 u"insert into t values (1, 1, 0), (2, 2, 0)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
            u"retrieve=\"select id, a from t order by id\" update=\"t\" updatewhere=1",
            u"Timeout=1");
    // Every case starts with a new retrieve, which drops the change that was refused before. The
    // others run after it and before the update, so whatever they do to the table is news to the
    // report.
    const auto kindOf = [&](std::u16string_view value, auto... others) {
        EXPECT_EQ(report().Retrieve(), 2);
        (others(), ...);
        change(0, 2, value);
        return kindOfUpdate();
    };
    // Row 2 already has a = 2, and the column is unique.
    EXPECT_EQ(kindOf(u"2"), ShrFailureKind::duplicate) << messages.back();
    // The check wants a < 100, so 100 is the first value that breaks it.
    EXPECT_EQ(kindOf(u"100"), ShrFailureKind::rule) << messages.back();
    // The value 3 would be fine, but the row was read with a = 1 and now holds 50, so the update
    // finds no row with the old value.
    EXPECT_EQ(kindOf(u"3", [&] { database.run(u"update t set a = 50 where id = 1"); }), ShrFailureKind::conflict)
        << messages.back();
    // The new row gives no value for b, which the report does not know and the table wants filled.
    // InsertRow counts from 1 and change() from 0, hence the subtraction.
    EXPECT_EQ(kindOf(u"3", [&] { change(report().InsertRow(0) - 1, 2, u"4"); }), ShrFailureKind::rule)
        << messages.back();
    // This connection does not commit, so its update keeps row 1 locked until the end of the test.
    // The report's own update has to wait for it and gives up, for which the settings above say
    // Timeout=1.
    const auto other = database.connect();
    EXPECT_EQ(kindOf(u"3", [&] { ShrDbExecuteImmediate(*other, u"update t set a = 60 where id = 1"); }),
              ShrFailureKind::locked)
        << messages.back();
}

// The transaction of a laptop whose line broke keeps its locks for hours.
TEST_P(Refusals, NobodyWaitsForALockWithoutEnd) {
    if (!isPostgres())
        GTEST_SKIP() << "it ends such waits by itself";
    // Asks a new connection each time, because PostgreSQL applies the settings of a role only when
    // a session begins. A question mark comes back if the query fails.
    const auto patience = [&] {
        const auto transaction = database.connect();
        const auto statement = ShrDbPrepare(*transaction, u"select current_setting('lock_timeout')");
        statement->fetchAs(std::vector<ShrDbWanted>{{RFValueType::string}});
        return statement->execute({}) && statement->fetch() ? ShrToUtf8(statement->row()[0].asText()) : "?";
    };
    EXPECT_EQ(patience(), "50s");
    database.run(u"alter role current_user set lock_timeout = '7s'");
    EXPECT_EQ(patience(), "7s") << "whoever runs the server has said so";
    // The setting belongs to the role and would outlast this test, so that later connections would
    // start with 7 seconds.
    database.run(u"alter role current_user reset lock_timeout");
}

// Nobody sees the deleted row in a file, or on the server that saves for a laptop, to take that back.
TEST_P(Failures, ARefusedDeletionHoldsUpNothing) {
    // Only row 1 has a line that refers to it, so deleting row 1 is refused while a change to row
    // 2 can be saved.
    database.run(u"create table t (id integer primary key, a integer);"
                 u"create table line (t integer, foreign key (t) references t (id));"
                 u"insert into t values (1, 1), (2, 2), (3, 3); insert into line values (1)");
    const std::u16string_view columns =
        u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
        u"retrieve=\"select id, a from t order by id\" update=\"t\" updatewhere=1";
    compile(columns);
    ASSERT_EQ(report().Retrieve(), 3);
    // The first report becomes the server's, and compile() then makes another for the laptop. Its
    // host has to be kept as well, because the event handler of the instance points to it.
    const auto server = std::move(instance);
    const auto serversHost = std::move(host);
    compile(columns);
    ASSERT_EQ(report().Retrieve(), 3);
    for (const bool isLaptop : {true, false}) {
        // Each pass makes one change that can be saved and one deletion that cannot. Index 1 is
        // the row with id 2, while DeleteRow counts from 1 and takes the row with id 1.
        change(1, 2, isLaptop ? u"20" : u"30");
        report().DeleteRow(1);
        if (!isLaptop) {
            // With these habits on, the update succeeds as a whole: 30 is saved, the deleted row
            // comes back, and only the reason tells that it was refused.
            instance->states.of<RFFormHabits>().turnOn(false);
            const ShrReasonScope call;
            EXPECT_EQ(report().Update(), 0);
            EXPECT_THAT(ShrToUtf8(call.reason({})), HasSubstr("Other records belong to it, so it cannot be deleted."));
        }
        int rows = 0;
        if (isLaptop) {
            // The laptop sends the same changes twice. The first time they are taken and the
            // update fails. The second time SetChangeBlob itself answers -1 and names the row, and
            // the update after it saves the rest. The server's blob then brings the laptop to the
            // same state.
            EXPECT_EQ(server->report->SetChangeBlob(report().GetChangeBlob(rows)), 0);
            EXPECT_EQ(server->report->Update(), -1); // and nobody hears the answer
            const ShrReasonScope call;
            EXPECT_EQ(server->report->SetChangeBlob(report().GetChangeBlob(rows)), -1);
            EXPECT_THAT(ShrToUtf8(call.reason({})), HasSubstr("The database does not let anybody delete the row: 1"));
            EXPECT_EQ(server->report->Update(), 0) << messages.back();
            report().SetChangeBlob(server->report->GetChangeBlob(rows));
        }
        EXPECT_EQ(database.query(u"select a from t order by id"), isLaptop ? "1\n20\n3\n" : "1\n30\n3\n");
        EXPECT_EQ(report().RowCount(), 3);
        // The sum is 0 only if no deletion is pending and the first row has nothing left to save,
        // so a later update would not try the deletion again.
        EXPECT_EQ(report().DeletedCount() + table().primary.row(0).isUnsaved(), 0);
        report().Retrieve();
    }
}

// The server's error has the state of a warning, and the driver takes it for one.
TEST_P(Refusals, ValuesThatWouldBeCutAreNotSaved) {
    if (!isMariaDb())
        GTEST_SKIP() << "it has no such errors";
    database.run(u"create table t (id integer primary key, word enum('a', 'b'), words set('a', 'b'), n integer);"
                 u"insert into t values (1, 'a', 'a', 1), (2, 'b', 'b', 2)");
    // The select turns n into a text and the report holds it as char(20). A number column could
    // not carry "5 kg" to the database at all.
    compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=char(20) name=word "
            u"dbname=\"word\" update=yes) column=(type=char(20) name=words dbname=\"words\" update=yes) "
            u"column=(type=char(20) name=n dbname=\"n\" update=yes) "
            u"retrieve=\"select id, word, words, concat(n, '') from t order by id\" update=\"t\" updatewhere=0");
    ASSERT_EQ(report().Retrieve(), 2);
    const std::string before = database.query(u"select * from t");
    // Each value fits the report but not the table: z is no member of the enum, only half of "a,z"
    // belongs to the set, and "5 kg" starts with a number but is none.
    const std::pair<int, std::u16string_view> values[] = {{2, u"z"}, {3, u"a,z"}, {4, u"5 kg"}};
    for (const auto& [column, value] : values) {
        SCOPED_TRACE(column);
        // In a row of its own, in an old one, and among several new ones that go together.
        for (const int newRows : {0, 1, 3}) {
            // The new rows stand behind the two old ones and get the ids 10, 11 and 12, so that
            // their keys collide with nothing.
            for (int row = 0; row < newRows; ++row)
                change(report().InsertRow(0) - 1, 1, ShrIntegerText(10 + row));
            // Picks the row that gets the bad value. Without new rows it is 0, an old one; with
            // one new row 0 + 2 = 2, the new one; with three 1 + 2 = 3, the middle one, which has
            // sound rows on both sides.
            change(newRows / 2 + (newRows ? 2 : 0), column, value);
            EXPECT_EQ(report().Update(), -1);
            EXPECT_THAT(messages.back(), HasSubstr("Data truncated for column"));
            // The whole table is compared, so sound rows that went along with the bad one must be
            // absent too.
            EXPECT_EQ(database.query(u"select * from t"), before);
            ASSERT_EQ(report().Retrieve(), 2);
        }
    }
}

// Visitors of a page read it.
TEST_P(Refusals, TheReasonQuotesNothingThatTheReportDoesNotShow) {
    // The pin is in the table but not in the report. PostgreSQL puts the whole failing row into
    // the details of such an error, so passing its text on would show 4711.
    database.run(u"create table t (id integer primary key, name varchar(20), pin integer, check (name <> 'x'));"
                 u"insert into t values (1, 'Ann', 4711)");
    compile(
        u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(20) name=name dbname=\"name\" update=yes) "
        u"retrieve=\"select id, name from t\" update=\"t\"");
    ASSERT_EQ(report().Retrieve(), 1);
    change(0, 2, u"x");
    const ShrReasonScope call;
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(ShrToUtf8(call.reason({})),
                testing::AllOf(HasSubstr("Row 1: "), HasSubstr("breaks the rule"), testing::Not(HasSubstr("4711")),
                               testing::EndsWith(". Nothing was saved.")));
}

TEST_P(Failures, NameTheFieldThatIsMeant) {
    // The column bar is called pressure in the report, which shows that the reason uses the
    // report's names and not those of the table.
    database.run(u"create table customer (number varchar(9) primary key);"
                 u"create table t (id integer primary key, customer varchar(9), bar numeric(4,2), note varchar(5), "
                 u"foreign key (customer) references customer (number)); insert into t values (1, null, 1, 'a')");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(20) name=customer dbname=\"customer\" "
            u"update=yes) column=(type=decimal(2) name=pressure dbname=\"bar\" update=yes) column=(type=char(20) "
            u"name=note dbname=\"note\" update=yes) retrieve=\"select id, customer, bar, note from t\" update=\"t\"");
    // K-77 is in no row of the empty customer table. 123.45 has three digits before the point
    // where numeric(4,2) leaves room for 4 - 2 = 2, and "too long" has eight characters for a
    // varchar(5). The wording differs because it depends on the server.
    const std::tuple<int, std::u16string_view, std::string> cases[] = {
        {2, u"K-77", "Row 1: customer names a record that does not exist. Nothing was saved."},
        {3, u"123.45",
         isPostgres() ? "pressure is too large: it has room for 2 digits before the point."
                      : "pressure cannot be \"123.45\"."},
        {4, u"too long",
         isPostgres() ? "note is too long: it has room for 5 letters." : "note cannot be \"too long\"."}};
    for (const auto& [column, value, reason] : cases) {
        if (isSqlite() && column > 2) // it has room for any value
            break;
        // Brings back the sound row, or the refused value of the last case would be sent along
        // with the next one.
        ASSERT_EQ(report().Retrieve(), 1);
        change(0, column, value);
        const ShrReasonScope call;
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(ShrToUtf8(call.reason({})), HasSubstr(reason));
    }
}

TEST_P(Refusals, ATableWithoutTransactionsIsNotSaidToBeAsItWas) {
    if (!isMariaDb())
        GTEST_SKIP() << "it has no such tables";
    for (const bool isLasting : {false, true}) {
        // InnoDB can roll back and MyISAM cannot. The same steps run on both, so only the engine
        // accounts for the different results.
        database.run(u"create or replace table t (id integer primary key, a integer unique) engine = " +
                     std::u16string(isLasting ? u"myisam" : u"innodb"));
        database.run(u"insert into t values (1, 1), (2, 2)");
        compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
                u"retrieve=\"select id, a from t order by id\" update=\"t\"");
        ASSERT_EQ(report().Retrieve(), 2);
        // Both rows get 3 in a unique column. The first update goes through and the second one
        // collides. InnoDB then takes the first back and row 1 reads 1 again, while MyISAM keeps
        // the 3, and the message has to say so.
        change(0, 2, u"3");
        change(1, 2, u"3");
        EXPECT_EQ(report().Update(), -1);
        EXPECT_EQ(database.query(u"select a from t where id = 1"), isLasting ? "3\n" : "1\n");
        EXPECT_THAT(messages.back(), HasSubstr(isLasting ? "before the error stays" : "No changes made"));
    }
}

// Nobody shall save twice what is saved, nor believe saved what is not: the database knows.
TEST_P(Refusals, ACommitWithoutAnAnswerIsAskedFor) {
    database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 1)");
    // Stands between the report and the server and can cut the line around the commit.
    CutConnection line(isPostgres() ? PostgresServer::instance().port() : MariaDbServer::instance().port());
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
            u"retrieve=\"select id, a from t\" update=\"t\"");
    // This has to follow compile(), which sets a new login. Everything from the last "Port=" to
    // the end is replaced, so the port must be the last of the parameters.
    std::u16string& settings = *report().table->connection.login.parameters;
    settings.replace(settings.rfind(u"Port="), settings.npos, u"Port=" + ShrIntegerText(line.port()));
    for (const CutConnection::When when : {CutConnection::When::beforeCommit, CutConnection::When::afterCommit}) {
        ASSERT_EQ(report().Retrieve(), 1) << messages.back();
        change(0, 2, u"2");
        line.when = when;
        const ShrReasonScope call;
        // In both cases the report gets no answer. Cut before the commit, the table still holds 1,
        // so the update fails and the row stays unsaved. Cut after it, the table holds 2, so the
        // update counts as done.
        const bool isDone = when == CutConnection::When::afterCommit;
        EXPECT_EQ(report().Update(), isDone ? 0 : -1);
        EXPECT_EQ(instance->columns->primary.row(0).isUnsaved(), !isDone);
        if (!isDone) {
            call.fail({});
            EXPECT_EQ(ShrKindOfFailure(), ShrFailureKind::disconnected);
            EXPECT_THAT(messages.back(), HasSubstr("No changes made to database"));
        }
        // Lets the line work again, since the next pass starts with a retrieve through it.
        line.when = CutConnection::When::never;
        EXPECT_EQ(database.query(u"select a from t"), isDone ? "2\n" : "1\n");
    }
}

// Where a type has no equality, texts are compared.
TEST_P(Refusals, ColumnsWithoutEqualityAreCompared) {
    if (!isPostgres())
        GTEST_SKIP() << "it can compare everything";
    // PostgreSQL has no equality for json, xml and point, nor for an array of points. Circles have
    // one, but it compares only their areas.
    database.run(u"create type pair as (a int, b text); create table t (id integer primary key, name varchar(9), "
                 u"v1 json, v2 xml, v3 point, v4 pair, v5 circle, v6 point[]); insert into t values (1, 'a', "
                 u"'{\"a\":  1}', '<a/>', '(1,2.5)', '(1,x)', '<(1,2),3>', '{\"(1,2)\"}')");
    for (const std::u16string_view settings : {u"DisableBind=0", u"DisableBind=1"}) {
        // Undoes what the previous pass has changed, as both passes expect the same start.
        database.run(u"update t set name = 'a', v3 = '(1,2.5)', v5 = '<(1,2),3>'");
        std::u16string columns, names;
        // All of these columns can be updated, so updatewhere=1 puts the old value of each into
        // the comparison, including those that are not changed.
        for (const std::u16string name : {u"name", u"v1", u"v2", u"v3", u"v4", u"v5", u"v6"}) {
            columns += u" column=(type=char(99) name=" + name + u" dbname=\"" + name + u"\" update=yes)";
            names += u", " + name;
        }
        compile(u"column=(type=long name=id dbname=\"id\" key=yes)" + columns + u" retrieve=\"select id" + names +
                    u" from t\" update=\"t\" updatewhere=1",
                settings);
        ASSERT_EQ(report().Retrieve(), 1) << messages.back();
        change(0, 2, u"b");
        change(0, 5, u"(3,4)");
        EXPECT_EQ(report().Update(), 0) << messages.back();
        EXPECT_EQ(database.query(u"select name, v3 from t"), "b|(3,4)\n");
        // The circle has moved but kept its radius of 3. The equality of PostgreSQL would see no
        // difference; compared as texts, the two differ and the update is refused.
        database.run(u"update t set v5 = '<(7,7),3>'"); // as large as before
        change(0, 2, u"c");
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(messages.back(), HasSubstr("Row changed between retrieve and update."));
    }
}

// Nobody has changed what the select has made of it. In other items somebody else's changes count as ever.
TEST_P(Failures, AreNotDueToWhatTheSelectComputes) {
    // In row 1 the table holds null where the report shows "-". Comparing "a" with that dash would
    // find no row and look like a conflict.
    database.run(u"create table t (id integer primary key, a varchar(9), b varchar(9));"
                 u"insert into t values (1, null, 'x'), (2, 'a', 'x')");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(9) name=a dbname=\"a\" update=yes) "
            u"column=(type=char(9) name=b dbname=\"b\" update=yes) "
            u"retrieve=\"select id, coalesce(a, '-') as a, b from t order by id\" update=\"t\" updatewhere=1");
    ASSERT_EQ(report().Retrieve(), 2);
    // One row changes the computed item and the other a plain one beside it, so both ways of
    // meeting the computed column are covered.
    change(0, 2, u"mine");
    change(1, 3, u"mine");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select id, a, b from t order by id"), "1|mine|x\n2|a|mine\n");
    // Column b is selected as it is, so its old value is still compared, and the report no longer
    // has the current one.
    database.run(u"update t set b = 'theirs'");
    change(0, 2, u"later");
    EXPECT_EQ(kindOfUpdate(), ShrFailureKind::conflict);
}

} // namespace
