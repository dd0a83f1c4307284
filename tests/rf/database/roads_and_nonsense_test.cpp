// What sets the road through the driver module apart from the classic one: every case goes both.
#include "include/rowframe/transaction.h"
#include "rf/api/assembly.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Pair;

namespace {

// The column order matters: id is column 1 and name is column 2, the numbers that change() and
// item() take below. The blank at the end of both texts lets more source be appended to them.
constexpr std::u16string_view kColumns = uR"(column=(type=long name=id dbname="id" key=yes update=yes)
    column=(type=char(20) name=name dbname="name" update=yes) )";
constexpr std::u16string_view kSelect = uR"(retrieve="select id, name from t order by id" update="t" updatewhere=1 )";

class Roads : public ReportTest {
protected:
    // What the work gives on the classic road and through the driver, each time with the same rows in the database.
    template <typename Work>
    auto onBoth(std::u16string_view source, std::u16string_view settings, Work work, std::u16string_view objects = {}) {
        // Each road starts from a fresh table and a newly compiled report, so nothing that the
        // work wrote or changed on the first road can reach the second.
        const auto on = [&](TestRoad road) {
            instance = nullptr;
            // The three names are the edge cases of the tests below: trailing blanks, an empty
            // text and a null.
            database.run(u"drop table if exists t; create table t (id integer primary key, name varchar(20));"
                         u"insert into t values (1, 'a  '), (2, ''), (3, null)");
            std::u16string error;
            instance = rfCompile(u"release 25; table(" + std::u16string(kColumns) + std::u16string(source) + u") " +
                                     std::u16string(objects),
                                 error);
            // All the event bits are switched on, as heard() can only find events that the host
            // was told of.
            instance->events.mask1 = instance->events.mask2 = ~0u;
            host = std::make_unique<ReportHost>(*instance);
            report().table->connection.login = database.login(settings, road);
            return work();
        };
        // The classic run has its own statement because the order in which the arguments of a call
        // are evaluated is unspecified, and both runs share the table, the instance and the host.
        // The work must return values, not references into the report, which the second run
        // replaces.
        const auto classic = on(TestRoad::classic);
        return std::pair(classic, on(TestRoad::driverLiteral));
    }

    // Gives what follows the prefix in each matching event, with a "|" after each one. Two matches
    // "x" and "y" give "x|y|", and no match gives an empty text, so counting the bars counts the
    // events as long as their text has none.
    std::string heard(std::string_view start) const {
        std::string all;
        for (const std::string& event : host->heard)
            if (event.starts_with(start))
                all += event.substr(start.size()) + "|";
        return all;
    }
    std::string errorText() { return ShrToUtf8(report().table->connection.errorText); }
    // Passes exactly one argument. A null pointer stands for a null value, not for a missing
    // argument.
    int retrieveWith(const char16_t* argument) { return rfRetrieveForHost(report(), false, {&argument, 1}); }
};
INSTANTIATE_TEST_SUITE_P(Database, Roads, testing::Values(TestDatabaseKind::sqlite, TestDatabaseKind::postgres),
                         testDatabaseName);

TEST_P(Roads, TheNameChooses) {
    compile(std::u16string(kColumns) + std::u16string(kSelect));
    // ADO has to come first, in either case, and may run on into more letters, as in "adox". A
    // tracing word and any blanks after it are skipped, so "TRS   ado ODBC" counts, but "SQLite
    // ADO" does not.
    const std::pair<const char16_t*, int> names[] = {{u"ADO SQLite", 1}, {u"adox", 1}, {u"TRS   ado ODBC", 1},
                                                     {u"TRACE ADO", 1},  {u"TRS", 0},  {u"TRA ", 0},
                                                     {u"SQLite ADO", 0}, {u"", 0}};
    for (const auto& [name, answer] : names) {
        report().table->connection.login.dbms = name;
        EXPECT_EQ(rfIsNewDriver(instance.get()), answer) << ShrToUtf8(name);
    }
    // The loop left the report's own login with an empty name, which answers 0. The 1 expected
    // here can therefore only come from the host's transaction, which takes precedence.
    CVTransaction hosts(database.login({}, TestRoad::driverLiteral));
    report().SetTransaction(&hosts);
    EXPECT_EQ(rfIsNewDriver(instance.get()), 1);
    report().SetTransaction(nullptr);
    EXPECT_EQ(rfIsNewDriver(nullptr), 0);

    // The name is enough to choose the driver road, even if nothing can be reached by it; the
    // failure then shows up in Retrieve().
    report().table->connection.login.dbms = u"ADO Nothing";
    EXPECT_EQ(report().Retrieve(), -1);
    EXPECT_THAT(errorText(), testing::StartsWith("Cannot connect!"));
}

