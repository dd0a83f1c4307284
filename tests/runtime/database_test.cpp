/*
 * Checks the database layer on real SQLite, MariaDB and PostgreSQL databases, and the reading of
 * SQL text without one. Tests with a parameter run for each kind of database. Their work goes
 * through `transaction`, while `database.run` and `database.query` prepare and look from outside,
 * where uncommitted work is not seen. A statement is prepared, executed, told which types are
 * wanted and fetched; it has its own error text, but a failed prepare is told by the transaction.
 * Later tests cut connections or let the database undo work, after which nothing may succeed until
 * a rollback.
 */
#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/procedure.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/database/waiting.h"
#include "runtime/text/text.h"
#include "tests/support/logged.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

#include <fstream>
#include <map>
#include <set>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

class Database : public DatabaseTest {
protected:
    // Belongs to the derived class, so it is made after the database of the base and goes before
    // it. Tests may replace or reset it to see what a new or a missing connection does.
    std::unique_ptr<CVTransaction> transaction = database.connect();

    // Runs the statement and gives its first value in the type that is wanted.
    RFValue ask(std::u16string_view sql, RFValueType type, std::span<const ShrDbBind> values = {}, int scale = 10,
                bool looksFirst = false) {
        const auto statement = ShrDbPrepare(*transaction, sql);
        // Without a statement there is nobody but the transaction to ask for the error.
        // ADD_FAILURE is used because the fatal assertions of GoogleTest cannot stand in a
        // function that returns a value; the caller goes on with a null value.
        if (!statement) {
            ADD_FAILURE() << ShrToUtf8(sql) << ": " << ShrToUtf8(transaction->errorText);
            return {};
        }
        const ShrDbWanted wanted[] = {{type, scale}};
        // Has to be set before execute, because the rows that peek reads ahead are to come again
        // from fetch.
        statement->keepsFirstRows = looksFirst;
        const bool isRunning = statement->execute(values);
        if (looksFirst) {
            // Five rows are asked for and one is there, so the selects that are looked at first
            // must give exactly one row.
            EXPECT_EQ(statement->peek(5, [](size_t, const RFValueView&, bool) {}), 1);
        }
        // The types may be told after the execution, as here, or before it, as other tests do.
        statement->fetchAs(wanted);
        if (!isRunning || !statement->fetch()) {
            ADD_FAILURE() << ShrToUtf8(sql) << ": " << ShrToUtf8(statement->errorText);
            return {};
        }
        // The row holds views, and the result is made from the first of them while the statement
        // still exists.
        return statement->row()[0];
    }
    std::string error() const { return ShrToUtf8(transaction->errorText); }
};
ROWFRAME_ON_EVERY_DATABASE(Database);

// The driver brings short values with the row, and is asked for the others.
TEST_P(Database, NoRowHasTheValuesOfAnother) {
    // The lengths lie on both sides of 255 and 512, where a buffer might end, and short values and
    // nulls follow long ones, so that a leftover of the row before would show.
    const std::u16string lengths[] = {u"0",   u"null", u"254", u"255",  u"256", u"3",
                                      u"511", u"512",  u"900", u"null", u"1"};
    std::u16string rows;
    for (int id = 1; const std::u16string& length : lengths) {
        rows += (id == 1 ? u"(" : u", (") + ShrIntegerText(id) + u", " + length + u")";
        ++id;
    }
    database.run(u"create table t (id integer, length integer); insert into t values " + rows);
    // SQLite has no repeat. The hexadecimal form of 500 zero bytes is 1000 zeros, which become
    // 1000 letters, enough for the longest length of 900. A null length gives null in both
    // spellings.
    const std::u16string_view repeated =
        isSqlite() ? u"substr(replace(hex(zeroblob(500)), '0', 'é'), 1, length)" : u"repeat('é', length)";
    const auto statement = ShrDbPrepare(*transaction, u"select id, " + std::u16string(repeated) +
                                                          u" as words, length from t where id <> ? order by id");
    ASSERT_TRUE(statement) << error();
    // The same statement runs twice, with another value and with another type for the last column.
    // Nothing of the first round, neither rows nor types, may be left in the second.
    for (const bool asText : {false, true}) {
        // No row has the id 0, so the first round brings all eleven; the second leaves out row 2.
        const ShrDbBind none[] = {{RFValueView::ofLong(asText ? 2 : 0)}};
        ASSERT_TRUE(statement->execute(none)) << ShrToUtf8(statement->errorText);
        const ShrDbWanted wanted[] = {{RFValueType::longInteger},
                                      {RFValueType::string},
                                      {asText ? RFValueType::string : RFValueType::longInteger}};
        statement->fetchAs(wanted);
        for (int id = 1; const std::u16string& length : lengths) {
            // The id is counted up here even when the row is skipped, so below this line the row
            // at hand has the id `id - 1`.
            if (id++ == 2 && asText)
                continue;
            ASSERT_TRUE(statement->fetch()) << ShrToUtf8(statement->errorText);
            const std::span<const RFValueView> row = statement->row();
            EXPECT_EQ(row[0].longInteger, id - 1);
            EXPECT_EQ(row[1].isNull(), length == u"null");
            // A null value reads as empty text, so the check for null above is needed to tell it
            // from a length of 0.
            EXPECT_EQ(row[2].asText(), length == u"null" ? u"" : length);
            if (!row[1].isNull()) {
                EXPECT_EQ(row[1].text, std::u16string(size_t(std::stoi(ShrToUtf8(length))), u'é'));
            }
        }
        // The end has to be reached before the next round executes the statement again.
        EXPECT_FALSE(statement->fetch());
    }
}

// A value and the column that it is put into. The flag marks text such as 0x00FF that stands for
// bytes; it goes into the bind, so that the value is not stored as letters.
struct Sample {
    std::u16string_view column; // of the table below
    RFValue value;
    bool isHexadecimal = false;
};

