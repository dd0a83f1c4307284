// Rows that a user deletes, and has back by undoing that.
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
    // Of a new one, which no buffer keeps, from column 1 on. Nothing: left to the database.
    std::vector<std::optional<RFValue>> items = {};
    bool wasModified = false;
};

// What it takes to bring the row back, as long as it is still there.
RFDeletedRow rfAboutToDelete(const RFColumnTable&, int row);
// Once they are gone, in this order: an undo brings back all of them.
void rfNoteDeletedRows(RFRowframeCtrl&, std::vector<RFDeletedRow>);
