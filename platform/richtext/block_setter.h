// Sets paragraphs, tables and frames one below the other: on a page, in a newspaper column, or in a cell. For
// layout.cpp.
#pragma once

#include "platform/richtext/hanging.h"

#include <span>

// Adds their lines, between two edges and from a height on. Gives the height at which the last one ends.
double cvSetBlocks(std::span<const CVRichBlock> blocks, const CVRichLook&, CVStrip edges, double top,
                   std::vector<CVRichLayout::Line>& lines, CVHangingRoom& room);
// To the end of what is longest.
double cvWidthOf(std::span<const CVRichLayout::Line> lines);
void cvMoveAcross(std::span<CVRichLayout::Line> lines, double distance);
