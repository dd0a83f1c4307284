// Clicks and keys in a tree.
#pragma once

#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/rows/tree/tree_nodes.h"

// Opens or closes a node. False when it has no children, or the host refuses.
bool rfToggleTreeNode(RFRowframe&, const RFTreeNode&);
// Points are in pixels of the window. True when the point is on the button of a node that was opened or closed.
bool rfToggleTreeNodeAtPoint(RFInstance&, CVPoint);
// After a click: selects the node at the point, or none if the click has made an item current.
void rfSelectTreeNodeAtPoint(RFInstance&, CVPoint, bool wentToItem);

// Handles the arrow keys. False when the tree does not use the key.
bool rfSteerTree(RFRowframeCtrl&, CVKey);
// Selects a branch and scrolls to it, unless the host refuses.
void rfGoToBranch(RFInstance&, RFScrollService&, const RFTreeNode&);
// While a branch is selected, there is no item to type into or to change. Tells the user so. False when no branch is
// selected.
bool rfRefuseAtBranch(RFRowframeCtrl&);
// To be called after keys and changes: the selected node follows the current row. In forms, it is the branch that hides
// the row, if that is closed.
void rfFollowCurrentRowInTree(RFInstance&);
