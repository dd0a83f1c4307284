/*
 * Prepares text for drawing and decides where its lines end. CVPreparedText strips prefix marks,
 * tabs and line ends that are not to be drawn. CVLineBreaker cuts a text at its line ends and, if
 * words wrap, at the last good place that fits. Its widths can come from a second font and scale,
 * so that lines end where they would on another device. Lines are views into the text handed in,
 * which has to outlive them.
 */
#include "platform/draw/text/lines.h"

#include <QTextBoundaryFinder>

#include <algorithm>
#include <optional>

namespace {
constexpr std::u16string_view kEllipsis = u"...";
constexpr int kTabCharacters = 8;

// The length of the first letter with its accents, or of an emoji with all that it is made of.
std::size_t firstLetter(std::u16string_view text) {
    constexpr std::size_t kLongest = 64;
    const QString start = QStringView(text.substr(0, kLongest)).toString();
    return std::size_t(QTextBoundaryFinder(QTextBoundaryFinder::Grapheme, start).toNextBoundary());
}

bool isDigit(std::u16string_view text, std::size_t at) {
    return at < text.size() && QChar::isDigit(text[at]);
}

// Whether the blank groups the digits of a number, as in "1 234".
bool groupsDigits(std::u16string_view text, std::size_t blank) {
    // In "1 234" the blank at 1 has a digit before it and exactly three behind it. "1 2345" fails,
    // as a fourth digit follows.
    return blank > 0 && isDigit(text, blank - 1) && isDigit(text, blank + 1) && isDigit(text, blank + 2) &&
           isDigit(text, blank + 3) && !isDigit(text, blank + 4);
}

bool isHyphen(char16_t c) {
    return c == u'-' || c == u'\u2010' || c == u'\u00AD';
}

// Whether a line may end at any letter of this script, as it has no blanks between words, or at this blank.
bool partsAnywhere(char16_t c) {
    // A match is just a reason to ask: breakPosition() leaves the decision to Qt's line
    // boundaries. The last range takes in surrogates too.
    const auto isWithin = [c](char16_t first, char16_t last) { return c >= first && c <= last; };
    return isWithin(u'\u0E00', u'\u0EFF') || isWithin(u'\u1000', u'\u109F') || isWithin(u'\u1780', u'\u17FF') ||
           isWithin(u'\u2000', u'\u200B') || c >= u'\u2E80';
}
} // namespace

