/*
 * Works out where categories stand along their axis, from their dates where these are usable. The
 * constructor turns dates into numbers of months or microseconds, takes the differences between
 * neighbours and measures each place in units of the smallest. If dates are missing, too few,
 * unordered or even, the list of places stays empty and the categories are numbered one step
 * apart. The other methods derive their answers from of().
 */
#include "rf/graph/render/category_places.h"

#include "rf/graph/model/graph.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

constexpr int64_t kDay = 24 * 3600 * int64_t(1'000'000);

int64_t momentOf(const RFDateTime& value) {
    const int64_t time = value.hasTime() ? ((value.hour * 60 + value.minute) * int64_t(60) + value.second) * 1'000'000 +
                                               value.microseconds
                                         : 0;
    return (value.hasDate() ? value.dayNumber() * kDay : 0) + time;
}

// Numbers months without a break across years: December 2023 is 24288 and January 2024 is 24289.
int64_t monthOf(const RFDateTime& value) {
    return int64_t(value.year()) * 12 + value.month;
}

// Months are equally long when each date is the first day of one, or each the last.
bool areMonths(const std::vector<RFDateTime>& dates) {
    const auto isFirst = [](const RFDateTime& date) {
        return date.hasDate() && momentOf(date) % kDay == 0 && date.day == 1;
    };
    const auto isLast = [&](const RFDateTime& date) {
        return date.hasDate() && momentOf(date) % kDay == 0 && isFirst(RFDateTime::fromDayNumber(date.dayNumber() + 1));
    };
    return std::ranges::all_of(dates, isFirst) || std::ranges::all_of(dates, isLast);
}

// The dates of all categories, or none. The last category may be that of rows without a date.
std::vector<RFDateTime> datesOf(const BGRGRAPH& graph) {
    // Only the last category may lack a date; the list is then one shorter than the categories. A
    // gap earlier on empties the list, which makes the places even.
    const int count = graph.categories.GetCount();
    std::vector<RFDateTime> dates;
    for (int position = 1; position <= count && rfIsDateTime(graph.categoryAxis.dataType()); position++)
        if (const RFValue& category = *graph.categories.GetAt(position);
            rfIsDateTime(category.type()) && !category.isNull())
            dates.push_back(category.view().dateTime);
        else if (position < count)
            return {};
    return dates;
}

} // namespace

bool zivLeadsBackInTime(const BGRGRAPH& graph) {
    if (graph.baseType() != BGRBaseType::line && graph.baseType() != BGRBaseType::area)
        return false;
    const std::vector<RFDateTime> dates = datesOf(graph);
    // Equal neighbours do not break an order, and an empty list counts as sorted.
    return !std::ranges::is_sorted(dates, {}, momentOf) && !std::ranges::is_sorted(dates, std::greater(), momentOf);
}

BGRCategoryPlaces::BGRCategoryPlaces(const BGRGRAPH& graph) : m_count(graph.GetPointCount()) {
    const std::vector<RFDateTime> dates = datesOf(graph);
    if (dates.size() < 3)
        return;
    const bool countsMonths = areMonths(dates);
    std::vector<int64_t> moments;
    for (const RFDateTime& date : dates)
        moments.push_back(countsMonths ? monthOf(date) : momentOf(date));
    std::vector<int64_t> steps;
    // Falling dates get positive steps too, so one test below serves both directions.
    const int64_t way = moments.back() > moments.front() ? 1 : -1;
    for (size_t i = 1; i < moments.size(); i++)
        steps.push_back(way * (moments[i] - moments[i - 1]));
    std::ranges::sort(steps);
    // Steps are sorted, so the first shows whether any date repeats or turns back. It also divides
    // below and must not be 0.
    if (steps.front() <= 0 || steps.front() == steps.back()) // without an order, or evenly spaced anyway
        return;
    // The 1st, 2nd and 5th of a month stand at 0, 1 and 4.
    for (const int64_t moment : moments)
        m_places.push_back(double(std::abs(moment - moments.front())) / double(steps.front()));
    // Gaps as long as a weekend are usual, and lines go across them.
    constexpr int kMuchLonger = 3;
    // Five sixths up the sorted steps is a long but still common one. Monday to Friday and the
    // next Monday give 1, 1, 1, 1, 3: index 4 picks 3, so lines cross up to 9 steps.
    m_longest = kMuchLonger * double(steps[steps.size() * 5 / 6]) / double(steps.front());
}

double BGRCategoryPlaces::of(int position) const {
    const int known = int(m_places.size());
    if (position >= 1 && position <= known)
        return m_places[size_t(position) - 1];
    // Categories beyond the known dates follow one step apart: after 0, 1 and 4, the fourth stands
    // at 5.
    return known == 0 ? position - 1 : m_places.back() + position - known;
}

double BGRCategoryPlaces::count() const {
    return m_count == 0 ? 0 : of(m_count) + 1;
}

double BGRCategoryPlaces::usualStep() const {
    // Three places at 0, 1 and 4 are 4 / 2 = 2 steps apart on the average.
    return m_count < 2 ? 1 : of(m_count) / (m_count - 1);
}
