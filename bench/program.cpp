// The program beside what people would take instead: whole processes, each with the time that it uses itself.
#include "bench/processes.h"
#include "platform/files.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <sqlite3.h>
#include <stdexcept>
#include <vector>

namespace {

// Compares whole processes by the processor time they use: the program against the sqlite3 shell
// and against Python scripts. salesFile() makes one database on first use, which the export
// benchmarks share and read, while the import benchmark fills databases of its own. Each benchmark
// passes two closures to compare(), and bestOf() runs them in turn. A process that fails makes
// usedBy() throw, so a failed run never counts as a quick one.
constexpr int kMostRows = 500'000;
constexpr const char* kEmptyTable = "create table sales (id integer primary key, customer integer, name varchar(40), "
                                    "amount double, price numeric(12,2), day date)";

// sql may hold several statements; sqlite3_exec stops at the first that fails and returns its
// code. The handle is closed before the result is checked, so an exception leaves no connection
// open.
void run(const std::string& database, const std::string& sql) {
    sqlite3* handle = nullptr;
    sqlite3_open(database.c_str(), &handle);
    const int result = sqlite3_exec(handle, sql.c_str(), nullptr, nullptr, nullptr);
    sqlite3_close(handle);
    if (result != SQLITE_OK)
        throw std::runtime_error("the database was not made");
}

const std::string& salesFile() {
    // A static local is filled once, on the first call, and lives until the program ends. Row 1
    // gets customer 1, amount 0.37, price 1.25 and day 2000-01-02. Callers evaluate salesFile()
    // before usedBy() starts its process, so making the rows is not in the measurement.
    static const CVTempFile file = [] {
        CVTempFile made;
        run(made.path(), std::string(kEmptyTable) +
                             "; insert into sales with recursive n(i) as (select 1 union all select i + 1 from n where "
                             "i < " +
                             std::to_string(kMostRows) +
                             ") select i, i % 5000, 'Customer number ' || (i % 5000), i * 0.37, (i % 10000) + 0.25, "
                             "date('2000-01-01', (i % 9000) || ' days') from n");
        return made;
    }();
    return file.path();
}

template <typename Ours, typename Theirs>
void compare(benchmark::State& state, Ours ours, Theirs theirs) {
    // User and system time of the process are compared, so time spent waiting does not count. A
    // ratio below 1 means that the program used less than the other side.
    const auto [best, bestOfOther] = bestOf(state, &Used::seconds, ours, theirs);
    state.counters["ours_ms"] = best.seconds * 1e3;
    state.counters["ratio"] = best.seconds / bestOfOther.seconds;
    state.counters["ours_MB"] = best.megabytes;
}

void rowsTo(benchmark::State& state, const std::string& ending, const std::string& mode) {
    const std::string select = "select * from sales limit " + std::to_string(state.range(0));
    const CVTempFile file(ending == "csv" ? u".csv" : u".json"), other;
    compare(
        state,
        [&] {
            return usedBy(program({"--db", salesFile(), "--select", select, "-o", file.path()}));
        },
        [&] {
            // sqlite3 writes to its standard output, which usedBy() redirects into the other file,
            // while the program writes its own file through -o. Thus both sides pay for writing to
            // disk. With a limit of 1, starting up is most of the work.
            return usedBy({"sqlite3", mode, "-header", salesFile(), select}, other.path());
        });
}
BENCHMARK_CAPTURE(rowsTo, csv, "csv", "-csv")->Arg(1)->Arg(50'000)->Arg(kMostRows)->Iterations(5);
BENCHMARK_CAPTURE(rowsTo, json, "json", "-json")->Arg(1)->Arg(50'000)->Arg(kMostRows)->Iterations(5);

// Beside scripts that people would write.
void filesOf(benchmark::State& state, const char16_t* ending, const std::string& script) {
    const std::string count = std::to_string(state.range(0));
    const CVTempFile file(ending), other(ending);
    compare(
        state,
        [&] {
            return usedBy(
                program({"--db", salesFile(), "--select", "select * from sales limit " + count, "-o", file.path()}));
        },
        [&] {
            // The source folder is joined to the slash as adjacent string literals, so
            // ROWFRAME_BENCH_SOURCES has to be defined as a quoted string.
            return usedBy({"/usr/bin/python3", ROWFRAME_BENCH_SOURCES "/" + script, salesFile(), count, other.path()});
        });
}
BENCHMARK_CAPTURE(filesOf, pdf, u".pdf", "canvas.py")->Arg(50'000)->Arg(kMostRows)->Iterations(2);
BENCHMARK_CAPTURE(filesOf, xlsx, u".xlsx", "workbook.py")->Arg(kMostRows)->Iterations(2);

void importedLines(benchmark::State& state, const std::string& columns) {
    const CVTempFile lines(u".csv"), ours, theirs;
    // The lines are exported once, before the measurement, and both sides read the same file. With
    // "*" they carry ids; with the named columns the id is missing and the integer primary key
    // numbers the rows.
    usedBy({"sqlite3", "-csv", "-header", salesFile(), "select " + columns + " from sales limit 300000"}, lines.path());
    // The file with keys brings the same ids in every pass, and a primary key takes each id just
    // once, so the table is made anew before each run. This happens outside usedBy() and is not
    // measured. On the first pass there is no table yet, hence "if exists".
    const auto empty = [](const CVTempFile& database) {
        run(database.path(), std::string("drop table if exists sales;") + kEmptyTable);
    };
    compare(
        state,
        [&] {
            empty(ours);
            return usedBy(program(
                {"--db", ours.path(), "--select", "select * from sales", "--import", lines.path(), "--update"}));
        },
        [&] {
            empty(theirs);
            return usedBy(
                {"/usr/bin/python3", ROWFRAME_BENCH_SOURCES "/lines.py", theirs.path(), lines.path(), "sales"});
        });
}
BENCHMARK_CAPTURE(importedLines, withKeys, "*")->Iterations(5);
BENCHMARK_CAPTURE(importedLines, withoutKeys, "customer, name, amount, price, day")->Iterations(5);

// 200 photos on 20,000 rows.
void photos(benchmark::State& state) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowframe-bench-photos-" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    const std::string script = ROWFRAME_BENCH_SOURCES "/photos.py", articles = folder / "articles.db",
                      file = folder / "ours.pdf", other = folder / "theirs.pdf";
    // With one argument the script makes the database; with a second one, as below, it writes the
    // PDF to compare with. The usage of this first call is dropped.
    usedBy({"/usr/bin/python3", script, articles});
    compare(
        state,
        [&] {
            return usedBy(program({"--db", articles, "--select", "select id, name, photo from articles", "--modify",
                                   "photo.bitmapname=yes photo.height.autosize=no photo.width=1693 photo.height=1270 "
                                   "rowframe.detail.height=1400",
                                   "-o", file}));
        },
        [&] {
            return usedBy({"/usr/bin/python3", script, articles, other});
        });
    // Both files are left from the last pass, so their sizes have to be read before the folder is
    // removed.
    state.counters["size_ratio"] = double(std::filesystem::file_size(file)) / double(std::filesystem::file_size(other));
    std::filesystem::remove_all(folder);
}
BENCHMARK(photos)->Iterations(3);

} // namespace

int main(int argc, char** argv) {
    // usedBy() hands this environment on to its processes, so it has to be set before the first of
    // them starts.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
