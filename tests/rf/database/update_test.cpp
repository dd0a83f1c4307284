/*
 * Saves the changed rows of reports to real databases and checks three things afterwards: what the
 * tables hold, what the rows show and what the host was told. A test compiles a definition,
 * retrieves or imports rows, changes them and calls Update; database.run plays somebody else who
 * writes in between. The main fixture fills a table emp, and its open() empties the list of
 * events, so later checks see only the update. Where databases differ, a test branches or ends
 * early. Two smaller fixtures without emp run on PostgreSQL alone.
 */
#include "platform/files.h"
#include "platform/process/library_call.h"
#include "rf/api/assembly.h"
#include "rf/control/host_messages.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/data/database/connection.h"
#include "rf/data/database/update/stored_columns.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/json/export.h"
#include "rf/json/import.h"
#include "rf/output/import/import_doubts.h"
#include "rf/output/import/named/named_import.h"
#include "rf/storage/report_file.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"
#include "tests/support/postgres_server.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The text ends with a blank, so that the tests can put the retrieve and update settings behind
// it. Its order gives the column numbers that change() takes: 1 is id, 2 name, 3 pay and 4 seen.
constexpr std::u16string_view kColumns = u"column=(type=long name=id dbname=\"emp.id\" key=yes update=yes) "
                                         u"column=(type=char(20) name=name dbname=\"emp.name\" update=yes) "
                                         u"column=(type=decimal(2) name=pay dbname=\"emp.pay\" update=yes) "
                                         u"column=(type=datetime name=seen dbname=\"emp.seen\" update=yes) ";

class Update : public ReportTest {
protected:
    // The three rows bring what is easily lost on the way: a fraction of a second, a quote inside
    // a name, and nulls. The name may not be null and has no default, which the test about
    // remembered answers relies on.
    void SetUp() override {
        database.run(
            u"create table emp (id integer primary key, name varchar(20) not null, pay numeric(10,2), seen " +
            momentType() +
            u"); insert into emp values (1, 'Ann', 1000.50, '2024-01-31 10:20:30.123456');"
            u"insert into emp values (2, 'O''Brien', 2000, null); insert into emp values (3, 'Eve', null, null)");
    }
    // Compiles and retrieves.
    void open(std::u16string_view update = u"updatewhere=0", std::u16string_view settings = {}) {
        compile(std::u16string(kColumns) +
                    u"retrieve=\"select id, name, pay, seen from emp order by id\" update=\"emp\" " +
                    std::u16string(update),
                settings);
        // Three rows are expected whatever the test did before, so a test that opens more than
        // once must first bring the table back to three.
        ASSERT_EQ(report().Retrieve(), 3);
        host->heard.clear();
    }
    // InsertRow(0) appends and answers with a row number counted from 1, while change() counts
    // rows from 0. The result is the index, ready for further changes.
    int add(std::u16string_view id, std::u16string_view name) {
        const int row = report().InsertRow(0) - 1;
        change(row, 1, id);
        change(row, 2, name);
        return row;
    }
    // As a double, pay reads the same from each database: 2000.00 comes out as 2000. MariaDB
    // spells that type without the second word.
    std::string stored() {
        return database.query(u"select id, name, cast(pay as double" +
                              std::u16string(isMariaDb() ? u"" : u" precision") + u") from emp order by id");
    }
    // The statements that the host saw.
    std::vector<std::string> statements() {
        std::vector<std::string> found;
        for (const std::string& event : host->heard) {
            if (!event.starts_with("preview 3"))
                continue;
            // An event reads like "preview 3 4 UPDATE emp SET ...  0 1". The statement starts at
            // index 12, behind the word and two numbers of one digit. The last two numbers, buffer
            // and row, are cut off from the end, because the statement has blanks of its own, and
            // so are the blanks before them.
            const size_t row = event.rfind(' '), buffer = event.rfind(' ', row - 1);
            found.push_back(event.substr(12, event.find_last_not_of(' ', buffer) - 11));
        }
        return found;
    }
};
ROWFRAME_ON_EVERY_DATABASE(Update);

TEST_P(Update, WritesAllChangesAndTheRowsAreClean) {
    open();
    change(0, 2, u"Anna");
    change(0, 3, u"");
    // Row 4 is really new. The row with the key 5 is added and deleted again before the update, so
    // no statement may mention it, neither an insert nor a delete.
    add(u"4", u"it's new");
    EXPECT_EQ(report().DeleteRow(2), 1);
    add(u"5", u"never seen");
    EXPECT_EQ(report().DeleteRow(4), 1);

    EXPECT_EQ(report().Update(), 0);
    EXPECT_EQ(stored(), "1|Anna|null\n3|Eve|null\n4|it's new|null\n");
    // Deletes come first, then updates, then inserts, so a key that a deleted row gives up is free
    // for a new one. The numbers behind "updated" count inserts, updates and deletes, and zeros at
    // the end are dropped: two updates alone give "updated 0 2".
    EXPECT_THAT(
        host->heard,
        ElementsAre(
            "update", "preview 3 3 DELETE FROM emp WHERE id = " + boundOrLiteral("?", "2") + "  1 1",
            "preview 3 4 UPDATE emp SET " +
                boundOrLiteral("name = ?, pay = ? WHERE id = ?", "name = 'Anna', pay = NULL WHERE id = 1") + "  0 1",
            "preview 3 2 INSERT INTO emp " +
                boundOrLiteral("( id, name ) VALUES ( ?, ? )", "( id, name ) VALUES ( 4, 'it''s new' )") + " 0 3",
            "updated 1 1 1"));
    EXPECT_EQ(table().deleted.rowCount(), 0);
    for (int row = 0; row < 3; ++row)
        EXPECT_EQ(table().primary.row(row).status(), RFRowStatus::notModified);
    // A second update right away finds nothing to do. It still tells the host of its start and
    // end, but shows no statement.
    host->heard.clear();
    EXPECT_EQ(report().Update(), 0);
    EXPECT_THAT(host->heard, ElementsAre("update", "updated"));
}

struct WhereCase {
    std::u16string_view definition, settings;
    std::string bound, literal;
};

// On a slow line, asking takes longer than saving.
TEST_P(Update, AsksOnceAboutATableUntilItMayBeAnotherOne) {
    if (isSqlite())
        GTEST_SKIP() << "it cannot change a column";
    open();
    using Filling = RFStoredColumns::Filling;
    // Each call makes its own RFStoredColumns, so an answer that outlives the call was remembered
    // outside of it. The doubt comes after the question: this call still gets the old answer, and
    // the next one has to ask the database again.
    const auto filling = [&](bool isDoubted) {
        const RFDbContext context = RFDbContext::open(report());
        RFStoredColumns stored(report(), *context);
        const Filling told = stored.fillingOf(2);
        if (isDoubted)
            stored.doubt();
        return told;
    };
    EXPECT_EQ(filling(false), Filling::never);
    // The new default changes the true answer. The next call must still say never, as nobody has
    // doubted yet; only the call after that learns of the default.
    database.run(u"alter table emp alter name set default 'Ann'");
    EXPECT_EQ(filling(true), Filling::never);
    EXPECT_NE(filling(false), Filling::never);
}

TEST_P(Update, FindsItsRowInThreeWays) {
    const std::string moment = !isSqlite() ? "{ts '2024-01-31 10:20:30.123456'}" : "'2024-01-31 10:20:30.123456'";
    const std::string set = "UPDATE emp SET name = ";
    const std::string exactly = isMariaDb() ? " collate utf8mb4_nopad_bin" : ""; // to which "ann" is "Ann" otherwise
    // With updatewhere=0 the key alone finds the row. With 1 the old values of the updatable
    // columns are compared too, pay and seen among them, and with 2 only the key and the old value
    // of what was changed.
    const WhereCase cases[] = {
        {u"updatewhere=0", u"", set + "? WHERE id = ?", set + "'A\\nn''' WHERE id = 1"},
        {u"updatewhere=1", u"", set + "? WHERE id = ? AND name = ?" + exactly + " AND pay = ? AND seen = ?",
         set + "'A\\nn''' WHERE id = 1 AND name = 'Ann'" + exactly + " AND pay = 1000.5 AND seen = " + moment},
        {u"updatewhere=2", u"", set + "? WHERE id = ? AND name = ?" + exactly,
         set + "'A\\nn''' WHERE id = 1 AND name = 'Ann'" + exactly},
    };
    for (const WhereCase& test : cases) {
        for (const bool binds : {true, false}) {
            open(test.definition, binds ? u"DisableBind=0" : u"DisableBind=1");
            // The new name has a backslash before an n and a quote at its end. A literal that is
            // escaped wrongly would store a line break, lose the quote or end too early.
            change(0, 2, u"A\\nn'");
            EXPECT_EQ(report().Update(), 0) << ShrToUtf8(test.definition);
            std::string expected = binds ? test.bound : test.literal;
            // PostgreSQL gets an E literal with the backslash doubled. The first quote followed by
            // A is that of the new name, as SET stands before WHERE, so the old name Ann stays a
            // plain literal.
            if (!binds && isPostgres())
                expected.replace(expected.find("'A"), 1, "E'").replace(expected.find("\\n"), 2, "\\\\n");
            // The literal is eight characters long, with its outer quotes and the doubled one.
            // MariaDB gets it as the bytes of A, backslash, n, n and quote, 41 5C 6E 6E 27, so no
            // escaping is left to be understood in two ways.
            if (!binds && isMariaDb())
                expected.replace(set.size(), 8, "_utf8mb4 x'415C6E6E27'");
            EXPECT_THAT(statements(), ElementsAre(expected));
            EXPECT_EQ(database.query(u"select name from emp where id = 1"), "A\\nn'\n");
            // The next round opens the report anew and expects Ann as the old value in its literal
            // statement.
            database.run(u"update emp set name = 'Ann' where id = 1");
        }
    }
}

