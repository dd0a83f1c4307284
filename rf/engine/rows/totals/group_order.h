// Groups that are ordered by other values than their own, such as their totals.
#pragma once

struct RFInstance;

// After users changed an item: groups in a window follow their new totals, and the current row goes with its group.
void rfSortGroupsAgain(RFInstance&);
// The order of two rows, counted from 0, by the sort keys of their groups: -1 or 1, and 0 for a row and itself.
int rfCompareRowsByGroups(RFInstance&, int row, int otherRow);
