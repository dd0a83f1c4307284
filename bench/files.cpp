// Rows into files and back, next to the least that the same work takes.
#include "include/rowframe/files.h"
#include "bench/ratio.h"
#include "platform/files.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/saveas/facade.h"
#include "runtime/export/sheet_cell.h"
#include "runtime/text/text.h"

#include <charconv>
#include <sqlite3.h>
#include <stdexcept>
#include <unistd.h>
#include <xlsxwriter.h>

namespace {

// Makes a million sales rows in a temporary SQLite database, retrieves them into an instance and
// times how long it takes to write them as CSV or a workbook and to import them again. Rows pass
// from databaseFile through retrieved into an RFInstance, and salesOf then copies them into plain
// structs for the hand-written writers. Those copies are made before timing, so the yardstick does
// no lookups in the instance. The CSV benchmark ends by comparing both files, so csvByHand has to
// follow the exact text that rfSaveReportAs produces.
constexpr int kRows = 1'000'000, kWorkbookRows = 200'000;

// Throws in any build, unlike assert, which disappears with NDEBUG. Work that failed thus stops
// the run instead of passing as a fast round.
void expect(bool isSo) {
    if (!isSo)
        throw std::runtime_error("the work was not done");
}

// The static is filled on the first call and lives until the program ends, so all benchmarks read
// one database and its file stays in place while instances retrieve from it.
const CVTempFile& databaseFile() {
    static const CVTempFile file = [] {
        CVTempFile made;
        sqlite3* database = nullptr;
        sqlite3_open(made.path().c_str(), &database);
        // Row 1 becomes customer 1, 'City of 1', amount 0.37, price 1.25, day 2000-01-02 and
        // moment 2000-01-01 00:01:00. Prices end in .25, which a double holds exactly.
        const std::string fill =
            "create table sales as with recursive n(i) as (select 1 union all select i + 1 from n where i < " +
            std::to_string(kRows) +
            ") select i id, i % 5000 customer, 'Customer number ' || (i % 5000) name, 'City of ' || (i % 300) city, "
            "i * 0.37 amount, (i % 10000) + 0.25 price, date('2000-01-01', (i % 9000) || ' days') day, "
            "datetime('2000-01-01', (i % 900000) || ' minutes') moment from n";
        expect(sqlite3_exec(database, fill.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK);
        sqlite3_close(database);
        return made;
    }();
    return file;
}

// The row count goes into the definition's text as the SELECT's limit. With 0 the result is an
// empty instance with the same columns, which the import benchmark uses as its target.
std::unique_ptr<RFInstance> retrieved(int rows) {
    std::u16string error;
    auto instance = rfCompile(uR"(release 25; table(
        column=(type=long name=id dbname="id") column=(type=long name=customer dbname="customer")
        column=(type=char(40) name=name dbname="name") column=(type=char(40) name=city dbname="city")
        column=(type=number name=amount dbname="amount") column=(type=decimal(2) name=price dbname="price")
        column=(type=date name=day dbname="day") column=(type=datetime name=moment dbname="moment")
        retrieve="select * from sales limit )" +
                                  ShrIntegerText(rows) + u"\")",
                              error);
    instance->report->table->connection.login = {u"SQLite", u"", u"", u"", databaseFile().name(), u"", u"", u""};
    expect(instance->report->Retrieve() == rows);
    return instance;
}

// Text is already UTF-8 here, the price is whole cents and both dates are also kept as cell
// numbers, so the timed writers have no conversion left to do.
struct Sale {
    int id, customer;
    std::string name, city;
    double amount;
    int cents;
    RFDateTime day, moment;
    double daySerial, momentSerial;
};

std::vector<Sale> salesOf(const RFInstance& instance) {
    std::vector<Sale> sales;
    // Rows count from 0 but columns from 1, in the order of the definition.
    for (int row = 0; row < instance.columns->primary.rowCount(); ++row) {
        const auto item = [&](int column) { return instance.columns->primary.item(row, column); };
        // The cast to int cuts off instead of rounding. That loses nothing because the prices are
        // quarters: 1.25 * 100 is exactly 125.
        sales.push_back({item(1).longInteger, item(2).longInteger, ShrToUtf8(item(3).text), ShrToUtf8(item(4).text),
                         item(5).number, int(item(6).asNumber() * 100), item(7).dateTime, item(8).dateTime,
                         ShrCellNumberOf(item(7))->value, ShrCellNumberOf(item(8))->value});
    }
    return sales;
}

// Formats rows into one buffer of 128 KB plus 256 bytes and writes it out whenever fewer than 256
// bytes are left. The lambdas share the moving pointer out.
void csvByHand(const std::vector<Sale>& sales, const std::string& path) {
    std::FILE* const file = std::fopen(path.c_str(), "wb");
    std::vector<char> piece((1 << 17) + 256);
    char *out = piece.data(), *const end = out + piece.size();
    // to_chars returns the place behind the last digit; the separator goes there and out moves
    // past it.
    const auto number = [&](int value, char behind) { *(out = std::to_chars(out, end, value).ptr) = behind, ++out; };
    // Puts down a zero but steps over it only below ten, otherwise the number overwrites it: 7
    // gives 07, 12 gives 12.
    const auto two = [&](int value, char behind) { *out = '0', out += value < 10, number(value, behind); };
    // Copies without quoting or a bounds check. The names and cities hold no comma, quote or line
    // break, and a row stays well below the 256 spare bytes.
    const auto text = [&](const std::string& value) { out += value.copy(out, value.size()), *out++ = ','; };
    const auto date = [&](const RFDateTime& at, char behind) {
        // Months count from 0, so January needs the + 1.
        number(at.year(), '-'), two(at.month + 1, '-'), two(at.day, behind);
    };
    for (const Sale& sale : sales) {
        number(sale.id, ','), number(sale.customer, ','), text(sale.name), text(sale.city);
        // Without a precision, fixed gives the shortest digits that read back as the same double,
        // and no exponent.
        out = std::to_chars(out, end, sale.amount, std::chars_format::fixed).ptr, *out++ = ',';
        number(sale.cents / 100, '.'), two(sale.cents % 100, ','), date(sale.day, ','), date(sale.moment, ' ');
        two(sale.moment.hour, ':'), two(sale.moment.minute, ':'), two(sale.moment.second, '\r'), *out++ = '\n';
        // The last row forces out what remains. exchange sets out back to the start and returns
        // its old place, from which the length follows.
        if (end - out < 256 || &sale == &sales.back())
            std::fwrite(piece.data(), 1, size_t(std::exchange(out, piece.data()) - piece.data()), file);
    }
    // fflush hands the rest to the system and fsync waits for the disk, so that wait is part of
    // the time. fsync needs the open descriptor and so comes before fclose.
    expect(std::fflush(file) == 0 && fsync(fileno(file)) == 0 && std::fclose(file) == 0);
}

void xlsxByHand(const std::vector<Sale>& sales, const std::string& path) {
    // In this mode the library keeps only the current row in memory, so cells must be written row
    // by row in ascending order, as the loop does.
    lxw_workbook_options options = {.constant_memory = LXW_TRUE};
    lxw_workbook* const book = workbook_new_opt(path.c_str(), &options);
    lxw_worksheet* const sheet = workbook_add_worksheet(book, nullptr);
    lxw_format *const day = workbook_add_format(book), *const moment = workbook_add_format(book);
    format_set_num_format(day, "yyyy-mm-dd");
    format_set_num_format(moment, "yyyy-mm-dd hh:mm:ss");
    for (lxw_row_t row = 0; row < sales.size(); ++row) {
        const Sale& sale = sales[row];
        worksheet_write_number(sheet, row, 0, sale.id, nullptr);
        worksheet_write_number(sheet, row, 1, sale.customer, nullptr);
        worksheet_write_string(sheet, row, 2, sale.name.c_str(), nullptr);
        worksheet_write_string(sheet, row, 3, sale.city.c_str(), nullptr);
        worksheet_write_number(sheet, row, 4, sale.amount, nullptr);
        // Dividing by 100.0 keeps the fraction: 125 becomes 1.25, where integer division would
        // give 1.
        worksheet_write_number(sheet, row, 5, sale.cents / 100.0, nullptr);
        worksheet_write_number(sheet, row, 6, sale.daySerial, day);
        worksheet_write_number(sheet, row, 7, sale.momentSerial, moment);
    }
    expect(workbook_close(book) == LXW_NO_ERROR);
}

void save(RFInstance& instance, const CVTempFile& file, int format) {
    expect(rfSaveReportAs(*instance.report, {.file = file.name(), .format = format, .encoding = ShrEncoding::utf8}) >
           0);
}

void MillionRowsToCsv(benchmark::State& state) {
    const auto instance = retrieved(kRows);
    const std::vector<Sale> sales = salesOf(*instance);
    const CVTempFile ours, theirs;
    compareWithYardstick(
        state, [&] { save(*instance, ours, RF_SAVE_CSV); }, [&] { csvByHand(sales, theirs.path()); });
    // Compared once, after the timing. Equal contents show that both sides did the same work.
    expect(cvReadFile(ours.name()) == cvReadFile(theirs.name()));
}

void MillionRowsFromCsv(benchmark::State& state) {
    const CVTempFile file;
    // The retrieved instance is a temporary and is gone at the end of this statement, before the
    // timing begins.
    save(*retrieved(kRows), file, RF_SAVE_CSV);
    // The request holds a pointer into this string, so it must outlive every import.
    std::u16string name = file.name();
    RFImportRequest request = {name.data(), RF_IMPORT_FILE | RF_IMPORT_CSV};
    // Each import goes into a fresh empty instance, whose compiling and query for no rows count in
    // the time. The yardstick gets the same million rows straight from the database.
    compareWithYardstick(
        state, [&] { expect(retrieved(0)->report->Import(&request) == kRows); }, [&] { retrieved(kRows); });
}

void RowsToXlsx(benchmark::State& state) {
    const auto instance = retrieved(kWorkbookRows);
    const std::vector<Sale> sales = salesOf(*instance);
    const CVTempFile file;
    compareWithYardstick(
        state, [&] { save(*instance, file, RF_SAVE_XLSX); }, [&] { xlsxByHand(sales, file.path()); });
}

BENCHMARK(MillionRowsToCsv)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(MillionRowsFromCsv)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(RowsToXlsx)->Iterations(3)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
