/*
 * Keeps track of which branches of a tree are open and which node is selected while the rows under
 * them change. A change of rows only marks the nodes stale; the next call of of() rebuilds them
 * from the groups of the totals and carries folds and selection over by row id. Each level is a
 * list of branches in ascending order of their first rows, where a branch ends at the start of the
 * next, and the lookups, walks and folds rest on that order.
 */
#include "rf/engine/rows/tree/tree_nodes.h"

#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/totals/totals.h"

#include <algorithm>
#include <numeric>
#include <ranges>
#include <unordered_map>
#include <utility>

namespace {

// For each row, where it stood before; -1 for a new one. Most stand as they did, before and behind those that changed.
std::vector<int> formerRows(const std::vector<int32_t>& oldIds, const std::vector<int32_t>& newIds) {
    // Only the rows between an equal front and an equal back need the map. With old ids 1 2 3 4
    // and new ids 1 3 2 9 4 the front is 1, the back is 4, and the result is 0 2 1 -1 3.
    const auto above = std::ranges::mismatch(oldIds, newIds);
    const auto below = std::ranges::mismatch(std::ranges::subrange(above.in1, oldIds.end()) | std::views::reverse,
                                             std::ranges::subrange(above.in2, newIds.end()) | std::views::reverse);
    std::unordered_map<int32_t, int> moved;
    for (auto id = above.in1; id != below.in1.base(); ++id)
        moved.emplace(*id, int(id - oldIds.begin()));
    std::vector<int> rows(newIds.size(), -1);
    std::iota(rows.begin(), rows.begin() + (above.in2 - newIds.begin()), 0);
    for (auto id = above.in2; id != below.in2.base(); ++id)
        if (const auto found = moved.find(*id); found != moved.end())
            rows[size_t(id - newIds.begin())] = found->second;
    std::iota(rows.begin() + (below.in2.base() - newIds.begin()), rows.end(), int(below.in1.base() - oldIds.begin()));
    return rows;
}

} // namespace

RFTreeNodes* RFTreeNodes::of(RFInstance& instance) {
    if (!instance.report || !instance.report->tree || instance.isQueryMode)
        return nullptr;
    RFTreeNodes& nodes = instance.states.of<RFTreeNodes>();
    // The count of rows catches a change that marked nothing. The flag is cleared before the
    // rebuild, so marking during it leads to another one.
    if (std::exchange(nodes.m_isStale, false) || int(nodes.m_rowIds.size()) != instance.report->RowCount())
        nodes.rebuild(instance);
    return &nodes;
}

void RFTreeNodes::rowsChanged(const RFInstance& instance, const RFRowsEvent& event) {
    // Without row ids the next rebuild takes the open levels from the definition again; the
    // selection is lost as well.
    if (event.change == RFRowsChange::replaced ||
        (event.change == RFRowsChange::ordered && !rfFormHabits(instance).branchesOutlastSorting()))
        *this = {};
    markStale();
}

// A group is opened or closed like the former group of its rows, if somebody had opened or closed that. The first such
// row decides.
void RFTreeNodes::rebuild(RFInstance& instance) {
    const RFTree& tree = *instance.report->tree;
    const RFDataBuffer& rows = instance.columns->primary;
    RFTotals& totals = *instance.totals;
    totals.refreshGroups(RFTotals::GroupOrder::keep);
    // In a first build no row has a former place, so new rows would all pass as added ones.
    const bool showsAddedRows = !m_rowIds.empty() && rfFormHabits(instance).branchesOpenForNewRows();
    // With expandedLevels 2, level 0 starts open, while level 1 and those below it start closed.
    if (m_rowIds.empty())
        m_firstCollapsedLevel = tree.expandedLevels - 1;
    std::vector<int32_t> ids(size_t(rows.rowCount()));
    for (int row = 0; row < rows.rowCount(); ++row)
        ids[size_t(row)] = rows.row(row).id;
    const std::vector<int> former = formerRows(m_rowIds, ids);
    const int place = instance.columns->currentRow, placeBefore = rows.isRow(place) ? former[size_t(place)] : -1;
    // isShown must still see the old branches and row count, so this comes before m_rowIds,
    // m_leafLevel and m_levels are replaced.
    const bool wasPlaceSeen = placeBefore >= 0 && isShown(placeBefore, m_leafLevel);
    m_rowIds = std::move(ids);

    m_leafLevel = int(instance.report->groups.size());
    const size_t levels = tree.type == RFTreeType::byGroups ? size_t(m_leafLevel) : 0;
    std::vector<Branches> old = std::exchange(m_levels, std::vector<Branches>(levels));
    old.resize(levels);
    for (int level = 0; level < int(levels); ++level) {
        const Branches& before = old[size_t(level)];
        // In a first build the old list is empty; hasFolds is false then and keeps indexOf away
        // from it.
        const bool hasFolds = std::ranges::any_of(before, &Branch::wasSet);
        for (int index = 0; index < totals.groupCount(level); ++index) {
            const RFRowRange range = totals.group(level, index);
            Branch branch{range.first, level >= m_firstCollapsedLevel};
            for (int row = range.first; hasFolds && row < range.end && !branch.wasSet; ++row)
                if (const int was = former[size_t(row)]; was >= 0 && before[indexOf(before, was)].wasSet)
                    branch = {range.first, before[indexOf(before, was)].isCollapsed, true};
            const auto isAdded = [&](int row) {
                return former[size_t(row)] < 0 && rows.row(row).flags.has(RFRowFlag::isNew);
            };
            // This overrules a fold that was carried over, and as the branch counts as set, it
            // stays open in later rebuilds.
            if (showsAddedRows && std::ranges::any_of(std::views::iota(range.first, range.end), isAdded))
                branch = {range.first, false, true};
            m_levels[size_t(level)].push_back(branch);
        }
    }
    if (wasPlaceSeen && rfFormHabits(instance).branchesOpenForPlace())
        openAround(place);
    // The selection follows its row to the new place. Without the test for a negative row, -1
    // would match the first new row.
    const auto selected = m_selectedRow < 0 ? former.end() : std::ranges::find(former, m_selectedRow);
    m_selectedRow = selected == former.end() ? -1 : int(selected - former.begin());
}

