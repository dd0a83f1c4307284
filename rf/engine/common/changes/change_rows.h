// Changed rows in a byte stream, and back into another copy of the report.
#pragma once

#include "rf/engine/common/changes/data_blob.h"
#include "rf/engine/common/store/column_table.h"

#include <unordered_set>

// Writes every row of a buffer that carries a mark: new, modified, deleted.
void rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream);

// The rows here that the stream speaks of.
struct RFChangeMerge {
    std::unordered_set<const RFRow*> saved;   // the sender wrote them to the database
    std::unordered_set<const RFRow*> unsaved; // their changes came with the stream
    bool hasSaved = false;                    // also for rows that are not here
    std::vector<RFRow*> savedAsCopied;        // after as many changes as went into the full state
    bool hasFullState = false;                // it saved what it had from a full state of this report
    bool countsMore = false;                  // of some row: the sender was not made from the full state
    int rowsApplied = 0;
};

// Takes over as many rows as the stream says. Each is read whole and checked before anything changes; false at the
// first that is not sound. The rows before it stay.
bool rfInstanceApplyChangeRows(RFColumnTable& table, RFBufferKind kind, int count, RF_MI_DATA_BLOB_ITER& stream,
                               RFChangeMerge& merge);
