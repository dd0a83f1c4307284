// The code that stands for no value: in code tables and lists, and where people type it.
#pragma once

inline constexpr char16_t kNullCode[] = u"null!";
