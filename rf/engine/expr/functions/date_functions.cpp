// Dates and times: their parts, arithmetic, and values made of parts.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/report/instance.h"
#include "runtime/text/readings.h"

#include <cmath>

using namespace rfexpr;

namespace {

// From 0, Sunday. The first day of the calendar was a Monday.
int dayOfWeek(const RFDateTime& date) {
    // Day number 0 gives 1, a Monday, and day number 6 gives 0, a Sunday.
    return int((date.dayNumber() + 1) % 7);
}

double day(RFWithDate date) {
    return date.value.day;
}
double month(RFWithDate date) {
    // Months are stored from 0, so January is 0 there and 1 in expressions.
    return date.value.month + 1;
}
double year(RFWithDate date) {
    return date.value.year();
}
// Runs from 1 for Sunday to 7 for Saturday.
double dayNumber(RFWithDate date) {
    return dayOfWeek(date.value) + 1;
}
double hour(RFWithTime time) {
    return time.value.hour;
}
double minute(RFWithTime time) {
    return time.value.minute;
}
double second(RFWithTime time) {
    return time.value.second;
}
// Negative when the second date is the earlier one.
double daysAfter(RFWithDate from, RFWithDate to) {
    return double(to.value.dayNumber() - from.value.dayNumber());
}

// Fractions of a second are ignored: 01:01:01 counts as 3661. The result is negative when the
// second time is earlier, and does not wrap around midnight.
double secondsAfter(RFWithTime from, RFWithTime to) {
    auto seconds = [](const RFDateTime& time) { return (time.hour * 60 + time.minute) * 60 + time.second; };
    return seconds(to.value) - seconds(from.value);
}

// While a report is printed, every page shows the moment at which printing began.
RFDateTime now(RFExprEvaluator& e) {
    const RFDateTime& printStart = e.context.instance.printStart;
    return printStart.isNull() ? RFDateTime::now() : printStart;
}

RFDateTime today(RFExprEvaluator& e) {
    return now(e);
}
RFDateTime timeOfDay(RFExprEvaluator& e) {
    return now(e).timeOnly();
}

RFDateTime relativeDate(RFWithDate date, double days) {
    // Far more than there are days in the calendar.
    constexpr double kMostDays = 10'000'000;
    // Written as a negation so that NaN is refused too. It also keeps the conversion to an integer
    // below within range.
    if (!(std::fabs(days) < kMostDays))
        return {};
    // The fraction of a day is cut off towards zero: 1.9 moves by 1 and -1.9 by -1.
    RFDateTime moved = RFDateTime::fromDayNumber(date.value.dayNumber() + int64_t(days));
    // A time of day is carried over only if the date had one and the moved day is still a date.
    return date.value.hasTime() && moved.hasDate() ? moved.withTimeOf(date.value) : moved;
}

// There is no next day in a time: a result outside the day is null.
RFDateTime relativeTime(RFWithTime time, double seconds) {
    constexpr int kSecondsOfDay = 24 * 60 * 60;
    double total = (time.value.hour * 60 + time.value.minute) * 60 + time.value.second + std::trunc(seconds);
    // 20 seconds after 23:59:50 makes 86410, which is not below 86400, so the result is null. NaN
    // fails this test as well.
    if (!(total >= 0 && total < kSecondsOfDay))
        return {};
    int second = int(total);
    // A total of 3725 becomes 01:02:05. Microseconds come unchanged from the given time, since
    // only whole seconds were added.
    return RFDateTime::time(second / 3600, second / 60 % 60, second % 60, time.value.microseconds);
}

RFDateTime dateOf(RFDateTime value) {
    return value.dateOnly();
}
RFDateTime timeOf(RFDateTime value) {
    return value.timeOnly();
}

RFDateTime dateOfParts(double year, double month, double day) {
    // The upper limit is highest + 1, exclusive, so that 12.9 still passes and is cut to 12. NaN
    // and values too large for an int do not pass.
    auto isWithin = [](double value, int highest) { return value >= 1 && value < highest + 1; };
    if (!isWithin(year, 9999) || !isWithin(month, 12) || !isWithin(day, 31))
        return {};
    // The ranges above let 31 April through; whether the month has that day is left to
    // checkedDate, and an empty answer becomes null.
    return RFDateTime::checkedDate(int(year), int(month), int(day)).value_or(RFDateTime());
}

// Any time already in the date is dropped first. Without a second operand the result has midnight
// as its time, instead of no time.
RFDateTime dateAndTime(RFWithDate date, std::optional<RFWithTime> time) {
    return time ? date.value.dateOnly().withTimeOf(time->value) : date.value.dateOnly().withMidnight();
}

std::u16string_view dayName(RFExprEvaluator& e, RFWithDate date) {
    // The region's day names are indexed from Sunday, like dayOfWeek().
    return e.texts.copy(e.context.instance.formats.region().days[size_t(dayOfWeek(date.value))]);
}

// The kind is a template argument so that the table can hold one plain function for each kind.
// Text is read by the region's formats, and text that cannot be read gives null.
template <ShrDateTimeKind Kind>
RFDateTime parse(RFExprEvaluator& e, std::u16string_view text) {
    return ShrDateTimeParse(text, Kind, e.context.instance.formats.region()).value_or(RFDateTime());
}

// Uses the same reading as parse(), so a text passes here exactly when the conversion of that kind
// succeeds.
template <ShrDateTimeKind Kind>
bool isOfKind(RFExprEvaluator& e, std::u16string_view text) {
    return ShrDateTimeParse(text, Kind, e.context.instance.formats.region()).has_value();
}

constexpr int kToday = 130, kRelativeDate = 129;

// The text after the function is the call that a server is given, with %1, %2 and %3 for the
// operands. The bar in "d|t" makes the time optional, matching the std::optional parameter of
// dateAndTime. Overloads after the first have no template line, which keeps the list at one entry
// for each name.
constexpr RFExprOperation kDateFunctions[] = {
    {u"DATE", 160, "s", kDate, call<parse<ShrDateTimeKind::date>>, orNull(u"RF_DateParse(%1)"), u"date( s )"},
    {u"DATE", 176, "d", kDate, call<dateOf>, u"RF_DatetimeToDate(%1)"},
    {u"DATE", 177, "nnn", kDate, call<dateOfParts>, orNull(u"RF_CheckedDate(%1, %2, %3)")},
    {u"DATE", 177, "mmm", kDate, call<dateOfParts>, orNull(u"RF_CheckedDate(%1, %2, %3)")},
    {u"DATETIME", 161, "s", kDate, call<parse<ShrDateTimeKind::dateTime>>, orNull(u"RF_DatetimeParse(%1)"),
     u"datetime( s )"},
    {u"DATETIME", 179, "d|t", kDate, call<dateAndTime>, u"(new RF_DatetimeClass(%1[,%2]))"},
    {u"DAY", 124, "d", kNumber, call<day>, orNull(u"%1.day"), u"day( d )"},
    {u"DAYNUMBER", 125, "d", kNumber, call<dayNumber>, u"RF_DayNumber(%1)", u"daynumber( d )"},
    {u"DAYSAFTER", 126, "dd", kNumber, call<daysAfter>, u"RF_DaysAfter(%1, %2)", u"daysafter( d, d )"},
    {u"HOUR", 132, "T", kNumber, call<hour>, orNull(u"%1.hour"), u"hour( t )"},
    {u"MINUTE", 133, "T", kNumber, call<minute>, orNull(u"%1.min"), u"minute( t )"},
    {u"MONTH", 128, "d", kNumber, call<month>, u"(%1.month + 1)", u"month( d )"},
    {u"SECOND", 136, "T", kNumber, call<second>, orNull(u"%1.sec"), u"second( t )"},
    {u"SECONDSAFTER", 137, "tt", kNumber, call<secondsAfter>, u"RF_SecondsAfter(%1, %2)", u"secondsafter( t, t )"},
    {u"YEAR", 131, "d", kNumber, call<year>, u"(%1.year + 1900)", u"year( d )"},
    {u"DAYNAME", 127, "d", kText, call<dayName>, u"RF_DayName(%1)", u"dayname( d )"},
    {u"ISDATE", 154, "s", kBoolean, call<isOfKind<ShrDateTimeKind::date>>, u"RF_IsDate(%1)", u"isDate( s )"},
    {u"ISTIME", 150, "s", kBoolean, call<isOfKind<ShrDateTimeKind::time>>, u"RF_IsTime(%1)", u"isTime( s )"},
    {u"NOW", 134, "", kTime, call<timeOfDay>, u"RF_Now()", u"now()"},
    {u"RELATIVEDATE", kRelativeDate, "dN", kDate, call<relativeDate>, orNull(u"RF_RelativeDate(%1, %2)"),
     u"relativedate( d, x )"},
    {u"RELATIVETIME", 135, "tN", kTime, call<relativeTime>, orNull(u"RF_RelativeTime(%1, %2)"),
     u"relativetime( t, x )"},
    {u"TIME", 162, "s", kTime, call<parse<ShrDateTimeKind::time>>, orNull(u"RF_TimeParse(%1)"), u"time( s )"},
    {u"TIME", 178, "d", kTime, call<timeOf>, orNull(u"RF_DatetimeToTime(%1)")},
    {u"TODAY", kToday, "", kDate, call<today>, u"RF_Today()", u"today()"},
};

} // namespace

// Follows the first operand through nested calls, so relativedate(relativedate(today(), 1), 2)
// counts too. The number of days is not looked at.
bool rfIsToday(const RFExprNode& node) {
    const int token = node.operation->token;
    return token == kToday || (token == kRelativeDate && rfIsToday(*node.operands[0]));
}

std::span<const RFExprOperation> rfDateFunctions() {
    return kDateFunctions;
}
