// The digits of all scripts in which people write numbers.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

// u'7' for the sevens of Arabic, Persian, Indian and South-East Asian scripts and for the wide one; anything else
// stays.
constexpr char16_t shrPlainDigit(char16_t c) {
    constexpr char16_t kZeros[] = {0x0660, 0x06f0, 0x0966, 0x09e6, 0x0a66, 0x0ae6, 0x0b66, 0x0be6, 0x0c66,
                                   0x0ce6, 0x0d66, 0x0e50, 0x0ed0, 0x0f20, 0x1040, 0x17e0, 0xff10};
    if (c < kZeros[0])
        return c;
    for (char16_t zero : kZeros)
        if (c >= zero && c < zero + 10)
            return char16_t(u'0' + (c - zero));
    return c;
}

inline std::u16string shrWithPlainDigits(std::u16string_view text) {
    std::u16string plain(text);
    std::ranges::transform(plain, plain.begin(), shrPlainDigit);
    return plain;
}
