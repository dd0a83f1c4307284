// A column of amounts as "#,##0.00", next to std::to_chars writing the same numbers with two digits behind the point.
#include "runtime/format/display_format.h"

#include <benchmark/benchmark.h>
#include <charconv>
#include <random>

namespace {

// Formats the same 4096 amounts over and over, once through a prepared ShrDisplayFormat and once
// with to_chars. The amounts are made on the first call from a fixed seed, as whole cents between
// -5,000,000.00 and 5,000,000.00. The two benchmarks run separately and are compared by their
// items per second.
const std::vector<double>& amounts() {
    static const std::vector<double> values = [] {
        std::mt19937_64 random(1);
        std::uniform_int_distribution<int64_t> cents(-500'000'000, 500'000'000);
        std::vector<double> made(4096);
        for (double& value : made)
            value = double(cents(random)) / 100;
        return made;
    }();
    return values;
}

void formatAmounts(benchmark::State& state) {
    auto format = ShrDisplayFormat::prepare(u"#,##0.00", RFValueType::number, ShrRegion());
    // Kept across all values, so the string's storage can be used again.
    std::u16string text;
    for (auto _ : state) {
        for (double value : amounts()) {
            format->format(RFValueView::ofNumber(value), text);
            benchmark::DoNotOptimize(text.data());
        }
    }
    state.SetItemsProcessed(int64_t(state.iterations() * amounts().size()));
}
BENCHMARK(formatAmounts);

void bareToChars(benchmark::State& state) {
    // The longest amount, -5000000.00, takes 11 characters, far below 64.
    char text[64];
    for (auto _ : state) {
        for (double value : amounts()) {
            std::to_chars(text, std::end(text), value, std::chars_format::fixed, 2);
            benchmark::DoNotOptimize(text);
        }
    }
    state.SetItemsProcessed(int64_t(state.iterations() * amounts().size()));
}
BENCHMARK(bareToChars);

} // namespace

BENCHMARK_MAIN();
