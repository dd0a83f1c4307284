// How people know a record, by what its row shows first, and its items, by their headings.
#pragma once

#include <functional>
#include <string>

class RFDataBuffer;
struct RFColumnDef;
struct RFInstance;
struct RFValueView;

// "15 Bella", also for a row that is deleted or hidden now. Rows count from 0. Empty for one that shows nothing yet.
std::u16string rfRecordName(RFInstance&, const RFDataBuffer& rows, int row);
// The same of a record that need not be here, by its values. The row is that which shows them, or -1.
std::u16string rfRecordName(RFInstance&, const std::function<RFValueView(int column)>& valueOf, int shownRow = -1);
// The text that is named after the column, "city_t" for "city", else its own name.
std::u16string rfColumnTitle(const RFInstance&, const RFColumnDef&);
// The end of the message that an item must not stay empty: it names the item. Empty for hosts without that habit of
// forms.
std::u16string rfRequiredItemHint(const RFInstance&, const RFColumnDef&);
// The same of the message that an item refuses what was typed.
std::u16string rfRefusedItemHint(const RFInstance&, const RFColumnDef&);
