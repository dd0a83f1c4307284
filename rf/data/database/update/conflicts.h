// An update failed because somebody else had changed a row. Where the changes came from another copy of the report,
// that copy hears with the answer what the database has now, of all such rows at once (docs/updates.md).
#pragma once

#include "rf/data/database/update/update_work.h"

void rfNoteConflicts(RFUpdateWork& work, const RFUpdateError& error);