// Every value comes back as it went in, bound as well as written into the statement, and finds its row again.
TEST_P(Database, ValuesSurvive) {
    // A text column of MariaDB ends at 65,535 bytes, and one of the samples has more than 70,000
    // characters, hence longtext. time(6) keeps the fractions of the second.
    database.run(u"create table samples (id integer, txt " + std::u16string(isMariaDb() ? u"longtext" : u"text") +
                 u", num double precision, fix numeric(30,10), big bigint, day date, moment " + momentType() +
                 u", clock time(6))");
    database.run(isPostgres() ? u"alter table samples add bytes bytea" : u"alter table samples add bytes blob");
    const auto text = [](std::u16string_view value) { return RFValue(RFValueView::ofText(value)); };
    const auto number = [](double value) { return RFValue(RFValueView::ofNumber(value)); };
    const auto decimal = [](std::u16string_view value) {
        return RFValue(RFValueView::ofDecimal(RFDecimal::fromText(value)));
    };
    // The texts hold what a careless literal would trip over: quotes, backslashes, placeholders
    // and ODBC escapes. The numbers go to the edges: -0.0000000001 is the smallest step of
    // numeric(30,10), 4503599627370497 is 2^52 + 1, which a double still holds exactly, and
    // -2147483647 - 1 is the lowest long, written so because 2147483648 is no int.
    const Sample samples[] = {
        {u"txt", text(u"")},
        {u"txt", text(u"O'Brien")},
        {u"txt", text(u"\\'; drop table samples; --")},
        {u"txt", text(u"'||(select 1)||'")},
        {u"txt", text(u"a\\\\b\\")},
        {u"txt", text(u"?, :name, {fn now()}, $1 %s")},
        {u"txt", text(u"Größe 漢字 😀\r\n\ttab")},
        {u"txt", text(std::u16string(70000, u'x') + u"é'")},
        {u"txt", text(u"Østergaard 高橋さん Ú")},
        {u"num", number(0.1)},
        {u"num", number(-1234.5678901234567)},
        {u"num", number(3e9)},
        {u"num", number(1.7976931348623157e300)},
        {u"num", number(5e-300)},
        {u"fix", decimal(u"-0.0000000001")},
        {u"fix", decimal(u"12345678901.5")},
        {u"fix", decimal(u"12.5")},
        {u"big", number(4503599627370497)},
        {u"big", RFValueView::ofLong(-2147483647 - 1)},
        {u"big", RFValueView::ofUnsignedLong(4294967295u)},
        {u"day", RFValueView::ofDateTime(RFDateTime::date(1999, 12, 31), RFValueType::date)},
        {u"moment", RFValueView::ofDateTime(RFDateTime::dateTime(2024, 2, 29, 23, 59, 58, 123456))},
        {u"moment", RFValueView::ofDateTime(RFDateTime::dateTime(2024, 2, 29, 0, 0, 0))},
        {u"clock", RFValueView::ofDateTime(RFDateTime::time(7, 8, 9, 500000), RFValueType::time)},
        {u"bytes", text(u"0x00FF27415C"), true},
        {u"bytes", text(u""), true},
    };
    for (const Sample& sample : samples) {
        const RFValueType type = sample.value.type();
        const ShrDbBind bind[] = {{sample.value, sample.isHexadecimal}};
        const std::u16string column(sample.column);
        SCOPED_TRACE(ShrToUtf8(column + u" " + sample.value.view().asText().substr(0, 50)));

        std::u16string literal;
        // The literal is written by the dialect of the connection, since the databases differ in
        // how they read backslashes and bytes.
        ASSERT_TRUE(transaction->connection->writer().appendLiteral(literal, bind[0]));
        // Bound, the statement has a question mark and one value; written out, it has the literal
        // and an empty list of values. The insert and the selects share `place` and `values`, so
        // both must mean the same stored value.
        for (const bool isBound : {true, false}) {
            const std::u16string place = isBound ? u"?" : literal;
            const auto values = isBound ? std::span<const ShrDbBind>(bind) : std::span<const ShrDbBind>();
            const auto insert =
                ShrDbPrepare(*transaction, u"insert into samples (" + column + u") values (" + place + u")");
            ASSERT_TRUE(insert) << error();
            ASSERT_TRUE(insert->execute(values)) << ShrToUtf8(insert->errorText);
            EXPECT_EQ(insert->affectedRows, 1);

            // Once fetched directly and once after a look ahead, because the value then takes
            // another way to the row.
            for (const bool looksFirst : {false, true}) {
                const RFValue read = ask(u"select " + column + u" from samples where " + column + u" = " + place, type,
                                         values, 10, looksFirst);
                EXPECT_FALSE(read.isNull());
                // Compared as values and not as text, so another spelling of the same number does
                // no harm.
                EXPECT_EQ(rfCompareValues(read, sample.value), 0) << ShrToUtf8(read.view().asText());
            }
            // Drivers bring the later rows in another way than the first one.
            const auto rows = ShrDbPrepare(*transaction, u"select " + column +
                                                             u" from samples, (select 1 as n union all select 2 union "
                                                             u"all select 3) thrice where " +
                                                             column + u" = " + place);
            // The join with three numbers brings the one stored row three times.
            ASSERT_TRUE(rows && rows->execute(values)) << error();
            const ShrDbWanted wanted[] = {{type, 10}};
            rows->fetchAs(wanted);
            for (int row = 1; row <= 3; ++row) {
                ASSERT_TRUE(rows->fetch()) << ShrToUtf8(rows->errorText);
                EXPECT_EQ(rfCompareValues(rows->row()[0], sample.value), 0) << ShrToUtf8(rows->row()[0].asText());
            }
            EXPECT_FALSE(rows->fetch());
            // The table must be empty before the next round. Otherwise the value would be there
            // twice, the look ahead would find two rows and the join would give six.
            EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"delete from samples"));
        }
    }
}

TEST_P(Database, RowsThatWereLookedAtComeOnceMore) {
    database.run(u"create table t (id integer, name varchar(9)); insert into t values (1, 'a'), (2, null), (3, 'c')");
    // Fewer rows than there are, just as many, and more.
    for (const int rows : {2, 3, 9}) {
        const auto statement = ShrDbPrepare(*transaction, u"select id, name from t order by id");
        statement->keepsFirstRows = true;
        ASSERT_TRUE(statement->execute({}));
        std::string seen, fetched;
        const auto see = [&](size_t, const RFValueView& value, bool) { seen += ShrToUtf8(value.asText()) + "|"; };
        // peek answers with the number of rows that it could show, so 9 gives 3.
        EXPECT_EQ(statement->peek(rows, see), std::min(rows, 3));
        // The null name appears as empty text between two bars. With two rows wanted, nothing of
        // the third may be shown.
        EXPECT_EQ(seen, rows == 2 ? "1|a|2||" : "1|a|2||3|c|");
        const ShrDbWanted wanted[] = {{RFValueType::longInteger}, {RFValueType::string}};
        statement->fetchAs(wanted);
        while (statement->fetch())
            for (const RFValueView& value : statement->row())
                fetched += ShrToUtf8(value.asText()) + "|";
        // fetch begins with the first row again and goes on past those that were looked at,
        // without a gap or a double at the seam.
        EXPECT_EQ(fetched, "1|a|2||3|c|");
        // The status tells the regular end from a failure, for fetch returns false in both cases.
        EXPECT_EQ(statement->status, ShrDbOutcome::kNoRow);
    }
}

TEST_P(Database, ColumnsOfKeysAreKnown) {
    database.run(u"create table place (id integer primary key, code varchar(9) unique, size integer);"
                 u"create table visit (day date, place integer, pieces integer, primary key (day),"
                 u" foreign key (place) references place (id))");
    // Gathered in a set, as the order in which the catalogue names the columns does not matter.
    const auto names = [&](std::u16string_view table) {
        std::set<std::u16string> found;
        for (std::u16string& name : ShrDbNamingColumns(*transaction, table))
            found.insert(std::move(name));
        return found;
    };
    // Columns of primary, unique and foreign keys count. The plain columns size and pieces must be
    // missing.
    EXPECT_EQ(names(u"place"), (std::set<std::u16string>{u"code", u"id"}));
    EXPECT_EQ(names(u"visit"), (std::set<std::u16string>{u"day", u"place"}));
}

// Each answer that the catalogue can give.
TEST_P(Database, ColumnsThatTheDatabaseFillsAreKnown) {
    // A type whose values the database may give back in another spelling than they were written.
    // SQLite gets no such column.
    const std::u16string_view odd = isMariaDb() ? u"set('a', 'b')" : u"integer[]";
    database.run(u"create table t (id integer primary key, town varchar(9) default 'Lund', "
                 u"size integer default 1 not null, twice integer generated always as (size * 2) stored" +
                 (isSqlite() ? std::u16string() : u", marks " + std::u16string(odd)) +
                 u");create table watched (id integer primary key);create view seen as select id from watched");
    // What the trigger does is of no interest. That one runs before an update is enough, since it
    // could change the row.
    const auto trigger =
        ShrDbPrepare(*transaction, u"create trigger tr before update on watched for each row " +
                                       std::u16string(isSqlite()    ? u"begin select 1; end"
                                                      : isMariaDb() ? u"set @seen = 1"
                                                                    : u"execute function "
                                                                      u"suppress_redundant_updates_trigger()"));
    ASSERT_TRUE(trigger && trigger->executeFully({})) << error();
    using Filled = std::map<std::u16string, ShrDbFilling>;
    const auto filled = [&](std::u16string_view table) {
        Filled found;
        const auto columns = ShrDbFilledColumns(*transaction, table);
        EXPECT_TRUE(columns);
        // The answer can be missing altogether. The check above reports that, and the empty list
        // lets the loop pass without reading a value that is not there.
        for (const auto& [name, filling] : columns.value_or(std::vector<ShrDbFilledColumn>()))
            found[name] = filling;
        return found;
    };
    // town may be null, so its default counts just when the column is left out. size may not, so a
    // null asks for the default too. twice is computed by the database. id has no default and does
    // not appear.
    Filled expected = {
        {u"town", ShrDbFilling::whenLeftOut}, {u"size", ShrDbFilling::whenNull}, {u"twice", ShrDbFilling::always}};
    if (!isSqlite())
        expected[u"marks"] = ShrDbFilling::respelled;
    EXPECT_EQ(filled(u"t"), expected);
    // An answer for the whole table comes as one entry without a column name. The view gets such
    // an entry as well, though not the same on each database.
    EXPECT_EQ(filled(u"watched"), (Filled{{u"", ShrDbFilling::evenKeys}}));
    EXPECT_EQ(filled(u"seen"), (Filled{{u"", isMariaDb() ? ShrDbFilling::evenKeys : ShrDbFilling::always}}));
}

