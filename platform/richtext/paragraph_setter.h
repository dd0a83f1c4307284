// Sets one paragraph in lines. For layout.cpp.
#pragma once

#include "platform/richtext/hanging.h"

// Adds its lines, between two edges and from a height on. Gives the height at which it ends.
double cvSetParagraph(const CVParagraph&, const CVRichLook&, double left, double right, double top,
                      std::vector<CVRichLayout::Line>& lines, CVHangingRoom& room);
