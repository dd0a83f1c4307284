// What a select joins to a row by one of its items, such as the customer's name by the number of the order. Nobody
// types it there, so it follows what users type: the row stands under the right heading before it is read again. So do
// sums, differences and products that the select calculates of items in the row, such as "quantity * price".
#pragma once

#include "rf/engine/rows/store/items.h"

struct RFRowsEvent;

// Like rfTableSetItemTyped. Joined items then get their values from another row with the same key. When there is no
// such row, they are null until the rows are retrieved again.
RFItemResult rfChangeItemWithJoined(RFInstance&, const RFItemPlace& place, const RFValueView& value);

void rfJoinedRowsChanged(RFInstance&, const RFRowsEvent&); // new rows may bring other joined values
