// A million rows out of PostgreSQL as CSV, and lines into it: beside psql's \copy, and beside a loop that does no more
// than ask the driver, which is as near to \copy as anybody gets by way of it. Lines go in beside a script, too.
#include "bench/bare_connection.h"
#include "bench/server_programs.h"
#include "platform/files.h"

#include <benchmark/benchmark.h>

#include <array>
#include <fstream>

namespace {

// kRowsOut has to match the generate_series below, or fetchAll throws. kLinesIn may not exceed it,
// since the lines are taken from the same table.
constexpr int kRowsOut = 1'000'000, kLinesIn = 300'000;
constexpr const char* kSelect = "select * from sales";

// Made and filled on the first call. The benchmarks call it before their loops, so that this work
// is not measured and the tables exist for the programs and connections that log in by themselves.
TestDatabase& database() {
    static TestDatabase made(TestDatabaseKind::postgres);
    static const bool hasRows = [] {
        made.run(
            u"create table sales (id integer primary key, customer integer, name varchar(40), amount double precision, "
            u"price numeric(12,2), day date); create table copies (like sales including all); insert into sales select "
            u"i, i % 5000, 'Customer number ' || i % 5000, i * 0.37, i % 10000 + 0.25, date '2000-01-01' + i % 9000 "
            u"from generate_series(1, 1000000) i; analyze sales");
        return true;
    }();
    return hasRows ? made : throw std::runtime_error("the database was not made");
}

Used copy(const std::string& what) {
    return client(TestDatabaseKind::postgres, {"-c", "\\copy " + what});
}

Used ours(std::vector<std::string> arguments) {
    return ours(database(), std::move(arguments));
}

template <typename Work>
Used usedHere(Work work) {
    // Counts the processor time of this whole process, and none of the server's, which runs apart.
    rusage before = {}, after = {};
    const auto start = std::chrono::steady_clock::now();
    getrusage(RUSAGE_SELF, &before);
    work();
    getrusage(RUSAGE_SELF, &after);
    return {processorSeconds(after) - processorSeconds(before),
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count()};
}

void fetchAll() {
    // In the order of the table's columns, as the select names none. Each value is fetched into
    // the same buffer and dropped; the longest name has 20 characters, far less than fits.
    constexpr std::array<SQLSMALLINT, 6> kTypes = {SQL_C_SBIGINT, SQL_C_SBIGINT, SQL_C_WCHAR,
                                                   SQL_C_DOUBLE,  SQL_C_WCHAR,   SQL_C_CHAR};
    Bare bare(TestDatabaseKind::postgres);
    bare.prepare(kSelect);
    Bare::check(SQLExecute(bare.statement));
    std::array<char, 256> value;
    SQLLEN length = 0;
    int rows = 0;
    // An error ends this loop just as the last row does, so the count afterwards tells them apart.
    for (; SQL_SUCCEEDED(SQLFetch(bare.statement)); ++rows)
        for (size_t i = 0; i < kTypes.size(); ++i)
            SQLGetData(bare.statement, SQLUSMALLINT(i + 1), kTypes[i], value.data(), SQLLEN(value.size()), &length);
    if (rows != kRowsOut)
        throw std::runtime_error("some rows are missing");
}

// Without quotes in them, as these lines are.
void insertAll(const std::string& file) {
    // 500 lines go in one statement, so 300,000 lines take 600 of them.
    constexpr size_t kColumns = 6, kTogether = 500;
    Bare bare(TestDatabaseKind::postgres);
    // Each parameter is one column of the batch, as the text of an array. So the statement is
    // prepared once, whatever number of rows a batch has.
    bare.prepare("insert into copies select * from unnest(cast(? as integer[]), cast(? as integer[]), "
                 "cast(? as varchar[]), cast(? as double precision[]), cast(? as numeric[]), cast(? as date[]))");
    std::ifstream lines(file);
    std::string line;
    std::getline(lines, line); // the headings
    std::array<std::string, kColumns> lists;
    std::array<SQLLEN, kColumns> lengths;
    for (size_t rows = 0; !lines.eof();) {
        // When no line is left, this falls through and sends what has gathered: with 501 lines,
        // the last batch has one row.
        if (std::getline(lines, line)) {
            size_t at = 0;
            for (std::string& list : lists) {
                // After the last field there is no comma, and the end of the line takes its place.
                const size_t end = std::min(line.find(',', at), line.size());
                // The first row opens the brace, later ones add a comma: ids 7 and 8 give "{7,8".
                // rows is counted up only after all six columns, so they agree on which row is the
                // first.
                list.append(rows ? "," : "{").append(line, at, end - at);
                at = end + 1;
            }
            if (++rows < kTogether)
                continue;
        }
        for (size_t i = 0; i < kColumns && rows > 0; ++i) {
            // The brace closes the array before its length is taken. The driver reads text and
            // length through these pointers only at SQLExecute, so neither may change until then;
            // each batch binds anew, as its lists may lie elsewhere.
            lengths[i] = SQLLEN((lists[i] += '}').size());
            Bare::check(SQLBindParameter(bare.statement, SQLUSMALLINT(i + 1), SQL_PARAM_INPUT, SQL_C_CHAR,
                                         SQL_LONGVARCHAR, SQLULEN(lengths[i]), 0, lists[i].data(), lengths[i],
                                         &lengths[i]));
        }
        if (rows > 0)
            Bare::check(SQLExecute(bare.statement));
        lists = {};
        rows = 0;
    }
    // The whole file is one transaction, as with \copy. Without this the count in linesIn would
    // find no lines.
    bare.commit();
}

// The ratios are ours divided by theirs: 1.2 seconds beside 0.8 give 1.5, and below 1 ours is
// faster.
void tell(benchmark::State& state, const Used& ours, const Used& copy, const Used& driver) {
    state.counters["cpu_ms"] = ours.seconds * 1e3;
    state.counters["clock_ms"] = ours.clock * 1e3;
    state.counters["cpu_to_driver"] = ours.seconds / driver.seconds;
    state.counters["clock_to_driver"] = ours.clock / driver.clock;
    state.counters["clock_to_copy"] = ours.clock / copy.clock;
}

// The shortest clock time decides, and the processor time comes from that same round, even if
// another round used less.
void takeBetter(Used& best, const Used& used) {
    best = used.clock < best.clock ? used : best;
}

void rowsOut(benchmark::State& state) {
    database();
    const CVTempFile file(u".csv"), copied(u".csv");
    Used best, bestCopy, bestDriver;
    // The three take turns within a round, so a busy machine is likelier to slow them alike. The
    // library's own time covers all three together; the counters tell them apart.
    for (auto _ : state) {
        takeBetter(best, ours({"--select", kSelect, "-o", file.path()}));
        takeBetter(bestCopy, copy("(" + std::string(kSelect) + ") to '" + copied.path() + "' csv header"));
        takeBetter(bestDriver, usedHere(fetchAll));
    }
    tell(state, best, bestCopy, bestDriver);
}
BENCHMARK(rowsOut)->Iterations(3);

// As users write it, beside what comes with the server.
template <TestDatabaseKind Kind>
void asCsv(benchmark::State& state) {
    TestDatabase sales(Kind);
    sales.run(u"create table sales (id integer primary key, customer integer, name varchar(40), amount double "
              u"precision, price numeric(12,2), day date); insert into sales select i, i % 5000, concat('Customer "
              u"number ', i % 5000), i * 0.37, i % 10000 + 0.25, '2026-01-31' from " +
              std::u16string(Kind == TestDatabaseKind::mariaDb ? u"(select seq as i from seq_1_to_1000000) n"
                                                               : u"generate_series(1, 1000000) as n(i)"));
    const CVTempFile file(u".csv");
    // Only psql writes CSV here; the client of MariaDB separates columns by tabs with -B.
    const std::vector<std::string> tool = Kind == TestDatabaseKind::mariaDb
                                              ? std::vector<std::string>{"-B", "-e", kSelect}
                                              : std::vector<std::string>{"--csv", "-c", kSelect};
    // Chosen by processor time, not by the clock as in rowsOut, and so only that is reported.
    const auto [best, bestOfTool] = bestOf(
        state, &Used::seconds,
        [&] {
            return ours(sales, {"--select", kSelect, "-o", file.path()});
        },
        [&] { return client(Kind, tool); });
    state.counters["cpu_ms"] = best.seconds * 1e3;
    state.counters["cpu_to_client"] = best.seconds / bestOfTool.seconds;
    state.counters["MB"] = best.megabytes;
}
BENCHMARK(asCsv<TestDatabaseKind::postgres>)->Name("asCsv/PostgreSQL")->Iterations(3);
BENCHMARK(asCsv<TestDatabaseKind::mariaDb>)->Name("asCsv/MariaDB")->Iterations(3);

void linesIn(benchmark::State& state) {
    database();
    const CVTempFile lines(u".csv");
    // The headings are written too: insertAll skips them, and \copy is told of them below.
    copy("(select * from sales limit " + std::to_string(kLinesIn) + ") to '" + lines.path() + "' csv header");
    // Emptying and counting lie outside what work measures. The table must be empty each time,
    // since copies has the primary key of sales and the same ids would be refused.
    const auto intoEmpty = [&](auto work) {
        database().run(u"truncate copies");
        const Used used = work();
        // The answer is text with a line break at its end: "300000\n".
        if (database().query(u"select count(*) from copies") != std::to_string(kLinesIn) + "\n")
            throw std::runtime_error("some lines are missing");
        return used;
    };
    const std::string login = "host=127.0.0.1 dbname=postgres port=" + portOf(TestDatabaseKind::postgres) +
                              " user=" + std::string(PostgresServer::kUser) + " password='" +
                              std::string(PostgresServer::kPassword) + "'";
    Used best, bestCopy, bestDriver, bestScript;
    for (auto _ : state) {
        takeBetter(
            bestScript, intoEmpty([&] {
                // The macro is a string literal, which the compiler joins with the name of the
                // script.
                return usedBy({"/usr/bin/python3", ROWFRAME_BENCH_SOURCES "/lines.py", login, lines.path(), "copies"});
            }));
        takeBetter(best, intoEmpty([&] {
                       return ours({"--select", "select * from copies", "--import", lines.path(), "--update"});
                   }));
        takeBetter(bestCopy, intoEmpty([&] { return copy("copies from '" + lines.path() + "' csv header"); }));
        takeBetter(bestDriver, intoEmpty([&] { return usedHere([&] { insertAll(lines.path()); }); }));
    }
    tell(state, best, bestCopy, bestDriver);
    // Added here because tell knows only \copy and the driver.
    state.counters["cpu_to_script"] = best.seconds / bestScript.seconds;
}
BENCHMARK(linesIn)->Iterations(3);

} // namespace

int main(int argc, char** argv) {
    // Set before any benchmark runs, so that Qt needs no display; the 1 replaces a value that the
    // shell has set.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
