/*
 * Checks a LIKE pattern once, when it is constructed, and then compares texts with it in a loop
 * that needs no recursion. matches() walks through the pattern by elementAt(), which reads the
 * character behind an escape without testing for the end, so it may only run on a pattern that
 * passed the check.
 */
#include "rf/engine/expr/functions/like_pattern.h"

RFLikePattern::RFLikePattern(std::u16string_view pattern, char16_t escape) : m_pattern(pattern), m_escape(escape) {
    bool afterRun = false;
    for (size_t i = 0; i < pattern.size() && m_isValid; ++i) {
        bool isEscape = pattern[i] == escape;
        bool isRun = pattern[i] == u'%' && !isEscape;
        m_isValid = !(isRun && afterRun) && !(isEscape && i + 1 == pattern.size());
        // Set anew for each character, so the last one decides: "abc%" is a prefix pattern, "a_c%"
        // is not.
        m_isPrefix = isRun && i + 1 == pattern.size() && pattern.find_first_of(u"%_") == i &&
                     pattern.find(escape) == pattern.npos;
        afterRun = isRun;
        // Skips the escaped character, so that an escaped "%" does not count as a run.
        i += isEscape;
    }
}

bool RFLikePattern::matches(std::u16string_view text) const {
    if (!m_isValid)
        return false;
    if (m_isPrefix)
        return text.starts_with(m_pattern.substr(0, m_pattern.size() - 1));

    // After a mismatch the last run takes one character more, and everything behind it is tried again.
    size_t place = 0, at = 0;
    size_t behindRun = std::u16string_view::npos, runEnd = 0;
    while (at < text.size()) {
        Element element = elementAt(place);
        if (element.fits(text[at])) {
            ++at;
        } else if (element.kind == Element::run) {
            behindRun = element.next;
            runEnd = at;
        } else if (behindRun != std::u16string_view::npos) {
            element.next = behindRun;
            // For "%ab" and "aab", the second "a" does not fit "b", so the run takes the first "a"
            // and matching resumes at the second.
            at = ++runEnd;
        } else {
            return false;
        }
        place = element.next;
    }
    Element rest = elementAt(place);
    // A final "%" may stand for nothing.
    return rest.kind == Element::end || (rest.kind == Element::run && rest.next == m_pattern.size());
}

RFLikePattern::Element RFLikePattern::elementAt(size_t place) const {
    if (place == m_pattern.size())
        return {Element::end, place};
    char16_t c = m_pattern[place];
    if (c == m_escape)
        return {Element::literal, place + 2, m_pattern[place + 1]};
    if (c == u'%')
        return {Element::run, place + 1};
    if (c == u'_')
        return {Element::oneCharacter, place + 1};
    return {Element::literal, place + 1, c};
}
