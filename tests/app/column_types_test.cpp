// Every type of column that a database offers: its values are shown as the database has them, and come back unchanged
// from every kind of file that can be imported.
#include "runtime/text/text.h"
#include "tests/support/mariadb_server.h"
#include "tests/support/postgres_server.h"
#include "tests/support/test_database.h"

#include <gmock/gmock.h>

#include <fstream>
#include <unistd.h>

namespace {

// One column of the test table: makeTable pastes type and value into its SQL as they are, and
// shown is what a printed select must give for that value.
struct Column {
    std::u16string_view type, value; // the value as SQL
    std::string_view shown;
};

// 9007199254740993 is 2^53 + 1, the first whole number a double cannot hold, so it shows that
// values do not pass through one. SQLite keeps what does not fit the declared type, hence the text
// in an int and the dates in num. It enforces no scale either, so the second decimal of 12.50 has
// to come from the program.
constexpr Column kSqlite[] = {
    {u"int", u"9007199254740993", "9007199254740993"},
    {u"int", u"2.5", "2.5"},
    {u"int", u"'ten'", "ten"},
    {u"boolean", u"1", "1"},
    {u"decimal(9,2)", u"12.5", "12.50"},
    {u"numeric", u"0.125", "0.125"},
    {u"real", u"19.99", "19.99"},
    {u"varchar(20)", u"'Åre, \"6\"'", "Åre, \"6\""},
    {u"text", u"'007'", "007"},
    {u"date", u"'1926-03-04'", "1926-03-04"},
    {u"time", u"'23:59:58'", "23:59:58"},
    {u"datetime", u"'2045-01-31 10:20:30.250'", "2045-01-31 10:20:30.250000"},
    {u"blob", u"x'00ff'", "0x00FF"},
    {u"num", u"'2024-02-29'", "2024-02-29"},
    {u"num", u"'2024-02-29 10:20:30'", "2024-02-29 10:20:30"},
};

// Some numbers here have more digits than a double can hold. 24:00 is a time that PostgreSQL
// allows, and it pads a char(5) with blanks, which must be shown. A bit(5) appears as its digits
// here, but as 0x05 in kMariaDb. The type mood exists only once makeTable has created it.
constexpr Column kPostgres[] = {
    {u"smallint", u"-32768", "-32768"},
    {u"integer", u"2147483647", "2147483647"},
    {u"bigint", u"9007199254740993", "9007199254740993"},
    {u"numeric", u"1234567.1234567", "1234567.1234567"},
    {u"numeric(9,2)", u"12.5", "12.50"},
    {u"numeric(60,20)", u"1234567890123456789012345678901234567890.5",
     "1234567890123456789012345678901234567890.50000000000000000000"},
    {u"real", u"19.99", "19.99"},
    {u"double precision", u"0.1", "0.1"},
    {u"money", u"1234.5", "1234.5"},
    {u"boolean", u"true", "1"},
    {u"char(5)", u"'ab'", "ab   "},
    {u"varchar", u"'Åre, \"6\"'", "Åre, \"6\""},
    {u"bytea", u"'\\x00ff'", "0x00FF"},
    {u"bit", u"B'1'", "1"},
    {u"bit(5)", u"B'00101'", "00101"},
    {u"bit(7)", u"B'0010100'", "0010100"},
    {u"varbit", u"B'0'", "0"},
    {u"date", u"'1926-03-04'", "1926-03-04"},
    {u"time", u"'23:59:58.25'", "23:59:58.250000"},
    {u"time", u"'24:00'", "24:00:00"},
    {u"timetz", u"'10:20:30+02'", "10:20:30+02"},
    {u"timestamp", u"'2045-01-31 10:20:30.25'", "2045-01-31 10:20:30.250000"},
    {u"timestamptz", u"'2024-01-31 10:20:30'", "2024-01-31 10:20:30"},
    {u"interval", u"'1 day 2 hours'", "1 day 02:00:00"},
    {u"uuid", u"'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'", "a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11"},
    {u"json", u"'{\"a\": [1, null]}'", "{\"a\": [1, null]}"},
    {u"jsonb", u"'{\"a\": 1}'", "{\"a\": 1}"},
    {u"xml", u"'<a>b</a>'", "<a>b</a>"},
    {u"inet", u"'10.0.0.1'", "10.0.0.1"},
    {u"mood", u"'fine'", "fine"},
    {u"text[]", u"'{a,\"b c\"}'", "{a,\"b c\"}"},
    {u"point", u"'(1,2)'", "(1,2)"},
    {u"int4range", u"'[1,5)'", "[1,5)"},
};

// The unsigned columns hold their largest values, 2^32 - 1 and 2^64 - 1, beyond the signed types
// of the same width. MariaDB drops the padding of a char(5), unlike PostgreSQL, and its time can
// be a negative span.
constexpr Column kMariaDb[] = {
    {u"tinyint", u"-128", "-128"},
    {u"boolean", u"true", "1"},
    {u"int", u"-2147483648", "-2147483648"},
    {u"int unsigned", u"4294967295", "4294967295"},
    {u"bigint", u"9007199254740993", "9007199254740993"},
    {u"bigint unsigned", u"18446744073709551615", "18446744073709551615"},
    {u"decimal(9,2)", u"12.5", "12.50"},
    {u"decimal(65,30)", u"12345678901234567890123456789012345.000000000000000000000000000001",
     "12345678901234567890123456789012345.000000000000000000000000000001"},
    {u"float", u"19.99", "19.99"},
    {u"double", u"0.1", "0.1"},
    {u"bit", u"1", "1"},
    {u"bit(5)", u"5", "0x05"},
    {u"char(5)", u"'ab'", "ab"},
    {u"varchar(20)", u"'Åre, \"6\"'", "Åre, \"6\""},
    {u"longtext", u"'007'", "007"},
    {u"varbinary(9)", u"x'00ff'", "0x00FF"},
    {u"date", u"'1926-03-04'", "1926-03-04"},
    {u"time", u"'23:59:58'", "23:59:58"},
    {u"time(6)", u"'-30:10:05.5'", "-30:10:05.500000"},
    {u"datetime(6)", u"'2045-01-31 10:20:30.25'", "2045-01-31 10:20:30.250000"},
    {u"timestamp", u"'2024-01-31 10:20:30'", "2024-01-31 10:20:30"},
    {u"year", u"2024", "2024"},
    {u"enum('a','b c')", u"'b c'", "b c"},
    {u"set('a','b')", u"'a,b'", "a,b"},
    {u"json", u"'{\"a\": [1, null]}'", "{\"a\": [1, null]}"},
    {u"uuid", u"'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'", "a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11"},
    {u"inet6", u"'::1'", "::1"},
};

// Gives each test a fresh folder for the files of the program. folder is set before the
// constructor's body runs, although it is declared last, and the process id in its name keeps test
// processes that run side by side apart.
class ColumnTypes : public DatabaseTest {
protected:
    ColumnTypes() { std::filesystem::create_directory(folder); }
    ~ColumnTypes() override { std::filesystem::remove_all(folder); }

