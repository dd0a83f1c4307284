#include "rf/engine/expr/functions/text_pattern.h"

#include <algorithm>

namespace {

// Takes the next character, or the one behind a backslash.
std::optional<char16_t> readCharacter(std::u16string_view& pattern) {
    if (pattern.starts_with(u'\\'))
        pattern.remove_prefix(1);
    if (pattern.empty())
        return std::nullopt;
    char16_t c = pattern[0];
    pattern.remove_prefix(1);
    return c;
}

bool accept(std::u16string_view& pattern, char16_t c) {
    if (!pattern.starts_with(c))
        return false;
    pattern.remove_prefix(1);
    return true;
}

} // namespace

std::optional<RFTextPattern> RFTextPattern::prepare(std::u16string_view pattern) {
    RFTextPattern prepared;
    prepared.m_atBeginning = accept(pattern, u'^');
    while (!pattern.empty()) {
        if (pattern == u"$") {
            prepared.m_atEnd = true;
            break;
        }
        std::optional<Element> element = readElement(pattern);
        if (!element)
            return std::nullopt;
        if (accept(pattern, u'+')) {
            prepared.m_elements.push_back(*element);
            element->mayBeMissing = element->mayRepeat = true;
        } else if (accept(pattern, u'*')) {
            element->mayBeMissing = element->mayRepeat = true;
        } else if (accept(pattern, u'?')) {
            element->mayBeMissing = true;
        }
        prepared.m_elements.push_back(std::move(*element));
    }
    return prepared;
}

std::optional<RFTextPattern::Element> RFTextPattern::readElement(std::u16string_view& pattern) {
    if (accept(pattern, u'['))
        return readSet(pattern);
    if (accept(pattern, u'.'))
        return Element{.isNegated = true};
    if (std::u16string_view(u"*+?").find(pattern[0]) != std::u16string_view::npos)
        return std::nullopt;
    std::optional<char16_t> c = readCharacter(pattern);
    return c ? std::optional(Element{{{*c, *c}}}) : std::nullopt;
}

std::optional<RFTextPattern::Element> RFTextPattern::readSet(std::u16string_view& pattern) {
    Element set;
    set.isNegated = accept(pattern, u'^');
    do {
        std::optional<char16_t> first = readCharacter(pattern), last = first;
        bool isRange = pattern.size() > 1 && pattern[0] == u'-' && pattern[1] != u']';
        if (isRange) {
            pattern.remove_prefix(1);
            last = readCharacter(pattern);
        }
        if (!first || !last)
            return std::nullopt;
        set.ranges.push_back({*first, *last});
    } while (!accept(pattern, u']'));
    return set;
}

bool RFTextPattern::Element::fits(char16_t c) const {
    bool isListed = std::ranges::any_of(ranges, [c](Range range) { return c >= range.first && c <= range.last; });
    return isListed != isNegated;
}

// Marks that the pattern may go on at an element, and behind it when it may be missing.
void RFTextPattern::enter(size_t element, std::vector<bool>& places) const {
    for (; !places[element]; ++element) { // what is behind a mark has its own
        places[element] = true;
        if (element == m_elements.size() || !m_elements[element].mayBeMissing)
            return;
    }
}

// Follows all ways through the pattern at once.
bool RFTextPattern::matches(std::u16string_view text) const {
    size_t end = m_elements.size();
    std::vector<bool> places(end + 1), next(end + 1);
    enter(0, places);
    for (char16_t c : text) {
        if (places[end] && !m_atEnd)
            return true;
        std::fill(next.begin(), next.end(), false);
        for (size_t i = 0; i < end; ++i)
            if (places[i] && m_elements[i].fits(c))
                enter(m_elements[i].mayRepeat ? i : i + 1, next);
        if (!m_atBeginning)
            enter(0, next);
        places.swap(next);
    }
    return places[end];
}
