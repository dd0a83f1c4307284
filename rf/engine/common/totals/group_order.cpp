// Groups that are ordered by other values than their own, such as their totals: whole groups move, with their rows.
#include "rf/engine/common/instance.h"
#include "rf/engine/common/rows/sort_order.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/rowframe.h"

#include <algorithm>
#include <numeric>

namespace {

// Works out a row order in which whole groups move. Each level sorts its groups only within their
// outer group, so groups never leave it.
class GroupSorter {
public:
    GroupSorter(RFInstance& instance, const RFTotals& totals) : m_instance(instance), m_totals(totals) {
        for (const auto& group : instance.rowframe->groups) {
            // A group without a sort gets an empty list, so that m_keys has one entry for each
            // level and can be indexed by it.
            std::u16string message;
            m_keys.push_back(group->sort.empty() ? std::vector<RFSortKey>()
                                                 : rfReadSortKeys(instance, group->sort, true, message));
        }
    }

    bool hasKeys() const {
        return std::any_of(m_keys.begin(), m_keys.end(), [](const auto& keys) { return !keys.empty(); });
    }

    // The rows in their new order.
    std::vector<int> order() {
        m_order.reserve(m_instance.columns->primary.rowCount());
        placeGroups(0, {0, m_instance.columns->primary.rowCount()});
        // Gives the collected list away, so a sorter is good for one call.
        return std::move(m_order);
    }

private:
    // Places the groups of a level that lie within the given rows.
    void placeGroups(size_t level, RFRowRange within) {
        // Below the innermost level the rows are listed as they stand.
        if (level == m_keys.size()) {
            for (int row = within.first; row < within.end; row++)
                m_order.push_back(row);
            return;
        }
        std::vector<int> firstRows;
        // A group is represented by its first row, for which the sort keys are evaluated. The loop
        // begins with the group that holds the first row and ends with the last one starting
        // inside the range.
        for (int group = m_totals.groupOfRow(int(level), within.first);
             group < m_totals.groupCount(int(level)) && m_totals.group(int(level), group).first < within.end; group++)
            firstRows.push_back(m_totals.group(int(level), group).first);
        if (!m_keys[level].empty())
            rfSortRowNumbers(m_instance, m_keys[level], firstRows);
        // Leads from the sorted first rows back to their groups. If A has rows 0 to 2 and B rows 3
        // and 4, and B sorts first, then firstRows is 3, 0 and the order 3, 4, 0, 1, 2.
        for (int row : firstRows)
            placeGroups(level + 1, m_totals.group(int(level), m_totals.groupOfRow(int(level), row)));
    }

    RFInstance& m_instance;
    const RFTotals& m_totals;
    std::vector<std::vector<RFSortKey>> m_keys; // by level
    std::vector<int> m_order;
};

} // namespace

void RFTotals::sortGroups() {
    if (m_instance.isQueryMode) // criteria stay where they were typed
        return;
    if (m_instance.columns->primary.rowCount() == 0 || m_instance.columns->rows().isInPass())
        return;
    GroupSorter sorter(m_instance, *this);
    if (!sorter.hasKeys())
        return;
    std::vector<int> order = sorter.order();
    // Each row number occurs once, so an ascending list means that nothing moves, and the rebuild
    // is spared.
    if (std::is_sorted(order.begin(), order.end()))
        return;
    // Only now do rows move: the sorter reads groups by row position, which would be wrong after
    // the first move. For the same reason the groups are rebuilt afterwards.
    m_instance.columns->primary.Reorder(order);
    rebuildGroups(GroupOrder::keep);
}
