// Measures texts as they are printed, in points.
#pragma once

#include "platform/draw/text/font.h"

class RFLettering {
public:
    static constexpr double kRoomy = 1.03; // a factor in all widths, because other devices may draw text a little wider

    RFLettering(std::u16string_view face, double points, bool isBold = false);

    double points() const { return m_points; }
    double lineHeight() const { return m_points * 1.2; }
    double pitch() const;                           // from one line of a text to the next
    double widthOf(std::u16string_view text) const; // of its widest line
    double widestWordOf(std::u16string_view text) const;
    int linesOf(std::u16string_view text, double width) const { return broken(text, width).count; }
    double widestLineOf(std::u16string_view text, double width) const { return broken(text, width).widest; }

private:
    struct Lines {
        int count = 0;
        double widest = 0;
    };
    Lines broken(std::u16string_view text, double width) const; // wrapped as it is drawn

    double m_points;
    CVFont m_font;
};
