// A million rows of eight columns as JSON and back, next to RapidJSON alone.
#include "bench/ratio.h"
#include "include/rowframe/engine.h"
#include "rf/api/assembly.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <charconv>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>
#include <stdexcept>

namespace {

using Utf16 = rapidjson::UTF16<char16_t>;
constexpr int kRows = 1'000'000;

// Throws instead of using assert, so the checks also hold in builds with NDEBUG.
void expect(bool isSo) {
    if (!isSo)
        throw std::runtime_error("the work was not done");
}

// The price is kept as whole cents, so that writeByHand can print its two decimals from integers
// without rounding. The order of the fields matters: sales() fills them by position.
struct Sale {
    int id, customer;
    std::u16string name, city;
    double amount;
    int cents;
    RFDateTime day, moment;
};

// Made once and shared by the reports and the handwritten JSON, which must agree value for value.
// Everything follows from the number i: 5001 gives customer 1, "City of 201" and 500125 cents, a
// price of 5001.25.
const std::vector<Sale>& sales() {
    static const std::vector<Sale> all = [] {
        std::vector<Sale> made;
        for (int i = 1; i <= kRows; ++i) {
            const RFDateTime day = RFDateTime::fromDayNumber(730'000 + i % 9000);
            made.push_back({i, i % 5000, u"Customer number " + ShrIntegerText(i % 5000),
                            u"City of " + ShrIntegerText(i % 300), i * 0.37, i % 10000 * 100 + 25, day,
                            day.withTimeOf(RFDateTime::time(i % 24, i % 60, i % 59))});
        }
        return made;
    }();
    return all;
}

// A compiled report of eight columns with its JSON interface, filled from the first sales. The
// count may be 0, for an import target, but not above kRows, since it indexes sales().
struct Report {
    explicit Report(int rows) {
        RFDataBuffer& buffer = instance->columns->primary;
        // Values go straight into the primary buffer, where rows count from 0 but columns from 1,
        // hence the increment before each use. The list must keep the column order of the
        // definition below.
        for (int row = 0; row < rows; ++row) {
            const Sale& sale = sales()[size_t(row)];
            int column = 0;
            for (const RFValueView& value :
                 {RFValueView::ofLong(sale.id), RFValueView::ofLong(sale.customer), RFValueView::ofText(sale.name),
                  RFValueView::ofText(sale.city), RFValueView::ofNumber(sale.amount),
                  RFValueView::ofNumber(sale.cents / 100.0), RFValueView::ofDateTime(sale.day, RFValueType::date),
                  RFValueView::ofDateTime(sale.moment)})
                buffer.PutItem(row, ++column, value);
        }
    }
    // Runs before the members are destroyed, so the interface goes while the instance it was
    // created from still exists.
    ~Report() { json->slots->DeleteThis(json); }

    std::u16string error;
    // The order of the members matters: error must exist before rfCompile gets it, and the
    // instance before the interface is created from it. All three are ready when the constructor
    // body runs.
    std::unique_ptr<RFInstance> instance = rfCompile(uR"(release 25; table(
        column=(type=long name=id dbname="id") column=(type=long name=customer dbname="customer")
        column=(type=char(40) name=name dbname="name") column=(type=char(40) name=city dbname="city")
        column=(type=number name=amount dbname="amount") column=(type=decimal(2) name=price dbname="price")
        column=(type=date name=day dbname="day") column=(type=datetime name=moment dbname="moment")))",
                                                     error);
    IRowframeEx* json = static_cast<IRowframeEx*>(CreateRowframeInterface(instance.get(), RF_EXTENDED_INTERFACE));
};

