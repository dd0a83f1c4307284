/*
 * Hands a crosstab's source rows to the code that stores and loads reports, and rebuilds the
 * crosstab once they are back. For loading, a new source is started with the given columns and its
 * table handed out; when rows have arrived in that table's primary buffer, the derived data is
 * built from them.
 */
#include "rf/crosstab/stored_source.h"

#include "rf/crosstab/crosstab_report.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/sort_order.h"

RFColumnTable* rfCrosstabSourceToSave(RFInstance& instance) {
    const RFCrosstabRF* crosstab = RFCrosstabRF::of(instance);
    return crosstab && crosstab->keptSource() ? crosstab->keptSource()->columns.get() : nullptr;
}

RFColumnTable* rfCrosstabSourceToLoad(RFInstance& instance, const std::vector<RFColumnDef>& columns) {
    // Blobs pass as well; a column of another type makes loading decline with null.
    const auto isType = [](const RFColumnDef& column) {
        return rfIsText(column.type) || rfIsNumeric(column.type) || rfIsDateTime(column.type) || column.isBlob();
    };
    RFCrosstabRF* crosstab = RFCrosstabRF::of(instance);
    // The check starts behind element 0, so `columns` must not be empty.
    if (!crosstab || !std::all_of(columns.begin() + 1, columns.end(), isType))
        return nullptr;
    return crosstab->startSource(columns).columns.get();
}

bool rfCrosstabSourceLoaded(const RFStoredRows& rows) {
    RFCrosstabRF* crosstab = RFCrosstabRF::of(rows.instance);
    if (!crosstab || !crosstab->keptSource() || &rows.buffer != &crosstab->keptSource()->columns->primary)
        return true;
    rows.instance.columns->arguments = crosstab->keptSource()->columns->arguments;
    crosstab->RebuildDerivedData(crosstab->keptSource());
    rfArrangeRows(*rows.instance.report);
    return true;
}
