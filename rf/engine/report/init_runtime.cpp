// From a compiled definition to a report that hosts work with.
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/print_file.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "vm/context.h"

#include <utility>

bool RFRowframe::InitRuntime() {
    if (std::exchange(m_isReady, true))
        return false;
    if (instance.messageTitle.empty() && instance.host)
        instance.messageTitle = instance.host->title;
    instance.states.of<RFPrintFileOfDefinition>().name = settings.print.fileName;
    rfRunStyleStep(*this, &RFStyle::start);
    instance.units.isPreview |= !nestedReports.empty() && !instance.isNestedChild;
    if (instance.units.isPreview)
        UpdatePrintMetrics();
    if (!hasRestoredRows)
        rfArrangeRows(*this);
    // Hosts get no events for the item at which a report begins.
    instance.events.mask1 = instance.events.mask2 = 0;
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    instance.events.mask1 = instance.events.mask2 = ~0u;
    return true;
}
