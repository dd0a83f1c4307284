// A million rows into a crosstab, beside the database's own grouping; and making its objects, beside compiling them.
#include "bench/ratio.h"
#include "rf/api/assembly.h"
#include "rf/crosstab/crosstab_report.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <cstdlib>
#include <malloc.h>

namespace {

// The transaction is declared before the instance, so the instance is destroyed first, while the
// transaction whose address its report was given still exists.
struct Sales {
    Sales(int rows, int columns) {
        std::u16string error;
        instance = rfCompile(uR"x(release 25; rowframe(processing=4) header(height=80) detail(height=80)
            table(column=(type=long name=n dbname="n") retrieve="select shop, week, amount from t")
            crosstab(band=foreground crosstabonly=yes rows="shop" columns="week" values="sum(amount for crosstab)"))x",
                             error);
        // The count starts at 0 and goes on while i + 1 is below rows: with rows = 3 it yields 0,
        // 1 and 2.
        const std::u16string numbers =
            u"with recursive n(i) as (select 0 union all select i + 1 from n where i + 1 < " + ShrIntegerText(rows) +
            u") ";
        // The || chain keeps the order connect, create, insert, and stops at the first failure.
        // Dividing by 4.0 instead of 4 keeps the amounts fractional: i = 3 gives 0.75.
        if (!ShrDbConnect(transaction) ||
            !ShrDbExecuteImmediate(transaction, u"create table t (shop text, week integer, amount real)") ||
            !ShrDbExecuteImmediate(transaction, u"insert into t " + numbers +
                                                    u"select 'Shop ' || (abs(random()) % 1000), i % " +
                                                    ShrIntegerText(columns) + u", i / 4.0 from n"))
            std::abort();
        instance->report->InitRuntime();
        instance->report->SetTransaction(&transaction);
        if (rfInstanceModify(*instance, u"rowframe.crosstab.dynamic=yes"))
            std::abort();
        retrieve();
    }

    void retrieve() {
        if (instance->report->Retrieve() <= 0)
            std::abort();
    }

    void groupBy() {
        // The result is flattened: shop, week and sum of one group follow each other in a single
        // vector, so that the yardstick also pays for holding the values.
        const auto statement = ShrDbPrepare(transaction, u"select shop, week, sum(amount) from t group by shop, week");
        const ShrDbWanted wanted[] = {{RFValueType::string}, {RFValueType::number}, {RFValueType::number}};
        statement->describe();
        statement->fetchAs(wanted);
        statement->execute({});
        std::vector<RFValue> values;
        while (statement->fetch())
            values.insert(values.end(), statement->row().begin(), statement->row().end());
        benchmark::DoNotOptimize(values);
    }

    CVTransaction transaction{ShrDbLogin{u"SQLite", u"", u"", u"", u":memory:", u"", u""}};
    std::unique_ptr<RFInstance> instance;
};

void millionRowsBesideGroupBy(benchmark::State& state) {
    // A million rows over 100 weeks put 10,000 rows in each week; with up to 1000 shops there are
    // at most 100,000 groups.
    Sales sales(1'000'000, 100);
    compareWithYardstick(
        state, [&] { sales.retrieve(); }, [&] { sales.groupBy(); });
}
BENCHMARK(millionRowsBesideGroupBy)->Iterations(3);

void objectsOf299ColumnsBesideCompiling(benchmark::State& state) {
    // As i runs from 0 to 298, i % 299 gives each week exactly once, hence 299 distinct weeks.
    Sales sales(299, 299);
    rfInstanceModify(*sales.instance, u"rowframe.crosstab.staticmode=yes");
    // The text is taken after the retrieve in the constructor and after the switch above, so the
    // yardstick compiles the report as it stands then.
    const std::u16string text = rfSyntaxOf(*sales.instance->report);
    std::u16string error;
    compareWithYardstick(
        state, [&] { RFCrosstabRF::of(*sales.instance)->copyTemplatesAgain(); },
        [&] { benchmark::DoNotOptimize(rfCompile(text, error)); });
}
BENCHMARK(objectsOf299ColumnsBesideCompiling)->Iterations(20);

void memoryOverHundredRetrieves(benchmark::State& state) {
    Sales sales(2000, 50);
    // A second retrieve before the baseline keeps memory that is taken once and then reused out of
    // the growth.
    sales.retrieve();
    const size_t before = mallinfo2().uordblks;
    for (auto _ : state)
        sales.retrieve();
    // Both sizes become double before the subtraction, because an unsigned difference would wrap
    // if memory had shrunk. The counter is the total over all rounds, not the growth per retrieve.
    state.counters["grown_bytes"] = double(mallinfo2().uordblks) - double(before);
}
BENCHMARK(memoryOverHundredRetrieves)->Iterations(100);

} // namespace

BENCHMARK_MAIN();
