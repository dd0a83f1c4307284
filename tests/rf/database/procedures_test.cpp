// Procedures that do more than one thing.
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

// Checks stored procedures in two roles: as the update or insert method of a report, and as the
// source of its rows. A test defines a procedure, compiles a report that ties its parameters to
// columns, changes a row and calls Update, then compares what the report shows with what the
// database holds. Much of it concerns errors that a procedure raises only after it has given rows
// or written something. The last test also runs on Postgres and deals with keys that a procedure
// does not report back.
class ProceduresOfMariaDb : public ReportTest {
protected:
    void SetUp() override {
        database.run(u"create table t (id integer auto_increment primary key, name varchar(20));"
                     u"insert into t values (1, 'one'), (2, 'two')");
    }
    // Without their semicolons, statements would be taken apart.
    void define(std::u16string_view procedure) {
        const auto transaction = database.connect();
        // A failed assertion leaves only this function, so the test itself runs on and the error
        // text printed here is the first clue.
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"create or replace procedure " + std::u16string(procedure)))
            << ShrToUtf8(transaction->errorText);
    }
    // The methods are appended to the table part, so a test can replace the usual update of t with
    // a procedure. Ordering by id fixes the positions: index 0 is id 1, index 1 is id 2.
    void compileWith(std::u16string_view methods) {
        compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(20) name=name dbname=\"name\" "
                u"update=yes) retrieve=\"select id, name from t order by id\" update=\"t\" " +
                std::u16string(methods));
        ASSERT_EQ(report().Retrieve(), 2) << messages.back();
    }
    // Asks the database itself, whereas rows() gives what the report shows. The two may differ
    // after a procedure has changed an INOUT value.
    std::string stored() { return database.query(u"select id, name from t order by id"); }

    // The id is sent as it was retrieved and the name as it was edited. Being INOUT, the name is
    // also replaced in the row by what the procedure leaves in n.
    static constexpr std::u16string_view kChange =
        u"update.type=SP update.method=\"change_t\" update.arguments=((\"i\", COLUMN=(\"id\", ORIG, IN)), (\"n\", "
        u"COLUMN=(\"name\", NEW, INOUT)))";
};
INSTANTIATE_TEST_SUITE_P(Database, ProceduresOfMariaDb, testing::Values(TestDatabaseKind::mariaDb), testDatabaseName);

TEST_P(ProceduresOfMariaDb, AreHeardToTheirEnd) {
    // The select puts a result set in front of everything else. A caller that stopped reading
    // there would miss both the signal and the final value of n.
    define(u"change_t(i integer, inout n varchar(20)) begin select 'noise'; update t set name = n where id = i; "
           u"if n = 'bad' then signal sqlstate '45000' set message_text = 'not that'; end if; "
           u"set n = concat(n, ' Ø€'); end");
    compileWith(kChange);
    // Rows count from zero and columns from one, so this edits the name of id 1.
    change(0, 2, u"uno");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // The suffix is added to n after the table was written, so the report shows it while the table
    // keeps plain uno.
    EXPECT_EQ(rows(), "1|uno Ø€\n2|two\n");

    change(1, 2, u"bad");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("not that"));
    // The procedure has already written 'bad' when it signals. Finding 'two' shows that this write
    // was undone, while the earlier save of uno stayed.
    EXPECT_EQ(stored(), "1|uno\n2|two\n");

    // Nobody has the row any more.
    database.run(u"delete from t where id = 2");
    // With this name the procedure raises no error, its update merely matches no row. Update has
    // to report the conflict all the same.
    change(1, 2, u"dos");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("Row changed between retrieve and update."));
}

TEST_P(ProceduresOfMariaDb, AnswerWithValuesOfEveryType) {
    database.run(u"create table v (id integer primary key, n decimal(20,4), d date, m datetime(6), x double)");
    // The values test the edges of their types: four decimal places on a large number, a leap day,
    // a fraction of a second and a null. The key 7 also comes from the procedure.
    define(u"add_v(inout i integer, out n decimal(20,4), out d date, out m datetime(6), out x double) begin "
           u"set i = 7, n = 1234567890123.5, d = '2024-02-29', m = '2024-02-29 01:02:03.5', x = null; "
           u"insert into v values (i, n, d, m, x); end");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=decimal(4) name=n dbname=\"n\" update=yes) "
            u"column=(type=date name=d dbname=\"d\") column=(type=datetime name=m dbname=\"m\") column=(type=number "
            u"name=x dbname=\"x\") retrieve=\"select id, n, d, m, x from v\" update=\"v\" insert.type=SP "
            u"insert.method=\"add_v\" insert.arguments=((\"i\", COLUMN=(\"id\", NEW, INOUT)), (\"n\", COLUMN=(\"n\", "
            u"NEW, OUT)), (\"d\", COLUMN=(\"d\", NEW, OUT)), (\"m\", COLUMN=(\"m\", NEW, OUT)), (\"x\", COLUMN=(\"x\", "
            u"NEW, OUT)))");
    ASSERT_EQ(report().Retrieve(), 0);
    // InsertRow gives a position counted from one, change wants it from zero. Setting x to 1 first
    // means that the null from the procedure has to replace an actual value.
    change(report().InsertRow(0) - 1, 5, u"1");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    const std::string shown = rows();
    ASSERT_EQ(report().Retrieve(), 1);
    // What the parameters brought back must look the same as the row when it is read from the
    // table.
    EXPECT_EQ(shown, rows());
}

