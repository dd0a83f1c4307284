// Sets the rows of a table. For layout.cpp.
#pragma once

#include "platform/richtext/hanging.h"

#include <span>

// Adds a line for each row, between two edges and from a height on. Gives the height at which the last one ends.
double cvSetRows(std::span<const CVRichBlock> rows, const CVRichLook&, CVStrip edges, double top,
                 std::vector<CVRichLayout::Line>& lines, CVHangingRoom& room);
void cvSetRowHeight(CVRichLayout::Line& row, double height);
