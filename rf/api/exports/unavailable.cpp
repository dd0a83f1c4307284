// Exported functions whose features this build does not have: dialogs and web pages. They
// answer as they would when a file or dialog cannot be opened.
#include "rf/api/entry.h"

namespace {

int16_t fails(RFInstance* report, int16_t answer, bool hasArguments = true) {
    return hasArguments && rfInstanceIsAlive(report) ? answer : int16_t(RF_UNKNOWN);
}

int16_t fails(RFWindow window, int16_t answer, bool hasArguments = true) {
    return fails(rfControlReport(window), answer, hasArguments);
}

} // namespace

// clang-format off
int64_t rfBuildXHTMLTemplate(RFWindow window, void*, void*) { return fails(window, RF_FAILED); }

// clang-format on
