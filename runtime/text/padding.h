// Databases fill up the texts of a column of a fixed width with blanks.
#pragma once

#include <string_view>

inline std::u16string_view ShrWithoutPadding(std::u16string_view text) {
    return text.substr(0, text.find_last_not_of(u' ') + 1);
}
