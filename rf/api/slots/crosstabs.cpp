// Slots: crosstabs.
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t CrosstabDialog(RFWindow window, int32_t* result) {
    if (!rfControlReport(window))
        return 0;
    rfPut(result, rfCrosstabDLG(window));
    return 1;
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetCrosstabDefinition(RFInstance* instance, char16_t***, int32_t*, char16_t***, int32_t*, char16_t***, int32_t*,
                              char16_t***, int32_t*, int32_t* code) {
    return rfSlotIsUnbuilt(instance, code);
}

} // namespace RFExternalFunctions
