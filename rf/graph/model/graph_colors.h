// The colours of a chart and of its parts, and those that series get when nobody chooses any.
#pragma once

#include "platform/draw/color.h"

#include <optional>
#include <vector>

// A colour of a chart is 0x00BBGGRR; its high byte may name a colour of the desktop, or say this:
inline constexpr uint32_t kTransparentColor = 0x20000000;

// Puts the colour of the desktop that the high byte names into the low three. The high byte stays, so that this can be
// done again; but not for a colour that is named by its number, which has given way.
uint32_t zivResolveSysColor(uint32_t color);
constexpr uint32_t zivShadeOf(uint32_t color) {
    return (color >> 1 & 0x7F7F7F) | (color & 0xFF000000);
}

// All of them resolved.
struct QMCPPDRAWCONTEXT {
    uint32_t color = kBlack, background = kWhite, shade = 0x7F7F7F;
    int16_t fill = 0; // 0 plain, else a hatch

    bool operator==(const QMCPPDRAWCONTEXT&) const = default;
};

// The colours of the user's theme, or else of the present look. They are read when a chart is made.
class BGRPalette {
public:
    explicit BGRPalette(bool isCalm = false); // in softer colours, for a host that wants them

    int count() const { return int(m_colors.size()); }
    uint32_t zivDefaultSeriesColor(int number) const; // of a series, or of a slice of a pie
    int symbolInTurn(int number) const;               // of a series of points; calm palettes begin with solid ones
    std::optional<CVColor> sliceBackground, seriesBackground;

private:
    std::vector<CVColor> m_colors; // in turn, from the number 0
    bool m_isCalm;                 // its second and third turn are lighter and darker, so that a circle closes
};

// The symbol of a series in its turn: 0 to 13 stay, larger numbers start again at 1.
int zivCheckFillPattern(int number);
