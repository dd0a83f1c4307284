/*
 * Chooses the expression and the row by which a field with a running sum is evaluated in the
 * header or footer of a printed page. The summands found in the expression decide whether anything
 * changes at all. A header whose row began on an earlier page gets a copy of the expression
 * without that row's own amounts, and a footer steps back towards a row that begins no later than
 * its page.
 */
#include "rf/engine/rows/totals/carried_sums.h"

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/aggregate_kinds.h"

#include <algorithm>

namespace {

using Summands = std::vector<const RFExprNode*>;

// What the running sums of an expression add up.
void collectSummands(const RFExprNode& node, Summands& summands) {
    if (node.aggregate && node.aggregate->kind->isRunning && node.aggregate->argument)
        summands.push_back(node.aggregate->argument.get());
    for (const auto& operand : node.operands)
        collectSummands(*operand, summands);
}

// The sum has them already, so "cumulativeSum(amount for all) - amount" must not take the amount off again.
void leaveOut(std::unique_ptr<RFExprNode>& node, const Summands& summands) {
    // Compared by structure, since `node` belongs to a clone while the summands point into the
    // original tree.
    const auto isSame = [&](const RFExprNode* summand) { return rfExprTreesEqual(node.get(), summand); };
    if (std::ranges::none_of(summands, isSame)) {
        for (auto& operand : node->operands)
            leaveOut(operand, summands);
        return;
    }
    // A decimal summand gives way to a decimal zero, anything else to a number zero.
    const bool isDecimal = node->type == RFExprType::decimal;
    node = std::make_unique<RFExprNode>(rfExprOperation(isDecimal ? rfexpr::kDecimalLiteral : rfexpr::kNumberLiteral));
    node->literal = isDecimal ? RFValueView::ofDecimal(RFDecimal()) : RFValueView::ofNumber(0);
}

RFProperty behindItsRow(const RFPropertyExpr& expression, const Summands& summands) {
    auto behind = std::make_shared<RFPropertyExpr>(expression.kind, expression.axis);
    behind->expected = expression.expected;
    behind->source = expression.source;
    behind->fallback = expression.fallback;
    std::unique_ptr<RFExprNode> tree = expression.tree->clone();
    leaveOut(tree, summands);
    behind->tree = std::move(tree);
    return behind;
}

} // namespace

RFCarriedField rfCarriedField(const RFBand& band, RFProperty expression, int row) {
    const RFInstance& instance = band.instance;
    const RFDataBuffer& rows = instance.columns->primary;
    const bool isAtTop = band.kind == RFBandKind::header;
    Summands summands;
    if ((isAtTop || band.kind == RFBandKind::footer) && expression->tree && instance.units.isOnPaper() &&
        instance.pages.isPaginated && rows.isRow(row))
        collectSummands(*expression->tree, summands);
    if (summands.empty())
        return {std::move(expression), row};
    const int page = instance.pages.pageAt(instance.view.scrollY);
    // With amounts 10, 20 and 30, "cumulativeSum(amount for all) - amount" gives 30 at the third
    // row. When that row began a page earlier its 30 is already carried, so the header has 60 - 0.
    if (isAtTop && rows.layout(row).page < page)
        return {behindItsRow(*expression, summands), row};
    // If row 7 begins on page 3, the footer of page 2 counts up to row 6.
    while (!isAtTop && row > 0 && rows.layout(row).page > page)
        --row;
    return {std::move(expression), row};
}
