// In a window with the habits of forms the marked heading of a branch gets the keys, and there is no current item then.
// Going to an item unmarks the branch. TreeSelectNode, which marks a branch, leaves the item.
#pragma once

struct RFInstance;

bool rfBranchHasKeys(RFInstance&);
void rfLeaveBranch(RFInstance&); // unmarks it when an item or something else gets the keys
// The column of the item that had the keys before a branch got them: behind the branch people go on there. 0 for none.
int rfColumnBeforeBranch(const RFInstance&);
