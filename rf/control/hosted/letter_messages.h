// The window of a report in the rich-text style also answers the messages of a word processor (rowframe/rich_text.h).
#pragma once

#include <cstdint>

class RFRowframeCtrl;

// Returns 0 for an unknown number and for reports of other styles.
int64_t rfHandleLetterMessage(RFRowframeCtrl&, uint32_t message, int64_t first, int64_t second);
