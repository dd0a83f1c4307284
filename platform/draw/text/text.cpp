#include "platform/draw/text/text.h"

#include "platform/draw/device.h"
#include "platform/draw/text/glyphs.h"

#include <QTextBoundaryFinder>

#include <cmath>
#include <optional>

namespace {
constexpr std::u16string_view kEllipsis = u"...";
constexpr std::u16string_view kDateMarks = u":/.";
constexpr int kTabCharacters = 8;

struct Line {
    std::u16string_view text;
    bool endsParagraph = true;
};

// The text as it is drawn: without prefix marks, tabs and line ends where those are only blanks.
struct Prepared {
    std::u16string_view text;
    std::u16string changed;
    std::size_t underlined = std::u16string::npos; // the character behind a prefix mark
};

void prepare(std::u16string_view text, CVTextFlags flags, Prepared& result) {
    const bool hasPrefixes = !flags.has(CVTextBit::noPrefix) && text.find(u'&') != text.npos;
    const bool keepsTabs = flags.has(CVTextBit::expandTabs) && !flags.has(CVTextBit::wordBreak);
    const bool hasTabs = !keepsTabs && text.find(u'\t') != text.npos;
    const bool joinsLines = flags.has(CVTextBit::singleLine) && text.find_first_of(u"\r\n") != text.npos;
    result.text = text;
    if (!hasPrefixes && !hasTabs && !joinsLines)
        return;
    for (std::size_t i = 0; i < text.size(); ++i) {
        char16_t c = text[i];
        if (hasPrefixes && c == u'&') {
            if (++i == text.size())
                break;
            c = text[i];
            if (c != u'&')
                result.underlined = result.changed.size();
        }
        if (joinsLines && c == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
            continue;
        const bool isBlank = (hasTabs && c == u'\t') || (joinsLines && (c == u'\r' || c == u'\n'));
        result.changed += isBlank ? u' ' : c;
    }
    result.text = result.changed;
}

class Layout {
public:
    Layout(const CVFont& font, CVTextFlags flags, const CVLineBreaks* breaks)
        : m_glyphs(CVGlyphs::of(font)), m_breaking(breaks ? CVGlyphs::of(breaks->font) : m_glyphs),
          m_breakScale(breaks ? breaks->scale : 1), m_flags(flags),
          m_tab(font.metrics().averageCharWidth * kTabCharacters) {}

    double width(std::u16string_view text) const {
        const bool isRightToLeft = m_flags.has(CVTextBit::rightToLeft);
        if (!m_flags.has(CVTextBit::expandTabs) || text.find(u'\t') == text.npos)
            return m_glyphs.width(text, isRightToLeft);
        double x = 0;
        forEachTabbedPart(text,
                          [&](std::u16string_view part, double at) { x = at + m_glyphs.width(part, isRightToLeft); });
        return x;
    }

    template <typename Draw>
    void forEachTabbedPart(std::u16string_view text, Draw draw) const {
        double x = 0;
        while (true) {
            const std::size_t tab = text.find(u'\t');
            const std::u16string_view part = text.substr(0, tab);
            draw(part, x);
            if (tab == text.npos)
                return;
            x += m_glyphs.width(part);
            x = (std::floor(x / m_tab) + 1) * m_tab;
            text.remove_prefix(tab + 1);
        }
    }

    void breakLines(std::u16string_view text, double width, std::vector<Line>& lines) const {
        if (m_flags.has(CVTextBit::singleLine)) {
            lines.push_back({text});
            return;
        }
        while (true) {
            const std::size_t end = text.find_first_of(u"\r\n");
            const std::u16string_view paragraph = text.substr(0, end);
            if (m_flags.has(CVTextBit::wordBreak))
                wrap(paragraph, width, lines);
            else
                lines.push_back({paragraph});
            if (end == text.npos)
                return;
            const bool isPair = text.substr(end).starts_with(u"\r\n");
            text.remove_prefix(end + (isPair ? 2 : 1));
        }
    }

    // What fits into the line where lines are broken for another device must not be cut here.
    bool fitsElsewhere(std::u16string_view text, double width) const {
        return &m_breaking != &m_glyphs && m_breaking.width(text) <= std::round(width * m_breakScale) + 0.5;
    }

    std::u16string withEllipsis(std::u16string_view text, double width) const {
        const std::size_t count = m_glyphs.fitting(text, width - m_glyphs.width(kEllipsis));
        return std::u16string(text.substr(0, count)).append(kEllipsis);
    }

private:
    void wrap(std::u16string_view text, double width, std::vector<Line>& lines) const {
        while (true) {
            const std::size_t end = breakPosition(text, width);
            if (end == text.size()) {
                lines.push_back({text});
                return;
            }
            const std::u16string_view line = text.substr(0, end);
            lines.push_back({line.substr(0, line.find_last_not_of(u' ') + 1), false});
            text.remove_prefix(std::min(text.find_first_not_of(u' ', end), text.size()));
            if (text.empty())
                return;
        }
    }

    // Behind the last word that fits, or in the middle of a word that is wider than the whole line.
    std::size_t breakPosition(std::u16string_view text, double width) const {
        if (m_breakScale != 1)
            width = std::round(width * m_breakScale); // fields have whole pixels there
        const std::size_t fitting = m_breaking.fitting(text, width);
        if (fitting == text.size() || (text[fitting] == u' ' && !isInNumber(text, fitting)))
            return fitting;
        if (fitting == 0)
            return firstLetter(text);
        constexpr std::size_t kAhead = 16; // to see what the next word is
        const QString seen = withPlainNumbers(text.substr(0, fitting + kAhead));
        QTextBoundaryFinder finder(QTextBoundaryFinder::Line, seen);
        finder.setPosition(qsizetype(fitting));
        const qsizetype last = finder.isAtBoundary() ? finder.position() : finder.toPreviousBoundary();
        qsizetype end = last;
        while (end > 0 && isInDate(text, std::size_t(end) - 1))
            end = finder.toPreviousBoundary();
        if (end > 0 && end == last)
            return std::size_t(end);
        // The finder keeps "8:30" with the bracket before it, and an opening bracket with the quotation mark before
        // it, even across a blank.
        const std::size_t start = text.find_first_not_of(u' '), lastBlank = text.rfind(u' ', fitting);
        std::size_t blank = lastBlank;
        while (blank != text.npos && isInNumber(text, blank))
            blank = text.rfind(u' ', blank - 1);
        if (blank != text.npos && blank > start && qsizetype(blank) > end)
            return blank;
        if (end > 0)
            return std::size_t(end);
        if (lastBlank != text.npos && lastBlank > start) // of a number that is wider than the line
            return lastBlank;
        // Of "1/2/3/4" the finder parts only the first number.
        return last > 0 ? text.find_last_of(kDateMarks, fitting - 1) + 1 : fitting;
    }

    // With its accents, or an emoji with all that it is made of.
    static std::size_t firstLetter(std::u16string_view text) {
        constexpr std::size_t kLongest = 64;
        const QString start = QStringView(text.substr(0, kLongest)).toString();
        return std::size_t(QTextBoundaryFinder(QTextBoundaryFinder::Grapheme, start).toNextBoundary());
    }

    static bool isDigit(std::u16string_view text, std::size_t at) {
        return at < text.size() && QChar::isDigit(text[at]);
    }

    // As in "8:30", "3/4" and "1.5.2024", but not in the telephone number "0711/123 456".
    static bool isInDate(std::u16string_view text, std::size_t mark) {
        const bool isLong = isDigit(text, mark - 2) && isDigit(text, mark - 3);
        return mark < text.size() && kDateMarks.find(text[mark]) != kDateMarks.npos && isDigit(text, mark - 1) &&
               isDigit(text, mark + 1) && !isLong;
    }

    // As in "8:30 100", but not in "7/10 000", the scale "1:2 500" and the telephone number "01/234 567".
    static bool isBehindDate(std::u16string_view text, std::size_t blank) {
        const std::size_t mark = text.find_last_not_of(u"0123456789", blank - 1);
        const std::size_t digits = blank - mark - 1;
        if (!isInDate(text, mark) || digits == 3 || text[blank + 1] == u'0')
            return false;
        const bool isScale = text[mark] != u'.' && text[mark - 1] == u'1' && !isDigit(text, mark - 2) && digits < 4;
        return !isScale;
    }

    // As in "1 234".
    static bool isInNumber(std::u16string_view text, std::size_t blank) {
        return blank > 0 && isDigit(text, blank - 1) && isDigit(text, blank + 1) && isDigit(text, blank + 2) &&
               isDigit(text, blank + 3) && !isDigit(text, blank + 4) && !isBehindDate(text, blank);
    }

    // As in "1, 2" and "1 2", but not in "$ 5" and "( 5 )".
    static bool isBetweenNumbers(std::u16string_view text, std::size_t blank) {
        const std::size_t before = text.find_last_not_of(u' ', blank);
        return before != text.npos && (isDigit(text, before) || QStringView(u",;.:/").contains(text[before]));
    }

    // The finder parts ".5" and "-$5", where the rest alone would be another number, and keeps lists of numbers and
    // dates in one piece.
    static QString withPlainNumbers(std::u16string_view text) {
        constexpr char16_t kBreak = 0x200B, kNoBreak = 0x00A0;
        std::u16string plain(text);
        for (std::size_t i = text.size() - 1; i-- > 0;) { // from the end, for the points of "...5"
            if (text[i] == u'-' && QChar::category(text[i + 1]) == QChar::Symbol_Currency)
                plain[i + 1] = u'0';
            else if (isDigit(plain, i + 1) && (text[i] == u'.' || text[i] == u','))
                plain[i] = u'0';
            else if (isDigit(plain, i + 1) && text[i] == u' ' && isBetweenNumbers(text, i))
                plain[i] = isInNumber(text, i) ? kNoBreak : kBreak;
        }
        return QString::fromStdU16String(plain);
    }

    CVGlyphs &m_glyphs, &m_breaking;
    double m_breakScale;
    CVTextFlags m_flags;
    double m_tab;
};

int lineHeight(const CVFont& font, CVTextFlags flags) {
    const CVTextMetrics& metrics = font.metrics();
    return metrics.height + (flags.has(CVTextBit::externalLeading) ? metrics.externalLeading : 0);
}

// Places the lines of one text and draws those that can be seen.
class Drawing {
public:
    Drawing(CVDevice& device, const CVRect& rect, const CVFont& font, CVTextFlags flags, const CVLineStyle& style,
            const CVLineBreaks* breaks)
        : m_device(device), m_rect(rect), m_font(font), m_flags(flags), m_style(style), m_layout(font, flags, breaks) {}

    int draw(std::u16string_view text) {
        Prepared prepared;
        // Most texts are one line that stays as it is.
        const Line whole{text};
        if (m_flags.has(CVTextBit::singleLine) &&
            std::ranges::none_of(text, [](char16_t c) { return c < u' ' || c == u'&'; }))
            return draw({&whole, 1}, prepared);
        prepare(text, m_flags, prepared);
        std::vector<Line> lines;
        m_layout.breakLines(prepared.text, m_rect.width(), lines);
        return draw(lines, prepared);
    }

private:
    int draw(std::span<const Line> lines, const Prepared& prepared) {
        const int height = lineHeight(m_font, m_flags);
        const int total = height * int(lines.size());
        int y = m_rect.top;
        if (m_flags.has(CVTextBit::verticalCenter))
            y += (m_rect.height() - total) / 2;
        else if (m_flags.has(CVTextBit::bottom))
            y = m_rect.bottom - total;

        bool isClipped = !m_flags.has(CVTextBit::noClip) && (y < m_rect.top || y + total > m_rect.bottom);
        if (isClipped)
            clip();
        // Lines that belong to other pages must not be found in this one's text.
        const bool mayBeOnOtherPages =
            lines.size() > 1 && m_font.spec().escapement == 0 && m_device.metrics().kind != CVDeviceKind::picture;
        const CVRect page = mayBeOnOtherPages ? m_device.clipBounds() : CVRect();
        const auto isOutside = [&](const CVRect& area) { return y + height <= area.top || y >= area.bottom; };
        for (std::size_t i = 0; i < lines.size(); ++i, y += height) {
            if ((isClipped && isOutside(m_rect)) || (mayBeOnOtherPages && isOutside(page)))
                continue;
            const bool isLastSeen = i + 1 < lines.size() && y + 2 * height > m_rect.bottom;
            isClipped |= drawLine(lines[i], y, isLastSeen, isClipped);
        }
        if (prepared.underlined != prepared.text.npos)
            underline(prepared, lines.front().text, y - total);
        if (isClipped)
            m_device.restore();
        return total;
    }

    void clip() {
        m_device.save();
        m_device.clip(m_rect);
    }

    // Tells whether it had to clip.
    bool drawLine(Line line, int y, bool isLastSeen, bool isClipped) {
        double width = m_layout.width(line.text);
        const bool isSqueezed = width > m_rect.width() && m_layout.fitsElsewhere(line.text, m_rect.width());
        std::u16string shortened;
        if (m_flags.has(CVTextBit::endEllipsis) && ((width > m_rect.width() && !isSqueezed) || isLastSeen)) {
            shortened = m_layout.withEllipsis(line.text, m_rect.width());
            line = {shortened};
            width = m_layout.width(line.text);
        }
        CVLineStyle style = m_style;
        std::optional<CVSavedState> squeezed;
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
        const bool clips = !isClipped && !m_flags.has(CVTextBit::noClip) && width > m_rect.width() + 1;
        if (clips)
            clip();

        const double x = left(width);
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

    double left(double width) const {
        if (m_flags.has(CVTextBit::right))
            return m_rect.right - width;
        return m_flags.has(CVTextBit::center) ? m_rect.left + (m_rect.width() - width) / 2 : m_rect.left;
    }

    void underline(const Prepared& prepared, std::u16string_view line, int y) {
        if (prepared.underlined >= line.size())
            return;
        const double start = left(m_layout.width(line)) + m_layout.width(line.substr(0, prepared.underlined));
        const double width = m_layout.width(line.substr(prepared.underlined, 1));
        const int below = y + m_font.metrics().ascent + 1;
        m_device.fillRect(CVRect::at(int(std::lround(start)), below, std::max(1, int(std::lround(width))), 1),
                          m_style.color, m_style.transparency);
    }

    CVDevice& m_device;
    const CVRect& m_rect;
    const CVFont& m_font;
    CVTextFlags m_flags;
    CVLineStyle m_style;
    Layout m_layout;
};
} // namespace

int ShrDrawText(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font, CVTextFlags flags,
                CVColor color, int transparency, const CVLineBreaks* breaks) {
    const CVLineStyle style{color, transparency, 0, flags.has(CVTextBit::rightToLeft)};
    return Drawing(device, rect, font, flags, style, breaks).draw(text);
}

CVSize ShrMeasureText(std::u16string_view text, int width, const CVFont& font, CVTextFlags flags,
                      const CVLineBreaks* breaks) {
    Prepared prepared;
    prepare(text, flags, prepared);
    const Layout layout(font, flags, breaks);
    std::vector<Line> lines;
    layout.breakLines(prepared.text, width, lines);
    double widest = 0;
    for (const Line& line : lines)
        widest = std::max(widest, layout.width(line.text));
    return {cvWholePixels(widest), lineHeight(font, flags) * int(lines.size())};
}

int ShrDrawEscapedText(CVDevice& device, std::u16string_view text, const CVRect& rect, const CVFont& font,
                       CVTextFlags flags, CVColor color, CVPoint about, int transparency) {
    CVSavedState saved(device);
    device.rotate(-font.spec().escapement / 10.0, about);
    return ShrDrawText(device, text, rect, font, flags, color, transparency);
}
