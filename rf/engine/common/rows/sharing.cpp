// Several reports show the same rows: each lays them out, groups them and adds them up in its own way.
#include "rf/engine/common/instance.h"
#include "rf/engine/common/rows/row_changes.h"
#include "rf/engine/definition/rowframe.h"

// The other report gives up its own rows and shows those of this one. Returns 0 also when both
// already share, and -5 when refused.
int RFRowframe::ShareData(RFInstance& other) {
    constexpr int kRefused = -5;
    RFColumnTable& owner = *instance.columns;
    RFColumnTable& peer = *other.columns;
    bool anyCrosstab =
        instance.presentation == RFPresentation::crosstab || other.presentation == RFPresentation::crosstab;
    if (&other == &instance || instance.isNestedChild || anyCrosstab || !peer.hasSameColumns(owner))
        return kRefused;
    if (&peer.rows() == &owner.rows())
        return 0;
    // Only the peer's rows are replaced, so only they must not be in a pass.
    if (peer.rows().isInPass())
        return kRefused;
    peer.showRows(owner.sharedRows());
    rfInstanceRowsChanged(other, {RFRowsChange::replaced});
    return 0;
}

int RFRowframe::ShareDataOff() {
    RFColumnTable& table = *instance.columns;
    std::vector<RFColumnTable*> leaving = {&table};
    // The owner stands first in the list. When it calls, all others leave; a peer leaves alone.
    // The pointers are copied because the list may change as reports leave.
    if (table.ownsRows())
        leaving.assign(table.rows().reports().begin() + 1, table.rows().reports().end());
    for (RFColumnTable* peer : leaving) {
        // A leaving report starts with an empty store of its own; the rows stay with the owner.
        peer->showRows(std::make_shared<RFRowStore>());
        rfInstanceRowsChanged(peer->instance, {RFRowsChange::replaced});
    }
    return 0;
}
