// An update that answers "done" has written exactly what the rows hold, and into no other row.
#include "rf/api/entry.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/store/items.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using Text = std::u16string;

// The key may be written, as it has update=yes. Tests about keys that may not be written spell out
// a definition of their own.
const Text kKey = u"type=long key=yes update=yes";
const Text kText = u"type=char(40) update=yes";
// Settings for the connection. Tests that loop over them expect the same outcome with either.
constexpr std::u16string_view kBothWays[] = {u"", u"DisableBind=1"};

// Tests build a small table and a report over it with open(), edit rows with change() and add(),
// and then compare what the report shows, rows(), with what the table holds, stored().
class Exactness : public ReportTest {
protected:
    // A new table t(id, v), and a report over it.
    int open(const Text& columns, const Text& values, const Text& id, const Text& v, const Text& more = {},
             std::u16string_view settings = {}) {
        // The report of an earlier call goes before its table is dropped, since many tests call
        // this in a loop.
        instance = nullptr;
        database.run(u"drop table if exists t; create table t (" + columns + u")");
        if (!values.empty())
            database.run(u"insert into t values " + values);
        compile(u"column=(name=id dbname=\"id\" " + id + u") column=(name=v dbname=\"v\" " + v +
                    u") retrieve=\"select id, v from t order by id\" update=\"t\" " + more,
                settings);
        // One empty entry stays in the list, so that messages.back() can be read even if nothing
        // was reported. What compiling reported is gone; what Retrieve reports from here on is
        // kept.
        messages = {""};
        // The number of rows read, or -1 if the report refuses them.
        return report().Retrieve();
    }
    void add(std::u16string_view id, std::u16string_view v) {
        // InsertRow counts rows from 1 and change() from 0, while columns count from 1 in both.
        // The new row goes to the end: with one row there before, it is row 1 for change().
        const int row = report().InsertRow(0) - 1;
        change(row, 1, id);
        change(row, 2, v);
    }
    // Selects all columns, also those the report does not read, so that a test sees when a row was
    // replaced instead of updated.
    std::string stored() { return database.query(u"select * from t order by id"); }
    // The last but one thing the host heard. Its text ends with the number of the row, counted
    // from 1. Valid just after a failed Update, as anything heard later moves it.
    std::string error() { return host->heard[host->heard.size() - 2]; }
};
ROWFRAME_ON_EVERY_DATABASE(Exactness);

// A key that lost digits could address another row, so Retrieve fails instead. A double holds
// whole numbers without gaps up to 2 to the power of 53, which is 9007199254740992: one less is
// read, one more is refused. 1152921504606846976 is refused although a double can hold it, because
// its neighbours would become the same number. For real the limit is 16777216. The last two cases
// would lose a third decimal and a time of day.
TEST_P(Exactness, KeysAreNeverRounded) {
    struct {
        Text column, value, type;
        int rows;
    } const cases[] = {
        {u"bigint", u"9007199254740993", u"number", -1},    {u"numeric(20)", u"9007199254740993", u"number", -1},
        {u"bigint", u"1152921504606846976", u"number", -1}, {u"bigint", u"9007199254740991", u"number", 1},
        {u"bigint", u"9007199254740993", u"decimal(0)", 1}, {u"integer", u"16777217", u"real", -1},
        {u"numeric(9,3)", u"1.005", u"decimal(2)", -1},     {momentType(), u"'2024-01-31 10:20:30'", u"date", -1},
    };
    for (const auto& test : cases)
        EXPECT_EQ(open(u"id " + test.column + u", v text", u"(" + test.value + u", 'a')", u"key=yes type=" + test.type,
                       kText),
                  test.rows)
            << ShrToUtf8(test.value + u" as " + test.type);
}

