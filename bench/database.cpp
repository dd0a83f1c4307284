// Rows from a database and back, next to the same work done with nothing but SQLite's own interface.
#include "bench/ratio.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"

#include <benchmark/benchmark.h>
#include <filesystem>
#include <sqlite3.h>
#include <stdexcept>

namespace {

constexpr int kRows = 1'000'000;
constexpr int kChangedRows = 100'000;
// The order of these columns is a contract: retrieveByHand reads them by index 0 to 7, and
// makeReport declares its columns in the same order.
constexpr const char* kSelect = "select id, customer, name, city, amount, price, day, moment from sales";

// The path is worked out once, on the first call, and shared by every benchmark here; main removes
// the file at the end.
const std::string& databaseFile() {
    static const std::string file = std::filesystem::temp_directory_path() / "rowframe-bench.db";
    return file;
}

// Throws rather than asserts, so the check also holds in builds with NDEBUG, and a round that did
// too little does not count as a fast one.
void expect(bool isSo) {
    if (!isSo)
        throw std::runtime_error("the work was not done");
}

void run(sqlite3* database, const char* sql) {
    if (sqlite3_exec(database, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(database));
}

// Opened the way the engine does it.
sqlite3* openDatabase(int flags = 0) {
    // Unless the flags hold SQLITE_OPEN_CREATE, a missing file is an error and not a new empty
    // database; only makeDatabase passes it.
    sqlite3* database = nullptr;
    sqlite3_open_v2(databaseFile().c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX | flags, nullptr);
    return database;
}

// Each benchmark calls this first, and only the first call does the work: std::exchange sets the
// flag and hands back its old value.
void makeDatabase() {
    static bool isMade = false;
    if (std::exchange(isMade, true))
        return;
    // A file left by an earlier run would make create table fail. Removing one that does not exist
    // is no error.
    std::filesystem::remove(databaseFile());
    sqlite3* const database = openDatabase(SQLITE_OPEN_CREATE);
    run(database, "create table sales (id integer primary key, customer integer, name varchar(40), city varchar(40), "
                  "amount double, price numeric(12,2), day date, moment datetime)");
    // Ids run from 1 to kRows. For i = 9001 the row is customer 4001, 'City of 1', amount 3330.37,
    // price 2250.25, day 2000-01-02 and moment 2000-01-07 06:01:00. Prices are multiples of 0.25,
    // so two decimals hold them exactly.
    const std::string fill =
        "insert into sales with recursive n(i) as (select 1 union all select i + 1 from n where i < " +
        std::to_string(kRows) +
        ") select i, i % 5000, 'Customer number ' || (i % 5000), 'City of ' || (i % 300), i * 0.37, (i % 10000) / 4.0, "
        "date('2000-01-01', (i % 9000) || ' days'), datetime('2000-01-01', (i % 900000) || ' minutes') from n";
    run(database, fill.c_str());
    sqlite3_close(database);
}

// The condition is pasted behind kSelect inside the quoted retrieve text, so it must bring its own
// leading space and hold no double quote.
std::unique_ptr<RFInstance> makeReport(std::u16string_view condition, const char16_t* dbms = u"SQLite",
                                       const char16_t* settings = u"") {
    // Columns count from 1 in this order, which makes name number 3 and amount number 5, the two
    // that changedReport sets. Only these two are marked for update and only id is the key,
    // matching the statements written by hand below.
    std::u16string error;
    auto instance = rfCompile(uR"(release 25; table(
        column=(type=long name=id dbname="sales.id" key=yes) column=(type=long name=customer dbname="sales.customer")
        column=(type=char(40) name=name dbname="sales.name" update=yes) column=(type=char(40) name=city dbname="sales.city")
        column=(type=number name=amount dbname="sales.amount" update=yes)
        column=(type=decimal(2) name=price dbname="sales.price")
        column=(type=date name=day dbname="sales.day") column=(type=datetime name=moment dbname="sales.moment")
        update="sales" updatewhere=0 retrieve=")" +
                                  ShrFromUtf8(kSelect) + std::u16string(condition) + u"\")",
                              error);
    if (!instance)
        throw std::runtime_error(ShrToUtf8(error));
    instance->report->table->connection.login = {dbms, u"", u"", u"", ShrFromUtf8(databaseFile()), u"", u"", settings};
    return instance;
}

// Day and moment stay text, so the yardstick does no date conversion.
struct Sale {
    int id, customer;
    std::string name, city;
    double amount, price;
    std::string day, moment;
};

// Every value copied out into memory of one's own.
void retrieveByHand(std::vector<Sale>& sales) {
    // The text is asked for before its length, since sqlite3_column_bytes then counts the bytes of
    // that UTF-8 form. The pointer holds only until the next step, hence the copy.
    const auto text = [](sqlite3_stmt* statement, int column) {
        const void* bytes = sqlite3_column_text(statement, column);
        return std::string(static_cast<const char*>(bytes), size_t(sqlite3_column_bytes(statement, column)));
    };
    // clear keeps the capacity, so from the second round on the vector need not grow again.
    sales.clear();
    sqlite3* const database = openDatabase();
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database, kSelect, -1, &statement, nullptr);
    // The loop ends on an error just as it does on the last row; the caller tells them apart by
    // counting the sales.
    while (sqlite3_step(statement) == SQLITE_ROW) {
        sales.push_back({sqlite3_column_int(statement, 0), sqlite3_column_int(statement, 1), text(statement, 2),
                         text(statement, 3), sqlite3_column_double(statement, 4), sqlite3_column_double(statement, 5),
                         text(statement, 6), text(statement, 7)});
    }
    // The statement goes first: sqlite3_close refuses to close a connection that still has
    // unfinalized statements.
    sqlite3_finalize(statement);
    sqlite3_close(database);
}

void retrieve(benchmark::State& state) {
    makeDatabase();
    const auto instance = makeReport(u"");
    std::vector<Sale> sales;
    compareWithYardstick(
        state, [&] { expect(instance->report->Retrieve() == kRows); },
        [&] {
            retrieveByHand(sales);
            expect(sales.size() == kRows);
        });
}
BENCHMARK(retrieve)->Iterations(5)->Unit(benchmark::kMillisecond);

// One prepared statement for all rows, in one transaction.
void updateByHand(const std::vector<std::string>& names, double amount) {
    sqlite3* const database = openDatabase();
    // Without a surrounding transaction each of the 100,000 updates would be committed on its own.
    // With immediate the write lock is taken here and not at the first update.
    run(database, "begin immediate");
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database, "update sales set name = ?, amount = ? where id = ?", -1, &statement, nullptr);
    for (int id = 1; id <= kChangedRows; ++id) {
        const std::string& name = names[size_t(id - 1)];
        // SQLITE_STATIC makes SQLite use the bytes in place instead of copying them, so names must
        // stay unchanged until the step is over.
        sqlite3_bind_text(statement, 1, name.data(), int(name.size()), SQLITE_STATIC);
        sqlite3_bind_double(statement, 2, amount + id);
        sqlite3_bind_int(statement, 3, id);
        // One changed row proves that the id was found; an update that matches nothing also ends
        // with SQLITE_DONE.
        expect(sqlite3_step(statement) == SQLITE_DONE && sqlite3_changes(database) == 1);
        // A statement that has been stepped must be reset before new values can be bound to it.
        sqlite3_reset(statement);
    }
    run(database, "commit");
    sqlite3_finalize(statement);
    sqlite3_close(database);
}

