// Slots: result sets and web services.
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t CreateFromResultSet(RFWindow, RFInstance*, void*, RFInstance** made, int32_t* result) {
    rfPut(made, nullptr);
    rfPut(result, RF_FAILED);
    return 1;
}

int32_t CreateResultSet(RFInstance* instance, int32_t, void**, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t SendResultSetToServer(RFInstance* instance, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t SetWebServiceConnection(RFInstance* instance, void*, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

} // namespace RFSemanticFunctions
