/*
 * Cuts a text file into lines and fields, going by the separator and by how the file marks signs
 * that belong to a text. The separator comes from a line that names it, or is judged from the text
 * still unread; readLine() then takes one line at a time. It tries a quick way for simple lines
 * and goes field by field through the others. Both ways leave one string for the line and fields
 * that are positions in it, so what textOf() gives out lasts only until the next line is read.
 */
#include "rf/output/import/named/text/text_lines.h"

#include "include/rowframe/files.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/readers.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kOpenQuote = u" has a quote that is never closed";
constexpr std::u16string_view kQuoteInside = u" has a quote inside a text in quotes: it must be doubled";

ShrTextPieces open(const std::u16string& file) {
    std::optional<ShrTextPieces> pieces = ShrTextPieces::ofFile(file);
    return pieces ? std::move(*pieces) : throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
}

// CR LF counts once, by its LF: a CR LF b CR c has two.
int countLineEnds(std::u16string_view text) {
    int count = 0;
    for (size_t i = 0; i < text.size(); ++i)
        count += text[i] == u'\n' || (text[i] == u'\r' && !text.substr(i + 1).starts_with(u'\n'));
    return count;
}

// Letter and sign have the same place in both lists. Any other sign stands for itself: a backslash
// before a quote gives the quote.
char16_t meantBy(char16_t escaped) {
    constexpr std::u16string_view kLetters = u"ntrbfv", kSigns = u"\n\t\r\b\f\v";
    const size_t known = kLetters.find(escaped);
    return known == kLetters.npos ? escaped : kSigns[known];
}

} // namespace

// readSeparator() takes from m_text and sets m_separator, so both must be declared before
// m_tellsSeparator. With hasTabs it is not called, and the separator stays the tab.
RFTextLines::RFTextLines(const std::u16string& file, bool hasTabs)
    : m_text(open(file)), m_tellsSeparator(hasTabs || readSeparator()) {}

// Spreadsheets read it from a line of its own: sep=;
bool RFTextLines::readSeparator() {
    constexpr std::u16string_view kWord = u"sep=";
    constexpr size_t kLength = kWord.size() + 1;
    if (!m_text.has(kLength) || !ShrEqualsIgnoringCase(m_text.first(kWord.size()), kWord) ||
        (m_text.has(kLength + 1) && !RFLongText::isLineEnd(m_text[kLength])))
        return false;
    m_separator = m_text.take(kLength).back();
    return true;
}

void RFTextLines::findSeparator(const ShrRegion& region) {
    if (m_tellsSeparator)
        return;
    const std::u16string_view beginning = m_text.beginning();
    const std::u16string_view line = beginning.substr(0, beginning.find_first_of(u"\r\n"));
    // A tab overrules this when it is at least as frequent in the line, a | only when it is more
    // frequent: against one comma, one tab is enough, but it takes two |.
    m_separator = rfSeparatorOf(beginning, region);
    // As clients of databases write them into any file. A heading may have a comma, and hardly a tab.
    for (const auto& [other, fewest] : {std::pair(u'\t', 0), std::pair(u'|', 1)})
        if (std::ranges::count(line, other) >= std::max<ptrdiff_t>(std::ranges::count(line, m_separator) + fewest, 1))
            m_separator = other;
}

void RFTextLines::readLine() {
    m_texts.clear();
    m_fields.clear();
    // A plain line is taken only once all of it has passed, so after a false readFields() finds
    // the text untouched.
    if (marks != Marks::quotes || !readPlainLine())
        readFields();
    m_hasEnd = m_text.has(1);
    if (m_hasEnd)
        takeLineEnd();
}

// In most lines, the fields are all that stands between the separators, or between quotes beside them. False for any
// other line.
bool RFTextLines::readPlainLine() {
    const std::u16string_view line =
        m_text.first(m_text.findEnd(0, [](char16_t c) { return RFLongText::isLineEnd(c); }));
    // Runs once for an empty line, and once more behind a separator at the end: a; gives two
    // fields, the second one empty.
    for (size_t begin = 0, end = 0; end < line.size() || m_fields.empty(); begin = end + 1) {
        const bool isText = begin < line.size() && line[begin] == u'"';
        end = std::min(line.find(isText ? u'"' : m_separator, begin + isText), line.size());
        const std::u16string_view field = line.substr(begin + isText, end - begin - isText);
        // A closing quote must stand right before a separator or the end of the line. Doubled
        // quotes, line ends in quotes and blanks before a quote are left to readQuoted().
        if (isText ? end == line.size() || (++end < line.size() && line[end] != m_separator)
                   : field.starts_with(u' ') && field.find(u'"') != field.npos)
            return false;
        m_fields.push_back({begin + isText, field.size(), isText});
    }
    // Keeps quotes and separators, too, as the fields step over them: in "a";b they are at 1 and
    // 4.
    m_texts = m_text.take(line.size());
    return true;
}

