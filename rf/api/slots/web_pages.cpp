// Slots: web pages.
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t SetHTMLAction(RFInstance* instance, RFText action, RFText context, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetHTMLAction, action, context);
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GenerateScriptFile(RFText, int32_t, int32_t, int32_t* code) {
    rfPut(code, RF_FAILED);
    return 0;
}

int32_t GenerateHTMLFragment(RFInstance*, void*, char16_t**) {
    return 0;
}

int32_t IsGroupHeaderMarked(RFInstance*, int32_t, int32_t, int32_t*) {
    return 0;
}

} // namespace RFExternalFunctions
