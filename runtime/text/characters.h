// What single characters are. Digits and letters are those of programs: 0 to 9, a to z.
#pragma once

constexpr bool ShrIsDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

constexpr bool ShrIsLetter(char16_t c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
}

// Blanks of every width, line ends and control characters.
constexpr bool ShrIsBlank(char16_t c) {
    return c <= u' ' || c == u'\u00a0' || c == u'\u202f' || c == u'\u3000' || c == u'\ufeff';
}
