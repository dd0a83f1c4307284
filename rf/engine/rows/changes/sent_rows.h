// What another copy of the report must hear of the rows, as a byte stream. docs/updates.md tells the rules.
#pragma once

#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/store/column_table.h"

// How many rows of a buffer the other copy must hear of, and then each of them: changed ones as they are now, with what
// that copy takes for stored; those that were saved for it by their id and version. Gives the number.
int rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream);