// Each pass opens the outermost closed branch around the row, so shownLevel goes deeper until it
// reaches the leaf.
void RFTreeNodes::openAround(int row) {
    for (int level = shownLevel(row); level < m_leafLevel; level = shownLevel(row))
        setCollapsed(false, level, level, row, row + 1);
}

// The last branch that starts at or before the row: with starts 0, 4 and 9, row 5 gives 1. An
// empty list gives the largest size_t.
size_t RFTreeNodes::indexOf(const Branches& branches, int row) {
    return size_t(std::ranges::upper_bound(branches, row, {}, &Branch::row) - branches.begin()) - 1;
}

RFTreeNodes::Node RFTreeNodes::nodeOf(int row, int level) const {
    // A negative row or level turns into a huge size_t and fails these tests, so an outermost node
    // has no parent.
    if (size_t(row) >= m_rowIds.size())
        return std::nullopt;
    if (level == m_leafLevel)
        return RFTreeNode{level, row, row + 1};
    if (size_t(level) >= m_levels.size() || m_levels[size_t(level)].empty())
        return std::nullopt;
    const Branches& branches = m_levels[size_t(level)];
    const size_t index = indexOf(branches, row);
    const int end = index + 1 < branches.size() ? branches[index + 1].row : int(m_rowIds.size());
    return RFTreeNode{level, branches[index].row, end, branches[index].isCollapsed};
}

int RFTreeNodes::shownLevel(int row) const {
    for (int level = 0; level < int(m_levels.size()); ++level)
        if (const Node node = nodeOf(row, level); node && node->isCollapsed)
            return level;
    return m_leafLevel;
}

// Where groups of several levels start at the same row, the outer heading is seen first.
RFTreeNodes::Node RFTreeNodes::outermostFrom(int row) const {
    for (int level = 0; level < int(m_levels.size()); ++level)
        if (const Node node = nodeOf(row, level); node && node->row == row)
            return node;
    return nodeOf(row, m_leafLevel);
}

RFTreeNodes::Node RFTreeNodes::NextShownNode(const RFTreeNode& node) const {
    if (!isShown(node.row, node.level))
        return std::nullopt;
    return node.level < m_leafLevel && !node.isCollapsed ? nodeOf(node.row, node.level + 1)
                                                         : outermostFrom(node.endRow);
}

RFTreeNodes::Node RFTreeNodes::PreviousShownNode(const RFTreeNode& node) const {
    if (!isShown(node.row, node.level))
        return std::nullopt;
    const Node parent = parentOf(node);
    // A parent that starts at the same row stands directly above. Otherwise it is the deepest
    // visible node of the row before.
    return parent && parent->row == node.row ? parent : nodeOf(node.row - 1, shownLevel(node.row - 1));
}

void RFTreeNodes::setCollapsed(bool isCollapsed, int firstLevel, int lastLevel, int firstRow, int endRow) {
    for (int level = firstLevel; level <= lastLevel && level < int(m_levels.size()); ++level) {
        Branches& branches = m_levels[size_t(level)];
        // Begins with the branch that holds firstRow, even if that branch starts earlier.
        for (size_t index = indexOf(branches, firstRow); index < branches.size() && branches[index].row < endRow;
             ++index)
            branches[index] = {branches[index].row, isCollapsed, true};
    }
}

void RFTreeNodes::select(const Node& node) {
    m_selectedRow = node ? node->row : -1;
    m_selectedLevel = node ? node->level : 0;
}

bool rfTreeHasMarkedBranch(RFInstance& instance) {
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const RFTreeNodes::Node node = nodes ? nodes->selected() : std::nullopt;
    return node && node->level < nodes->leafLevel();
}

bool rfTreeIsRowShown(RFInstance& instance, int row) {
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    return !nodes || nodes->isShown(row, nodes->leafLevel());
}
