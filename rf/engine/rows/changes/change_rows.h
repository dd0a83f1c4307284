// Changed rows in a byte stream, and back into another copy of the report. docs/updates.md tells the rules.
#pragma once

#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/store/column_table.h"

// How many rows of a buffer the other copy must hear of, and then each of them: changed ones as they are now, with what
// that copy takes for stored; those that were saved for it by their id and version. Gives the number.
int rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream);

// Takes over as many rows as the stream says, and gives their number. Each is read whole and checked before anything
// changes; the first that is not sound ends it. The rows before it stay.
int rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream);

// Takes back what the sender gave up by a retrieve.
void rfTableUndoGivenUp(RFColumnTable& table);
