// The factories of include/rowframe/engine.h.
#include "rf/api/report_interfaces/report_interface.h"

// The caller gets an untyped pointer, so the type it passes also decides what that pointer has to
// be cast back to. An unlisted type is refused with a null pointer.
void* CreateRowframeInterface(RFInstance* instance, int16_t type) {
    return rfCaught<void*>([&]() -> void* {
        switch (type) {
        case RF_REST_INTERFACE:
            return rfMakeRestInterface(instance);
        case RF_EXTENDED_INTERFACE:
            return rfMakeExtendedInterface(instance);
        case RF_BASE_INTERFACE:
            return rfMakeBaseInterface(instance);
        default:
            return rfRefuse(nullptr, u"There is no interface of this type.");
        }
    });
}

ISettings* CreateDotNetDataStoreSettings() {
    const RFExportedCall call;
    return GetSettingsInstance();
}

// The four exports below share this one refusal, so a host can call any of them by name and gets
// null with the same reason.
static void* noCloudClient() {
    return rfRefuse(nullptr, u"There is no cloud client.");
}

// clang-format off
void* NewOrDefaultRowframeRetrieve() { return noCloudClient(); }
void* NewOrDefaultRowframeReselectRow() { return noCloudClient(); }
void* NewOrDefaultRowframeUpdate() { return noCloudClient(); }
void* NewOrDefaultSyntaxFromSQL() { return noCloudClient(); }
// clang-format on
