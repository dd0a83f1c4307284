/*
 * Picks the mark for a page function: the count mark for kPageCount, the number mark for the other
 * two, otherwise an empty text.
 */
#include "rf/engine/expr/page_marks.h"

#include "rf/engine/expr/functions/operations.h"

std::u16string_view rfPageMarkFor(const RFInstance& instance, const RFExprNode& node) {
    using namespace rfexpr;
    const int token = node.operation->token;
    const bool asksPages = token == kPage || token == kPageAbsolute || token == kPageCount;
    const RFPageMarks* marks = asksPages ? instance.states.find<RFPageMarks>() : nullptr;
    return !marks ? u"" : token == kPageCount ? marks->count : marks->number;
}
