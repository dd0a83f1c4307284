// From the rows of a report to the series, categories and points of a chart. The rows stay in their order.
#pragma once

#include "rf/engine/rows/totals/aggregate.h"

#include <deque>
#include <string>
#include <vector>

class BGRGRAPH;
class RFGraphGob;

// What one expression of the series list brings. Names and categories stand in the order in which they first occur.
struct RFChartSeriesGroup {
    struct Point {
        int series, category; // from 0
        RFValue value;
    };
    std::vector<std::u16string> names;
    std::deque<RFValue> categories; // there may be millions
    std::deque<Point> points;       // of two for the same place the later one counts
    bool hidesRows = false;         // with other values than their points have
};

struct RFChartData {
    std::vector<RFChartSeriesGroup> groups;
    // Of the axes. Dates share an axis with dates and times. None: the object has no such list.
    RFValueType categoryType = RFValueType::none, valueType = RFValueType::none;
    bool readsDown = false; // the last category comes first, at the foot
};

// Values of `category.sort` beside those of BGRSort.
enum RFCategorySort { kLastFirst = 3, kSmallestFirst, kLargestFirst };

// The object's own properties are those of one row.
RFChartData rfGraphGobReadRows(RFInstance&, int row, const RFGraphGob&, RFRowRange rows);
// Fills an empty chart that has its settings. The data is freed bit by bit, so that the chart can use its memory. Gives
// what is not shown, if anything.
std::u16string_view rfGraphGobAddData(RFChartData, BGRGRAPH&);

// How two rows belong together for one group of series: below or above 0 when they make different points.
struct RFGraphRowOrder {
    int order = 0;
    bool seriesDiffers = false;
};
RFGraphRowOrder rfGraphCompareRows(RFInstance&, const RFGraphGob&, int group, int row, int otherRow);
