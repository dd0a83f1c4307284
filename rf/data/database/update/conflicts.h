// An update failed because somebody else had changed a row. If the changes came from another copy of the report, the
// answer tells it what the database has now, for all such rows at once (docs/updates.md).
#pragma once

#include "rf/data/database/update/update_work.h"

// Gives those rows, to be told with the reason: a value that its sender has not heard of must not count as known.
std::vector<RFUpdatedRow> rfNoteConflicts(RFUpdateWork& work, const RFUpdateError& error);
