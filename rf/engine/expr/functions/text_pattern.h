// The patterns of MATCH:
//
//     ^  beginning of the text     [abc] [a-z]  one of these characters     *  any number of the element before it
//     $  its end                   [^a-z]       any other character         +  at least one
//     .  any character             \x           x itself                    ?  one or none
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

class RFTextPattern {
public:
    // Nothing when the text is no pattern.
    static std::optional<RFTextPattern> prepare(std::u16string_view pattern);

    // Some part of the text fits. Takes time in proportion to text and pattern, whatever they are.
    bool matches(std::u16string_view text) const;

private:
    struct Element {
        struct Range {
            char16_t first, last;
        };
        std::vector<Range> ranges;
        bool isNegated = false;
        bool mayBeMissing = false;
        bool mayRepeat = false;

        bool fits(char16_t c) const;
    };
    // A bit for each element, and one for the end.
    using Places = std::vector<uint64_t>;
    static constexpr size_t kBits = 64;
    class Fitting;

    static std::optional<Element> readElement(std::u16string_view& pattern);
    static std::optional<Element> readSet(std::u16string_view& pattern);
    Places placesOf(bool Element::*which) const;
    void passMissing(Places& places) const;

    std::vector<Element> m_elements;
    Places m_mayBeMissing, m_mayRepeat;
    bool m_atBeginning = false;
    bool m_atEnd = false;
};
