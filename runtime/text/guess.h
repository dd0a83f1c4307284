// What somebody meant who misspelt a word, for messages that say so.
#pragma once

#include <string>
#include <string_view>

// Cut where it would fill the message.
std::u16string ShrShortened(std::u16string_view text);
std::u16string ShrNamed(std::u16string_view text); // in quotes

class ShrGuess {
public:
    explicit ShrGuess(std::u16string_view written);

    void consider(std::u16string_view word);
    const std::u16string& word() const { return m_word; } // the nearest; empty when none is near enough
    std::u16string endOfSentence() const;                 // '; did you mean "width"?' or '.'

private:
    std::u16string m_written, m_word;
    size_t m_distance;
    bool m_isPart = false; // what was written, of m_word
};
