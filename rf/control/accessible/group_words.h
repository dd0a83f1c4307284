// What screen readers say about groups when the user goes from row to row.
#pragma once

#include <string>

class RFRowframeCtrl;
struct RFElement;

// For a move between two rows, counted from 0: the totals of the groups that are left, if `withTotals`, and the
// headings of the groups that are entered. With `from` -1 all headings. Empty within a group.
std::u16string rfWordsBetweenGroups(RFRowframeCtrl&, int from, int to, bool withTotals);

// What stands above the first row: titles and headings; or below the last one: totals of its groups and of all rows.
// With charts and their values.
enum class RFBeyondRows { above, below };
std::u16string rfWordsBeyondRows(RFRowframeCtrl&, RFBeyondRows);

// The title of the group box around an item. Empty without a box, and when the item has the same name.
std::u16string rfWordsOfBoxAround(RFRowframeCtrl&, const RFElement&);
