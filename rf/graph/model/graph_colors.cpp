/*
 * Chooses the colours and symbols that series and slices get when they have none of their own. A
 * palette is filled once, from the theme's graph style or else from a built-in table, and
 * zivDefaultSeriesColor then picks from it by number. Numbers count from 1 and start over when
 * colours or symbols run out.
 */
#include "rf/graph/model/graph_colors.h"

#include "rf/engine/report/colors.h"
#include "rf/graph/model/graph_codes.h"
#include "runtime/text/text.h"
#include "runtime/theme.h"

#include <algorithm>
#include <array>
#include <span>

namespace {

constexpr std::array<CVColor, 14> kModernColors = {0x6A6AEA, 0x7AD900, 0xFF933A, 0x1FB7FF, 0xD8D84B,
                                                   0xD55DB4, 0x8D55E0, 0x57AF00, 0xFA6143, 0x0094DF,
                                                   0xAFAF00, 0xEE5362, 0x3CD5A4, 0x93715D};
// Neighbours also differ in how light they are, for people who do not see red or green.
constexpr std::array<CVColor, 12> kCalmColors = {0x5CB4A9, 0xA86830, 0x2B75DB, 0x99BE62, 0x483AB0, 0xDA92AB,
                                                 0x4EC4E8, 0xEECAA6, 0x5083AB, 0xC899E4, 0x70675F, 0x968A2A};
// The first entry of a table serves the last number of a round: 1 takes index 1, and 14 takes
// index 0.
constexpr std::array<CVColor, 14> kClassicColors = {0x808080, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF,
                                                    0xFFFF00, 0xFF00FF, 0x000080, 0x008000, 0x800000,
                                                    0x008080, 0x808000, 0x800080, 0xC000C0};

} // namespace

uint32_t zivResolveSysColor(uint32_t color) {
    // The index mark is dropped because the result holds a plain colour; the other marks of the
    // top byte are kept.
    constexpr uint32_t kDesktop = 0x80000000, kIsIndex = 0x08000000, kMarks = 0xFF000000 & ~kIsIndex;
    const CVColor plain =
        color & kDesktop ? GetSysColor(CVSystemColor::background) : rfResolveColor(color & ~kTransparentColor);
    return (color & kMarks) | plain;
}

BGRPalette::BGRPalette(bool isCalm) : m_isCalm(isCalm) {
    const std::optional<ShrTheme> theme = ShrTheme::load();
    if (theme && theme->style(u"graph").isEnabled()) {
        const ShrTheme::Style style = theme->style(u"graph");
        sliceBackground = style.color(u"sliceBackground");
        seriesBackground = style.color(u"seriesBackground");
        // Reads color1, color2 and so on up to the first one that is absent, so a gap ends the
        // list.
        while (const auto color = style.color(u"color" + ShrIntegerText(int64_t(m_colors.size()) + 1)))
            m_colors.push_back(*color);
    }
    if (!m_colors.empty()) {
        // Puts the last colour first, as in the built-in tables, so that number 1 finds color1 at
        // index 1.
        std::ranges::rotate(m_colors, m_colors.end() - 1);
        return;
    }
    const std::span<const CVColor> colors = !ShrIsModernLook() ? kClassicColors
                                            : isCalm           ? std::span<const CVColor>(kCalmColors)
                                                               : kModernColors;
    m_colors.assign(colors.begin(), colors.end());
}

uint32_t BGRPalette::zivDefaultSeriesColor(int number) const {
    // With the 12 calm colours, 12 gives turn 0 in round 0, 13 gives turn 1 in round 1, and 37 is
    // in round 0 again.
    const int turn = number % count(), round = (number - 1) / count() % 3;
    if (turn < 0)
        return kBlack;
    const CVColor color = m_colors[size_t(turn)];
    // Calm palettes vary the colours in the second and third round, so that 1, 13 and 25 differ;
    // others simply repeat.
    return !m_isCalm || round == 0 ? color : round == 1 ? cvSeenOn(kWhite, color, 50) : cvSeenOn(kBlack, color, 35);
}

int BGRPalette::symbolInTurn(int number) const {
    constexpr int kSolidFirst[] = {0, 12, 8, 10, 11, 9, 2, 13, 3, 6, 1, 4, 7, 5};
    const int turn = zivCheckFillPattern(number);
    // The size check lets kUnknownCode through unchanged, as it lies outside the table.
    return m_isCalm && turn < int(std::size(kSolidFirst)) ? kSolidFirst[turn] : turn;
}

// 0 stays 0 for no symbol, 13 stays 13, and 14 starts again at 1.
int zivCheckFillPattern(int number) {
    constexpr int kSymbols = 13;
    return number < 0 ? kUnknownCode : number == 0 ? 0 : (number - 1) % kSymbols + 1;
}
