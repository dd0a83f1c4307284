// About how wide letters are in the usual faces, where measuring would take long or the face is not known.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// In tenths of a digit.
constexpr int ShrRoughWidth(char16_t letter) {
    constexpr auto kWidths = [] {
        std::array<uint8_t, 128> widths{};
        widths.fill(10);
        for (char c = 'A'; c <= 'Z'; ++c)
            widths[size_t(c)] = 13;
        for (const char c : std::string_view(" !'(),-./:;I[]fijlrt|"))
            widths[size_t(c)] = 5;
        for (const char c : std::string_view("%@MWmw"))
            widths[size_t(c)] = 16;
        return widths;
    }();
    constexpr char16_t kFirstWideLetter = 0x2e80; // of Chinese, Japanese and Korean
    return letter < kWidths.size() ? kWidths[letter] : letter < kFirstWideLetter ? 12 : 20;
}

constexpr int ShrRoughWidth(std::u16string_view text) {
    int width = 0;
    for (const char16_t letter : text)
        width += ShrRoughWidth(letter);
    return width;
}
