/*
 * Gives the text of a display format when it is the same for every row, evaluated once for the
 * first row. isOfAllRows() walks the tree and accepts only parts known not to change from row to
 * row; whatever it does not know counts as changing. No value comes back for a missing format
 * either.
 */
#include "rf/engine/expr/format_of_all_rows.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

static bool isOfAllRows(const RFInstance& instance, const RFExprNode& node, bool mayAskColumn = true) {
    if (node.aggregate)
        return node.aggregate->range == kOverAllRows;
    const auto isConstantPart = [&](const auto& operand) { return isOfAllRows(instance, *operand, mayAskColumn); };
    switch (node.operation->token) {
    case rfexpr::kFormatOf: {
        const RFColumnGob* const object = instance.columns->columns[size_t(node.operands[0]->number)].object;
        const RFExprNode* const asked = object && object->format ? object->format->tree.get() : nullptr;
        // A column's format is followed one step only. Two columns whose formats ask for each
        // other would otherwise recurse without end.
        return mayAskColumn && (!asked || isOfAllRows(instance, *asked, false));
    }
    case rfexpr::kConcatenate:
        return std::ranges::all_of(node.operands, isConstantPart);
    default:
        return node.operation->token == rfexpr::kTextLiteral;
    }
}

std::optional<std::u16string> rfFormatOfAllRows(RFInstance& instance, const RFProperty& format) {
    if (!format || !(format->isConstant() || (format->tree && isOfAllRows(instance, *format->tree))))
        return std::nullopt;
    return std::u16string(rfInstanceEvalStringProperty(instance, kFirstRow, format));
}
