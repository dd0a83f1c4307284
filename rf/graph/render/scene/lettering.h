// Measures and draws the texts of a chart: of several lines, turned by any angle, and cut to the room that they have.
#pragma once

#include "rf/graph/model/display_definition.h"

#include <span>

class CVDevice;

inline constexpr int kSmallestReadable = 10; // pixels of a line, on a screen

// "~n", "~t", "~065", "~h41" and their like become the characters that they stand for.
std::u16string zivExpandTildeEscapes(std::u16string_view);
std::u16string zivOnOneLine(std::u16string_view);

struct BGRTextAlignment {
    BGRAlignment horizontal = BGRAlignment::left;
    BGRVerticalAlignment vertical = BGRVerticalAlignment::top;
};

// A display definition with its font made. Texts come with their escapes expanded.
class BGRLettering {
public:
    explicit BGRLettering(const QMCPPDISPLAYDEF&);

    const CVFont& font() const { return m_font; }
    int escapement() const { return m_escapement; } // 0 to 3599
    bool isSlanted() const { return m_escapement % 900 != 0; }
    bool isUpright() const { return m_escapement % 1800 == 900; }
    int lineHeight() const { return m_font.metrics().height + m_font.metrics().externalLeading; }

    CVSize MeasureTextBlock(std::u16string_view) const; // before it is turned
    CVSize RotatedTextExtent(std::u16string_view) const;
    // Where a text starts that is placed in a box by the definition's own alignment, and hangs from its top.
    CVPoint AlignTextPosition(std::u16string_view, const CVRect& box) const;
    int AvailableLineLength(CVPoint start, const CVRect& box) const;
    std::u16string wrapped(std::u16string_view, int width) const; // at blanks; a longer word stays whole
    std::u16string wrappedAnywhere(std::u16string_view, int width) const;
    // Of every line what fits.
    std::u16string cut(std::u16string_view, int length) const;
    std::u16string shortened(std::u16string_view, int length) const; // likewise, with dots for what is missing
    // Whether texts that differ still do so when they are shortened.
    bool tellsApart(std::span<const BGRShownText>, int length) const;

    // Turns a distance along and across the lines into one on the device.
    CVPoint turned(double along, double across) const;
    int distance(CVPoint from, CVPoint to) const; // from one line of writing to another
    // The block of the text, turned about the point that it is aligned to.
    std::array<CVPoint, 4> cornersOf(std::u16string_view, CVPoint at, BGRTextAlignment) const;
    void draw(CVDevice&, const BGRShownText&, CVPoint at, BGRTextAlignment) const;

private:
    int topOfBlock(int height, BGRVerticalAlignment) const;

    CVFont m_font;
    int m_escapement;
    double m_cos, m_sin;
    BGRAlignment m_alignment;
    QMCPPDRAWCONTEXT m_colors;
};

// Scales an automatic font so that the turned text fills the box. -1: it is not automatic, -2: the box has no size, -3:
// the text has none.
int FitFontToBox(QMCPPDISPLAYDEF&, std::u16string_view text, CVSize box);

// An automatic font gives way a little before texts are cut or left out.
template <typename Fits>
void zivShrinkUntil(QMCPPDISPLAYDEF& look, Fits fits, int smallest) {
    const int usual = look.font.height;
    for (const int sixths : {6, 5, 4}) {
        look.font.height = usual * sixths / 6;
        if (fits() || !look.isAutoSized || usual * (sixths - 1) / 6 < smallest)
            return;
    }
}
