/*
 * Compiles the condition once and tests it row by row, in either direction, until a row gives 1.
 */
#include "rf/api/find.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"

#include <algorithm>

int rfFindRow(RFInstance& instance, std::u16string_view condition, int start, int end) {
    std::u16string error;
    const auto expression = rfExprCompile(*instance.names, condition, RFExprKind::boolean, RFExprForm::whole, error);
    if (!expression)
        return -1;
    const int rowCount = instance.columns->primary.rowCount();
    // The range is empty only when both ends lie behind the last row. Otherwise it is cut: with 5
    // rows, 3 to 99 searches 3 to 5.
    if (rowCount == 0 || (start > rowCount && end > rowCount))
        return 0;

    start = std::clamp(start, 1, rowCount);
    end = std::clamp(end, 1, rowCount);
    const int step = start <= end ? 1 : -1;
    RFEvalContext context{instance, *instance.columns};
    for (int row = start; row != end + step; row += step) {
        context.row = row - 1;
        if (rfExprEvalBoolean(*expression, context) == 1)
            return row;
    }
    return 0;
}
