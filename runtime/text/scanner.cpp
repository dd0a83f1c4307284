/*
 * Cuts a text into tokens, one at a time and not before somebody asks. scan passes over blanks,
 * tells the class by the first characters and leaves the token waiting in m_token; next hands it
 * out only when its class is the wanted one, so a caller can try one class after another. m_end is
 * where the waiting token ends and m_taken where the last one handed out did; lines, columns and
 * the rest of the text go by m_taken. Tokens are views of the text itself, apart from quoted ones
 * with escapes.
 */
#include "runtime/text/scanner.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// From 0x80 on everything counts as a letter, so both halves of a surrogate pair stay in the word.
bool beginsWord(char16_t c) {
    return ShrIsLetter(c) || c == u'_' || c == u'$' || c >= 0x80;
}

bool continuesWord(char16_t c) {
    return beginsWord(c) || ShrIsDigit(c);
}

// How many characters of the text from the position on fit the pattern: 9 stands for a digit.
size_t matchPattern(std::u16string_view text, size_t position, std::u16string_view pattern) {
    // position must not lie behind the end, or the subtraction wraps around. A text that fits only
    // in part gives 0.
    if (text.size() - position < pattern.size())
        return 0;
    for (size_t i = 0; i < pattern.size(); ++i) {
        char16_t c = text[position + i];
        if (pattern[i] == u'9' ? !ShrIsDigit(c) : c != pattern[i])
            return 0;
    }
    return pattern.size();
}

size_t digitsAt(std::u16string_view text, size_t position) {
    size_t end = position;
    while (end < text.size() && ShrIsDigit(text[end]))
        ++end;
    return end - position;
}

// The length of a time at the position, its fraction included.
size_t timeLengthAt(std::u16string_view text, size_t position) {
    size_t length = matchPattern(text, position, u"99:99:99");
    if (length == 0)
        length = matchPattern(text, position, u"9:99:99");
    if (length == 0)
        return 0;
    size_t end = position + length;
    // A separator without a digit behind it stays unread: "10:20:30." gives 8, "10:20:30.5" gives
    // 10. Ranges are not checked, so 99:99:99 is a time too.
    if (end + 1 < text.size() && (text[end] == u':' || text[end] == u'.') && ShrIsDigit(text[end + 1]))
        length += 1 + digitsAt(text, end + 1);
    return length;
}

} // namespace

std::optional<std::u16string_view> ShrTokenizer::next(ShrTokenClass wanted) {
    if (!m_scanned)
        scan();
    if (m_class != wanted)
        return std::nullopt;
    m_scanned = false;
    m_taken = m_end;
    return m_token;
}

// "(", ")" and "." have classes of their own and never fit here, nor does "<" when the token is
// "<=".
bool ShrTokenizer::accept(char16_t punctuation) {
    if (peek() != ShrTokenClass::punctuation || m_token.size() != 1 || m_token[0] != punctuation)
        return false;
    return expect(ShrTokenClass::punctuation);
}

bool ShrTokenizer::acceptWord(std::u16string_view word) {
    return peek() == ShrTokenClass::word && ShrEqualsIgnoringCase(m_token, word) && expect(ShrTokenClass::word);
}

ShrTokenClass ShrTokenizer::peek() {
    if (!m_scanned)
        scan();
    return m_class;
}

void ShrTokenizer::moveTo(size_t position) {
    m_taken = m_end = std::min(position, m_text.size());
    m_scanned = false;
}

int ShrTokenizer::line() const {
    return 1 + int(std::count(m_text.begin(), m_text.begin() + m_taken, u'\n'));
}

int ShrTokenizer::column() const {
    // The line starts behind the last line feed before m_taken. With "a", a line feed and "bc" all
    // taken, the column is 4 - 2 + 1 = 3, that of the character behind "bc".
    size_t lineStart = m_text.substr(0, m_taken).rfind(u'\n');
    return int(m_taken - (lineStart == std::u16string_view::npos ? 0 : lineStart + 1)) + 1;
}

void ShrTokenizer::take(ShrTokenClass tokenClass, size_t start, size_t end) {
    m_class = tokenClass;
    m_token = m_text.substr(start, end - start);
    m_end = end;
}

