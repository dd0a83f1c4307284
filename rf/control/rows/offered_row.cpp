/*
 * Appends a row through the report's own append button and remembers it by id, so it is found
 * again wherever it stands. Everything after that depends on the id and on the row still being
 * new. Once either is gone, the row is an ordinary one and is not deleted from here.
 */
#include "rf/control/rows/offered_row.h"

#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/user_changes.h"

// No further row is offered while the last one is new and unchanged, or when one card fills the window.
bool RFOfferedRow::goTo() {
    RFInstance& instance = m_control.instance();
    const RFDataBuffer& rows = instance.columns->primary;
    const int last = rows.rowCount() - 1;
    if (!rfFormHabits(instance).endLeadsToNewRow() || last < 0 || instance.columns->currentRow != last ||
        rows.row(last).status() == RFRowStatus::isNew || m_control.scrolling().showsOneRecord())
        return false;
    const RFButtonGob* button = m_control.buttonFor(RFButtonAction::appendRow);
    if (!button)
        return false;
    m_control.PerformButtonAction(*button, last);
    // With 5 rows, last is 4 and the count must now be 6. The new row then has index 5, and
    // number() gives 6.
    if (rows.rowCount() != last + 2)
        return false;
    instance.states.of<RFUserChanges>().joinNewRow(true);
    m_id = rows.row(last + 1).id;
    return true;
}

int RFOfferedRow::number() const {
    const RFDataBuffer& rows = m_control.instance().columns->primary;
    const int row = m_id == 0 ? -1 : rows.FindRowById(m_id);
    return row >= 0 && rows.row(row).status() == RFRowStatus::isNew ? row + 1 : 0;
}

void RFOfferedRow::keep() {
    m_id = 0;
    m_control.changes().joinNewRow(false);
}

void RFOfferedRow::withdraw() {
    // number() reads m_id, so it is asked before the reset. With m_id at 0, a nested call during
    // DeleteRow finds nothing to withdraw.
    const int row = number();
    m_id = 0;
    if (row > 0)
        m_control.instance().report->DeleteRow(row);
}

void RFOfferedRow::followCursor() {
    if (m_id == 0 || m_control.isBusy())
        return;
    // Both row numbers count from 1 and are read when the posted call runs. If the offer is over
    // by then, withdraw() only forgets the id.
    m_control.post([](RFRowframeCtrl& control) {
        RFOfferedRow& offered = control.offeredRow();
        const int row = offered.number();
        if (row == 0 || row != rfCurrentRow(*control.instance().report))
            offered.withdraw();
    });
}
