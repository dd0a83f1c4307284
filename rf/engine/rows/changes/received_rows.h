// Merges what another copy of the report sent (sent_rows.h) into the rows of this one. docs/updates.md tells the rules.
#pragma once

#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/store/column_table.h"

// Takes over as many rows as the stream says, and gives their number. Each is read whole and checked before anything
// changes; the first that is not sound ends it. The rows before it stay.
int rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream);

// Takes back what the sender gave up by a retrieve.
void rfTableUndoGivenUp(RFColumnTable& table);