void RFTextLines::readFields() {
    m_fields.clear(); // some may have been plain
    do {
        const size_t begin = m_texts.size();
        const bool isText = marks == Marks::quotes || marks == Marks::none ? readQuoted() : readEscaped();
        // Behind readEscaped() nothing of the field is left, and this adds nothing. Behind
        // readQuoted() it takes the field as it stands.
        if (!isText)
            m_texts += m_text.take(lengthOfField());
        m_fields.push_back({begin, m_texts.size() - begin, isText});
    } while (m_text.accept(m_separator));
}

size_t RFTextLines::filled() const {
    size_t count = m_fields.size();
    while (count > 0 && m_fields[count - 1].size == 0)
        --count;
    return count;
}

bool RFTextLines::isAtFieldEnd(size_t at) {
    return !m_text.has(at + 1) || m_text[at] == m_separator || RFLongText::isLineEnd(m_text[at]);
}

size_t RFTextLines::lengthOfField() {
    return m_text.findEnd(0, [this](char16_t c) { return c == m_separator || RFLongText::isLineEnd(c); });
}

// False when the field has no value, or no quotes where texts have them.
bool RFTextLines::readEscaped() {
    const bool hasQuotes = marks == Marks::backslashesInQuotes, isInQuotes = hasQuotes && m_text.accept(u'"');
    const size_t length = isInQuotes ? 0 : lengthOfField();
    // Compared before backslashes are resolved, as the sign for no value may have one itself.
    // Within quotes it is a text.
    if (!isInQuotes && (m_text.first(length) == none || (length == 0 && hasQuotes))) {
        m_text.take(length);
        return false;
    }
    while (isInQuotes ? !m_text.isAt(u'"') : !isAtFieldEnd(0)) {
        if (!m_text.has(1))
            refuse(kOpenQuote);
        const char16_t c = m_text.take(1)[0];
        const bool isMark = c == u'\\' && m_text.has(1);
        // Must look at the escaped sign before the next statement takes it: a backslash before a
        // real line feed counts a line, one before the letter n does not.
        m_line += (isMark ? m_text[0] : c) == u'\n';
        m_texts += isMark ? meantBy(m_text.take(1)[0]) : c;
    }
    if (isInQuotes && (m_text.take(1), !isAtFieldEnd(0)))
        refuse(kQuoteInside);
    return isInQuotes || !hasQuotes;
}

void RFTextLines::refuse(std::u16string_view why) const {
    throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"line " + ShrIntegerText(m_line) + std::u16string(why));
}

// False when the field has no quotes around it. Between commas, blanks may stand around those.
bool RFTextLines::readQuoted() {
    const bool isTabbed = m_separator == u'\t';
    // Only looks ahead: nothing is taken before the field is known to be sound, so false leaves
    // the text where it was.
    size_t at = 0;
    const auto passBlanks = [&] {
        while (!isTabbed && m_text.has(at + 1) && (m_text[at] == u' ' || m_text[at] == u'\t'))
            ++at;
    };
    const auto isQuote = [&] { return m_text.has(at + 1) && m_text[at] == u'"'; };
    passBlanks();
    if (!isQuote())
        return false;
    const size_t begin = m_texts.size();
    int lines = 0;
    ++at;
    for (bool isDoubled = true; isDoubled;) { // up to the next quote, which belongs to the text when it is doubled
        const size_t quote = m_text.findEnd(at, [](char16_t c) { return c == u'"'; });
        if (!m_text.has(quote + 1))
            refuse(kOpenQuote);
        const bool isOpen = marks == Marks::none;
        // Where quotes are not doubled, one goes on as text unless the field ends behind it: "a
        // "b" c" gives a "b" c.
        isDoubled = isOpen ? !isAtFieldEnd(quote + 1) : m_text.has(quote + 2) && m_text[quote + 1] == u'"';
        if (isOpen && isDoubled) { // it is single
            m_texts += m_text.first(quote + 1).substr(at);
            at = quote + 1;
            continue;
        }
        // Of a doubled quote, the first is kept and the second passed: "a""b" gives a" and then b.
        const std::u16string_view piece = m_text.first(quote + isDoubled).substr(at);
        m_texts += piece;
        lines += countLineEnds(piece);
        at = quote + 1 + isDoubled;
    }
    passBlanks();
    if (!isAtFieldEnd(at)) {
        if (!isTabbed)
            refuse(kQuoteInside);
        m_texts.resize(begin); // an ordinary text that begins with a word in quotes
        return false;
    }
    // Added only now, as after a false the same characters are read again. Until here, refuse()
    // names the line where the field begins.
    m_line += lines;
    m_text.take(at);
    return true;
}

void RFTextLines::takeLineEnd() {
    ++m_line;
    m_text.take(m_text[0] == u'\r' && m_text.has(2) && m_text[1] == u'\n' ? 2 : 1);
}
