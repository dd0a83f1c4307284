// In a window with the habits of forms the marked heading of a branch is the place of the keys: no item has them then.
// Whoever goes to an item unmarks it, and TreeSelectNode, which marks it, leaves the item.
#pragma once

struct RFInstance;

bool rfBranchHasKeys(RFInstance&);
void rfLeaveBranch(RFInstance&); // for an item, or whatever else gets the keys
// That the keys were in before they came to a branch, and go on in behind it; 0 for none.
int rfColumnBeforeBranch(const RFInstance&);