// Takes the row counted from 0, so "Changed 0" belongs to id 1.
std::string changedName(int row) {
    return "Changed " + std::to_string(row);
}

// The rows keep their changes, so that every round writes them again.
std::unique_ptr<RFInstance> changedReport(const char16_t* dbms = u"SQLite", const char16_t* settings = u"") {
    makeDatabase();
    auto instance = makeReport(u" where id <= " + ShrIntegerText(kChangedRows), dbms, settings);
    // Exactly the ids 1 to kChangedRows match the condition, so a smaller count means that the
    // table was not filled as expected.
    expect(instance->report->Retrieve() == kChangedRows);
    RFDataBuffer& rows = instance->columns->primary;
    // Rows count from 0 here while columns count from 1: row 7 gets the name "Changed 7" and the
    // amount 1.75.
    for (int row = 0; row < kChangedRows; ++row) {
        rows.SetItemKeepOriginal(row, 3, RFValueView::ofText(ShrFromUtf8(changedName(row))));
        rows.SetItemKeepOriginal(row, 5, RFValueView::ofNumber(row * 0.25));
    }
    return instance;
}

void update(benchmark::State& state) {
    const auto instance = changedReport();
    std::vector<std::string> names;
    for (int row = 0; row < kChangedRows; ++row)
        names.push_back(changedName(row));
    // Raised by 0.5 before every round by hand, so each round writes amounts that differ from
    // those of the round before.
    double amount = 0;
    compareWithYardstick(
        state, [&] { expect(instance->report->Update(false) == 0); }, [&] { updateByHand(names, amount += 0.5); });
}
BENCHMARK(update)->Iterations(20)->Unit(benchmark::kMillisecond);

