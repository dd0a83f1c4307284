// Small services for UTF-16 text: the form in which the engine holds every text.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Case as people see it: all letters of the basic plane fold, not only the Latin ones.
char16_t ShrLower(char16_t c);
char16_t ShrUpper(char16_t c);
bool ShrIsAlphabetic(char16_t c); // a letter of any script
std::u16string ShrLower(std::u16string_view text);
std::u16string ShrUpper(std::u16string_view text);
// For keywords and names of SQL. Texts that people write are compared by folding.h.
bool ShrEqualsIgnoringCase(std::u16string_view a, std::u16string_view b);
// Order of the lower-cased texts by code unit ("." sorts before letters): below, equal or above 0.
int ShrCompareIgnoringCase(std::u16string_view a, std::u16string_view b);
// Order in the user's language, case-sensitive: -1, 0 or 1.
int ShrCompareLocale(std::u16string_view a, std::u16string_view b);
// As the user's language writes them: a Turkish "i" becomes "İ". The length stays.
std::u16string ShrUpperLocale(std::u16string_view text);
std::u16string ShrLowerLocale(std::u16string_view text);
char16_t ShrUpperLocale(char16_t c);
char16_t ShrLowerLocale(char16_t c);
// For sorting many texts: a text with a lower number comes first in that order; equal numbers say nothing.
uint64_t ShrLocalePrefix(std::u16string_view text);

// Broken input becomes U+FFFD.
std::string ShrToUtf8(std::u16string_view text);
std::u16string ShrFromUtf8(std::string_view text);
size_t shrLengthInUtf8(std::string_view bytes); // of what stands before the first byte that is broken

std::u16string ShrIntegerText(int64_t value);
std::u16string_view ShrTrim(std::u16string_view text);
// Each of the characters twice, for places where a single one means something else: "&" underlines the next letter of a
// label.
std::u16string ShrDoubled(std::u16string_view text, std::u16string_view characters);

// The one way texts enter the definition syntax: "~" before every double quote, backslash and tilde.
std::u16string rfSyntaxEscapeText(std::u16string_view text);
// A text from outside as the value of an attribute. Behind a tab would stand an expression, so it becomes a blank.
std::u16string rfSyntaxPlainText(std::u16string_view text);