TEST_P(Exactness, ARowIsReadAgainByAnyKey) {
    struct Case {
        Text column, value, type;
    };
    // Values that are hard to find again by comparison: more digits than a double has, a fraction
    // without an exact binary form, and a moment written with a T. SQLite gets a text column for
    // the long number, as a decimal column there would turn it into a double.
    std::vector<Case> cases = {
        {isPostgres() ? u"money"
         : isSqlite() ? u"text"
                      : u"decimal(28,2)",
         isSqlite() ? u"'12345678901234567.25'" : u"12345678901234567.25", u"decimal(2)"},
        {isMariaDb() ? u"float" : u"real", u"0.1", u"real"},
        {momentType(), isSqlite() ? u"'2024-02-29T10:20:30'" : u"'2024-02-29 10:20:30'", u"datetime"},
    };
    if (isMariaDb())
        cases.push_back({u"bit(12)", u"49", u"char(9) binaryhex=yes"});
    for (const Case& test : cases) {
        SCOPED_TRACE(ShrToUtf8(test.column));
        // The type comes last, so that a case can add further attributes behind it, as the one
        // with binaryhex does.
        for (const Text& key : {Text(u"key=yes type="), Text(u"key=yes update=yes type=")}) {
            ASSERT_EQ(open(u"id " + test.column + u", v text", u"(" + test.value + u", 'a')", key + test.type, kText),
                      1);
            change(0, 2, u"b");
            EXPECT_EQ(report().Update(), 0) << messages.back();
            // Written behind the report's back. The c can reach the row just by reading it again,
            // which shows that the key has found it.
            database.run(u"update t set v = 'c'");
            EXPECT_EQ(report().ReselectRow(1), 1) << messages.back();
            EXPECT_THAT(rows(), EndsWith("|c\n"));
        }
    }
}