TEST_P(Database, WhatTheColumnsOfATableHoldIsKnown) {
    database.run(u"create table sale (price decimal(9, 2), sold date, town varchar(9), noon time, code integer);"
                 u"create view cheap as select town, price from sale where price < 5");
    // Writes the kinds as numbers: 1 for the decimal, 2 for the integer, 3 for the date, 4 for the
    // text and 5 for the time. The order is that of the columns, so the view gives town before
    // price.
    const auto heldIn = [&](std::u16string_view table) {
        std::string held;
        for (const ShrDbHeldColumn& column : ShrDbHeldColumns(*transaction, table))
            held += ShrToUtf8(column.name) + ":" + std::to_string(int(column.held)) + " ";
        return held;
    };
    EXPECT_EQ(heldIn(u"sale"), "price:1 sold:3 town:4 noon:5 code:2 ");
    EXPECT_EQ(heldIn(u"cheap"), "town:4 price:1 ");
    // A table that does not exist gives no columns, and a plain table has no view text. Neither is
    // treated as an error here.
    EXPECT_EQ(heldIn(u"nothing"), "");
    EXPECT_FALSE(ShrDbViewText(*transaction, u"sale"));
    EXPECT_THAT(ShrToUtf8(ShrDbViewText(*transaction, u"cheap").value_or(u"")), testing::HasSubstr("price"));
}

TEST_P(Database, TheTypesThatASelectTakesAreTold) {
    // Joins the name of the type and the number of its shape without a gap: "int40" is int4 with
    // shape 0. Shape 1 comes from any($2), which takes an array, and shape 2 from the range.
    const auto taken = [&](std::u16string_view condition) {
        std::string types;
        for (const ShrDbTaken& one : ShrDbTakenValues(*transaction, u"select 1 where " + std::u16string(condition)))
            types += (one.type ? ShrToUtf8(one.type->name) : "?") + std::to_string(int(one.shape)) + " ";
        return types;
    };
    // PostgreSQL alone answers the question; the others give an empty list, which is a valid
    // answer too.
    const bool tells = isPostgres();
    EXPECT_EQ(taken(u"1 = $1 and current_date = any($2) and current_date <@ $3::daterange;"),
              tells ? "int40 date1 date2 " : "");
    // Two statements in one text are not asked about, not even on PostgreSQL.
    EXPECT_EQ(taken(u"1 = $1; select 2"), "");
    if (tells) { // as after a question that was cancelled
        // Takes the name rowframe_select on the server, so that the next question finds it in use.
        EXPECT_TRUE(transaction->connection->command(u"prepare rowframe_select as select 1"));
    }
    // The first question fails on the name that is taken and gives nothing; the second one works
    // again. A leftover thus costs one answer and does not block those after it.
    EXPECT_EQ(taken(u"1 = $1"), "");
    EXPECT_EQ(taken(u"1 = $1"), tells ? "int40 " : "");
}

// Names are what they are, whatever they look like.
TEST_P(Database, NamesNeedNoCare) {
    const ShrSqlWriter& writer = transaction->connection->writer();
    // A plain name stays as it is, capitals included. Reserved words are quoted part by part, so
    // that the dot still separates them.
    EXPECT_EQ(ShrToUtf8(writer.name(u"Orders.id_2")), "Orders.id_2");
    EXPECT_EQ(ShrToUtf8(writer.name(u"order.group")), isMariaDb() ? "`order`.`group`" : "\"order\".\"group\"");
    // lastName drops the schema. The dot within the quotes belongs to the name and does not split
    // it.
    EXPECT_EQ(ShrToUtf8(writer.lastName(u"\"My Table\".\"a.b\"")), isMariaDb() ? "`a.b`" : "\"a.b\"");
    for (const std::u16string_view name :
         {u"a b", u"select", u"x\"; drop table t; --", u"1st", u"größe", u"a-b", u"Øre"}) {
        std::u16string quoted = u"\"";
        // A quote inside a quoted name is written twice, so x"; drop table t; -- stays one name
        // and does not end early.
        for (char16_t c : name)
            quoted.append(c == u'"' ? 2 : 1, c);
        quoted += u'"';
        const std::u16string sql = writer.name(quoted);
        // The same name serves for the table and its column, and is then used in an insert and a
        // select, so the database itself judges the quoting in each of these places.
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"create table " + sql + u" (" + sql + u" integer)"))
            << error();
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into " + sql + u" values (7)")) << error();
        EXPECT_EQ(ask(u"select " + sql + u" from " + sql, RFValueType::longInteger).view().longInteger, 7);
    }
}

TEST_P(Database, ReservedWordsAreNames) {
    // PostgreSQL and MariaDB list their own words, so the test follows the server in use.
    // MariaDB's list also holds operators, which the pattern for a leading letter keeps out. For
    // SQLite a fixed choice stands here.
    const std::string words =
        isSqlite() ? "autoincrement\nescape\nif\nisnull\nnothing\nnotnull\nraise\nreturning\nselect\n"
        : isPostgres()
            ? database.query(u"select word from pg_get_keywords()")
            : database.query(u"select lower(word) from information_schema.keywords where word regexp '^[A-Z]'");
    const ShrSqlWriter& writer = transaction->connection->writer();
    // A row of the query's answer ends with a line break, so the loop ends without an empty word
    // at the end.
    for (size_t from = 0, end; (end = words.find('\n', from)) != words.npos; from = end + 1) {
        const std::u16string word = ShrFromUtf8(words.substr(from, end - from)), name = writer.lastName(word);
        const std::u16string quoted = isMariaDb() ? u"`" + word + u"`" : u"\"" + word + u"\"";
        // The inner column is quoted in any case, the outer names are as the writer gives them. A
        // reserved word that it leaves bare makes the select fail.
        ask(u"select " + name + u" from (select 1 as " + quoted + u") " + name + u" where " + name + u" = 1",
            RFValueType::longInteger);
    }
}

TEST_P(Database, WorkIsKeptOrUndoneAsAWhole) {
    database.run(u"create table t (a integer)");
    ASSERT_TRUE(ShrDbBegin(*transaction));
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1)"));
    // Asked over another connection, which must not see the row before the commit.
    EXPECT_EQ(database.query(u"select * from t"), "");
    ASSERT_TRUE(ShrDbRollback(*transaction));
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (2)"));
    ASSERT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(database.query(u"select * from t"), "2\n");
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (3)"));
    // Disconnecting does not commit: the row with 3 is gone.
    ShrDbDisconnect(*transaction);
    EXPECT_EQ(database.query(u"select * from t"), "2\n");
    // A transaction that was disconnected on purpose does not connect again by itself.
    EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, u"insert into t values (4)"));
}

// What a select calls does not matter: the server knows whether it changes anything.
TEST_P(Database, WhatIsOnlyReadLeavesNothingOpen) {
    database.run(u"create table t (a integer)");
    if (!isSqlite()) {
        // The function writes although a select calls it, so the text of the statement alone
        // cannot tell that there is work. SQLite has no stored functions and goes without.
        ASSERT_TRUE(ShrDbExecuteImmediate(
            *transaction, isMariaDb() ? u"create function add_row() returns integer modifies sql data begin insert "
                                        u"into t values (1); return 1; end"
                                      : u"create function add_row() returns integer language sql as 'insert into t "
                                        u"values (1) returning 1'"))
            << error();
        // Ends the work of creating the function, so that the counts below start with nothing
        // open.
        ASSERT_TRUE(ShrDbCommit(*transaction));
    }
    // Counting is a select too and must not leave anything open itself; otherwise the next round
    // would not see the rows of others.
    const auto count = [&] { return ask(u"select count(*) from t", RFValueType::longInteger).view().longInteger; };
    const std::u16string_view selects[] = {
        isMariaDb()    ? u"select dayname(now()) from t"
        : isPostgres() ? u"select md5(pg_typeof(a)::text) from t"
                       : u"select hex(a) from t",
        isMariaDb() ? u"show warnings" : u"values (1)",
        isMariaDb()    ? u"set lock_wait_timeout = 5"
        : isPostgres() ? u"set search_path to public"
                       : u"pragma cache_size",
        u"select * from t where a in (select max(a) from t)",
    };
    int32_t rows = 0;
    for (const std::u16string_view settings : {u"", u"UseDeclareFetch=0"}) { // as it must be behind a pooler
        // Assigned over the old transaction, so the second round runs on a new connection with the
        // other setting. The count of the rows goes on through both rounds.
        transaction = database.connect(settings);
        for (const std::u16string_view select : selects) {
            ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, select)) << ShrToUtf8(select) << ": " << error();
            EXPECT_FALSE(transaction->connection->isWorking()) << ShrToUtf8(select);
            EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, u"insert into nowhere values (1)"));
            EXPECT_FALSE(transaction->connection->isWorking()) << "a failure is no work";
            // The row comes from another connection. If the select had left a transaction with a
            // snapshot open, as with MariaDB's default isolation, the count would miss the new
            // row.
            database.run(u"insert into t values (0)");
            EXPECT_EQ(count(), ++rows) << "others are seen after " << ShrToUtf8(select);
        }
        // First undone, then kept. The function adds one row per call, so `rows` grows by 0 and
        // then by 1.
        for (const bool isKept : {false, true}) {
            if (isSqlite())
                continue;
            EXPECT_EQ(ask(u"select add_row()", RFValueType::longInteger).view().longInteger, 1);
            EXPECT_TRUE(transaction->connection->isWorking());
            EXPECT_TRUE(isKept ? ShrDbCommit(*transaction) : ShrDbRollback(*transaction)) << error();
            EXPECT_EQ(count(), rows += isKept);
        }
        EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"begin")) << error();
        // An explicit begin counts as work before a first statement, because there is a
        // transaction to end.
        EXPECT_TRUE(transaction->connection->isWorking()) << "whoever wants to can begin it";
        EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"rollback")) << error();
        EXPECT_FALSE(transaction->connection->isWorking());
    }
}

