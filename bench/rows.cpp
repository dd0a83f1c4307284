// A million rows of eight columns: filtering, sorting, and groups with totals, beside SQLite doing the same on a table
// in memory.
#include "bench/ratio.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/text/text.h"

#include <sqlite3.h>

#include <algorithm>
#include <numeric>
#include <random>

namespace {

constexpr int kRows = 1'000'000;
// These numbers serve as column numbers in the report and as parameter places in the SQLite
// insert. Their order must therefore match the addColumn calls and the "create table" text. Being
// last, `discount` is also the number of columns.
enum Column { id = 1, amount, weight, day, name, region, note, discount };

// One row in a neutral form, from which `add` fills both stores.
struct Order {
    int id;
    double amount, weight;
    RFDateTime day;
    std::u16string name, region, note;
    bool hasDiscount;
};

// Texts of 10 to 30 characters; 200 regions.
Order makeOrder(int number, std::mt19937& random) {
    auto text = [&](size_t length) {
        std::u16string text(length, u' ');
        for (char16_t& c : text)
            c = char16_t(u'a' + random() % 26);
        // The first letter is a capital, so about one name in 26 begins with A. Nine amounts in
        // ten are above 100, and the filter keeps about 35,000 of the million rows.
        text[0] = char16_t(u'A' + random() % 26);
        return text;
    };
    Order order;
    order.id = number;
    order.amount = double(random() % 100'000) / 100;
    order.weight = double(random()) / 1e6;
    // Days stop at 28, so they exist in every month.
    order.day = RFDateTime::date(2000 + int(random() % 25), 1 + int(random() % 12), 1 + int(random() % 28));
    order.name = text(10 + random() % 21);
    // The numbers run from 1000 to 1199. With four digits each, they sort as text in the same
    // order as by value.
    order.region = u"Region number " + ShrIntegerText(1000 + random() % 200);
    order.note = text(10 + random() % 21);
    order.hasDiscount = random() % 20 == 0;
    return order;
}

// The same rows in a report and in SQLite.
class Orders {
public:
    // Built at the first use and kept until the process ends. Filter, sort and memory all work on
    // this one object, so whoever changes its rows must expect the others to meet them.
    static Orders& shared() {
        static Orders orders(false);
        return orders;
    }
    // The same rows, in the order of their regions when they are retrieved.
    static Orders& byRegion() {
        static Orders orders(true);
        return orders;
    }

    // Fills the report and the database from the same list of orders. The column table has to
    // exist before addColumn, and the eight columns before the first row is added.
    explicit Orders(bool areSorted) {
        instance.isQuiet = true;
        instance.columns = std::make_unique<RFColumnTable>(instance);
        instance.names = std::make_unique<RFExprContext>(instance);
        instance.report = std::make_unique<RFRowframe>(instance);
        addColumn(u"id", RFValueType::longInteger);
        addColumn(u"amount", RFValueType::decimal);
        addColumn(u"weight", RFValueType::number);
        addColumn(u"day", RFValueType::date);
        addColumn(u"name", RFValueType::string);
        addColumn(u"region", RFValueType::string);
        addColumn(u"note", RFValueType::string);
        addColumn(u"discount", RFValueType::longInteger);

        sqlite3_open(":memory:", &database);
        run("create table orders (id integer, amount real, weight real, day text, name text, region text, note text, "
            "discount integer)");
        // SQLite's LIKE ignores the case of ASCII letters unless it is told otherwise.
        run("pragma case_sensitive_like = on");
        // One transaction around all the inserts, as SQLite would otherwise make one for each of
        // the million rows.
        run("begin");
        sqlite3_stmt* insert = prepare("insert into orders values (?, ?, ?, ?, ?, ?, ?, ?)");
        // The fixed seed gives shared() and byRegion() the same orders.
        std::mt19937 random(1);
        std::vector<Order> orders;
        for (int row = 0; row < kRows; row++)
            orders.push_back(makeOrder(row + 1, random));
        if (areSorted)
            std::stable_sort(orders.begin(), orders.end(),
                             [](const Order& a, const Order& b) { return a.region < b.region; });
        for (const Order& order : orders)
            add(order, insert);
        sqlite3_finalize(insert);
        run("commit");
        if (!areSorted)
            return;
        // Stored in the order of the regions: SQLite need not sort to group them.
        run("create table sorted (region text, id integer, amount real, weight real, day text, name text, note text, "
            "discount integer, primary key (region, id)) without rowid");
        run("insert into sorted select region, id, amount, weight, day, name, note, discount from orders");
    }

    void run(const char* sql) { sqlite3_exec(database, sql, nullptr, nullptr, nullptr); }
    // Throws with SQLite's message if the text does not compile. The caller has to finalize the
    // statement.
    sqlite3_stmt* prepare(const char* sql) {
        sqlite3_stmt* statement = nullptr;
        if (sqlite3_prepare_v2(database, sql, -1, &statement, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(database));
        return statement;
    }
    // Steps through all rows of a select.
    int count(sqlite3_stmt* statement) {
        int rows = 0;
        // A statement that has run to its end is put back to its start, so one select serves all
        // the rounds.
        sqlite3_reset(statement);
        while (sqlite3_step(statement) == SQLITE_ROW) {
            benchmark::DoNotOptimize(sqlite3_column_int64(statement, 0));
            rows++;
        }
        return rows;
    }

    RFInstance instance{rfExtensions()};
    sqlite3* database = nullptr;

private:
    void addColumn(std::u16string_view name, RFValueType type) {
        RFColumnDef& column = instance.columns->columns.emplace_back();
        column.name = name;
        column.type = type;
        column.scale = 2;
    }

    void add(const Order& order, sqlite3_stmt* insert) {
        RFDataBuffer& rows = instance.columns->primary;
        // The count before the row is added is the index of the new row, as rows count from 0
        // here.
        int row = rows.rowCount();
        rows.NewRow();
        rows.SetItem(row, id, RFValueView::ofLong(order.id));
        rows.SetItem(row, amount, RFValueView::ofDecimal(RFDecimal::fromDouble(order.amount)));
        rows.SetItem(row, weight, RFValueView::ofNumber(order.weight));
        rows.SetItem(row, day, RFValueView::ofDateTime(order.day, RFValueType::date));
        rows.SetItem(row, name, RFValueView::ofText(order.name));
        rows.SetItem(row, region, RFValueView::ofText(order.region));
        rows.SetItem(row, note, RFValueView::ofText(order.note));
        if (order.hasDiscount)
            rows.SetItem(row, discount, RFValueView::ofLong(5));

        auto bind = [&](int place, std::u16string_view text) {
            std::string utf8 = ShrToUtf8(text);
            // The UTF-8 text is gone when this lambda returns, so SQLite is told to make its own
            // copy.
            sqlite3_bind_text(insert, place, utf8.data(), int(utf8.size()), SQLITE_TRANSIENT);
        };
        sqlite3_bind_int(insert, id, order.id);
        sqlite3_bind_double(insert, amount, order.amount);
        sqlite3_bind_double(insert, weight, order.weight);
        bind(day, RFValueView::ofDateTime(order.day, RFValueType::date).asText());
        bind(name, order.name);
        bind(region, order.region);
        bind(note, order.note);
        // Bindings outlive a reset. Without the explicit null, a row without a discount would get
        // the 5 of an earlier row.
        if (order.hasDiscount)
            sqlite3_bind_int(insert, discount, 5);
        else
            sqlite3_bind_null(insert, discount);
        sqlite3_step(insert);
        // The statement must be reset before the next row can be bound to it.
        sqlite3_reset(insert);
    }
};

// Both sides apply the same condition, and the numbers of rows they keep must agree at the end.
void filter(benchmark::State& state) {
    Orders& orders = Orders::shared();
    sqlite3_stmt* select = orders.prepare("select rowid from orders where amount > 100 and name like 'A%'");
    RFRowStore& store = orders.instance.columns->rows();
    const RFRowStore::Rows asRetrieved = store.rows(RFBufferKind::primary);
    int ours = 0, theirs = 0;
    compareWithYardstick(
        state,
        [&] {
            // Puts all the rows back before each round. Otherwise the second round would filter
            // only what the first one kept.
            store.rows(RFBufferKind::filtered).clear();
            store.rows(RFBufferKind::primary) = asRetrieved;
            orders.instance.report->SetFilter(u"amount > 100 and name like 'A%'");
            orders.instance.report->ApplyFilter();
            ours = orders.instance.report->RowCount();
        },
        [&] { theirs = orders.count(select); });
    sqlite3_finalize(select);
    if (ours != theirs)
        state.SkipWithError("The two disagree.");
    // The benchmarks that follow use the same rows, so the filter does not stay behind.
    orders.instance.report->SetFilter(u"");
    orders.instance.report->ApplyFilter();
}
BENCHMARK(filter)->Unit(benchmark::kMillisecond);

void sort(benchmark::State& state) {
    Orders& orders = Orders::shared();
    // A reference into the store, so assigning to it below puts the rows back in their unsorted
    // order. Without that, later rounds would sort rows that are sorted already.
    RFRowStore::Rows& rows = orders.instance.columns->rows().rows(RFBufferKind::primary);
    const RFRowStore::Rows asRetrieved = rows;
    // 200 regions among a million rows leave about 5,000 rows to each, so the second key decides
    // most of the order.
    sqlite3_stmt* select = orders.prepare("select rowid from orders order by region, weight desc");
    orders.instance.report->SetSort(u"region A, weight D");
    compareWithYardstick(
        state,
        [&] {
            rows = asRetrieved;
            orders.instance.report->Sort();
        },
        [&] { orders.count(select); });
    sqlite3_finalize(select);
}
BENCHMARK(sort)->Unit(benchmark::kMillisecond);

// Works out three totals for each region. The rows already lie in the order of the regions on both
// sides, so the time goes into finding the groups and adding up.
void groups(benchmark::State& state) {
    Orders& orders = Orders::byRegion();
    RFInstance& instance = orders.instance;
    std::u16string message;
    auto compile = [&](std::u16string_view text) {
        return rfExprCompile(*instance.names, text, RFExprKind::any, RFExprForm::whole, message);
    };
    auto group = std::make_unique<RFGroup>(instance);
    group->breaks = {compile(u"region")};
    // The group joins the report before the totals that speak of "group 1" are compiled.
    instance.report->groups.push_back(std::move(group));
    const RFProperty totals[] = {compile(u"sum(weight for group 1)"), compile(u"avg(weight for group 1)"),
                                 compile(u"count(weight for group 1)")};
    sqlite3_stmt* select =
        orders.prepare("select region, sum(weight), avg(weight), count(weight) from sorted group by region");
    double ours = 0;
    int theirs = 0;
    compareWithYardstick(
        state,
        [&] {
            // Makes each round work the totals out again and not reuse those of the round before.
            instance.totals->markStale();
            instance.totals->rebuildGroups(RFTotals::GroupOrder::sort);
            RFExprEvaluator evaluator({instance, *instance.columns});
            // Groups are asked for by a level that counts from 0, so level 0 here is "group 1" in
            // the expressions. The totals are read at the first row of each group, which makes
            // about 600 evaluations for 200 regions.
            for (int group = 0; group < instance.totals->groupCount(0); group++) {
                evaluator.moveTo(instance.totals->group(0, group).first);
                for (const RFProperty& total : totals)
                    benchmark::DoNotOptimize(ours = evaluator.number(*total->tree));
            }
            // Up to here `ours` only took the totals. Now it becomes the number of groups, to be
            // compared with SQLite's number of rows.
            ours = instance.totals->groupCount(0);
        },
        [&] { theirs = orders.count(select); });
    sqlite3_finalize(select);
    if (ours != theirs)
        state.SkipWithError("The two disagree.");
    // The library may call this function several times, and each call adds its own group to the
    // same report.
    instance.report->groups.clear();
}
BENCHMARK(groups)->Unit(benchmark::kMillisecond);

// Bytes for each item beyond those of the values themselves.
void memory(benchmark::State& state) {
    Orders& orders = Orders::shared();
    RFDataBuffer& rows = orders.instance.columns->primary;
    // Nothing is timed here. The loop is there because the library expects one, and the result is
    // the counter below.
    for (auto _ : state)
        benchmark::DoNotOptimize(rows.rowCount());
    double own = 0;
    for (int row = 0; row < rows.rowCount(); row++) {
        for (int column = 1; column <= discount; column++) {
            RFValueView item = rows.item(row, column);
            // A null has no value to subtract, though it still counts among the items in the
            // divisor below.
            if (item.isNull())
                continue;
            switch (item.type) {
            case RFValueType::string:
                // Two bytes for each character: a name of 12 letters counts as 24.
                own += double(item.text.size() * sizeof(char16_t));
                break;
            case RFValueType::decimal:
                own += sizeof(RFDecimal);
                break;
            case RFValueType::number:
                own += sizeof(double);
                break;
            case RFValueType::date:
                own += sizeof(RFDateTime);
                break;
            default:
                own += sizeof(int32_t);
            }
        }
    }
    // The store's own bytes and one pointer for each row.
    double all = double(orders.instance.columns->rows().bytesUsed()) + double(rows.rowCount()) * sizeof(RFRow*);
    // Spread over eight million items. If the store took 200 million bytes and the values 160
    // million, this would be 5.
    state.counters["bytes_beyond_value"] = (all - own) / (double(kRows) * int(discount));
}
BENCHMARK(memory)->Iterations(1);

} // namespace

BENCHMARK_MAIN();
