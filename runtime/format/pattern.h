// What all display formats have in common: sections, quoted texts, names in brackets.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The sections between semicolons. Nothing when there are more than allowed, or a quote or bracket stays open.
std::optional<std::vector<std::u16string_view>> shrSplitPattern(std::u16string_view pattern, size_t maxSections);

struct ShrPatternItem {
    enum Kind { end, sign, literal, name } kind = end;
    char16_t character = 0;   // of a sign
    std::u16string_view text; // of a literal or a name in brackets
};

// Reads one section.
class ShrPatternReader {
public:
    explicit ShrPatternReader(std::u16string_view section) : m_rest(section) {}

    ShrPatternItem next();
    // Takes the word when it stands next, in any case.
    bool accept(std::u16string_view word);
    // Takes all characters of this kind that stand next, in any case, and gives their count.
    size_t takeRun(char16_t character);
    std::u16string_view rest() const { return m_rest; }

private:
    std::u16string_view m_rest;
};

// "red" or "255". Nothing when it is no colour.
std::optional<uint32_t> shrPatternColor(std::u16string_view name);
