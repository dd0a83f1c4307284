/*
 * Brings texts to one case so that they can be compared. shrFolded takes characters from a table
 * built at its first call, and hands the whole text to ICU as soon as one of them is not in the
 * table. shrIsSameText and shrBeginsWith first pass over the ASCII letters that both texts share
 * in front, and fold only what is left.
 */
#include "runtime/text/folding.h"

#include <unicode/uchar.h>
#include <unicode/ustring.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <array>

namespace {

constexpr char16_t kDot = u'\u0307';

constexpr bool isAscii(char16_t c) {
    return c < 0x80;
}

constexpr char16_t foldedAscii(char16_t c) {
    return c >= u'A' && c <= u'Z' ? char16_t(c + (u'a' - u'A')) : c;
}

std::u16string foldedByIcu(std::u16string_view text) {
    constexpr size_t kMostOfOne = 3; // "ΐ" becomes a letter and two accents
    std::u16string folded(text.size() * kMostOfOne, u'\0');
    UErrorCode status = U_ZERO_ERROR;
    const int32_t length = u_strFoldCase(folded.data(), int32_t(folded.size()), text.data(), int32_t(text.size()),
                                         U_FOLD_CASE_DEFAULT, &status);
    folded.resize(size_t(length));
    return folded;
}

// ICU makes "i" and a dot of "İ", and leaves "ı" as it is.
void joinTurkishLetters(std::u16string& folded) {
    constexpr char16_t kDotless = u'\u0131';
    std::ranges::replace(folded, kDotless, u'i');
    // The search starts at 1, since a dot in front has no letter before it. After erasing, dot--
    // lets it go on where the dot stood, so that a second dot behind the same "i" goes too.
    for (size_t dot = 0; (dot = folded.find(kDot, dot + 1)) != folded.npos;)
        if (folded[dot - 1] == u'i')
            folded.erase(dot--, 1);
}

std::u16string foldedWhole(std::u16string_view text) {
    std::u16string folded = foldedByIcu(text);
    joinTurkishLetters(folded);
    return folded;
}

// Of the letters that most texts are made of, those that become a single one. 0 for the others.
constexpr size_t kKnown = 0x600;
const std::array<char16_t, kKnown>& knownLetters() {
    static const std::array<char16_t, kKnown> letters = [] {
        std::array<char16_t, kKnown> known{};
        // "İ" is known, as its two characters are joined to "i" first; "ß" becomes "ss" and stays
        // 0. The dot alone is left out because its fate depends on the letter before it.
        for (char16_t c = 0; c < kKnown; ++c)
            if (const std::u16string folded = foldedWhole({&c, 1}); folded.size() == 1 && c != kDot)
                known[c] = folded[0];
        return known;
    }();
    return letters;
}

// Two texts without the plain letters with which both begin.
struct Rest {
    Rest(std::u16string_view a, std::u16string_view b) {
        const auto [inA, inB] = std::ranges::mismatch(
            a, b, [](char16_t x, char16_t y) { return isAscii(x) && isAscii(y) && foldedAscii(x) == foldedAscii(y); });
        first = {inA, a.end()};
        second = {inB, b.end()};
    }
    // Else other letters may still be the same ones.
    bool isPlain() const { return (first.empty() || isAscii(first[0])) && (second.empty() || isAscii(second[0])); }
    std::u16string_view first, second;
};

} // namespace

std::u16string shrFolded(std::u16string_view text) {
    const std::array<char16_t, kKnown>& known = knownLetters();
    std::u16string folded(text);
    for (char16_t& c : folded) {
        if (c >= kKnown || !known[c])
            return foldedWhole(text);
        c = known[c];
    }
    return folded;
}

bool shrIsSameText(std::u16string_view a, std::u16string_view b) {
    const Rest rest(a, b);
    // Plain rests begin with different ASCII letters, or one has ended, so nothing needs folding.
    // "STRASSE" and "Straße" leave "SSE" and "ße", and both fold to "sse".
    return rest.isPlain() ? rest.first.empty() && rest.second.empty() : shrFolded(rest.first) == shrFolded(rest.second);
}

bool shrBeginsWith(std::u16string_view text, std::u16string_view beginning) {
    const Rest rest(text, beginning);
    return rest.second.empty() || (!rest.isPlain() && shrFolded(rest.first).starts_with(shrFolded(rest.second)));
}

size_t shrLengthBeforeFolding(std::u16string_view text, size_t foldedLength) {
    size_t length = 0;
    // Goes by whole characters, never between surrogates. In "Straße", a folded length of 5 or 6
    // gives 5: a letter of which only a part is wanted counts whole.
    for (size_t folded = 0; folded < foldedLength && length < text.size();) {
        const size_t next = length + (U16_IS_LEAD(text[length]) && length + 1 < text.size() ? 2 : 1);
        folded += shrFolded(text.substr(length, next - length)).size();
        length = next;
    }
    return length;
}
