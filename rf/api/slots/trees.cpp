// Slots: the nodes of a tree.
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t TreeExpand(RFInstance* instance, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeCollapse(RFInstance* instance, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeExpandAll(RFInstance* instance, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeCollapseAll(RFInstance* instance, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeExpandRecursive(RFInstance* instance, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeCollapseRecursive(RFInstance* instance, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeExpandLevel(RFInstance* instance, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeCollapseLevel(RFInstance* instance, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeIsExpanded(RFInstance* instance, int32_t, int32_t, int32_t*, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t TreeSelectNode(RFInstance* instance, int32_t, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

} // namespace RFSemanticFunctions
