/*
 * Puts rows back where they stood before a retrieve that asked for no order. The constructor notes
 * each row's place by the text of its key, and restore() sorts the rows by these places, so the
 * object has to be made before the retrieve and restored after it.
 */
#include "rf/output/web/posts/kept_order.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/page_context.h"
#include "runtime/database/select/select.h"

#include <algorithm>
#include <climits>
#include <numeric>

// Anything but a select counts as ordered, and so does a select with groups, sort keys or orders
// of its own, or one that was not understood. No places are noted then, which turns restore() off.
static bool hasOrder(const RFRowframe& owner) {
    if (!owner.table || owner.table->kind != RFTableKind::select || !owner.groups.empty() ||
        !owner.instance.columns->sortKeys.empty())
        return true;
    const ShrSqlTree tree = ShrSqlRead(owner.table->source);
    const ShrSqlSelect& select = tree.selects[size_t(tree.top)];
    return !select.orders.empty() || !select.isUnderstood;
}

static std::u16string keyOf(const RFColumnTable& table, int row) {
    RFMarkup key;
    rfAppendRowKey(key, table, table.primary.row(row));
    return key.release();
}

RFKeptOrder::RFKeptOrder(RFRowframe& report) : m_owner(report.rowOwner()) {
    const RFColumnTable& table = *m_owner.instance.columns;
    for (int row = 0, count = hasOrder(m_owner) ? 0 : table.primary.rowCount(); row < count; ++row)
        m_places.try_emplace(keyOf(table, row), row);
}

void RFKeptOrder::restore() {
    RFColumnTable& table = *m_owner.instance.columns;
    if (m_places.empty() || table.rows().isInPass())
        return;
    std::vector<int> places, order(size_t(table.primary.rowCount()));
    for (int row = 0; row < table.primary.rowCount(); ++row) {
        const auto known = m_places.find(keyOf(table, row));
        places.push_back(known == m_places.end() ? INT_MAX : known->second);
    }
    // Rows without a noted place have INT_MAX, and the sort is stable, so they come last as they
    // arrived. Places 2, none, 0 give the order 2, 0, 1.
    std::iota(order.begin(), order.end(), 0);
    if (std::ranges::is_sorted(places))
        return;
    std::ranges::stable_sort(order, {}, [&](int row) { return places[size_t(row)]; });
    table.primary.reorder(order);
    rfInstanceRowsChanged(m_owner.instance, {RFRowsChange::ordered});
}
