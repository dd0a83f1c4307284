// Servers get many changes at a time. Each counts as if it came alone.
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <gmock/gmock.h>

namespace {

using testing::EndsWith;

// Saves changes to a table of 1200 rows in one Update() and compares what the database then holds
// with what was put into the report. open() builds the table and a report over it, changeAll()
// edits the rows, and counted() asks the database, not the report. Rows count from 0 in change()
// and from 1 in DeleteRow() and in the ids, so id = row + 1. The last test has a table of its own:
// it saves one row alone, then forty together, and expects equal values.
constexpr int kRows = 1200;

class ManyChanges : public ReportTest {
protected:
    // Each third row has no note, so that the statements differ, and one has more digits than the report shows.
    void open(std::u16string_view more = {}) {
        // The report of the round before goes first, since its table is dropped next.
        // AreRefusedByName comes here several times within one test.
        instance = nullptr;
        database.run(u"drop table if exists t; create table t (id integer primary key, name varchar(3000) check (name "
                     u"<> 'bad'), note varchar(20), pay numeric(10,3))");
        std::u16string values;
        for (int id = 1; id <= kRows; ++id)
            values += (id == 1 ? u"(" : u", (") + ShrIntegerText(id) + u", 'old', " + (id % 3 ? u"'x'" : u"null") +
                      (id == 400 ? u", 1.005)" : u", 1.25)");
        database.run(u"insert into t values " + values);
        compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=char(3000) name=name "
                u"dbname=\"name\" update=yes) column=(type=char(20) name=note dbname=\"note\" update=yes) "
                u"column=(type=decimal(2) name=pay dbname=\"pay\" update=yes) retrieve=\"select id, name, note, pay "
                u"from t order by id\" update=\"t\" " +
                std::u16string(more));
        ASSERT_EQ(report().Retrieve(), kRows);
    }
    void changeAll() {
        // Rows 0, 10, 20 get a note full of characters that mean something in SQL, rows 5, 15, 25
        // an empty one, and the others keep theirs. So the updates in one save do not set the same
        // columns.
        for (int row = 0; row < kRows; ++row) {
            change(row, 2, u"new " + ShrIntegerText(row + 1));
            if (row % 5 == 0)
                change(row, 3, row % 10 ? u"" : u"é ? \\ '");
        }
    }
    std::string counted(std::u16string_view condition) {
        return database.query(u"select count(*) from t where " + std::u16string(condition));
    }
};
ROWFRAME_ON_EVERY_DATABASE(ManyChanges);

TEST_P(ManyChanges, ArriveInTheirRows) {
    open(u"updatewhere=1");
    changeAll();
    // This is as long as the column allows. It replaces the "new 701" that changeAll() has just
    // written.
    change(700, 2, std::u16string(3000, u'l'));
    // From the last row upwards, since a deleted row shifts the numbers of those behind it. Ids
    // 1101 to 1200 go, though they were changed before.
    for (int row = kRows; row > kRows - 100; --row)
        EXPECT_EQ(report().DeleteRow(row), 1);
    EXPECT_EQ(report().Update(), 0) << messages.back();
    // 1200 rows, less 100 deleted ones, less id 701 with its long name.
    EXPECT_EQ(counted(u"name like 'new %'"), "1099\n");
    EXPECT_EQ(database.query(u"select id, name from t where id in (1, 400, 1100) order by id"),
              "1|new 1\n400|new 400\n1100|new 1100\n");
    EXPECT_EQ(counted(u"id = 701 and length(name) = 3000"), "1\n");
    // Of the 1100 rows left, rows 5, 15, ... 1095 were emptied, which makes 110. Null were the 366
    // ids divisible by 3, but 73 of them (6, 21, ... 1086) got a note: 366 - 73 = 293.
    EXPECT_EQ(counted(u"note = ''") + counted(u"note is null"), "110\n293\n"); // emptied, and never there
    EXPECT_EQ(database.query(u"select id, note from t where note like 'é%' order by id limit 2"),
              "1|é ? \\ '\n11|é ? \\ '\n");
}

// The row is named that somebody else has changed, or that the database refuses, and nothing is saved.
TEST_P(ManyChanges, AreRefusedByName) {
    struct Case {
        std::u16string_view others;
        std::u16string_view name;
        int row;
    };
    // The first three rows are deleted or changed behind the report's back. The last needs nobody
    // else, since the check on the name refuses 'bad'.
    const Case cases[] = {
        {u"delete from t where id = 3", u"good", 3},
        {u"update t set name = 'theirs' where id = 777", u"good", 777},
        {u"update t set name = 'theirs' where id = 1200", u"good", 1200},
        {u"", u"bad", 541},
    };
    for (const Case& test : cases) {
        for (const bool isHosts : {false, true}) {
            open(u"updatewhere=1");
            const auto transaction = database.connect();
            if (isHosts)
                report().SetTransaction(transaction.get());
            // This comes after the retrieve, so the report still holds the old values and its
            // update meets a row that no longer fits them.
            if (!test.others.empty())
                database.run(test.others);
            changeAll();
            change(test.row - 1, 2, test.name);
            EXPECT_EQ(report().Update(), -1);
            // The last message but one ends with the number of the row, counted from 1, such as "
            // 0 777".
            EXPECT_THAT(host->heard[host->heard.size() - 2], EndsWith(" 0 " + std::to_string(test.row)));
            // A commit would save whatever the refused update had left in the host's transaction.
            // The count below must be 0 all the same.
            if (isHosts) {
                EXPECT_TRUE(ShrDbCommit(*transaction));
            }
            EXPECT_EQ(counted(u"name like 'new%'"), "0\n") << test.row;
            // The connection ends with this round, so the report has to let go of it before.
            report().SetTransaction(nullptr);
        }
    }
}

