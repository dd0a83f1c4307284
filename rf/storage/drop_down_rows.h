// The reports that columns drop down travel with their parent: their definitions, and the rows that they show.
#pragma once

#include "rf/storage/stored_parts.h"

void rfForEachDropDownChild(RFInstance&, const RFStoredPart::ChildVisitor&);
bool rfKVRWriteDropDownData(const RFStoredRows&);
bool rfKVRReadDropDownData(const RFStoredRows&);

inline constexpr RFStoredPart kStoredDropDowns = {
    .forEachChild = rfForEachDropDownChild, .saveRows = rfKVRWriteDropDownData, .loadRows = rfKVRReadDropDownData};
