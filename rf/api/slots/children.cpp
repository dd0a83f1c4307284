// Slots: the reports inside a report: nested ones, and those of drop-downs.
#include "rf/api/paths/path.h"
#include "rf/api/slots/adapters.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "runtime/text/text.h"

#include <bit>

namespace {

RFInstance* dropDownOf(RFInstance& parent, const RFGob* object) {
    if (!object || object->kind != RFObjectKind::column)
        return nullptr;
    const RFDropDownReport* list = RFDropDownReport::of(parent, static_cast<const RFColumnGob&>(*object));
    return list ? &list->child() : nullptr;
}

// Calls back with each column that has a drop-down report, and with that report.
template <typename Visit>
void forEachDropDown(RFRowframe& report, Visit visit) {
    report.forEachObject([&](RFGob& object) {
        if (object.flags.has(RFObjectFlag::labelCopy))
            return;
        if (RFInstance* child = dropDownOf(report.instance, &object))
            visit(object, *child);
    });
}

} // namespace

RFInstance* rfPathChild(const RFPath& path) {
    const RFGob* object = path.subject().object;
    if (path.has(RFPathFlag::column))
        return dropDownOf(*path.instance, object);
    RFInstance* child = nullptr;
    if (object)
        RFExternalFunctions::AcquireNestedInstance(path.instance, path.subjectName.c_str(), path.parentRow + 1, &child,
                                                   nullptr);
    return child;
}

namespace RFSemanticFunctions {

int32_t GetChild(RFInstance* instance, RFText name, RFInstance** child, RFWindow* childWindow) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        RFInstance* const found = dropDownOf(report.instance, report.FindObjectByName(ShrLower(rfHostText(name))));
        rfPut(child, found);
        rfPut(childWindow,
              found ? rfSendMessage(rfControlOf(report.instance), RFM_GETCHILDHWND, 0, std::bit_cast<int64_t>(name))
                    : 0);
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetChild(RFInstance* instance, RFText name, RFInstance** child, RFWindow* childWindow) {
    return RFSemanticFunctions::GetChild(instance, name, child, childWindow);
}

int32_t CountDropDownChildren(RFInstance* instance, int16_t* count) {
    return rfSlotGives(instance, count, [](RFRowframe& report) {
        int found = 0;
        forEachDropDown(report, [&](RFGob&, RFInstance&) { ++found; });
        return found;
    });
}

int32_t GetDropDownChildren(RFInstance* instance, RFInstance** children) {
    return children && rfSlotDoes(instance, [&](RFRowframe& report) {
               forEachDropDown(report, [&](RFGob&, RFInstance& child) { *children++ = &child; });
           });
}

int32_t GetDropDownChildNames(RFInstance* instance, const char16_t** names) {
    return names && rfSlotDoes(instance, [&](RFRowframe& report) {
               forEachDropDown(report, [&](RFGob& column, RFInstance&) { *names++ = column.name.c_str(); });
           });
}

int32_t AcquireNestedInstance(RFInstance*, RFText, int32_t, RFInstance**, RFWindow*) {
    return 0;
}

int32_t ReleaseNestedInstance(void*, RFInstance*, int32_t) {
    return 0;
}

} // namespace RFExternalFunctions
