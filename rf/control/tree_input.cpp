/*
 * Turns clicks, arrow keys and moves of the current row into selections of tree nodes. The engine
 * holds the selection: it is read through `RFTreeNodes::of(instance)` and changed with the
 * report's `TreeSelect...` calls. Nodes count rows and levels from 0, while those calls count both
 * from 1. A selection can be refused, and going to another row can change it, so the code reads it
 * again after such a call instead of relying on what it asked for.
 */
#include "rf/control/tree_input.h"

#include "platform/dialogs/user.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/tree/branch_keys.h"
#include "rf/output/preview/preview.h"

namespace {

RFTreeNodes::Node selectedNode(RFInstance& instance) {
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    return nodes ? nodes->selected() : std::nullopt;
}

// Scrolls to the header of a node, because folded rows have no height.
void showNode(RFInstance& instance, RFScrollService& scrolling, const RFTreeNode& node) {
    scrolling.UpdateScrollBars();
    RFStrip strip(instance);
    for (const RFStripBand& band : strip.bandsOfLine(strip.lineOf(node.row))) {
        if (rfTreeLevelOf(*band.band) != node.level || instance.units.isOnPaper())
            continue;
        const int32_t y = std::min(band.top, std::max(instance.view.scrollY, band.bottom - instance.pages.pageHeight));
        if (y != instance.view.scrollY)
            scrolling.scrollToPixel(CVBar::vertical, y);
        return;
    }
}

bool isInItem(RFInstance& instance) {
    return rfCurrentObject(*instance.report) && rfTreeIsRowShown(instance, instance.columns->currentRow);
}

// The node where the arrow keys begin when none is selected: the leaf of the current row, or the outermost group that
// begins with it.
RFTreeNodes::Node enterTree(RFInstance& instance) {
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const int row = instance.columns->currentRow;
    if (!nodes || instance.units.isPreview || !instance.columns->primary.isRow(row))
        return std::nullopt;
    // Starts at the level at which the row shows and goes outward as long as the enclosing group
    // begins with this same row. If row 6 shows at level 2, its level 1 group begins at 6 and its
    // level 0 group at 4, the loop stops at level 1. With an item current it doesn't run.
    int level = nodes->shownLevel(row);
    while (!isInItem(instance) && level > 0 && nodes->nodeOf(row, level - 1)->row == row)
        --level;
    instance.report->TreeSelectNode(row + 1, level + 1, true);
    // Gives what is selected now, which is nothing if the call was refused and nothing was
    // selected before.
    return selectedNode(instance);
}

// Moves the selection by one shown node and brings the current row, the scroll position and, on a
// leaf, the column after it. At either end the selection stays, and the host and the accessible
// tree are told that the user tried to leave.
void step(RFRowframeCtrl& control, const RFTreeNode& from, bool isUp) {
    RFInstance& instance = control.instance();
    RFScrollService& scrolling = control.scrolling();
    RFRowframe& report = *instance.report;
    const RFTreeNodes& nodes = *RFTreeNodes::of(instance);
    if (!(isUp ? nodes.PreviousShownNode(from) : nodes.NextShownNode(from))) {
        report.FireEvent(isUp ? RFEventCode::movedUpOut : RFEventCode::movedDownOut);
        control.accessible().sayWhatIs(isUp ? RFBeyondRows::above : RFBeyondRows::below);
        return;
    }
    isUp ? report.TreeSelectPriorNode() : report.TreeSelectNextNode();
    // The selection alone does not ensure that the current row is that of the node, so the row is
    // moved here if they differ.
    if (const RFTreeNodes::Node node = selectedNode(instance); node && node->row + 1 != rfCurrentRow(report))
        scrolling.Navigate(RFNavigation::row, node->row + 1);
    // Going to the row may have changed the selection, so the node to show is read anew.
    const RFTreeNodes::Node node = selectedNode(instance);
    if (!node)
        return;
    showNode(instance, scrolling, *node);
    if (!rfFormHabits(instance).branchesKeepKeys() || node->level < nodes.leafLevel() || rfCurrentObject(report))
        return;
    // Selecting a branch has made the column lose the focus.
    scrolling.Navigate(RFNavigation::column, rfColumnBeforeBranch(instance));
    // Tried only if the column from before the branch could not become current.
    if (!rfCurrentObject(report))
        scrolling.Navigate(RFNavigation::firstColumn);
}

// Brings the selection in line with the current row after something else has moved it. It does
// nothing where the two already agree, so it can be called after every key.
void followCurrentRow(RFInstance& instance) {
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const int row = instance.columns->currentRow;
    if (!nodes || !instance.columns->primary.isRow(row))
        return;
    const RFTreeNodes::Node node = nodes->selected();
    // The user has a place if a node is selected, an item is current or an object has the focus
    // mark. Only without any of these does the tree choose a starting node by itself.
    const bool hasPlace = node || rfCurrentObject(*instance.report) || rfRendererOf(instance).marks.focus.object;
    if (!hasPlace && instance.view.hasFocus && rfFormHabits(instance).branchesKeepKeys())
        return void(enterTree(instance)); // so that the first Down leads on from what is marked, and was heard
    const int level = nodes->shownLevel(row);
    // A row that shows at a level above the leaves lies in a closed branch. With leaves at level 2
    // and the branch at level 1 closed, `level` is 1.
    const bool isHidden = level < nodes->leafLevel() && rfFormHabits(instance).branchesKeepKeys();
    if (!isHidden && rfCurrentObject(*instance.report) && rfBranchHasKeys(instance))
        return rfLeaveBranch(instance);
    // A selected node may stay if it belongs to the row and, for a hidden row, is not inside the
    // closed branch. In the example above, level 2 would be too deep. With no node selected, only
    // a hidden row needs one.
    if (node ? row == node->row && (!isHidden || node->level <= level) : !isHidden)
        return;
    // A group's node bears the number of its first row. For current row 6 in a group that begins
    // at row 4, the node of row 4 may already be the right one, though the rows differ.
    if (nodes->nodeOf(row, level) != node)
        instance.report->TreeSelectNode(row + 1, level + 1, true);
}

} // namespace

