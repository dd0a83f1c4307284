#include "platform/draw/text/lines.h"

#include <QTextBoundaryFinder>

namespace {
constexpr std::u16string_view kEllipsis = u"...";
constexpr std::u16string_view kDateMarks = u":/.";
constexpr int kTabCharacters = 8;

// With its accents, or an emoji with all that it is made of.
std::size_t firstLetter(std::u16string_view text) {
    constexpr std::size_t kLongest = 64;
    const QString start = QStringView(text.substr(0, kLongest)).toString();
    return std::size_t(QTextBoundaryFinder(QTextBoundaryFinder::Grapheme, start).toNextBoundary());
}

bool isDigit(std::u16string_view text, std::size_t at) {
    return at < text.size() && QChar::isDigit(text[at]);
}

// As in "8:30", "3/4" and "1.5.2024", but not in the telephone number "0711/123 456".
bool isInDate(std::u16string_view text, std::size_t mark) {
    const bool isLong = isDigit(text, mark - 2) && isDigit(text, mark - 3);
    return mark < text.size() && kDateMarks.find(text[mark]) != kDateMarks.npos && isDigit(text, mark - 1) &&
           isDigit(text, mark + 1) && !isLong;
}

// As in "8:30 100", but not in "7/10 000", the scale "1:2 500" and the telephone number "01/234 567".
bool isBehindDate(std::u16string_view text, std::size_t blank) {
    const std::size_t mark = text.find_last_not_of(u"0123456789", blank - 1);
    const std::size_t digits = blank - mark - 1;
    if (!isInDate(text, mark) || digits == 3 || text[blank + 1] == u'0')
        return false;
    const bool isScale = text[mark] != u'.' && text[mark - 1] == u'1' && !isDigit(text, mark - 2) && digits < 4;
    return !isScale;
}

// As in "1 234".
bool isInNumber(std::u16string_view text, std::size_t blank) {
    return blank > 0 && isDigit(text, blank - 1) && isDigit(text, blank + 1) && isDigit(text, blank + 2) &&
           isDigit(text, blank + 3) && !isDigit(text, blank + 4) && !isBehindDate(text, blank);
}

// As in "1, 2" and "1 2", but not in "$ 5" and "( 5 )".
bool isBetweenNumbers(std::u16string_view text, std::size_t blank) {
    const std::size_t before = text.find_last_not_of(u' ', blank);
    return before != text.npos && (isDigit(text, before) || QStringView(u",;.:/").contains(text[before]));
}

// The finder parts ".5" and "-$5", where the rest alone would be another number, and keeps lists of numbers and
// dates in one piece.
QString withPlainNumbers(std::u16string_view text) {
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
} // namespace

CVPreparedText::CVPreparedText(std::u16string_view text, CVTextFlags flags) : m_text(text) {
    const bool hasPrefixes = !flags.has(CVTextBit::noPrefix) && text.find(u'&') != text.npos;
    const bool keepsTabs = flags.has(CVTextBit::expandTabs) && !flags.has(CVTextBit::wordBreak);
    const bool hasTabs = !keepsTabs && text.find(u'\t') != text.npos;
    const bool joinsLines = flags.has(CVTextBit::singleLine) && text.find_first_of(u"\r\n") != text.npos;
    if (!hasPrefixes && !hasTabs && !joinsLines)
        return;
    for (std::size_t i = 0; i < text.size(); ++i) {
        char16_t c = text[i];
        if (hasPrefixes && c == u'&') {
            if (++i == text.size())
                break;
            c = text[i];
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

std::vector<CVTextLine> CVLineBreaker::breakLines(std::u16string_view text, double width) const {
    std::vector<CVTextLine> lines;
    if (m_flags.has(CVTextBit::singleLine)) {
        lines.push_back({text});
        return lines;
    }
    while (true) {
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
    return &m_breaking != &m_glyphs && m_breaking.width(text) <= std::round(width * m_breakScale) + 0.5;
}

std::u16string CVLineBreaker::withEllipsis(std::u16string_view text, double width) const {
    const std::size_t count = m_glyphs.fitting(text, width - m_glyphs.width(kEllipsis));
    return std::u16string(text.substr(0, count)).append(kEllipsis);
}

void CVLineBreaker::wrap(std::u16string_view text, double width, std::vector<CVTextLine>& lines) const {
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
std::size_t CVLineBreaker::breakPosition(std::u16string_view text, double width) const {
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
