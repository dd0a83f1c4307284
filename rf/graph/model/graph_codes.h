// The closed sets of a chart's settings, in the numbers that hosts pass. Hosts may store any other number as well, so
// whoever reads a setting has an answer for those. The `graph(` statement counts some of them in another way
// (report/chart_settings.cpp).
#pragma once

#include "platform/rows_by.h"
#include "runtime/reason.h"

#include <cstdint>

enum class BGRGraphType : int32_t {
    area = 0,
    bar = 1,
    bar3D = 2,
    solidBar = 3,
    stackedBar = 4,
    solidStackedBar = 5,
    column = 6,
    column3D = 7,
    solidColumn = 8,
    stackedColumn = 9,
    solidStackedColumn = 10,
    line = 11,
    pie = 12,
    scatter = 13,
    pie3D = 14,
    area3D = 15,
    line3D = 16,
};
inline constexpr int kGraphTypeCount = cvValueCount<BGRGraphType>();

enum class BGRBaseType : int32_t { area = 0, bar = 1, column = 6, line = 11, pie = 12, scatter = 13 };
enum class BGRAxisKind : int32_t { series = 0, category = 1, value = 2 };
enum class BGRSort : int32_t { unsorted = 0, ascending = 1, descending = 2 };
enum class BGRLegendPlace : int32_t { none = 0, left = 1, right = 2, top = 3, bottom = 4 };
enum class BGRLineStyle : int32_t { solid = 0, dash = 1, dot = 2, dashDot = 3, dashDotDot = 4, none = 5 };
enum class BGRTick : int32_t { none = 0, inside = 1, outside = 2, straddle = 3 };
enum class BGRScale : int32_t { linear = 0, log10 = 1, logE = 2 };
enum class BGRValueKind : int32_t { actual = 0, cumulative = 1, percentage = 2, cumulativePercentage = 3 };
enum class BGRAlignment : int32_t { left = 0, centre = 1, right = 2 };
enum class BGRVerticalAlignment : int32_t { top = 0, bottom = 1, baseline = 2 };
enum class BGRSampleData { none, test, oneSeries, threeSeries };
enum class BGRReset : uint32_t { all = 0, series = 1, categories = 2, points = 3 };

enum class BGRUnit : int32_t {
    automatic = 0,
    years = 1,
    months = 2,
    days = 3,
    hours = 4,
    minutes = 5,
    seconds = 6,
    microseconds = 7,
    numbers = 8,
    texts = 9,
};

// The texts of a chart. Hosts may also say 0 for the legend.
enum class BGRText : int32_t {
    title = 1,
    seriesTitle = 2,
    categoryTitle = 3,
    valueTitle = 4,
    seriesLabels = 5,
    categoryLabels = 6,
    valueLabels = 7,
    legend = 8,
    pieLabels = 9,
};
inline constexpr BGRText kGraphTexts[] = {BGRText::title,       BGRText::seriesTitle,  BGRText::categoryTitle,
                                          BGRText::valueTitle,  BGRText::seriesLabels, BGRText::categoryLabels,
                                          BGRText::valueLabels, BGRText::legend,       BGRText::pieLabels};

constexpr BGRText zivTitleOf(BGRAxisKind axis) {
    return BGRText(int(BGRText::seriesTitle) + int(axis));
}
constexpr BGRText zivLabelsOf(BGRAxisKind axis) {
    return BGRText(int(BGRText::seriesLabels) + int(axis));
}

// What lies under a click.
enum class BGRObjectKind : int32_t {
    graph = 0,
    series = 1,
    point = 2,
    category = 3,
    title = 4,
    seriesTitle = 5,
    categoryTitle = 6,
    valueTitle = 7,
    legend = 8,
    seriesAxis = 9,
    categoryAxis = 10,
    valueAxis = 11,
    pieLabels = 12, // only as a part
};

// Symbols are 0 for none, 1 to 13, or kAsSeries. Line types hold a BGRLineStyle in their low byte and the width
// above.
inline constexpr int kAsSeries = 88; // of a point: the symbol or line type of its series
inline constexpr int kUnknownCode = 99;

// What operations answer, besides numbers of series and points and other refusals below 0.
inline constexpr int kGraphDone = 0;
inline constexpr int kGraphUnchanged = 1; // or: taken, but brought into its range
inline constexpr int kGraphRefused = -1;

// The same with its reason.
inline int zivRefuse(std::u16string_view reason) {
    ShrNoteReason(reason);
    return kGraphRefused;
}
