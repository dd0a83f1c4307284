#include "include/rowframe/accessibility.h"

#include "rf/api/entry.h"
#include "rf/control/accessible/accessible_tree.h"

void* CreateRowframeProvider(RFWindow window) {
    RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
    return control && control->window() ? rfCaught<void*>([&] { return control->accessible().provider(); }) : nullptr;
}

int32_t CV_CreateRowframeAccessible(RFWindow window, void** accessible) {
    if (void* root = accessible ? CreateRowframeProvider(window) : nullptr)
        *accessible = root;
    return 0;
}

int32_t IsProviderInvalid(RFWindow window) {
    RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
    return control && (!control->window() || control->accessible().isProviderInvalid());
}
