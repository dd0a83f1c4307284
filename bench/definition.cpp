// How long people wait for a definition: compiling it, beside cutting the same text into tokens; one question and one
// change in a report of many objects, beside the same in a report of few.
#include "bench/ratio.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/storage/image/image.h"
#include "runtime/text/text.h"

#include <benchmark/benchmark.h>

#include <cstdlib>

namespace {

std::u16string number(int value) {
    return ShrIntegerText(value);
}

// A grid as a painter writes it: 60 columns with their headings, the rest computed fields.
std::u16string makeDefinition(int columns, int objects) {
    // Bands and table come first, then the objects in three stretches: one column object per table
    // column, one heading for each, and computed fields up to the number asked for.
    std::u16string text = u"release 25;\r\nrowframe(units=0 timer_interval=0 color=1073741824 processing=1 "
                          u"print.margin.left=110 print.margin.right=110 grid.lines=1 )\r\n"
                          u"header(height=76 color=\"536870912\" )\r\nsummary(height=0 color=\"536870912\" )\r\n"
                          u"footer(height=0 color=\"536870912\" )\r\ndetail(height=84 color=\"536870912\" )\r\ntable(";
    for (int i = 1; i <= columns; ++i)
        text += u"column=(type=char(40) update=yes updatewhereclause=yes name=column_" + number(i) +
                u" dbname=\"sales.column_" + number(i) + u"\" )\r\n ";
    text += u"retrieve=\"SELECT * FROM sales\" update=\"sales\" updatewhere=1 updatekeyinplace=no )\r\n";
    constexpr std::u16string_view kFont = u"font.face=\"Tahoma\" font.height=\"-10\" font.weight=\"400\" "
                                          u"font.family=\"2\" font.pitch=\"2\" font.charset=\"0\" "
                                          u"background.mode=\"1\" background.color=\"536870912\" )\r\n";
    // Whatever the branch, an object's text is left open; kFont ends with the closing parenthesis
    // and is appended to each.
    for (int i = 0; i < objects; ++i) {
        // Every object takes 311 units: 297 of width and a gap of 14. Object 0 starts at 14,
        // object 1 at 325, and so on in a single row to the right.
        std::u16string place = u" x=\"" + number(14 + i * 311) + u"\" y=\"8\" height=\"76\" width=\"297\" ";
        // Wraps round the table's columns, counted from 1. With 60 columns, i = 60 is the heading
        // of column 1, and i = 125 becomes compute_125 over column_6.
        int column = i % columns + 1;
        if (i < columns)
            text += u"column(band=detail id=" + number(column) + u" alignment=\"0\" tabsequence=" +
                    number(i * 10 + 10) + u" border=\"0\" color=\"33554432\"" + place +
                    u"format=\"[general]\" html.valueishtml=\"0\" name=column_" + number(column) +
                    u" visible=\"1\" edit.limit=40 edit.case=any edit.focusrectangle=no edit.autoselect=yes "
                    u"edit.autohscroll=yes ";
        else if (i < 2 * columns)
            text += u"text(band=header alignment=\"2\" text=\"Column " + number(column) +
                    u"\" border=\"0\" color=\"33554432\"" + place + u"html.valueishtml=\"0\" name=column_" +
                    number(column) + u"_t visible=\"1\" ";
        else
            text += u"compute(band=detail alignment=\"0\" expression=\"column_" + number(column) +
                    u" + 'x'\" border=\"0\" color=\"33554432\"" + place +
                    u"format=\"[GENERAL]\" html.valueishtml=\"0\" name=compute_" + number(i) + u" visible=\"1\" ";
        text += kFont;
    }
    return text;
}

// Ends the program with the compiler's message if the text does not compile, so callers may use
// the result without checking for null.
std::unique_ptr<RFInstance> compile(const std::u16string& text) {
    std::u16string error;
    auto instance = rfCompile(text, error);
    if (instance)
        return instance;
    std::fprintf(stderr, "%s\n", ShrToUtf8(error).c_str());
    std::exit(1);
}

// peek names the class of the next token and next takes it, so the loop stops at the end class, at
// once for an empty text. Adding up the lengths gives the work a result that must be computed.
void scan(const std::u16string& text) {
    ShrTokenizer scanner(text);
    size_t characters = 0;
    for (ShrTokenClass next; (next = scanner.peek()) != ShrTokenClass::end;)
        characters += scanner.next(next)->size();
    benchmark::DoNotOptimize(characters);
}

void compileBesideScanning(benchmark::State& state) {
    // 200 objects over 60 columns are 60 columns, 60 headings and 80 computed fields.
    std::u16string text = makeDefinition(60, 200);
    compareWithYardstick(
        state, [&] { benchmark::DoNotOptimize(compile(text)); }, [&] { scan(text); });
}
BENCHMARK(compileBesideScanning);

// The same request a thousand times, in a report of many objects and in one of few.
void compareSizes(benchmark::State& state, auto request) {
    // The large report has 3880 computed fields besides its columns and headings, the small one
    // none. Both are compiled outside the timed part. A request may name only objects found in
    // both.
    auto large = compile(makeDefinition(60, 4000));
    auto small = compile(makeDefinition(60, 120));
    auto repeat = [&](RFInstance& instance) {
        for (int i = 0; i < 1000; ++i)
            request(instance);
    };
    compareWithYardstick(
        state, [&] { repeat(*large); }, [&] { repeat(*small); });
}

void describeInLargeReport(benchmark::State& state) {
    // column_30_t is a heading, number 89 counted from 0, so it exists in the report of 120
    // objects too.
    compareSizes(state, [](RFInstance& instance) {
        benchmark::DoNotOptimize(rfInstanceDescribe(instance, u"column_30_t.font.weight"));
    });
}
BENCHMARK(describeInLargeReport);

void modifyInLargeReport(benchmark::State& state) {
    // Only the first call changes the colour; all later ones set the value it already has, so the
    // reports stay the same size and shape throughout.
    compareSizes(state, [](RFInstance& instance) {
        benchmark::DoNotOptimize(rfInstanceModify(instance, u"column_30_t.color=255"));
    });
}
BENCHMARK(modifyInLargeReport);

void loadImage(benchmark::State& state) {
    const std::u16string text = makeDefinition(60, 200);
    std::u16string error;
    // The image is made once, before timing, from the very text that the yardstick compiles.
    const std::string image = rfImageSaveReport(*rfCompile(text, error)).value();
    compareWithYardstick(
        state,
        [&] {
            // Without this check an image that fails to load would be timed as a very quick load.
            if (!rfImageLoadReport(rfExtensions(), image, nullptr))
                std::abort();
        },
        [&] { rfCompile(text, error); });
}
BENCHMARK(loadImage)->Iterations(200);

} // namespace

BENCHMARK_MAIN();
