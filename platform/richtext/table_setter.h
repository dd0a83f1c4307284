// Sets the rows of a table. For layout.cpp.
#pragma once

#include "platform/richtext/layout.h"

// Adds a line for each row, from a height on. Gives the height at which the last one ends. A frame begins where it
// says, which may be in the margin.
double cvSetRows(std::span<const CVRichBlock> rows, const CVRichLook&, double top,
                 std::vector<CVRichLayout::Line>& lines, std::optional<double> leftOfFrame = {});
void cvSetRowHeight(CVRichLayout::Line& row, double height);
