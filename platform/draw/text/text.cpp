/*
 * Draws and measures text in a rectangle. A text for which staysOnOneLine() holds takes a short
 * way as a single line; others go through cvBreakText() first. Drawing, measuring and asking for
 * the height make the same test and use the same lineHeight(), so their heights agree. Drawing
 * places the lines one below the other, draws those that can be seen and sets at most one clip for
 * all of them, given back at the end.
 */
#include "platform/draw/text/text.h"

#include "platform/draw/device.h"
#include "platform/draw/text/broken_text.h"
#include "platform/draw/text/glyphs.h"

#include <QChar>
#include <algorithm>
#include <cmath>
#include <optional>

namespace {
int lineHeight(const CVFont& font, CVTextFlags flags) {
    const CVTextMetrics& metrics = font.metrics();
    return metrics.height + (flags.has(CVTextBit::externalLeading) ? metrics.externalLeading : 0);
}

int topOf(const CVRect& rect, int height, const CVFont& font, CVTextFlags flags) {
    if (flags.has(CVTextBit::verticalCenter)) {
        // Where there is too little room, letters keep their accents as long as only descenders are lost.
        const int baseline = rect.bottom - (height - font.metrics().descent);
        // In a field from 0 to 10, a height of 12 with a descent of 3 is centred at -1, but the
        // limit is 0: the top stays and two rows of descenders are lost. With a height of 20 the
        // limit is -7, and centring wins with -5.
        return std::max(rect.top + (rect.height() - height) / 2, std::min(rect.top, baseline));
    }
    return flags.has(CVTextBit::bottom) ? rect.bottom - height : rect.top;
}

double leftOf(const CVRect& rect, double width, CVTextFlags flags) {
    // One pixel too many is forgiven, as in drawLine(), so such a line still follows its
    // alignment.
    if (width > rect.width() + 1 && !flags.has(CVTextBit::noClip)) // of a text that is cut the beginning is seen
        return flags.has(CVTextBit::rightToLeft) ? rect.right - width : rect.left;
    const bool beginsAtRight = flags.has(CVTextBit::justify) && flags.has(CVTextBit::rightToLeft);
    if (flags.has(CVTextBit::right) || beginsAtRight)
        return rect.right - width;
    return flags.has(CVTextBit::center) ? rect.left + (rect.width() - width) / 2 : rect.left;
}

// Places the lines of one text and draws those that can be seen.
class Drawing {
public:
    Drawing(CVDevice& device, const CVRect& rect, const CVFont& font, CVTextFlags flags, const CVLineStyle& style,
            const CVLineBreaks* breaks)
        : m_device(device), m_rect(rect), m_font(font), m_flags(flags), m_style(style), m_breaks(breaks),
          m_layout(font, flags, breaks) {}

    CVSize draw(std::u16string_view text) {
        const CVTextLine whole{text};
        if (m_layout.staysOnOneLine(text, m_rect.width()))
            return drawLines({&whole, 1});
        // The lines are views, so `broken` has to stay until drawLines() is done.
        const auto broken = cvBreakText(text, m_rect.width(), m_font, m_flags, m_breaks);
        return drawLines(broken->lines, broken->prepared.underlined());
    }

private:
    CVSize drawLines(std::span<const CVTextLine> lines, std::size_t underlined = std::u16string::npos) {
        const int height = lineHeight(m_font, m_flags);
        const int total = height * int(lines.size());
        const int top = topOf(m_rect, total, m_font, m_flags);
        bool isClipped = !m_flags.has(CVTextBit::noClip) && (top < m_rect.top || top + total > m_rect.bottom);
        if (isClipped)
            clip();
        const CVRect seen = seenPart({m_rect.left, top, m_rect.right, top + total}, height, isClipped);
        // Starts with the line in which the seen part begins: with the top at 0, lines of 20 and a
        // part from 50 on, that is 40, so two lines are skipped. The part never reaches below the
        // text, so `line` stays within the list.
        for (int y = top + (seen.top - top) / height * height; y < seen.bottom; y += height) {
            const std::size_t line = std::size_t((y - top) / height);
            // True if a further line exists but has no room to stand whole. With lines of 20 in a
            // field down to 50, the line at 20 is such a one, as the next would end at 60.
            const bool isLastSeen = line + 1 < lines.size() && y + 2 * height > m_rect.bottom;
            // Once a line has clipped, the clip holds for the lines after it and for the
            // underline, so one restore() below answers one save().
            isClipped |= drawLine(lines[line], y, isLastSeen, isClipped);
        }
        if (underlined != std::u16string::npos)
            underline(underlined, lines.front().text, top);
        if (isClipped)
            m_device.restore();
        // The width knows only the lines that were drawn, as wide as they were before any
        // shortening; the height counts all lines.
        return {cvWholePixels(m_widest), total};
    }