// Somebody else changed the row meanwhile, or the key means several rows: nothing is overwritten.
TEST_P(Update, OthersChangesAreNotOverwritten) {
    open(u"updatewhere=1");
    // Row 1 has no conflict and row 2 has one. The update of row 1 has run already when row 2
    // fails, so the comparison with the earlier content also shows that it was taken back.
    change(0, 2, u"Mine");
    change(1, 2, u"Mine too");
    // Only pay is changed here, which the report did not touch. Under updatewhere=1 it is compared
    // all the same, so the statement for row 2 finds no row.
    database.run(u"update emp set pay = 7 where id = 2");
    const std::string before = stored();
    EXPECT_EQ(report().Update(), -1);
    EXPECT_EQ(stored(), before);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_THAT(messages[0], HasSubstr("Row changed between retrieve and update.\r\n\r\nNo changes made to database."
                                       "\r\n\r\nUPDATE emp SET name = " +
                                       boundOrLiteral("? WHERE id = ?", "'Mine too' WHERE id = 2")));
    // Before it stand the start and the previews of both rows. The error ends with buffer 0 and
    // row 2, the place of the row that failed.
    EXPECT_THAT(host->heard[3], testing::StartsWith("error -3 Row changed"));
    EXPECT_THAT(host->heard[3], testing::EndsWith(" 0 2"));
    EXPECT_EQ(host->heard.back(), "updated");
    // An asterisk marks a changed item. Both changes are still pending after the failure, so the
    // user need not type them again.
    EXPECT_EQ(rows(), "1|Mine*|1000.5|2024-01-31 10:20:30.123456\n2|Mine too*|2000|null\n3|Eve|null|null\n");

    // The host looks at the row again and goes on. Its own statement may leave out columns, but not mix them up.
    const auto select = [&](std::u16string_view columns) {
        // The host's action stays in place until it is cleared, so each ReselectRow meets the
        // statement that was set last.
        host->actions[RFEventCode::sqlPreview] = [=](RFInstance& instance) {
            instance.events.statement = u"select " + std::u16string(columns) + u" from emp where id = 2";
        };
        return report().ReselectRow(2);
    };
    EXPECT_EQ(select(u"name, name"), 0);
    EXPECT_THAT(messages.back(), HasSubstr("Column lists do not match."));
    EXPECT_THAT(host->heard.back(), testing::StartsWith("error 0 "));
    EXPECT_EQ(select(u"id"), 1);
    // The host's statement must go first: only the report's own select brings the whole row, and
    // with it the pay of 7 that the next update compares.
    host->actions.clear();
    EXPECT_EQ(report().ReselectRow(2), 1);
    // Reading the row again has replaced the typed name, so it is changed once more. The change to
    // row 1 was waiting all the time and is saved along with it.
    change(1, 2, u"Mine too");
    EXPECT_EQ(report().Update(), 0);
    EXPECT_EQ(stored(), "1|Mine|1000.5\n2|Mine too|7\n3|Eve|null\n");
}

TEST_P(Update, AKeyThatIsNotUniqueIsRefused) {
    // The definition calls pay the key, and all three rows are then given the same pay. The report
    // itself shows one row only, so it cannot notice from its own data that the key means several.
    compile(u"column=(type=char(20) name=name dbname=\"emp.name\" update=yes) "
            u"column=(type=decimal(2) name=pay dbname=\"emp.pay\" update=yes key=yes) "
            u"retrieve=\"select name, pay from emp where id = 2\" update=\"emp\"");
    database.run(u"update emp set pay = 2000");
    ASSERT_EQ(report().Retrieve(), 1);
    const std::string before = stored();
    // The first name is the one that the row has already. Such an update would do little harm, but
    // it meets three rows as well and must be refused like the other one.
    for (const std::u16string_view name : {u"O'Brien", u"Everybody"}) {
        change(0, 1, name);
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(messages.back(), HasSubstr("Key is not unique."));
    }
    // The deletion would take all three rows with it, so it is held to the same rule as the
    // updates.
    EXPECT_EQ(report().DeleteRow(1), 1);
    EXPECT_EQ(report().Update(), -1);
    EXPECT_EQ(stored(), before);
}

TEST_P(Update, KeysMoveOrStay) {
    open();
    // Two rows exchange their keys. Written one after the other in place, the first UPDATE would
    // set 2 while O'Brien still has it, and the primary key would refuse that. The host still
    // hears of two updates.
    change(0, 1, u"2");
    change(1, 1, u"1");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(stored(), "1|O'Brien|2000\n2|Ann|1000.5\n3|Eve|null\n");
    EXPECT_EQ(host->heard.back(), "updated 0 2");

    // With this setting the key is changed by an UPDATE that looks for the old key: 30 goes into
    // SET and 3 into WHERE. The row keeps its place in the table, and no delete or insert is shown
    // to the host.
    open(u"updatekeyinplace=yes");
    change(2, 1, u"30");
    EXPECT_EQ(report().Update(), 0);
    EXPECT_THAT(statements(),
                ElementsAre("UPDATE emp SET " + boundOrLiteral("id = ? WHERE id = ?", "id = 30 WHERE id = 3")));
    EXPECT_EQ(stored(), "1|O'Brien|2000\n2|Ann|1000.5\n30|Eve|null\n");
}

// Whatever breaks: the database is as before, the rows keep their changes, and the next try saves them.
TEST_P(Update, FailuresInTheMiddleUndoEverything) {
    // Once the report opens its own transaction and once it works in that of the host. The rows
    // must behave alike in both, and only the moment when others see the result differs.
    for (const bool usesHostTransaction : {false, true}) {
        open();
        const auto transaction = database.connect();
        if (usesHostTransaction)
            report().SetTransaction(transaction.get());
        // The deletion and the change run before the insert, which fails because O'Brien has the
        // key 2. So there is work of two kinds to be undone when the error comes.
        EXPECT_EQ(report().DeleteRow(3), 1);
        change(0, 2, u"Anna");
        const int added = add(u"2", u"duplicate key");
        const std::string before = stored(), changed = rows();
        const ShrReasonScope call;
        EXPECT_EQ(report().Update(), -1);
        EXPECT_EQ(host->heard.back(), "updated");
        EXPECT_THAT(ShrToUtf8(call.reason({})), testing::EndsWith(". Nothing was saved."));
        // In the host's transaction it is the host who rolls back. Only then are the tables
        // compared with what they were.
        if (usesHostTransaction) {
            EXPECT_TRUE(ShrDbRollback(*transaction));
        }
        EXPECT_EQ(stored(), before);
        EXPECT_EQ(rows(), changed);
        EXPECT_EQ(table().deleted.rowCount(), 1);
        // A deleted row that still counted as written would be left out of the next try, and its
        // record would stay in the table for good.
        EXPECT_FALSE(table().deleted.row(0).flags.has(RFRowFlag::written));

        change(added, 1, u"8");
        EXPECT_EQ(report().Update(), 0) << messages.back();
        if (usesHostTransaction) {
            EXPECT_EQ(stored(), before); // the host decides
            EXPECT_TRUE(ShrDbCommit(*transaction));
        }
        EXPECT_EQ(stored(), "1|Anna|1000.5\n2|O'Brien|2000\n8|duplicate key|null\n");
        // The transaction dies at the end of this round, so the report must let go of it first.
        // The statement below brings the table back to the three rows that open() expects.
        report().SetTransaction(nullptr);
        database.run(u"delete from emp where id = 8; insert into emp values (3, 'Eve', null, null)");
    }
}

