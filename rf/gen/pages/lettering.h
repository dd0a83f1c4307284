// How much room words take on paper, in points.
#pragma once

#include "platform/draw/text/font.h"

class RFLettering {
public:
    RFLettering(std::u16string_view face, double points, bool isBold = false);

    double points() const { return m_points; }
    double lineHeight() const { return m_points * 1.2; }
    double widthOf(std::u16string_view text) const; // of its widest line
    double widestWordOf(std::u16string_view text) const;
    int linesOf(std::u16string_view text, double width) const; // when it is broken between its words

private:
    double m_points;
    CVFont m_font;
};
