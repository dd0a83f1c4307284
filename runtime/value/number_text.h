// Numbers as plain text: digits, "." and an exponent, whatever language the process runs in.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

inline constexpr size_t kNumberTextSize = 48;

// The shortest text that reads back as the same number, without an exponent as far as people write it out.
// Writes at most kNumberTextSize characters and gives their count.
size_t rfWriteNumber(char* out, double value);
std::u16string rfNumberText(double value);
std::u16string rfNumberText(float value);
// The number that people mean by it: 9.2, not 9.199999809.
double rfWiden(float value);

// Reads the whole text. Nothing when it is no number or too large.
std::optional<double> rfReadNumber(std::string_view text);
std::optional<double> rfReadNumber(std::u16string_view text, char16_t decimalPoint = u'.');

// "-1234.50" as 123450 and 2, as most numbers of files and databases are. Nothing for any other form, nor for more
// digits than every type of numbers holds.
struct RFPlainNumber {
    int64_t units = 0;
    int scale = 0; // digits behind the point
};
std::optional<RFPlainNumber> rfPlainNumber(std::u16string_view text, char16_t decimalPoint);

// Takes the blanks around a number away and makes "." its point. False when some character cannot stand in a number.
bool rfPlainNumberText(std::u16string_view text, char16_t decimalPoint, std::string& plain);

// The integer that a text begins with, as settings and small texts are read; otherwise when it begins with none.
int rfReadLeadingInteger(std::u16string_view text, int otherwise = 0);