    // A branch that is a span makes the others convert to one; bare arrays would decay to pointers
    // and lose their length.
    std::span<const Column> columns() const {
        return isSqlite()     ? std::span<const Column>(kSqlite)
               : isPostgres() ? std::span<const Column>(kPostgres)
                              : kMariaDb;
    }
    static std::u16string nameOf(size_t column) { return u"c" + ShrIntegerText(int64_t(column)); }

    // Two rows: one of values and one of nulls.
    void makeTable() {
        // For SQLite this becomes create table t (id integer primary key, c0 int null, c1 int null
        // and so on. The null is spelled out because MariaDB can otherwise make a timestamp column
        // not null.
        std::u16string definition = u"create table t (id integer primary key", row = u"insert into t values (1",
                       nulls = u"insert into t values (2";
        for (size_t i = 0; i < columns().size(); ++i) {
            definition.append(u", ").append(nameOf(i)).append(u" ").append(columns()[i].type).append(u" null");
            row.append(u", ").append(columns()[i].value);
            nulls.append(u", null");
        }
        database.run((isPostgres() ? u"create type mood as enum ('fine', 'sad');" : u"") + definition + u");" + row +
                     u");" + nulls + u")");
    }

    // By column, as the database writes them.
    std::vector<std::string> stored() {
        std::vector<std::string> values;
        // One query for each column, so that a difference can be reported with its type. Each text
        // covers both rows, the null as well as the value.
        for (size_t i = 0; i < columns().size(); ++i)
            values.push_back(database.query(u"select " + nameOf(i) + u" from t order by id"));
        return values;
    }

