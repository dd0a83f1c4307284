// Generating a definition, beside compiling it; and from a large table, beside a small one.
#include "rf/gen/generate.h"
#include "bench/ratio.h"
#include "rf/api/assembly.h"
#include "runtime/text/text.h"

#include <cstdlib>

namespace {

// Measures how long rfSyntaxFromSQL takes to make a definition for "select * from t". database
// runs the statement from tableOf to fill a table t in memory, and generate asks for the syntax
// over that connection. In the first benchmark the generated text is also what the yardstick
// compiles.
std::unique_ptr<CVTransaction> database(const std::u16string& statement) {
    auto transaction = std::make_unique<CVTransaction>(ShrDbLogin{u"SQLite", u"", u"", u"", u":memory:", u"", u""});
    if (!ShrDbConnect(*transaction) || !ShrDbExecuteImmediate(*transaction, statement))
        std::abort();
    return transaction;
}

std::u16string generate(CVTransaction& transaction) {
    // value() throws if no syntax came back, so a failed generation is not timed as a quick one.
    return rfSyntaxFromSQL(transaction, {u"select * from t", {}, u"style(type=grid)"}).syntax.value();
}

// Each pair is a text and a real column. The i inside the SQL is the row's number, the i in C++
// the column's: row 3 holds 'Name 3' and 0.75 in every pair. substr(1) drops the comma before the
// first column.
std::u16string tableOf(int rows, int columnPairs) {
    std::u16string columns;
    for (int i = 0; i < columnPairs; ++i)
        columns += u", cast('Name ' || i as text) as name_" + ShrIntegerText(i) +
                   u", cast(i / 4.0 as real) as amount_" + ShrIntegerText(i);
    return u"create table t as with recursive n(i) as (select 1 union all select i + 1 from n where i < " +
           ShrIntegerText(rows) + u") select " + columns.substr(1) + u" from n";
}

void twoHundredColumnsBesideCompiling(benchmark::State& state) {
    const auto transaction = database(tableOf(int(state.range(0)), 100));
    const std::u16string text = generate(*transaction);
    std::u16string error;
    compareWithYardstick(
        state, [&] { generate(*transaction); }, [&] { benchmark::DoNotOptimize(rfCompile(text, error)); });
}
BENCHMARK(twoHundredColumnsBesideCompiling)->ArgName("rows")->Arg(10)->Arg(1000);

void millionRowsBesideThousand(benchmark::State& state) {
    // Each connection to :memory: has its own database, so both tables can be called t.
    const auto large = database(tableOf(1'000'000, 3)), small = database(tableOf(1000, 3));
    compareWithYardstick(
        state, [&] { generate(*large); }, [&] { generate(*small); });
}
BENCHMARK(millionRowsBesideThousand)->Iterations(200);

} // namespace

BENCHMARK_MAIN();
