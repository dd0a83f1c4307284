// Nested reports in a report file: their definitions, and a stream of rows for each row of their parent.
#pragma once

#include "rf/storage/stored_parts.h"

void rfForEachNestedDefinition(RFInstance&, const RFStoredPart::ChildVisitor&);
bool rfKVRWriteNestedData(const RFStoredRows&);
bool rfKVRReadNestedData(const RFStoredRows&);

inline constexpr RFStoredPart kStoredNestedReports = {
    .forEachChild = rfForEachNestedDefinition, .saveRows = rfKVRWriteNestedData, .loadRows = rfKVRReadNestedData};

// All streams of a family lie in one storage. This tells those of a child apart: the rows of the reports around it,
// the nearest first, as in "_3_1". Empty for a report that is not nested.
std::u16string rfNestedQualifyNameByRow(const RFInstance&);
// The same with the numbers of their objects.
std::u16string rfNestedQualifyName(const RFInstance&);
// Objects are numbered band by band, so those of other bands than the detail band say which it is.
std::u16string rfNestedQualifyNameByBand(const RFInstance&);
