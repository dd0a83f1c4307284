#include "rf/engine/rows/operations/remaining_rows.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"

bool rfRetrieveRemainingRows(RFInstance& instance) {
    const RFRowframe& owner = instance.rowframe->rowOwner();
    if (!owner.table || !owner.table->connection.retrieve || owner.instance.isRetrieving ||
        owner.instance.columns->rows().isInPass())
        return true;
    return instance.rowframe->RetrieveMore(true) == 1 && !instance.hasEnded();
}
