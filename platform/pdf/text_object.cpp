/*
 * Writes the text operators of a page's content. Glyphs shown one by one join the open string as
 * long as each stands where the one before led; otherwise beginString closes it, selects the font
 * if needed and tells the new place. showLine writes a string of its own from finished codes. What
 * is selected belongs to the caller, since a font stays selected beyond the end of a text object.
 */
#include "platform/pdf/text_object.h"

#include <cmath>
#include <utility>

namespace cvpdf {
namespace {
constexpr double kNoticedShift = 1.0 / 100; // of the em

// Places are told to a hundredth of a pixel.
long long thousandthsOf(double place) {
    // Rounds halves away from zero: 1.234 gives 1230 and -0.126 gives -130.
    return static_cast<long long>(place * 100 + (place < 0 ? -0.5 : 0.5)) * 10;
}
} // namespace

void TextObject::show(const Look& look, Selected& selected, quint32 glyph, std::u16string_view meaning, QPointF at) {
    const Code code = look.font->codeOf(glyph, meaning);
    // m_next adds up the font's advances, as a viewer does, and not the places asked for, so small
    // shifts cannot creep. At a size of 12 a shift of 0.12 is let pass.
    const bool goesOn = m_isInString && code.part == selected.part && at.y() == m_next.y() &&
                        std::abs(at.x() - m_next.x()) <= look.size * kNoticedShift;
    if (!goesOn)
        beginString(look, selected, code.part, at);
    m_content += code.written();
    m_next.rx() += look.font->advance(glyph) * look.size * look.stretch;
}

void TextObject::showLine(const Look& look, Selected& selected, std::string_view codes, QPointF at) {
    beginString(look, selected, 0, at);
    m_content += codes;
    endString();
}

void TextObject::beginString(const Look& look, Selected& selected, int part, QPointF at) {
    endString();
    if (!std::exchange(m_isOpen, true))
        m_content += "BT\n";
    if (const Selected wanted{look.font, part, look.size}; std::exchange(selected, wanted) != wanted) {
        m_content += "/" + look.font->name(part) + " ";
        appendOperation(m_content, {look.size}, "Tf");
    }
    const long long x = thousandthsOf(at.x()), y = thousandthsOf(at.y());
    const bool isUpright = look.stretch == 1 && look.slant == 0;
    // Td moves from the start of the last string, so it works only if that one was upright too.
    // The matrix turns y round: from 100 down to 115 is -15. Differences of rounded places keep
    // errors from adding up.
    if (std::exchange(m_isUpright, isUpright) && isUpright) {
        addPlace(x - m_x, m_y - y, " Td(");
    } else if (isUpright) {
        m_content += "1 0 0 -1 ";
        addPlace(x, y, " Tm\n(");
    } else {
        appendOperation(m_content, {look.stretch, 0, look.slant, -1, double(x) / 1000, double(y) / 1000}, "Tm");
        m_content += '(';
    }
    m_x = x;
    m_y = y;
    m_next = at;
    m_isInString = true;
}

void TextObject::addPlace(long long x, long long y, std::string_view operation) {
    char place[2 * kLongestNumber + 1];
    char* end = writeThousandths(place, x);
    *end++ = ' ';
    end = writeThousandths(end, y);
    m_content.append(place, std::size_t(end - place)) += operation;
}

void TextObject::endString() {
    if (std::exchange(m_isInString, false))
        m_content += ")Tj\n";
}

void TextObject::end() {
    endString();
    if (std::exchange(m_isOpen, false))
        m_content += "ET\n";
    // Each BT resets the matrix, so the next string has to tell its whole place.
    m_isUpright = false;
}

} // namespace cvpdf
