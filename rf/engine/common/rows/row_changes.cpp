/*
 * Spreads the news of changed rows to all reports that show them, and marks the time in which rows
 * must stay put. For each report the totals are brought up to date first, then the layout is made
 * stale, then dependent objects are refreshed.
 */
#include "rf/engine/common/rows/row_changes.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/render/grid_columns.h"
#include "rf/engine/render/sliding_objects.h"

void rfInstanceRowsChanged(RFInstance& instance, const RFRowsEvent& event) {
    // Held so that the store outlives the loop. The list is read anew by index in each round,
    // since it may change while reports are told.
    std::shared_ptr<RFRowStore> rows = instance.columns->sharedRows();
    for (size_t i = 0; i < rows->reports().size(); i++) {
        RFInstance& shown = rows->reports()[i]->instance;
        shown.totals->rowsChanged(event);
        if (!shown.rowframe)
            continue;
        shown.rowframe->RowsChanged(event);
        if (event.change == RFRowsChange::itemChanged)
            rfInstanceRefreshDependentObjects(shown, event.column, event.row);
        else
            rfInstanceRefreshDependentObjects(shown, RFDependency::rows);
    }
}

void RFRowframe::RowsChanged(const RFRowsEvent& event) {
    instance.isLayoutStale = true;
    sliding->beginRow();
    if (gridColumns)
        gridColumns->RowsChanged(event);
}

// Keeps the store, not the table: endPass reaches the store that began the pass even if the table
// is gone.
RFRowPass::RFRowPass(RFColumnTable& table) : m_rows(table.sharedRows()) {
    m_rows->beginPass();
}

RFRowPass::~RFRowPass() {
    m_rows->endPass();
}
