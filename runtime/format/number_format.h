// Display formats of numbers; see display_format.h.
#pragma once

#include "runtime/format/digits.h"
#include "runtime/region.h"

#include <optional>
#include <vector>

// Writes amounts of money as the region does: [currency] stands for a positive and a negative section.
std::u16string shrWithCurrency(std::u16string_view pattern, ShrRegion region);

class ShrNumberFormat {
public:
    static std::optional<ShrNumberFormat> prepare(std::u16string_view pattern, const ShrRegion& region);

    uint32_t format(const RFValueView& number, std::u16string& text) const;

    // What the pattern is made of, for edit masks. An inset is a text between two digits, by the number of digits to
    // its right.
    struct Inset {
        int place;
        std::u16string text;
    };
    struct Section {
        uint32_t color = 0;
        bool isGeneral = false;
        bool hasDigits = false;
        bool hasUnquotedWords = false;
        bool isGrouped = false;
        bool isPercent = false;
        int wholePlaces = 0; // how many "#" and "0" before the point
        int wholeDigits = 0; // how many digits are written at least
        int minFraction = 0, maxFraction = 0;
        int exponentDigits = 0; // 0: no exponent
        char16_t exponentSign = 0;
        bool showsPlus = false;
        std::u16string before, after;
        std::vector<Inset> insets;

        bool showsZero(const RFValueView& number) const; // when it is rounded to the digits that are shown
    };
    const Section& positiveSection() const { return m_sections[0]; }

private:
    static std::optional<Section> prepareSection(std::u16string_view pattern);
    const Section* sectionOf(const RFValueView& number, bool& needsMinus) const;

    bool writeQuickly(const Section& section, const RFValueView& number, bool needsMinus, std::u16string& text) const;
    void write(const Section& section, ShrDigits digits, bool needsMinus, std::u16string& text) const;
    void writeGeneral(ShrDigits digits, std::u16string& text) const;
    void writeWhole(const Section& section, const ShrDigits& digits, std::u16string& text) const;
    void writeFraction(const ShrDigits& digits, int minDigits, int maxDigits, std::u16string& text) const;

    std::vector<Section> m_sections; // positive, negative, zero, null
    char16_t m_point = u'.', m_separator = u',';
    int m_farGroupDigits = 3;
};
