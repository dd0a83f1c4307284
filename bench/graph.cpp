// Filling charts: from rows next to the database's own grouping, from a host next to a map.
#include "include/rowframe/graph.h"
#include "bench/ratio.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/graph/report/graph_object.h"
#include "runtime/text/text.h"

#include <sqlite3.h>

#include <map>
#include <stdexcept>

namespace {

// Times the filling of charts, from a million retrieved rows and point by point through the ZIV_
// calls. This one query feeds both the report's retrieve and SQLite's table t, so both sides total
// the same rows. It gives ten regions and a thousand products. Each benchmark checks the number of
// points or categories, so a chart that was not filled stops the run.
#define SALES_ROWS                                                                                                     \
    "with recursive n(i) as (select 1 union all select i + 1 from n where i < 1000000) "                               \
    "select 'region ' || (i * 7919 % 10007 % 10) s, 'product ' || (i * 104729 % 1009 % 1000) c, i % 977 * 0.25 v "     \
    "from n"

void require(bool isTrue) {
    if (!isTrue)
        throw std::runtime_error("the work was not done");
}

void totalsOfAMillionRows(benchmark::State& state) {
    // The raw strings end with )-" because the definition itself contains )" after "for graph".
    // SALES_ROWS stands between two literals and becomes part of the quoted retrieve.
    RFInstance* instance = rfCompile(uR"-(release 25; table(column=(type=char(20) name=s dbname="s")
        column=(type=char(20) name=c dbname="c") column=(type=number name=v dbname="v") retrieve=")-" SALES_ROWS R"-(")
        graph(band=foreground name=chart x="0" y="0" width="900" height="900" series="s" series.sort="1" category="c"
              category.sort="1" values="sum(v for graph)"))-",
                                     nullptr, nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
    rfSetDBvendor(window, u"SQLite");
    rfSetDBdatabase(window, u":memory:");
    // Retrieved once before the timing, so only the grouping and the filling of the chart are
    // measured.
    require(rfRetrieve(window, nullptr, 0) == 1'000'000);
    sqlite3* database = nullptr;
    sqlite3_open(":memory:", &database);
    // Temporary storage in memory keeps the sorting for the GROUP BY off the disk.
    sqlite3_exec(database, "pragma temp_store = memory; create table t as " SALES_ROWS, nullptr, nullptr, nullptr);
    compareWithYardstick(
        state,
        [&] {
            // Drops the filled chart, so that asking for it by name below has to build it from the
            // rows again.
            rfDestroyAllGraphs(*instance->report);
            require(ZIV_GetItemCount(std::bit_cast<RFGraph>(rfGetGraphByName(*instance->report, u"chart")), 10) ==
                    1000);
        },
        [&] {
            // Without a callback SQLite still works out every group but hands the rows to nobody.
            require(sqlite3_exec(database, "select s, c, sum(v) from t group by s, c", nullptr, nullptr, nullptr) ==
                    SQLITE_OK);
        });
    sqlite3_close(database);
    rfFree(instance);
}

// The first argument is the category sort, the second whether names arrive scattered or in
// ascending order.
void appendingPoints(benchmark::State& state) {
    std::vector<std::u16string> names;
    const int64_t stride = state.range(1) ? 7919 : 1; // a prime: each name comes once
    // Starting at 100000 gives all names six digits, so their order as text is that of their
    // numbers. Scattered, i = 1 gives c107919 and i = 13 gives c102947.
    for (int64_t i = 0; i < 100'000; i++)
        names.push_back(u"c" + ShrIntegerText(100'000 + i * stride % 100'000));
    compareWithYardstick(
        state,
        [&] {
            const RFGraph graph = ZIV_CreateGraph(nullptr, nullptr, 0, 400, 300);
            // Set before the points come, so each insertion meets the sort order.
            ZIV_SetCategorySort(graph, int32_t(state.range()));
            ZIV_CreateSeries(graph, u"one", 0);
            for (const std::u16string& name : names)
                ZIV_InsertItem(graph, 1, 0, 1, name.c_str());
            // Every name is new, so each insertion must have made its own category.
            require(ZIV_GetCategoryCount(graph) == 100'000);
            ZIV_DestroyGraph(graph);
        },
        [&] {
            // The map also finds each name's place by comparing, and is built and freed within the
            // round as the graph is.
            std::map<std::u16string, double> points;
            for (const std::u16string& name : names)
                points.emplace(name, 1);
            benchmark::DoNotOptimize(points);
        });
}

} // namespace

BENCHMARK(totalsOfAMillionRows)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(appendingPoints)
    ->ArgNames({"sort", "scattered"})
    ->Args({ZIV_UNSORTED, 0})
    ->Args({ZIV_ASCENDING, 0})
    ->Args({ZIV_ASCENDING, 1})
    ->Iterations(9)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
