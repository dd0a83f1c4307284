// Exported function: messages to a report's window.
#include "rf/control/messages.h"
#include "rf/api/entry.h"

int64_t rfSendMessage(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return rfWithWindow<int64_t>(
        window, 0, [&](RFRowframe& report) { return rfHandleMessage(report, message, first, second).value_or(0); });
}
