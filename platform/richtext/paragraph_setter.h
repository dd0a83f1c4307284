// Sets one paragraph in lines. For layout.cpp.
#pragma once

#include "platform/richtext/layout.h"

// Where pictures and frames hang on the paragraphs so far, with the gap around them. Lines go beside them.
struct CVHangingPicture {
    double left, top, right, bottom;
};

// Adds its lines, between two edges and from a height on. Gives the height at which it ends.
double cvSetParagraph(const CVParagraph&, const CVRichLook&, double left, double right, double top,
                      std::vector<CVRichLayout::Line>& lines, std::vector<CVHangingPicture>& pictures);
