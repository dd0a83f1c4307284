/*
 * Remembers the value and change marks of the current item, so that they can be put back later.
 * hold takes the record, forgetIfLeft drops it once another item is current, and isUnsaved and
 * putBack work from it. The row is found by its id, so the record still fits after rows have
 * moved.
 */
#include "rf/control/held_item.h"

#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"

void RFHeldItem::hold(RFInstance& instance) {
    const RFColumnTable& table = *instance.columns;
    RFUserChanges& changes = instance.states.of<RFUserChanges>();
    changes.settle(); // later choices become undo steps of their own
    m_before = rfItemBefore(table.primary, table.currentRow, table.currentColumn);
    // Counted after settle, so that the steps made from now on lie beyond this number.
    m_changes = changes.count();
}

void RFHeldItem::forgetIfLeft(const RFInstance& instance) {
    const RFColumnTable& table = *instance.columns;
    // The row number is checked before the row is read, because the current row may no longer
    // exist.
    if (m_before && (table.currentColumn != m_before->column || !table.primary.isRow(table.currentRow) ||
                     table.primary.row(table.currentRow).id != m_before->rowId))
        m_before.reset();
}

bool RFHeldItem::isUnsaved(const RFInstance& instance) const {
    const RFDataBuffer& rows = instance.columns->primary;
    // Without a record the row is -1, which ends the test below before m_before is used.
    const int row = m_before ? rows.FindRowById(m_before->rowId) : -1;
    return row >= 0 &&
           (instance.isQueryMode || rows.row(row).isNew() || rfItemBefore(rows, row, m_before->column).wasChanged);
}

bool RFHeldItem::putBack(RFInstance& instance) const {
    if (!isUnsaved(instance))
        return false;
    const RFDataBuffer& rows = instance.columns->primary;
    const int row = rows.FindRowById(m_before->rowId);
    const RFItemChange now = rfItemBefore(rows, row, m_before->column);
    const bool countsTheSame = now.wasChanged == m_before->wasChanged && now.wasRowChanged == m_before->wasRowChanged;
    // A value typed back to what it was is not enough to stop here: if the item or its row now
    // counts as changed and did not before, the work goes on. Query mode ignores these marks.
    if (rfIsSameValue(now.before, m_before->before) && (countsTheSame || instance.isQueryMode))
        return false;
    if (instance.isQueryMode) {
        const RFValueView criterion = m_before->before;
        // Rows count from 0 in the buffer but from 1 for this call. A null criterion is put back
        // as an empty text.
        rfAcceptCriteriaText(*instance.report, criterion.isNull() ? u"" : criterion.text, m_before->column, row + 1);
        return true;
    }
    RFUserChanges& changes = instance.states.of<RFUserChanges>();
    RFItemChange change = *m_before;
    // The record now describes the step from the old value to the present one, with what was set
    // along since hold. The later undo steps are given up only if putting back succeeds.
    change.after = now.before;
    change.along = changes.setAlongSince(m_changes, change);
    if (rfPutItemBack(instance, change))
        changes.giveUp(m_changes, change);
    return true;
}
