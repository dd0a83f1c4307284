/*
 * Builds, checks, splits and compares dates and times in a fixed record. A missing date or time is
 * marked by a special year or hour, and a value may have either part, both or none. Whole values
 * are put together from date() and time() through withTimeOf(), which drops the zone, so a zone
 * has to be set last. Calendar arithmetic goes through std::chrono, whose days count from 1970 and
 * are shifted to count from 0001-01-01.
 */
#include "runtime/value/datetime.h"

#include <chrono>
#include <ctime>

namespace {

constexpr int64_t kDaysTo1970 = 719162; // from 0001-01-01
constexpr int kYearBase = 1900;
// The zone byte is 128 plus the quarters of an hour ahead of Greenwich; 0 means no zone. One hour
// ahead is 3600 / 900 = 4, stored as 132.
constexpr int kZoneOfGreenwich = 128, kQuarter = 15 * 60;

std::chrono::sys_days toSystemDays(int64_t dayNumber) {
    return std::chrono::sys_days(std::chrono::days(dayNumber - kDaysTo1970));
}

} // namespace

// Takes the numbers unchecked and narrows them to the fields; checkedDate is for numbers that may
// be wrong. The month is stored from 0 on, so March becomes 2.
RFDateTime RFDateTime::date(int year, int month1To12, int day) {
    RFDateTime value;
    value.yearSince1900 = int16_t(year - kYearBase);
    value.month = uint8_t(month1To12 - 1);
    value.day = uint8_t(day);
    return value;
}

RFDateTime RFDateTime::time(int hour, int minute, int second, int microseconds) {
    RFDateTime value;
    value.hour = uint8_t(hour);
    value.minute = uint8_t(minute);
    value.second = uint8_t(second);
    value.microseconds = microseconds;
    return value;
}

RFDateTime RFDateTime::dateTime(int year, int month1To12, int day, int hour, int minute, int second, int microseconds) {
    return date(year, month1To12, day).withTimeOf(time(hour, minute, second, microseconds));
}

std::optional<RFDateTime> RFDateTime::checkedDate(int year, int month1To12, int day) {
    std::chrono::year_month_day candidate{std::chrono::year(year), std::chrono::month(unsigned(month1To12)),
                                          std::chrono::day(unsigned(day))};
    // ok() knows the lengths of months and the leap years: 2024-02-29 is a date, 2023-02-29 is
    // none.
    if (year < 1 || year > 9999 || month1To12 < 1 || day < 1 || !candidate.ok())
        return std::nullopt;
    return date(year, month1To12, day);
}

std::optional<RFDateTime> RFDateTime::checkedTime(int hour, int minute, int second, int microseconds) {
    auto isWithin = [](int value, int limit) { return value >= 0 && value < limit; };
    if (!isWithin(hour, 24) || !isWithin(minute, 60) || !isWithin(second, 60) || !isWithin(microseconds, 1'000'000))
        return std::nullopt;
    return time(hour, minute, second, microseconds);
}

RFDateTime RFDateTime::now() {
    auto sinceEpoch = std::chrono::system_clock::now().time_since_epoch();
    // Rounded down, so that the microseconds left over are never negative.
    auto seconds = std::chrono::floor<std::chrono::seconds>(sinceEpoch);
    auto microseconds = std::chrono::duration_cast<std::chrono::microseconds>(sinceEpoch - seconds);
    std::time_t stamp = std::time_t(seconds.count());
    std::tm local{};
    localtime_r(&stamp, &local);
    // A leap second is shown as 59, since seconds here end at 59, as in checkedTime. The result
    // carries no zone.
    return dateTime(local.tm_year + kYearBase, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min,
                    local.tm_sec == 60 ? 59 : local.tm_sec, int(microseconds.count()));
}

// Starts from an empty value, so the time and the zone are gone.
RFDateTime RFDateTime::dateOnly() const {
    RFDateTime value;
    value.yearSince1900 = yearSince1900;
    value.month = month;
    value.day = day;
    return value;
}

RFDateTime RFDateTime::timeOnly() const {
    return RFDateTime().withTimeOf(*this);
}

// Neither zone is kept, not even that of the value whose time is taken.
RFDateTime RFDateTime::withTimeOf(const RFDateTime& other) const {
    RFDateTime value = dateOnly();
    value.hour = other.hour;
    value.minute = other.minute;
    value.second = other.second;
    value.microseconds = other.microseconds;
    return value;
}

RFDateTime RFDateTime::withMidnight() const {
    return hasDate() && !hasTime() ? withTimeOf(time(0, 0, 0)) : *this;
}

std::optional<int> RFDateTime::offset() const {
    return zone == 0 ? std::nullopt : std::optional((zone - kZoneOfGreenwich) * kQuarter);
}

bool RFDateTime::setOffset(int seconds) {
    constexpr int kFurthest = 24 * 60 * 60;
    // Less than a day either way is at most 95 quarters, so the byte lies between 33 and 223 and
    // never becomes the 0 that means no zone.
    if (seconds % kQuarter != 0 || seconds <= -kFurthest || seconds >= kFurthest)
        return false;
    zone = uint8_t(kZoneOfGreenwich + seconds / kQuarter);
    return true;
}

RFDateTime RFDateTime::withoutZone() const {
    RFDateTime value = *this;
    value.zone = 0;
    return value;
}

// Needs a value with a date. 1970-01-01 is day 0 for std::chrono and 719162 here.
int64_t RFDateTime::dayNumber() const {
    std::chrono::year_month_day day{std::chrono::year(year()), std::chrono::month(month + 1u),
                                    std::chrono::day(this->day)};
    return std::chrono::sys_days(day).time_since_epoch().count() + kDaysTo1970;
}

RFDateTime RFDateTime::fromDayNumber(int64_t dayNumber) {
    constexpr int64_t kLastDay = 3652058; // 9999-12-31
    // Day 0 is 0001-01-01. Numbers outside the range give a value for which isNull() holds.
    if (dayNumber < 0 || dayNumber > kLastDay)
        return {};
    std::chrono::year_month_day day(toSystemDays(dayNumber));
    return date(int(day.year()), int(unsigned(day.month())), int(unsigned(day.day())));
}

int RFDateTime::compareDates(const RFDateTime& a, const RFDateTime& b) {
    // With both dates missing this is 0; with one missing, the value without a date is the lower.
    if (!a.hasDate() || !b.hasDate())
        return int(a.hasDate()) - int(b.hasDate());
    // Month and day together reach at most 11 * 32 + 31 = 383, below 512, so the year decides
    // first, then the month, then the day.
    auto key = [](const RFDateTime& d) { return d.yearSince1900 * 512 + d.month * 32 + d.day; };
    return key(a) < key(b) ? -1 : key(b) < key(a);
}

int RFDateTime::compareTimes(const RFDateTime& a, const RFDateTime& b) {
    if (!a.hasTime() || !b.hasTime())
        return int(a.hasTime()) - int(b.hasTime());
    auto key = [](const RFDateTime& t) {
        // A day has 86,400,000,000 microseconds, too many for 32 bits, hence the factor of 64.
        return ((t.hour * 60 + t.minute) * 60 + t.second) * int64_t(1'000'000) + t.microseconds;
    };
    return key(a) < key(b) ? -1 : key(b) < key(a);
}
