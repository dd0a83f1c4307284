// Slots: report files, libraries and the full state.
#include "include/rowframe/storage.h"
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

int32_t GetFullState(RFInstance* instance, void** block, int32_t* length, int32_t* result) {
    rfPut(block, nullptr);
    return rfSlotIsUnbuilt(instance, rfLiveReport(instance) ? result : length);
}

int32_t RestoreFullState(RFInstance*, const void* block, int32_t, void** storage, RFInstance** made, int32_t* result) {
    rfPut(storage, nullptr);
    rfPut(made, nullptr);
    rfPut(result, RF_FAILED);
    return block && storage && made && result;
}

int32_t RestoreFullStateInWindow(RFInstance* old, RFWindow, const void* block, int32_t length, int32_t, void*, void*,
                                 void*, void** storage, RFInstance** made, RFWindow* window, int32_t* result) {
    rfPut(window, 0);
    return RestoreFullState(old, block, length, storage, made, result);
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t LoadLibraryEntry(const char16_t* const* libraries, int16_t count, RFText entry, void* host, RFInstance** made) {
    if (made)
        *made = rfLoadLibrary(libraries, count, entry, host);
    return 1;
}

int32_t LoadFile(RFText file, void* host, RFInstance** made) {
    if (made)
        *made = rfLoadFile(file, host);
    return 1;
}

int32_t SetLibrary(RFInstance* instance, const char16_t* const* libraries, int16_t count) {
    return rfSetLibrary(instance, libraries, count) == 0;
}

int32_t SaveLibrary(RFInstance* instance, RFText library, RFText entry) {
    return rfSaveLibrary(instance, library, entry) > 0;
}

int32_t LoadData(RFInstance* instance, RFText file) {
    return rfLoadDataProg(file, instance) >= 0;
}

int32_t LoadDataStorage(RFInstance* instance, void* storage) {
    return rfSlotDoes(instance, [&](RFRowframe&) { rfLoadDataStorage(static_cast<RFStorage*>(storage), instance, 1); });
}

int32_t SaveDataToMemory(RFInstance*, void** bytes, int32_t* length, int32_t* code) {
    rfPut(code, bytes && length ? RF_NO_STORAGE : RF_UNKNOWN);
    return 0;
}

int32_t LoadDataFromMemory(RFInstance*, const void*, int32_t, int32_t* code) {
    rfPut(code, RF_FAILED);
    return 0;
}

int32_t LibraryEntryNamesLength(RFText, int32_t*) {
    return 0;
}

int32_t LibraryEntryNames(RFText, char16_t*, int32_t) {
    return 0;
}

int32_t LibraryDirectoryLength(RFText, int32_t*) {
    return 0;
}

int32_t LibraryDirectory(RFText, char16_t*, int32_t) {
    return 0;
}

} // namespace RFExternalFunctions