TEST_P(Database, FailuresAreTold) {
    database.run(u"create table t (a integer not null); insert into t values (1)");
    // An unknown column, an empty statement and a null where none is allowed: the first two fail
    // without touching a row, the last one on the server's check.
    for (const std::u16string_view sql : {u"select nonsense from t", u"", u"insert into t values (null)"}) {
        EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, sql)) << ShrToUtf8(sql);
        EXPECT_NE(transaction->status, 0);
        EXPECT_NE(error(), "");
        // The row is still there and the connection usable. PostgreSQL refuses further statements
        // in a failed transaction, so the failure must not leave one open here.
        EXPECT_EQ(ask(u"select a from t", RFValueType::longInteger).view().longInteger, 1);
    }
    EXPECT_FALSE(
        ShrDbExecuteImmediate(*transaction, std::u16string_view(u"delete from t where a = 1\0 and 1 = 2", 38)));
    const auto statement = ShrDbPrepare(*transaction, u"select a from t where a = ?");
    // The statement has a placeholder, and an execution without a value for it must fail and not
    // run with a null.
    EXPECT_FALSE(statement->execute({}));
}

// A value that a column cannot hold is an error, not another value.
TEST_P(Database, ValuesThatDoNotFitAreRefused) {
    struct Case {
        std::u16string_view select;
        RFValueType type;
    };
    // 4294967296 is 2^32, one more than 32 bits hold, and -1 has no unsigned form. February 30
    // does not exist, and 1.5 would lose its half as a long.
    const Case cases[] = {
        {u"select 4294967296", RFValueType::longInteger}, {u"select -1", RFValueType::unsignedLong},
        {u"select 'abc'", RFValueType::number},           {u"select '2024-02-30'", RFValueType::date},
        {u"select 1.5", RFValueType::longInteger},
    };
    for (const Case& test : cases) {
        const auto statement = ShrDbPrepare(*transaction, test.select);
        const ShrDbWanted wanted[] = {{test.type}};
        statement->fetchAs(wanted);
        // The select itself is fine. The conversion belongs to the fetch, and there the error has
        // to appear.
        ASSERT_TRUE(statement->execute({}));
        EXPECT_FALSE(statement->fetch()) << ShrToUtf8(test.select);
        // fetch returns false at the end of the rows as well, so the status must say that this is
        // something else.
        EXPECT_NE(statement->status, ShrDbOutcome::kNoRow);
        EXPECT_FALSE(statement->errorText.empty());
    }
}

TEST_P(Database, BatchesAreWholeOrFail) {
    database.run(u"create table t (a integer primary key, b varchar(20))");
    const std::u16string insert = u"insert into t (a, b) values (?, ?)";
    auto statement = ShrDbPrepare(*transaction, insert);
    int texts = 0, length = 0;
    // Texts have 0 to 19 letters, and each seventh is null. Row 20 has an empty text, which must
    // arrive as empty and not as null: count(b) would show the difference.
    for (int row = 1; row <= 1203; ++row) {
        const std::u16string text(size_t(row % 20), u'é');
        const ShrDbBind values[] = {{RFValueView::ofLong(row)},
                                    {row % 7 == 0 ? RFValueView(RFValueType::string) : RFValueView::ofText(text)}};
        ASSERT_TRUE(statement->addToBatch(values)) << ShrToUtf8(statement->errorText);
        // The expected sums are counted along: nulls add neither to the texts nor to the length.
        texts += row % 7 != 0;
        length += row % 7 != 0 ? row % 20 : 0;
    }
    ASSERT_TRUE(statement->executeBatch()) << ShrToUtf8(statement->errorText);
    ASSERT_TRUE(ShrDbCommit(*transaction));
    // MariaDB's length counts bytes, and é has two of them in UTF-8, so its characters are counted
    // with char_length.
    EXPECT_EQ(database.query(u"select count(*), count(b), sum(" +
                             std::u16string(isMariaDb() ? u"char_length" : u"length") + u"(b)) from t"),
              "1203|" + std::to_string(texts) + "|" + std::to_string(length) + "\n");

    // One of the rows is there already.
    statement = ShrDbPrepare(*transaction, insert);
    // The double row 5 may be noticed while rows are added or when the batch is executed, so a
    // failure of either kind is accepted.
    bool isDone = true;
    for (int row : {2001, 5, 2002}) {
        const ShrDbBind values[] = {{RFValueView::ofLong(row)}, {RFValueView(RFValueType::string)}};
        isDone = isDone && statement->addToBatch(values);
    }
    EXPECT_FALSE(isDone && statement->executeBatch());
    EXPECT_FALSE(statement->errorText.empty());
    // The statement is let go before the rollback, so nothing of the failed batch is held any
    // longer.
    statement = nullptr;
    ASSERT_TRUE(ShrDbRollback(*transaction));
    // Neither 2001, which came before the double row, nor 2002 may be left.
    EXPECT_EQ(database.query(u"select count(*) from t"), "1203\n");
}

// Every row of a batch could be given the room of the longest text.
TEST_P(Database, ALongTextInABatchTakesItsOwnMemoryOnly) {
    database.run(u"create table t (a integer primary key, b " + std::u16string(isMariaDb() ? u"longtext" : u"text") +
                 u")");
    // ru_maxrss is the peak, which never goes down. The difference therefore shows the most that
    // was needed since the first reading, even if it was given back.
    const auto mostMemory = [] { // in kilobytes, since the program began
        rusage usage = {};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss;
    };
    const long before = mostMemory();
    const auto statement = ShrDbPrepare(*transaction, u"insert into t (a, b) values (?, ?)");
    // Two million UTF-16 characters take 4 MB. If the 500 rows were given that much each, it would
    // be 2 GB; the limit below is 200,000 kilobytes.
    const std::u16string longText(2'000'000, u'x');
    for (int row = 0; row < 500; ++row) {
        const ShrDbBind values[] = {{RFValueView::ofLong(row)},
                                    {RFValueView::ofText(row == 250 ? std::u16string_view(longText) : u"short")}};
        ASSERT_TRUE(statement->addToBatch(values)) << ShrToUtf8(statement->errorText);
    }
    ASSERT_TRUE(statement->executeBatch()) << ShrToUtf8(statement->errorText);
    EXPECT_LT(mostMemory() - before, 200'000);
    ASSERT_TRUE(ShrDbCommit(*transaction));
    // 499 texts of 5 letters and the long one: 2495 + 2,000,000 = 2,002,495.
    EXPECT_EQ(database.query(u"select count(*), sum(length(b)) from t"), "500|2002495\n");
}

// Somebody else holds the lock.
TEST_P(Database, WaitingEndsInTimeOrWhenNobodyWaitsAnyLonger) {
    database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 1)");
    const auto other = database.connect();
    const auto update = [](CVTransaction& transaction) {
        return ShrDbExecuteImmediate(transaction, u"update t set a = a + 1 where id = 1");
    };
    // Not committed, so the row stays locked for the two connections made next.
    ASSERT_TRUE(update(*other));
    const auto patient = database.connect(u"Timeout=60"), hasty = database.connect(u"Timeout=1");
    const auto secondsOf = [](auto work) {
        const auto begin = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    };
    // With a timeout of one second the update must fail by itself. The ten seconds leave room for
    // a slow machine and are still far below the other connection's sixty.
    EXPECT_LT(secondsOf([&] { EXPECT_FALSE(update(*hasty)); }), 10);
    // A failed wait may leave a transaction open on the server, so it is ended before the next
    // wait begins.
    EXPECT_TRUE(ShrDbRollback(*hasty)) << ShrToUtf8(hasty->errorText);

    int questions = 0;
    EXPECT_LT(secondsOf([&] {
                  // While the object lives, its function is asked again and again during a wait.
                  // True means go on; the third question gets false, and the statement is given up
                  // long before its timeout of sixty seconds.
                  const ShrDbWaiting waiting([&] {
                      // Asked from within the wait, when the connection is busy and cannot take a
                      // question about its state.
                      EXPECT_FALSE(ShrDbCheckState(*patient)) << "its statement is still running";
                      return ++questions < 3;
                  });
                  EXPECT_FALSE(update(*patient));
              }),
              10);
    EXPECT_EQ(questions, 3);
    // Its own outcome, so that a wait that somebody ended is not taken for a timeout or another
    // error.
    EXPECT_EQ(patient->status, ShrDbOutcome::kGivenUp) << ShrToUtf8(patient->errorText);
    EXPECT_TRUE(ShrDbRollback(*patient));
    ASSERT_TRUE(ShrDbCommit(*other));
    // The lock is free after the commit, and the connection that was interrupted still works.
    EXPECT_TRUE(update(*patient)) << ShrToUtf8(patient->errorText);
    EXPECT_TRUE(ShrDbCommit(*patient));
    // Started at 1, one from the other connection and one from the last update. The two updates
    // that were ended have added nothing.
    EXPECT_EQ(database.query(u"select a from t"), "3\n");
}

