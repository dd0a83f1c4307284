/*
 * Cuts a display pattern into sections at its semicolons and reads one section item by item. Both
 * steps measure items with itemLength, so a semicolon in quotes, in brackets or behind a backslash
 * separates nothing. The splitter refuses a pattern whose last item stays open, while the reader
 * takes what it gets and goes on character by character. The views handed out point into the
 * caller's pattern, which must outlive them.
 */
#include "runtime/format/pattern.h"

#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

struct NamedColor {
    std::u16string_view name;
    uint32_t color; // red in the lowest byte
};
constexpr NamedColor kColors[] = {
    {u"black", 0x000000},   {u"blue", 0xFF0000}, {u"cyan", 0xFFFF00},  {u"green", 0x00FF00},  {u"gray", 0x808080},
    {u"magenta", 0xFF00FF}, {u"red", 0x0000FF},  {u"white", 0xFFFFFF}, {u"yellow", 0x00FFFF},
};

bool isQuote(char16_t c) {
    return c == u'"' || c == u'\'';
}

// The length of what stands first: a quoted text, an escaped character, a name in brackets, or one character. 0 when it
// does not end.
size_t itemLength(std::u16string_view text) {
    // The text must not be empty; both callers check that first.
    char16_t c = text[0];
    if (c == u'\\')
        return text.size() >= 2 ? 2 : 0;
    if (!isQuote(c) && c != u'[')
        return 1;
    // A backslash inside quotes is an ordinary character here and does not keep the next quote
    // from closing.
    size_t end = text.find(c == u'[' ? u']' : c, 1);
    return end == text.npos ? 0 : end + 1;
}

} // namespace

std::optional<std::vector<std::u16string_view>> shrSplitPattern(std::u16string_view pattern, size_t maxSections) {
    std::vector<std::u16string_view> sections;
    size_t start = 0, position = 0;
    while (position < pattern.size()) {
        if (pattern[position] == u';') {
            sections.push_back(pattern.substr(start, position - start));
            start = ++position;
            continue;
        }
        size_t length = itemLength(pattern.substr(position));
        if (length == 0)
            return std::nullopt;
        position += length;
    }
    // The last section is added even when it is empty, so there is at least one: "" gives one,
    // "0;" gives two.
    sections.push_back(pattern.substr(start));
    return sections.size() <= maxSections ? std::optional(sections) : std::nullopt;
}

ShrPatternItem ShrPatternReader::next() {
    if (m_rest.empty())
        return {};
    // An open quote or bracket measures 0. Taking one character anyway keeps the reader moving,
    // and the quote comes out as a sign.
    std::u16string_view item = m_rest.substr(0, std::max<size_t>(itemLength(m_rest), 1));
    m_rest.remove_prefix(item.size());
    // Stands before the test of the size, so that a lone backslash at the end gives an empty
    // literal and no sign.
    if (item[0] == u'\\')
        return {.kind = ShrPatternItem::literal, .text = item.substr(1)};
    if (item.size() == 1)
        return {.kind = ShrPatternItem::sign, .character = item[0]};
    return {.kind = item[0] == u'[' ? ShrPatternItem::name : ShrPatternItem::literal,
            .text = item.substr(1, item.size() - 2)};
}

bool ShrPatternReader::accept(std::u16string_view word) {
    if (!ShrEqualsIgnoringCase(m_rest.substr(0, word.size()), word))
        return false;
    m_rest.remove_prefix(word.size());
    return true;
}

size_t ShrPatternReader::takeRun(char16_t character) {
    size_t count = 0;
    // Only the pattern is lowered, so the character must be given in lower case.
    while (count < m_rest.size() && ShrLower(m_rest[count]) == character)
        ++count;
    m_rest.remove_prefix(count);
    return count;
}

std::optional<uint32_t> shrPatternColor(std::u16string_view name) {
    for (const NamedColor& named : kColors)
        if (ShrEqualsIgnoringCase(name, named.name))
            return named.color;
    // Nine digits make at most 999999999, which fits 32 bits; ten might not.
    bool isNumber = !name.empty() && name.size() <= 9 && std::ranges::all_of(name, ShrIsDigit);
    if (!isNumber)
        return std::nullopt;
    uint32_t color = 0;
    for (char16_t c : name)
        color = color * 10 + (c - u'0');
    return color;
}
