/*
 * Turns a pattern into a row of elements and looks for it in texts without ever going back.
 * Preparing reads element by element, refuses what is no pattern and packs the elements' flags
 * into rows of bits. Matching keeps a bit for each element that may take the next character and
 * moves these bits on with each character of the text. Fitting tells which elements the character
 * fits, and passMissing must follow each move to step over elements that may be missing.
 */
#include "rf/engine/expr/functions/text_pattern.h"

#include <algorithm>
#include <array>
#include <unordered_map>

namespace {

// Takes the next character, or the one behind a backslash.
std::optional<char16_t> readCharacter(std::u16string_view& pattern) {
    // A backslash at the very end has nothing behind it, which makes the pattern invalid.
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
        // Only as the last character is $ special; in "a$b" readElement takes it as itself.
        if (pattern == u"$") {
            prepared.m_atEnd = true;
            break;
        }
        std::optional<Element> element = readElement(pattern);
        if (!element)
            return std::nullopt;
        if (accept(pattern, u'+')) {
            // "a+" is stored as "a" and "a*": the copy pushed here has no flags yet and must fit
            // once.
            prepared.m_elements.push_back(*element);
            element->mayBeMissing = element->mayRepeat = true;
        } else if (accept(pattern, u'*')) {
            element->mayBeMissing = element->mayRepeat = true;
        } else if (accept(pattern, u'?')) {
            element->mayBeMissing = true;
        }
        prepared.m_elements.push_back(std::move(*element));
    }
    prepared.m_mayBeMissing = prepared.placesOf(&Element::mayBeMissing);
    prepared.m_mayRepeat = prepared.placesOf(&Element::mayRepeat);
    return prepared;
}

std::optional<RFTextPattern::Element> RFTextPattern::readElement(std::u16string_view& pattern) {
    if (accept(pattern, u'['))
        return readSet(pattern);
    if (accept(pattern, u'.'))
        return Element{.isNegated = true};
    // A repeat sign with no element before it, as in "*a" or "a**", is refused.
    if (std::u16string_view(u"*+?").find(pattern[0]) != std::u16string_view::npos)
        return std::nullopt;
    std::optional<char16_t> c = readCharacter(pattern);
    return c ? std::optional(Element{{{*c, *c}}}) : std::nullopt;
}

std::optional<RFTextPattern::Element> RFTextPattern::readSet(std::u16string_view& pattern) {
    Element set;
    set.isNegated = accept(pattern, u'^');
    do {
        // The first character is read before ] is looked for, so "[]a]" lists ] and a.
        std::optional<char16_t> first = readCharacter(pattern), last = first;
        // In "[a-]" the minus is a character of its own.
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

RFTextPattern::Places RFTextPattern::placesOf(bool Element::*which) const {
    // The extra place is for the end: 64 elements need bit 64, and so a second word.
    Places places(m_elements.size() / kBits + 1);
    for (size_t i = 0; i < m_elements.size(); ++i)
        places[i / kBits] |= uint64_t(m_elements[i].*which) << i % kBits;
    return places;
}

// Where the pattern may go on at elements that may be missing, it may also go on behind them. A bit that is added to a
// row of ones is carried to its end: what changes on the way are the places that it passes.
void RFTextPattern::passMissing(Places& places) const {
    bool carry = false;
    for (size_t i = 0; i < places.size(); ++i) {
        // With "a*b?c", missing is 011. From place 001 the sum is 100, and 100 ^ 011 gives 111: a,
        // b and c may all come next. The carry takes a row of ones on into the next word.
        const uint64_t missing = m_mayBeMissing[i], sum = missing + (places[i] & missing), carried = sum + carry;
        carry = sum < missing || carried < sum;
        places[i] |= carried ^ missing;
    }
}

// Which elements fit a character. Each is asked once, however often the character comes.
class RFTextPattern::Fitting {
public:
    explicit Fitting(const RFTextPattern& pattern) : m_pattern(pattern) {}

    const uint64_t* of(char16_t c) {
        const size_t size = m_pattern.m_elements.size() / kBits + 1;
        size_t& known = c < m_ofLetters.size() ? m_ofLetters[c] : m_ofOthers[c];
        if (known == 0) {
            m_places.resize(m_places.size() + size);
            // Rows are numbered from 1 because 0 marks a character not asked yet. The numbers stay
            // valid when m_places grows and moves; the returned pointer holds only until the next
            // call.
            known = m_places.size() / size;
            for (size_t i = 0; i < m_pattern.m_elements.size(); ++i)
                m_places[(known - 1) * size + i / kBits] |= uint64_t(m_pattern.m_elements[i].fits(c)) << i % kBits;
        }
        return &m_places[(known - 1) * size];
    }

private:
    const RFTextPattern& m_pattern;
    std::vector<uint64_t> m_places;
    std::array<size_t, 128> m_ofLetters{}; // which of the places, from 1
    std::unordered_map<char16_t, size_t> m_ofOthers;
};

// Follows all ways through the pattern at once, many of them with each operation.
bool RFTextPattern::matches(std::u16string_view text) const {
    const size_t end = m_elements.size();
    Places places(end / kBits + 1);
    places[0] = 1;
    passMissing(places);
    const auto isAtEnd = [&] { return (places[end / kBits] >> end % kBits & 1) != 0; };
    Fitting fitting(*this);
    for (const char16_t c : text) {
        if (isAtEnd() && !m_atEnd)
            return true;
        const uint64_t* const fits = fitting.of(c);
        // Without ^ a new attempt may begin at each character.
        uint64_t entering = m_atBeginning ? 0 : 1;
        for (size_t i = 0; i < places.size(); ++i) {
            // Elements that repeat keep their bit, the others hand it to the next element, from
            // bit 63 into the next word. Repeating ones need no such step, since prepare also
            // marks them as missing and passMissing goes on behind them.
            const uint64_t found = places[i] & fits[i], leaving = found & ~m_mayRepeat[i];
            places[i] = (found & m_mayRepeat[i]) | leaving << 1 | entering;
            entering = leaving >> (kBits - 1);
        }
        passMissing(places);
    }
    return isAtEnd();
}
