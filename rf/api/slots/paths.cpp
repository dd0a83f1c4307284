// Slots: objects that property paths start from.
#include "rf/api/slots/adapters.h"

namespace RFExternalFunctions {

int32_t CreateObjectStorage(RFInstance*, void*, RFContext*, RFObjectStorage**) {
    return 0;
}

int32_t DragObjectCreate(RFWindow, int32_t, int32_t, RFObjectStorage**, int32_t*) {
    return 0;
}

int32_t DragObjectDestroy(RFWindow, RFObjectStorage*) {
    return 0;
}

} // namespace RFExternalFunctions
