/*
 * Searches an expression tree, node first and then its operands, for a total over an object's
 * rows.
 */
#include "rf/engine/rows/totals/object_rows.h"

#include <algorithm>

bool rfHasObjectTotal(const RFExprNode& expression) {
    return (expression.aggregate && expression.aggregate->range == kOverObject) ||
           std::ranges::any_of(expression.operands, [](const auto& operand) { return rfHasObjectTotal(*operand); });
}
