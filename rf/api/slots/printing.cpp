// Slots: printing.
#include "rf/api/slots/adapters.h"
#include "rf/output/print/print_request.h"

namespace {

int32_t print(RFInstance* instance, int32_t* result, const RFPrintRequest& request) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.Print(request) ? 0 : RF_FAILED; });
}

} // namespace

namespace RFSemanticFunctions {

int32_t Print(RFInstance* instance, int32_t showsProgress, int32_t* result) {
    return print(instance, result, {.showsProgress = showsProgress != 0});
}

int32_t PrintEx(RFInstance* instance, int32_t showsProgress, int32_t* result) {
    const bool asksUser = rfLiveReport(instance) && !instance->isDataStore;
    return print(instance, result, {.showsProgress = showsProgress != 0, .asksUser = asksUser});
}

int32_t PrintWithDialog(RFInstance* instance, int32_t showsProgress, int32_t* result) {
    return PrintEx(instance, showsProgress, result);
}

int32_t PrintCancel(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.PrintCancel(), 0; });
}

int32_t PrintOnHostPrinter(RFInstance* instance, const RFHostPrinter* printer) {
    return rfPrintObject(instance, 0, printer) < 0 ? RF_FAILED : 1;
}

} // namespace RFSemanticFunctions
