/*
 * Estimates the width of text from a few classes of letters and counts the lines that it needs.
 * widthOf adds up letters; widestWordOf and linesOf go through the words with forEachWord and
 * measure each with widthOf.
 */
#include "app/finishing/lettering.h"

#include <algorithm>

namespace {

// In thousandths of the height.
int widthOfLetter(char16_t letter) {
    constexpr std::u16string_view kNarrow = u" !',./:;I[\\]fijlt|", kWide = u"%@MWmw";
    constexpr char16_t kFirstSquareLetter = 0x2e80, kBehindSquareLetters = 0xfb00; // Chinese, Japanese, Korean
    if (letter >= 0x80)
        return letter >= kFirstSquareLetter && letter < kBehindSquareLetters ? 1000 : 600;
    if (kNarrow.find(letter) != kNarrow.npos)
        return 280;
    if (kWide.find(letter) != kWide.npos)
        return 860;
    return letter >= u'A' && letter <= u'Z' ? 700 : 556;
}

// Calls back with each word and whether it begins a line of its own.
template <typename Take>
void forEachWord(std::u16string_view text, Take take) {
    bool beginsLine = false;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(u" \r\n"), text.size());
        if (end > 0)
            take(text.substr(0, end), std::exchange(beginsLine, false));
        // Only a line feed starts a new line, and the mark waits for the next word: several in a
        // row count once, and one at the end does not count.
        beginsLine |= end < text.size() && text[end] == u'\n';
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

} // namespace

// The word Total has 700 + 556 + 280 + 556 + 280 = 2372 thousandths: at 9 points it is 21.3 points
// wide, in bold 22.8.
double Lettering::widthOf(std::u16string_view line) const {
    double width = 0;
    for (const char16_t letter : line)
        width += widthOfLetter(letter) * points / 1000;
    return isBold ? width * 1.07 : width;
}

double Lettering::widestWordOf(std::u16string_view text) const {
    double widest = 0;
    forEachWord(text, [&](std::u16string_view word, bool) { widest = std::max(widest, widthOf(word)); });
    return widest;
}

int Lettering::linesOf(std::u16string_view text, double width) const {
    // Empty text counts as one line. A word wider than the given width is not broken but stands on
    // a line of its own.
    int lines = 1;
    double used = 0;
    forEachWord(text, [&](std::u16string_view word, bool beginsLine) {
        const double blank = used > 0 ? widthOf(u" ") : 0, room = widthOf(word);
        const bool breaks = beginsLine || (used > 0 && used + blank + room > width);
        lines += breaks;
        used = breaks ? room : used + blank + room;
    });
    return lines;
}
