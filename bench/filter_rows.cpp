// Conditions over a million rows, next to SQLite's scan of the same rows in an in-memory table with that WHERE.
#include "ratio.h"

#include "rf/api/assembly.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <random>
#include <sqlite3.h>

namespace {

// Counts the rows that meet a condition, once with the expression evaluator and once with SQLite.
// Data puts the same generated rows into an RFColumnTable and a SQLite table, and is built once
// for all benchmarks. filterRows gives one condition text both to rfExprCompile and to the WHERE
// clause, so it must be valid and mean the same in both languages. The two counts must agree, or
// the benchmark reports an error.
constexpr int kRows = 1'000'000;

struct Data {
    RFInstance instance{rfExtensions()};
    sqlite3* database = nullptr;

    Data() {
        instance.columns = std::make_unique<RFColumnTable>(instance);
        instance.names = std::make_unique<RFExprContext>(instance);
        RFColumnTable& table = *instance.columns;
        // Columns count from 1, so place 0 stays unused and three columns need four places.
        table.columns.resize(4);
        table.columns[1] = {.name = u"id", .type = RFValueType::longInteger};
        table.columns[2] = {.name = u"name", .type = RFValueType::string, .length = 41};
        table.columns[3] = {.name = u"amount", .type = RFValueType::number};
        table.columnsChanged();

        sqlite3_open(":memory:", &database);
        run("create table sales(id integer, name text, amount real)");
        // One transaction around all inserts; otherwise each row would be committed by itself.
        run("begin");
        sqlite3_stmt* insert = nullptr;
        sqlite3_prepare_v2(database, "insert into sales values(?, ?, ?)", -1, &insert, nullptr);
        // The fixed seed gives the same sequence in each run, so results can be compared between
        // runs.
        std::mt19937 random(1);
        for (int row = 0; row < kRows; ++row) {
            std::string name =
                std::string(1, char('A' + random() % 26)) + " customer " + std::to_string(random() % 1000);
            // Amounts run from 0.00 to 199.99 in steps of a hundredth.
            double amount = random() % 20000 / 100.0;
            table.primary.NewRow();
            table.primary.SetItem(row, 1, RFValueView::ofLong(row));
            table.primary.SetItem(row, 2, RFValueView::ofText(ShrFromUtf8(name)));
            table.primary.SetItem(row, 3, RFValueView::ofNumber(amount));
            sqlite3_bind_int(insert, 1, row);
            // SQLITE_TRANSIENT makes SQLite copy the text, as name ends with this turn of the
            // loop.
            sqlite3_bind_text(insert, 2, name.c_str(), -1, SQLITE_TRANSIENT);
            sqlite3_bind_double(insert, 3, amount);
            sqlite3_step(insert);
            sqlite3_reset(insert);
        }
        sqlite3_finalize(insert);
        run("commit");
        // Until this is set, LIKE treats upper and lower case ASCII letters as equal.
        run("pragma case_sensitive_like = on");
    }

    void run(const char* sql) { sqlite3_exec(database, sql, nullptr, nullptr, nullptr); }
};

Data& data() {
    static Data theData;
    return theData;
}

void filterRows(benchmark::State& state, std::u16string_view condition) {
    std::u16string message;
    auto property = rfExprCompile(*data().instance.names, condition, RFExprKind::boolean, RFExprForm::whole, message);
    sqlite3_stmt* select = nullptr;
    std::string sql = "select count(*) from sales where " + ShrToUtf8(condition);
    sqlite3_prepare_v2(data().database, sql.c_str(), -1, &select, nullptr);

    int ours = 0, theirs = 0;
    compareWithYardstick(
        state,
        [&] {
            RFExprEvaluator evaluator({data().instance, *data().instance.columns});
            // Starts again at zero in each round, or the counts of several rounds would add up and
            // differ from SQLite's.
            ours = 0;
            for (int row = 0; row < kRows; ++row) {
                evaluator.moveTo(row);
                // Only a result of exactly 1 counts as a match.
                ours += evaluator.boolean(*property->tree) == 1;
            }
        },
        [&] {
            sqlite3_step(select);
            theirs = sqlite3_column_int(select, 0);
            // Without the reset the next round would not run the query from its start.
            sqlite3_reset(select);
        });
    sqlite3_finalize(select);
    // A count of zero is an error too, since a condition that meets no row would show nothing
    // about the result.
    if (ours != theirs || ours == 0)
        state.SkipWithError("different rows");
}

BENCHMARK_CAPTURE(filterRows, amountAndName, u"amount > 100 and name like 'A%'")->Unit(benchmark::kMillisecond);
// Matches numbers whose last digit but one is 7, such as 'K customer 170'.
BENCHMARK_CAPTURE(filterRows, nameOnly, u"name like '%7_'")->Unit(benchmark::kMillisecond);
// Twice the amount stays below 400, so from about id 370 on the first part holds for every row and
// the list after "or" is rarely needed.
BENCHMARK_CAPTURE(filterRows, arithmetic, u"(amount * 2 - id) / 3 < 10 or id in (1, 5, 9)")
    ->Unit(benchmark::kMillisecond);
// Takes in the names that start with K or L.
BENCHMARK_CAPTURE(filterRows, order, u"name >= 'K' and name < 'M'")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filterRows, equality, u"name = 'K customer 7' or id between 5 and 9")->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
