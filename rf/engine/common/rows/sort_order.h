// The order of rows by several keys. Every key is evaluated once for each row, before anything is compared: expressions
// that contradict themselves cannot upset the sort, and comparing is cheap.
#pragma once

#include "rf/engine/expr/context.h"

#include <span>
#include <vector>

// Sorts numbers of rows of the primary buffer. Nulls come first in both directions; equal rows keep their order.
void rfSortRowNumbers(RFInstance& instance, std::span<const RFSortKey> keys, std::vector<int>& rows);
