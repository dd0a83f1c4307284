// One row in the stream of a change blob.
#pragma once

#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/store/column_table.h"

struct RFItemRecord {
    RFValue value;
    std::optional<RFValue> original; // in the database, when the item was changed
    std::optional<std::string> blob = {};

    const RFValue& stored() const { return original ? *original : value; }
};

struct RFRowRecord {
    RFFlags<RFRowFlag> flags;
    int32_t id = 0;
    int32_t changes = 0;
    std::vector<RFItemRecord> items = {}; // by column, from 1; a saved row may have none

    bool isSaved() const { return flags.has(RFRowFlag::written) || flags.word() == 0; }
    bool isDeleted() const { return flags.has(RFRowFlag::excluded); }
};

// Timestamps do not travel, and blobs only when an object shows them.
bool rfTravels(RFValueType type);
std::vector<bool> rfShownBlobs(const RFColumnTable& table);

void rfWriteItem(RF_MI_DATA_BLOB& stream, const RFValueView& value);
void rfWriteRecord(RF_MI_DATA_BLOB& stream, const RFRowRecord& record, const std::vector<bool>& blobs);
// Not to be believed when the stream is not good any more.
RFRowRecord rfReadRecord(RF_MI_DATA_BLOB_ITER& stream, const std::vector<RFValueType>& types,
                         const std::vector<bool>& blobs);
