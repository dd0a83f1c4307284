// Axes of dates and times. They go in steps of a unit of the calendar or of the clock.
#include "rf/graph/render/scale/axis_scale.h"

#include <algorithm>
#include <cmath>

namespace {

// Microseconds since the first day of the calendar; on an axis of times, since midnight.
using Moment = int64_t;

constexpr Moment kSecond = 1'000'000, kMinute = 60 * kSecond, kHour = 60 * kMinute, kDay = 24 * kHour;
constexpr int64_t kMonthsOfCalendar = 12 * 10'000;
constexpr int kMostDivisions = 32'767; // a round-to that asks for more is left aside

struct Step {
    BGRUnit unit;
    int64_t count;
};

// The length of a unit, and how many of it make the next larger one. Years and months differ in length.
struct UnitFacts {
    Moment length;
    int64_t cycle;
};

// The rows stand in the order of BGRUnit. Years and days have no cycle: a remainder by it would
// divide by 0, so only the smaller units and months may use it.
UnitFacts factsOf(BGRUnit unit) {
    constexpr CVRowsBy<BGRUnit, UnitFacts> kUnits({{},
                                                   {365 * kDay, 0},
                                                   {30 * kDay, 12},
                                                   {kDay, 0},
                                                   {kHour, 24},
                                                   {kMinute, 60},
                                                   {kSecond, 60},
                                                   {1, kSecond},
                                                   {},
                                                   {}});
    return kUnits[unit];
}

Moment lastMoment() {
    return (RFDateTime::date(9999, 12, 31).dayNumber() + 1) * kDay - 1;
}

// Moments beyond the calendar give its last day.
RFDateTime dateOf(Moment moment) {
    return RFDateTime::fromDayNumber(std::min(moment, lastMoment()) / kDay);
}

// Counts months from year 0, with January as 0, so that startOfMonth can take the number apart
// again: 24290 is 2024 * 12 + 2, March 2024.
int64_t monthOf(Moment moment) {
    const RFDateTime date = dateOf(moment);
    return int64_t(date.year()) * 12 + date.month;
}

Moment startOfMonth(int64_t month) {
    // The moment after the last one is larger than what any axis holds. This ends the loop over
    // the ticks, and gives the last December its full length.
    if (month >= kMonthsOfCalendar)
        return lastMoment() + 1;
    return RFDateTime::date(int(month / 12), int(month % 12) + 1, 1).dayNumber() * kDay;
}

int64_t roundedUp(int64_t number, int64_t unit) {
    return (number + unit - 1) / unit * unit;
}

// Rounds up to the next multiple of the step within its cycle, such as the hours of a day, or else to the next cycle.
int64_t roundedUpInCycle(int64_t number, int64_t step, int64_t cycle) {
    // Hour 22 in steps of 5 would round up to 25, but stops at 24, where the next day begins. A
    // number at the start of a cycle stays.
    return number - number % cycle + std::min(roundedUp(number % cycle, step), cycle);
}

struct Rung {
    int64_t above, step;
};

// Takes the first rung that the span exceeds, so a ladder must go from the largest to the
// smallest. Below the last rung the step is 1.
int64_t climb(int64_t span, std::initializer_list<Rung> ladder) {
    const auto rung = std::ranges::find_if(ladder, [&](const Rung& candidate) { return span > candidate.above; });
    return rung == ladder.end() ? 1 : rung->step;
}

// A span of 30 has the power 10 and the lead 3, which gives a step of 0.5 * 10 = 5. Small spans
// would get fractions, so the result is at least 1.
int64_t decimalStep(int64_t span) {
    const double power = std::pow(10, std::trunc(std::log10(double(std::max<int64_t>(span, 1)))));
    const double lead = double(span) / power;
    return std::max<int64_t>(1, int64_t(power * (lead > 8 ? 2 : lead > 4 ? 1 : lead > 1.6 ? 0.5 : 0.2)));
}

// Goes from the largest unit to the smallest and takes the first that the span is long enough for.
// 365 days count as 12 months and get steps of 2 months; 12 hours get steps of 2 hours. An axis of
// dates stops at days, as it has nothing finer to show.
Step automaticStep(Moment first, Moment last, RFValueType type) {
    using enum BGRUnit;
    const int64_t dayCount = last / kDay - first / kDay, secondCount = last / kSecond - first / kSecond;
    if (dayCount >= 1462)
        return {years, decimalStep((dayCount - dayCount / 365 % 4 - 1) / 365 + 1)};
    if (dayCount >= 123)
        return {months, climb(1 + int64_t(double(dayCount - 1) / 30.5), {{32, 6}, {16, 4}, {8, 2}})};
    if (dayCount >= 5 || type == RFValueType::date)
        return {days, climb(dayCount, {{56, 14}, {28, 7}, {16, 4}, {8, 2}})};
    if (secondCount > 14'400)
        return {hours, climb((secondCount - 1) / 3600 + 1, {{48, 12}, {32, 6}, {16, 4}, {8, 2}})};
    if (secondCount > 240)
        return {minutes, climb((secondCount - 1) / 60 + 1, {{160, 30}, {40, 10}, {16, 5}, {8, 2}})};
    if (secondCount > 4)
        return {seconds, climb(secondCount, {{160, 30}, {40, 10}, {16, 5}, {8, 2}})};
    return {microseconds, decimalStep(last - first)};
}

// The constructor does the work, and its order matters: the start and the end are settled first,
// the step is chosen from their span, align() then moves them to whole steps, and only then can
// ticks be placed, since their shares depend on the final range. Afterwards the scale only answers
// placeOf().
class DateScale final : public BGRAxisScale {
public:
    DateScale(BGRAXIS& axis, const RFValue& lowest, const RFValue& highest, bool isAutomatic)
        : m_type(axis.dataType()), m_first(momentOf(lowest.view().dateTime)),
          m_last(momentOf(highest.view().dateTime)) {
        // Readings of one afternoon would have too little of an axis that begins at midnight.
        const bool beginsNearFirst =
            isAutomatic && m_last > m_first && m_last - (m_first - m_first % kDay) > 4 * (m_last - m_first);
        // From 13:00 to 16:00 it is 16 hours since midnight, more than 4 * 3, so such an axis
        // stays near its data. Others go back to midnight.
        if (isAutomatic && !beginsNearFirst)
            m_first -= m_first % kDay;
        // A single moment has no span to divide, so the axis gets 12 hours or half a year.
        if (m_last <= m_first)
            m_last = m_type == RFValueType::time ? m_first + 12 * kHour : monthsLater(m_first, 6);
        m_step = stepOf(axis);
        // With steps of 30 minutes, 13:40 goes back to 13:30. The remainder is taken within the
        // cycle first, so steps of 7 minutes count from the full hour and give 13:35. Days and
        // longer units are left to align().
        if (const auto [length, cycle] = factsOf(m_step.unit); beginsNearFirst && m_step.unit > BGRUnit::days)
            m_first -= m_first % (cycle * length) % (m_step.count * length);
        align();
        for (int steps = 0; after(steps) <= m_last; steps++)
            ticks.push_back({valueOf(after(steps)), shareOfMoment(after(steps)), steps});
        const int wanted = int16_t(axis.majorDivisions);
        divisions = wanted > 0 ? wanted : int(ticks.size()) - 1;
        if (axis.autoScale) {
            axis.minimumDateTime = valueOf(m_first);
            // An axis of times may end at 24:00, which valueOf would turn into 00:00, so the last
            // microsecond of the day is written instead.
            axis.maximumDateTime = valueOf(m_type == RFValueType::time ? std::min(m_last, kDay - 1) : m_last);
        }
    }

    std::optional<double> placeOf(const RFValueView& value) const override {
        // What is no date or time, or is null, lies at the start of the axis.
        if (!rfIsDateTime(value.type) || value.isNull())
            return 0;
        return shareOfMoment(momentOf(value.dateTime));
    }

private:
    double shareOfMoment(Moment moment) const {
        const double span = measured(m_last);
        return span > 0 ? measured(moment) / span : 0;
    }

    // On an axis of times the date is dropped, and on one of dates the time, so that values that
    // differ only there fall together.
    Moment momentOf(const RFDateTime& value) const {
        const bool hasDate = value.hasDate() && m_type != RFValueType::time;
        const bool hasTime = value.hasTime() && m_type != RFValueType::date;
        return (hasDate ? value.dayNumber() * kDay : 0) +
               (hasTime ? value.hour * kHour + value.minute * kMinute + value.second * kSecond + value.microseconds
                        : 0);
    }

    RFValue valueOf(Moment moment) const {
        moment = std::min(moment, lastMoment());
        const RFDateTime time = RFDateTime::time(int(moment / kHour % 24), int(moment / kMinute % 60),
                                                 int(moment / kSecond % 60), int(moment % kSecond));
        return RFValueView::ofDateTime(m_type == RFValueType::time   ? time
                                       : m_type == RFValueType::date ? dateOf(moment)
                                                                     : dateOf(moment).withTimeOf(time),
                                       m_type);
    }

    // A day that the month lacks becomes its last.
    static Moment monthsLater(Moment moment, int64_t months) {
        const int64_t month = monthOf(moment);
        // 31 August and 6 months would run into March, so the smaller second moment wins: the last
        // day of February, at the same time of day.
        return std::min(startOfMonth(month + months) + moment - startOfMonth(month),
                        startOfMonth(month + months + 1) - kDay + moment % kDay);
    }

    Step stepOf(const BGRAXIS& axis) const {
        const BGRUnit unit = axis.roundToUnit();
        if (unit >= BGRUnit::years && unit <= BGRUnit::microseconds && axis.roundTo >= 1) {
            const auto length = double(factsOf(unit).length), count = std::trunc(axis.roundTo);
            // The product is taken in doubles, as a huge round-to would overflow whole numbers.
            // Steps of 1 second over 10 days would make 864000 divisions, so the automatic step is
            // used instead.
            if (count * length <= double(lastMoment()) && double(m_last - m_first) / (count * length) <= kMostDivisions)
                return {unit, int64_t(count)};
        }
        return automaticStep(m_first, m_last, m_type);
    }

    // 0 tells the callers that the unit has a fixed length and needs no calendar.
    int monthsInUnit() const { return m_step.unit == BGRUnit::years ? 12 : m_step.unit == BGRUnit::months; }

    void align() {
        const auto [length, cycle] = factsOf(m_step.unit);
        const int64_t count = m_step.count;
        if (monthsInUnit() > 0) {
            // A range that goes past the first moment of its last month needs that month too, so
            // the end is one further.
            const int64_t month = monthOf(m_first), end = monthOf(m_last) + (m_last > startOfMonth(monthOf(m_last)));
            const bool isYears = m_step.unit == BGRUnit::years;
            const int64_t start = month - (isYears ? month % 12 : month % 12 % count);
            m_first = startOfMonth(start);
            // Years are counted from the first one: from 2001 to the middle of 2008 in steps of 2,
            // the end is January 2009. Months are counted within their year, so the steps begin
            // anew each January.
            m_last = startOfMonth(isYears ? start + roundedUp(end - start, 12 * count)
                                          : roundedUpInCycle(end, count, cycle));
        } else if (m_step.unit == BGRUnit::days) {
            m_first -= m_first % kDay;
            m_last = m_first + roundedUp(m_last - m_first, count * kDay);
        } else {
            // The end is first rounded up to a whole unit, then to a step: 16:10 in steps of 30
            // minutes becomes 16:30. The start is already settled by the constructor.
            m_last = roundedUpInCycle(roundedUp(m_last, length) / length, count, cycle) * length;
        }
        m_last = std::min(m_last, lastMoment());
    }

    // Counts from the start each time. Months go through the calendar, so ticks fall on the first
    // of a month whatever its length.
    Moment after(int64_t steps) const {
        const int64_t units = steps * m_step.count;
        return monthsInUnit() > 0 ? startOfMonth(monthOf(m_first) + units * monthsInUnit())
                                  : m_first + units * factsOf(m_step.unit).length;
    }

    // From the minimum on. Months are all equally long on an axis that counts them.
    double measured(Moment moment) const {
        if (m_step.unit == BGRUnit::years)
            return double((moment - m_first) / kDay);
        if (m_step.unit != BGRUnit::months)
            return double(moment - m_first);
        // Whole months count 1 each, and days are a part of their own month: from 1 March to 16
        // April it is 1 + 15 / 30 = 1.5.
        const int64_t month = monthOf(moment);
        const Moment start = startOfMonth(month);
        return double(month - monthOf(m_first)) +
               double((moment - start) / kDay) / double((startOfMonth(month + 1) - start) / kDay);
    }

    // Must stay ahead of the moments: members are set in the order of their declaration, and
    // momentOf() reads the type while it sets them.
    const RFValueType m_type;
    Moment m_first, m_last;
    Step m_step = {BGRUnit::days, 1};
};

bool isDateTime(const RFValue* value) {
    return value && rfIsDateTime(value->type()) && !value->isNull();
}

} // namespace

// A range given by hand counts only if both of its ends are there; otherwise the data decide.
// Without either, the axis gets no ticks.
std::unique_ptr<BGRAxisScale> zivScaleDateTimes(BGRAXIS& axis, const RFValue* lowest, const RFValue* highest) {
    if (!axis.autoScale && isDateTime(&axis.minimumDateTime) && isDateTime(&axis.maximumDateTime))
        return std::make_unique<DateScale>(axis, axis.minimumDateTime, axis.maximumDateTime, false);
    if (!isDateTime(lowest) || !isDateTime(highest))
        return std::make_unique<BGRAxisScale>();
    return std::make_unique<DateScale>(axis, *lowest, *highest, true);
}
