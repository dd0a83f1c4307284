// Numbers and other values as people type them or read them on a page: in the manner of their country, with the signs
// that display formats put around numbers. Texts of definitions and files are read by runtime/value instead.
#pragma once

#include "runtime/region.h"
#include "runtime/value/value.h"

#include <optional>
#include <string>
#include <string_view>

// How typed numbers are read everywhere: the decimal sign is the region's own, and the keyboard's point too unless the
// region groups digits with it.
bool shrIsDecimalPoint(char16_t c, const ShrRegion& region);
bool shrIsCurrencySign(char16_t c);
bool shrSeparatesThousands(char16_t c, const ShrRegion& region);

// The sign on a simple keyboard for one that somebody typed: "7" for the sevens of all scripts, "-" for a minus sign.
char16_t shrPlainSign(char16_t typed);
std::u16string shrWithPlainSigns(std::u16string_view typed);

// The number alone, with "." as its point: "-1234.5" for "(1,234.50)" or "$ -1,234.5", "0.5" for "50%", "19" for
// "19,-". Nothing when the text is no number. Separators of thousands must stand where the region has them, or behind
// every three digits.
std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text, const ShrRegion& region);
std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text);

std::optional<double> ShrParseDouble(std::u16string_view text);

// The typed text as a value of the type, its range checked. An empty text is a null value of every type but text.
std::optional<RFValue> ShrParseValue(std::u16string_view text, RFValueType type, const ShrRegion& region);
std::optional<RFValue> ShrParseValue(std::u16string_view text, RFValueType type);
// The words for true and false that databases write, and spreadsheets in the language of their user: 1 and 0 of a type
// of numbers.
std::optional<RFValue> ShrParseAnswer(std::u16string_view word, RFValueType type);
