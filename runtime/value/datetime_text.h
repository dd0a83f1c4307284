// Dates and times as plain text: 2024-01-31, 10:20:30, 2024-01-31 10:20:30.000123. What people type in the order of
// their country is read by runtime/text/datetime_input.h.
#pragma once

#include "runtime/value/datetime.h"

#include <optional>
#include <string>
#include <string_view>

// Writes the parts that the value has; a fraction of six digits only when there is one.
std::u16string rfDateTimeText(const RFDateTime& value);
// The same into a buffer of kDateTimeTextSize characters; gives their count.
inline constexpr size_t kDateTimeTextSize = 26;
size_t rfWriteDateTime(char16_t* out, const RFDateTime& value);
// The same with the zone behind it that a moment has been given: 2024-01-31 10:20:30+01:00.
inline constexpr size_t kMomentTextSize = kDateTimeTextSize + 6;
size_t rfWriteMoment(char16_t* out, const RFDateTime& value);
std::u16string rfZoneText(const RFDateTime& value); // "+01:00", or nothing
// The date alone; and with its time, if it has one, behind a "T" or a blank, and with its zone. Both are empty without
// a date.
std::u16string rfFormatIsoDate(const RFDateTime& value);
std::u16string rfFormatIsoDateTime(const RFDateTime& value, bool withT);

// Reads the whole text, also with "T" between date and time and ":" before the fraction. Nothing when there is no such
// date or time.
std::optional<RFDateTime> rfReadDateTime(std::u16string_view text);
