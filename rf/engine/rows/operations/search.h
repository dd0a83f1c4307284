// Looking for rows. Rows count from 1; 0 means that there is none.
#pragma once

#include "rf/engine/report/instance.h"

#include <string_view>

// The first row from `start` to `end` for which the condition holds. Backwards when `end` is smaller. -5 when the
// condition does not compile.
int rfFindRow(RFInstance& instance, std::u16string_view condition, int start, int end, int buffer = 0);
// The first row from `start` on with which a group begins: one of that level (from 1) or an outer one.
int rfFindGroupChange(RFInstance& instance, int start, int level);
