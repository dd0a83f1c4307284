// Rows to and from real servers, next to the same work done with nothing but ODBC.
#include "bench/bare_connection.h"
#include "bench/ratio.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "tests/support/test_database.h"

#include <benchmark/benchmark.h>
#include <stdexcept>

namespace {

// Has to equal the rows that Bench makes, ten digits to the power of five, because `retrieve`
// checks against it.
constexpr int kRows = 100'000;
constexpr int kChangedRows = 20'000;
constexpr size_t kLongText = 2'000'000;

// Throws, so a round that failed ends the run and is not counted as a fast one.
void expect(bool isSo) {
    if (!isSo)
        throw std::runtime_error("the work was not done");
}

struct Bench {
    explicit Bench(TestDatabaseKind kind) : database(kind) {
        // Five copies of the ten digits are joined, one for each decimal place of the id, which
        // gives 1 to 100,000 once each. The digits 3, 2, 1, 0 and 0 make id 124, "Customer number
        // 1" and the amount 1.11.
        database.run(
            u"create table n (i integer); insert into n values (0), (1), (2), (3), (4), (5), (6), (7), (8), (9);"
            u"create table sales (id integer primary key, name varchar(40), amount double precision);"
            u"insert into sales select 1 + a.i + 10 * b.i + 100 * c.i + 1000 * d.i + 10000 * e.i, "
            u"concat('Customer number ', c.i), a.i * 0.37 from n a, n b, n c, n d, n e;"
            u"create table notes (id integer primary key, body " +
            std::u16string(kind == TestDatabaseKind::mariaDb ? u"longtext" : u"text") + u")");
    }
    // Compiles a table definition and points it at this bench's database. The report uses that
    // login, so it must not outlive the bench.
    std::unique_ptr<RFInstance> report(std::u16string_view table) const {
        std::u16string error;
        auto instance = rfCompile(u"release 25; table(" + std::u16string(table) + u")", error);
        expect(instance != nullptr);
        instance->report->table->connection.login = database.login();
        return instance;
    }
    // The condition follows the table's name directly, so it has to be empty or begin with a
    // space.
    std::unique_ptr<RFInstance> sales(std::u16string_view condition) const {
        return report(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(40) name=name "
                      u"dbname=\"name\" update=yes) column=(type=number name=amount dbname=\"amount\" update=yes) "
                      u"update=\"sales\" retrieve=\"select id, name, amount from sales" +
                      std::u16string(condition) + u"\"");
    }
    TestDatabase database;
};

template <TestDatabaseKind Kind>
void retrieve(benchmark::State& state) {
    const Bench bench(Kind);
    const auto instance = bench.sales(u"");
    struct Sale {
        SQLINTEGER id;
        std::string name;
        double amount;
    };
    std::vector<Sale> sales;
    compareWithYardstick(
        state, [&] { expect(instance->report->Retrieve() == kRows); },
        [&] {
            // Each round starts with an empty list and a connection of its own, so connecting is
            // part of the yardstick's time.
            sales.clear();
            Bare bare(Kind);
            bare.prepare("select id, name, amount from sales");
            Bare::check(SQLExecute(bare.statement));
            char name[256];
            SQLLEN length = 0;
            // One Sale is filled again for each row and copied into the list before the next
            // fetch. The loop also ends when a fetch fails, which the check of the size below then
            // shows.
            for (Sale sale; SQL_SUCCEEDED(SQLFetch(bare.statement)); sales.push_back(sale)) {
                SQLGetData(bare.statement, 1, SQL_C_SLONG, &sale.id, 0, nullptr);
                SQLGetData(bare.statement, 2, SQL_C_CHAR, name, sizeof name, &length);
                // The driver reports how many bytes it wrote. The names are at most 40 characters
                // and not null here, so the buffer holds them whole.
                sale.name.assign(name, size_t(length));
                SQLGetData(bare.statement, 3, SQL_C_DOUBLE, &sale.amount, 0, nullptr);
            }
            expect(sales.size() == kRows);
        });
}

template <TestDatabaseKind Kind>
void update(benchmark::State& state) {
    const Bench bench(Kind);
    const auto instance = bench.sales(u" where id <= " + ShrIntegerText(kChangedRows) + u" order by id");
    // The rows are retrieved once, outside the timing. Each round then changes the same 20,000.
    expect(instance->report->Retrieve() == kChangedRows);
    int round = 0;
    compareWithYardstick(
        state,
        [&] {
            // The round's number is part of every name, so no row gets the text it already has.
            const std::u16string name = u"Changed " + ShrIntegerText(++round) + u" ";
            for (int row = 0; row < kChangedRows; ++row)
                instance->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(name + ShrIntegerText(row)));
            expect(instance->report->Update(true) == 0);
        },
        [&] {
            Bare bare(Kind);
            bare.prepare("update sales set name = ? where id = ?");
            char name[40];
            SQLINTEGER id = 0;
            SQLLEN length = SQL_NTS;
            // Binding passes addresses, and each SQLExecute reads what is there at that moment.
            // Both variables must therefore live as long as the statement is used. SQL_NTS has the
            // length taken from the closing zero.
            SQLBindParameter(bare.statement, 1, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_VARCHAR, 40, 0, name, 40, &length);
            SQLBindParameter(bare.statement, 2, SQL_PARAM_INPUT, SQL_C_SLONG, SQL_INTEGER, 0, 0, &id, 0, nullptr);
            // The loop variable is the bound parameter itself, so counting it up moves the
            // statement to the next row.
            for (id = 1; id <= kChangedRows; ++id) {
                snprintf(name, sizeof name, "changed %d", id);
                Bare::check(SQLExecute(bare.statement));
            }
            // All the changes are committed together, once, and within the measured time.
            bare.commit();
        });
}