    // What the program prints.
    std::string run(const std::string& arguments) const {
        // Runs in the folder, so bare file names mean files there. Input is empty so that the
        // program cannot wait for an answer, and errors join the output. The arguments reach the
        // shell as they stand, so each test has to quote them itself.
        const std::string command = "cd " + folder.string() + " && ROWFRAME_PASSWORD='" +
                                    std::string(PostgresServer::kPassword) + "' " ROWFRAME_PROGRAM " " + arguments +
                                    " --db '" + target() + "' </dev/null 2>&1";
        FILE* pipe = popen(command.c_str(), "r");
        std::string printed;
        for (int c; (c = std::fgetc(pipe)) != EOF;)
            printed += char(c);
        pclose(pipe);
        return printed;
    }

    // SQLite needs the path alone, so its login must have one. For the servers the parts form a
    // connection string, in which a missing one stays empty; run hands over the password apart.
    std::string target() const {
        const ShrDbLogin login = database.login();
        if (isSqlite())
            return ShrToUtf8(*login.database);
        return ShrToUtf8(login.parameters.value_or(u"") + u";Server=" + login.server.value_or(u"") + u";Database=" +
                         login.database.value_or(u"") + u";UID=" + login.logId.value_or(u""));
    }

    const std::filesystem::path folder = testing::TempDir() + "rowframe-types-" + std::to_string(getpid());
};
ROWFRAME_ON_EVERY_DATABASE(ColumnTypes);

} // namespace

TEST_P(ColumnTypes, ValuesAreShownAndComeBackFromEveryFile) {
    makeTable();
    const std::string printed = run("--select 'select * from t order by id'");
    std::istringstream row(printed.substr(printed.find('\n') + 1));
    std::string text;
    std::getline(row, text, '\t');
    EXPECT_EQ(text, "1") << printed;
    for (const Column& column : columns()) {
        // The last value ends with the line; reading it up to a tab would run on into the row of
        // nulls.
        std::getline(row, text, &column == &columns().back() ? '\n' : '\t');
        EXPECT_EQ(text, column.shown) << ShrToUtf8(column.type);
    }

    const std::vector<std::string> before = stored();
    // One run writes the rows in five formats and also the definition t.srf, through which each of
    // them is then imported.
    run("--select 'select * from t order by id' -o t.srf -o t.csv -o t.txt -o t.json -o t.xml -o t.dbf");
    for (const std::string file : {"t.csv", "t.txt", "t.json", "t.xml", "t.dbf"}) {
        database.run(u"delete from t");
        const std::string answer = run("t.srf --update --import " + file);
        const std::vector<std::string> after = stored();
        EXPECT_EQ(database.query(u"select count(*) from t"), "2\n") << file << ": " << answer;
        for (size_t i = 0; i < before.size(); ++i)
            EXPECT_EQ(after[i], before[i]) << ShrToUtf8(columns()[i].type) << " in " << file;
    }
}

TEST_P(ColumnTypes, KeysHaveNoTotals) {
    // Three columns of visit are integers, so the type alone cannot tell an amount from a key:
    // quantity must be summed in the definition, but place, which refers to another table, must
    // not.
    database.run(u"create table place (id integer primary key);"
                 u"create table visit (number integer primary key, place integer, quantity integer, town varchar(9),"
                 u" foreign key (place) references place (id));"
                 u"insert into place values (1); insert into visit values (7, 1, 3, 'Ulm')");
    const std::string printed = run("--select 'select * from visit' --group-by town -o t.srf");
    std::ifstream file(folder / "t.srf");
    const std::string definition(std::istreambuf_iterator<char>(file), {});
    EXPECT_TRUE(definition.find("sum(quantity for all)") != definition.npos) << printed << definition;
    EXPECT_TRUE(definition.find("sum(place") == definition.npos) << definition;
}

