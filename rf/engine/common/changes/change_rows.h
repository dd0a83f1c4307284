// Changed rows in a byte stream, and back into another copy of the report.
#pragma once

#include "rf/engine/common/changes/data_blob.h"
#include "rf/engine/common/store/column_table.h"

// Writes every row of a buffer that carries a mark: new, modified, deleted.
void rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream);

struct RFChangeMerge {
    // Ids up to this one were given before the merge. A row that came with it has an id that may be another one's
    // there.
    int32_t lastKnownId = 0;
    bool hasSent = false;              // some row is in the database already
    std::vector<const RFRow*> unsaved; // the others in the stream
    int rowsApplied = 0;
};

// Takes over as many rows as the stream says. Each is read whole and checked before anything changes; false at the
// first that is not sound. The rows before it stay.
bool rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream,
                               RFChangeMerge& merge);
