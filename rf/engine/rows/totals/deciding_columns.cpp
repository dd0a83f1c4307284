/*
 * Gathers the columns that a set of expressions reads, and gives up with nullopt as soon as one of
 * them depends on more than the items of its own row. An empty list is a real answer: constants
 * depend on no column.
 */
#include "rf/engine/rows/totals/deciding_columns.h"

#include "rf/engine/expr/functions/operations.h"

#include <algorithm>
#include <array>

namespace {

// Looks the name up in the tables of row, page and report functions.
bool looksAround(std::u16string_view function) {
    return std::ranges::any_of(std::array{rfRowFunctions(), rfPageFunctions(), rfReportFunctions()}, [&](auto table) {
        return std::ranges::find(table, function, &RFExprOperation::name) != table.end();
    });
}

} // namespace

std::optional<std::vector<int>> rfDecidingColumns(std::span<const RFExprNode* const> expressions) {
    std::vector<int> columns;
    for (const RFExprNode* expression : expressions) {
        const RFExprReferences found = rfExprCollectReferences(*expression);
        if (!found.computedFields.empty() || !found.userFunctions.empty() || found.hasAggregate ||
            found.hasCrosstabFunction || found.readsOtherRows || std::ranges::any_of(found.functions, looksAround))
            return std::nullopt;
        columns.insert(columns.end(), found.columns.begin(), found.columns.end());
    }
    return columns;
}
