// Opening, closing and selecting nodes, with the events that let a host refuse it.
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/tree/branch_keys.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <algorithm>
#include <climits>

namespace {

// Results that the Tree methods give to their callers; TreeIsExpanded answers 0 instead of kDone
// when it succeeds.
constexpr int kDone = 1, kRefused = 0, kNoNode = -5, kNoTree = -16;
constexpr int kAll = -1; // rows or levels, as events tell them

// Kept with the instance: takeKeys notes the column here before it leaves for a heading, whose own
// column is 0.
struct ColumnBeforeBranch {
    int column = 0;
};

enum class Fold { expand, collapse };
enum class Reach { node, subtree, level, everything };

// Callers count rows and levels from 1, the nodes from 0. kAll and 0 name no node.
RFTreeNodes::Node nodeAt(const RFTreeNodes* nodes, int row, int level) {
    return nodes && row >= 1 && level >= 1 ? nodes->nodeOf(row - 1, level - 1) : std::nullopt;
}

// Accepts the typed text before the keys leave its row. The text may move the row into another branch, so the branch
// that is meant is found again by one of its other rows. Nothing when the text is refused: people stay there.
std::optional<int> rowAfterTyping(RFRowframe& report, int row, int level) {
    const RFColumnTable& table = *report.instance.columns;
    if (!table.typed || !rfFormHabits(report.instance).branchesKeepKeys())
        return row;
    const RFTreeNodes* nodes = RFTreeNodes::of(report.instance);
    // The typed text belongs to the current row, so a neighbour inside the branch stands in for
    // it. In a branch of rows 4 to 6, row 4 gives 5 and row 6 gives 5 too; a branch of a single
    // row has only that one to offer.
    int known = row - 1;
    if (const RFTreeNodes::Node node = nodeAt(nodes, row, level); node && known == table.currentRow)
        known = known + 1 < node->endRow ? known + 1 : std::max(node->row, known - 1);
    // The id is taken before rfAcceptText, since row numbers may differ afterwards. It is 0 if
    // there is no such row, as for kAll, and then the row goes back as it came.
    const int32_t id = table.primary.isRow(known) ? table.primary.row(known).id : 0;
    if (!rfAcceptText(report))
        return std::nullopt;
    return id == 0 ? row : table.primary.FindRowById(id, known) + 1;
}

bool change(RFTreeNodes* nodes, bool collapses, Reach reach, int row, int level) {
    // Leaves cannot be folded: with two groups leafLevel is 2, so levels 1 and 2 pass and 3 fails.
    if (!nodes || (reach != Reach::everything && (level < 1 || level > nodes->leafLevel())))
        return false;
    if (reach == Reach::everything)
        nodes->setCollapsed(collapses, 0, INT_MAX, 0, INT_MAX);
    else if (reach == Reach::level)
        nodes->setCollapsed(collapses, level - 1, level - 1, 0, INT_MAX);
    else if (const RFTreeNodes::Node node = nodeAt(nodes, row, level))
        nodes->setCollapsed(collapses, node->level, reach == Reach::node ? node->level : INT_MAX, node->row,
                            node->endRow);
    else
        return false;
    return true;
}

int fold(RFRowframe& report, Fold way, Reach reach, int row, int level) {
    using enum RFEventCode;
    RFInstance& instance = report.instance;
    const bool collapses = way == Fold::collapse;
    if (!report.tree)
        return kNoTree;
    // Only closing can hide the row that is being typed in, so opening leaves the text alone.
    const std::optional<int> found = collapses ? rowAfterTyping(report, row, level) : row;
    if (!found)
        return kRefused;
    row = *found;
    if (report.FireEvent(collapses ? nodeCollapsing : nodeExpanding, {row, level}) != 0)
        return kRefused;
    // The nodes are fetched after the event, because a handler may have changed the rows, and of()
    // then builds them anew.
    if (!change(RFTreeNodes::of(instance), collapses, reach, row, level))
        return kNoNode;
    instance.isLayoutStale = true;
    ++instance.changeCount;
    instance.display->editorChanged();
    instance.display->invalidateAll();
    rfNestedChildChanged(instance);
    // Told last, so that a handler finds the branch folded and the layout marked stale.
    report.FireEvent(collapses ? nodeCollapsed : nodeExpanded, {row, level});
    return kDone;
}

// Gives the keys to the heading of a branch. False when the host keeps the current row.
bool takeKeys(RFRowframe& report, int row, int level) {
    const RFTreeNodes* nodes = RFTreeNodes::of(report.instance);
    const RFTreeNodes::Node node = nodeAt(nodes, row, level);
    // True means here only that no keys have to move; TreeSelectNode looks for itself whether the
    // node exists.
    if (!node || node->level == nodes->leafLevel() || !rfFormHabits(report.instance).branchesKeepKeys())
        return true;
    // Must be read before the move. If a heading has the keys already, the column is 0 and the one
    // noted earlier stays.
    if (const int column = rfCurrentColumn(report))
        report.instance.states.of<ColumnBeforeBranch>().column = column;
    const RFCurrentItem heading{node->row + 1, 0};
    rfGoToItem(report, heading);
    return rfCurrentItem(report) == heading;
}

void selectNeighbour(RFRowframe& report, RFTreeNodes::Node (RFTreeNodes::*neighbourOf)(const RFTreeNode&) const) {
    const RFTreeNodes* nodes = RFTreeNodes::of(report.instance);
    const RFTreeNodes::Node selected = nodes ? nodes->selected() : std::nullopt;
    // Going through TreeSelectNode gives the host its say about this node too. Without a selection
    // nothing happens.
    if (const RFTreeNodes::Node next = selected ? (nodes->*neighbourOf)(*selected) : std::nullopt)
        report.TreeSelectNode(next->row + 1, next->level + 1, true);
}

} // namespace