// SQLite compares moments by the millisecond, and numbers in texts by their first digits.
TEST_P(Exactness, ARowThatIsGoneIsNotReadAgainFromItsNeighbour) {
    // The two keys of a case differ less than such a comparison sees: .123111 and .123222 are both
    // 123 milliseconds. With the first row deleted, a loose comparison would find the second.
    struct {
        Text column, type, gone, neighbour;
    } const cases[] = {
        {momentType(), u"datetime", u"'2024-02-29 10:20:30.123111'", u"'2024-02-29 10:20:30.123222'"},
        {isSqlite() ? u"text" : u"decimal(28,2)", u"decimal(2)", u"'12345678901234567.25'", u"'12345678901234567.26'"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(ShrToUtf8(test.column));
        ASSERT_EQ(open(u"id " + test.column + u", v text", u"(" + test.gone + u", 'a'), (" + test.neighbour + u", 'b')",
                       u"key=yes type=" + test.type, kText),
                  2);
        database.run(u"delete from t where v = 'a'");
        // A result of 0 means that no row was found. The report keeps the row as it was, so the
        // neighbour is still row 2 below.
        EXPECT_EQ(report().ReselectRow(1), 0);
        EXPECT_THAT(rows(), HasSubstr("|a\n"));
        EXPECT_EQ(report().ReselectRow(2), 1) << messages.back();
    }
}

TEST_P(Exactness, AKeyIsNoBrokenText) {
    if (!isSqlite())
        GTEST_SKIP() << "servers store no broken text";
    const Text key = u"key=yes type=char(9)";
    // The first key is no valid UTF-8 and is refused. The second really contains U+FFFD, the
    // character that decoders put in place of broken bytes, and is a text like any other. If
    // broken bytes were read that way, different keys could look alike.
    EXPECT_EQ(open(u"id text, v text", u"(cast(x'4be46c' as text), 'a')", key, kText), -1);
    EXPECT_EQ(open(u"id text, v text", u"('K\uFFFDl', 'a')", key, kText), 1);
}

TEST_P(Exactness, ArgumentsAreCountedAndNeverRounded) {
    // The id is exactly the number that 9007199254740993 becomes as a double. A rounded argument
    // would therefore find this row and return 1 instead of -1.
    open(u"id bigint, v text", u"(9007199254740992, 'a')", kKey, kText);
    const auto retrieve = [&](const Text& declared, std::vector<const char16_t*> given) {
        compile(u"column=(type=char(9) name=v dbname=\"v\") retrieve=\"select v from t where id in (:n)\" arguments=(" +
                declared + u")");
        return rfRetrieveForHost(report(), false, {given.data(), int32_t(given.size())});
    };
    // Values beyond the declared arguments are ignored, while too few are an error, as the last
    // case shows.
    EXPECT_EQ(retrieve(u"(\"n\", number)", {u"9007199254740992", u"ignored"}), 1);
    EXPECT_EQ(retrieve(u"(\"n\", number)", {u"9007199254740993"}), -1);
    // The items of a list are separated by a blank, and one that cannot be held exactly fails the
    // whole argument.
    EXPECT_EQ(retrieve(u"(\"n\", numberlist)", {u"1 9007199254740993"}), -1);
    EXPECT_EQ(messages.back(), "Retrieve argument 1 does not match expected type.");
    EXPECT_EQ(retrieve(u"(\"n\", number), (\"m\", number)", {u"1"}), -1);
    EXPECT_EQ(messages.back(), "Expecting 2 retrieval arguments but got 1.");
}

// The report does not read the column hidden, so deleting the row and inserting it with another
// key would lose its text. Setting the key to the 1 it already has is fine; the definitions that
// do not let the key be written make Update fail and leave the row whole.
TEST_P(Exactness, SettingAKeyDestroysNothing) {
    struct {
        Text id, more, key;
        int result;
    } const cases[] = {
        {kKey, u"", u"1", 0},
        {u"type=long key=yes", u"", u"2", -1},
        {u"type=long key=yes update=yes identity=yes", u"", u"2", -1},
        {u"type=long key=yes", u"updatekeyinplace=yes", u"2", -1},
    };
    for (const auto& test : cases) {
        ASSERT_EQ(open(u"id integer, v text, hidden text", u"(1, 'a', 'kept')", test.id, kText, test.more), 1);
        change(0, 1, test.key);
        EXPECT_EQ(report().Update(), test.result);
        EXPECT_EQ(stored(), "1|a|kept\n");
    }
}

TEST_P(Exactness, PaddingIsNoChange) {
    if (isSqlite())
        GTEST_SKIP() << "its texts have no width";
    const Text key = u"type=char(5) key=yes update=yes";
    const Text real = isMariaDb() ? u"float" : u"real"; // rows with one are read again before they are written
    ASSERT_EQ(open(u"id char(5), v " + real + u", hidden text", u"('ab', 1, 'kept')", key, u"type=real update=yes",
                   u"updatewhere=1"),
              1);
    // The id is stored as ab with three blanks and differs from this in nothing but trailing
    // blanks. If that counted as a new key, the row could be replaced and the hidden text lost.
    change(0, 1, u"ab ");
    add(u"cd", u"0.1");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // Both rows are saved once more, to show that the keys the report holds after the first Update
    // still find them, also the one of the row just inserted.
    change(0, 2, u"0.2");
    change(1, 2, u"0.3");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select trim(id), v, hidden from t order by id"), "ab|0.2|kept\ncd|0.3|null\n");

    // Here v belongs to the key too, so the row has to be found by a padded text and an inexact
    // 0.1 together.
    ASSERT_EQ(open(u"id char(5), v " + real, u"('ab', 0.1)", key, u"type=real key=yes"), 1);
    change(0, 1, u"ab ");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(report().ReselectRow(1), 1) << messages.back();
}

TEST_P(Exactness, AnInsertThatWroteNothingFails) {
    for (const Text& id : {kKey, kKey + u" identity=yes"}) {
        open(u"id " + identityType() + u" primary key, v varchar(9) unique", u"(100, 'a')", id, kText);
        // Changes each statement so that the database skips a duplicate without an error. The 6 is
        // the length of INSERT, behind which MariaDB wants its IGNORE; the others take a clause at
        // the end.
        host->actions[RFEventCode::sqlPreview] = [&](RFInstance& instance) {
            if (isMariaDb())
                instance.events.statement.insert(6, u" IGNORE");
            else
                instance.events.statement += u" on conflict do nothing";
        };
        add(u"2", u"new");
        // The text a is already stored and has to be unique, so this insert writes nothing. It is
        // the third row of the report, hence the 3 at the end of the error. The row before it is
        // taken back as well.
        add(u"3", u"a");
        add(u"4", u"other");
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(error(), testing::AllOf(HasSubstr("did not store the row"), EndsWith(" 0 3")));
        EXPECT_EQ(stored(), "100|a\n");
    }
}

TEST_P(Exactness, ARowOfNullsIsInserted) {
    for (const auto settings : kBothWays) {
        // With the second definition neither column gives the insert a value: v is not to be
        // written, and the id comes from the database. A row has to be stored all the same, and
        // its new id 1 has to reach the report.
        for (const Text& v : {kText, Text(u"type=char(9)")}) {
            open(u"id " + identityType() + u" primary key, v text", u"", kKey + u" identity=yes", v, u"", settings);
            table().primary.SetItemKeepOriginal(report().InsertRow(0) - 1, 2, RFValueView(RFValueType::string));
            EXPECT_EQ(report().Update(), 0) << messages.back();
            EXPECT_EQ(stored(), "1|null\n");
            EXPECT_EQ(rows(), "1|null\n");
        }
    }
}

TEST_P(Exactness, ItemsStayWhileTheyAreSaved) {
    open(u"id integer, v text", u"(1, 'a'), (2, 'b')", kKey, kText);
    change(0, 2, u"x");
    change(1, 2, u"y");
    const auto setLate = [&] {
        return rfTableSetItemTyped(table(), {.row = 1, .column = 2}, RFValueView::ofText(u"late"));
    };
    // Setting an item from within Update has to be refused. Otherwise the report could show a
    // value as saved that no statement has written.
    host->actions[RFEventCode::sqlPreview] = [&](RFInstance&) { EXPECT_NE(setLate(), RFItemResult::done); };
    EXPECT_EQ(report().Update(), 0);
    EXPECT_EQ(rows(), stored());
    EXPECT_EQ(setLate(), RFItemResult::done);
}

TEST_P(Exactness, ValuesArriveWholeOrNotAtAll) {
    // With isHeld the column can keep the value, and Update has to succeed. Otherwise it has to
    // fail and leave the null. Servers round 1.2345 to fit decimal(9,2), so it is refused there,
    // while SQLite does not enforce the scale. SQLite treats columns declared as string or uuid as
    // numeric: 007 would become 7, whereas 10115 reads the same afterwards and 1-2 is no number.
    // The last value is half of a surrogate pair, which UTF-8 cannot express.
    struct {
        Text column, type, value;
        bool isHeld;
    } const cases[] = {
        {u"decimal(28,10)", u"decimal(10)", u"123456789012345678.1234567891", !isSqlite()},
        {isSqlite() ? u"text" : u"decimal(28,10)", u"decimal(10)", u"999999.9999999999", true},
        {isMariaDb()  ? u"decimal(28,10)"
         : isSqlite() ? u""
                      : u"numeric",
         u"decimal(10)", u"123456789012345678.1234567891", true},
        {u"decimal(9,2)", u"decimal(4)", u"1.2345", isSqlite()},
        {u"decimal(9,2)", u"number", u"19.99", true},
        {u"integer", u"number", u"1.5", isSqlite()},
        {u"double precision", u"decimal(0)", u"9007199254740993", false},
        {u"real", u"real", u"1e-37", true},
        {u"real", u"real", u"1.2345678e-27", true},
        {u"date", u"datetime", u"2024-01-31 10:20:30", isSqlite()},
        {isMariaDb() ? u"datetime" : u"timestamp(0)", u"datetime", u"2024-01-31 10:20:30.5", isSqlite()},
        {u"time(0)", u"time", u"10:20:30.5", isSqlite()},
        {u"time(6)", u"time", u"10:20:30.5", true},
        {u"numeric(28,6)", u"decimal(8)", u"1.12345678", isSqlite()},
        {isMariaDb() ? u"double(7,2)" : u"numeric(7,2)", u"number", u"1.2345", isSqlite()},
        {isMariaDb() ? u"float" : u"real", u"real", u"1.234567", true},
        {isSqlite() ? u"string" : u"text", u"char(40)", u"007", !isSqlite()},
        {isSqlite() ? u"uuid" : u"text", u"char(40)", u"1234e567", !isSqlite()},
        {isSqlite() ? u"string" : u"text", u"char(40)", u"10115", true},
        {isSqlite() ? u"string" : u"text", u"char(40)", u"1-2", true},
        {u"text", u"char(40)", u"A Última Guerra, Østergaard 高橋さん 😀Ø", true},
        {u"text", u"char(40)", Text{u'a', char16_t(0xD83D), u'b'}, false},
    };
    for (const auto settings : kBothWays) {
        for (const auto& test : cases) {
            SCOPED_TRACE(ShrToUtf8(test.value + u" into " + test.column + u" " + Text(settings)));
            ASSERT_EQ(open(u"id integer, v " + test.column, u"(1, null)", kKey, u"update=yes type=" + test.type,
                           u"updatewhere=1", settings),
                      1);
            change(0, 2, test.value);
            ASSERT_EQ(report().Update(), test.isHeld ? 0 : -1) << messages.back();
            // Taken before the rows are read again, so that the comparison shows whether the
            // report after Update equals what the table really holds.
            const std::string held = test.isHeld ? rows() : "1|null\n";
            ASSERT_EQ(report().Retrieve(), 1);
            EXPECT_EQ(rows(), held);
            // The row has to be found by the value just read, too, as updatewhere=1 compares more
            // than the key.
            report().DeleteRow(1);
            EXPECT_EQ(report().Update(), 0) << messages.back();
        }
    }
}

TEST_P(Exactness, ALenientServerCutsNothing) {
    if (!isMariaDb())
        GTEST_SKIP() << "only MariaDB can be lenient";
    // In this mode MariaDB cuts abcd to abc with no more than a warning. A global mode applies to
    // connections made later, so it is set before the report opens its own.
    database.run(u"set global sql_mode = ''");
    open(u"id integer, v varchar(3)", u"(1, 'a')", kKey, kText);
    change(0, 2, u"abcd");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_EQ(stored(), "1|a\n");
    // The global mode outlives this test and would reach others. The checks above are EXPECT, so
    // that this line runs even if one of them fails.
    database.run(u"set global sql_mode = default");
}

// Within a transaction of the host a failed Update undoes its own statements and no others. The 2
// is taken back together with the failing 1, while the host's row stays. Both rows still count as
// new, so the next Update inserts them as 2 and 3.
TEST_P(Exactness, AFailureTakesItsPartOfAHostsWorkBack) {
    open(u"id integer primary key, v text", u"", kKey, kText);
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1, 'host')"));
    add(u"2", u"good");
    add(u"1", u"twice");
    EXPECT_EQ(report().Update(), -1);
    EXPECT_THAT(messages.back(), testing::Not(HasSubstr("whole transaction")));
    change(1, 1, u"3");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    ASSERT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(stored(), "1|host\n2|good\n3|twice\n");
}

