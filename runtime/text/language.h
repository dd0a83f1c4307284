// How a language sorts its words, as ICU knows it: letters by their places in its alphabet ("Zoë" stands before
// "Zoff", a Czech "ch" behind "h"), then accents, then small before capital letters.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class ShrCollation {
public:
    // For a language like "sv" or "zh-Hant-TW"; without one, the order that most languages share.
    explicit ShrCollation(const std::string& language = {});
    ~ShrCollation();

    // -1, 0 or 1; 0 only for equal texts.
    int compare(std::u16string_view a, std::u16string_view b) const;
    // Whether they differ in accents and capitals at most, which some databases take for the same.
    bool haveSameLetters(std::u16string_view a, std::u16string_view b) const;
    // A text with a lower number comes first; equal numbers say nothing.
    uint64_t prefix(std::u16string_view text) const;

private:
    // What is known of a character that needs no look at its neighbours.
    struct Letter {
        uint8_t weight; // the one byte that it adds to a sort key, or 0
        bool begins;    // a letter of two characters, like "ch"
        bool continues; // such a letter
    };
    struct Collator;

    const Letter& letter(char16_t c) const;

    std::unique_ptr<Collator> m_whole, m_letters; // with everything that counts; with letters alone
    std::array<Letter, 0x180> m_known{};          // Latin ones, which most texts are made of
};