void ShrTokenizer::scan() {
    m_scanned = true;
    size_t start = m_end;
    while (start < m_text.size() && ShrIsBlank(m_text[start]))
        ++start;
    if (start == m_text.size())
        return take(ShrTokenClass::end, start, start);

    char16_t c = m_text[start];
    char16_t after = start + 1 < m_text.size() ? m_text[start + 1] : u'\0';
    if (beginsWord(c)) {
        // A dot belongs to the word only when the word goes on behind it.
        size_t end = start + 1;
        while (end < m_text.size() && (continuesWord(m_text[end]) || (m_text[end] == u'.' && end + 1 < m_text.size() &&
                                                                      continuesWord(m_text[end + 1]))))
            ++end;
        return take(ShrTokenClass::word, start, end);
    }
    // Has to come before the test for a single dot, as ".5" is a number.
    if (ShrIsDigit(c) || (c == u'.' && ShrIsDigit(after)))
        return scanNumber(start);
    if (c == u'"' || c == u'\'')
        return scanQuoted(start);
    if (c == u'(')
        return take(ShrTokenClass::open, start, start + 1);
    if (c == u')')
        return take(ShrTokenClass::close, start, start + 1);
    if (c == u'.')
        return take(ShrTokenClass::dot, start, start + 1);
    if (c == u'#' && ShrIsDigit(after)) {
        take(ShrTokenClass::columnNumber, start + 1, start + 1 + digitsAt(m_text, start + 1));
        return;
    }
    if (c == u':' && beginsWord(after)) {
        size_t end = start + 2;
        while (end < m_text.size() && continuesWord(m_text[end]))
            ++end;
        return take(ShrTokenClass::colonName, start, end);
    }
    bool isPair =
        (c == u'<' && (after == u'=' || after == u'>')) || (c == u'>' && after == u'=') || (c == u'[' && after == u'-');
    take(ShrTokenClass::punctuation, start, start + (isPair ? 2 : 1));
}

void ShrTokenizer::scanNumber(size_t start) {
    // Dates are tried before times and numbers, since "2024-01-31" would otherwise begin with the
    // integer 2024. Blanks behind a date are taken only when a time follows them.
    if (size_t dateLength = matchPattern(m_text, start, u"9999-99-99")) {
        size_t end = start + dateLength;
        size_t timeStart = end;
        while (timeStart < m_text.size() && m_text[timeStart] == u' ')
            ++timeStart;
        size_t timeLength = timeStart > end ? timeLengthAt(m_text, timeStart) : 0;
        if (timeLength != 0)
            return take(ShrTokenClass::datetime, start, timeStart + timeLength);
        return take(ShrTokenClass::date, start, end);
    }
    if (size_t timeLength = timeLengthAt(m_text, start))
        return take(ShrTokenClass::time, start, start + timeLength);

    size_t end = start + digitsAt(m_text, start);
    ShrTokenClass tokenClass = ShrTokenClass::integer;
    if (end + 1 < m_text.size() && m_text[end] == u'.' && ShrIsDigit(m_text[end + 1])) {
        end += 1 + digitsAt(m_text, end + 1);
        tokenClass = ShrTokenClass::real;
    }
    // "2e5" is real, but "2e" is the integer 2 with the word "e" behind it, as an exponent needs
    // digits.
    if (end < m_text.size() && (m_text[end] == u'e' || m_text[end] == u'E')) {
        size_t exponent = end + 1;
        if (exponent < m_text.size() && (m_text[exponent] == u'+' || m_text[exponent] == u'-'))
            ++exponent;
        if (size_t digits = digitsAt(m_text, exponent)) {
            end = exponent + digits;
            tokenClass = ShrTokenClass::real;
        }
    }
    // "5d" is a decimal and keeps its suffix in the token; "5days" is the integer 5 and a word.
    bool hasSuffix = end < m_text.size() &&
                     std::u16string_view(u"dDmM").find(m_text[end]) != std::u16string_view::npos &&
                     (end + 1 == m_text.size() || !continuesWord(m_text[end + 1]));
    if (hasSuffix)
        return take(ShrTokenClass::decimal, start, end + 1);
    take(tokenClass, start, end);
}

void ShrTokenizer::scanQuoted(size_t start) {
    char16_t quote = m_text[start];
    size_t end = start + 1;
    while (end < m_text.size() && m_text[end] != quote && m_text[end] != u'~')
        ++end;
    if (end < m_text.size() && m_text[end] == quote) {
        take(ShrTokenClass::quoted, start + 1, end);
        // take has left m_end at the closing quote, which would be read again as the beginning of
        // another quoted text.
        m_end = end + 1;
        return;
    }

    m_unescaped.assign(m_text, start + 1, end - start - 1);
    while (end < m_text.size() && m_text[end] != quote) {
        char16_t c = m_text[end++];
        if (c == u'~' && end < m_text.size()) {
            // The character behind "~" is taken whatever it is, so an escaped quote does not end
            // the text, and "~~" gives "~".
            c = m_text[end++];
            switch (c) {
            case u't':
                c = u'\t';
                break;
            case u'n':
                c = u'\n';
                break;
            case u'r':
                c = u'\r';
                break;
            default:
                break;
            }
        }
        m_unescaped += c;
    }
    // Only the opening quote is taken then, and scanning goes on right behind it.
    if (end == m_text.size()) // the closing quote is missing
        return take(ShrTokenClass::punctuation, start, start + 1);
    m_class = ShrTokenClass::quoted;
    m_token = m_unescaped;
    // The end goes by the text and not by the token: "a~tb" with its quotes takes 6 characters
    // there and gives 3.
    m_end = end + 1;
}