TEST_P(Roads, ValuesAreLiteralsUnlessAskedOtherwise) {
    // InsertRow() answers with a row number that starts at 1 while change() counts rows from 0,
    // hence the - 1. Only id is set, so the INSERT names only that column.
    const auto insert = [&] {
        change(report().InsertRow(0, 0) - 1, 1, u"7");
        EXPECT_EQ(report().Update(), 0);
        return heard("preview 3 2 ");
    };
    const auto bound = HasSubstr("INSERT INTO t ( id ) VALUES ( ? )"),
               literal = HasSubstr("INSERT INTO t ( id ) VALUES ( 7 )");
    // With no setting the classic road binds and the driver road writes literals. An explicit
    // DisableBind, in the cases below, brings both to the same form.
    EXPECT_THAT(onBoth(kSelect, u"", insert), Pair(bound, literal));
    EXPECT_THAT(onBoth(kSelect, u"DisableBind=no", insert), Pair(bound, bound));
    // A blank as the quote character still leaves double quotes on both roads.
    EXPECT_THAT(onBoth(kSelect, u"DisableBind=1;DelimitIdentifier=1;IdentifierQuoteChar= ", insert),
                Pair(HasSubstr("\"t\""), HasSubstr("\"t\"")));
    // A quote character alone changes nothing: without DelimitIdentifier the names stay bare.
    EXPECT_THAT(onBoth(kSelect, u"DisableBind=1;IdentifierQuoteChar=`", insert), Pair(literal, literal));
    if (isSqlite()) {
        // Only the driver road takes the bracket, and closes it with its counterpart. This runs on
        // SQLite alone because PostgreSQL does not accept names in brackets.
        EXPECT_THAT(onBoth(kSelect, u"DelimitIdentifier=1;IdentifierQuoteChar=[", insert),
                    Pair(HasSubstr("\"t\" ( \"id\""), HasSubstr("[t] ( [id] )")));
    }
}

TEST_P(Roads, NullArgumentsHaveASettingOnEach) {
    const auto source = uR"(retrieve="select id, name from t where name = :n" arguments=(("n", string)))";
    // In SQL, "name = null" is true for no row. A count of 1 means that the comparison became a
    // test for null, which finds row 3; a count of 0 means that it was left as an equality. Each
    // of the two settings works on one road only and is ignored by the other.
    const auto count = [&] { return retrieveWith(nullptr); };
    EXPECT_THAT(onBoth(source, u"", count), Pair(1, 1));
    EXPECT_THAT(onBoth(source, u"NoCheckNullBind=1", count), Pair(0, 1));
    EXPECT_THAT(onBoth(source, u"GenerateEqualsNull=yes", count), Pair(1, 0));
}

TEST_P(Roads, AnEmptyTextMayBeWrittenAsNull) {
    const auto written = onBoth(
        kSelect, u"DisableBind=1",
        [&] {
            report().Retrieve();
            // The empty text goes straight into the buffer rather than through change(), and the
            // original value 'a  ' stays beside it for the update to compare with.
            table().primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u""));
            change(1, 2, u"b");
            change(2, 1, u"2"); // its key is taken
            EXPECT_EQ(report().Update(), -1);
            // The first row was due to be written as null, but the update failed on the third. The
            // buffer must not show the null before the whole update has succeeded.
            EXPECT_FALSE(table().primary.item(0, 2).isNull());
            change(2, 1, u"4");
            EXPECT_EQ(report().Update(), 0);
            // After success the buffer has to agree with the table, so on the driver road the
            // empty text has become null in both.
            EXPECT_EQ(rows(), database.query(u"select * from t order by id"));
            return rows();
        },
        uR"(column(band=detail id=2 name=name x="0" y="0" width="9" height="9" edit.nilisnull=yes))");
    EXPECT_THAT(written, Pair("1|\n2|b\n4|null\n", "1|null\n2|b\n4|null\n"));
}

