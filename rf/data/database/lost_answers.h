// A full state is saved by a report that knows nothing of earlier ones. Where the answer about those got lost, the rows
// do not say what is saved of them. Before they are written, the receipts of this process are asked, and then the
// database.
#pragma once

#include "rf/data/database/update_work.h"

// A failure names a row that nobody may save as it is.
RFUpdateFailure rfLearnWhatIsSaved(RFUpdateWork& work, bool asksAll);
