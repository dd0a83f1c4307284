// Numbers and other values as people type them or read them on a page: in the manner of their country, with the signs
// that display formats put around numbers. Texts of definitions and files are read by runtime/value instead.
#pragma once

#include "runtime/region.h"
#include "runtime/value/value.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The signs before the fraction and between the groups of one way to write numbers. Blanks of all widths are one sign,
// and so are apostrophes.
struct ShrNumberWay {
    char16_t point, group;
    bool operator==(const ShrNumberWay&) const = default;
};
// First the region's own way. What is none of it may be written in the others: with the point of the number pad, with
// the points by which many part thousands where the region has blanks, or with the signs of Latin digits. Then all
// others that fit must give the same number. In South Africa all count alike.
std::vector<ShrNumberWay> shrNumberWays(const ShrRegion& region);

// The decimal sign that people there find on their keyboards: that of Arabic is hidden.
char16_t shrTypedPoint(const ShrRegion& region);
bool shrIsDecimalPoint(char16_t c, const ShrRegion& region);
bool shrIsCurrencySign(char16_t c);
bool shrSeparatesThousands(char16_t c, const ShrRegion& region);

// What the keys for "-", "/", "." and "," give where they write Japanese or Arabic, with those signs.
std::span<const std::pair<char16_t, char16_t>> shrSignsOfKeyboards();
// The sign on a simple keyboard for one that somebody typed: "7" for the sevens of all scripts, "-" for a minus sign.
// In a whole text, marks of direction are left out.
char16_t shrPlainSign(char16_t typed);
std::u16string shrWithPlainSigns(std::u16string_view typed);

// How many digits a column keeps behind the point, where that is known.
constexpr int kShrAnyDigits = -1;

// What the text may mean as a number alone, with "." as its point: "-1234.5" for "(1,234.50)" or "$ -1,234.5", "0.5"
// for "50%", "19" for "19,-". Nothing when it is no number. "2.000" is 2000 and 2 where blanks part thousands, but not
// in a column that keeps less than three digits behind the point.
std::vector<std::u16string> shrNumbersMeant(std::u16string_view text, const ShrRegion& region,
                                            int digitsKept = kShrAnyDigits);
// The same, read in these ways alone.
std::vector<std::u16string> shrNumbersMeant(std::u16string_view text, const ShrRegion& region,
                                            std::span<const ShrNumberWay> ways, int digitsKept = kShrAnyDigits);
// The number if there is just one.
std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text, const ShrRegion& region,
                                                 int digitsKept = kShrAnyDigits);
std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text);

// The parts of a list of numbers. Where a blank stands behind some of its commas, the others may be in a number:
// "12,50, 13,75" are two.
std::vector<std::u16string_view> shrSplitNumbers(std::u16string_view list,
                                                 const std::function<bool(std::u16string_view)>& isNumber);

std::optional<double> ShrParseDouble(std::u16string_view text);

// The typed text as a value of the type, its range checked. An empty text is a null value of every type but text.
// Whatever people write comes in here: by keys, clipboard, host, search and file. The text is read whole, and refused
// when it may mean two values. A day without its year is one of this year.
std::optional<RFValue> ShrParseValue(std::u16string_view text, RFValueType type, const ShrRegion& region,
                                     int digitsKept = kShrAnyDigits);
std::optional<RFValue> ShrParseValue(std::u16string_view text, RFValueType type);
// The words for true and false that databases write, and spreadsheets in the language of their user: 1 and 0 of a type
// of numbers.
std::optional<RFValue> ShrParseAnswer(std::u16string_view word, RFValueType type);