bool rfToggleTreeNode(RFRowframe& report, const RFTreeNode& node) {
    const auto operation = node.isCollapsed ? &RFRowframe::TreeExpand : &RFRowframe::TreeCollapse;
    return (report.*operation)(node.row + 1, node.level + 1) > 0;
}

bool rfToggleTreeNodeAtPoint(RFInstance& instance, CVPoint point) {
    const RFViewPoint seen(instance, point);
    return rfActOnTreeNodeAt(instance, seen.point(), [](const RFTreeHit& hit) {
        return hit.isOnButton && rfToggleTreeNode(*hit.instance.report, hit.node);
    });
}

void rfSelectTreeNodeAtPoint(RFInstance& instance, CVPoint point, bool wentToItem) {
    // The item takes over, so the selected node is deselected, wherever the click was.
    if (wentToItem) {
        if (const RFTreeNodes::Node node = selectedNode(instance))
            instance.report->TreeSelectNode(node->row + 1, node->level + 1, false);
        return;
    }
    const RFViewPoint seen(instance, point);
    rfActOnTreeNodeAt(instance, seen.point(), [](const RFTreeHit& hit) {
        RFRowframe& report = *hit.instance.report;
        // Selecting comes before going to the row, so a refusal leaves the current row where it
        // is.
        if (!report.tree->selectsNodeByMouse || selectedNode(hit.instance) == hit.node ||
            report.TreeSelectNode(hit.node.row + 1, hit.node.level + 1, true) <= 0)
            return false;
        if (report.instance.columns->primary.isRow(hit.node.row))
            rfGoToItem(report, {hit.node.row + 1, 0});
        return true;
    });
}

bool rfSteerTree(RFRowframeCtrl& control, CVKey key) {
    RFInstance& instance = control.instance();
    RFScrollService& scrolling = control.scrolling();
    const bool hasTyped = instance.columns->typed && rfFormHabits(instance).branchesKeepKeys();
    // Typed text that is not accepted uses up the key, so the selection stays with the row being
    // edited.
    if (hasTyped && RFTreeNodes::of(instance) && !scrolling.acceptText()) // accepting the text may move the row
        return true;
    // Must be noted before `enterTree`, which selects a node. Otherwise the first key could not be
    // told from later ones.
    const bool begins = !selectedNode(instance);
    const RFTreeNodes::Node node = begins ? enterTree(instance) : selectedNode(instance);
    if (!node)
        return false;
    const RFTreeNodes& nodes = *RFTreeNodes::of(instance);
    if (key == CVKey::up || key == CVKey::down) {
        // The first key only shows the node where the user enters. If an item is current, its leaf
        // is already the user's place, and the same key goes on from there.
        if (begins && !isInItem(instance))
            showNode(instance, scrolling, *node);
        else if (const int level = nodes.shownLevel(node->row); level < node->level) // in a closed branch
            instance.report->TreeSelectNode(node->row + 1, level + 1, true);
        else
            step(control, *node, key == CVKey::up);
        return true;
    }
    // Right opens a closed branch and left closes an open one. For the opposite cases and for
    // leaves the result is false, so the caller can use the key otherwise.
    const bool toggles = node->level < nodes.leafLevel() && key == (node->isCollapsed ? CVKey::right : CVKey::left);
    if (toggles)
        rfToggleTreeNode(*instance.report, *node);
    return toggles;
}

void rfGoToBranch(RFInstance& instance, RFScrollService& scrolling, const RFTreeNode& node) {
    if (instance.report->TreeSelectNode(node.row + 1, node.level + 1, true) > 0)
        showNode(instance, scrolling, node);
}

bool rfRefuseAtBranch(RFRowframeCtrl& control) {
    if (!rfBranchHasKeys(control.instance()))
        return false;
    cvBeep();
    control.editor().explain(u"This is a heading. Tab leads to the next row.");
    return true;
}

void rfFollowCurrentRowInTree(RFInstance& instance) {
    // Must come first, because it may select or leave a branch, and the test below depends on
    // that.
    followCurrentRow(instance);
    if (rfBranchHasKeys(instance))
        rfRendererOf(instance).marks.focus = {}; // a button must not keep the focus
}
