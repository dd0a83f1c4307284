/*
 * Writes warnings to the log about filters that may mean something else than their author expects
 * from SQL; the filter and the rows stay as they are. Both functions parse the condition and
 * report a different reading order, and rfTellOfSqlHabits goes on to look for denied columns that
 * hold nulls.
 */
#include "rf/engine/rows/operations/sql_habits.h"

#include "rf/engine/expr/compiler/parser.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <set>

namespace {

// The columns that stand behind a "not", and those that somebody asks isNull() about.
struct Columns {
    std::set<int> denied, askedForNull;

    void collect(const RFExprNode& node) {
        const bool isNot = node.operation->token == rfexpr::kNot;
        const bool asksForNull = ShrEqualsIgnoringCase(node.operation->name, u"isnull");
        // Takes all columns below the node, however deep. In not isNull(a), a enters both sets and
        // so causes no warning.
        if (isNot || asksForNull)
            for (const int column : rfExprCollectReferences(node).columns)
                (isNot ? denied : askedForNull).insert(column);
        for (const auto& operand : node.operands)
            collect(*operand);
    }
};

int rowsWithout(const RFDataBuffer& rows, int column) {
    int count = 0;
    for (int row = 0; row < rows.rowCount(); ++row)
        count += rows.item(row, column).isNull();
    return count;
}

std::unique_ptr<RFExprNode> readAndTellOrder(RFInstance& instance, std::u16string_view condition) {
    RFExprParser parser(*instance.names, condition);
    std::unique_ptr<RFExprNode> tree = parser.parseExpression();
    // A condition that does not parse gives no tree and no warning here.
    if (const std::u16string meant = tree ? parser.asSqlReads() : std::u16string(); !meant.empty())
        ShrLog(ShrLogSeverity::warning,
               u"This filter is read from left to right, and \"not\" denies all that follows it. If you mean what SQL "
               u"does, write: " +
                   meant);
    return tree;
}

} // namespace

void rfTellOfSqlOrder(RFInstance& instance, std::u16string_view condition) {
    readAndTellOrder(instance, condition);
}

void rfTellOfSqlHabits(RFRowframe& report, std::u16string_view condition) {
    RFInstance& owner = report.rowOwner().instance;
    const std::unique_ptr<RFExprNode> tree = readAndTellOrder(owner, condition);
    if (!tree)
        return;
    Columns columns;
    columns.collect(*tree);
    for (const int column : columns.denied)
        if (const int count = rowsWithout(owner.columns->primary, column);
            count > 0 && !columns.askedForNull.contains(column)) {
            const std::u16string& name = owner.columns->columns[size_t(column)].name;
            ShrLog(ShrLogSeverity::warning,
                   u"The filter says \"not\" of " + name + u", and so it keeps what has no value there (rows: " +
                       ShrIntegerText(count) + u"). To leave these out, add: and not isNull(" + name + u")");
        }
}
