// What a select joins to a row by one of its items, such as the customer's name by the number of the order. Nobody
// types it there, so it follows what users type: the row stands under the right heading before it is read again.
#pragma once

#include "rf/engine/rows/store/items.h"

struct RFRowsEvent;

// As rfTableSetItemTyped. What is joined is taken from a row where the same item joins it; where there is none, nobody
// knows it, and it is null until the rows are retrieved again.
RFItemResult rfChangeItemWithJoined(RFInstance&, const RFItemPlace& place, const RFValueView& value);

void rfJoinedRowsChanged(RFInstance&, const RFRowsEvent&); // other rows may tell what is joined
