// The bodies of the two large interfaces. They stand in the files of this folder, by subject.
#pragma once

#include "include/rowframe/interfaces.h"
#include "rf/api/slots/slot.h"

namespace RFSemanticFunctions {
#define RF_SLOTS "include/rowframe/slots/ICV_RF_SemanticFunctions.inc"
#include "rf/api/slots/bodies.inc"
} // namespace RFSemanticFunctions

namespace RFExternalFunctions {
#define RF_SLOTS "include/rowframe/slots/ICV_RF_ExternalFunctions.inc"
#include "rf/api/slots/bodies.inc"
} // namespace RFExternalFunctions

using RFText = const char16_t*;

// The length of a text, by its export.
template <typename Length, typename Export, typename... Arguments>
int32_t rfSlotMeasures(RFInstance* instance, Length* length, Export exported, Arguments... arguments) {
    return rfSlotAnswers(
        instance, length, [&](RFRowframe& report) { return exported(rfHandleOf(report.instance), arguments...); },
        RF_UNKNOWN);
}

// A slot without a result code: `out` stays as it is when there is no report.
template <typename Out, typename Operation>
int32_t rfSlotGives(RFInstance* instance, Out* out, Operation operation) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { rfPut(out, std::invoke(operation, report)); });
}

// Hands over a text that the host must free. It is freed here when the host gives no place for it.
inline void rfPutOwn(char16_t** out, char16_t* text) {
    if (out)
        *out = text;
    else
        rfStgFree(0, text);
}
