// Dates and times as people type them, in the order of their country.
#pragma once

#include "runtime/region.h"
#include "runtime/value/datetime.h"

#include <optional>
#include <string_view>

// The year that two typed digits stand for.
constexpr int ShrWholeYear(int twoDigits) {
    return twoDigits + (twoDigits < 50 ? 2000 : 1900);
}

enum class ShrDateTimeKind { dateTime = 1, date = 2, time = 3 };

// Reads the whole text: numbers in the region's order, month names, a year of two digits within 1950 to 2049; the year
// first when it has four digits; 20240131; times with or without seconds, fraction and half of the day. A date without
// time is midnight when both are wanted; of a text that holds both, the part wanted counts.
// Nothing when there is no such date or time, or more than one reading.
std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind, const ShrRegion& region);
std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind);

// Nobody writes the month first with dots, unless the pattern itself does: 3.4.2026 is in April also where 3/4/2026 is
// in March.
bool shrDotsTurnOrder(std::u16string_view date, std::u16string_view pattern);
// Reads a day that people write in an item or in an expression, with this rule for dots.
std::optional<RFDateTime> shrReadDay(std::u16string_view text, ShrDateTimeKind kind, const ShrRegion& region);

// A date where dates have a form of their own, such as "yyyy-mm-dd" in Germany. It may also stand with the whole year
// first or last. Nothing for one that could be two days: two digits in front are a year only to those who write years
// first, and the region's separators, where they differ, mean its order.
std::optional<RFDateTime> ShrDateParseAs(std::u16string_view form, std::u16string_view text, const ShrRegion& region);
// "5.3." or "March 5", where the region writes a day and its month. Nothing for a text with a year.
std::optional<RFDateTime> ShrDayOfThisYearParse(std::u16string_view text, const ShrRegion& region);
// Whether a year stands there with all its digits.
bool shrHasWholeYear(std::u16string_view date);

// "2026-01-31T10:20:30Z", "2026-01-31 10:20:30+01:00" or "...+01" in the user's time zone. For a day alone, a midnight
// stands for its own. Nothing when the text names no zone.
std::optional<RFDateTime> ShrZonedTimeParse(std::u16string_view text, const ShrRegion& region, bool isForDay = false);
bool shrNamesZone(std::u16string_view text);
