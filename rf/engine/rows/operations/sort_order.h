// The order of rows by several keys. Every key is evaluated once for each row, before anything is compared: expressions
// that contradict themselves cannot upset the sort, and comparing is cheap.
#pragma once

#include "rf/engine/expr/context.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

class RFDataWork;
class RFRowframe;

// Reads "name A, 3D" or a list of expressions with directions. A key that is wrong ends the list; then it is empty
// unless the keys before it are to be kept.
std::vector<RFSortKey> rfReadSortKeys(RFInstance& instance, std::u16string_view text, bool keepsGoodKeys,
                                      std::u16string& message);

// The keys that still compile. In a stored sort text a key whose column is gone would end the list.
std::vector<RFSortKey> rfSoundSortKeys(std::vector<RFSortKey> keys);

// Puts new rows in order and hides those that the condition does not keep, without telling anybody. Sorting comes
// first: a condition may ask for places, neighbours and totals. Throws RFGivenUp when the work is ended; then the rows
// are as they came, or only sorted.
void rfArrangeRows(RFRowframe& report, const RFDataWork* work = nullptr);
// False when there is nothing to sort.
bool rfSortRows(RFInstance& instance, const RFDataWork* work = nullptr);
// Sorts or filters by an operation, which gives true when rows changed their places; then groups are found again.
// Another thread may end this work: then all rows are back where they were, and RFGivenUp is thrown.
bool rfRearrange(RFInstance& instance, const RFDataWork& work, const std::function<bool()>& operation);

// Like RFRowframe::Sort and ApplyFilter, but when another thread ends the work, RFGivenUp is thrown. All rows are then
// back where they were.
int rfSort(RFRowframe& report);
int rfApplyFilter(RFRowframe& report);

// The order of a report and its filter, before others are tried.
class RFArrangement {
public:
    explicit RFArrangement(RFRowframe& report);
    // Gives the result of the work. When that is negative, or another thread ends the work, they are as before.
    int tryOthers(const std::function<int()>& work);

private:
    void restore();

    RFRowframe& m_owner;
    std::vector<RFSortKey> m_sortKeys;
    RFProperty m_condition;
    bool m_isConditionNew, m_comparesTextBinary;
    std::u16string m_sort, m_filter; // as they are written
};

// Sorts numbers of rows of the primary buffer. Nulls come first in both directions; equal rows keep their order.
void rfSortRowNumbers(RFInstance& instance, std::span<const RFSortKey> keys, std::vector<int>& rows,
                      const RFDataWork* work = nullptr);
// The same order for two rows: -1, 0 or 1.
int rfCompareRows(RFInstance& instance, std::span<const RFSortKey> keys, int row, int otherRow);
