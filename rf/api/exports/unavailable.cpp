// Exported functions whose features this build does not have: report files, libraries, dialogs and web pages. They
// answer as they would when a file or dialog cannot be opened.
#include "rf/api/entry.h"
#include "rf/engine/common/store/column_table.h"

namespace {

constexpr int16_t kNotSaved = 0; // of entries of libraries

int16_t fails(RFInstance* report, int16_t answer, bool hasArguments = true) {
    return hasArguments && rfInstanceIsAlive(report) ? answer : int16_t(RF_UNKNOWN);
}

int16_t fails(RFWindow window, int16_t answer, bool hasArguments = true) {
    return fails(rfControlReport(window), answer, hasArguments);
}

} // namespace

using Text = const char16_t*;

// clang-format off
RFInstance* rfLoadFile(Text, void*) { return nullptr; }
RFInstance* rfLoadStorage(void*, void*) { return nullptr; }
RFInstance* rfLoadMemory(const void*, void*) { return nullptr; }
RFInstance* rfLoadRF(RFInstance*, Text) { return nullptr; }
int16_t rfLoadData(Text file, RFWindow window) { return fails(window, RF_NO_STORAGE, file); }
int16_t rfLoadDataProg(Text file, RFInstance* report) { return fails(report, RF_NO_STORAGE, file); }
int16_t rfLoadDataStorage(void* storage, RFInstance* report, int16_t) { return fails(report, RF_NO_STORAGE, storage); }
void rfLoadDataOle(Text, RFInstance*) {}
int16_t rfGetKvrDataVersion(Text) { return RF_FAILED; }

int16_t rfSaveFile(Text file, Text, RFInstance* report, void*, void*) { return fails(report, RF_FAILED, file); }
int16_t rfSaveStorage(void* to, Text, RFInstance* report, void*, void*) { return fails(report, RF_NO_STORAGE, to); }
int16_t rfSaveData(Text file, RFWindow window) { return fails(window, RF_NO_STORAGE, file); }
int16_t rfSaveDataStorage(void* storage, RFWindow window) { return fails(window, RF_NO_STORAGE, storage); }
int16_t rfSaveDataCopy(Text to, Text from, void*, void*) { return to && from ? RF_NO_STORAGE : RF_UNKNOWN; }
int16_t rfSaveDataCopyStorage(void* to, void* from, void*, void*) { return to && from ? RF_NO_STORAGE : RF_UNKNOWN; }
int16_t rfSaveOle(Text file, RFWindow window) { return fails(window, RF_NO_STORAGE, file); }
int16_t rfSaveObjects(Text file, RFWindow window) { return fails(window, RF_NO_STORAGE, file); }
int16_t rfSaveLibrary(RFInstance* report, Text, Text) { return fails(report, kNotSaved); }
int16_t rfSaveRfoFile(RFInstance* report, Text, Text, int32_t) { return fails(report, kNotSaved); }

int64_t rfSaveAsAscii(RFWindow, Text, Text, Text, Text, int16_t) { return RF_FAILED; }
int64_t rfGenerateHTMLForm(RFWindow window, void*, void*, void*, int32_t, int32_t, int16_t, int16_t, int16_t) {
    return fails(window, RF_FAILED);
}
int64_t rfBuildXHTMLTemplate(RFWindow window, void*, void*) { return fails(window, RF_FAILED); }
int64_t rfSetHTMLAction(RFWindow window, Text, Text) { return fails(window, RF_FAILED); }

int64_t rfCrosstabDLG(RFWindow) { return 0; }
int16_t rfExprDialog(RFWindow window, Text, void*, char16_t* out, int16_t) { return fails(window, RF_REFUSED, out); }
int16_t rfValidationExprDialog(RFWindow window, Text, void*, char16_t* out, int16_t) {
    return fails(window, RF_REFUSED, out);
}
// clang-format on

// No column shows an embedded object.
int16_t rfOleActivateItem(RFWindow window, int32_t row, int16_t column, int16_t) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        const RFColumnTable& table = *report.instance.columns;
        if (!table.primary.isRowNumber(row))
            return RF_FAILED;
        return table.isColumn(column) && !table.columns[size_t(column)].object ? RF_UNKNOWN : RF_NO_COLUMN;
    });
}
