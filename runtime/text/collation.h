// The order in which people expect to find names: letters by their base letter first ("Zoë" stands before "Zoff"), then
// accents, then small before capital letters.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

class ShrCollation {
public:
    // For a language like "sv"; many have letters of their own, which follow other letters of the alphabet.
    explicit ShrCollation(std::string_view language = {});
    ~ShrCollation();

    // -1, 0 or 1; 0 only for equal texts.
    int compare(std::u16string_view a, std::u16string_view b) const;
    // A text with a lower number comes first; equal numbers say nothing.
    uint64_t prefix(std::u16string_view text) const;

private:
    struct Weight {
        uint32_t primary = 0;  // 0: ignored, like an accent that stands alone
        char16_t accented = 0; // the small letter, when it differs from its base letter
        bool isCapital = false;
    };
    struct Weights;
    class Cursor;

    static Weight weightOf(char16_t c, char16_t base, uint32_t rank = 0);
    void setWeight(char16_t letter, char16_t base, uint32_t rank = 0);

    std::unique_ptr<Weights> m_weights;
};
