// For rows of another copy of the report that were sent before without getting an answer: asks the database which of
// them are saved already, before they are written (rf/engine/rows/changes/ledger.h explains why).
#pragma once

#include "rf/data/database/update/update_work.h"

// Asks about rows that may be saved already, or with `asksAll` about all rows. A failure names a row that cannot be
// saved as it is.
RFUpdateFailure rfLearnWhatIsSaved(RFUpdateWork& work, bool asksAll);
