#include "rf/engine/expr/format_of_all_rows.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/functions/operations.h"

static bool isOfAllRows(const RFExprNode& node) {
    if (node.aggregate)
        return node.aggregate->range == kOverAllRows;
    const int token = node.operation->token;
    return token == rfexpr::kTextLiteral ||
           (token == rfexpr::kConcatenate &&
            std::ranges::all_of(node.operands, [](const auto& operand) { return isOfAllRows(*operand); }));
}

std::optional<std::u16string> rfFormatOfAllRows(RFInstance& instance, const RFProperty& format) {
    if (!format || !(format->isConstant() || (format->tree && isOfAllRows(*format->tree))))
        return std::nullopt;
    return std::u16string(rfInstanceEvalStringProperty(instance, kFirstRow, format));
}