TEST_P(Exactness, TheLossOfAHostsWorkIsTold) {
    if (!isSqlite())
        GTEST_SKIP() << "servers take the whole transaction back when it is in the way of another";
    // This clause makes SQLite roll back the whole transaction on a duplicate id, including the
    // row the host has inserted.
    open(u"id integer primary key on conflict rollback, v text", u"", kKey, kText);
    const auto transaction = database.connect();
    report().SetTransaction(transaction.get());
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1, 'host')"));
    add(u"1", u"twice");
    EXPECT_EQ(rfUpdate(rfHandleOf(*instance)), -1);
    EXPECT_THAT(ShrToUtf8(rfGetFailure()), HasSubstr("whole transaction was taken back"));
    EXPECT_THAT(messages.back(), HasSubstr("whole transaction was taken back"));
    // Until the host rolls back, neither a commit nor another Update may succeed; otherwise the
    // host would take its lost row for stored. After the rollback id 1 is free, so the row that
    // failed before goes in.
    EXPECT_FALSE(ShrDbCommit(*transaction));
    EXPECT_EQ(rfUpdate(rfHandleOf(*instance)), -1);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_LOST);
    EXPECT_TRUE(ShrDbRollback(*transaction));
    EXPECT_EQ(rfUpdate(rfHandleOf(*instance)), 0) << messages.back();
    ASSERT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(stored(), "1|twice\n");
}

