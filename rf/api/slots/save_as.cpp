// Slots: saving as files of other programs, and importing from them.
#include "rf/engine/common/above/save_as.h"
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t SaveAs(RFInstance* instance, int32_t type, RFText file, int32_t, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        return file && report.SaveAs(RFSaveAsFormat(type), {file}) ? 1 : RF_FAILED;
    });
}

int32_t SaveAsPDFBlob(RFInstance* instance, int32_t, void*, void** block, int32_t* length) {
    rfPut(block, nullptr);
    rfPut(length, 0);
    return rfLiveReport(instance) ? RF_FAILED : 0;
}

int32_t SaveAsAsciiForward(RFInstance* instance, RFText file, RFText separator, RFText quote, RFText lineEnd,
                           int32_t headers, int32_t* result) {
    return rfSlotCalls(instance, result, rfSaveAsAscii, file, separator, quote, lineEnd, int16_t(headers));
}

int32_t SaveAsAscii(RFInstance* instance, RFText, RFText, RFText, RFText, int32_t, int32_t, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t SaveAsWithDialog(RFInstance* instance, int32_t*, char16_t*, int32_t*, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t Import(RFInstance* instance, int32_t, void*, int32_t* result) {
    return rfSlotIsUnbuilt(instance, result);
}

int32_t ImportWithDialog(RFInstance* instance, int32_t, void* request, int32_t* result) {
    return rfSlotIsUnbuilt(request ? instance : nullptr, result);
}

} // namespace RFSemanticFunctions
