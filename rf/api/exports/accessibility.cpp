/*
 * Hands out the accessibility provider of a report's window and tells whether a client's provider
 * no longer holds.
 */
#include "include/rowframe/accessibility.h"

#include "rf/api/entry.h"
#include "rf/control/accessible/accessible_tree.h"

void* CreateRowframeProvider(RFWindow window) {
    RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
    return control && control->window() ? rfCaught<void*>([&] { return control->accessible().provider(); })
                                        : rfRefuse(nullptr, u"The report has no window that users see.");
}

int32_t CV_CreateRowframeAccessible(RFWindow window, void** accessible) {
    const RFExportedCall call;
    // The result is 0 either way, so a caller recognises failure only by `*accessible` keeping its
    // earlier value.
    if (void* root = accessible ? CreateRowframeProvider(window) : nullptr)
        *accessible = root;
    return 0;
}

int32_t IsProviderInvalid(RFWindow window) {
    const RFExportedCall call;
    RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
    // Without a control the answer is 0, but a control without a window gives 1.
    return control && (!control->window() || control->accessible().takeProviderChange());
}
