// Which language a document may claim: files name one, so that it is read aloud in the right voice.
#pragma once

#include <string>
#include <string_view>

// "de-DE" for "de_DE"; empty when the name is no language.
std::string shrLanguageTag(std::u16string_view name);
// "fr_FR" for 1036, as office documents number languages; empty for no such number.
std::string shrLanguageOfNumber(int number);

// The language itself, unless most letters are of a script in which it is not written. Then the one that is written so,
// or "und-Arab": some language in Arabic letters.
std::string shrLanguageOfText(std::u16string_view text, const std::string& language);
