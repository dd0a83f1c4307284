// Slots: the reports inside a report: nested ones, and those of drop-downs.
#include "rf/api/paths/path.h"
#include "rf/api/slots/adapters.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "runtime/text/text.h"

#include <bit>

namespace {

// Finds the reports that live inside another report and hands their instances and windows to the
// host. There are two sorts: the list behind a drop-down column, one for each column, and the
// nested report, which is asked for by row. dropDownOf and nestedIn tell them apart and give null
// for an object of the wrong sort. Paths and slots both build on these two. A child got through
// AcquireNestedInstance is given back through ReleaseNestedInstance.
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
        // Label copies are left out here, so the count and both lists below agree on which objects
        // they cover.
        if (object.flags.has(RFObjectFlag::labelCopy))
            return;
        if (RFInstance* child = dropDownOf(report.instance, &object))
            visit(object, *child);
    });
}

// The nested report for a row, counted from 0. It keeps showing that row until the host asks for another.
RFInstance* nestedIn(const RFGob* object, int row) {
    RFReportGob* report = rfAsNestedReport(object);
    if (!report)
        return nullptr;
    const RFNestedReport nested(*report, row);
    // Must come before the return, while the local RFNestedReport still exists.
    if (nested)
        nested.keepForHost();
    return nested ? &nested.child() : nullptr;
}

} // namespace

// The column flag decides which sort of child is meant. The parent row of the path is passed on
// unchanged, so it must count from 0 as nestedIn does.
RFInstance* rfPathChild(const RFPath& path) {
    const RFGob* object = path.subject().object;
    return path.has(RFPathFlag::column) ? dropDownOf(*path.instance, object) : nestedIn(object, path.parentRow);
}

namespace RFSemanticFunctions {

int32_t GetChild(RFInstance* instance, RFText name, RFInstance** child, RFWindow* childWindow) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        // The name is put in lower case first, so the host's spelling does not matter.
        const RFGob* object = report.FindObjectByName(ShrLower(rfHostText(name)));
        if (RFReportGob* nested = rfAsNestedReport(object)) {
            RFInstance* const found = rfCompositeChild(*nested);
            rfPut(child, found);
            return rfPut(childWindow, rfNestedWindow(found));
        }
        RFInstance* const found = dropDownOf(report.instance, object);
        rfPut(child, found);
        // The window of a drop-down is asked from the control by message, with the name as the
        // host gave it.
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

// No capacity is passed, so the host must provide room for as many entries as
// CountDropDownChildren reports.
int32_t GetDropDownChildren(RFInstance* instance, RFInstance** children) {
    return children && rfSlotDoes(instance, [&](RFRowframe& report) {
               forEachDropDown(report, [&](RFGob&, RFInstance& child) { *children++ = &child; });
           });
}

// Walks the columns in the same way as GetDropDownChildren, so entries at the same place belong
// together. The pointers lead into the objects' own names and last only as long as these.
int32_t GetDropDownChildNames(RFInstance* instance, const char16_t** names) {
    return names && rfSlotDoes(instance, [&](RFRowframe& report) {
               forEachDropDown(report, [&](RFGob& column, RFInstance&) { *names++ = column.name.c_str(); });
           });
}

// Rows count from 1 here: row 3 becomes 2 for nestedIn. A row below 1 gives a null child but still
// returns 1; 0 means that no nested report has this name.
int32_t AcquireNestedInstance(RFInstance* instance, RFText name, int32_t row, RFInstance** nested, RFWindow* window) {
    const RFRowframe* report = rfLiveReport(instance);
    const RFGob* object = report ? report->FindObjectByName(ShrLower(rfHostText(name))) : nullptr;
    if (!rfAsNestedReport(object))
        return 0;
    RFInstance* const child = row >= 1 ? nestedIn(object, row - 1) : nullptr;
    rfPut(nested, child);
    rfPut(window, rfNestedWindow(child));
    return 1;
}

int32_t ReleaseNestedInstance(void*, RFInstance* nested, int32_t) {
    return rfSlotDoes(nested, [](RFRowframe& child) { rfNestedReleaseInstance(child.instance); });
}

} // namespace RFExternalFunctions
