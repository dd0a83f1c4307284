// The factories of include/rowframe/engine.h.
#include "rf/api/report_interfaces/report_interface.h"

void* CreateRowframeInterface(RFInstance* report, int16_t type) {
    return rfCaught<void*>([&]() -> void* {
        switch (type) {
        case RF_REST_INTERFACE:
            return rfMakeRestInterface(report);
        case RF_EXTENDED_INTERFACE:
            return rfMakeExtendedInterface(report);
        case RF_BASE_INTERFACE:
            return rfMakeBaseInterface(report);
        default:
            return nullptr;
        }
    });
}

ISettings* CreateDotNetDataStoreSettings() {
    return GetSettingsInstance();
}

// clang-format off
void* NewOrDefaultRowframeRetrieve() { return nullptr; }
void* NewOrDefaultRowframeReselectRow() { return nullptr; }
void* NewOrDefaultRowframeUpdate() { return nullptr; }
void* NewOrDefaultSyntaxFromSQL() { return nullptr; }
// clang-format on
