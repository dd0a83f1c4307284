// What another copy of the report must hear of the rows. docs/updates.md tells the rules.
#pragma once

#include "rf/engine/rows/changes/row_record.h"

// As a byte stream: how many rows of a buffer the other copy must hear of, and then each of them. Changed ones as they
// are now, with what that copy takes for stored; those that were saved for it by their number and version there. Gives
// the number, and adds what older releases pass over to the notes.
int rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream, RF_MI_DATA_BLOB& notes);

// What a full state tells of a row besides its values.
RFRowNotes rfRowNotesOf(RFColumnTable& table, const RFRow& row, const std::vector<bool>& blobs);