TEST_P(Exactness, AHostsTransactionGoesOnAfterItsFirstStatementFailed) {
    for (const auto settings : kBothWays) {
        open(u"id integer primary key, v text", u"(1, 'a')", kKey, kText);
        const auto transaction = database.connect(settings);
        report().SetTransaction(transaction.get());
        // The host has run nothing yet, so the failing insert is the first statement of the
        // transaction. PostgreSQL refuses further statements after an error until it is rolled
        // back, yet the second Update has to work without help from the host.
        add(u"1", u"twice");
        EXPECT_EQ(report().Update(), -1);
        change(1, 1, u"2");
        EXPECT_EQ(report().Update(), 0) << messages.back();
        ASSERT_TRUE(ShrDbCommit(*transaction));
        EXPECT_EQ(stored(), "1|a\n2|twice\n");
    }
}

// The stored value often differs from what the report shows, such as 1.005 shown with two
// decimals. Comparing old values must not take that for a change by somebody else, but has to
// notice a real one.
TEST_P(Exactness, ARowThatNobodyChangedIsFound) {
    struct Case {
        Text column, stored, type, other;
        // False for values that the report does not hold as they are stored, be it in digits or in
        // type. They are tried as a plain column and not as a key.
        bool mayBeKey = true;
    };
    std::vector<Case> cases = {
        {u"decimal(9,3)", u"1.005", u"decimal(2)", u"2", false},
        {u"double precision", u"0.30000000000000004", u"decimal(2)", u"2", false},
        {isMariaDb() ? u"float" : u"real", u"0.1", u"real", u"2"},
    };
    if (isSqlite()) {
        // Each ending closes the quote opened below; the last is nothing but the quote and leaves
        // a bare day.
        for (const Text moment : {u"T10:20:30'", u" 10:20:30.000'", u" 10:20:30.500000'", u"'"})
            cases.push_back({u"datetime", u"'2024-01-31" + moment, u"datetime", u"'2024-02-01'"});
        cases.push_back({u"time", u"'10:20'", u"time", u"'10:21'"});
        cases.push_back({u"text", u"'1.50'", u"decimal(2)", u"'1.51'"});
        cases.push_back({u"integer", u"''", u"long", u"2", false});
        cases.push_back({u"", u"7", u"char(9)", u"8", false});
        cases.push_back({u"", u"'7'", u"long", u"8", false});
        cases.push_back({u"text", u"cast(x'4be46c' as text)", u"char(9)", u"'b'", false});
    }
    for (const auto settings : kBothWays) {
        for (const Case& test : cases) {
            for (const bool isKey : {false, test.mayBeKey}) {
                SCOPED_TRACE(ShrToUtf8(test.stored + u" " + Text(settings)) + (isKey ? " as key" : ""));
                // If the id is not the key, v is, and the id takes part as an old value because of
                // updatewhere=1. Changing v then changes the key, which updatekeyinplace=yes does
                // in the row itself.
                ASSERT_EQ(open(u"id " + test.column + u", v varchar(9)", u"(" + test.stored + u", 'a')",
                               u"update=yes type=" + test.type + (isKey ? u" key=yes" : u""),
                               kText + (isKey ? u"" : u" key=yes"), u"updatewhere=1 updatekeyinplace=yes", settings),
                          1);
                change(0, 2, u"b");
                EXPECT_EQ(report().Update(), 0) << messages.back();
                database.run(u"update t set id = " + test.other);
                change(0, 2, u"c");
                EXPECT_EQ(report().Update(), -1);
                EXPECT_THAT(messages.back(), HasSubstr("Row changed between retrieve and update."));
                EXPECT_THAT(stored(), EndsWith("|b\n"));
            }
        }
    }
}

