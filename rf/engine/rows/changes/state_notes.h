// What a full state tells of its rows besides their values and status: which copy it was made of, what that has sent of
// them and nobody has answered yet, and which blobs it changed. Older releases pass over it.
#pragma once

#include "rf/engine/rows/store/column_table.h"

std::vector<std::byte> rfNotesOfState(RFColumnTable&);
// For the rows that came with the state. Those of older releases have no notes.
void rfTakeNotesOfState(RFColumnTable&, std::span<const std::byte> notes);
// A row that this copy has sent counts as if it had been opened with a state: somebody may have saved it.
void rfCountAsOpened(RFColumnTable& table, RFRow& row);
