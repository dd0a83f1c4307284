// Outputs whose pages are made by another program cannot know page numbers. They get marks in their place.
#pragma once

#include "rf/engine/report/instance.h"

struct RFExprNode;

// Among the states of a report, for the length of such an output. Empty: the numbers.
struct RFPageMarks {
    std::u16string_view number, count;
    bool areMissed = false; // an expression computes with a number that nobody knows
};

// Empty unless marks are wanted and the node is a call of page(), pageAbs() or pageCount().
std::u16string_view rfPageMarkFor(const RFInstance&, const RFExprNode&);
