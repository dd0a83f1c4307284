// Slots: objects that property paths start from.
#include "rf/api/paths/path.h"
#include "rf/api/slots/adapters.h"

namespace RFExternalFunctions {

int32_t CreateObjectStorage(RFInstance* instance, void*, RFContext* context, RFObjectStorage** storage) {
    return storage &&
           rfSlotGives(instance, storage, [&](RFRowframe&) { return rfCreateObjectStorage(0, instance, context); });
}

int32_t DragObjectCreate(RFWindow window, int32_t x, int32_t y, RFObjectStorage** object, int32_t* row) {
    const RFObjectInfo* found = nullptr;
    if (!object || rfDragObjectCreate(window, x, y, &found, row) != 0)
        return 0;
    *object = rfNewRfoObject(rfControlReport(window), found, 0);
    rfDragObjectDestroy(window, found);
    return 1;
}

int32_t DragObjectDestroy(RFWindow, RFObjectStorage* object) {
    delete ShrLive<RFObjectStorage>::find(object);
    return 1;
}

} // namespace RFExternalFunctions
