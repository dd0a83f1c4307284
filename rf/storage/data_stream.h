// The rows of one buffer as a stream of a report file, item by item, and the values that changed items had before.
// Free slots of deleted columns are left out, as in the written definition.
#pragma once

#include "rf/storage/stored_parts.h"

#include <optional>
#include <string>

inline constexpr size_t kDataHeaderSize = 12;
inline constexpr int kHoldsMoments = 1; // in a descriptor of a datetime column, at the place of a decimal's scale
inline constexpr int32_t kNoStoredValue = -1, kNullOriginal = -2; // these values stand where a length is expected

// The version number in the header. Nothing when the header is not complete.
std::optional<int> rfKVRStreamVersion(std::string_view stream);

// The table whose rows are saved, and the numbers of the columns that streams hold of a table.
RFColumnTable& rfKVRSavedTable(RFInstance&);
std::vector<int> rfKVRStoredColumns(const RFColumnTable&);

// Where the rows of a buffer come from or go to.
struct RFDataStreamPlace {
    RFBufferKind kind = RFBufferKind::primary; // only the stream of the primary buffer has columns and arguments
    std::shared_ptr<ShrStorage> nested;        // see RFStoredRows
    bool hasStatus = false;
};

// Nothing when writing nested rows or blobs failed.
std::optional<std::string> rfKVRWriteDataStream(RFInstance&, const RFDataStreamPlace&);
// Writes the rows into a storage. If that takes producers, the bytes are only made when the storage is saved, so the
// rows must not change until then.
bool rfKVRPutDataStream(ShrStorage&, std::u16string_view name, RFInstance&, const RFDataStreamPlace&);
void rfKVRWriteOriginalValues(ShrStorage&, std::u16string_view name, RFInstance&, RFBufferKind);
// The ledger's notes about other copies of the report and their state of the rows (report_rows.cpp). They must be
// written before the buffers, because writing these marks the rows as sent. They must be read after the buffers, even
// if an older file has no notes.
void rfKVRWriteNotes(ShrStorage&, std::u16string_view name, RFInstance&);
void rfKVRTakeNotes(const ShrStorage&, std::u16string_view name, RFInstance&);

// Appends the rows without notifying anything. Rows before a damaged one are kept. Old versions and 8-bit texts are
// read, too.
bool rfKVRReadRows(RFInstance&, std::string_view stream, const RFDataStreamPlace&);
// The stream's bytes may still be in the file.
bool rfKVRReadRows(RFInstance&, const ShrStream&, const RFDataStreamPlace&);
bool rfKVRReadOriginalValues(RFInstance&, const ShrStream&, RFBufferKind);