TEST_P(Update, ARefusedCommitIsAFailure) {
    if (isMariaDb())
        GTEST_SKIP() << "it checks no constraint as late as that";
    // The reference is checked only at the commit. Deleting row 3 therefore succeeds as a
    // statement, and the failure comes when all statements have run already.
    database.run(u"create table boss (id integer primary key references emp (id) deferrable initially deferred);"
                 u"insert into boss values (3)");
    open();
    EXPECT_EQ(report().DeleteRow(3), 1);
    change(0, 2, u"Anna");
    const std::string before = stored();
    EXPECT_EQ(report().Update(), -1);
    EXPECT_EQ(stored(), before);
    // The statements went well one by one, and still the rows may not count as saved: the deleted
    // row and the changed one wait for the next try.
    EXPECT_EQ(table().deleted.rowCount(), 1);
    EXPECT_TRUE(table().primary.row(0).isModified());
    EXPECT_EQ(host->heard.back(), "updated");
    EXPECT_TRUE(host->heard[host->heard.size() - 2].ends_with(" ")) << "an empty statement, and no row behind it";
    database.run(u"delete from boss");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(stored(), "1|Anna|1000.5\n2|O'Brien|2000\n");
}

TEST_P(Update, IdentitiesComeBack) {
    database.run(u"create table item (id " + identityType() + u" primary key, name varchar(20) unique)");
    compile(u"column=(type=long name=id dbname=\"item.id\" key=yes identity=yes) "
            u"column=(type=char(20) name=name dbname=\"item.name\" update=yes) "
            u"retrieve=\"select id, name from item order by id\" update=\"item\"");
    ASSERT_EQ(report().Retrieve(), 0);
    // The third name repeats the first, which the unique column refuses. By then the database may
    // have given numbers to the first two rows.
    for (const std::u16string_view name : {u"a", u"b", u"a"})
        change(report().InsertRow(0) - 1, 2, name);
    EXPECT_EQ(report().Update(), -1);
    // The numbers belong to rows that were undone, so they must leave the report again. Otherwise
    // it would show keys that no row in the table has.
    EXPECT_EQ(rows(), "null|a\nnull|b\nnull|a\n");
    change(2, 2, u"c");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // The rows are compared with the table and not with fixed numbers, because a failed insert may
    // use numbers up and leave a gap.
    EXPECT_EQ(rows(), database.query(u"select id, name from item order by id"));
    // The new key finds the row.
    change(1, 2, u"B");
    // This update looks for its row by the key that the insert brought back. With a missing or a
    // wrong key it would find no row, or another one.
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select name from item order by id"), "a\nB\nc\n");
}

// Money was spent, so that two words may tell what was. SQLite keeps days as texts, which its functions read.
TEST_P(Update, TheTableTellsHowAFileIsMeant) {
    // The saved amounts have both signs, while those in the file are all positive. Together with
    // the column Tegund, which the report does not have, this makes the import note one doubt.
    database.run(u"drop table if exists item; create table item (id integer primary key, day date, due varchar(20), "
                 u"no varchar(20), amount numeric(10, 2)); insert into item values (1, null, null, null, 5), "
                 u"(2, null, null, null, -5), (5, null, null, null, -6), (6, null, null, null, -7)");
    compile(u"column=(type=long name=id dbname=\"item.id\" key=yes update=yes) "
            u"column=(type=date name=day dbname=\"item.day\" update=yes) "
            u"column=(type=char(20) name=due dbname=\"item.due\" update=yes) "
            u"column=(type=char(20) name=no dbname=\"item.no\" update=yes) "
            u"column=(type=decimal(2) name=amount dbname=\"item.amount\" update=yes) "
            u"retrieve=\"select id, day, due, no, amount from item\" update=\"item\"");
    const CVTempFile file(u".csv");
    constexpr std::string_view kRows = "id;day;due;no;amount;Tegund\n3;2026-01-01;31.01.2026;1/01/"
                                       "2026;4;GJALD\n4;2026-01-02;28.02.2026;2/01/2026;5;LAUN\n";
    ASSERT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span(kRows))));
    EXPECT_EQ(rfImportByName(report(), file.name(), true), 2) << ShrToUtf8(rfGetFailure());
    const std::vector<std::u16string>& doubts = report().instance.states.of<RFImportDoubts>().all();
    ASSERT_EQ(doubts.size(), 1);
    EXPECT_THAT(ShrToUtf8(doubts[0]), HasSubstr("Tegund may tell what went out"));
    // In SQLite the text column due gets its days in the form of ISO, 31.01.2026 as 2026-01-31,
    // while the other databases keep it as the file has it. The column no is left alone
    // everywhere: 1/01/2026 is a number there, though it looks like a day.
    EXPECT_EQ(rows(), isSqlite() ? "3|2026-01-01|2026-01-31|1/01/2026|4\n4|2026-01-02|2026-02-28|2/01/2026|5\n"
                                 : "3|2026-01-01|31.01.2026|1/01/2026|4\n4|2026-01-02|28.02.2026|2/01/2026|5\n");
}

// PostgreSQL cuts longer names of columns, and would be asked again for ever.
TEST_P(Update, APrintedAnswerIsReadByTheDatabase) {
    database.run(u"drop table if exists item; create table item (id integer primary key, name varchar(90), "
                 u"amount numeric(10, 2))");
    compile(u"column=(type=long name=id dbname=\"item.id\" key=yes update=yes) "
            u"column=(type=char(90) name=name dbname=\"item.name\" update=yes) "
            u"column=(type=decimal(2) name=amount dbname=\"item.amount\" update=yes) "
            u"retrieve=\"select id, name, amount from item\" update=\"item\"");
    const CVTempFile file(u".csv");
    // The last line has no id, and its amount is the sum of the others: 3.50 + 9.25 + 4.13 =
    // 16.88. It is imported like the rest, so that the doubt about it has something to point at.
    constexpr std::string_view kRows = "id;name;amount\n1;Tea;3.50\n2;Cup;9.25\n3;Pan;4.13\n"
                                       ";Zusammen in allen Filialen und auf dem Markt, ohne die Gutscheine;16.88\n";
    ASSERT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span(kRows))));
    EXPECT_EQ(rfImportByName(report(), file.name(), true), 4) << ShrToUtf8(rfGetFailure());
    const std::vector<std::u16string>& doubts = report().instance.states.of<RFImportDoubts>().all();
    ASSERT_EQ(doubts.size(), 1);
    // The long text may become the name of a column in the suggested select only where the
    // database keeps such names whole. PostgreSQL must not get it, and the others must.
    EXPECT_EQ(ShrToUtf8(doubts[0]).find("name as \"name -Zusammen") == std::string::npos, isPostgres())
        << ShrToUtf8(doubts[0]);
}

// MariaDB takes "from" for a text, and would save rows without it.
TEST_P(Update, AnImportNamesColumnsAsTheDatabaseDoes) {
    const std::u16string from = isMariaDb() ? u"`from`" : u"\"from\"";
    database.run(u"drop table if exists item; create table item (id integer primary key, day date, " + from +
                 u" varchar(9)); insert into item values (1, '2026-01-05', 'Oslo')");
    // Gives one text for both outcomes: what the import says about rows that were saved earlier if
    // it took the one row, and the reason of the failure if it did not.
    const auto import = [&](std::u16string_view third) {
        compile(u"column=(type=long name=id dbname=\"item.id\" key=yes update=yes) "
                u"column=(type=date name=day dbname=\"item.day\" update=yes) " +
                std::u16string(third) + u" update=\"item\"");
        const CVTempFile file(u".csv");
        // The count of 25 is the length of both lines with their line ends. It leaves out the zero
        // that ends the literal, which would otherwise get into the file.
        EXPECT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span("day,from\n2026-01-05,Oslo\n", 25))));
        const ShrReasonScope call;
        return rfImportByName(report(), file.name(), true) == 1
                   ? ShrToUtf8(rfInstanceDescribe(report().instance, u"rowframe.import.earlier"))
                   : ShrToUtf8(call.reason({}));
    };
    const std::string printed = import(u"column=(type=char(9) name=from dbname=\"item.from\" update=yes) "
                                       u"retrieve=\"select * from item\"");
    // The message contains a select for the user. It is cut out and run as it stands, so a wrongly
    // quoted name would show at once as an error or a missing row.
    const size_t begin = printed.find("select id"), end = printed.find(". To save all");
    ASSERT_LT(begin, end) << printed;
    EXPECT_EQ(database.query(ShrFromUtf8(printed.substr(begin, end - begin))), "1|2026-01-05|Oslo\n");
    // Now the item comes from a constant text and not from the table's column. Values imported
    // into it could not be saved, so the import refuses and says why.
    EXPECT_THAT(import(u"column=(type=char(9) name=from dbname=\"from\") retrieve=\"select id, day, " +
                       std::u16string(isMariaDb() ? u"~\"from~\"" : u"'x' as ~\"from~\"") + u" from item\""),
                HasSubstr("is a text, and no column of item"));
}