// Drivers have moments in which they take no cancel; others end the work at any.
TEST_P(Database, WorkMayBeEndedWhileAStatementIsPrepared) {
    for (int round = 0; round < 500; ++round) {
        // Has no function to ask here; it is ended by giveUp from another thread.
        ShrDbWaiting waiting;
        std::thread other([&] {
            // The pause grows from 0 to 490 microseconds and starts over after 50 rounds, so the
            // end comes at many different moments of preparing.
            std::this_thread::sleep_for(std::chrono::microseconds(round % 50 * 10));
            waiting.giveUp();
        });
        // What prepare returns does not matter: it may succeed or be cut off. The loop ends when
        // the giving up has been noticed.
        while (!ShrDbWaiting::isGivenUp())
            ShrDbPrepare(*transaction, u"select 5");
        // The thread uses `waiting` by reference and must have ended before that goes out of
        // scope.
        other.join();
    }
    // After 500 interrupted rounds no late cancel may hit this statement.
    EXPECT_EQ(ask(u"select 5", RFValueType::longInteger).view().longInteger, 5);
}

TEST_P(Database, StatementsOutliveTheirTransaction) {
    auto statement = ShrDbPrepare(*transaction, u"select 5");
    // The statement was prepared but not executed yet, so it must keep for itself what it needs of
    // the connection.
    transaction = nullptr;
    const ShrDbWanted wanted[] = {{RFValueType::longInteger}};
    statement->fetchAs(wanted);
    EXPECT_TRUE(statement->execute({}) && statement->fetch());
}

TEST_P(Database, IdentitiesAreFound) {
    const ShrSqlWriter& writer = transaction->connection->writer();
    const std::u16string table = writer.name(u"\"My T\"");
    // The blank and the capitals make both names need quotes. The row with 5 is inserted over
    // another connection and gets the identity 1.
    database.run(u"create table " + table + u" (" + writer.name(u"\"Id\"") + u" " + identityType() +
                 u" primary key, a integer); insert into " + table + u" (a) values (5)");
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into " + table + u" (a) values (6)"));
    // The query is filled with the table and the column as a select would name them, quoted and
    // with the prefix x, which is not the name of the table.
    const std::u16string query = writer.fill(writer.dialect().identityQuery, u"\"My T\"", u"x.\"Id\"");
    // The second row, the one that this connection has inserted, has the identity 2.
    EXPECT_EQ(ask(query, RFValueType::longInteger).view().longInteger, 2);
}

// Runs on PostgreSQL alone. The database is declared before the transaction, since the members are
// made in that order and the connection comes from the database.
class Procedures : public testing::Test {
protected:
    // Gives the values of the rows, each with a bar behind it, or the error text if the call
    // cannot be declared. A test can so compare either with one string.
    std::string rows(std::u16string_view call) {
        const auto statement = ShrDbDeclareProcedure(*transaction, call);
        if (!statement)
            return ShrToUtf8(transaction->errorText);
        // How many columns a procedure gives is known after it was declared, so describe is asked
        // for the number, and each is wanted as text.
        const std::vector<ShrDbWanted> wanted(statement->describe().size(), {RFValueType::string});
        statement->fetchAs(wanted);
        std::u16string text;
        while (statement->fetch()) {
            for (const RFValueView& value : statement->row())
                text.append(value.text).append(u"|");
        }
        return ShrToUtf8(text);
    }

    TestDatabase database{TestDatabaseKind::postgres};
    std::unique_ptr<CVTransaction> transaction = database.connect();
};

TEST_F(Procedures, GiveRows) {
    database.run(u"create function numbers(low int, high int) returns setof int language sql as 'select * from "
                 u"generate_series(low, high)'");
    EXPECT_EQ(rows(u"execute numbers 1, 3"), "1|2|3|");
    // Named arguments may come in any order: high stands first, yet the rows run from 4 to 5.
    EXPECT_EQ(rows(u"1 exec numbers @high = 5, @low = 4"), "4|5|");
    // The call may also be written with a schema and parentheses, and its arguments may be
    // expressions: from 2 to abs(-2) is the single row 2.
    EXPECT_EQ(rows(u"public.numbers(2, abs(-2))"), "2|");
    EXPECT_NE(rows(u"execute nothing").find("does not exist"), std::string::npos);
}

TEST_F(Procedures, GiveOutputs) {
    database.run(u"create table t (id serial, name varchar(20))");
    database.run(
        u"create procedure add_name(n varchar, inout id int, out twice varchar) language sql as 'insert into t "
        u"(name) values (n) returning id, (n || n)::varchar'");
    database.run(
        u"create function halve(n float8, out half float8, out rest int) language sql as 'select n / 2, null::int'");

    // One input, one argument that goes both ways and one output. Those that come back also name
    // the type that is wanted, and the call writes its results into this array.
    ShrDbProcedureArgument add[] = {
        {RFValueView::ofText(u"it's")},
        {RFValueView(RFValueType::longInteger), false, true, true, {RFValueType::longInteger}},
        {RFValueView(RFValueType::string), false, false, true, {RFValueType::string}}};
    const auto added = ShrDbCallProcedure(*transaction, u"add_name", add);
    ASSERT_TRUE(added.isDone) << ShrToUtf8(transaction->errorText);
    // There is no number of affected rows for such a call, although it has inserted one.
    EXPECT_FALSE(added.affectedRows);
    EXPECT_EQ(add[1].value.view().longInteger, 1);
    // The quote in the text arrives as it was sent, twice because the procedure doubles the text.
    EXPECT_TRUE(add[2].value.view().text == u"it'sit's");

    ShrDbProcedureArgument halve[] = {{RFValueView::ofNumber(5)},
                                      {RFValueView(RFValueType::number), false, false, true, {RFValueType::number}},
                                      {RFValueView::ofLong(7), false, false, true, {RFValueType::longInteger}}};
    ASSERT_TRUE(ShrDbCallProcedure(*transaction, u"halve", halve).isDone) << ShrToUtf8(transaction->errorText);
    EXPECT_EQ(halve[1].value.view().number, 2.5);
    EXPECT_TRUE(halve[2].value.isNull());
    // The arguments fit, but there is no such procedure.
    EXPECT_FALSE(ShrDbCallProcedure(*transaction, u"nothing", halve).isDone);
}

struct SqlCase {
    std::u16string_view sql, clause, found; // what stands at the place
};

TEST(SqlText, ClausesAreThoseOfTheStatement) {
    // Words in texts, quoted names, brackets, comments and inner selects do not count, nor does
    // the end of "somewhere". Capitals and a line break within "order by" do not matter.
    const SqlCase cases[] = {
        {u"select a from t where b = 1", u"where", u"where b = 1"},
        {u"select 'where', \"where\", [where] from t -- where\n/* where */", u"where", u""},
        {u"select (select max(x) from u where 1 = 1) from t ORDER\n BY a", u"order by", u"ORDER\n BY a"},
        {u"select (select max(x) from u where 1 = 1) from t", u"where", u""},
        {u"select somewhere from t", u"where", u""},
        {u"select 'it''s' from t Where 1=1", u"where", u"Where 1=1"},
    };
    for (const SqlCase& test : cases) {
        const size_t at = ShrSqlFindClause(test.sql, test.clause);
        // A clause that is missing gives npos, which stands for the empty text in the table above.
        EXPECT_TRUE((at == test.sql.npos ? u"" : test.sql.substr(at)) == test.found) << ShrToUtf8(test.sql);
    }
    const std::u16string_view nested = u"select a from t where b in (select c from u)";
    // The search starts behind the first select. The inner one stands at 28 in the whole text,
    // less the 6 that were cut off: 22. Without `anywhere` a select within parentheses would be
    // passed over.
    EXPECT_EQ(ShrSqlFindClause(nested.substr(6), u"select", ShrSqlDepth::anywhere), 22u);
    const std::u16string_view grouped = u"select a from t group by a order by a";
    // The conditions end where the first clause behind them begins, at "group by" and not at
    // "order by". A where could be inserted at 16.
    EXPECT_EQ(ShrSqlFindEndOfConditions(grouped), 16u);
}