// Must give the very text that ExportJson16 gives, which MillionRowsToJson checks; a change to a
// key, the column order or a number format here breaks that check.
void writeByHand(rapidjson::GenericStringBuffer<Utf16>& text) {
    rapidjson::Writer<rapidjson::GenericStringBuffer<Utf16>, Utf16, Utf16> out(text);
    const auto key = [&](std::u16string_view name) { out.Key(name.data(), unsigned(name.size())); };
    const auto string = [&](std::u16string_view value) { out.String(value.data(), unsigned(value.size())); };
    // std::to_chars writes only char, so digits are made here and widened into units, which the
    // writer then takes as a raw number.
    char digits[32];
    char16_t units[32];
    const auto number = [&](char* end) {
        out.RawValue(units, size_t(std::copy(digits, end, units) - units), rapidjson::kNumberType);
    };
    out.StartArray();
    for (const Sale& sale : sales()) {
        out.StartObject();
        key(u"id"), out.Int(sale.id);
        key(u"customer"), out.Int(sale.customer);
        key(u"name"), string(sale.name);
        key(u"city"), string(sale.city);
        // Fifteen significant digits drop the rounding noise of i * 0.37: sale 3 is written as
        // 1.11 whatever its last bits are.
        key(u"amount"),
            number(std::to_chars(digits, std::end(digits), sale.amount, std::chars_format::general, 15).ptr);
        // For 500125 cents this writes 5001, a point, then 2 and 5. Leading zeros among the
        // decimals survive, as each digit is taken by itself.
        char* end = std::to_chars(digits, digits + 16, sale.cents / 100).ptr;
        *end++ = '.', *end++ = char('0' + sale.cents / 10 % 10), *end++ = char('0' + sale.cents % 10);
        key(u"price"), number(end);
        // The units are reused for the moment, which works because the writer copies each string
        // into its buffer at once.
        key(u"day"), string({units, rfWriteDateTime(units, sale.day)});
        key(u"moment"), string({units, rfWriteDateTime(units, sale.moment)});
        out.EndObject();
    }
    out.EndArray();
}

// Every value is copied out as it stands: dates stay texts.
void readByHand(const char16_t* text) {
    rapidjson::GenericDocument<Utf16> document;
    // Checked first, since GetArray may only be called on a document that really holds an array.
    expect(!document.Parse(text).HasParseError());
    std::vector<double> numbers;
    std::u16string texts;
    for (const auto& row : document.GetArray()) {
        for (const auto& member : row.GetObject()) {
            if (member.value.IsString())
                texts.append(member.value.GetString(), member.value.GetStringLength());
            else
                numbers.push_back(member.value.GetDouble());
        }
    }
    // Each row has four numbers (id, customer, amount, price); the names and both dates arrive as
    // strings.
    expect(numbers.size() == 4 * size_t(kRows) && !texts.empty());
}

// Compares both texts once before measuring, so that the two sides are known to do the same work.
// The inner block frees the handwritten text before the comparison starts.
void MillionRowsToJson(benchmark::State& state) {
    const Report report(kRows);
    {
        rapidjson::GenericStringBuffer<Utf16> text;
        writeByHand(text);
        expect(std::u16string_view(text.GetString()) == report.json->slots->ExportJson16(report.json));
    }
    compareWithYardstick(
        state, [&] { expect(report.json->slots->ExportJson16(report.json)); },
        [] {
            rapidjson::GenericStringBuffer<Utf16> text;
            writeByHand(text);
            benchmark::DoNotOptimize(text.GetString());
        });
}

// The text is exported once, outside the measured work, and source stays alive while it is used.
// Both import functions take the same arguments and return the number of rows, so only the pointer
// differs between the two benchmarks.
void importAll(benchmark::State& state, bool isByName) {
    const Report source(kRows), target(0);
    const char16_t* text = source.json->slots->ExportJson16(source.json);
    const auto import = isByName ? target.json->slots->ImportJsonChecked8 : target.json->slots->ImportJson14;
    compareWithYardstick(
        state,
        [&] {
            expect(import(target.json, text) == kRows);
            // Without this, rows would pile up in the target from pass to pass.
            target.instance->report->resetRows();
        },
        [&] { readByHand(text); });
}

void MillionRowsByPosition(benchmark::State& state) {
    importAll(state, false);
}

void MillionRowsByName(benchmark::State& state) {
    importAll(state, true);
}

// The yardstick is the same row of a small report.
void OneRowOfAMillion(benchmark::State& state) {
    // Row 10 is the last row of the small report and exists in both, so the same sale is exported
    // and only the size of the report differs.
    const Report large(kRows), small(10);
    const auto often = [](const Report& report) {
        return [&] {
            // One export is too short to time well, so each pass repeats it. Dereferencing the
            // text checks that it is not empty.
            for (int time = 0; time < 10'000; ++time)
                expect(*report.json->slots->ExportJsonText2(report.json, 10));
        };
    };
    compareWithYardstick(state, often(large), often(small));
}

BENCHMARK(MillionRowsToJson)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(MillionRowsByPosition)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(MillionRowsByName)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(OneRowOfAMillion)->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