TEST_P(Exactness, AValueMayBeSetToWhatItIs) {
    open(u"id integer, v text", u"(1, 'a')", kKey, kText);
    // MariaDB by default counts just the rows an update really alters. A count of 0 must not be
    // mistaken here for a row that is gone.
    change(0, 2, u"a");
    EXPECT_EQ(report().Update(), 0) << messages.back();
}

TEST_P(Exactness, RowsStillToComeDoNotBlockTheUpdate) {
    open(u"id integer, v text", u"(1, 'a'), (2, 'b'), (3, 'c'), (4, 'd')", kKey, kText, u"retrieve.asneeded=yes");
    // One row fills the view, so the next Retrieve stops after 2 of the 4 rows and leaves the
    // others to come. Update has to work in that state, and RetrieveMore then brings the rest.
    report().detail->height = report().settings.viewHeight = 100;
    ASSERT_EQ(report().Retrieve(), 2);
    change(0, 2, u"x");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    report().RetrieveMore(true);
    EXPECT_EQ(rows(), stored());
}

// SQLite keeps days as texts: "2026-07-31 00:00:00" is not found among those like "2026-07-16", nor the other way
// round.
TEST_P(Exactness, ADayIsWrittenLikeThoseBesideIt) {
    if (!isSqlite())
        GTEST_SKIP() << "others have a type for them";
    // The form follows the days already in the column, even against the type: among midnights a
    // date is written with its time. Where there are just nulls the type decides.
    const struct {
        Text there, type;
        std::string written;
    } cases[] = {
        {u"(1, '2026-07-16'), (2, '2026-07-17')", u"datetime", "2026-07-31"},
        {u"(1, '2026-07-16 00:00:00'), (2, '2026-07-17 10:20:00')", u"datetime", "2026-07-31 00:00:00"},
        {u"(1, '2026-07-16 00:00:00'), (2, '2026-07-17 00:00:00')", u"date", "2026-07-31 00:00:00"},
        {u"(1, null), (2, null)", u"datetime", "2026-07-31 00:00:00"},
        {u"(1, null), (2, null)", u"date", "2026-07-31"},
    };
    for (const std::u16string_view settings : kBothWays)
        for (const auto& test : cases) {
            ASSERT_EQ(open(u"id integer, v datetime", test.there, kKey, u"update=yes type=" + test.type, {}, settings),
                      2);
            change(0, 2, u"2026-07-31");
            add(u"3", u"2026-07-31");
            EXPECT_EQ(report().Update(), 0) << messages.back();
            // Leaves out the untouched row 2, so the two lines are the updated row and the
            // inserted one.
            EXPECT_EQ(database.query(u"select v from t where id <> 2"), test.written + "\n" + test.written + "\n")
                << ShrToUtf8(test.there + u" " + test.type);
        }
}

