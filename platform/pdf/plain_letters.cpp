/*
 * Translates lines into the codes of their font by a table with one entry for each character. A
 * character that is met for the first time goes through learn, which places it once and keeps its
 * code and advance. One character that needs more makes write give nothing for the whole line. The
 * look is set by learn too, so it means something only after a line was written.
 */
#include "platform/pdf/plain_letters.h"

#include <algorithm>
#include <cstring>

namespace cvpdf {
namespace {
constexpr double kSlant = 0.2; // of letters that are italic though their font is not

// Only then does each glyph follow the one before as the font file says.
bool hasLettersAlone(const CVFontSpec& font) {
    return font.characterExtra == 0 && !font.isUnderlined && !font.isStruckOut;
}
} // namespace

TextObject::Look lookOf(const CVPlacedGlyphs& glyphs, const Fonts::Use& use) {
    // The size follows the height, so the stretch is width against height: a scale of 0.8 by 1
    // stretches by 0.8, times what the font's use asks for.
    return {use.font, glyphs.font.pixelSize() * glyphs.scale.height(),
            use.stretch * glyphs.scale.width() / glyphs.scale.height(), use.isSlanted ? kSlant : 0};
}

std::optional<PlainLetters::Line> PlainLetters::write(std::u16string_view text) {
    // Room for the longest codes is made before the loop, so that end stays valid in it.
    m_codes.resize(std::max(m_codes.size(), text.size() * kLongestCode));
    char* end = m_codes.data();
    double width = 0;
    std::span<const Letter> letters = m_letters;
    for (const char16_t character : text) {
        if (character >= letters.size() || letters[character].length == 0) {
            if (!learn(character))
                return std::nullopt;
            // Learning may move the table, so the span is taken anew.
            letters = m_letters;
        }
        const Letter& letter = letters[character];
        // Copies four bytes whatever the length; the next code overwrites the surplus.
        std::memcpy(end, letter.code, kLongestCode);
        end += letter.length;
        width += letter.advance;
    }
    return Line{{m_codes.data(), end}, width};
}

bool PlainLetters::learn(char16_t character) {
    const std::u16string_view text(&character, 1);
    CVGlyphs& glyphs = CVGlyphs::of(m_font);
    const std::optional<double> advance = hasLettersAlone(m_font.spec()) ? glyphs.plainWidth(text) : std::nullopt;
    if (!advance)
        return false;
    Letter letter{.advance = *advance};
    const auto learnGlyph = [&](const CVPlacedGlyphs& placed) {
        const Fonts::Use& use = m_fonts.of(placed.font);
        // Lines are shown with part 0 of a font, so a code of another part is refused. Part 1
        // stands in for a font that cannot be embedded.
        const Code code = use.font->canBeEmbedded() ? use.font->codeOf(placed.indexes[0], text) : Code{.part = 1};
        if (code.part > 0)
            return;
        const std::string written = code.written();
        letter.length = std::uint8_t(written.copy(letter.code, kLongestCode));
        m_look = lookOf(placed, use);
        m_isEmboldened = use.isEmboldened;
    };
    glyphs.place(text, {}, learnGlyph, [](double, double, double) {});
    // Refused characters are not entered, so they are asked for again next time.
    if (letter.length == 0)
        return false;
    m_letters.resize(std::max<std::size_t>(m_letters.size(), character + 1));
    m_letters[character] = letter;
    return true;
}

} // namespace cvpdf
