// What layout, axes and labels want to know about the data of a chart.
#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_values.h"

#include <algorithm>

namespace {

enum class Extreme { largest, smallest, smallestNonNegative };

// Of equal values the first one.
const RFValue* extremeOf(const BGRGRAPH& graph, RFValue BGRITEM::*member, Extreme extreme) {
    const RFValue* found = nullptr;
    for (const auto& series : graph.allSeries()) {
        for (int position = 1; position <= series->GetItemCount(); position++) {
            const BGRITEM* point = series->GetItem(position);
            if (!point || (point->*member).isNull())
                continue;
            const RFValueView value = point->*member;
            if (extreme == Extreme::smallestNonNegative && value.type == RFValueType::number && value.number < 0)
                continue;
            if (!found || zivCompareValues(value, *found) == (extreme == Extreme::largest ? 1 : -1))
                found = &(point->*member);
        }
    }
    return found;
}

// The highest of the sums of what the points at one position add, and 0.
template <typename Term>
double highestStack(const BGRGRAPH& graph, Term term) {
    std::vector<double> sums(size_t(graph.GetPointCount()) + 1);
    for (const auto& series : graph.allSeries())
        for (int position = 1; position <= series->GetItemCount(); position++)
            sums[size_t(position)] += term(series->GetTerm(position));
    return std::ranges::max(sums);
}

} // namespace

int BGRGRAPH::GetPointCount() const {
    int count = categories.GetCount();
    for (const auto& series : m_series)
        count = std::max(count, series->GetItemCount());
    return count;
}

double BGRGRAPH::GetGrandTotal() const {
    double total = 0;
    for (const auto& series : m_series)
        total += series->GetTotal();
    return total;
}

const RFValue* BGRGRAPH::GetMaxValue() const {
    return extremeOf(*this, &BGRITEM::y, Extreme::largest);
}

const RFValue* BGRGRAPH::GetMinValue() const {
    return extremeOf(*this, &BGRITEM::y, Extreme::smallest);
}

const RFValue* BGRGRAPH::GetMinNonNegativeValue() const {
    return extremeOf(*this, &BGRITEM::y, Extreme::smallestNonNegative);
}

const RFValue* BGRGRAPH::GetFirstCategoryValue() const {
    return m_baseType == BGRBaseType::scatter ? extremeOf(*this, &BGRITEM::x, Extreme::smallest) : categories.GetAt(1);
}

const RFValue* BGRGRAPH::GetLastCategoryValue() const {
    return m_baseType == BGRBaseType::scatter ? extremeOf(*this, &BGRITEM::x, Extreme::largest)
                                              : categories.GetAt(categories.GetCount());
}

const RFValue* BGRGRAPH::GetMinNonNegativeX() const {
    return m_baseType == BGRBaseType::scatter ? extremeOf(*this, &BGRITEM::x, Extreme::smallestNonNegative) : nullptr;
}

const RFValue* BGRGRAPH::GetXValue(const BGRITEM& point, int position) const {
    return point.x.isNull() ? categories.GetAt(position) : &point.x;
}

double zivStackedMax(const BGRGRAPH& graph) {
    return highestStack(graph, [](double term) { return term; });
}

double zivStackedPositiveMax(const BGRGRAPH& graph) {
    return highestStack(graph, [](double term) { return std::max(term, 0.); });
}

double zivStackedNegativeMin(const BGRGRAPH& graph) {
    return 0 - highestStack(graph, [](double term) { return std::max(-term, 0.); });
}
