// The patterns of LIKE: "%" stands for any run of characters, "_" for one.
#pragma once

#include <string_view>

class RFLikePattern {
public:
    static constexpr char16_t kNoEscape = 1;

    // The text must outlive the pattern.
    explicit RFLikePattern(std::u16string_view pattern, char16_t escape = kNoEscape);

    // Two "%" in a row, or an escape character with nothing behind it, make a pattern that matches nothing.
    bool isValid() const { return m_isValid; }
    bool matches(std::u16string_view text) const;

private:
    struct Element {
        enum Kind { literal, oneCharacter, run, end } kind;
        size_t next; // where the element behind it begins
        char16_t character = 0;
        bool fits(char16_t c) const { return kind == oneCharacter || (kind == literal && c == character); }
    };
    Element elementAt(size_t place) const;

    std::u16string_view m_pattern;
    char16_t m_escape;
    bool m_isValid = true;
    bool m_isPrefix = false; // nothing special but a "%" at the end
};