TEST(SqlText, TablesAreNamed) {
    using Tables = std::vector<std::u16string>;
    // The quoted name stays whole with its schema, and the short name behind it is dropped.
    EXPECT_EQ(ShrSqlParseTables(u"select a from dbo.\"My T\" x where 1=1"), (Tables{u"dbo.\"My T\""}));
    EXPECT_EQ(ShrSqlParseTables(u"select a from t, u as v"), (Tables{u"t", u"u"}));
    EXPECT_EQ(ShrSqlParseTables(u"select a from t join u on t.a = u.a"), (Tables{u"t", u"u"}));
    EXPECT_EQ(ShrSqlParseTables(u"select a from t union select b from u order by 1, 2"), (Tables{u"t", u"u"}));
    // An inner select and a function are no tables but keep their places, as two empty names. The
    // "from" of "is distinct from" starts no list of tables.
    EXPECT_EQ(ShrSqlParseTables(u"select a from (select a from t) x, f(1) where a is distinct from b"), Tables(2));
    EXPECT_EQ(ShrSqlParseTables(u"select 1"), Tables());
}

TEST(SqlText, OnlyAnotherStatementIsASecondOne) {
    // Semicolons, blanks and comments at the end do not make a second statement, and a semicolon
    // in a text does not end the first.
    for (const std::u16string_view one :
         {u"select 1", u"select 1;", u"select ';' ;; ", u"select 1; -- a", u"select 1; # a"})
        EXPECT_FALSE(ShrSqlHasSeveral(one)) << ShrToUtf8(one);
    // An empty statement in between does not hide the one that follows it.
    for (const std::u16string_view two : {u"select 1; select 2", u"select 1;;delete from t"})
        EXPECT_TRUE(ShrSqlHasSeveral(two)) << ShrToUtf8(two);
}

TEST(SqlText, SelectListsEndAtFrom) {
    // A digit marks a place, and none occurs twice, so the search for it is clear.
    const std::u16string_view sql = u"select 1, (select 2 from t where 3), f(4) from t where 5 in (select 6 from t)";
    // 1, 2, 4 and 6 stand in select lists, also in those of inner selects. 3 stands in the list of
    // the outer select but behind the inner from, and 5 behind the outer one.
    for (char16_t digit = u'1'; digit <= u'6'; ++digit)
        EXPECT_EQ(ShrSqlSelectLists(sql).has(sql.find(digit)), digit != u'3' && digit != u'5') << int(digit - u'0');
}

TEST(SqlText, StatementsTellWhetherTheyAreWork) {
    using Work = ShrSqlWork;
    // A statement is `none` if it just reads or sets something harmless to the work, `some` if it
    // changes or locks rows, and `unknown` if the text cannot tell. Words in texts and comments
    // are passed over, but a delete inside a with counts. Several statements are unknown even if
    // the first only reads.
    constexpr std::pair<std::u16string_view, Work> kCases[] = {
        {u"select a, f(1) from t where b in (1, 2) and c like 'for update' group by a;", Work::none},
        {u" (Select 1)", Work::none},
        {u"with x as (select Max(a) from t) select a from x -- update", Work::none},
        {u"set search_path to a", Work::none},
        {u"update t set a = 1", Work::some},
        {u"select * from t for update", Work::some},
        {u"select * from t lock in share mode", Work::some},
        {u"select a into u from t", Work::some},
        {u"with x as (delete from t returning a) select a from x", Work::some},
        {u"select 1; drop table t", Work::unknown},
        {u"set transaction isolation level serializable", Work::unknown},
        {u"call p()", Work::unknown},
        {u"create table t (a integer)", Work::unknown},
        {u"", Work::unknown},
    };
    for (const auto& [sql, work] : kCases)
        EXPECT_EQ(ShrSqlWorkOf(sql), work) << ShrToUtf8(sql);
}

TEST(SqlText, LinesAreJoinedOutsideOfTextsAndComments) {
    // A line break becomes a blank, and \r\n becomes two, so the text keeps its length and
    // positions stay valid. The break behind the comment must stay, or the comment would swallow
    // the rest; the one in the text is part of the value.
    EXPECT_TRUE(ShrSqlJoinLines(u"select\r\n'a\nb' -- all\nfrom\nt") == u"select  'a\nb' -- all\nfrom t");
}

TEST(DatabaseSqlite, OnlyTheHostReachesOtherFiles) {
    const TestDatabase database(TestDatabaseKind::sqlite);
    TestDatabase others(TestDatabaseKind::sqlite);
    others.run(u"create table secrets (a integer); insert into secrets values (7)");
    // The path of another database that really exists, so a refusal below cannot come from a
    // missing file.
    const std::u16string file = *others.login().database;
    const auto transaction = database.connect();
    // Runs the statement the prepared way, which is refused the other files. ShrDbExecuteImmediate
    // further down stands for the host and is allowed them.
    const auto runs = [&](const std::u16string& sql) {
        const auto statement = ShrDbPrepare(*transaction, sql);
        return statement && statement->executeFully({});
    };
    // The second attach puts its path together from two pieces, so looking for the path in the
    // text would not be enough. The other statements would write a file or choose a folder for
    // temporary ones.
    for (const std::u16string& sql :
         {u"attach '" + file + u"' as other",
          u"attach '" + file.substr(0, 4) + u"' || '" + file.substr(4) + u"' as other", u"vacuum into '" + file + u"x'",
          std::u16string(u"pragma temp_store_directory = '/tmp'")})
        EXPECT_FALSE(runs(sql)) << ShrToUtf8(sql);
    EXPECT_TRUE(runs(u"create table own (a integer)"));
    EXPECT_TRUE(runs(u"pragma writable_schema = on"));
    EXPECT_FALSE(runs(u"delete from sqlite_schema"));
    // SQLite refuses a vacuum while a transaction is open, and the statements above may have begun
    // one.
    ASSERT_TRUE(ShrDbCommit(*transaction));
    EXPECT_TRUE(runs(u"vacuum"));
    EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"attach '" + file + u"' as other"))
        << ShrToUtf8(transaction->errorText);
    // Once the host has attached the file, prepared statements may read from it.
    EXPECT_TRUE(runs(u"select a from other.secrets"));
}

// SQLite calls what an address in a blob points to, and keeps some limits for all connections of the process.
TEST(DatabaseSqlite, NoStatementReachesTheProcess) {
    const TestDatabase database(TestDatabaseKind::sqlite);
    const auto transaction = database.connect();
    const auto runs = [&](std::u16string_view sql, std::span<const ShrDbBind> values = {}) {
        const auto statement = ShrDbPrepare(*transaction, sql);
        return statement && statement->executeFully(values);
    };
    // The name is bound in the second attempt, so that the refusal cannot depend on a literal in
    // the text.
    const ShrDbBind name{.value = RFValueView::ofText(u"simple")};
    // With one argument the function gives the address of a tokenizer, with two it registers one,
    // so both forms are refused.
    EXPECT_FALSE(runs(u"select fts3_tokenizer('simple')"));
    EXPECT_FALSE(runs(u"select fts3_tokenizer(?)", {&name, 1}));
    EXPECT_FALSE(runs(u"select fts3_tokenizer('mine', x'4141414141414141')"));
    // Choosing a built-in tokenizer by name needs no address and still works.
    EXPECT_TRUE(runs(u"create virtual table found using fts4(words, tokenize=porter)"));
    EXPECT_FALSE(runs(u"pragma soft_heap_limit = 1"));
    EXPECT_FALSE(runs(u"pragma hard_heap_limit = 1"));
    // Another connection can be opened afterwards, so neither limit has taken hold in the process.
    EXPECT_TRUE(TestDatabase(TestDatabaseKind::sqlite).connect());
}

