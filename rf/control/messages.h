// Hosts also drive a report by numbered messages to its window, as they would any other control.
#pragma once

#include "rf/engine/definition/rowframe.h"

#include <optional>

// Nothing when no report operation goes by that number.
std::optional<int64_t> rfHandleMessage(RFRowframe&, uint32_t message, int64_t first, int64_t second);
