// What another copy of the report must hear of the rows. docs/updates.md tells the rules.
#pragma once

#include "rf/engine/rows/changes/row_record.h"

#include <functional>

// How to send rows that this copy has saved without being asked, while they are still marked as changed.
enum class RFOwnSaves { areSaved, areChanges };

// Calls for each row of a buffer that the other copy must hear of, which counts as sent then. Changed ones are told as
// they are now, with what that copy takes for stored; those that were saved for it by their number and version there.
void rfForEachSentRow(RFColumnTable& table, RFBufferKind kind, RFOwnSaves ownSaves,
                      const std::function<void(const RFRowRecord&)>& send);
// Writes these rows into the stream, with their number before them, and gives that number. What older releases pass
// over goes to the notes.
int rfTableWriteChangeRows(RFColumnTable& table, RFBufferKind kind, RF_MI_DATA_BLOB& stream, RF_MI_DATA_BLOB& notes);

// Rows of the last sender that somebody else had changed before they could be saved: what the database has.
std::vector<RFRowRecord> rfRefusalsOf(RFColumnTable& table);

// New rows that were deleted here after others had got them with a full state, and may have inserted them.
std::vector<RFRowRecord> rfUnwantedRows(const RFColumnTable& table);

// Notes for a new row when others were first told of it, and the highest number that its copy knew then.
class RFFirstTold {
public:
    explicit RFFirstTold(RFColumnTable& table) : m_table(table) {}
    void tell(const RFRow& row, RFRowNotes& notes);

private:
    std::string highestNumber() const;

    RFColumnTable& m_table;
    std::optional<std::string> m_highest; // once somebody asks
};

// What a full state tells of a row besides its values.
RFRowNotes rfRowNotesOf(RFColumnTable& table, const RFRow& row, const std::vector<bool>& blobs);