// Statements of a bank overlap, and two equal payments of one day are two.
TEST_P(Update, RowsThatAFileBringsAgainAreFound) {
    database.run(u"drop table if exists item; create table item (id " + identityType() +
                 u" primary key, day date, at timestamp null, kind char(9), amount numeric(10, 2), weight real)");
    compile(u"column=(type=long name=id dbname=\"item.id\" key=yes identity=yes) "
            u"column=(type=date name=day dbname=\"item.day\" update=yes) "
            u"column=(type=datetime name=at dbname=\"item.at\" update=yes) "
            u"column=(type=char(9) name=kind dbname=\"item.kind\" update=yes) "
            u"column=(type=decimal(2) name=amount dbname=\"item.amount\" update=yes) "
            u"column=(type=real name=weight dbname=\"item.weight\" update=yes) "
            u"retrieve=\"select id, day, at, kind, amount, weight from item\" update=\"item\"");
    const CVTempFile file(u".csv");
    // The first two lines are equal down to the last digit. The third has a negative amount and
    // leaves three items empty, so the search for its row has to deal with nulls.
    constexpr std::string_view kNames = "day,at,kind,amount,weight\n",
                               kTwo = "2026-01-05,2026-01-05 10:20:30,Café,2.50,9.2\n"
                                      "2026-01-05,2026-01-05 10:20:30,Café,2.50,9.2\n",
                               kOne = "2026-01-06,,,-1234.56,\n";
    // The file is written anew for each call, always with the heading first. An empty result means
    // that none of its rows was found in the table.
    const auto import = [&](std::initializer_list<std::string_view> lines) {
        std::string text(kNames);
        for (const std::string_view line : lines)
            text += line;
        EXPECT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span(text))));
        EXPECT_GT(rfImportByName(report(), file.name(), true), 0) << ShrToUtf8(rfGetFailure());
        return ShrToUtf8(rfInstanceDescribe(report().instance, u"rowframe.import.earlier"));
    };
    EXPECT_EQ(import({kTwo, kOne}), "");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // The saved rows leave the report but stay in the table, so the next import is compared with
    // the database alone.
    report().resetRows();
    EXPECT_THAT(import({kOne}), HasSubstr("its row is in item already, of 2026-01-06. "));
    report().resetRows();
    // The file has four equal lines, but the table has that row only twice. Each saved row
    // accounts for one line, so 2 and the single other row make 3 of 5.
    EXPECT_THAT(import({kTwo, kTwo, kOne}),
                HasSubstr("3 of 5 rows are in item already, from 2026-01-05 to 2026-01-06. "));
    report().resetRows();
    // One second more in the first line and one cent more in the second are enough to make them
    // new rows.
    EXPECT_EQ(import({"2026-01-05,2026-01-05 10:20:31,Café,2.50,9.2\n2026-01-06,,,-1234.57,\n"}), "");
    // Somebody else saves the same file before this one is saved.
    report().resetRows();
    EXPECT_EQ(import({"2026-01-07,,Tea,3.00,\n"}), "");
    // The import has found nothing, as this row comes only afterwards. The update has to look once
    // more, or the same payment would be in the table twice.
    database.run(u"insert into item (day, kind, amount) values ('2026-01-07', 'Tea', 3)");
    EXPECT_NE(report().Update(), 0);
    EXPECT_THAT(messages.back(), HasSubstr("Somebody has saved them meanwhile"));
    EXPECT_EQ(database.query(u"select count(*) from item where kind = 'Tea'"), "1\n");
}

// The database must not give a number that another line has.
TEST_P(Update, AFileMayHaveNumbersInSomeLines) {
    // Tea comes first and has no number. If the database simply counted from 1, it would give Tea
    // the 1 that Cup brings along. The expected result has the file's 1 and 2 in their places, and
    // Tea and Pot behind them with 3 and 4.
    database.run(u"drop table if exists item; create table item (id " + identityType() +
                 u" primary key, name varchar(9))");
    compile(u"column=(type=long name=id dbname=\"item.id\" key=yes identity=yes) "
            u"column=(type=char(9) name=name dbname=\"item.name\" update=yes) "
            u"retrieve=\"select id, name from item\" update=\"item\"");
    const CVTempFile file(u".csv");
    constexpr std::string_view kRows = "id,name\n,Tea\n1,Cup\n2,Pan\n,Pot\n";
    ASSERT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span(kRows))));
    EXPECT_EQ(rfImportByName(report(), file.name(), true), 4) << ShrToUtf8(rfGetFailure());
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select id, name from item order by id"), "1|Cup\n2|Pan\n3|Tea\n4|Pot\n");
}

// A shop lists its old orders again, and some have another total or day by then.
TEST_P(Update, RowsOfAFileAreKnownByTheirKeys) {
    // A1 is in the table unchanged, A2 has another day and amount there, and A3 is new. Only A3 is
    // imported: the key alone decides that a row is known, and the saved 6 of A2 is not replaced
    // by the 7 of the file.
    database.run(u"drop table if exists item; create table item (no varchar(9) primary key, day date, amount "
                 u"integer); insert into item values ('A1', '2026-01-05', 5), ('A2', '2026-01-06', 6)");
    compile(u"column=(type=char(9) name=no dbname=\"item.no\" key=yes update=yes) "
            u"column=(type=date name=day dbname=\"item.day\" dbalias=\"day -saved\" update=yes) "
            u"column=(type=long name=amount dbname=\"item.amount\" update=yes) "
            u"retrieve=\"select no, day, amount from item\" update=\"item\"");
    const CVTempFile file(u".csv");
    constexpr std::string_view kRows = "no,day,amount\nA1,2026-01-05,5\nA2,2026-02-07,7\nA3,2026-02-08,8\n";
    ASSERT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span(kRows))));
    EXPECT_EQ(rfImportByName(report(), file.name(), true), 1) << ShrToUtf8(rfGetFailure());
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select no, amount from item order by no"), "A1|5\nA2|6\nA3|8\n");
}

// It cuts them behind 63 bytes.
TEST_P(Update, AHeadingIsKnownByWhatPostgresLeavesOfIt) {
    database.run(u"drop table if exists item; create table item (id integer primary key, amount numeric(10, 2))");
    // In UTF-8 each Cyrillic letter takes two bytes, so this alias has 62 of them. The next letter
    // of the heading would need bytes 63 and 64 and is dropped as a whole. Only with PostgreSQL
    // may the alias stand for the longer heading.
    compile(u"column=(type=long name=id dbname=\"item.id\" key=yes update=yes) "
            u"column=(type=decimal(2) name=amount dbname=\"item.amount\" "
            u"dbalias=\"К перечислению Продавцу за реализ\" update=yes) "
            u"retrieve=\"select id, amount from item\" update=\"item\"");
    const CVTempFile file(u".csv");
    constexpr std::string_view kRows =
        "id;К перечислению Продавцу за реализованный Товар;К перечислению\n1;5.00;6.00\n";
    ASSERT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span(kRows))));
    EXPECT_EQ(rfImportByName(report(), file.name(), true) == 1, isPostgres());
    if (isPostgres()) {
        // The last heading is a beginning of the alias too, but its 6.00 belongs elsewhere. The 5
        // shows that the cut heading was chosen.
        EXPECT_EQ(rows(), "1|5\n");
    }
}

// Other tables know the rows by them.
TEST_P(Update, RowsOfAFileKeepTheirKeys) {
    // The key is made by the database, may be written besides, or may not be updated at all. In
    // each of these cases the 700 of the file must arrive in the table as it is.
    for (const char16_t* key : {u"identity=yes", u"identity=yes update=yes", u"update=no"}) {
        database.run(u"drop table if exists item; create table item (id " + identityType() +
                     u" primary key, name varchar(20))");
        compile(u"column=(type=long name=id dbname=\"item.id\" key=yes " + std::u16string(key) +
                u") column=(type=char(20) name=name dbname=\"item.name\" update=yes) "
                u"retrieve=\"select id, name from item order by id\" update=\"item\"");
        const CVTempFile file(u".csv");
        constexpr std::string_view kRows = "id,name\n700,Ann\n";
        ASSERT_TRUE(cvReplaceFile(file.name(), std::as_bytes(std::span(kRows))));
        EXPECT_EQ(rfImportByName(report(), file.name(), true), 1);
        EXPECT_EQ(report().Update(), 0) << messages.back();
        EXPECT_EQ(database.query(u"select id, name from item"), "700|Ann\n");
        const ShrReasonScope again;
        // The same line comes again, and its key is taken by now. The reason must name the line in
        // the file, which is 2 because the heading is the first.
        EXPECT_EQ(rfImportByName(report(), file.name(), true), 1);
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(ShrToUtf8(again.reason({})), HasSubstr("line 2: "));
        // Copies get numbers of their own, also when they take the place of the file's rows.
        report().resetRows();
        // This row gets 700 by a plain SetItem and not from a file, as a copied row would. An
        // identity gives it the next number, 701. Where the key may not be updated, the row cannot
        // be saved and goes on showing 700.
        table().primary.SetItem(report().InsertRow(0) - 1, 1, RFValueView::ofLong(700));
        change(0, 2, u"Bob");
        if (std::u16string_view(key) == u"update=no")
            EXPECT_EQ(report().Update(), -1);
        else
            EXPECT_EQ(report().Update(), 0) << messages.back();
        EXPECT_EQ(rows(), std::u16string_view(key) == u"update=no" ? "700|Bob\n" : "701|Bob\n");
    }
}

