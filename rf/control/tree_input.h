// Clicks and keys in a tree.
#pragma once

#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/rows/tree/tree_nodes.h"

// Opens or closes a node. False when it has no children, or the host refuses.
bool rfToggleTreeNode(RFRowframe&, const RFTreeNode&);
// Points are those of the window. True when one lies on the button of a node, and the host let it be switched.
bool rfToggleTreeNodeAtPoint(RFInstance&, CVPoint);
// After a click: selects the node at the point, or none if the click has made an item current.
void rfSelectTreeNodeAtPoint(RFInstance&, CVPoint, bool wentToItem);

// The arrow keys. False when the key means nothing to the tree.
bool rfSteerTree(RFInstance&, RFScrollService&, CVKey);
// Selects a branch and scrolls to it, unless the host refuses.
void rfGoToBranch(RFInstance&, RFScrollService&, const RFTreeNode&);
// While a branch is selected, there is no item to type into or to change. Tells the user so. False when no branch is
// selected.
bool rfRefuseAtBranch(RFRowframeCtrl&);
// To be called after keys and changes: the selected node follows the current row. In forms, it is the branch that hides
// the row, if that is closed.
void rfFollowCurrentRowInTree(RFInstance&);
