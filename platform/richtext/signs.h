// Fonts such as Wingdings have signs in the places of letters. Where these fonts are missing, Unicode has the same
// look.
#pragma once

#include <string_view>

bool cvHasSigns(std::u16string_view font);
// 0 for a sign that nobody knows here.
char16_t cvSignOf(std::u16string_view font, int code);
