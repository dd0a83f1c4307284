// IBaseRowframe: a few script methods, for the report that it was made for.
#include "rf/api/report_interfaces/report_interface.h"
#include "rf/api/slots/adapters.h"

namespace {

// Passes script calls on to functions of RFSemanticFunctions, which give their result through a
// pointer as last argument; resultOf starts that result at RF_FAILED, so a function that leaves it
// alone counts as failed.
template <typename Method, typename... Arguments>
int32_t resultOf(Method method, Arguments... arguments) {
    int32_t result = RF_FAILED;
    method(arguments..., &result);
    return result;
}

class CBaseRowframeImp : public RFReportInterface<IBaseRowframe, CBaseRowframeImp> {
public:
    using RFReportInterface::RFReportInterface;

    int32_t ResetUpdate() { return resultOf(RFSemanticFunctions::ResetUpdate, instance()); }
    int32_t Retrieve(int32_t tellsEveryRow, const RFRetrieveArgs* arguments) {
        return resultOf(RFSemanticFunctions::Retrieve, instance(), tellsEveryRow, arguments);
    }
    RFInstance* GetChild(RFText name, void*) {
        RFInstance* child = nullptr;
        RFSemanticFunctions::GetChild(instance(), name, &child, nullptr);
        return child;
    }
    // Works on the report passed in, which hides the method instance() of the same name, and not
    // on the one this interface was made for.
    int32_t InsertRowInBuffer(RFInstance* instance, int32_t before, int16_t buffer) {
        return resultOf(RFSemanticFunctions::InsertRowInBuffer, instance, before, buffer);
    }
    int32_t InsertRow(RFInstance* instance, int32_t before) {
        return resultOf(RFSemanticFunctions::InsertRow, instance, before);
    }
    int32_t Update(int32_t skipsAccept, int32_t keepsStatus) {
        // The script learns only whether it worked: 0 and 5 both become 1, and a negative result
        // becomes RF_FAILED.
        return resultOf(RFSemanticFunctions::Update, instance(), skipsAccept, keepsStatus) < 0 ? RF_FAILED : 1;
    }
};

constexpr IBaseRowframeSlots kSlots = {
#define RF_BODIES CBaseRowframeImp
#define RF_SLOTS "include/rowframe/slots/IBaseRowframe.inc"
#include "rf/api/slots/table.inc"
};

} // namespace

// The host gets a pointer to the facet inside the new object, not to the object itself.
IBaseRowframe* rfMakeBaseInterface(RFInstance* instance) {
    return &(new CBaseRowframeImp(instance, &kSlots))->facet;
}
