// New rows into tables that number them, beside the database's own tool for it. One row into a table of 3 million,
// beside a start of the program. And nested reports of many rows, beside the same selects one by one.
#include "bench/server_programs.h"
#include "platform/files.h"

#include <benchmark/benchmark.h>

#include <fstream>

namespace {

// Times imports and nested reports against database servers and SQLite, by the clock. Each
// benchmark fills a TestDatabase, writes its input files and passes two closures to compare(),
// which run in turn and return what they used. The imports leave out the id column, so the
// database has to number the rows, and requireRows() checks that they arrived. kRowsThere and
// kMasters appear again as plain numbers inside the SQL texts, so a change to one needs a change
// to the other.
constexpr int kLines = 100'000, kRowsThere = 3'000'000, kMasters = 2'000;
constexpr TestDatabaseKind kSqlite = TestDatabaseKind::sqlite, kPostgres = TestDatabaseKind::postgres,
                           kMariaDb = TestDatabaseKind::mariaDb;

// The id type is what makes each database number rows by itself: serial in PostgreSQL,
// auto_increment in MariaDB, and in SQLite an integer primary key, which is the row's own number.
// A kind that is neither of the first two gets the SQLite form.
std::u16string columns(TestDatabaseKind kind) {
    return std::u16string(u"(id ") +
           (kind == kPostgres  ? u"serial primary key"
            : kind == kMariaDb ? u"integer auto_increment primary key"
                               : u"integer primary key") +
           u", customer integer, name varchar(40), amount double precision, price numeric(12,2), day date)";
}

void writeLines(const std::string& file, int count) {
    std::ofstream lines(file);
    lines << "customer,name,amount,price,day\n";
    for (int line = 1; line <= count; ++line)
        lines << line % 5000 << ",Customer number " << line % 5000 << ',' << line / 8.0 << ',' << line % 10000
              << ".25,20" << 10 + line % 20 << "-0" << 1 + line % 9 << "-17\n";
}

// The count comes back as text with a line end, such as "100000\n", and is compared as such. An
// import that loses rows thus stops the program and does not pass for a fast one.
void requireRows(TestDatabase& database, int64_t count) {
    if (database.query(u"select count(*) from sales") != std::to_string(count) + "\n")
        throw std::runtime_error("the rows are not there");
}

template <typename Ours, typename Theirs>
void compare(benchmark::State& state, Ours ours, Theirs theirs) {
    // Clock time is compared because a server works in a process of its own, whose processor time
    // does not show up in the usage of the client. The megabytes belong to the run with the best
    // clock time, and are not the highest of all runs.
    const auto [best, bestOfOther] = bestOf(state, &Used::clock, ours, theirs);
    state.counters["clock_ms"] = best.clock * 1e3;
    state.counters["ratio"] = best.clock / bestOfOther.clock;
    state.counters["MB"] = best.megabytes;
}

template <TestDatabaseKind Kind>
void newRows(benchmark::State& state) {
    TestDatabase database(Kind);
    database.run(u"create table sales " + columns(Kind));
    const CVTempFile lines(u".csv");
    writeLines(lines.path(), kLines);
    const std::string names = "sales (customer, name, amount, price, day)", file = "'" + lines.path() + "'";
    // Both commands have the client read the file and skip its header line. The column list leaves
    // out id and has to follow the order in which writeLines() writes.
    const std::vector<std::string> copy =
        Kind == kPostgres ? std::vector<std::string>{"-c", "\\copy " + names + " from " + file + " csv header"}
                          : std::vector<std::string>{"-e", "load data local infile " + file +
                                                               " into table sales columns terminated by ',' ignore 1 "
                                                               "lines (customer, name, amount, price, day)"};
    // Emptying the table before each run gives both sides the same start and lets requireRows()
    // expect exactly kLines. work() has returned its usage before the count is asked for, so
    // neither the delete nor the check is in it.
    const auto into = [&](auto work) {
        database.run(u"delete from sales");
        const Used used = work();
        requireRows(database, kLines);
        return used;
    };
    compare(
        state,
        [&] {
            return into([&] {
                return ours(database, {"--select", "select * from sales", "--import", lines.path(), "--update"});
            });
        },
        [&] { return into([&] { return client(Kind, copy); }); });
}
BENCHMARK(newRows<kPostgres>)->Name("newRows/PostgreSQL")->Iterations(3);
BENCHMARK(newRows<kMariaDb>)->Name("newRows/MariaDB")->Iterations(3);

template <TestDatabaseKind Kind>
void rowIntoMillions(benchmark::State& state) {
    TestDatabase database(Kind);
    // Each source has to offer 1 to 3,000,000 in a column named i, which the insert below selects.
    const std::u16string_view numbers =
        Kind == kPostgres  ? u"generate_series(1, 3000000) as n(i)"
        : Kind == kMariaDb ? u"(select seq as i from seq_1_to_3000000) n"
                           : u"(with recursive c(i) as (select 1 union all select i + 1 from c where i < 3000000) "
                             u"select i from c) n";
    database.run(u"create table sales " + columns(Kind) +
                 u"; insert into sales (customer, name, amount, price, day) select i % 5000, 'Customer', i * 0.5, "
                 u"i % 10000, '2026-01-31' from " +
                 std::u16string(numbers));
    const CVTempFile line(u".csv"), out(u".csv");
    writeLines(line.path(), 1);
    // The table is not emptied between runs, so it grows by one row each time. After five runs the
    // check at the end expects 3,000,005.
    int64_t added = 0;
    compare(
        state,
        [&] {
            ++added;
            return ours(database, {"--select", "select * from sales", "--import", line.path(), "--update"});
        },
        [&] {
            // This select touches no table, so the ratio shows what the import costs on top of
            // starting the program and writing a tiny file.
            return ours(database, {"--select", "select 1 as one", "-o", out.path()});
        });
    requireRows(database, kRowsThere + added);
}
BENCHMARK(rowIntoMillions<kSqlite>)->Name("rowIntoMillions/SQLite")->Iterations(5);
BENCHMARK(rowIntoMillions<kPostgres>)->Name("rowIntoMillions/PostgreSQL")->Iterations(5);
BENCHMARK(rowIntoMillions<kMariaDb>)->Name("rowIntoMillions/MariaDB")->Iterations(5);

void nestedReports(benchmark::State& state) {
    TestDatabase database(kPostgres);
    // i % 2000 + 1 spreads 40,000 rows over customers 1 to 2000, 20 for each, so every outer row
    // finds a nested report with rows in it.
    database.run(u"create table sales " + columns(kPostgres) +
                 u"; insert into sales (customer, name, amount, price, day) select i % 2000 + 1, 'Customer', i * 0.5, "
                 u"i % 10000, '2026-01-31' from generate_series(1, 40000) i; create index on sales (customer); "
                 u"create table customers as select generate_series(1, 2000) as customer");
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowframe-bench-masters-" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    const std::string look = " height=\"18\" font.face=\"DejaVu Sans\" font.height=\"-9\") ";
    // The name of this file has to match dataobject="sales" in the outer report. Its argument c
    // takes the customer of the outer row.
    std::ofstream(folder / "sales.srf")
        << "release 25; rowframe(units=1) detail(height=20) table(column=(type=long name=id dbname=\"id\") "
           "column=(type=number name=amount dbname=\"amount\") retrieve=\"select id, amount from sales where customer "
           "= :c\" arguments=((\"c\", number))) column(band=detail id=1 x=\"0\" y=\"0\" width=\"80\"" +
               look + "column(band=detail id=2 x=\"90\" y=\"0\" width=\"80\"" + look;
    std::ofstream(folder / "customers.srf")
        << "release 25; rowframe(units=1) detail(height=40 height.autosize=yes) table(column=(type=long name=customer "
           "dbname=\"customer\") retrieve=\"select customer from customers\") report(band=detail dataobject=\"sales\" "
           "nest_arguments=((\"customer\")) x=\"0\" y=\"20\" width=\"500\" height=\"20\" height.autosize=yes) "
           "column(band=detail id=1 x=\"0\" y=\"0\" width=\"80\"" +
               look;
    {
        // The inner block closes the stream, so the client later reads a complete file. The select
        // is prepared once and executed for each of the 2,000 customers.
        std::ofstream selects(folder / "selects.sql");
        selects << "prepare s(integer) as select id, amount from sales where customer = $1;\n";
        for (int master = 1; master <= kMasters; ++master)
            selects << "execute s(" << master << ");\n";
    }
    compare(
        state,
        [&] {
            return ours(database, {folder / "customers.srf", "-o", folder / "out.pdf"});
        },
        [&] {
            return client(kPostgres, {"-f", folder / "selects.sql"});
        });
    std::filesystem::remove_all(folder);
}
BENCHMARK(nestedReports)->Iterations(3);

} // namespace

int main(int argc, char** argv) {
    // Set before the benchmarks run, so that processes inheriting this environment have Qt draw
    // without a display.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