    // Lines that belong to other pages must not be found in this one's text.
    CVRect seenPart(CVRect text, int lineHeight, bool isClipped) const {
        const auto cut = [&text](int top, int bottom) {
            // The second clamp uses the new top, so a page that misses the text leaves an empty
            // part: 0 to 100 against 200 to 300 gives 100 to 100.
            text.top = std::clamp(top, text.top, text.bottom);
            text.bottom = std::clamp(bottom, text.top, text.bottom);
        };
        if (isClipped)
            cut(m_rect.top, m_rect.bottom);
        if (text.height() > lineHeight && m_font.spec().escapement == 0) {
            const CVRect page = m_device.clipBounds();
            // On a picture a letter may reach into its neighbours' lines.
            const int overhang = m_device.metrics().kind == CVDeviceKind::picture ? lineHeight : 0;
            cut(page.top - overhang, page.bottom + overhang);
        }
        return text;
    }

    void clip() {
        m_device.save();
        m_device.clip(m_rect);
    }

    // Tells whether it had to clip.
    bool drawLine(CVTextLine line, int y, bool isLastSeen, bool isClipped) {
        double width = m_layout.width(line.text);
        m_widest = std::max(m_widest, width);
        const bool isSqueezed = width > m_rect.width() && m_layout.fitsElsewhere(line.text, m_rect.width());
        std::u16string shortened;
        // A line that fits on the other device is squeezed instead, unless it is the last one
        // seen. The new line has endsParagraph set, so shortened text is not justified. It is a
        // view into `shortened`, which therefore lives outside this block.
        if (m_flags.has(CVTextBit::endEllipsis) && ((width > m_rect.width() && !isSqueezed) || isLastSeen)) {
            shortened = m_layout.withEllipsis(line.text, m_rect.width());
            line = {shortened};
            width = m_layout.width(line.text);
        }
        CVLineStyle style = m_style;
        std::optional<CVSavedState> squeezed;
        // The width is asked again, as the dots may have made the line short enough. Moving the
        // left edge to 0 and back keeps it in place: 105 pixels from 10 on, in a field of 100, end
        // at 110.
        if (isSqueezed && width > m_rect.width()) { // the letters become a little narrower
            squeezed.emplace(m_device);
            m_device.translate(m_rect.left, 0);
            m_device.scale(m_rect.width() / width, 1);
            m_device.translate(-m_rect.left, 0);
            width = m_rect.width();
        } else if (m_flags.has(CVTextBit::justify) && !line.endsParagraph) {
            if (const auto blanks = std::ranges::count(line.text, u' ')) {
                style.wordGap = (m_rect.width() - width) / double(blanks);
                width = m_rect.width();
            }
        }
        // Never true after squeezing, as the width is then that of the field. So the save() in
        // clip(), which outlasts this call, does not fall within the shorter life of `squeezed`.
        const bool clips = !isClipped && !m_flags.has(CVTextBit::noClip) && width > m_rect.width() + 1;
        if (clips)
            clip();

        const double x = leftOf(m_rect, width, m_flags);
        const double baseline = y + m_font.metrics().ascent;
        if (line.text.find(u'\t') == line.text.npos) {
            m_device.drawTextLine(line.text, x, baseline, m_font, style);
        } else {
            m_layout.forEachTabbedPart(line.text, [&](std::u16string_view part, double at) {
                m_device.drawTextLine(part, x + at, baseline, m_font, style);
            });
        }
        return clips;
    }

