// How much room words take on paper. The program cannot measure them: these are estimates, for letters like Arial's.
#pragma once

#include <string_view>

struct Lettering {
    double points = 9;
    bool isBold = false;

    double lineHeight() const { return points * 1.2; }
    double widthOf(std::u16string_view line) const; // in points, as all lengths here
    double widestWordOf(std::u16string_view text) const;
    int linesOf(std::u16string_view text, double width) const; // when it is broken between its words
};
