// Changed rows in a byte stream, and back into another copy of the report.
#pragma once

#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/store/column_table.h"

#include <unordered_map>
#include <unordered_set>

// Every row of a buffer that carries a mark: new, modified, deleted. Deletions are told as well that are done and gone
// from the buffer, when another copy had asked for them.
int rfTableCountChangeRows(RFColumnTable& table, RFBufferKind kind);
void rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream);

// The rows here that the stream speaks of.
struct RFChangeMerge {
    std::unordered_set<const RFRow*> saved;               // the sender wrote them to the database as they are here
    std::unordered_map<const RFRow*, int32_t> savedOlder; // the same, when they had been changed so often
    std::unordered_set<const RFRow*> unsaved;             // their changes came with the stream
    bool hasSaved = false;                                // also for rows that are not here
    int rowsApplied = 0;
};

// Takes over as many rows as the stream says. Each is read whole and checked before anything changes; false at the
// first that is not sound. The rows before it stay.
bool rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream,
                               RFChangeMerge& merge);
