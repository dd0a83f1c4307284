/*
 * Finds a row by a condition or by the beginning of a group. rfFindRow compiles the condition,
 * fetches the remaining rows if the range reaches the last one that is here, and lets firstMatch
 * walk from start to end in either direction. Rows count from 1; 0 means that none was found, and
 * -5 that the search could not be made.
 */
#include "rf/engine/rows/operations/search.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/reason.h"

#include <algorithm>

static int firstMatch(RFInstance& instance, const RFPropertyExpr& condition, RFEvalContext context, int start, int end,
                      const RFDataWork& work) {
    // The condition may call host functions. The pass keeps them from moving rows under the loop.
    const RFRowPass pass(*instance.columns);
    RFWorkSteps steps(&work);
    const int step = start <= end ? 1 : -1;
    // Both ends are tried. From 5 to 3 the step is -1, rows 5, 4 and 3 are tested, and the loop
    // stops at 2.
    for (int row = start; row != end + step; row += step) {
        steps.next();
        context.row = row - 1;
        if (rfExprEvalBoolean(condition, context) == 1)
            return row;
    }
    return 0;
}

int rfFindRow(RFInstance& instance, std::u16string_view condition, int start, int end, int buffer) {
    std::u16string error;
    const auto expression = rfExprCompile(*instance.names, condition, RFExprKind::boolean, RFExprForm::whole, error);
    const RFDataBuffer* rows = instance.columns->buffer(buffer);
    if (!expression)
        ShrNoteReason(error.empty() ? u"The condition is empty." : error + rfExprRemark(instance, condition));
    if (!expression || !rows)
        return -5;
    const RFDataWork work(instance.report->rowOwner().instance, RFDataWork::Kind::leavesSource);
    // A search up to the last row that was retrieved is meant for all rows.
    int& last = start > end ? start : end;
    // The larger end is held by reference, so raising it below stretches the search in either
    // direction. If 200 rows grow to 500, a search from 1 to 200 runs to 500, and one from 200 to
    // 1 starts at 500.
    const bool needsAllRows = last >= rows->rowCount();
    if (needsAllRows && !rfRetrieveRemainingRows(instance))
        return -5;
    const int rowCount = rows->rowCount();
    if (needsAllRows)
        last = std::max(last, rowCount);
    // Without this test, a search from 700 to 800 in 500 rows would be clamped to row 500 and
    // could find it.
    if (rowCount == 0 || (start > rowCount && end > rowCount))
        return 0;

    start = std::clamp(start, 1, rowCount);
    end = std::clamp(end, 1, rowCount);
    const int row =
        firstMatch(instance, *expression, {instance, *instance.columns, 0, rows->GetKind()}, start, end, work);
    work.finish();
    return row;
}

int rfFindGroupChange(RFInstance& instance, int start, int level) {
    instance.totals->refreshGroups(RFTotals::GroupOrder::keep);
    const RFDataBuffer& rows = instance.columns->primary;
    // The start row itself counts. With start 4 and level 2, the first row from index 3 on where
    // group 0 or 1 begins is found. A level below 1 is taken as 1.
    for (int index = std::max(start, 1) - 1; index < rows.rowCount(); ++index) {
        const auto& groups = rows.layout(index).groupBreak;
        if (groups && groups->firstBeginning >= 0 && groups->firstBeginning < std::max(level, 1))
            return index + 1;
    }
    return 0;
}
