// Rows that came from another copy of the report, where that was sent before and has not heard an answer: before they
// are written, the database is asked what it has of them (rf/engine/rows/changes/ledger.h tells why).
#pragma once

#include "rf/data/database/update/update_work.h"

// Asks about rows that may be saved already, or with `asksAll` about all rows. A failure names a row that cannot be
// saved as it is.
RFUpdateFailure rfLearnWhatIsSaved(RFUpdateWork& work, bool asksAll);
