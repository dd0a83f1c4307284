#include "rf/output/import/named/text/text_lines.h"

#include "include/rowframe/files.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/readers.h"
#include "runtime/text/no_value.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

ShrTextPieces open(const std::u16string& file) {
    std::optional<ShrTextPieces> pieces = ShrTextPieces::ofFile(file);
    return pieces ? std::move(*pieces) : throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it cannot be read");
}

bool isNoValue(std::u16string_view field) {
    return field == kShrNoValueOfDatabases || field == u"NULL";
}

char16_t meantBy(char16_t escaped) {
    constexpr std::u16string_view kLetters = u"ntrbfv", kSigns = u"\n\t\r\b\f\v";
    const size_t known = kLetters.find(escaped);
    return known == kLetters.npos ? escaped : kSigns[known];
}

} // namespace

RFTextLines::RFTextLines(const std::u16string& file, bool hasTabs) : m_text(open(file)), m_hasTabs(hasTabs) {
    constexpr std::u16string_view kWord = u"sep="; // as spreadsheets read it from a line of its own
    m_namesSeparator = m_text.has(kWord.size() + 1) && ShrEqualsIgnoringCase(m_text.first(kWord.size()), kWord);
    if (m_namesSeparator)
        m_separator = m_text.take(kWord.size() + 1).back();
}

void RFTextLines::findSeparator(const ShrRegion& region) {
    if (m_namesSeparator)
        return;
    const std::u16string_view beginning = m_text.beginning();
    const std::u16string_view line = beginning.substr(0, beginning.find_first_of(u"\r\n"));
    const auto countOf = [&](char16_t sign) { return std::ranges::count(line, sign); };
    m_separator = rfSeparatorOf(beginning, region);
    // As clients of databases write them into any file. A heading may have a comma, and hardly a tab.
    if (countOf(u'|') > countOf(m_separator))
        m_separator = u'|';
    if (countOf(u'\t') > 0 || (m_hasTabs && countOf(m_separator) == 0))
        m_separator = u'\t';
}

void RFTextLines::readLine() {
    m_texts.clear();
    m_fields.clear();
    if (marks != Marks::quotes || !readPlainLine())
        readFields();
    m_end = m_text.has(1) ? m_text[0] : u'\0';
    if (m_end != 0)
        takeLineEnd();
}

// Most lines have nothing between the separators but their fields, or quotes around these. That is faster: false for
// any other line.
bool RFTextLines::readPlainLine() {
    const std::u16string_view line = m_text.first(m_text.findEnd(0, RFLongText::isLineEnd));
    for (size_t begin = 0, end = 0; end < line.size() || m_fields.empty(); begin = end + 1) {
        const bool isText = begin < line.size() && line[begin] == u'"';
        end = std::min(line.find(isText ? u'"' : m_separator, begin + isText), line.size());
        const std::u16string_view field = line.substr(begin + isText, end - begin - isText);
        if (isText ? end == line.size() || (++end < line.size() && line[end] != m_separator)
                   : field.starts_with(u' ') && field.find(u'"') != field.npos)
            return false;
        m_fields.push_back({begin + isText, field.size(), isText});
    }
    m_texts = m_text.take(line.size());
    return true;
}

void RFTextLines::readFields() {
    m_fields.clear(); // some may have been plain
    do {
        const size_t begin = m_texts.size();
        const bool isText = readText();
        if (!isText)
            m_texts += m_text.take(lengthOfField());
        m_fields.push_back({begin, m_texts.size() - begin, isText});
    } while (m_text.accept(m_separator));
}

std::span<const RFTextLines::Field> RFTextLines::filled() const {
    size_t count = m_fields.size();
    while (count > 0 && m_fields[count - 1].size == 0)
        --count;
    return std::span(m_fields).first(count);
}

bool RFTextLines::isAtFieldEnd(size_t at) {
    return !m_text.has(at + 1) || m_text[at] == m_separator || RFLongText::isLineEnd(m_text[at]);
}

size_t RFTextLines::lengthOfField() {
    return m_text.findEnd(0, [this](char16_t c) { return c == m_separator || RFLongText::isLineEnd(c); });
}

// Reads what is a text for certain, without the marks of its signs. False for any other field.
bool RFTextLines::readText() {
    const size_t begin = m_texts.size();
    const bool isTabbed = m_separator == u'\t';
    size_t at = 0;
    const auto isAt = [&](char16_t c) { return m_text.has(at + 1) && m_text[at] == c; };
    const auto passBlanks = [&] { // around the quotes, as in "1", "2"
        while (!isTabbed && isAt(u' '))
            ++at;
    };
    passBlanks();
    const bool isInQuotes = marks != Marks::backslashes && isAt(u'"');
    if (!isInQuotes && (marks == Marks::quotes || isNoValue(m_text.first(lengthOfField()))))
        return false;
    const char16_t mark = marks == Marks::quotes ? u'"' : u'\\';
    for (at += isInQuotes; isInQuotes || !isAtFieldEnd(at); ++at) {
        if (!m_text.has(at + 1))
            refuse(u" has a quote that is never closed");
        const bool isMarked = m_text[at] == mark && m_text.has(at + 2) && (mark != u'"' || m_text[at + 1] == u'"');
        if (isInQuotes && !isMarked && m_text[at] == u'"')
            break;
        at += isMarked;
        m_texts += isMarked ? meantBy(m_text[at]) : m_text[at];
    }
    at += isInQuotes;
    passBlanks();
    if (!isAtFieldEnd(at)) {
        if (!isTabbed)
            refuse(u" has a quote inside a text in quotes: it must be doubled");
        m_texts.resize(begin); // an ordinary text that begins with a word in quotes
        return false;
    }
    m_line += int(std::ranges::count(m_text.take(at), u'\n'));
    return true;
}

void RFTextLines::refuse(std::u16string_view why) const {
    throw RFUnreadableFile(RF_IMPORT_DAMAGED, u"line " + ShrIntegerText(m_line) + std::u16string(why));
}

void RFTextLines::takeLineEnd() {
    ++m_line;
    m_text.take(m_text[0] == u'\r' && m_text.has(2) && m_text[1] == u'\n' ? 2 : 1);
}