TEST_P(Roads, TrimmedRowsAreFoundAgain) {
    // The driver road shows 'a' while the table still holds 'a  '. Comparing name with the trimmed
    // text would match no row, so an Update() that answers 0 shows that the stored row was found
    // all the same. The rows are copied before the change because the expectation is about what
    // was retrieved.
    const auto shown = onBoth(kSelect, u"TrimSpaces=1", [&] {
        report().Retrieve();
        const std::string retrieved = rows();
        change(0, 2, u"b");
        EXPECT_EQ(report().Update(), 0) << errorText();
        return retrieved;
    });
    EXPECT_THAT(shown, Pair("1|a  \n2|\n3|null\n", "1|a\n2|\n3|null\n"));
}

TEST_P(Roads, ATrimmedKeyLeadsToNoOtherRow) {
    // The two keys differ only by a trailing blank. If the blank were trimmed from code, both rows
    // would have the key 'a' and the change to the second could land on the first. Sorting by
    // length fixes the order: 'a' has 1 character, 'a ' has 2.
    database.run(u"create table k (code varchar(4) primary key, padded char(4), name varchar(9));"
                 u"insert into k values ('a', 'p', 'x '), ('a ', 'p', 'x ')");
    compile(
        uR"-(column=(type=char(4) name=code dbname="code" key=yes) column=(type=char(4) name=p dbname="padded" key=yes)
        column=(type=char(9) name=name dbname="name" update=yes)
        retrieve="select * from k order by length(code)" update="k" updatewhere=1)-");
    report().table->connection.login = database.login(u"TrimSpaces=1", TestRoad::driverLiteral);
    report().Retrieve();
    // The blank stays on the varchar key, but goes from name, and from the padded key where the
    // database fills it up to 4 characters.
    EXPECT_EQ(rows(), "a|p|x\na |p|x\n");
    change(1, 3, u"y");
    EXPECT_EQ(report().Update(), 0) << errorText();
    EXPECT_EQ(database.query(u"select name from k order by length(code)"), "x \ny\n");
    // ReselectRow() counts from 1, so this is the row changed above as row 1. It too must be found
    // by its untrimmed key.
    EXPECT_EQ(report().ReselectRow(2), 1);
    EXPECT_EQ(rows(), "a|p|x\na |p|y\n");
}

TEST_P(Roads, AnUnknownCountOfRowsIsOne) {
    // SQLite counts no rows that the triggers of a view write.
    std::u16string statement = u"do 'begin update t set name = ''b'' where id = 1; end'";
    // On PostgreSQL a DO block reports no count of rows; on SQLite the view does the same job. The
    // view is made once for both roads, as SQLite keeps it when onBoth() drops t and looks the
    // table up again by name.
    if (isSqlite()) {
        statement = u"update v set name = 'b' where id = 1";
        const auto transaction = database.connect();
        for (const auto sql :
             {u"create view v as select * from t", u"create trigger written instead of update on v "
                                                   u"begin update t set name = new.name where id = old.id; end"})
            ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, sql));
        // The work runs on other connections, which see the view and its trigger only once they
        // are committed.
        ASSERT_TRUE(ShrDbCommit(*transaction));
    }
    const auto results = onBoth(kSelect, u"DisableBind=1", [&] {
        report().Retrieve();
        change(0, 2, u"b");
        // The preview event swaps the statement that Update() is about to send. The classic road
        // takes the missing count for a failure and the old name stays; the driver road takes it
        // for one row and keeps 'b'.
        host->actions[RFEventCode::sqlPreview] = [&](RFInstance& asking) { asking.events.statement = statement; };
        const int result = report().Update();
        return std::pair(result, database.query(u"select name from t where id = 1"));
    });
    EXPECT_THAT(results, Pair(Pair(-1, "a  \n"), Pair(0, "b\n")));
}

