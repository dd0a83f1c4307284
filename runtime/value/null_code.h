// The code that stands for no value: in code tables and lists, and where people type it.
#pragma once

#include <string_view>

inline constexpr std::u16string_view kNullCode = u"null!";