// The name lacks update=yes and the database makes the key, so no column is left to write. An
// insert of defaults alone would save a row without the name that the user typed; the update
// refuses instead.
TEST_P(Update, ANewRowIsNotSavedWithoutItsValues) {
    database.run(u"create table item (id " + identityType() + u" primary key, name varchar(20))");
    compile(u"column=(type=long name=id dbname=\"item.id\" key=yes identity=yes) "
            u"column=(type=char(20) name=name dbname=\"item.name\") "
            u"retrieve=\"select id, name from item order by id\" update=\"item\"");
    ASSERT_EQ(report().Retrieve(), 0);
    change(report().InsertRow(0) - 1, 2, u"a");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("No column of the new row is written."));
    EXPECT_EQ(database.query(u"select * from item"), "");
}

// A column that the database changes with every change of the row.
TEST_P(Update, VersionsOfARowAreCompared) {
    // PostgreSQL has xmin in each table, which changes whenever the row is written. The others get
    // an ordinary column that has to be counted up by the statement.
    const std::u16string version = isPostgres() ? u"xmin" : u"version";
    if (!isPostgres())
        database.run(u"alter table emp add version integer default 1");
    compile(u"column=(type=long name=id dbname=\"emp.id\" key=yes update=yes) column=(type=char(20) name=name "
            u"dbname=\"emp.name\" update=yes) column=(type=timestamp name=version dbname=\"emp." +
            version + u"\") retrieve=\"select id, name, " + version +
            u" from emp order by id\" update=\"emp\" updatewhere=1");
    ASSERT_EQ(report().Retrieve(), 3);
    host->heard.clear();
    if (!isPostgres()) {
        // The host adds the counting to each UPDATE before it runs. The text goes in front of
        // WHERE, so the condition still compares the old version.
        host->actions[RFEventCode::sqlPreview] = [](RFInstance& instance) {
            std::u16string& sql = instance.events.statement;
            if (sql.starts_with(u"UPDATE"))
                sql.insert(sql.find(u" WHERE"), u", version = version + 1");
        };
    }
    change(0, 2, u"Anna");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // Although updatewhere=1 is set, the condition has only the key and the version, and the old
    // name is missing. A version that is unchanged vouches for the whole row.
    EXPECT_THAT(statements()[0],
                testing::ContainsRegex(" WHERE id = " + boundOrLiteral("[?]", "1") + "  AND " + ShrToUtf8(version) +
                                       " = " + boundOrLiteral("[?]$", "'[0-9]+'$")));
    // The new version must be in the report right after the update. Without it the next change, to
    // Annabel, would be compared with the old version and be taken for a conflict with somebody
    // else.
    EXPECT_EQ(ShrToUtf8(table().primary.item(0, 3).text),
              ShrToUtf8(ShrTrim(ShrFromUtf8(database.query(u"select " + version + u" from emp where id = 1")))));
    change(0, 2, u"Annabel");
    EXPECT_EQ(report().Update(), 0) << messages.back();

    // The report has no column for pay, so a comparison of its values could not notice this
    // change. Only the version gives it away.
    database.run(isPostgres() ? u"update emp set pay = 1 where id = 1"
                              : u"update emp set pay = 1, version = version + 1 where id = 1");
    change(0, 2, u"Anne");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("Row changed between retrieve and update."));
    EXPECT_EQ(stored(), "1|Annabel|1\n2|O'Brien|2000\n3|Eve|null\n");

    // Versions do not travel to another copy of the report: it looks at the values.
    for (const bool isConflict : {false, true}) {
        ASSERT_EQ(report().Retrieve(), 3);
        // A null takes the place of the version, as in a copy that came without it. The update
        // then compares the values: it succeeds when the name is still the same and fails when
        // somebody has written theirs.
        table().primary.SetItem(2, 3, RFValueView(RFValueType::timestamp));
        if (isConflict)
            database.run(u"update emp set name = 'theirs' where id = 3");
        change(2, 2, u"Eva");
        EXPECT_EQ(report().Update(), isConflict ? -1 : 0) << messages.back();
    }
}

TEST_P(Update, BytesAreWrittenInHexadecimal) {
    database.run(isPostgres() ? u"create table pic (id integer primary key, data bytea)"
                              : u"create table pic (id integer primary key, data blob)");
    database.run(u"insert into pic (id) values (1)");
    // Both ways of passing values are tried, bound and as part of the text, as each has its own
    // spelling for bytes.
    for (const std::u16string_view settings : {u"", u"DisableBind=1"}) {
        compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(100) name=data dbname=\"data\" "
                u"update=yes binaryhex=yes) retrieve=\"select id, data from pic\" update=\"pic\" updatewhere=1",
                settings);
        ASSERT_EQ(report().Retrieve(), 1);
        // Small letters without a prefix are accepted, and the retrieve shows them as 0x00FF27.
        // The bytes include a zero, which would end a text, and 27, which is a quote.
        change(0, 2, u"00ff27");
        EXPECT_EQ(report().Update(), 0) << messages.back();
        ASSERT_EQ(report().Retrieve(), 1);
        EXPECT_EQ(rows(), "1|0x00FF27\n");
        change(0, 2, u"5C");
        EXPECT_EQ(report().Update(), 0) << messages.back();
        // This is no hexadecimal number, so the update fails rather than store the letters
        // themselves. Setting the column to null afterwards gives the second round the same start.
        change(0, 2, u"no bytes");
        EXPECT_EQ(report().Update(), -1);
        database.run(u"update pic set data = null");
    }
}

// The row is read again because of its digits, and the database spells bytes in its own way.
TEST_P(Update, BytesStayWhatTheyAreHoweverTheyWereTyped) {
    // The n has four digits behind the point and the report two, so what it shows differs from
    // what is stored.
    database.run(u"create table pic (id integer primary key, n numeric(9,4), data " +
                 std::u16string(isPostgres() ? u"bytea" : u"blob") + u"); insert into pic (id, n) values (1, 1.2345)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=decimal(2) name=n dbname=\"n\" update=yes) "
            u"column=(type=char(100) name=data dbname=\"data\" update=yes binaryhex=yes) "
            u"retrieve=\"select id, n, data from pic\" update=\"pic\" updatewhere=1");
    ASSERT_EQ(report().Retrieve(), 1);
    // There is no retrieve between these updates. Under updatewhere=1 each one compares the bytes
    // of the one before, whether they were typed as ff27 or 0xAA, and the last one empties the
    // column.
    for (const std::u16string_view bytes : {u"ff27", u"0xAA", u"BB", u""}) {
        change(0, 3, bytes);
        EXPECT_EQ(report().Update(), 0) << messages.back();
    }
}

// SQLite keeps texts in a column of bytes, too, and some of them look like bytes.
TEST_P(Update, WhoChoosesAnotherPictureHearsOfTheFirst) {
    database.run(
        u"create table pic (id integer primary key, data " + std::u16string(isPostgres() ? u"bytea" : u"blob") +
        u"); insert into pic values (1, null); insert into pic values (2, 'Abc'); insert into pic values (3, '12')");
    // In the first pass the old values are a null, a text and a text that could be read as
    // hexadecimal, and each must be found again. In the second pass somebody empties the column
    // after the retrieve, so each update must meet a conflict.
    for (const bool isFirst : {true, false})
        for (int row = 0; row < 3; ++row) {
            compile(
                u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(100) name=data dbname=\"data\" "
                u"update=yes binaryhex=yes) retrieve=\"select id, data from pic order by id\" update=\"pic\" "
                u"updatewhere=1");
            ASSERT_EQ(report().Retrieve(), 3);
            if (!isFirst)
                database.run(u"update pic set data = null");
            change(row, 2, u"0xAA");
            EXPECT_EQ(report().Update(), isFirst ? 0 : -1) << row << messages.back();
            // The next row starts from a text again, so the comparison has to notice that a text
            // has become null.
            if (!isFirst)
                database.run(u"update pic set data = 'Abc'");
        }
}

TEST_P(Update, ANewKeyCostsNoDigits) {
    // The first n fits into the two digits of the report and the second does not. Moving a row by
    // writing it anew would turn 1.2345 into 1.23.
    database.run(u"create table exact (id integer primary key, n numeric(9,4), t varchar(9));"
                 u"insert into exact values (1, 1.5, null); insert into exact values (2, 1.2345, null)");
    // Without the setting the second row must be refused, as all of its items would be written. In
    // place only the key is set, n is not touched, and the same change is allowed.
    for (const std::u16string_view inPlace : {u"", u" updatekeyinplace=yes"}) {
        compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=decimal(2) name=n "
                u"dbname=\"n\" update=yes) retrieve=\"select id, n from exact order by id\" update=\"exact\" "
                u"updatewhere=0" +
                std::u16string(inPlace));
        ASSERT_EQ(report().Retrieve(), 2);
        change(0, 1, inPlace.empty() ? u"0" : u"-1");
        EXPECT_EQ(report().Update(), 0) << messages.back();
        change(1, 1, u"3");
        EXPECT_EQ(report().Update(), inPlace.empty() ? -1 : 0);
    }
    // The second pass has no failure, so the last message is still the one about row 2 from the
    // first. In the table 12345 shows that all four digits are there.
    EXPECT_THAT(messages.back(), HasSubstr("more digits than the report shows"));
    EXPECT_EQ(database.query(u"select id, cast(round(n * 10000) as " +
                             std::u16string(isMariaDb() ? u"signed" : u"integer") + u") from exact order by id"),
              "-1|15000\n3|12345\n");
}

