// Divides lines among newspaper columns. For layout.cpp.
#pragma once

#include "platform/richtext/hanging.h"

// Each page is one line that holds its columns side by side.
struct CVSetColumns {
    std::vector<CVRichLayout::Line> pages;
    std::vector<CVHangingRoom::Column> places;
    double end = 0;
};
struct CVColumnSteps {
    double left, step; // where the first one is, and how far it is from one to the next
};
// The lines were set in one piece, around what hangs in columns at `known` places. `roomBelow` says how much of a page
// is left.
CVSetColumns cvInColumns(std::vector<CVRichLayout::Line> lines, const CVNewspaperColumns& columns, CVColumnSteps steps,
                         double top, const std::function<double(double top)>& roomBelow,
                         std::span<const CVHangingRoom::Column> known);
