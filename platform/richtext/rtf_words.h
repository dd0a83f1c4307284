// What the words of RTF do. For the reader.
#pragma once

#include "platform/richtext/rtf_reader.h"

struct CVRtfWords {
    static constexpr int kLongest = 100 * kTwipsPerInch; // of any length

    static const std::unordered_map<std::u16string_view, CVRtfReader::Action>& actions();
    // True for words of which our model takes a part alone.
    static bool saysMore(std::u16string_view word, int number);
    // Whether a word, with its number, formats a paragraph. Others format characters.
    static bool isOfParagraph(std::u16string_view word);

    static char16_t bullet(char16_t c);
    static std::u16string_view pageNumberForm(int numbers);
};
