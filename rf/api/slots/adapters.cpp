// The tables of the two large interfaces, and their slots that concern no report.
#include "rf/api/slots/adapters.h"

#include <cstddef>

// Builds the function tables of two host interfaces and hands out one static adapter for each, so
// a create function returns the same pointer on each call. The host works through these tables of
// pointers, and the asserts pin their sizes at 199 and 152 pointers, so that adding or dropping a
// slot stops the build. The memory slots at the end belong together: AllocBlock makes a block with
// rfNewHostBlock, and the four freeing slots all end in rfStgFree.
static_assert(sizeof(ICV_RF_SemanticFunctionsSlots) == 199 * sizeof(void*));
static_assert(sizeof(ICV_RF_ExternalFunctionsSlots) == 152 * sizeof(void*));

ICV_RF_SemanticFunctions* CreateSemanticFunctions() {
    const RFExportedCall call;
    // RF_SLOTS names the list of slots and RF_BODIES the namespace with their functions. The table
    // is constexpr, so it is complete before a host can see the adapter.
    static constexpr ICV_RF_SemanticFunctionsSlots kSlots = {
#define RF_BODIES RFSemanticFunctions
#define RF_SLOTS "include/rowframe/slots/ICV_RF_SemanticFunctions.inc"
#include "rf/api/slots/table.inc"
    };
    static ICV_RF_SemanticFunctions adapter = {&kSlots};
    return &adapter;
}

ICV_RF_ExternalFunctions* CreateExternalFunctions() {
    const RFExportedCall call;
    static constexpr ICV_RF_ExternalFunctionsSlots kSlots = {
#define RF_BODIES RFExternalFunctions
#define RF_SLOTS "include/rowframe/slots/ICV_RF_ExternalFunctions.inc"
#include "rf/api/slots/table.inc"
    };
    static ICV_RF_ExternalFunctions adapter = {&kSlots};
    return &adapter;
}

// These slots have nothing to do: the adapters are never destroyed, and the library needs no runtime of the host.
// clang-format off
int32_t RFSemanticFunctions::Release() { return 1; }
int32_t RFSemanticFunctions::Destructor(int32_t) { return 1; }
int32_t RFSemanticFunctions::PassToRuntime(void*) { return 1; }
int32_t RFSemanticFunctions::PassToRuntime2(void*) { return 1; }
int32_t RFExternalFunctions::Release() { return 1; }
int32_t RFExternalFunctions::Destructor(int32_t) { return 1; }
int32_t RFExternalFunctions::CallSharedRuntime() { return 1; }
int32_t RFExternalFunctions::PassToSharedRuntime(int32_t) { return 1; }
int32_t RFExternalFunctions::Reserved1() { return 1; }
int32_t RFExternalFunctions::Reserved2() { return 1; }
int32_t RFExternalFunctions::Reserved3() { return 1; }
int32_t RFExternalFunctions::Reserved4() { return 0; }
int32_t RFExternalFunctions::Reserved5() { return 1; }
int32_t RFExternalFunctions::Reserved6() { return 1; }
// clang-format on

namespace RFExternalFunctions {

int32_t AllocBlock(RFInstance* instance, int32_t size, void** block) {
    // A size of 0 passes. A negative size is refused here, because the cast to size_t below would
    // turn it into a huge number. After a refusal *block keeps its old value.
    if (!rfLiveReport(instance) || size < 0 || !block)
        return 0;
    *block = rfNewHostBlock(size_t(size));
    return 1;
}

int32_t AllocBlockForWindow(RFWindow window, int32_t size, void** block) {
    return AllocBlock(rfControlReport(window), size, block);
}

// The heap argument is ignored. The cast only fits the text type that rfStgFree takes.
int32_t FreeHeapBlock(void*, void* block) {
    rfStgFree(0, static_cast<char16_t*>(block));
    return 1;
}

int32_t FreeHeapBlockIfAny(void* heap, void* block) {
    return FreeHeapBlock(heap, block);
}

int32_t FreeBlock(RFInstance*, void* block) {
    return FreeHeapBlock(nullptr, block);
}

int32_t FreeBlockForWindow(RFWindow, void* block) {
    return FreeHeapBlock(nullptr, block);
}

} // namespace RFExternalFunctions
