// Clicks and keys in a tree.
#pragma once

#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/rows/tree/tree_nodes.h"

// Opens or closes it. False when it has no branches, or the host refused.
bool rfToggleTreeNode(RFRowframe&, const RFTreeNode&);
// Points are those of the window. True when one lies on the button of a node, and the host let it be switched.
bool rfToggleTreeNodeAtPoint(RFInstance&, CVPoint);
// After a click: who went to an item has left the selected node; otherwise the node there becomes the selected one.
void rfSelectTreeNodeAtPoint(RFInstance&, CVPoint, bool wentToItem);

// The arrow keys. False when the key means nothing to the tree.
bool rfSteerTree(RFInstance&, RFScrollService&, CVKey);
// Marks it, and shows it. Nothing happens when the host refuses.
void rfGoToBranch(RFInstance&, RFScrollService&, const RFTreeNode&);
// What needs an item finds none while a branch has the keys: people are told. False when it has not.
bool rfRefuseAtBranch(RFRowframeCtrl&);
// After any key and any change, the selection follows the current row. In forms the keys go to the branch that hides
// it.
void rfFollowCurrentRowInTree(RFInstance&);
