// Draws nothing but a red corner, and writes down what it is asked.
#include "include/rowframe/graph_records.h"

#include <sstream>
#include <string>

namespace {

// Shared by all entries: it collects the calls until takeCalls fetches them, and its address
// doubles as the session and chart handle.
std::ostringstream theCalls;

// Reads up to the terminating zero, so the text must not be null. Each unit is cut to a char,
// which keeps ASCII intact.
std::string shown(const char16_t* text) {
    const std::u16string_view view(text);
    return "'" + std::string(view.begin(), view.end()) + "'";
}
// Tells only whether a font was passed, since an address would differ from run to run. Being no
// template, this overload wins over the one for numbers.
const char* shown(const RFGraphFont* font) {
    return font ? "font" : "none";
}
// The plus promotes small integers to int, so an alpha of type uint8_t is written as 255 and not
// as a single character. Floats stay floats.
auto shown(auto number) {
    return +number;
}

// Writes one line for each call: the name, then each argument after a space, in the form that its
// overload of shown gives. The result serves as a non-null handle for entries that must return a
// chart.
void* record(const char* name, auto... arguments) {
    // Three significant digits keep rounding noise out of the expected texts: 0.33333 becomes
    // 0.333, and 1234.5 becomes 1.23e+03. Integers are not affected.
    theCalls.precision(3);
    theCalls << name;
    ((theCalls << " " << shown(arguments)), ...);
    theCalls << "\n";
    return &theCalls;
}

} // namespace

// C linkage keeps the plain name for a lookup by text, and default visibility exports it even
// where the build hides symbols.
#define ENTRY extern "C" __attribute__((visibility("default")))

// Hands over the calls and empties the record, so that the next fetch brings only what came after
// this one. The string crosses the module border, so both sides need the same C++ library.
ENTRY void takeCalls(std::string& calls) {
    calls = theCalls.str();
    theCalls.str({});
}

ENTRY void* VOR3EVUZIV_CreateSession() {
    return &theCalls;
}

ENTRY void* VOR3EVUZIV_CreatePieChart(void*, int series) {
    return record("CreatePieChart", series);
}

// The marked pixel shows where the chart was placed: with a canvas 100 wide, x 3 and y 2 give
// index 203. The corner has to lie within the canvas.
ENTRY void VOR3EVUZIV_ShowChart(void*, const RFCanvas* canvas, int x, int y, int width, int height) {
    canvas->pixels[y * canvas->width + x] = 0xFFFF0000;
    record("ShowChart", x, y, width, height);
}

// Returns the point itself as series and point, so a caller can check which coordinates arrived.
// The call leaves no line in the record.
ENTRY int VOR3EVUZIV_GetClickedObject(void*, int x, int y, int, int, int, int, int* series, int* point) {
    *series = x;
    *point = y;
    return 2;
}

ENTRY void VOR3EVUZIV_DestroyChart(void*) {
    record("DestroyChart");
}

ENTRY void VOR3EVUZIV_SetView(void*, float elevation, float rotation, float perspective) {
    record("SetView", elevation, rotation, perspective);
}

ENTRY void VOR3EVUZIV_SetBkColor(void*, uint32_t color) {
    record("SetBkColor", color);
}

ENTRY void VOR3EVUZIV_CreatePieChartSeries(void*, int series, int points, float radius, int depth, int step) {
    record("CreatePieChartSeries", series, points, radius, depth, step);
}

// Unlike the slices and points made by the macros below, this one records its colors and its font
// too.
ENTRY void VOR3EVUZIV_CreatePieSlice(void*, int series, int point, float start, float end, int dx, int dy,
                                     uint32_t color, uint8_t alpha, const char16_t* label, const RFGraphFont* font,
                                     uint32_t textColor, uint32_t background) {
    record("CreatePieSlice", series, point, start, end, dx, dy, color, alpha, label, font, textColor, background);
}

ENTRY void VOR3EVUZIV_CreateLineChartSeries(void*, int series, int points, float depth) {
    record("CreateLineChartSeries", series, points, depth);
}

// The name is joined from the type, so CHART(Bar) defines VOR3EVUZIV_CreateBarChart and records
// BarChart. The two unnamed integers are accepted but left out of the record.
#define CHART(Type)                                                                                                    \
    ENTRY void* VOR3EVUZIV_Create##Type##Chart(void*, int series, float a, float b, float c, float d, float e,         \
                                               float f, float g, int, float h, float i, int points, int divisions,     \
                                               int) {                                                                  \
        return record(#Type "Chart", series, a, b, c, d, e, f, g, h, i, points, divisions);                            \
    }
// Used for columns, bars and areas. Lines have their own function above, as their series takes no
// overlay flag.
#define SERIES(Type)                                                                                                   \
    ENTRY void VOR3EVUZIV_Create##Type##ChartSeries(void*, int series, int points, float depth, int isOverlay) {       \
        record(#Type "Series", series, points, depth, isOverlay);                                                      \
    }
// For shapes with an extent besides their position. Color, font and the last integer are taken to
// match the signature and do not appear in the record.
#define SOLID(Type)                                                                                                    \
    ENTRY void VOR3EVUZIV_Create##Type(void*, int series, int point, float x, float y, float extent, uint32_t,         \
                                       uint8_t alpha, const char16_t* label, const RFGraphFont*, int) {                \
        record(#Type, series, point, x, y, extent, alpha, label);                                                      \
    }
// Like SOLID, but without the extent, for areas and lines.
#define POINT(Type)                                                                                                    \
    ENTRY void VOR3EVUZIV_Create##Type(void*, int series, int point, float x, float y, uint32_t, uint8_t alpha,        \
                                       const char16_t* label, const RFGraphFont*, int) {                               \
        record(#Type, series, point, x, y, alpha, label);                                                              \
    }
// Defines two functions for an axis: AXIS(Values) gives one that records ValuesTic and one that
// records ValuesTitle. Fonts and colors are dropped, and the texts must not be null.
#define AXIS(Axis)                                                                                                     \
    ENTRY void VOR3EVUZIV_CreateCartesianChart##Axis##Tic(void*, int index, const char16_t* label, const RFGraphFont*, \
                                                          uint32_t, uint32_t, const char16_t* full) {                  \
        record(#Axis "Tic", index, label, full);                                                                       \
    }                                                                                                                  \
    ENTRY void VOR3EVUZIV_CreateCartesianChart##Axis##AxisTitle(void*, const char16_t* title, const RFGraphFont*,      \
                                                                uint32_t, uint32_t) {                                  \
        record(#Axis "Title", title);                                                                                  \
    }

// clang-format off
CHART(Column) SERIES(Column) SOLID(Column)
CHART(Bar) SERIES(Bar) SOLID(Bar)
CHART(Area) SERIES(Area) POINT(Area)
CHART(Line) POINT(Line)
AXIS(Series) AXIS(Category) AXIS(Values)
