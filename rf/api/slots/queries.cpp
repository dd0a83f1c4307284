// Slots: query mode and its criteria, and the dialog for expressions.
#include "rf/api/slots/adapters.h"

namespace RFExternalFunctions {

int32_t IsQueryMode(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [&](RFRowframe& report) { return report.instance.isQueryMode; });
}

int32_t AcceptCriteriaText(RFInstance* instance, int32_t, int16_t, RFText, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t SetQueryCriteria(RFInstance* instance, int16_t, int32_t, RFText, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t QueryModeCanChange(RFInstance*, int32_t*) {
    return 0;
}

int32_t StoreQueryCriteriaData(RFInstance*, RFInstance*) {
    return 0;
}

int32_t ModifyExpressionDialog(RFInstance* instance, RFWindow, int32_t, int16_t, char16_t**, int32_t* result) {
    return rfSlotGives(instance, result, [](RFRowframe&) { return RF_REFUSED; });
}

} // namespace RFExternalFunctions