TEST_P(ProceduresOfMariaDb, GiveRowsAndMayFailBehindThem) {
    // The signal comes after the select, so with 'bad' the caller receives both rows before the
    // error.
    define(u"find_t(low integer, word varchar(20)) begin select id, name from t where id >= low and name <> word; "
           u"if word = 'bad' then signal sqlstate '45000' set message_text = 'not that'; end if; end");
    // Arguments may go by position, by name or mixed. Names match in any order and without regard
    // to case, as @LOW shows.
    for (const std::u16string_view call :
         {u"execute find_t @low = 1, @word = 'one'", u"execute find_t @word = 'one', @LOW = 1", u"find_t(1, 'one')",
          u"execute find_t 1, @word = 'one'"}) {
        compile(
            u"column=(type=long name=id dbname=\"id\") column=(type=char(20) name=name dbname=\"name\") procedure=\"" +
            std::u16string(call) + u"\"");
        EXPECT_EQ(report().Retrieve(), 1) << messages.back();
        EXPECT_EQ(rows(), "2|two\n");
    }
    // The first call fails behind its rows, so rows alone must not count as success. The second
    // names a parameter, @high, that find_t does not have.
    for (const auto& [call, reason] :
         {std::pair(u"execute find_t 1, 'bad'", "not that"),
          std::pair(u"execute find_t @high = 1, @word = 'a'", "do not fit the parameters")}) {
        compile(
            u"column=(type=long name=id dbname=\"id\") column=(type=char(20) name=name dbname=\"name\") procedure=\"" +
            std::u16string(call) + u"\"");
        EXPECT_EQ(report().Retrieve(), -1);
        EXPECT_THAT(messages.back(), HasSubstr(reason));
    }
    const auto transaction = database.connect();
    // A direct call outside any report must notice the late error too.
    EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, u"call find_t(1, 'bad')"));
}

// Nobody knows the key that a procedure gave to a new row, unless it says so.
class UnknownKeys : public ReportTest {};
INSTANTIATE_TEST_SUITE_P(Database, UnknownKeys, testing::Values(TestDatabaseKind::postgres, TestDatabaseKind::mariaDb),
                         testDatabaseName);

TEST_P(UnknownKeys, LeadToNoRow) {
    database.run(u"create table t (id " + identityType() + u" primary key, name varchar(20))");
    // Postgres wants the body as a quoted string with its language, MariaDB takes the bare
    // statement. Each body is a single statement without a semicolon of its own, so the script can
    // still be split.
    const std::u16string frame = isPostgres() ? u" language sql as '" : u" ", end = isPostgres() ? u"'" : u"";
    database.run(u"create procedure add_t(n varchar(20))" + frame + u"insert into t (name) values (n)" + end +
                 u"; create procedure change_t(i integer, n varchar(20))" + frame +
                 u"update t set name = n where id = i" + end);
    // The insert passes only the name, and only inwards, so the id that the database assigns never
    // reaches the row.
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(20) name=name dbname=\"name\" "
            u"update=yes) retrieve=\"select id, name from t\" update=\"t\" insert.type=SP insert.method=\"add_t\" "
            u"insert.arguments=((\"n\", COLUMN=(\"name\", NEW, IN))) update.type=SP update.method=\"change_t\" "
            u"update.arguments=((\"i\", COLUMN=(\"id\", ORIG, IN)), (\"n\", COLUMN=(\"name\", NEW, IN)))");
    ASSERT_EQ(report().Retrieve(), 0);
    change(report().InsertRow(0) - 1, 2, u"one");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // The row was saved, but its original id is still unknown here. Calling change_t without it
    // would change nothing, so Update has to fail with a reason.
    change(0, 2, u"uno");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("no key"));
    // Retrieving supplies the id, and the very same change then goes through.
    ASSERT_EQ(report().Retrieve(), 1);
    change(0, 2, u"uno");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select name from t"), "uno\n");
}

} // namespace