// The row is written anew, and with it what nobody has touched.
TEST_P(Update, ANewKeyFalsifiesNoOtherItem) {
    if (isMariaDb()) // the tests' server lives in UTC, where no clock is put back
        return;
    // SQLite gets bytes that are not valid UTF-8. PostgreSQL gets half past midnight in UTC on the
    // night when summer time ends, which Berlin's clocks show as 02:30, and an hour later as 02:30
    // again. Neither can be written back from what the report shows.
    database.run(isSqlite() ? u"create table old (id integer primary key, x text); insert into old values "
                              u"(1, cast(x'4DFC6C' as text))"
                            : u"create table old (id integer primary key, x timestamptz); insert into old values "
                              u"(1, '2024-10-27 00:30Z')");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=" +
                std::u16string(isSqlite() ? u"char(9)" : u"datetime") +
                u" name=x dbname=\"x\" update=yes) retrieve=\"select id, x from old\" update=\"old\" updatewhere=0",
            isPostgres() ? u"ConnSettings={set timezone to 'Europe/Berlin'}" : u"");
    ASSERT_EQ(report().Retrieve(), 1);
    change(0, 1, u"2");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr(isSqlite() ? "bytes that are no text" : "twice"));
    // Once the user has given a value that can be written without doubt, the row can move. The old
    // value need not be preserved any more.
    change(0, 2, isSqlite() ? u"M\u00FCl" : u"2024-10-28 00:30");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    change(0, 1, u"3");
    EXPECT_EQ(report().Update(), 0) << "a time that the clocks showed once goes along: " << messages.back();
}

TEST_P(Update, ABitTakesANumberOfAnyType) {
    if (!isMariaDb())
        return;
    database.run(u"create table flags (id integer primary key, x bit(1)); insert into flags values (1, 0)");
    // Each type hands over its numbers in a form of its own, but the column takes only a single
    // bit.
    for (const std::u16string type : {u"long", u"ulong", u"number", u"decimal(0)"}) {
        compile(
            u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=" + type +
            u" name=x dbname=\"x\" update=yes) retrieve=\"select id, x from flags\" update=\"flags\" updatewhere=1");
        ASSERT_EQ(report().Retrieve(), 1);
        // The values follow each other without a retrieve, and updatewhere=1 puts the last one
        // into the condition. So 1, null and 0 are each written once, and 1 and null are also
        // compared.
        for (const std::u16string_view value : {u"1", u"", u"0"}) {
            change(0, 2, value);
            EXPECT_EQ(report().Update(), 0) << messages.back();
            // Adding 0 turns the bit into a number, which the query can show as text.
            EXPECT_EQ(database.query(u"select x + 0 from flags"), (value.empty() ? "null" : ShrToUtf8(value)) + "\n");
        }
    }
}

// As a text it would be read in the server's language, where 7.25 may be 725.
TEST_P(Update, MoneyIsWrittenAsANumber) {
    if (!isPostgres())
        return;
    // Counted in cents this is 9007199254740993, one more than 2 to the power of 53. A double
    // cannot hold it, so the retrieve must not go through one.
    database.run(u"create table purse (id integer primary key, coins money); insert into purse values "
                 u"(1, 90071992547409.93)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=decimal(2) name=coins dbname=\"coins\" "
            u"update=yes) retrieve=\"select id, coins from purse\" update=\"purse\" updatewhere=1");
    ASSERT_EQ(report().Retrieve(), 1);
    EXPECT_EQ(rows(), "1|90071992547409.93\n");
    change(0, 2, u"7.25");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // The value is cast to numeric first and only then to money. A direct cast from text would
    // follow the language settings of the server.
    EXPECT_THAT(statements(), ElementsAre(testing::StartsWith(boundOrLiteral(
                                  "UPDATE purse SET coins = cast(cast(? as numeric) as money) WHERE",
                                  "UPDATE purse SET coins = cast(cast(7.25 as numeric) as money) WHERE"))));
    EXPECT_EQ(database.query(u"select cast(coins as numeric) from purse"), "7.25\n");
}

TEST_P(Update, ATimeThatTheClocksNeverShowedIsRefused) {
    if (!isPostgres())
        return;
    database.run(u"create table night (id integer primary key, moment timestamptz)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=datetime name=moment "
            u"dbname=\"moment\" update=yes) retrieve=\"select id, moment from night order by id\" update=\"night\"",
            u"ConnSettings={set timezone to 'Europe/Berlin'}");
    ASSERT_EQ(report().Retrieve(), 0);
    // In this night the clocks in Berlin jump from 02:00 to 03:00. The last minute before and the
    // first one after exist and are saved as rows 0 and 1; 02:30 was never shown, so row 2 is
    // refused.
    for (const std::u16string_view time : {u"2024-03-31 01:59", u"2024-03-31 03:00", u"2024-03-31 02:30"}) {
        const int row = report().InsertRow(0) - 1;
        change(row, 1, ShrIntegerText(row));
        change(row, 2, time);
        EXPECT_EQ(report().Update(), row < 2 ? 0 : -1) << ShrToUtf8(time);
    }
    EXPECT_EQ(database.query(u"select count(*) from night"), "2\n");
}

TEST_P(Update, AMomentIsTheSameOnAServerInAnotherZone) {
    if (!isPostgres()) // the others' servers know no zones by name
        return;
    database.run(u"create table calls (id integer primary key, moment timestamptz)");
    // The zone of the process is set before the report is compiled and retrieves, so that its
    // connection can take over the office's zone.
    setenv("TZ", "Europe/Berlin", 1);
    tzset();
    compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=datetime name=moment "
            u"dbname=\"moment\" update=yes) retrieve=\"select id, moment from calls\" update=\"calls\"");
    ASSERT_EQ(report().Retrieve(), 0);
    const int row = report().InsertRow(0) - 1;
    change(row, 1, u"1");
    change(row, 2, u"2026-07-01 08:00");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // TZ holds for the whole process, so it is put back before anything else runs. In July Berlin
    // is two hours ahead of UTC, and 08:00 there must be stored as 06:00.
    setenv("TZ", "UTC", 1);
    tzset();
    EXPECT_EQ(database.query(u"select cast(moment at time zone 'UTC' as text) from calls"), "2026-07-01 06:00:00\n");
}