int RFRowframe::TreeExpand(int row, int level) {
    return fold(*this, Fold::expand, Reach::node, row, level);
}

int RFRowframe::TreeCollapse(int row, int level) {
    return fold(*this, Fold::collapse, Reach::node, row, level);
}

int RFRowframe::TreeExpandRecursive(int row, int level) {
    return fold(*this, Fold::expand, Reach::subtree, row, level);
}

int RFRowframe::TreeCollapseRecursive(int row, int level) {
    return fold(*this, Fold::collapse, Reach::subtree, row, level);
}

int RFRowframe::TreeExpandLevel(int level) {
    return fold(*this, Fold::expand, Reach::level, kAll, level);
}

int RFRowframe::TreeCollapseLevel(int level) {
    return fold(*this, Fold::collapse, Reach::level, kAll, level);
}

int RFRowframe::TreeExpandAll() {
    return fold(*this, Fold::expand, Reach::everything, kAll, kAll);
}

int RFRowframe::TreeCollapseAll() {
    return fold(*this, Fold::collapse, Reach::everything, kAll, kAll);
}

int RFRowframe::TreeIsExpanded(int row, int level, bool& isExpanded) {
    // Set first, so that it has a value on the failing paths too.
    isExpanded = false;
    if (!tree)
        return kNoTree;
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const RFTreeNodes::Node node = nodeAt(nodes, row, level);
    if (!node || node->level == nodes->leafLevel())
        return kNoNode;
    isExpanded = !node->isCollapsed;
    return 0;
}

// Selecting keeps a fixed order: accept the typed text, ask the host, move the keys, then mark the
// node. Any of the first three may refuse, and then the node is not marked. Unselecting skips
// them.
int RFRowframe::TreeSelectNode(int row, int level, bool isSelected) {
    if (!tree)
        return kNoTree;
    const std::optional<int> found = isSelected ? rowAfterTyping(*this, row, level) : row;
    if (!found)
        return kRefused;
    row = *found;
    if (isSelected && (FireEvent(RFEventCode::nodeSelecting, {row, level}) != 0 || !takeKeys(*this, row, level)))
        return kRefused;
    RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const RFTreeNodes::Node node = nodeAt(nodes, row, level);
    if (!node)
        return kNoNode;
    // Unselecting a node that is not the selected one leaves the selection as it is.
    if (isSelected || nodes->selected() == node)
        nodes->select(isSelected ? node : std::nullopt);
    rfNestedOwner(instance).display->invalidateAll();
    if (isSelected)
        FireEvent(RFEventCode::nodeSelected, {row, level});
    return kDone;
}

void RFRowframe::TreeSelectNextNode() {
    selectNeighbour(*this, &RFTreeNodes::NextShownNode);
}

void RFRowframe::TreeSelectPriorNode() {
    selectNeighbour(*this, &RFTreeNodes::PreviousShownNode);
}

// Opens from the outside in: for row 7 under two closed levels it calls TreeExpand(8, 1) and then
// TreeExpand(8, 2). Any result but 1 ends the loop, so a host that refuses cannot keep it running.
void rfOpenBranchesAround(RFInstance& instance, int row) {
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    while (nodes && nodes->shownLevel(row) < nodes->leafLevel() &&
           instance.report->TreeExpand(row + 1, nodes->shownLevel(row) + 1) == 1)
        nodes = RFTreeNodes::of(instance);
}

bool rfBranchHasKeys(RFInstance& instance) {
    return rfFormHabits(instance).branchesKeepKeys() && rfTreeHasMarkedBranch(instance);
}

void rfLeaveBranch(RFInstance& instance) {
    if (!rfBranchHasKeys(instance))
        return;
    // rfBranchHasKeys has just shown that the nodes and a selection exist, so both can be
    // dereferenced.
    const RFTreeNode node = *RFTreeNodes::of(instance)->selected();
    instance.report->TreeSelectNode(node.row + 1, node.level + 1, false);
}

int rfColumnBeforeBranch(const RFInstance& instance) {
    const auto* before = instance.states.find<ColumnBeforeBranch>();
    return before ? before->column : 0;
}
