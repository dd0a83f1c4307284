// The rows of one buffer as a stream of a report file, item by item, and the values that changed items had before.
// Free slots of deleted columns are left out, as in the written definition.
#pragma once

#include "rf/storage/stored_parts.h"

#include <optional>
#include <string>

inline constexpr size_t kDataHeaderSize = 12;
inline constexpr int kHoldsMoments = 1;                           // of a column of times, where a decimal has its scale
inline constexpr int32_t kNoStoredValue = -1, kNullOriginal = -2; // in the place of a length

// The number that the header spells. Nothing when there is no whole header.
std::optional<int> rfKVRStreamVersion(std::string_view stream);

// The table whose rows are saved, and the numbers of the columns that streams hold of a table.
RFColumnTable& rfKVRSavedTable(RFInstance&);
std::vector<int> rfKVRStoredColumns(const RFColumnTable&);

// Where the rows of a buffer come from or go to.
struct RFDataStreamPlace {
    RFBufferKind kind = RFBufferKind::primary; // only its stream tells of columns and arguments
    std::shared_ptr<ShrStorage> nested;        // see RFStoredRows
    bool hasStatus = false;
};

// Nothing when a part failed that belongs to the rows.
std::optional<std::string> rfKVRWriteDataStream(RFInstance&, const RFDataStreamPlace&);
// As streams of a storage. One that takes producers gets those: the rows must stay as they are until it is saved.
bool rfKVRPutDataStream(ShrStorage&, std::u16string_view name, RFInstance&, const RFDataStreamPlace&);
void rfKVRWriteOriginalValues(ShrStorage&, std::u16string_view name, RFInstance&, RFBufferKind);
// What other copies of the report know of rows that are stored with their status (report_rows.cpp). To be written
// before all buffers, for those count as sent then, and read behind them, also where an older file has none.
void rfKVRWriteNotes(ShrStorage&, std::u16string_view name, RFInstance&);
void rfKVRTakeNotes(const ShrStorage&, std::u16string_view name, RFInstance&);

// Appends the rows and tells nobody; those before a damaged one stay. Old versions and 8-bit texts are read too.
bool rfKVRReadRows(RFInstance&, std::string_view stream, const RFDataStreamPlace&);
bool rfKVRReadRows(RFInstance&, const ShrStream&, const RFDataStreamPlace&); // it may have stayed in its file
bool rfKVRReadOriginalValues(RFInstance&, const ShrStream&, RFBufferKind);