// What an office in Warsaw keeps is corrected in Istanbul, where clocks show an hour more.
TEST_P(Update, CopiesInOtherPlacesHaveTheSameMoments) {
    if (!isPostgres())
        return;
    // Changing the variable alone is not enough: tzset makes the C library read it again.
    const auto travelTo = [](const char* zone) {
        setenv("TZ", zone, 1);
        tzset();
    };
    database.run(u"create table calls (id integer primary key, moment timestamptz, due timestamp)");
    travelTo("Europe/Warsaw");
    const std::u16string table =
        u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=datetime name=moment "
        u"dbname=\"moment\" update=yes) column=(type=datetime name=due dbname=\"due\" update=yes) "
        u"retrieve=\"select id, moment, due from calls order by id\" update=\"calls\" updatewhere=1";
    compile(table);
    for (const bool isJson : {false, true}) {
        // The first row is 10:00 in Warsaw. The second falls in the hour that Warsaw's clocks show
        // twice, but Istanbul does not change its clocks. The column due has no zone, so it must
        // stay as it is wherever the copy goes.
        database.run(u"delete from calls; insert into calls values (1, '2026-07-01 08:00Z', '2026-07-01 10:00'), (2, "
                     u"'2026-10-25 00:30Z', '2026-10-25 02:30')");
        ASSERT_EQ(report().Retrieve(), 2);
        // The state is taken in Warsaw and loaded in Istanbul, as if it had been sent there. The
        // moments then show an hour more, 11:00 and 03:30, while due still shows 10:00.
        const std::optional<std::string> state = rfGetFullState(*instance);
        travelTo("Europe/Istanbul");
        const auto copy = rfLoadFullState(rfExtensions(), nullptr, *state, nullptr).instance;
        const auto shown = [&](int row, int column) {
            return ShrToUtf8(copy->columns->primary.item(row, column).asText());
        };
        EXPECT_EQ(shown(0, 2) + " " + shown(1, 2), "2026-07-01 11:00:00 2026-10-25 03:30:00");
        EXPECT_EQ(shown(0, 3), "2026-07-01 10:00:00");
        // The minute is 1 in the JSON round and 0 in the other. Noon in Istanbul is 09:00 in UTC,
        // and the same value put into due stays at noon.
        const RFDateTime corrected = RFDateTime::dateTime(2026, 7, 1, 12, isJson, 0);
        copy->columns->primary.SetItemKeepOriginal(0, 2, RFValueView::ofDateTime(corrected));
        copy->columns->primary.SetItemKeepOriginal(1, 3, RFValueView::ofDateTime(corrected));
        int count = 0;
        CJsonSaxGenerator json;
        if (isJson)
            rfJsonRowExportRangeWithChildren(json, *copy, {.onlyChanged = true}, RFJsonForm::withHeader);
        // The changes leave the copy while the process is still in Istanbul. They must carry the
        // moment itself, as they are read after the return to Warsaw.
        const std::vector<std::byte> changes = isJson ? std::vector<std::byte>() : copy->report->GetChangeBlob(count);

        travelTo("Europe/Warsaw");
        RFJsonErrorList errors;
        // JSON and blob are two ways for the same changes, so one update follows for both and must
        // store the same moments.
        if (isJson)
            EXPECT_GE(rfJsonImport(report(), {RFJsonImportRequest::Way::byPosition, json.GetText()}, errors), 0);
        else
            EXPECT_EQ(report().SetChangeBlob(changes), 0);
        EXPECT_EQ(report().Update(), 0) << messages.back();
        // The second row keeps 00:30 although Warsaw shows its time twice: its moment was not
        // changed, so it is not written from what is shown.
        EXPECT_EQ(database.query(u"select cast(moment at time zone 'UTC' as text), due from calls order by id"),
                  isJson ? "2026-07-01 09:01:00|2026-07-01 10:00:00\n2026-10-25 00:30:00|2026-07-01 12:01:00\n"
                         : "2026-07-01 09:00:00|2026-07-01 10:00:00\n2026-10-25 00:30:00|2026-07-01 12:00:00\n");
    }
    // The first report is moved aside to keep it alive, as compile() puts a new one in its place.
    // A row is then copied from one to the other.
    const std::unique_ptr<RFInstance> office = std::move(instance);
    compile(table);
    EXPECT_EQ(office->report->copyRows(1, 1, 0, *instance, 1, 0), 0);
    CJsonSaxGenerator copied;
    rfJsonRowExportRange(copied, *instance, {}, RFJsonForm::plain);
    // The copied moment is exported with its offset, 11:01 and two hours ahead of UTC, which is
    // 09:01 there. The time without a zone gets no offset.
    EXPECT_THAT(ShrToUtf8(copied.GetText()),
                HasSubstr("\"2026-07-01 11:01:00+02:00\",\"due\":\"2026-07-01 10:00:00\""));
    travelTo("UTC");
}

// A report shows no offset from UTC.
TEST_P(Update, ATimeThatTheClocksShowedTwiceLeadsToNoOtherRow) {
    if (!isPostgres())
        return;
    // In this night 00:30 and 01:30 in UTC are both 02:30 in Berlin, and 02:30 in UTC is 03:30. So
    // the first two keys look alike in the report, and the third stands alone.
    database.run(u"create table hours (at timestamptz primary key, n integer); insert into hours values "
                 u"('2024-10-27 00:30Z', 1), ('2024-10-27 01:30Z', 2), ('2024-10-27 02:30Z', 3)");
    compile(u"column=(type=datetime name=at dbname=\"at\" key=yes) column=(type=long name=n dbname=\"n\" update=yes) "
            u"retrieve=\"select at, n from hours order by n\" update=\"hours\" updatewhere=0",
            u"ConnSettings={set timezone to 'Europe/Berlin'}");
    ASSERT_EQ(report().Retrieve(), 3);
    change(2, 2, u"30");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // The third key means one moment, so its row can be saved and read again. The first could lead
    // to either of two rows, and both the reading and the update are refused.
    EXPECT_EQ(report().ReselectRow(3), 1);
    EXPECT_EQ(report().ReselectRow(1), -1);
    change(0, 2, u"10");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), HasSubstr("twice"));
    // The refused change is forgotten first, so that the next failure comes from the deletion and
    // not from the old change.
    report().ResetUpdate();
    report().DeleteRow(1);
    EXPECT_EQ(report().Update(), -1);
    EXPECT_EQ(database.query(u"select n from hours order by at"), "1\n2\n30\n");

    report().ResetUpdate();
    // The keys become plain times, 00:30, 01:30 and 02:30. No two of them look alike any more, so
    // the row that was doubtful before can be updated, although the session's zone is still
    // Berlin.
    database.run(u"alter table hours alter at type timestamp using at at time zone 'UTC'");
    ASSERT_EQ(report().Retrieve(), 3);
    change(1, 2, u"20");
    EXPECT_EQ(report().Update(), 0) << "times without a place come once: " << messages.back();
}

TEST_P(Update, ManyNewRows) {
    open();
    // The keys run from 100 to 1699, which makes 1600 rows. The host gets one count for all of
    // them, and the query checks their number and both ends.
    for (int id = 100; id < 1700; ++id)
        add(ShrIntegerText(id), u"row " + ShrIntegerText(id));
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(host->heard.back(), "updated 1600");
    EXPECT_EQ(database.query(u"select count(*), min(name), max(id) from emp where id > 99"), "1600|row 100|1699\n");
}

// Each of many rows has the number, the default and the spelling that the database gave to it, and to no other.
TEST_P(Update, ManyNewRowsTakeWhatTheDatabaseMakes) {
    // In the second round the keys fall: the default takes the next number away from 90000.
    // Whoever matched the returned keys to the rows in rising order would then give the first row
    // the key of the last.
    for (const bool isBackwards : {false, true}) {
        if (isBackwards && !isPostgres())
            continue;
        const std::u16string number =
            isBackwards ? u"integer default 90000 - nextval('numbers')" : std::u16string(identityType());
        database.run((isBackwards ? u"create sequence numbers; create table t (id " : u"create table t (id ") + number +
                     u" primary key, name varchar(20) not null, state varchar(9) default 'new')");
        compile(u"column=(type=long name=id dbname=\"id\" key=yes identity=yes) column=(type=char(20) name=name "
                u"dbname=\"name\" update=yes) column=(type=char(9) name=state dbname=\"state\" update=yes) "
                u"retrieve=\"select id, name, state from t\" update=\"t\"");
        ASSERT_EQ(report().Retrieve(), 0);
        constexpr int kRows = 1200;
        for (int row = 0; row < kRows; ++row) {
            report().InsertRow(0);
            change(row, 2, u"row " + ShrIntegerText(row));
        }
        ASSERT_EQ(report().Update(), 0) << messages.back();
        // This is put together from the report without a new retrieve. The ids and the word new
        // were never typed, so they can only have come back from the inserts.
        std::string shown;
        for (int row = 0; row < kRows; ++row)
            shown += ShrToUtf8(instance->columns->primary.item(row, 1).asText() + u"|" +
                               instance->columns->primary.item(row, 2).asText() + u"|" +
                               instance->columns->primary.item(row, 3).asText() + u"\n");
        // The number in the name gives the order of the rows, whichever way the keys run. It
        // starts at the fifth character, behind the word row and its blank.
        EXPECT_EQ(database.query(u"select id, name, state from t order by cast(substr(name, 5) as decimal)"), shown);
        // The second round creates a table of the same name, with another default for the key.
        database.run(u"drop table t");
    }
}

TEST_P(Update, ANewRowAloneAndThenSeveral) {
    open();
    // InsertRow(1) puts the new row in front of the first one, so it has index 0 and Ann moves to
    // 1. New rows then stand at both ends, one alone and two together, with old rows between them.
    const int first = report().InsertRow(1) - 1;
    change(first, 1, u"10");
    change(first, 2, u"alone");
    change(1, 2, u"Anna");
    add(u"11", u"with others");
    add(u"12", u"too");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select id, name from emp where name <> 'Eve' order by id"),
              "1|Anna\n2|O'Brien\n10|alone\n11|with others\n12|too\n");
}

TEST_P(Update, HostChangesSkipsOrStopsStatements) {
    open();
    change(0, 2, u"Anna");
    change(1, 2, u"Brian");
    // The fifth argument is the number of the row. For row 1 the host puts its own statement in
    // place of the report's and lets it run; for row 2 it answers 2, which skips the statement.
    host->actions[RFEventCode::sqlPreview] = [this](RFInstance& instance) {
        const bool isSecond = instance.events.arguments[4].number == 2;
        host->answers[RFEventCode::sqlPreview] = isSecond ? 2 : 0;
        if (!isSecond)
            instance.events.statement = u"update emp set name = 'by host' where id = 1";
        // While an update is under way no row can be added, so the numbers that the host was told
        // remain right.
        EXPECT_EQ(this->report().InsertRow(0) > 0, false) << "rows stay where they are";
    };
    EXPECT_EQ(report().Update(), 0);
    EXPECT_EQ(stored(), "1|by host|1000.5\n2|O'Brien|2000\n3|Eve|null\n");
    // The skipped row is counted as well, so the host hears of two updates although the table
    // shows only one.
    EXPECT_EQ(host->heard.back(), "updated 0 2");

    change(0, 2, u"Anna");
    change(1, 2, u"Brian");
    host->actions.clear();
    // An answer of 1 to the preview stops the update with -1. The answers are then replaced as a
    // whole, so that the other refusal, at the start and with -9, is tested by itself.
    host->answers[RFEventCode::sqlPreview] = 1;
    EXPECT_EQ(report().Update(), -1);
    host->answers = {{RFEventCode::updateStart, 5}};
    EXPECT_EQ(report().Update(), -9);
    EXPECT_EQ(stored(), "1|by host|1000.5\n2|O'Brien|2000\n3|Eve|null\n");
}

