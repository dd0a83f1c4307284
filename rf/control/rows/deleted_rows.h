// Undo for rows that the user has deleted.
#pragma once

#include "runtime/value/value.h"

#include <cstdint>
#include <optional>
#include <vector>

class RFColumnTable;
class RFRowframeCtrl;

struct RFDeletedRow {
    int32_t id = 0;
    int row = 0; // from 1
    // The items of a new row, which the buffer of deleted rows does not keep, from column 1 on. An item without a value
    // is left to the database.
    std::vector<std::optional<RFValue>> items = {};
    bool wasModified = false;
};

// What it takes to bring the row back, as long as it is still there.
RFDeletedRow rfAboutToDelete(const RFColumnTable&, int row);
// Makes one undo step of all rows that were deleted together. To be called after the deletion.
void rfNoteDeletedRows(RFRowframeCtrl&, std::vector<RFDeletedRow>);
