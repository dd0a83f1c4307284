// What pages write for the glyphs of a font. A code stands for a glyph together with the characters that it shows, so
// that the same glyph may be copied as different texts. The first codes take one byte, later ones two. When no code is
// left for a glyph, the font goes on under a second name with a new part of codes.
#pragma once

#include "platform/pdf/objects.h"

#include <array>
#include <cstdint>
#include <map>

namespace cvpdf {

// Says of a font that its codes follow no standard.
inline constexpr char kOwnCodes[] = "<< /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>";

struct Code {
    std::uint16_t number = 0;
    std::uint8_t part = 0;
    bool isLong = false; // two bytes

    std::string written() const; // within a string of a page
};

class Codes {
public:
    // Fonts with cubic outlines can only be asked for the numbers of their glyphs.
    explicit Codes(bool areGlyphNumbers) : m_areGlyphNumbers(areGlyphNumbers) {}

    Code of(std::uint32_t glyph, std::u16string_view meaning) {
        if (meaning.size() == 1 && glyph < m_usual.size() && m_usual[glyph].character == meaning[0])
            return m_usual[glyph].code;
        return find(glyph, meaning);
    }

    struct Shown {
        std::uint32_t glyph = 0;
        std::u16string meaning;
        auto operator<=>(const Shown&) const = default;
    };
    using Part = std::map<std::uint16_t, Shown>;
    const std::vector<Part>& parts() const { return m_parts; }

    // Gives the entries of a font's dictionary that tell how to read the codes, and their characters.
    std::string write(Objects& objects, const Part& part) const;

private:
    struct Usual {
        int character = -1;
        Code code;
    };

    Code find(std::uint32_t glyph, std::u16string_view meaning);
    Code makeCode(const Shown& shown);
    bool isLong(std::uint16_t number) const { return m_areGlyphNumbers || number > 255; }

    const bool m_areGlyphNumbers;
    std::vector<Part> m_parts;
    std::map<Shown, Code> m_codes;
    std::vector<Usual> m_usual; // by glyph: the single character that it stood for last
    Code m_next{128};           // ASCII characters are their own codes
};

} // namespace cvpdf
