// The values of a chart: texts, numbers (always doubles), dates, times, or both. The type of one is its data type.
#pragma once

#include "rf/graph/model/graph_codes.h"
#include "runtime/value/value.h"

#include <optional>

// Any value of the engine in that form. Null for numbers that are not finite and for days that do not exist.
RFValue zivValueOf(const RFValueView&);
RFValue zivValueOf(const RFDateTime&); // of the type that its parts make
// With the type none, whatever the text reads as. Nothing when it is no value of the type.
std::optional<RFValue> zivValueFromText(std::u16string_view text, RFValueType type);

// 1, 0 or -1. Texts go by code unit; of dates and times only what both have counts. Values that have nothing in common
// are never equal.
int zivCompareValues(const RFValueView& a, const RFValueView& b);
// The same for equal values of one type.
size_t zivHashValue(const RFValueView&);

// Reads the whole text: 0, -1 when it begins with no number, -2 when more follows, -3 when the number is too large.
int zivParseNumberText(double& number, std::u16string_view text);
std::u16string zivFormatNumberDefault(double);