    void underline(std::size_t letter, std::u16string_view line, int y) {
        // The letter counts from the start of the first line; one beyond that line is not
        // underlined.
        if (letter >= line.size())
            return;
        const double start = leftOf(m_rect, m_layout.width(line), m_flags) + m_layout.width(line.substr(0, letter));
        const double width = m_layout.width(line.substr(letter, 1));
        const int below = y + m_font.metrics().ascent + 1;
        m_device.fillRect(CVRect::at(int(std::lround(start)), below, std::max(1, int(std::lround(width))), 1),
                          m_style.color, m_style.transparency);
    }

    CVDevice& m_device;
    const CVRect& m_rect;
    const CVFont& m_font;
    CVTextFlags m_flags;
    CVLineStyle m_style;
    const CVLineBreaks* m_breaks;
    CVLineBreaker m_layout;
    double m_widest = 0;
};
} // namespace

CVSize ShrDrawText(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font,
                   CVTextFlags flags, CVColor color, int transparency, const CVLineBreaks* breaks) {
    // An amount or a telephone number is read from the left in any field.
    const auto isLetter = [](char16_t sign) { return QChar(sign).isLetter(); };
    // Changes how the text is read, not where it stands: the flags keep rightToLeft, so leftOf()
    // still goes by it.
    const bool isRightToLeft = flags.has(CVTextBit::rightToLeft) && std::ranges::any_of(text, isLetter);
    const CVLineStyle style{color, transparency, 0, isRightToLeft};
    return Drawing(device, rect, font, flags, style, breaks).draw(text);
}

bool cvDrawPlainLine(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font,
                     CVTextFlags flags, CVColor color, int transparency) {
    const int height = lineHeight(font, flags);
    const std::optional<double> width = CVGlyphs::of(font).plainWidth(text);
    // Nothing has been drawn when this returns false, so the caller can still draw the text
    // another way. What passes fits in both directions and needs no clip.
    if (!width || *width > rect.width() || height > rect.height())
        return false;
    device.drawTextLine(text, leftOf(rect, *width, flags), topOf(rect, height, font, flags) + font.metrics().ascent,
                        font, {color, transparency});
    return true;
}

CVSize cvMeasureText(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                     const CVLineBreaks* breaks) {
    const CVLineBreaker breaker(font, flags, breaks);
    if (breaker.staysOnOneLine(text, width))
        return {cvWholePixels(breaker.width(text)), lineHeight(font, flags)};
    const auto broken = cvBreakText(text, width, font, flags, breaks);
    const double widest = broken->widestLine(breaker);
    return {cvWholePixels(widest), lineHeight(font, flags) * int(broken->lines.size())};
}

int cvTextHeight(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                 const CVLineBreaks* breaks) {
    const bool isOneLine = CVLineBreaker(font, flags, breaks).staysOnOneLine(text, width);
    return lineHeight(font, flags) * (isOneLine ? 1 : int(cvBreakText(text, width, font, flags, breaks)->lines.size()));
}

std::optional<char32_t> cvMissingCharacter(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                                           const CVLineBreaks* breaks) {
    // kCVLongText is also where staysOnOneLine() gives up, so a long text goes through
    // cvBreakText() here just as when it is drawn or measured.
    return text.size() < kCVLongText ? font.missingCharacter(text)
                                     : cvBreakText(text, width, font, flags, breaks)->missingCharacter(font);
}

CVSize ShrDrawEscapedText(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font,
                          CVTextFlags flags, CVColor color, CVPoint about, int transparency) {
    CVSavedState saved(device);
    // An escapement of 900 turns by -90 about the given point. The rectangle is given as it lies
    // before turning.
    device.rotate(-font.spec().escapement / 10.0, about);
    return ShrDrawText(device, text, rect, font, flags, color, transparency);
}
