#include "rf/output/import/import.h"

#include "rf/data/patience.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/output/import/import_data.h"

namespace {

constexpr size_t kRoomForName = 260;

RFImportRequest wholeFile(char16_t* name) {
    return {.text = name, .flags = RF_IMPORT_BY_ENDING, .start_row = 1, .start_column = 1, .first_target = 1};
}

int importAsRequested(RFRowframe& report, RFImportRequest& request) {
    const RFPatience patience(report.instance, u"Importing");
    const RFImportChoice choice = rfChooseImportReader(request, &report.instance);
    return choice.reader ? rfImportRun(report, *choice.reader) : choice.failure;
}

} // namespace

int rfImportFile(RFRowframe& report, RFImportRequest* request) {
    RFInstance& instance = report.instance;
    if (instance.presentation == RFPresentation::crosstab)
        return RF_IMPORT_CROSSTAB;
    if (request && request->flags >= 0)
        return importAsRequested(report, *request);

    const RFInstanceGuard guard(instance);
    std::optional<std::u16string> file = instance.extensions.files.askImportFile(instance);
    guard.requireAlive();
    if (!file)
        return 0;
    if (!request) {
        RFImportRequest chosen = wholeFile(file->data());
        return importAsRequested(report, chosen);
    }
    if (!request->text || file->size() >= kRoomForName)
        return 0;
    rfCopyEndedToHost(*file, request->text, kRoomForName);
    *request = wholeFile(request->text);
    return 1;
}
