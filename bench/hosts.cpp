// What hosts pay for the interfaces: an item through its slot next to its export, and all rows as one array next to
// reading them item by item.
#include "ratio.h"

#include "include/rowframe/interfaces.h"
#include "include/rowframe/paths.h"
#include "runtime/text/text.h"

namespace {

// Also the count that dataAsOneArray expects in the array, so the filled report and that check
// move together.
constexpr int kRows = 100'000;
// Keep this even: the loops step by two and also touch column + 1, so 7 would make them reach for
// a column 8 that the definition lacks.
constexpr int16_t kColumns = 8; // texts and numbers in turn

// Puts the definition together as text, compiles it and fills the window through the exports. Rows
// and columns count from 1 here. Each row is inserted before its items are set, because the
// setters address it by number.
RFWindow filledReport() {
    std::u16string definition = u"release 25; rowframe() table(";
    for (int column = 1; column <= kColumns; ++column)
        definition += (column % 2 ? u"column=(type=char(20) name=c" : u"column=(type=number name=c") +
                      ShrIntegerText(column) + u" dbname=\"c\") ";
    RFInstance* instance = rfCompile((definition + u")").c_str(), nullptr, nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
    for (int row = 1; row <= kRows; ++row) {
        rfInsertRow(window, 0);
        const double number = row;
        for (int16_t column = 1; column <= kColumns; column += 2) {
            // The longest text, "customer 100000", has 15 characters, so it fits both the char(20)
            // column and the 32-unit buffer in readAll.
            rfSetItemString(window, row, column, (u"customer " + ShrIntegerText(row)).c_str());
            rfSetItemDouble(window, row, int16_t(column + 1), &number);
        }
    }
    return window;
}

// The static is filled on the first call and then shared by both benchmarks. They call this before
// they start comparing, which keeps the filling out of the measured work.
RFWindow window() {
    static const RFWindow filled = filledReport();
    return filled;
}

// One walk serves both routes, so the order of rows and columns is the same and only the calls
// differ. The text buffer holds 32 units, the size that each reader passes on; change them
// together.
void readAll(auto readText, auto readNumber) {
    char16_t text[32];
    double number;
    for (int row = 1; row <= kRows; ++row) {
        for (int16_t column = 1; column <= kColumns; column += 2) {
            readText(row, column, text);
            readNumber(row, int16_t(column + 1), &number);
        }
    }
}

void readByExports() {
    readAll([report = window()](int row, int16_t column,
                                char16_t* text) { rfGetItemString(report, row, column, text, 32, 0, 0); },
            [report = window()](int row, int16_t column, double* number) {
                rfGetItemDouble(report, row, column, number, 0, 0);
            });
}

void itemsThroughSlots(benchmark::State& state) {
    ICV_RF_SemanticFunctions* methods = CreateSemanticFunctions();
    RFInstance* instance = rfGetProgram(window());
    int32_t result;
    const auto text = [&](int row, int16_t column, char16_t* to) {
        methods->slots->GetItemText(methods, instance, row, column, to, 32, 0, 0, &result);
    };
    const auto number = [&](int row, int16_t column, double* to) {
        methods->slots->GetItemDouble(methods, instance, row, column, to, 0, 0, &result);
    };
    compareWithYardstick(
        state, [&] { readAll(text, number); }, readByExports);
}

void dataAsOneArray(benchmark::State& state) {
    // The arguments go by position: the object, the name of the property, then a flag.
    RFHostValue arguments[] = {
        {.pointer = rfCreateObjectStorage(window(), nullptr, nullptr), .form = RF_FORM_POINTER, .type = RF_TYPE_OBJECT},
        {.text = u"Data", .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
        {.integer = 1, .form = RF_FORM_SHORT, .type = RF_TYPE_BOOLEAN},
    };
    RFCall call{.arguments = arguments, .count = 3};
    const auto read = [&] {
        // The count is read before rfEndCall, since the array belongs to the result of the call. A
        // failure marks the benchmark as failed, and the call is still ended.
        if (!rfGetProperty(&call) || call.result.array->count != kRows)
            state.SkipWithError("the rows did not come");
        rfEndCall(&call);
    };
    compareWithYardstick(state, read, readByExports);
    // Comes after the last read, as every read uses the storage held in the first argument.
    rfDestroyObjectStorage(&call);
}

BENCHMARK(itemsThroughSlots)->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK(dataAsOneArray)->Iterations(10)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
