// Hosts also drive a report by numbered messages to its window, as they would any other control.
#pragma once

#include <cstdint>

class RFRowframeCtrl;

// 0 when nothing goes by that number. The report and its control may be gone afterwards.
int64_t rfHandleMessage(RFRowframeCtrl&, uint32_t message, int64_t first, int64_t second);
