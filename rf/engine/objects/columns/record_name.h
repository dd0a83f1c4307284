// How people know a record, by what its row shows first, and its items, by their headings.
#pragma once

#include <string>

class RFDataBuffer;
struct RFColumnDef;
struct RFInstance;

// "15 Bella", also for a row that is deleted or hidden now. Rows count from 0. Empty for one that shows nothing yet.
std::u16string rfRecordName(RFInstance&, const RFDataBuffer& rows, int row);
// The text that is named after the column, "city_t" for "city", else its own name.
std::u16string rfColumnTitle(const RFInstance&, const RFColumnDef&);
// Behind the message that an item must not stay empty, where refusals explain: which one.
std::u16string rfRequiredItemHint(const RFInstance&, const RFColumnDef&);
