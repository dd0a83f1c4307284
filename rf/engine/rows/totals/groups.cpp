// Where groups begin and end.
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/read_ahead.h"
#include "rf/engine/rows/totals/deciding_columns.h"
#include "rf/engine/rows/totals/totals.h"

#include <algorithm>

namespace {

// One of the expressions that make the groups of a level. It knows its value in the row before.
class GroupKey {
public:
    GroupKey(int level, const RFExprNode& tree) : level(level), tree(tree), m_column(rfExprPlainColumn(tree)) {}

    // True when the value is another one there.
    bool moveTo(const RFDataBuffer& rows, int row, RFExprEvaluator& evaluator) {
        // A plain column is compared with the row before directly; any other expression is
        // evaluated and compared with `m_previous`, so rows have to come in ascending order
        // without gaps.
        if (m_column)
            return !isSame(rows.item(row, m_column), rows.item(row - 1, m_column));
        evaluator.moveTo(row);
        RFValueView value = evaluator.value(tree);
        if (isSame(value, m_previous))
            return false;
        m_previous = value;
        return true;
    }

    const int level;
    const RFExprNode& tree;

private:
    static bool isSame(const RFValueView& value, const RFValueView& previous) {
        // Two nulls count as the same value, a null and anything else do not.
        if (value.isNull() || previous.isNull())
            return value.isNull() && previous.isNull();
        // Most rows repeat exactly the same text, which is quick to compare.
        return (rfIsText(value.type) && value.text == previous.text) || rfCompareValues(value, previous) == 0;
    }

    const int m_column; // read as it stands; 0 when the expression is more than a column
    RFValue m_previous;
};

// The outermost level at which a row differs from the one before it, as far as the number of levels.
int outermostChange(std::vector<GroupKey>& keys, const RFDataBuffer& rows, int row, RFExprEvaluator& evaluator,
                    int levels) {
    // Row 0 begins the groups of every level, whatever the keys say; elsewhere `levels` stands for
    // no change.
    int outermost = row == 0 ? 0 : levels;
    // All keys are asked even when an outer one has changed, because each has to remember its
    // value for the next row.
    for (GroupKey& key : keys) {
        if (key.moveTo(rows, row, evaluator))
            outermost = std::min(outermost, key.level);
    }
    return outermost;
}

std::vector<GroupKey> groupKeys(const RFRowframe& report) {
    std::vector<GroupKey> keys;
    for (size_t level = 0; level < report.groups.size(); level++) {
        for (const RFProperty& expression : report.groups[level]->breaks) {
            if (expression && expression->tree)
                keys.emplace_back(int(level), *expression->tree);
        }
    }
    return keys;
}

RFGroupBreak& breakAt(RFDataBuffer& rows, int row) {
    std::unique_ptr<RFGroupBreak>& found = rows.layout(row).groupBreak;
    if (!found)
        found = std::make_unique<RFGroupBreak>();
    return *found;
}

} // namespace

// Fills the first rows of the groups by level and marks on the rows where groups begin and end.
// With country and city as levels, the rows (A, x), (A, y), (B, y) give starts 0, 2 for level 0
// and 0, 1, 2 for level 1: the city is still y in the last row, but a new country begins a new
// city as well.
void RFTotals::findGroups(const RFDataWork* work) {
    RFDataBuffer& rows = m_instance.columns->primary;
    size_t levels = m_instance.report->groups.size();
    m_groupStarts.assign(levels, {});
    std::vector<GroupKey> keys = groupKeys(*m_instance.report);
    std::vector<const RFExprNode*> trees;
    for (const GroupKey& key : keys)
        trees.push_back(&key.tree);
    // hasOtherGroups needs these columns later; it has to assume a change when there is no list.
    m_groupColumns = rfDecidingColumns(trees);
    if (rows.rowCount() == 0)
        return;

    RFRowPass pass(*m_instance.columns);
    RFExprEvaluator evaluator({m_instance, *m_instance.columns});
    RFReadAhead readAhead(rows);
    for (const GroupKey& key : keys)
        readAhead.add(key.tree);
    RFWorkSteps steps(work);
    for (int row = 0; row < rows.rowCount(); row++) {
        steps.next();
        readAhead.at(row);
        // Old marks go when their row is reached, before the next row can set `firstEnding` on it.
        if (RFRowLayout* layout = rows.findLayout(row))
            layout->groupBreak.reset();
        const int outermost = outermostChange(keys, rows, row, evaluator, int(levels));
        if (outermost == int(levels))
            continue;
        breakAt(rows, row).firstBeginning = outermost;
        if (row > 0)
            breakAt(rows, row - 1).firstEnding = outermost;
        for (size_t level = outermost; level < levels; level++)
            m_groupStarts[level].push_back(row);
    }
    // The last row ends the groups of every level.
    breakAt(rows, rows.rowCount() - 1).firstEnding = 0;
}