TEST_P(Roads, BoundInsertsGoOneByOne) {
    const auto told = onBoth(kSelect, u"DisableBind=0", [&] {
        // The key 1 is already in the table, so the second of the three inserts fails, and the
        // error event must name row 2.
        for (const char16_t* key : {u"7", u"1", u"8"})
            change(report().InsertRow(0, 0) - 1, 1, key);
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(heard("error "), testing::EndsWith(" 0 2|")); // the row
        return std::ranges::count(heard("preview 3 2 "), '|');
    });
    // The driver road stops at the failing row, after 2 previews. The classic one has announced
    // all 3 on PostgreSQL before the error is known; on SQLite only the lower bound of 2 is
    // required.
    EXPECT_THAT(told, Pair(isSqlite() ? testing::Matcher<long>(testing::Ge(2)) : 3, 2));
}

TEST_P(Roads, ADecimalCommaIsRead) {
    if (!isSqlite())
        return; // the others say that this is a text
    // The comma is a decimal sign only for the decimal column: '12,5' becomes 12.5, while 'a,b' in
    // the text column keeps its comma.
    const auto read = onBoth(uR"(column=(type=decimal(1) name=d dbname="d") retrieve="select 1, 'a,b', '12,5'")",
                             u"DecimalSeparator=,", [&] { return report().Retrieve() < 0 ? "refused" : rows(); });
    EXPECT_THAT(read, Pair("refused", "1|a,b|12.5\n"));
}

TEST_P(Roads, AHostsTransactionIsBusyDuringARowEvent) {
    const auto tryDuringRow = [&] {
        CVTransaction hosts(report().table->connection.login);
        ShrDbConnect(hosts);
        report().SetTransaction(&hosts);
        // The -1 would remain if the row event never came, so it cannot be mistaken for one of the
        // expected answers.
        int status = -1;
        host->actions[RFEventCode::retrieveRow] = [&](RFInstance&) {
            ShrDbExecuteImmediate(hosts, u"select 1"), status = hosts.status;
        };
        // All 3 rows must arrive even when the statement inside the event was turned away with
        // 999.
        EXPECT_EQ(report().Retrieve(true), 3);
        EXPECT_TRUE(ShrDbCommit(hosts));
        // The report has to let go of the transaction before this local object ends.
        report().SetTransaction(nullptr);
        return status;
    };
    // While the driver road reads the rows in one go, the transaction refuses other statements.
    // With retrieve.asneeded, in the next case, it accepts them.
    EXPECT_THAT(onBoth(kSelect, u"", tryDuringRow), Pair(0, 999));
    EXPECT_THAT(onBoth(std::u16string(kSelect) + u"retrieve.asneeded=yes", u"", tryDuringRow), Pair(0, 0));
}

TEST_P(Roads, CallsAreCheckedBeforeTheDatabaseSeesThem) {
    const auto call = [&](const std::u16string& text) {
        return onBoth(u"procedure=\"" + text + u"\" arguments=((\"n\", number))", u"",
                      [&] { return retrieveWith(u"1") < 0 ? errorText() : rows(); });
    };
    // Both messages of the driver road contain "Procedure ", so its absence shows that the classic
    // road got its error elsewhere.
    const auto otherwise = testing::Not(HasSubstr("Procedure "));
    EXPECT_THAT(call(u"f(:n)"), Pair(otherwise, "Select Error: Wrong Procedure Executing Syntax."));
    // 129 letters are one more than the longest name allowed.
    EXPECT_THAT(call(u"exec " + std::u16string(129, u'f') + u" :n"),
                Pair(otherwise, "Select Error: Procedure Name is more than 128 characters."));
    if (isSqlite())
        return;
    database.run(
        u"create function f(n numeric, s text) returns table (id integer, name text) as 'select 5, s' language sql");
    // All three spellings must come down to a call of f with 1 and the quoted text. The ";1" after
    // the name is dropped, but the semicolon and the comma inside the quotes belong to the value
    // and must come back unchanged.
    for (const std::u16string start : {u"1 execute f;1", u"use proc f", u"exec @result = f"})
        EXPECT_EQ(call(start + u" :n, 'a;1,b'").second, "5|a;1,b\n") << ShrToUtf8(start);
}