// Names that differ only in signs, or only behind their tenth letter, in another order than the table has.
TEST_P(ColumnTypes, NamesLeadValuesHomeFromEveryFile) {
    // MariaDB quotes names with backticks by default. Each double quote is exchanged, so the
    // values in the SQL must hold none of their own.
    const auto quoted = [&](std::u16string text) {
        std::ranges::replace(text, u'"', isMariaDb() ? u'`' : u'"');
        return text;
    };
    database.run(quoted(
        u"create table t (id integer primary key, \"a b\" varchar(9), \"a-b\" varchar(9),"
        u" \"Unit Price\" numeric(9,2), customer_name_first varchar(9), customer_name_last varchar(9),"
        u" \"Größe?\" integer, \"select\" varchar(9));"
        u"insert into t values (1, 'x', 'y', 1.5, 'Ann', 'Lee', 7, 's'), (2, 'x2', null, 2, 'Bo', 'Li', 8, null)"));
    const std::u16string all = u"select * from t order by id";
    const std::string before = database.query(all);
    // Kept in a file because the shell would run what stands between backticks on its command
    // line, but leaves alone what cat yields inside double quotes. The stream is a temporary, so
    // the file is complete before run starts.
    std::ofstream(folder / "back.sql") << ShrToUtf8(
        quoted(u"select \"select\", \"Größe?\", customer_name_last, customer_name_first, \"Unit Price\","
               u" \"a-b\", \"a b\", id from t order by id"));
    run("--select \"$(cat back.sql)\" -o t.csv -o t.txt -o t.json -o t.xml -o t.dbf");
    // The files have the columns backwards, so values must find theirs by heading. DBF field names
    // hold ten characters, which would cut both customer names to customer_n.
    for (const std::string file : {"t.csv", "t.txt", "t.json", "t.xml", "t.dbf"}) {
        database.run(u"delete from t");
        const std::string answer = run("--select 'select * from t' --update --import " + file);
        EXPECT_EQ(database.query(all), before) << file << ": " << answer;
    }
}

TEST_P(ColumnTypes, WhatAFileDoesNotHaveIsTheDatabasesToFill) {
    database.run(u"create table t (id " + identityType() +
                 u" primary key, name varchar(9) default 'nobody',"
                 u" pieces integer default 3, made timestamp default current_timestamp)");
    // A column that the file has but leaves empty becomes null, while one it lacks gets the
    // database's default: Ann has null pieces, but Bo, whose object does not mention them, gets 3.
    // made is in neither file, so the query finds only rows where its default was filled in.
    std::ofstream(folder / "t.csv") << "pieces,name\n,Ann\n5,\n";
    std::ofstream(folder / "t.json") << R"([{"name": "Bo"}, {"pieces": null}])";
    const std::string answer = run("--select 'select * from t' --update --import t.csv --import t.json");
    EXPECT_EQ(database.query(u"select id, name, pieces from t where made is not null order by id"),
              "1|Ann|null\n2|null|5\n3|Bo|3\n4|nobody|null\n")
        << answer;
}

