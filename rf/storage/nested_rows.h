// Nested reports in a report file: their definitions, and a stream of rows for each row of their parent.
#pragma once

#include "rf/storage/stored_parts.h"

void rfForEachNestedDefinition(RFInstance&, const RFStoredPart::ChildVisitor&);
bool rfKVRWriteNestedData(const RFStoredRows&);
bool rfKVRReadNestedData(const RFStoredRows&);
bool rfKVRHasUnsavedNestedRows(RFInstance& parent);

inline constexpr RFStoredPart kStoredNestedReports = {
    .forEachChild = rfForEachNestedDefinition, .saveRows = rfKVRWriteNestedData, .loadRows = rfKVRReadNestedData};

// The streams of all nested reports are in one storage. This part of their names identifies a report by the rows of its
// parents, the nearest first, as in "_3_1". Empty for a report that is not nested.
std::u16string rfNestedQualifyNameByRow(const RFInstance&);
// The same with the numbers of the parents' objects.
std::u16string rfNestedQualifyName(const RFInstance&);
// Objects are numbered in each band, so that the name also contains the band unless it is the detail band.
std::u16string rfNestedQualifyNameByBand(const RFInstance&);