TEST_P(Roads, AnUpdateProcedureNeedsADatabaseThatHasAny) {
    if (!isSqlite())
        return;
    // Both roads fail, but the classic one says that the database has no procedures, while the
    // driver road reports a changed row.
    const auto said = onBoth(std::u16string(kSelect) + uR"(update.type=SP update.method="p")", u"", [&] {
        report().Retrieve();
        change(0, 2, u"b");
        EXPECT_EQ(report().Update(), -1);
        return errorText();
    });
    EXPECT_THAT(said, Pair(HasSubstr("no stored procedures"), HasSubstr("Row changed between retrieve and update.")));
}

TEST_P(Roads, UnusedArgumentsOfAnUpdateProcedure) {
    if (isSqlite())
        return;
    for (const std::u16string type : {u"integer", u"text"}) {
        const auto written = onBoth(
            std::u16string(kSelect) +
                uR"(update.type=SP update.method="mark" update.arguments=(("i", COLUMN=("id", ORIG, IN)), ("x", UNUSED)))",
            u"", [&] {
                // The procedure writes down what it received for x: 'none' stands for a null,
                // anything else appears as text. It is dropped first because the one from the
                // previous road or type is still there.
                database.run(u"drop procedure if exists mark; create procedure mark(i integer, x " + type +
                             u") language sql as 'update t set name = coalesce(x::text, ''none'') where id = i'");
                report().Retrieve();
                change(0, 2, u"b");
                EXPECT_EQ(report().Update(), 0) << errorText();
                return database.query(u"select name from t where id = 1");
            });
        // An unused argument arrives as null on the classic road and as 0 on the driver road,
        // whether x is an integer or a text.
        EXPECT_THAT(written, Pair("none\n", "0\n"));
    }
}

TEST_P(Roads, TheBoxOfAFailedLoginFollowsTheAnswer) {
    // Only the number of boxes matters, so the handler adds an empty entry for each.
    rfSetMessageHandler([&](const RFInstance&, std::u16string_view, std::u16string_view) { messages.emplace_back(); });
    const auto boxes = onBoth(kSelect, u"", [&] {
        report().table->connection.login.database = u"/no/such";
        std::string shown;
        // Collects the answers to the database error event after which a box still appeared.
        // Answers 1 and 3 silence it on both roads, and 4 on the driver road only.
        for (int answer = 0; answer <= 4; ++answer) {
            host->answers[RFEventCode::databaseError] = answer;
            messages.clear();
            report().Retrieve();
            shown += messages.empty() ? "" : std::to_string(answer);
        }
        return shown;
    });
    EXPECT_THAT(boxes, Pair("024", "02"));
}

TEST_P(Roads, ASelectWithArgumentsCanBeReplaced) {
    const auto result =
        onBoth(uR"(retrieve="select id, name from t where id = :n" update="t" arguments=(("n", number)))", u"", [&] {
            // Only a select may replace a select; both roads refuse the delete.
            EXPECT_EQ(report().SetSQLSelect(u"delete from t where id = :n"), -1);
            report().SetSQLSelect(u"select id, name from t where id >= :n");
            return retrieveWith(u"1");
        });
    // The classic road still runs the old select, where id = 1 finds one row. The driver road runs
    // the new one, where id >= 1 finds all three.
    EXPECT_THAT(result, Pair(1, 3));
}

TEST_P(Roads, UniqueIndexesStandInForAKey) {
    // Table u has no primary key. The driver road then gathers the columns of its unique indexes,
    // a from u1 and b and c from u2, but not d, whose index allows duplicates. A table without
    // indexes and a missing one both add nothing.
    database.run(u"create table u (a integer, b integer, c integer, d integer); create unique index u1 on u (a);"
                 u"create unique index u2 on u (b, c); create index u3 on u (d); create table v (a integer)");
    const auto keys = onBoth(kSelect, u"", [&] {
        CVTransaction transaction(report().table->connection.login);
        ShrDbConnect(transaction);
        std::string all;
        for (const char16_t* name : {u"t", u"u", u"v", u"missing"})
            for (const std::u16string& column : ShrDbGetKeyColumns(transaction, name))
                all += ShrToUtf8(column) + " ";
        return all;
    });
    EXPECT_THAT(keys, Pair("id ", "id a b c "));
}

} // namespace