TEST_P(Update, HostDestroysTheReport) {
    const CVLibraryCall call; // as every host comes in
    // The report disappears while its own update is calling the host, once at each event. Update
    // must notice that and return -1 without using the rows any further.
    for (const RFEventCode code : {RFEventCode::updateStart, RFEventCode::sqlPreview, RFEventCode::updateEnd}) {
        open();
        change(0, 2, u"Anna " + ShrIntegerText(int(code)));
        const std::string before = stored();
        host->actions[code] = [this](RFInstance&) { instance = nullptr; };
        EXPECT_EQ(instance->report->Update(), -1);
        // Only at the last event has the work been saved. If the report goes at the start or at a
        // preview, the table must be as it was.
        EXPECT_EQ(stored() == before, code != RFEventCode::updateEnd);
    }
}

TEST_P(Update, NotEveryReportCanBeUpdated) {
    // The definition names no table to update, so the attempt ends with a message before any
    // statement is made.
    compile(std::u16string(kColumns) + u"retrieve=\"select id, name, pay, seen from emp\"");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages, ElementsAre("Rowframe does not have UPDATE capability."));
    // Without a key nobody knows which row is meant.
    compile(
        u"column=(type=char(20) name=name dbname=\"emp.name\" update=yes) retrieve=\"select name from emp where id = "
        u"1\" update=\"emp\"");
    ASSERT_EQ(report().Retrieve(), 1);
    // The only column is no key. Without a condition that finds the row, the UPDATE would give
    // this name to all three employees.
    change(0, 1, u"All");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_EQ(stored(), "1|Ann|1000.5\n2|O'Brien|2000\n3|Eve|null\n");
}

TEST_P(Update, StatusStaysWhenTheHostWantsIt) {
    open();
    change(0, 2, u"Anna");
    // The argument false saves the row but leaves it marked as changed, so that the host can
    // decide later. ResetUpdate then takes the marks away without writing.
    EXPECT_EQ(report().Update(false), 0);
    EXPECT_TRUE(table().primary.row(0).isModified());
    report().ResetUpdate();
    EXPECT_FALSE(table().primary.row(0).isModified());

    RFRowframeCtrl store(report().instance, RF_DATA_STORE, {}, {}, 0);
    change(0, 2, u"Anne");
    // By message the last argument has the opposite sense: 1 keeps the marks and 0 removes them.
    // The second message writes the same row once more, as it still counts as changed.
    EXPECT_EQ(rfHandleMessage(store, RFM_UPDATE, 0, 1), 0);
    EXPECT_TRUE(table().primary.row(0).isModified());
    EXPECT_EQ(rfHandleMessage(store, RFM_UPDATE, 0, 0), 0);
    EXPECT_FALSE(table().primary.row(0).isModified());
}

// Procedures take the place of statements, where the database has them.
class ProcedureUpdate : public ReportTest {};
// Only PostgreSQL runs these tests, as their procedures are written in its language.
INSTANTIATE_TEST_SUITE_P(Database, ProcedureUpdate, testing::Values(TestDatabaseKind::postgres), testDatabaseName);

TEST_P(ProcedureUpdate, WritesRowsAndTakesTheirAnswers) {
    database.run(u"create table t (id serial primary key, name varchar(20) unique, old varchar(20))");
    // The parameter i goes both ways. The key that the insert returns comes back through it and
    // gets into the new row.
    database.run(u"create procedure add_t(n varchar, inout i int) language sql as 'insert into t (name) values (n) "
                 u"returning id'");
    database.run(
        u"create procedure change_t(i int, n varchar, o varchar, note varchar) language sql as 'update t set name "
        u"= n, old = o || note where id = i'");
    // Arguments marked NEW take the current value and those marked ORIG the retrieved one, so
    // change_t gets both names of a row. The note comes from an expression instead of a column. No
    // procedure is named for deleting, so that is left to an ordinary statement.
    compile(u"column=(type=long name=id dbname=\"t.id\" key=yes) column=(type=char(20) name=name dbname=\"t.name\" "
            u"update=yes) retrieve=\"select id, name from t order by id\" update=\"t\" insert.type=SP "
            u"insert.method=\"add_t\" insert.arguments=((\"n\", COLUMN=(\"name\", NEW, IN)), (\"i\", COLUMN=(\"id\", "
            u"NEW, INOUT))) update.type=SP update.method=\"change_t\" update.arguments=((\"i\", COLUMN=(\"id\", ORIG, "
            u"IN)), (\"n\", COLUMN=(\"name\", NEW, IN)), (\"o\", COLUMN=(\"name\", ORIG, IN)), (\"note\", "
            u"EXPRESSION=(\"'!'\")))");
    ASSERT_EQ(report().Retrieve(), 0);
    for (const std::u16string_view name : {u"one", u"two"})
        change(report().InsertRow(0) - 1, 2, name);
    host->heard.clear();
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(rows(), "1|one\n2|two\n");
    // The host sees the call of the procedure in place of an INSERT, still once for each row and
    // with its number.
    EXPECT_THAT(host->heard,
                ElementsAre("update", "preview 3 2 execute add_t  0 1", "preview 3 2 execute add_t  0 2", "updated 2"));
    change(0, 2, u"uno");
    EXPECT_EQ(report().DeleteRow(2), 1);
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // The old name and the note were joined to one!, which proves that both the original value and
    // the expression arrived. The second row was deleted without a procedure.
    EXPECT_EQ(database.query(u"select * from t"), "1|uno|one!\n");

    // A row that fails takes the answers of the others back.
    for (const std::u16string_view name : {u"three", u"uno"})
        change(report().InsertRow(0) - 1, 2, name);
    EXPECT_EQ(report().Update(), -1);
    // The row three had been inserted and had received its key when uno met the unique name. After
    // the failure it shows null again, as its record no longer exists.
    EXPECT_EQ(rows(), "1|uno\nnull|three\nnull|uno\n");
}

TEST_P(Update, MissingProceduresAreNamed) {
    // The definition asks for procedures but names none. The deletion cannot fall back on a table,
    // so the error must say which one is missing.
    compile(std::u16string(kColumns) +
            u"retrieve=\"select id, name, pay, seen from emp order by id\" update=\"Stored Procedure\"");
    ASSERT_EQ(report().Retrieve(), 3);
    EXPECT_EQ(report().DeleteRow(1), 1);
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages, ElementsAre("No DELETE criterion has been specified for Rowframe"));
    EXPECT_THAT(host->heard, testing::Contains(testing::StartsWith("error -5 No DELETE criterion")));
}

// The server vanishes between two statements.
class LostServer : public ReportTest {};
INSTANTIATE_TEST_SUITE_P(Database, LostServer, testing::Values(TestDatabaseKind::postgres), testDatabaseName);

TEST_P(LostServer, TheNextTryWorks) {
    database.run(
        u"create table t (id integer primary key, a integer); insert into t values (1, 1); insert into t values "
        u"(2, 2)");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" update=yes) "
            u"retrieve=\"select id, a from t order by id\" update=\"t\"");
    ASSERT_EQ(report().Retrieve(), 2);
    change(0, 2, u"10");
    change(1, 2, u"20");
    // The connections are cut when the second statement is announced. By then the update of the
    // first row has begun a transaction, which the server drops together with the connection.
    host->actions[RFEventCode::sqlPreview] = [](RFInstance& instance) {
        if (instance.events.arguments[4].number == 2)
            PostgresServer::instance().cutConnections();
    };
    EXPECT_EQ(report().Update(), -1);
    // Both rows keep their marks, also the first one, whose statement had met no error. Otherwise
    // the next try would leave it out, and its change would be lost.
    EXPECT_EQ(rows(), "1|10*\n2|20*\n");
    host->actions.clear();
    TestDatabase other(TestDatabaseKind::sqlite); // the first connection of the test is gone as well
    // The report has to connect anew by itself. Reading the rows again afterwards shows that both
    // changes are in the table now.
    EXPECT_EQ(report().Update(), 0) << messages.back();
    ASSERT_EQ(report().Retrieve(), 2);
    EXPECT_EQ(rows(), "1|10\n2|20\n");
}

} // namespace
