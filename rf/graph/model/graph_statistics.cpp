// What layout, axes and labels want to know about the data of a chart.
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_values.h"

#include <algorithm>
#include <cmath>

namespace {

// Numbers are compared here directly, 2 and 5 giving -1; all other pairs go to zivCompareValues.
int orderOf(const RFValueView& a, const RFValueView& b) {
    const bool areNumbers = a.type == RFValueType::number && b.type == RFValueType::number;
    return areNumbers ? (a.number > b.number) - (a.number < b.number) : zivCompareValues(a, b);
}

// In one walk. Of equal values the first one.
template <typename ValueOf>
BGRExtremes extremesOf(const BGRGRAPH& graph, ValueOf valueOf) {
    BGRExtremes found;
    RFValueView largest, smallest, smallestPositive;
    for (const auto& series : graph.allSeries()) {
        for (int position = 1; position <= series->GetItemCount(); position++) {
            const BGRITEM* point = series->GetItem(position);
            // The results point into the chart's own points and hold only as long as those stay
            // unchanged.
            const RFValue* const own = point ? valueOf(*point) : nullptr;
            if (!own || own->isNull())
                continue;
            const RFValueView value = *own;
            auto offer = [&](const RFValue*& extreme, RFValueView& best, int better) {
                // The first value is taken without a comparison, as there is no best one yet.
                // Later ones must be strictly better.
                if (!extreme || orderOf(value, best) == better) {
                    extreme = own;
                    best = value;
                }
            };
            offer(found.largest, largest, 1);
            offer(found.smallest, smallest, -1);
            // Dates and texts have no sign, so each of them may be the smallest positive value.
            if (value.type != RFValueType::number || value.number > 0)
                offer(found.smallestPositive, smallestPositive, -1);
        }
    }
    return found;
}

// The highest of the sums of what the points at one position add, and 0.
template <typename Term>
double highestStack(const BGRGRAPH& graph, Term term) {
    // Positions begin at 1, so sums[0] stays 0. That keeps the result from falling below 0 and
    // gives max, which needs at least one element, something to look at even in an empty chart.
    std::vector<double> sums(size_t(graph.GetPointCount()) + 1);
    for (const auto& series : graph.allSeries())
        for (int position = 1; position <= series->GetItemCount(); position++)
            sums[size_t(position)] += term(series->termAt(position));
    return std::ranges::max(sums);
}

} // namespace

int BGRGRAPH::GetPointCount() const {
    int count = categories.GetCount();
    for (const auto& series : m_series)
        count = std::max(count, series->GetItemCount());
    return count;
}

BGRExtremes BGRGRAPH::extremeValues() const {
    return extremesOf(*this, [](const BGRITEM& point) { return &point.y; });
}

// Points without an x of their own give a null pointer here and are passed over; their categories
// do not count.
BGRExtremes BGRGRAPH::extremeX() const {
    return extremesOf(*this, [](const BGRITEM& point) { return point.x.get(); });
}

// False for an axis of another type, true for one of numbers without points.
bool BGRGRAPH::hasWholeValues() const {
    const auto isWhole = [](const auto& point) {
        return !point || point->isNull() || std::trunc(point->y.view().number) == point->y.view().number;
    };
    return valueAxis.dataType() == RFValueType::number && std::ranges::all_of(m_series, [&](const auto& series) {
               return std::ranges::all_of(series->m_items, isWhole);
           });
}

// A point's own x goes before the category at its position. Null when there is neither.
const RFValue* BGRGRAPH::xValue(const BGRITEM& point, int position) const {
    return !point.x || point.x->isNull() ? categories.GetAt(position) : point.x.get();
}

// Negative terms count as 0: 3, -2 and 4 at one position make 7 here and -2 in
// zivStackedNegativeMin.
double zivStackedPositiveMax(const BGRGRAPH& graph) {
    return highestStack(graph, [](double term) { return std::max(term, 0.); });
}

double zivStackedNegativeMin(const BGRGRAPH& graph) {
    // Subtracting from 0 gives plain 0 for a chart without negative terms, where a minus sign
    // would give -0.
    return 0 - highestStack(graph, [](double term) { return std::max(-term, 0.); });
}
