// Drop-down reports are saved with their parent: their definitions and their rows.
#pragma once

#include "rf/storage/stored_parts.h"

void rfForEachDropDownChild(RFInstance&, const RFStoredPart::ChildVisitor&);
bool rfKVRWriteDropDownData(const RFStoredRows&);
bool rfKVRReadDropDownData(const RFStoredRows&);

inline constexpr RFStoredPart kStoredDropDowns = {
    .forEachChild = rfForEachDropDownChild, .saveRows = rfKVRWriteDropDownData, .loadRows = rfKVRReadDropDownData};
