// Merges what another copy of the report sent (sent_rows.h) into the rows of this one. docs/updates.md tells the rules.
#pragma once

#include "rf/engine/rows/changes/row_record.h"

// Who sends changes.
struct RFChangeSender {
    uint64_t name = 0; // none from older releases
    int32_t message = 0;
    uint64_t process = 0, savedBy = 0; // where it is, and where its rows are saved, as far as it knows
    std::vector<RFFormerCopy> formerCopies = {};
};
void rfWriteSender(RF_MI_DATA_BLOB& stream, RFRowStore& rows);
RFChangeSender rfReadSender(RF_MI_DATA_BLOB_ITER& stream);
// The row came from a file where its sender was. Later rows have higher ids.
void rfNoteImported(RFRowStore& rows, int32_t rowId, std::u16string_view place);

struct RFChangeMessage {
    struct Change {
        RFBufferKind kind;
        RFRowRecord record;
    };
    std::vector<Change> changes;
    RFChangeSender sender;
    bool isSound = false; // it was read to its end
};

// False when something cannot be placed: the reason names the row. The others are taken.
bool rfTableTakeChanges(RFColumnTable& table, RFChangeMessage& message);

// Take and send changes, in whatever form they travel (change_blob.cpp, rf/json/).
bool rfTakeChanges(RFRowframe& report, RFChangeMessage message);
// The changes that another copy gives back once it has saved what this one has sent. The rows stay where they are seen.
void rfTakeAnswer(RFRowframe& report, std::span<const std::byte> changes);
void rfBeginSending(RFRowframe& report);  // only what is committed counts as saved
void rfFinishSending(RFRowframe& report); // after all rows were told
