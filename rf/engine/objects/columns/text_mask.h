// Masks for typing and showing texts.
#pragma once

#include <string>
#include <string_view>

// Fills the places of a mask with the characters of a text: # takes a digit, a a letter or digit, x anything, ! and ^
// anything in upper and in lower case. Everything else stands as it is.
void rfApplyTextMask(std::u16string_view mask, std::u16string& text);

// What items are measured and drawn with in reports that replace tabs.
std::u16string rfWithBlanksForTabs(std::u16string_view text);
