// Slots: the reports inside a report: nested ones, and those of drop-downs.
#include "rf/api/paths/path.h"
#include "rf/api/slots/adapters.h"

RFInstance* rfPathChild(const RFPath& path) {
    RFInstance* child = nullptr;
    if (path.has(RFPathFlag::column))
        RFSemanticFunctions::GetChild(path.instance, path.subjectName.c_str(), &child, nullptr);
    else if (path.subject().object)
        RFExternalFunctions::AcquireNestedInstance(path.instance, path.subjectName.c_str(), path.parentRow + 1, &child,
                                                   nullptr);
    return child;
}

namespace RFSemanticFunctions {

int32_t GetChild(RFInstance* instance, RFText, RFInstance** child, RFWindow* childWindow) {
    return rfSlotDoes(instance, [&](RFRowframe&) {
        rfPut(child, nullptr);
        rfPut(childWindow, 0);
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetChild(RFInstance* instance, RFText name, RFInstance** child, RFWindow* childWindow) {
    return RFSemanticFunctions::GetChild(instance, name, child, childWindow);
}

int32_t CountDropDownChildren(RFInstance* instance, int16_t* count) {
    return rfSlotGives(instance, count, [](RFRowframe&) { return 0; });
}

int32_t GetDropDownChildren(RFInstance*, RFInstance**) {
    return 0;
}

int32_t GetDropDownChildNames(RFInstance*, const char16_t**) {
    return 0;
}

int32_t AcquireNestedInstance(RFInstance*, RFText, int32_t, RFInstance**, RFWindow*) {
    return 0;
}

int32_t ReleaseNestedInstance(void*, RFInstance*, int32_t) {
    return 0;
}

} // namespace RFExternalFunctions
