// Dates and times as rows, expressions and report files carry them.
#pragma once

#include <cstdint>
#include <optional>

// Twelve bytes that also stand in files and host records, so the layout is fixed.
struct RFDateTime {
    static constexpr int16_t kNoDate = -32767;
    static constexpr uint8_t kNoTime = 255;

    int32_t microseconds = 0;
    int16_t yearSince1900 = kNoDate;
    uint8_t month = 0; // 0 to 11
    uint8_t day = 0;   // 1 to 31
    uint8_t hour = kNoTime;
    uint8_t minute = 0;
    uint8_t second = 0;
    uint8_t zone = 0; // see offset()

    static RFDateTime date(int year, int month1To12, int day);
    static RFDateTime time(int hour, int minute, int second, int microseconds = 0);
    static RFDateTime dateTime(int year, int month1To12, int day, int hour, int minute, int second,
                               int microseconds = 0);
    // The same for numbers from outside: nothing when there is no such day (of the years 1 to 9999) or time.
    static std::optional<RFDateTime> checkedDate(int year, int month1To12, int day);
    static std::optional<RFDateTime> checkedTime(int hour, int minute, int second, int microseconds = 0);
    static RFDateTime now(); // in the user's time zone

    bool hasDate() const { return yearSince1900 != kNoDate; }
    bool hasTime() const { return hour != kNoTime; }
    bool isNull() const { return !hasDate() && !hasTime(); }
    int year() const { return yearSince1900 + 1900; }

    RFDateTime dateOnly() const;
    RFDateTime timeOnly() const;
    RFDateTime withTimeOf(const RFDateTime& other) const;
    // A date without time becomes midnight; anything else stays.
    RFDateTime withMidnight() const;

    // Of a time that means one moment: by how many seconds the clocks that show it are before those of Greenwich. It is
    // kept in quarters of an hour; false leaves the time as it was. What compares times passes over it.
    std::optional<int> offset() const;
    bool setOffset(int seconds);
    RFDateTime withoutZone() const;

    // Days since 0001-01-01 (proleptic Gregorian), and back: null outside the years 1 to 9999.
    int64_t dayNumber() const;
    static RFDateTime fromDayNumber(int64_t dayNumber);

    // Orders by date, then by time; what is missing comes first.
    static int compareDates(const RFDateTime& a, const RFDateTime& b);
    static int compareTimes(const RFDateTime& a, const RFDateTime& b);
    friend bool operator==(const RFDateTime& a, const RFDateTime& b) {
        return compareDates(a, b) == 0 && compareTimes(a, b) == 0;
    }
};
static_assert(sizeof(RFDateTime) == 12);
