// Exported functions whose features this build does not have: report files, libraries, dialogs and web pages. They
// answer as they would when a file or dialog cannot be opened.
#include "rf/api/entry.h"

namespace {

int16_t fails(RFWindow window, int16_t answer = RF_FAILED) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe&) { return answer; });
}

} // namespace

int16_t rfLoadData(const char16_t*, RFWindow window) {
    return fails(window);
}
RFInstance* rfLoadFile(const char16_t*, void*) {
    return nullptr;
}
RFInstance* rfLoadLibrary(const char16_t* const*, int16_t, const char16_t*, void*) {
    return nullptr;
}
RFInstance* rfLoadMemory(const void*, void*) {
    return nullptr;
}
int16_t rfSaveData(const char16_t*, RFWindow window) {
    return fails(window, 0);
}
int16_t rfGetKvrDataVersion(const char16_t*) {
    return RF_FAILED;
}
int16_t rfOleActivateItem(RFWindow window, int32_t, int16_t, int16_t) {
    return fails(window, RF_NO_COLUMN);
}
int64_t rfCrosstabDLG(RFWindow) {
    return 0;
}
int16_t rfExprDialog(RFWindow window, const char16_t*, void*, char16_t* buffer, int16_t) {
    return buffer ? fails(window, RF_REFUSED) : int16_t(RF_UNKNOWN);
}
int16_t rfValidationExprDialog(RFWindow window, const char16_t* rule, void* ignored, char16_t* buffer, int16_t option) {
    return rfExprDialog(window, rule, ignored, buffer, option);
}
int64_t rfSaveAsAscii(RFWindow, const char16_t*, const char16_t*, const char16_t*, const char16_t*, int16_t) {
    return RF_FAILED;
}
