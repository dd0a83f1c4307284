// Slots: checks and lists for design tools.
#include "rf/api/slots/adapters.h"

namespace RFExternalFunctions {

int32_t InfoResourceNames(void*, void*, RFText, RFText, RFTextList**) {
    return 0;
}

int32_t GetFunctionNamesLength(int32_t, int32_t*) {
    return 0;
}

int32_t GetFunctionNames(int32_t, char16_t*, int32_t) {
    return 0;
}

int32_t VerifyExpression(RFInstance*, RFText, int32_t, int32_t*, char16_t*, int32_t) {
    return 0;
}

int32_t VerifyFilter(RFInstance*, RFText, int32_t*, char16_t*, int32_t) {
    return 0;
}

} // namespace RFExternalFunctions
