// Outputs whose pages are made by another program cannot know page numbers. They get marks in their place.
#pragma once

#include "rf/engine/report/instance.h"

struct RFExprNode;

// Kept in instance.states while such an output is written. An empty mark stands for the number itself.
struct RFPageMarks {
    std::u16string_view number, count;
    bool areMissed = false; // an expression calculates with a page number, which no mark can give
};

// Empty unless marks are wanted and the node is a call of page(), pageAbs() or pageCount().
std::u16string_view rfPageMarkFor(const RFInstance&, const RFExprNode&);