// A failure takes back its own part of the work only.
TEST(DatabaseSavepoint, KeepsWhatWasBefore) {
    TestDatabase database(TestDatabaseKind::sqlite);
    const auto transaction = database.connect();
    database.run(u"create table t (a integer primary key)");
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1)"));
    // Marks the place to return to: the row with 1 lies before it, the one with 2 behind it.
    ASSERT_TRUE(ShrDbSetSavepoint(*transaction));
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (2)"));
    ASSERT_FALSE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1)"));
    // Takes away the row with 2 and the failed insert, while the transaction stays open with the
    // row with 1.
    ASSERT_TRUE(ShrDbRollbackToSavepoint(*transaction));
    ASSERT_TRUE(ShrDbSetSavepoint(*transaction));
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (3)"));
    // Gives up the mark but keeps the row with 3 as part of the transaction. It is no commit, so
    // the query from outside still finds nothing.
    ASSERT_TRUE(ShrDbReleaseSavepoint(*transaction));
    EXPECT_EQ(database.query(u"select * from t"), "");
    ASSERT_TRUE(ShrDbCommit(*transaction));
    EXPECT_EQ(database.query(u"select * from t order by a"), "1\n3\n");
}

// Whatever comes next would pass for all that was done.
void expectLoss(CVTransaction& transaction) {
    const std::function<bool()> calls[] = {
        [&] { return ShrDbExecuteImmediate(transaction, u"select 1"); },
        [&] { return ShrDbExecuteImmediate(transaction, u"insert into t values (3)"); },
        [&] { return ShrDbExecuteImmediate(transaction, u"commit"); },
        [&] { return ShrDbPrepare(transaction, u"select 1") != nullptr; },
        [&] { return ShrDbSetSavepoint(transaction); },
        [&] { return ShrDbCommit(transaction); },
    };
    for (const auto& call : calls) {
        // The number in the message is the place of the call in the list, as the functions have no
        // names.
        EXPECT_FALSE(call()) << &call - calls;
        EXPECT_EQ(transaction.kind, ShrFailureKind::lost) << &call - calls << ShrToUtf8(transaction.errorText);
    }
}

// A database may take back more than the statement that fails. The next commit must not say that all is saved.
TEST(DatabaseSavepoint, WorkThatTheDatabaseTookBackIsMissed) {
    for (const auto kind : {TestDatabaseKind::sqlite, TestDatabaseKind::mariaDb}) {
        TestDatabase database(kind);
        const bool isServer = kind == TestDatabaseKind::mariaDb;
        // In SQLite "on conflict rollback" ends the whole transaction when an id comes twice. In
        // MariaDB a deadlock does the same to the one that has to yield; the hundred rows of s
        // give the other side enough to do.
        database.run(isServer ? u"create table t (id integer primary key auto_increment, a integer); "
                                u"create table s (a integer primary key); insert into s select seq from seq_1_to_100"
                              : u"create table t (id integer primary key on conflict rollback, a integer)");
        const auto transaction = database.connect(), other = database.connect();
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1, 1)"));
        std::thread inTheWay;
        if (isServer) { // it holds the counter of t, and waits for a row that we hold
            // Locks the last row that the other connection will read, so that one gets through 99
            // rows first and then has to wait.
            ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"delete from s where a = 100"));
            inTheWay = std::thread([&] {
                EXPECT_TRUE(ShrDbExecuteImmediate(*other, u"insert into t (a) select a from s lock in share mode"))
                    << ShrToUtf8(other->errorText);
            });
            // The insert below must not come before the other side really waits, or there would be
            // no circle of locks and no deadlock.
            while (
                database.query(u"select count(*) from information_schema.innodb_trx where trx_state = 'LOCK WAIT'") !=
                "1\n") // who asks more often gets an old answer
                std::this_thread::sleep_for(std::chrono::milliseconds(200));
        }
        // On the server this needs the counter of t and closes the circle. InnoDB prefers to undo
        // the transaction that has changed fewer rows, and that is this one. In SQLite the id 1
        // comes twice.
        EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, isServer ? u"insert into t (a) values (2)"
                                                                  : u"insert into t values (1, 2)"));
        // The locks are free after our transaction was undone, so the other insert ends and the
        // thread can be joined.
        if (isServer)
            inTheWay.join();
        // Removes the rows of the other side, so that the last query shows whether anything of
        // ours was left.
        ASSERT_TRUE(ShrDbRollback(*other));
        expectLoss(*transaction);
        EXPECT_TRUE(ShrDbRollback(*transaction));
        EXPECT_EQ(database.query(u"select a from t"), "");
    }
}

TEST(DatabaseSavepoint, WorkThatACommitRefusesIsMissed) {
    TestDatabase database(TestDatabaseKind::postgres);
    // The check for doubles is put off to the commit, so the inserts succeed and the commit is
    // what fails.
    database.run(u"create table t (a integer unique deferrable initially deferred); insert into t values (1)");
    const auto transaction = database.connect();
    // Committed once by the function and once as a statement; the loss must be noticed in both
    // cases.
    for (const std::u16string_view commit : {u"", u"commit"}) {
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (2)"));
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1)"));
        EXPECT_FALSE(commit.empty() ? ShrDbCommit(*transaction) : ShrDbExecuteImmediate(*transaction, commit));
        // The failing commit names its true reason. From then on the calls answer with `lost`.
        EXPECT_EQ(transaction->kind, ShrFailureKind::duplicate) << ShrToUtf8(transaction->errorText);
        expectLoss(*transaction);
        EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"rollback"));
        // Shows how many rows were really there: 1 in the first round gives 11, and 2 in the
        // second give 12. A row with 2 that had been saved after all would shift the numbers.
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t select 10 + count(*) from t"));
        EXPECT_TRUE(ShrDbCommit(*transaction)) << ShrToUtf8(transaction->errorText);
    }
    EXPECT_EQ(database.query(u"select a from t order by a"), "1\n11\n12\n");
}

// A login that must fail and a piece of the message that is expected. An empty piece is found in
// whatever text comes.
struct BadLogin {
    ShrDbLogin login;
    std::string_view said;
};

TEST(DatabaseLogin, FailuresNameNoPassword) {
    const TestDatabase postgres(TestDatabaseKind::postgres);
    const std::u16string secret = u"wrong-but-secret";
    ShrDbLogin wrongPassword = postgres.login();
    wrongPassword.logPassword = secret;
    // The secret stands in the field for the password and, in some logins, also in a second field
    // or in the connection string, from where it could slip into the message by another way.
    const BadLogin logins[] = {
        {wrongPassword, "password"},
        {{u"ODBC", u"x", secret, u"no-such-source", u"", u"", u"", u""}, "Data source name not found"},
        {{u"ODBC", u"x", secret, u"", u"", u"", u"", u"Driver={" + secret + u"}"}, ""},
        {{u"SQLite", u"", secret, u"", u"/no/such/file.db", u"", secret, u""}, "unable to open"},
        {{u"Abacus", u"", secret, u"", u"", u"", secret, u""}, "Abacus"},
    };
    for (const BadLogin& bad : logins) {
        CVTransaction transaction(bad.login);
        EXPECT_FALSE(ShrDbConnect(transaction));
        const std::string said = ShrToUtf8(transaction.errorText);
        EXPECT_NE(said.find(bad.said), said.npos) << said;
        // Whoever explains the failure, driver or library, the message must not repeat the secret.
        EXPECT_EQ(said.find("wrong-but-secret"), said.npos) << said;
        EXPECT_NE(transaction.status, 0);
        // Without a connection a statement has to fail in an orderly way.
        EXPECT_FALSE(ShrDbExecuteImmediate(transaction, u"select 1"));
    }
}

// Or a key that means several rows would change another one unnoticed.
TEST(DatabaseLogin, RowsThatHoldTheValueAlreadyCount) {
    TestDatabase mariaDb(TestDatabaseKind::mariaDb);
    mariaDb.run(u"create table t (a integer); insert into t values (1), (1)");
    // The process number in the name keeps tests that run at the same time apart.
    const std::filesystem::path file = std::filesystem::temp_directory_path() / (std::to_string(getpid()) + ".dsn");
    std::ofstream sources(file);
    // The same file serves as the list of data sources and as a file DSN. The first use looks for
    // the section "staff", the second for the section "ODBC".
    for (const char* const name : {"staff", "ODBC"})
        sources << "[" << name << "]\nDriver=MariaDB Unicode\nSERVER=127.0.0.1\nDATABASE=tests\nUID=tester\nPORT="
                << MariaDbServer::instance().port() << "\nOPTION=67108864\n"; // several statements at once
    // The contents must be on disk before the driver manager reads them for the first login.
    sources.close();
    // Makes the driver manager take its data sources from this file. It holds for the whole
    // process and is therefore undone at the end.
    setenv("ODBCINI", file.c_str(), 1);
    // The same server, reached directly, with an option, by data source, by connection string and
    // by file DSN. However the driver gets its settings, the answers below must be the same.
    const ShrDbLogin logins[] = {mariaDb.login(),
                                 mariaDb.login(u"Option=67108864"),
                                 {u"ODBC", u"", u"", u"staff", u"", u"", u"", u""},
                                 {u"ODBC", u"", u"", u"", u"", u"", u"", u"DSN=staff"},
                                 {u"ODBC", u"", u"", u"", u"", u"", u"", u"FileDSN=" + file.u16string()}};
    for (const ShrDbLogin& login : logins) {
        SCOPED_TRACE(&login - logins);
        CVTransaction transaction(login);
        ASSERT_TRUE(ShrDbConnect(transaction)) << ShrToUtf8(transaction.errorText);
        const auto statement = ShrDbPrepare(transaction, u"update t set a = 1");
        ASSERT_TRUE(statement && statement->execute({}));
        // Both rows hold 1 already. MariaDB counts just the changed ones unless it is asked for
        // those that were found, and would say 0.
        EXPECT_EQ(statement->affectedRows, 2);
        const bool takesSeveral = ShrDbExecuteImmediate(transaction, u"update t set a = 1; update t set a = 1");
        // The first login lacks the option for several statements and must refuse them. The other
        // four have it, so counting the rows found must not cost them the option that they set.
        EXPECT_EQ(takesSeveral, &login != logins);
    }
    unsetenv("ODBCINI");
    std::filesystem::remove(file);
}

