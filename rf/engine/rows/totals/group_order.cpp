// Sorts whole groups, each with its rows.
#include "rf/engine/rows/totals/group_order.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <numeric>

namespace {

using KeysByLevel = std::vector<std::vector<RFSortKey>>;

// Holds an entry for each level, empty where the group has no sort, so that the index is the
// level.
KeysByLevel groupKeys(RFInstance& instance) {
    KeysByLevel levels;
    for (const auto& group : instance.report->groups) {
        std::u16string message;
        std::vector<RFSortKey>& keys = levels.emplace_back();
        if (!group->sort.empty())
            keys = rfReadSortKeys(instance, group->sort, true, message);
        for (RFSortKey& key : keys)
            key.isBinary = true; // the same order everywhere
    }
    return levels;
}

// Builds a new row order by walking the group levels from the outermost inwards. At a level with
// keys the groups are sorted by their first rows; without keys they stay in place. Groups
// beginning at rows 0, 3 and 5 of 8, sorted as 5, 0, 3, give the order 5 6 7 0 1 2 3 4.
class GroupSorter {
public:
    GroupSorter(RFInstance& instance, const RFTotals& totals, const RFDataWork* work)
        : m_instance(instance), m_totals(totals), m_work(work), m_keys(groupKeys(instance)) {}

    bool hasKeys() const {
        return std::any_of(m_keys.begin(), m_keys.end(), [](const auto& keys) { return !keys.empty(); });
    }

    // The rows in their new order.
    std::vector<int> order() {
        m_order.reserve(m_instance.columns->primary.rowCount());
        placeGroups(0, {0, m_instance.columns->primary.rowCount()});
        return std::move(m_order);
    }

private:
    // Places the groups of a level that lie within the given rows.
    void placeGroups(size_t level, RFRowRange within) {
        // Below the innermost level rows keep the order they had.
        if (level == m_keys.size()) {
            for (int row = within.first; row < within.end; row++)
                m_order.push_back(row);
            return;
        }
        // A group that begins also begins the levels inside it, so the groups found here lie
        // wholly in `within`.
        std::vector<int> firstRows;
        for (int group = m_totals.groupOfRow(int(level), within.first);
             group < m_totals.groupCount(int(level)) && m_totals.group(int(level), group).first < within.end; group++)
            firstRows.push_back(m_totals.group(int(level), group).first);
        if (!m_keys[level].empty())
            rfSortRowNumbers(m_instance, m_keys[level], firstRows, m_work);
        for (int row : firstRows)
            placeGroups(level + 1, m_totals.group(int(level), m_totals.groupOfRow(int(level), row)));
    }

    RFInstance& m_instance;
    const RFTotals& m_totals;
    const RFDataWork* const m_work;
    const KeysByLevel m_keys;
    std::vector<int> m_order;
};

} // namespace

// Level 0 and key x give "min(x for group 1) a", or "max(x for group 1) d" when descending.
std::u16string rfKeyOfFirstRow(std::u16string_view key, size_t level, bool isDescending) {
    return (isDescending ? u"max(" : u"min(") + std::u16string(key) + u" for group " +
           ShrIntegerText(int64_t(level) + 1) + (isDescending ? u") d" : u") a");
}

void RFTotals::sortGroups(const RFDataWork* work) {
    if (m_instance.isQueryMode) // criteria stay where they were typed
        return;
    // Rows must not move while a pass is reading them.
    if (m_instance.columns->primary.rowCount() == 0 || m_instance.columns->rows().isInPass())
        return;
    GroupSorter sorter(m_instance, *this, work);
    if (!sorter.hasKeys())
        return;
    std::vector<int> order = sorter.order();
    // Ascending row numbers mean that no row moves.
    if (std::is_sorted(order.begin(), order.end()))
        return;
    m_instance.columns->primary.reorder(order);
    // The starts found before are for the old order. `keep` is needed, as `sort` would lead back
    // into this method.
    rebuildGroups(GroupOrder::keep, work);
}

void rfSortGroupsAgain(RFInstance& instance) {
    const auto hasOrder = [](const auto& group) { return !group->sort.empty(); };
    if (!instance.display->isInWindow() || instance.isRedrawOff || instance.columns->aggregates.groups.empty() ||
        std::ranges::none_of(instance.report->groups, hasOrder))
        return;
    // An `ordered` change makes RFTotals::rowsChanged find and sort the groups anew.
    rfInstanceRowsChanged(instance, {RFRowsChange::ordered});
}

// The outermost level at which the rows stand in different groups decides, by the keys at the
// first rows of those groups. Equal keys or none leave it to the place: for rows 2 and 9 that is
// -1.
int rfCompareRowsByGroups(RFInstance& instance, int row, int otherRow) {
    RFTotals& totals = *instance.totals;
    // `keep`, because sorting here would move the rows that `row` and `otherRow` number.
    totals.refreshGroups(RFTotals::GroupOrder::keep);
    const KeysByLevel levels = groupKeys(instance);
    const int byPlace = row == otherRow ? 0 : row < otherRow ? -1 : 1;
    for (int level = 0; level < int(levels.size()); level++) {
        const int group = totals.groupOfRow(level, row), otherGroup = totals.groupOfRow(level, otherRow);
        if (group == otherGroup)
            continue;
        const std::vector<RFSortKey>& keys = levels[size_t(level)];
        const int order = keys.empty() ? 0
                                       : rfCompareRows(instance, keys, totals.group(level, group).first,
                                                       totals.group(level, otherGroup).first);
        return order != 0 ? order : byPlace;
    }
    return byPlace;
}
