// Dates and times as rows, expressions and report files carry them.
#pragma once

#include <compare>
#include <cstdint>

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
    uint8_t spare = 0;

    static RFDateTime date(int year, int month1To12, int day);
    static RFDateTime time(int hour, int minute, int second, int microseconds = 0);
    static RFDateTime dateTime(int year, int month1To12, int day, int hour, int minute, int second,
                               int microseconds = 0);
    static RFDateTime now();

    bool hasDate() const { return yearSince1900 != kNoDate; }
    bool hasTime() const { return hour != kNoTime; }
    bool isNull() const { return !hasDate() && !hasTime(); }
    int year() const { return yearSince1900 + 1900; }

    RFDateTime dateOnly() const;
    RFDateTime timeOnly() const;
    // A date without time becomes midnight; anything else stays.
    RFDateTime withMidnight() const;

    // Days since 0001-01-01 (proleptic Gregorian), and back.
    int64_t dayNumber() const;
    static RFDateTime fromDayNumber(int64_t dayNumber);
};
static_assert(sizeof(RFDateTime) == 12);
