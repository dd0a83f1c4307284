// Slots: hosted controls and ink.
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t ActivateBlobItem(RFInstance* instance, int32_t row, int16_t column, int16_t verb, int32_t* result) {
    return rfSlotCalls(instance, result, rfOleActivateItem, row, column, verb);
}

int32_t InkPictureReset(RFInstance* instance, RFText, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t InkPictureSave(RFInstance* instance, RFText, int32_t, RFText, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t InkPictureGetBlob(RFInstance* instance, RFText, int32_t, void**, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t InkPictureLoad(RFInstance* instance, RFText, int32_t, RFText, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t OleGetControlInfo(RFWindow, void**) {
    return 0;
}

int32_t OleIPactivate(RFWindow, int32_t) {
    return 0;
}

int32_t OleDeactivate(RFWindow, int32_t, void*, int32_t*) {
    return 0;
}

int32_t OleIPResize(RFWindow) {
    return 0;
}

} // namespace RFExternalFunctions