TEST_P(ColumnTypes, ArgumentsMeanTheSameEverywhere) {
    database.run(
        u"create table t (id integer primary key, name varchar(9), born date, woke time); insert into t values (7, "
        u"'2026', '2026-03-01', '08:30:00'), (8, '07', null, null), (501, 'five', '1999-12-31', '20:30:00')");
    // Empty rows mean that the program must refuse the value; a heading alone means that it ran
    // and found nothing. The value goes to the shell unquoted, so one with a blank brings its own
    // quotes.
    const struct {
        const char *condition, *value, *rows;
    } cases[] = {
        {"id = :x", "7", "name\n2026\n"},
        {"id = :x", "501", "name\nfive\n"},
        {"id = :x", "7x", ""},
        {"t.id in (:x)", "'7, 8'", "name\n2026\n07\n"},
        {"t.id in (:x)", "'7, soon'", ""},
        {"id > 0 and id between 1 and :x", "soon", ""},
        {"name = :x", "2026", "name\n2026\n"},
        {"name = :x", "7", "name\n"},
        {"substr(name, 1, 2) = :x", "20", "name\n2026\n"},
        {"id * 2 = :x", "14", "name\n2026\n"},
        {"born > :x", "2026-01-31", "name\n2026\n"},
        {"born > :x", "31.01.2026", "name\n2026\n"},
        {"born > :x", "3/1/2026", ""},
        {"woke = :x", "'8:30 PM'", "name\nfive\n"},
        {"woke = :x", "20:30", "name\nfive\n"},
        {"woke > :x", "9:00", "name\nfive\n"},
        {"(coalesce(substr(name, 1, 2), name)) = :x", "20", "name\n2026\n"},
    };
    // What the argument is compared with decides how it is read. As a text, 7 does not find the
    // name 07; as a number, 14 finds id 7 through id * 2. 31.01.2026 can only be one day, but
    // 3/1/2026 is refused, since it may lie in March or in January.
    for (const auto& [condition, value, rows] : cases) {
        const std::string printed =
            run(std::string("--select 'select name from t where ") + condition + "' --arg " + value);
        if (*rows)
            EXPECT_EQ(printed, rows) << condition << " " << value;
        else
            EXPECT_NE(printed.find("could not be retrieved"), printed.npos) << condition << " " << printed;
    }
    // exp(7) is about 1097, so no row lies below 7.5 and PostgreSQL prints the heading alone. On
    // the others the program has to ask for a clear spelling instead of guessing.
    const std::string unclear = run("--select 'select name from t where exp(id) < :x' --arg 7,5");
    if (isPostgres()) // it takes a number, which "7,5" can only be
        EXPECT_EQ(unclear, "name\n");
    else
        EXPECT_NE(unclear.find("\"7,5\" may be a text or a number here: write 7.5"), unclear.npos) << unclear;
    // Compared with a text, 7,5 passes without complaint. The arguments go to :x and :y in their
    // order, and 20% finds 2026.
    EXPECT_EQ(run("--select 'select name from t where name like :x or lower(name) = :y' --arg '20%' --arg 7,5"),
              "name\n2026\n");
    // Compared with nothing, the argument comes back as typed and is not rewritten as a date.
    EXPECT_EQ(run("--select 'select :x as day, name from t where id = 7' --arg 5.3.2026"),
              "day\tname\n5.3.2026\t2026\n");
}

TEST_P(ColumnTypes, ListsAndGroupsGoIntoColumnsOfJson) {
    database.run(u"create table t (id integer primary key, tags json, note varchar(40))");
    std::ofstream(folder / "t.json") << R"([{"id": 1, "tags": {"a": [1.50, null, "x\"y"], "b": true}}])";
    std::ofstream(folder / "other.json") << R"([{"id": 2, "note": [1, 2]}])";
    const std::string answer = run("--select 'select * from t' --update --import t.json");
    // The blanks between the parts are gone, yet 1.50 keeps its zero, so numbers are passed on as
    // written.
    EXPECT_EQ(database.query(u"select id, tags from t"), "1|{\"a\":[1.50,null,\"x\\\"y\"],\"b\":true}\n") << answer;
    EXPECT_NE(run("--select 'select * from t' --update --import other.json").find("several values for note"),
              std::string::npos);
}