template <TestDatabaseKind Kind>
void insert(benchmark::State& state) {
    Bench bench(Kind);
    compareWithYardstick(
        state,
        [&] {
            // The ids 0 to 19,999 come again in each round and would meet the primary key. Both
            // sides empty the table within their time.
            bench.database.run(u"delete from notes");
            // A new report for each round, so its rows start at 0 and all of them are new.
            const auto instance =
                bench.report(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=char(9) "
                             u"name=body dbname=\"body\" update=yes) update=\"notes\" "
                             u"retrieve=\"select id, body from notes\"");
            for (int row = 0; row < kChangedRows; ++row) {
                instance->report->InsertRow(0);
                instance->columns->primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(row));
                instance->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"new"));
            }
            expect(instance->report->Update(true) == 0);
        },
        [&] {
            bench.database.run(u"delete from notes");
            Bare bare(Kind);
            // The text is part of the statement, and only the id is sent for each row.
            bare.prepare("insert into notes values (?, 'new')");
            SQLINTEGER id = 0;
            SQLBindParameter(bare.statement, 1, SQL_PARAM_INPUT, SQL_C_SLONG, SQL_INTEGER, 0, 0, &id, 0, nullptr);
            for (; id < kChangedRows; ++id)
                Bare::check(SQLExecute(bare.statement));
            bare.commit();
        });
}

// One long text among many rows, next to the same letters spread over all of them.
template <TestDatabaseKind Kind>
void insertLongText(benchmark::State& state) {
    Bench bench(Kind);
    // Makes 500 notes in one of two shapes. With kLongText row 250 gets all 2,000,000 letters and
    // the others one each. With a smaller length every row gets that length.
    const auto reportOf = [&](size_t longest) {
        auto instance =
            bench.report(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=char(1) "
                         u"name=body dbname=\"body\" update=yes) update=\"notes\" "
                         u"retrieve=\"select id, body from notes\"");
        constexpr int kNotes = 500;
        for (int row = 0; row < kNotes; ++row) {
            instance->report->InsertRow(0);
            instance->columns->primary.SetItemKeepOriginal(row, 1, RFValueView::ofLong(row));
            const size_t length = longest < kLongText ? longest : row == kNotes / 2 ? longest : 1;
            instance->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(std::u16string(length, u'x')));
        }
        return instance;
    };
    // 2,000,000 / 500 is 4,000 letters for each row, so both reports carry the same amount but for
    // 499 letters.
    const auto oneLong = reportOf(kLongText), allEqual = reportOf(kLongText / 500);
    const auto save = [&](const RFInstance& instance) {
        bench.database.run(u"delete from notes");
        // The same two reports are saved in every round, so they count on Update(false) leaving
        // their rows still to be inserted. The count of 500 after each delete checks that.
        expect(instance.report->Update(false) == 0 && bench.database.query(u"select count(*) from notes") == "500\n");
    };
    compareWithYardstick(
        state, [&] { save(*oneLong); }, [&] { save(*allEqual); });
}

// Registers a template for both servers under readable names, such as "retrieve/PostgreSQL". The
// last line has no semicolon, as the place of use brings it.
#define SERVERS(Work)                                                                                                  \
    BENCHMARK(Work<TestDatabaseKind::postgres>)                                                                        \
        ->Name(#Work "/PostgreSQL")                                                                                    \
        ->Iterations(5)                                                                                                \
        ->Unit(benchmark::kMillisecond);                                                                               \
    BENCHMARK(Work<TestDatabaseKind::mariaDb>)->Name(#Work "/MariaDB")->Iterations(5)->Unit(benchmark::kMillisecond)
SERVERS(retrieve);
SERVERS(update);
SERVERS(insert);
SERVERS(insertLongText);

} // namespace

BENCHMARK_MAIN();
