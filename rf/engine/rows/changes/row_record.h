// One row in the stream of a change blob.
#pragma once

#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/store/column_table.h"

struct RFItemRecord {
    RFValue value;
    std::optional<RFValue> original; // in the database, when the item was changed
    std::optional<std::string> blob = {};

    const RFValue& stored() const { return original ? *original : value; }
};

// What is told of a row besides its values. Older releases pass over it: they find a row by its number alone.
struct RFRowNotes {
    int32_t number = 0, version = 0;         // for the copy that tells of it; 0 when it has no such row
    std::optional<RFRowLabel> origin = {};   // for the one that it came from
    bool isEdited = false;                   // since it came from there, or it came from no other copy
    bool wasSent = false;                    // to be saved, and nobody has answered
    bool wasInState = false;                 // as it is now: in a backup, or to be saved
    bool isRefused = false;                  // others had changed it, or have done so since it was saved
    RFEarlierItems earlier = {};             // what may be stored by now
    std::vector<int32_t> deletions = {};     // versions in which it was deleted, and may be so by now
    std::map<int, bool> changedBlobs = {};   // by column, of all that travel
    std::vector<RFItemRecord> saved = {};    // what the database has of a row that is told without its items
    std::string key = {};                    // of a row that is deleted in the database, as a digest
    std::string newestNumber = {};           // that was known when others were first told of a new row
    int64_t toldAt = 0;                      // when that was, in seconds since 1970; 0 when nobody knows
    std::optional<RFRowName> name = {};      // when it came from another copy
    RFItemAuthors authors = {};              // where the sender has not just set the item
    RFItemAuthors savedAuthors = {};         // of what the sender takes for stored
    std::optional<RFSeenVersions> seen = {}; // of others, by who works there; offices and older releases do not tell
    int32_t answered = RFRow::kNever;        // the last version of which the sender has heard
    std::u16string place = {};               // of a new row that came from a file, whose keys stay: "new.csv: line 3"

    // Of a new row that may have been saved before: somebody was told that, and says by a change that it is another
    // one.
    bool isOtherRow() const { return isCorrected() && !wasSent && !wasInState; }
    bool isCorrected() const { return answered != RFRow::kNever && version > answered; }
};

struct RFRowRecord {
    RFFlags<RFRowFlag> flags;
    int32_t id = 0;
    int32_t changes = 0;
    std::vector<RFItemRecord> items = {}; // by column, from 1; a saved row may have none
    RFRowNotes notes = {};

    bool isSaved() const { return flags.has(RFRowFlag::written) || flags.word() == 0; }
    bool isDeleted() const { return flags.has(RFRowFlag::excluded); }
    bool isNew() const { return flags.has(RFRowFlag::isNew); }
};

// Timestamps do not travel, and blobs only when an object shows them.
bool rfTravels(RFValueType type);
std::vector<bool> rfShownBlobs(const RFColumnTable& table);

void rfWriteItem(RF_MI_DATA_BLOB& stream, const RFValueView& value);
RFValue rfReadItem(RF_MI_DATA_BLOB_ITER& stream, RFValueType type);
void rfWriteRecord(RF_MI_DATA_BLOB& stream, const RFRowRecord& record, const std::vector<bool>& blobs);
// Not to be believed when the stream is not good any more.
RFRowRecord rfReadRecord(RF_MI_DATA_BLOB_ITER& stream, const std::vector<RFValueType>& types,
                         const std::vector<bool>& blobs);
void rfWriteNotes(RF_MI_DATA_BLOB& stream, const RFRowNotes& notes);
RFRowNotes rfReadNotes(RF_MI_DATA_BLOB_ITER& stream, const std::vector<RFValueType>& types);