TEST(DatabaseLogin, ADatabaseThatNobodyHasDescribedIsNamedOnce) {
    // The driver lies beside the test program, whose own path is found through /proc.
    const auto driver = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "strange_driver.so";
    // Empties what earlier tests have logged, so that the comparison below sees the lines of these
    // two logins alone.
    takeLogged();
    for (int logins = 0; logins < 2; ++logins) {
        CVTransaction transaction({u"ODBC", u"", u"", u"", u"", u"", u"", u"Driver=" + driver.u16string()});
        ASSERT_TRUE(ShrDbConnect(transaction)) << ShrToUtf8(transaction.errorText);
        // The name is quoted with bars, unlike in the known dialects, so the sign cannot come from
        // a fixed table of databases.
        EXPECT_TRUE(transaction.connection->writer().name(u"a b") == u"|a b|");
    }
    // Two logins, but the message is there once.
    EXPECT_EQ(takeLogged(),
              "rowframe does not know the database \"Strange\", and speaks standard SQL to it. Look in the "
              "database at the first change that you save.\n");
}

TEST(DatabaseLogin, SettingsAreReadWithBracesAndBlanks) {
    // Within braces a semicolon is part of the value, and a doubled closing brace stands for one.
    // Blanks around names and values are dropped.
    const ShrDbParameters parameters(u" Driver = {a;b}}c} ; DisableBind=1;Timeout=7 ;Flag;Off=no;Zero=0;x=TRUE");
    // Names are found whatever their capitals.
    EXPECT_TRUE(parameters.text(u"driver") == u"a;b}c");
    EXPECT_TRUE(parameters.isOn(u"disablebind") && parameters.isOn(u"X"));
    // A word without a value is not on, nor is a setting that is missing.
    EXPECT_FALSE(parameters.isOn(u"Off") || parameters.isOn(u"Zero") || parameters.isOn(u"Flag") ||
                 parameters.isOn(u"-"));
    EXPECT_EQ(parameters.number(u"Timeout", 1), 7);
    // Text that is no number gives the default and not 0.
    EXPECT_EQ(parameters.number(u"Driver", 1), 1);
}

// The server goes away in the middle of the work: everything fails until the work is given up, then it goes on. Its
// driver may notice late that nobody answers any more.
TEST(DatabaseLogin, ALostServerIsFoundAgain) {
    // Pointers to two methods of the server: one cuts the connections, the other breaks the
    // network, and the rest of the test is the same for both.
    for (void (PostgresServer::*const cut)() : {&PostgresServer::cutConnections, &PostgresServer::breakNetwork}) {
        TestDatabase postgres(TestDatabaseKind::postgres);
        postgres.run(u"create table t (a integer)");
        const auto transaction = postgres.connect();
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1)"));
        ASSERT_TRUE(ShrDbBegin(*transaction));
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (2)"));
        // PostgreSQL now refuses further statements in this transaction, which looks much like a
        // dead connection but is not.
        EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, u"insert into nowhere values (2)"));
        EXPECT_TRUE(transaction->connection->isAlive()) << "a failed transaction is no lost connection";
        (PostgresServer::instance().*cut)();
        // The first call after the cut finds out that nobody answers; isAlive is asked after it
        // for that reason.
        EXPECT_FALSE(ShrDbSetSavepoint(*transaction));
        EXPECT_FALSE(transaction->connection->isAlive());
        EXPECT_FALSE(ShrDbCommit(*transaction));
        // Failing once is not enough. A second commit must not succeed on a fresh connection that
        // knows nothing of the work.
        EXPECT_FALSE(ShrDbCommit(*transaction));
        // The work is gone in any case, so giving it up succeeds, and the statements after it run
        // again.
        EXPECT_TRUE(ShrDbRollback(*transaction)) << ShrToUtf8(transaction->errorText);
        EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (3)"));
        EXPECT_TRUE(ShrDbCommit(*transaction));
        EXPECT_EQ(postgres.connect()->status, 0);
    }
}

TEST(DatabaseLogin, ARollbackIsDoneWhenTheServerHasGone) {
    TestDatabase postgres(TestDatabaseKind::postgres);
    postgres.run(u"create table t (a integer)");
    const auto transaction = postgres.connect();
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1)"));
    PostgresServer::instance().cutConnections();
    // With a wrong password the transaction cannot connect again, so the rollback cannot depend on
    // a new connection.
    transaction->login.logPassword = u"no longer";
    // A server undoes the open work of a connection that has ended, so what the caller asked for
    // is already true.
    EXPECT_TRUE(ShrDbRollback(*transaction)) << ShrToUtf8(transaction->errorText);
    EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, u"select 1")) << "the next statement tells";
}

// Who only finds a new connection must not believe that what was done on the old one is saved, too.
TEST(DatabaseLogin, WorkThatWasLostIsMissedUntilItIsGivenUp) {
    TestDatabase postgres(TestDatabaseKind::postgres);
    postgres.run(u"create table t (a integer)");
    const auto transaction = postgres.connect();
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t values (1)"));
    PostgresServer::instance().cutConnections();
    ASSERT_FALSE(ShrDbExecuteImmediate(*transaction, u"select 1"));
    // The call that notices the break says `disconnected`; later ones say `lost` until the
    // rollback.
    EXPECT_EQ(transaction->kind, ShrFailureKind::disconnected) << ShrToUtf8(transaction->errorText);
    // Connecting again works but does not clear the loss.
    ASSERT_TRUE(ShrDbConnect(*transaction));
    expectLoss(*transaction);
    EXPECT_TRUE(ShrDbRollback(*transaction));
    // The table must be empty, so this adds a single row with the value 0.
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, u"insert into t select count(*) from t"));
    EXPECT_TRUE(ShrDbCommit(*transaction)) << ShrToUtf8(transaction->errorText);
    // With exactly one row the select divides by 1. With another number it divides by 0, which
    // PostgreSQL reports as an error, so the check needs no value to be fetched.
    EXPECT_TRUE(ShrDbExecuteImmediate(*transaction, u"select 1 / (case count(*) when 1 then 1 else 0 end) from t"))
        << "something else was saved";
}

TEST(DatabaseLogin, WorkThatEndedWithItsSnapshotIsMissed) {
    TestDatabase mariaDb(TestDatabaseKind::mariaDb);
    mariaDb.run(u"create table t (id integer primary key, a integer); insert into t values (1, 1), (2, 2)");
    const auto transaction = mariaDb.connect();
    // The sum reads the table and so fixes the snapshot for the transaction. It has to come before
    // the change from outside.
    for (const auto* statement : {u"set innodb_snapshot_isolation = 1, tx_isolation = 'REPEATABLE-READ'",
                                  u"update t set a = 3 where id = 1", u"select sum(a) from t"})
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, statement)) << ShrToUtf8(transaction->errorText);
    mariaDb.run(u"update t set a = 4 where id = 2");
    // Row 2 has changed since the snapshot was taken. With this isolation MariaDB refuses the
    // update and takes back the transaction, including the change of row 1.
    EXPECT_FALSE(ShrDbExecuteImmediate(*transaction, u"update t set a = 5 where id = 2"));
    // The reason is told as `locked`, like other conflicts with somebody else's work; what follows
    // is again `lost`.
    EXPECT_EQ(transaction->kind, ShrFailureKind::locked) << ShrToUtf8(transaction->errorText);
    expectLoss(*transaction);
}

} // namespace
