// Several reports show the same rows: each lays them out, groups them and adds them up in its own way.
#include "include/rowframe.h"
#include "platform/process/library_call.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/items.h"
#include "runtime/reason.h"

int RFRowframe::ShareData(RFInstance& other) {
    const RFDataRows dataRows(instance), otherRows(other);
    RFColumnTable& owner = *instance.columns;
    RFColumnTable& peer = *other.columns;
    bool anyCrosstab =
        instance.presentation == RFPresentation::crosstab || other.presentation == RFPresentation::crosstab;
    if (&other == &instance || instance.isNestedChild || anyCrosstab)
        return ShrNoteReason(u"A report shares its rows with others; crosstabs and nested reports share none."),
               RF_UNKNOWN;
    if (!peer.hasSameColumns(owner))
        return ShrNoteReason(kOtherColumns), RF_UNKNOWN;
    if (&peer.rows() == &owner.rows())
        return 0;
    if (peer.rows().isInPass() || owner.rows().isInPass() || other.isRetrieving)
        return RF_UNKNOWN;
    instance.workplace->join(*other.workplace);
    if (peer.ownsRows())
        rfDismissPeers(peer.rows());
    if (other.report && other.report->table)
        other.report->table->connection.retrieve = nullptr; // its rows would land among those of the owner
    peer.dropCriteriaRows();
    peer.showRows(std::make_shared<RFShownRows>(owner.sharedRows()));
    rfInstanceRowsChanged(other, {RFRowsChange::replaced});
    rfDropDownAutoRetrieve(other); // it has no retrieve of its own that would fill them
    return 0;
}

int RFRowframe::ShareDataOff() {
    const RFDataRows dataRows(instance);
    RFColumnTable& table = *instance.columns;
    if (table.rows().isInPass())
        return RF_UNKNOWN;
    if (table.ownsRows()) {
        rfDismissPeers(table.rows());
        return 0;
    }
    table.showRows(std::make_shared<RFShownRows>());
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    return 0;
}
