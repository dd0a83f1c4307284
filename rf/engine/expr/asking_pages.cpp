/*
 * Walks an expression tree, and the trees of the computed fields it names, until a node needs a
 * page number, a page count or a total over a page. Only then is the view brought up to date, so
 * other expressions cost no layout. Whether the report has ended is asked after that step.
 */
#include "rf/engine/expr/asking_pages.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"

#include <algorithm>

using namespace rfexpr;

namespace {

bool isOfPages(const RFExprNode& node) {
    const int token = node.operation->token;
    return token == kPage || token == kPageCount || token == kPageAbsolute ||
           (node.aggregate && node.aggregate->range == kOverPage);
}

// Whether the expression asks for pages, itself or through the computed fields that it names.
bool asksForPages(const RFInstance& instance, const RFExprNode& tree) {
    std::vector<const RFExprNode*> waiting = {&tree};
    // Each field is followed once; without this list, two fields that name each other would keep
    // the loop running forever.
    std::vector<const RFPropertyExpr*> seen;
    while (!waiting.empty()) {
        const RFExprNode& node = *waiting.back();
        waiting.pop_back();
        if (isOfPages(node))
            return true;
        for (const auto& operand : node.operands) {
            if (operand)
                waiting.push_back(operand.get());
        }
        const RFPropertyExpr* field =
            rfExprIsField(node) && instance.names ? instance.names->computedField(node.text) : nullptr;
        if (field && field->tree && std::ranges::count(seen, field) == 0) {
            seen.push_back(field);
            waiting.push_back(field->tree.get());
        }
    }
    return false;
}

} // namespace

void rfLayOutIfAskedForPages(RFInstance& instance, const RFPropertyExpr& expression) {
    if (!expression.tree || !asksForPages(instance, *expression.tree))
        return;
    instance.extensions.bringViewUpToDate(instance);
    instance.stopIfEnded();
}
