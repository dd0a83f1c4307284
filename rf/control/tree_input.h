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
// The tab key leads from an open branch to the item of its first row. False where it goes on from item to item.
bool rfTabIntoBranch(RFInstance&);
// After any key and any change, the selection follows the current row. In forms the keys go to the branch that hides
// it.
void rfFollowCurrentRowInTree(RFInstance&);