// Whether groups begin at other rows after an item changed. Only its row and the next one can tell.
bool RFTotals::hasOtherGroups(int row, int column) {
    const int levels = int(m_groupStarts.size());
    if (levels == 0)
        return false;
    if (!m_groupColumns || !m_instance.columns->primary.isRow(row))
        return true;
    if (std::ranges::count(*m_groupColumns, column) == 0)
        return false;
    const RFDataBuffer& rows = m_instance.columns->primary;
    const RFRowPass pass(*m_instance.columns);
    std::vector<GroupKey> keys = groupKeys(*m_instance.report);
    RFExprEvaluator evaluator({m_instance, *m_instance.columns});
    if (row > 0)
        outermostChange(keys, rows, row - 1, evaluator, levels); // so that the keys know the values of the row before
    for (int at = row; at <= row + 1 && rows.isRow(at); at++) {
        const RFRowLayout* layout = rows.findLayout(at);
        // -1 stands for a row that began no group, which outermostChange expresses as `levels`.
        const int before = layout && layout->groupBreak ? layout->groupBreak->firstBeginning : -1;
        if (outermostChange(keys, rows, at, evaluator, levels) != (before < 0 ? levels : before))
            return true;
    }
    return false;
}

void RFTotals::rebuildGroups(GroupOrder order, const RFDataWork* work) {
    // Cleared first, so that a group total asked for while groups are being found does not start a
    // second rebuild through refreshGroups.
    m_groupsAreStale = false;
    if (!m_instance.report || m_instance.report->groups.empty()) {
        m_groupStarts.clear();
        return;
    }
    // Values are kept by group number, and the numbers may now mean other groups.
    for (Results& level : m_groups)
        level.markStale();
    findGroups(work);
    if (order == GroupOrder::sort)
        sortGroups(work);
}

void RFTotals::refreshGroups(GroupOrder order) {
    if (m_groupsAreStale)
        rebuildGroups(order);
}

// A negative level becomes a huge size_t and gives 0.
int RFTotals::groupCount(int level) const {
    return size_t(level) < m_groupStarts.size() ? int(m_groupStarts[level].size()) : 0;
}

// The index must exist at this level. With starts 0, 3, 5 and 8 rows, group 1 is {3, 5} and group
// 2 is {5, 8}.
RFRowRange RFTotals::group(int level, int index) const {
    const std::vector<int>& starts = m_groupStarts[level];
    bool isLast = index + 1 == int(starts.size());
    return {starts[index], isLast ? m_instance.columns->primary.rowCount() : starts[index + 1]};
}

// Finds the last start that is not after the row: for row 4 and starts 0, 3, 5, upper_bound stops
// at index 2, which gives group 1. An unknown level or one without groups gives -1.
int RFTotals::groupOfRow(int level, int row) const {
    if (size_t(level) >= m_groupStarts.size())
        return -1;
    const std::vector<int>& starts = m_groupStarts[level];
    return int(std::upper_bound(starts.begin(), starts.end(), row) - starts.begin()) - 1;
}