// Files do not tell an empty text from none: what the column can hold decides.
TEST_P(ColumnTypes, EmptyTextsComeBack) {
    database.run(u"create table t (id integer primary key, a varchar(9) not null, b varchar(9) default 'x' not null,"
                 u" c varchar(9), d integer default 5 not null);"
                 u"insert into t values (1, '', '', null, 1), (2, 'a', 'b', 'c', 2)");
    run("--select 'select * from t order by id' -o t.csv -o t.txt -o t.json -o t.xml -o t.dbf");
    // Quotes count here: c in the second row is quoted and comes back as an empty text, while the
    // bare c of the first becomes null. a and b cannot be null, so their bare fields become empty
    // texts, and b does not fall back to x. d can be neither null nor empty and gets its default
    // 5.
    std::ofstream(folder / "other.csv") << "id,a,b,c,d\n1,,,,1\n2,a,b,\"\",\n";
    for (const std::string file : {"t.csv", "t.txt", "t.json", "t.xml", "t.dbf", "other.csv"}) {
        database.run(u"delete from t");
        const std::string answer = run("--select 'select * from t' --update --import " + file);
        EXPECT_EQ(database.query(u"select * from t order by id"),
                  file == "other.csv" ? "1|||null|1\n2|a|b||5\n" : "1|||null|1\n2|a|b|c|2\n")
            << file << ": " << answer;
    }
}

TEST_P(ColumnTypes, AnEmptyTextRefersToNoRow) {
    database.run(u"create table k (code varchar(9) primary key); insert into k values ('A');"
                 u"create table t (id integer primary key, code varchar(9), note varchar(9),"
                 u" foreign key (code) references k (code))");
    // In row 2 both code and note are empty texts in quotes. note stays one, but no row of k has
    // an empty code, so keeping it would break the foreign key and code becomes null.
    std::ofstream(folder / "t.csv") << "id,code,note\n\"1\",\"A\",\"x\"\n\"2\",\"\",\"\"\n";
    const std::string answer = run("--select 'select * from t' --update --import t.csv");
    EXPECT_EQ(database.query(u"select * from t order by id"), "1|A|x\n2|null|\n") << answer;
}

// The server has no names of time zones, as after a usual installation: only steady ones can be told by their offset.
TEST_P(ColumnTypes, AMomentOfAFileIsStoredAsThatMomentOrRefused) {
    if (isSqlite())
        GTEST_SKIP() << "it has no moments, only times";
    const std::u16string type = isPostgres() ? u"timestamptz" : u"timestamp";
    // Seconds since 1970 name the moment itself, so the comparison does not depend on the time
    // zone of the session.
    const std::u16string seconds =
        isPostgres() ? u"cast(extract(epoch from happened) as integer)" : u"cast(unix_timestamp(happened) as integer)";
    database.run(u"create table t (id integer primary key, happened " + type + u" null)");
    // Both files name the same two moments: 08:00Z and 10:00+02 are 1782892800, and 08:00-05:00 is
    // 13:00Z, which the JSON gives as 1767272400.
    std::ofstream(folder / "t.csv") << "id,happened\n1,2026-07-01T08:00:00Z\n2,2026-01-01 08:00-05:00\n";
    std::ofstream(folder / "t.json") << R"([{"id": 1, "happened": "2026-07-01T10:00+02"},
                                            {"id": 2, "happened": 1767272400}])";
    for (const std::string zone : {"UTC", "Asia/Tokyo", "Asia/Kolkata", "Europe/Berlin", "America/New_York"})
        for (const std::string file : {"t.csv", "t.json"}) {
            database.run(u"delete from t");
            // The program inherits the zone from this process, which is set back afterwards so
            // that later runs do not get it too.
            setenv("TZ", zone.c_str(), 1);
            const std::string answer = run("--select 'select * from t' --update --import " + file);
            setenv("TZ", "UTC", 1);
            // Of the zones above, those in Asia keep one offset all year, while Berlin and New
            // York change theirs for the summer.
            const bool isSteady = zone == "UTC" || zone.starts_with("Asia");
            const bool isRefused = isMariaDb() && !isSteady;
            EXPECT_EQ(database.query(u"select " + seconds + u" from t order by id"),
                      isRefused ? "" : "1782892800\n1767272400\n")
                << zone << " " << file << ": " << answer;
            EXPECT_EQ(answer.find("is not valid for happened: it would become another moment") != answer.npos,
                      isRefused)
                << answer;
        }
}
