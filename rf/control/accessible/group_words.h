// What a reader tells of groups to somebody who goes from row to row.
#pragma once

#include <string>

class RFRowframeCtrl;
struct RFElement;

// From one row to another, both from 0: the totals below the groups that are left, if they are wanted, and the headings
// of those that one comes into. From -1 all of the latter. Nothing within a group.
std::u16string rfWordsBetweenGroups(RFRowframeCtrl&, int from, int to, bool withTotals);

// The title of the group box around an item; empty for none, and where the item is called so itself.
std::u16string rfWordsOfBoxAround(RFRowframeCtrl&, const RFElement&);
