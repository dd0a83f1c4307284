// An update failed because somebody else had changed a row. If the changes came from another copy of the report, the
// answer tells it what the database has now, for all such rows at once (docs/updates.md).
#pragma once

#include "rf/data/database/update/update_work.h"

void rfNoteConflicts(RFUpdateWork& work, const RFUpdateError& error);
