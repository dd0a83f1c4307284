#pragma once

#include "rf/engine/common/instance.h"

#include <string_view>

// The first row of the primary buffer, from `start` to `end` and counted from 1, for which the condition holds.
// Backwards when `end` is smaller. 0 when there is none, -1 when the condition does not compile.
int rfFindRow(RFInstance& instance, std::u16string_view condition, int start, int end);
