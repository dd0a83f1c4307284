// Divides lines among newspaper columns. For layout.cpp.
#pragma once

#include "platform/richtext/layout.h"

// One line that holds the columns side by side, as far down as there is room, and what is left for the next page.
// `step` is from one column to the next.
struct CVColumnsOfPage {
    CVRichLayout::Line line;
    std::vector<CVRichLayout::Line> rest;
};
CVColumnsOfPage cvInColumns(std::vector<CVRichLayout::Line> lines, const CVNewspaperColumns& columns, double step,
                            double room);