TEST_P(Exactness, ADayBehindMomentsIsWrittenLikeThoseThatWereThere) {
    if (!isSqlite())
        GTEST_SKIP() << "others have a type for them";
    ASSERT_EQ(open(u"id integer, v datetime", u"(1, '2026-07-16')", kKey, u"update=yes type=datetime", {}), 1);
    // These moments are written by the same Update, ahead of the day. The form still has to follow
    // the bare day that was there when the rows were read.
    add(u"2", u"2026-07-30 10:20");
    add(u"3", u"2026-07-30 11:20");
    add(u"4", u"2026-07-31");
    EXPECT_EQ(report().Update(), 0) << messages.back();
    EXPECT_EQ(database.query(u"select v from t where id = 4"), "2026-07-31\n");
}

// Infinity, "not a number" and the date of no day.
TEST_P(Exactness, WhatNoItemCanHoldIsBlankAndStays) {
    struct Case {
        Text column, value, type;
    };
    const std::vector<Case> cases =
        isPostgres()  ? std::vector<Case>{{u"date", u"'infinity'", u"date"}, {u"double precision", u"'NaN'", u"number"}}
        : isMariaDb() ? std::vector<Case>{{u"date", u"'0000-00-00'", u"date"},
                                          {u"datetime", u"'0000-00-00 00:00:00'", u"datetime"}}
                      : std::vector<Case>{{u"real", u"9e999", u"number"}};
    // Without global this applies to the session alone, so nothing has to be reset at the end.
    if (isMariaDb())
        database.run(u"set sql_mode = ''");
    for (const Case& test : cases) {
        const Text type = u"update=yes type=" + test.type;
        ASSERT_EQ(open(u"id integer, v " + test.column, u"(1, " + test.value + u")", kKey, type), 1);
        EXPECT_EQ(rows(), "1|null\n");
        // The report holds a null for v. Writing the row anew under another key would store that
        // null in place of the real value, so Update has to fail.
        change(0, 1, u"2");
        EXPECT_EQ(report().Update(), -1) << "the new row would lose it";
        const Text unchanged = u"select id from t where id = 1 and v = " + test.value;
        EXPECT_EQ(database.query(unchanged), "1\n");
        // Now the column id has the odd value, as v comes first in this table. A key that would
        // read as blank could not find its row, so Retrieve refuses it.
        EXPECT_EQ(open(u"v integer, id " + test.column, u"(1, " + test.value + u")", u"key=yes " + type, kKey), -1);
    }
}

TEST_P(Exactness, AnErrorNamesItsRow) {
    // The places are spread over the 1200 rows, so that the number has to be right wherever the
    // failure falls. The table starts empty, which makes the id equal to the row's number.
    for (const int bad : {1, 250, 501, 1100}) {
        open(u"id integer primary key, v varchar(9) check (v <> 'bad')", u"", kKey, kText);
        for (int id = 1; id <= 1200; ++id)
            add(ShrIntegerText(id), id == bad ? u"bad" : u"good");
        EXPECT_EQ(report().Update(), -1);
        EXPECT_THAT(error(), EndsWith(" 0 " + std::to_string(bad)));
        // Also the good rows ahead of the bad one are taken back, up to 1099 of them.
        EXPECT_EQ(stored(), "");
    }
}

} // namespace
