// The letters of one font that need nothing but their codes. Nearly all lines consist of them, and what pages write for
// each is worked out once.
#pragma once

#include "platform/draw/text/font.h"
#include "platform/draw/text/glyphs.h"
#include "platform/pdf/text_object.h"

#include <optional>

namespace cvpdf {

// How the glyphs of a line look, whose font the document uses in this way.
TextObject::Look lookOf(const CVPlacedGlyphs& glyphs, const Fonts::Use& use);

class PlainLetters {
public:
    PlainLetters(const CVFont& font, Fonts& fonts) : m_font(font), m_fonts(fonts) {}

    struct Line {
        std::string_view codes; // good until the next line
        double width;
    };
    // Nothing for a line with other letters, or in a font whose lines need more.
    std::optional<Line> write(std::u16string_view text);

    // Known since the first line.
    const TextObject::Look& look() const { return m_look; }
    bool isEmboldened() const { return m_isEmboldened; }

private:
    static constexpr std::size_t kLongestCode = 4; // as written
    struct Letter {
        double advance = 0;
        char code[kLongestCode] = {};
        std::uint8_t length = 0; // 0: nobody has asked for it yet
    };
    bool learn(char16_t character); // false when it needs more than its code

    const CVFont m_font;
    Fonts& m_fonts;
    TextObject::Look m_look;
    bool m_isEmboldened = false;
    std::vector<Letter> m_letters; // by character
    std::vector<char> m_codes;     // of the last line
};

} // namespace cvpdf