CVPreparedText::CVPreparedText(std::u16string_view text, CVTextFlags flags) : m_text(text) {
    const bool hasPrefixes = !flags.has(CVTextBit::noPrefix) && text.find(u'&') != text.npos;
    const bool keepsTabs = flags.has(CVTextBit::expandTabs) && !flags.has(CVTextBit::wordBreak);
    const bool hasTabs = !keepsTabs && text.find(u'\t') != text.npos;
    const bool joinsLines = flags.has(CVTextBit::singleLine) && text.find_first_of(u"\r\n") != text.npos;
    // Without changes the view stays on the caller's text. Otherwise it points into m_changed, and
    // the view in a copy would still point into the first object.
    if (!hasPrefixes && !hasTabs && !joinsLines)
        return;
    for (std::size_t i = 0; i < text.size(); ++i) {
        char16_t c = text[i];
        // "&File" becomes "File" with underlined() 0, and "&&" a single "&" that is not
        // underlined. A mark at the end or before a blank stays as it is. Of several marks the
        // last one counts.
        if (hasPrefixes && c == u'&' && i + 1 < text.size() && text[i + 1] != u' ') {
            c = text[++i];
            if (c != u'&')
                m_underlined = m_changed.size();
        }
        if (joinsLines && c == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
            continue;
        const bool isBlank = (hasTabs && c == u'\t') || (joinsLines && (c == u'\r' || c == u'\n'));
        m_changed += isBlank ? u' ' : c;
    }
    m_text = m_changed;
}

// Without breaks both references name the same glyphs, and fitsElsewhere() tells from their
// addresses that there is no other device to ask.
CVLineBreaker::CVLineBreaker(const CVFont& font, CVTextFlags flags, const CVLineBreaks* breaks)
    : m_glyphs(CVGlyphs::of(font)), m_breaking(breaks ? CVGlyphs::of(breaks->font) : m_glyphs),
      m_breakScale(breaks ? breaks->scale : 1), m_flags(flags),
      m_tab(font.metrics().averageCharWidth * kTabCharacters) {}

double CVLineBreaker::width(std::u16string_view text) const {
    const bool isRightToLeft = m_flags.has(CVTextBit::rightToLeft);
    if (!m_flags.has(CVTextBit::expandTabs) || text.find(u'\t') == text.npos)
        return m_glyphs.width(text, isRightToLeft);
    double x = 0;
    forEachTabbedPart(text, [&](std::u16string_view part, double at) { x = at + m_glyphs.width(part, isRightToLeft); });
    return x;
}

bool CVLineBreaker::staysOnOneLine(std::u16string_view text, double width) const {
    const bool hasPrefixes = !m_flags.has(CVTextBit::noPrefix);
    const auto isSpecial = [&](char16_t c) { return c < u' ' || (hasPrefixes && c == u'&'); };
    if (text.size() >= kCVLongText || std::ranges::any_of(text, isSpecial))
        return false;
    const bool isWrapped = m_flags.has(CVTextBit::wordBreak) && !m_flags.has(CVTextBit::singleLine);
    return !isWrapped || countFitting(text, width) == text.size();
}

std::vector<CVTextLine> CVLineBreaker::breakLines(std::u16string_view text, double width) const {
    std::vector<CVTextLine> lines;
    if (m_flags.has(CVTextBit::singleLine)) {
        lines.push_back({text});
        return lines;
    }
    while (true) {
        // An empty paragraph still gives a line: "a\n\nb" makes three, and "a\n" two, the second
        // one empty.
        const std::size_t end = text.find_first_of(u"\r\n");
        const std::u16string_view paragraph = text.substr(0, end);
        if (m_flags.has(CVTextBit::wordBreak))
            wrap(paragraph, width, lines);
        else
            lines.push_back({paragraph});
        if (end == text.npos)
            return lines;
        const bool isPair = text.substr(end).starts_with(u"\r\n");
        text.remove_prefix(end + (isPair ? 2 : 1));
    }
}

bool CVLineBreaker::fitsElsewhere(std::u16string_view text, double width) const {
    // A width of 33 at a scale of 1.5 is 49.5, rounded to 50; up to 50.5 passes.
    return &m_breaking != &m_glyphs && m_breaking.width(text) <= std::round(width * m_breakScale) + 0.5;
}

std::u16string CVLineBreaker::withEllipsis(std::u16string_view text, double width) const {
    const std::size_t count = m_glyphs.fitting(text, width - m_glyphs.width(kEllipsis));
    return std::u16string(text.substr(0, count)).append(kEllipsis);
}

void CVLineBreaker::wrap(std::u16string_view text, double width, std::vector<CVTextLine>& lines) const {
    while (true) {
        // This gives at least 1 for a text that is not empty, so the loop ends. Blanks at the
        // break belong to neither line, and those at the end of the paragraph open no further one.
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

std::size_t CVLineBreaker::countFitting(std::u16string_view text, double width) const {
    // Fields have whole pixels on the other device.
    return m_breaking.fitting(text, m_breakScale == 1 ? width : std::round(width * m_breakScale));
}

// A line ends at a blank that does not group the digits of one number; inside a word only behind a hyphen, or between
// letters that need no blanks. What is wider than a whole line parts where it must.
std::size_t CVLineBreaker::breakPosition(std::u16string_view text, double width) const {
    const std::size_t fitting = countFitting(text, width);
    if (fitting == text.size())
        return fitting;
    if (fitting == 0)
        return firstLetter(text);
    constexpr std::size_t kAhead = 16; // to see what the next word is
    std::optional<QTextBoundaryFinder> finder;
    // A hyphen counts behind a letter or digit, so "-5" stays whole. The finder is made when a
    // place first needs it and serves the rest of the loop.
    const auto mayPart = [&](std::size_t at) {
        const char16_t before = text[at - 1];
        if (!partsAnywhere(before) && !partsAnywhere(text[at]) &&
            !(isHyphen(before) && at > 1 && QChar::isLetterOrNumber(text[at - 2])))
            return false;
        if (!finder)
            finder.emplace(QTextBoundaryFinder::Line, QStringView(text.substr(0, fitting + kAhead)).toString());
        finder->setPosition(qsizetype(at));
        return finder->isAtBoundary();
    };
    const std::size_t start = std::min(text.find_first_not_of(u' '), fitting);
    std::size_t insideNumber = 0;
    // Goes back from the first character that does not fit. If six characters of "one two" fit, 6,
    // 5 and 4 are refused and the blank at 3 ends the line. Leading blanks are left out, as a
    // break there would give an empty line.
    for (std::size_t end = fitting; end > start; --end) {
        if (text[end] == u' ' ? !groupsDigits(text, end) : mayPart(end))
            return end;
        if (text[end] == u' ')
            insideNumber = std::max(insideNumber, end);
    }
    // With no better place a number parts at its rightmost blank; failing that, the line ends
    // where the width does.
    return insideNumber > 0 ? insideNumber : fitting;
}
