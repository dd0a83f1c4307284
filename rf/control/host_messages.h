// Hosts also drive a report by numbered messages to its window, as they would any other control.
#pragma once

#include <cstdint>

class RFRowframeCtrl;

// Returns 0 for an unknown number. The message may destroy the report and its control.
int64_t rfHandleMessage(RFRowframeCtrl&, uint32_t message, int64_t first, int64_t second);
