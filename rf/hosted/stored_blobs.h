// Stores blobs, ink and embedded objects in report files.
#pragma once

#include "rf/storage/stored_parts.h"

// Appends nothing and returns notMine when the column has no blob object.
RFCellOutcome rfKVRSaveBlobCell(const RFStoredCell&, std::string& stream);
RFCellOutcome rfKVRLoadBlobCell(const RFStoredCell&, ShrByteReader& stream);
bool rfKVRSaveEmbeddedObjects(RFInstance&, ShrStorage&, int id);
// Finds the streams only with the id they were saved under. An id of -1 means names without an id.
void rfKVRLoadEmbeddedObjects(RFInstance&, const ShrStorage&, int id);

inline constexpr RFStoredPart kStoredBlobs = {.saveCell = rfKVRSaveBlobCell,
                                              .loadCell = rfKVRLoadBlobCell,
                                              .saveObjects = rfKVRSaveEmbeddedObjects,
                                              .loadObjects = rfKVRLoadEmbeddedObjects};