// Alone, and among many.
TEST_P(ManyChanges, HaveTheSameValuesAsSingleOnes) {
    const std::u16string real = isPostgres() ? u"real" : u"float", bytes = isPostgres() ? u"bytea" : u"blob",
                         zoned = isPostgres() ? u"timestamptz" : momentType(),
                         json = isPostgres() ? u"jsonb" : u"varchar(90)";
    database.run(u"create table v (id integer primary key, a " + real +
                 u", b double precision, c numeric(20,6), d date, e " + momentType() + u", f " + zoned +
                 u", g char(9), h text, i bigint, j " + bytes + u", k boolean, l " + json + u")");
    std::u16string values;
    for (int id = 1; id <= 41; ++id)
        values += (id == 1 ? u"(" : u", (") + ShrIntegerText(id) + u")";
    database.run(u"insert into v (id) values " + values);
    const auto column = [](std::u16string_view name, std::u16string_view type, std::u16string_view more = u"") {
        return u"column=(name=" + std::u16string(name) + u" dbname=\"" + std::u16string(name) + u"\" type=" +
               std::u16string(type) + u" update=yes " + std::u16string(more) + u") ";
    };
    // Entry i belongs to the i-th column after the id, from a to l. Among them are a whole number
    // beyond 2^53, which a double cannot hold exactly, and a text with things that look like
    // parameters and comments.
    const std::pair<std::u16string_view, std::u16string_view> kinds[] = {
        {u"real", u"0.1"},
        {u"number", u"0.30000000000000004"},
        {u"decimal(6)", u"-1234567.125"},
        {u"date", u"1999-12-31"},
        {u"datetime", u"2024-02-29 23:59:59.123456"},
        {u"datetime", u"2024-07-01 12:30:00"},
        {u"char(9)", u"a'b\\"},
        {u"char(99)", u"\\n ? $1 'é' \U0001F600 :x --\r\n{d}"},
        {u"decimal(0)", u"-9007199254740993"},
        {u"char(20)", u"0x00FF27"},
        {u"long", u"1"},
        {u"char(90)", u"{\"a\": \"\\\\ '\"}"}};
    std::u16string columns = column(u"id", u"long", u"key=yes");
    for (size_t i = 0; i < std::size(kinds); ++i)
        columns += column(std::u16string(1, char16_t(u'a' + i)), kinds[i].first, i == 9 ? u"binaryhex=yes" : u"");
    compile(columns + u"retrieve=\"select * from v order by id\" update=\"v\" updatewhere=1");
    ASSERT_EQ(report().Retrieve(), 41);
    // New rows have an empty number, a text like the word for that, and no bytes.
    const auto write = [&](int first, int end, bool areNew) {
        for (int row = first; row < end; ++row) {
            if (areNew) {
                report().InsertRow(0);
                change(row, 1, ShrIntegerText(row + 1));
            }
            // Column 1 is the id, so entry i goes to column i + 2. An existing row gets the
            // entries as they stand.
            for (size_t i = 0; i < std::size(kinds); ++i)
                if (!areNew || i != 9)
                    change(row, int(i) + 2, areNew && i == 1 ? u"" : areNew && i == 6 ? u"NULL" : kinds[i].second);
        }
        EXPECT_EQ(report().Update(), 0) << messages.back();
    };
    for (const bool areNew : {false, true}) {
        if (areNew) {
            database.run(u"delete from v");
            ASSERT_EQ(report().Retrieve(), 0);
        }
        // One update with a single row, then one with forty. The first row is the measure for the
        // others.
        write(0, 1, areNew);
        write(1, 41, areNew);
        const std::string all = database.query(u"select a, b, c, d, e, f, g, h, i, j, k, l from v order by id");
        // The id is not selected, so the 41 rows should read alike, and the first takes a 41st
        // part of the text.
        const std::string first = all.substr(0, all.size() / 41);
        std::string same;
        for (int row = 0; row < 41; ++row)
            same += first;
        // Two rows are short enough to read in a failure. The whole is compared as true or false
        // only, so that it is not printed.
        EXPECT_EQ(all.substr(0, 2 * first.size()), first + first);
        EXPECT_TRUE(all == same);
        // Rows without any values would be alike too, so a known one has to be there.
        EXPECT_NE(first.find("1999-12-31"), first.npos) << first;
    }
}

} // namespace
