// Dates and times as people type them, in the order of their country.
#pragma once

#include "runtime/region.h"
#include "runtime/value/value.h"

#include <optional>
#include <string_view>
#include <vector>

// The year that two typed digits stand for.
constexpr int ShrWholeYear(int twoDigits) {
    return twoDigits + (twoDigits < 50 ? 2000 : 1900);
}

enum class ShrDateTimeKind { dateTime = 1, date = 2, time = 3 };

// What a whole text may mean as a day, a time or both: numbers in the region's order, names of months, a year of two
// digits within 1950 to 2049, the year first when it has four digits; 20240131; times with or without seconds, fraction
// and half of the day. "5.3." is a day of this year. Nobody writes the month first with dots, nor a year of two digits
// where others write days, so signs may tell the order; where they do not, there are two days.
enum class ShrYear { mayLack, standsThere };
std::vector<RFDateTime> shrMomentsMeant(std::u16string_view text, ShrDateTimeKind kind, const ShrRegion& region,
                                        ShrYear year = ShrYear::mayLack);
// "2026-01-31", "2026-01-31 10:20:30" and "10:20", as programs write them: these mean the same everywhere, and are read
// much faster.
std::optional<RFDateTime> shrPlainMoment(std::u16string_view text, const ShrRegion& region);
// 12.05.1448 is a day of 2026 in Saudi Arabia, and none of the Middle Ages.
bool shrCountsOtherYears(const RFDateTime& day, const ShrRegion& region);
std::optional<RFDateTime> shrPlainTime(std::u16string_view text);
// As a value of the type, unless that would lose the day or the time.
std::optional<RFValue> shrWholeMoment(const RFDateTime& moment, RFValueType type);

// The one moment that a text with a whole date, or a time, means. A date without time is midnight when both are wanted;
// of a text that holds both, the part wanted counts.
std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind, const ShrRegion& region);
std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind);

// Whether a date in the order of the pattern, written with dots, stands in another one.
bool shrDotsTurnOrder(std::u16string_view date, std::u16string_view pattern);
// A date where dates have a form of their own, such as "yyyy-mm-dd" in Germany. It may also stand with the whole year
// first or last. Nothing for one that could be two days: two digits in front are a year only to those who write years
// first, and the region's separators, where they differ, mean its order.
std::optional<RFDateTime> ShrDateParseAs(std::u16string_view form, std::u16string_view text, const ShrRegion& region);
// Whether a year stands there with all its digits.
bool shrHasWholeYear(std::u16string_view date);

// "2026-01-31T10:20:30Z", "2026-01-31 10:20:30+01:00" or "...+01" in the user's time zone. For a day alone, a midnight
// stands for its own. Nothing when the text names no zone.
std::optional<RFDateTime> ShrZonedTimeParse(std::u16string_view text, const ShrRegion& region, bool isForDay = false);
bool shrNamesZone(std::u16string_view text);