// Through the driver module: next to the classic road, and with literals next to SQLite running the same texts.
void retrieveByDriver(benchmark::State& state) {
    makeDatabase();
    // Both reports read the same file with the same select and differ only in the dbms name of
    // their login.
    const auto ours = makeReport(u"", u"ADO SQLite"), classic = makeReport(u"");
    compareWithYardstick(
        state, [&] { expect(ours->report->Retrieve() == kRows); },
        [&] { expect(classic->report->Retrieve() == kRows); });
}
BENCHMARK(retrieveByDriver)->Iterations(5)->Unit(benchmark::kMillisecond);

void updateByDriver(benchmark::State& state) {
    // The setting is what sets this report apart from the one in updateWithLiterals, whose
    // statements carry their values as literals.
    const auto ours = changedReport(u"ADO SQLite", u"DisableBind=0"), classic = changedReport();
    compareWithYardstick(
        state, [&] { expect(ours->report->Update(false) == 0); }, [&] { expect(classic->report->Update(false) == 0); });
}
BENCHMARK(updateByDriver)->Iterations(20)->Unit(benchmark::kMillisecond);

void updateWithLiterals(benchmark::State& state) {
    const auto ours = changedReport(u"ADO SQLite");
    std::vector<std::string> statements;
    // The texts are built before the clock starts, and the number is written by the engine's own
    // asText. Row 7 sets name to 'Changed 7' and amount to 1.75 where id is 8, the same values
    // that changedReport puts into its row 7.
    for (int row = 0; row < kChangedRows; ++row)
        statements.push_back("UPDATE sales SET name = '" + changedName(row) +
                             "', amount = " + ShrToUtf8(RFValueView::ofNumber(row * 0.25).asText()) +
                             " WHERE id = " + std::to_string(row + 1) + " ");
    compareWithYardstick(
        state, [&] { expect(ours->report->Update(false) == 0); },
        [&] {
            sqlite3* const database = openDatabase();
            run(database, "begin immediate");
            // sqlite3_exec parses every text anew, which is the cost that literals bring compared
            // with one prepared statement.
            for (const std::string& statement : statements)
                run(database, statement.c_str());
            run(database, "commit");
            sqlite3_close(database);
        });
}
BENCHMARK(updateWithLiterals)->Iterations(8)->Unit(benchmark::kMillisecond);

// A report file, to and from the disk, next to getting the same rows from the database again.
template <bool IsLoaded>
void reportFile(benchmark::State& state) {
    makeDatabase();
    const std::u16string file = ShrFromUtf8(databaseFile() + ".kvr");
    const auto instance = makeReport(u"");
    // Rows and file both exist before the timing starts: saving needs the rows, and loading needs
    // the file.
    expect(instance->report->Retrieve() == kRows && rfKVRSaveReportFile(file, *instance));
    compareWithYardstick(
        state,
        [&] {
            // The template argument picks the direction. Both branches are compiled in either
            // case, so both must convert to bool.
            expect(IsLoaded ? rfKVRLoadData(*rfKVROpenToLoad(file), *instance, false)
                            : rfKVRSaveReportFile(file, *instance));
        },
        [&] { expect(instance->report->Retrieve() == kRows); });
    // main removes only the database, so this file has to go here.
    std::filesystem::remove(ShrToUtf8(file));
}
// The names given here replace the template's in the results, so the two directions can be told
// apart and filtered.
BENCHMARK(reportFile<false>)->Name("saveReportFile")->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(reportFile<true>)->Name("loadReportFile")->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

// Written out instead of BENCHMARK_MAIN because the database may go only after the last benchmark:
// makeDatabase fills it once per process and would not make it again.
int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    std::filesystem::remove(databaseFile());
}
