/*
 * Finds the word nearest to a misspelt one among those passed to consider() one by one. m_distance
 * is the bound that a new word has to stay below; it shrinks with nearer words, which spares later
 * ones the full comparison. endOfSentence() puts the winner into a message.
 */
#include "runtime/text/guess.h"

#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <tuple>

namespace {

constexpr size_t kLongest = 80;
using Row = std::array<size_t, kLongest + 1>;

// How many letters are missing, too many, wrong or swapped with the next one.
size_t distanceBetween(std::u16string_view a, std::u16string_view b) {
    // Three rows of the table are enough, as a swap looks two rows back. It costs 1: "wdith" is
    // one step from "width".
    Row rows[3];
    Row *beforeLast = &rows[0], *last = &rows[1], *row = &rows[2];
    for (size_t j = 0; j <= b.size(); ++j)
        (*last)[j] = j;
    for (size_t i = 1; i <= a.size(); ++i) {
        (*row)[0] = i;
        for (size_t j = 1; j <= b.size(); ++j) {
            const size_t changed = (*last)[j - 1] + (a[i - 1] != b[j - 1]);
            (*row)[j] = std::min({(*last)[j] + 1, (*row)[j - 1] + 1, changed});
            if (i > 1 && j > 1 && a[i - 1] == b[j - 2] && a[i - 2] == b[j - 1])
                (*row)[j] = std::min((*row)[j], (*beforeLast)[j - 2] + 1);
        }
        // The tuple copies the pointers before any is overwritten; the oldest row is filled next.
        std::tie(beforeLast, last, row) = std::tuple(last, row, beforeLast);
    }
    return (*last)[b.size()];
}

// "align" for "alignment", "color" for "pen.color"
bool isPartOf(std::u16string_view written, std::u16string_view word) {
    constexpr size_t kShortest = 3;
    return written.size() >= kShortest && written.size() < word.size() &&
           (word.starts_with(written) || word.ends_with(u"." + std::u16string(written)));
}

} // namespace

std::u16string ShrShortened(std::u16string_view text) {
    constexpr size_t kMostShown = 60;
    return std::u16string(text.substr(0, kMostShown)) + (text.size() > kMostShown ? u"..." : u"");
}

std::u16string ShrNamed(std::u16string_view text) {
    return u"\"" + ShrShortened(text) + u"\"";
}

// Below three letters only the case may differ. Three to seven allow one mistake, eight allow two:
// 8 / 4 + 1 is 3, and the distance must be less.
ShrGuess::ShrGuess(std::u16string_view written)
    : m_written(ShrLower(written)), m_distance(written.size() < 3 ? 1 : std::max<size_t>(written.size() / 4, 1) + 1) {}

void ShrGuess::consider(std::u16string_view word) {
    if (word.empty() || std::max(word.size(), m_written.size()) > kLongest)
        return;
    const std::u16string lower = ShrLower(word);
    // No distance is smaller than the difference in length, so the table is needed only below the
    // bound.
    const size_t difference = std::max(word.size(), m_written.size()) - std::min(word.size(), m_written.size());
    const bool isPart = isPartOf(m_written, lower);
    const size_t distance = isPart ? 1 : difference >= m_distance ? difference : distanceBetween(m_written, lower);
    // All parts count as 1, so length decides among them: the shortest word wins.
    const bool isShorter = isPart && m_isPart && word.size() < m_word.size();
    if (distance >= m_distance && !isShorter)
        return;
    m_distance = distance;
    m_isPart = isPart;
    m_word = word;
}

std::u16string ShrGuess::endOfSentence() const {
    return m_word.empty() ? u"." : u"; did you mean " + ShrNamed(m_word) + u"?";
}
