// Groups that are ordered by other values than their own, such as their totals.
#pragma once

#include <string>
#include <string_view>

struct RFInstance;

// A key for the groups of a level, from 0, by which each stands where the first of its rows does among all rows that go
// by `key`.
std::u16string rfKeyOfFirstRow(std::u16string_view key, size_t level, bool isDescending);

// After users changed an item: groups in a window follow their new totals, and the current row goes with its group.
void rfSortGroupsAgain(RFInstance&);
// The order of two rows, counted from 0, by the sort keys of their groups: -1 or 1, and 0 for a row and itself.
int rfCompareRowsByGroups(RFInstance&, int row, int otherRow);
