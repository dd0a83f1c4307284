/*
 * Runs an import for a host: a request with flags of 0 or more goes to a reader and from there
 * into the report, and without one the user is asked for a file first. importAsRequested puts the
 * choice of the reader and the run inside the scopes for data work, patience and reasons, and
 * turns a failure into words.
 */
#include "rf/output/import/import.h"

#include "rf/data/patience.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/output/import/import_data.h"
#include "runtime/database/statement.h"
#include "runtime/reason.h"

std::u16string_view rfImportProblem(int failure) {
    switch (failure) {
    case RF_IMPORT_NO_ROWS:
        return u"There are no rows to import.";
    case RF_IMPORT_NO_TEXT:
        return u"There is nothing to import, or it cannot be read.";
    case RF_IMPORT_BAD_REQUEST:
        return u"The request does not say what is to be imported.";
    case RF_IMPORT_REJECTED:
        return u"A value does not fit its column.";
    case RF_IMPORT_NO_DBASE_FILE:
    case RF_IMPORT_NOT_DBASE:
        return u"This is no dBase file.";
    case RF_IMPORT_BAD_ENDING:
        return u"Files with this ending cannot be imported.";
    case RF_IMPORT_CROSSTAB:
        return u"A crosstab takes no rows.";
    default:
        return u"The file is damaged, or in another form than its ending says.";
    }
}

bool rfIsImportCancelled(RFInstance& instance) {
    if (!RFPatience::isEndedByUser())
        return !RFDataWork::settle(instance);
    ShrNoteReason(ShrDbOutcome::kGivenUpText, ShrFailureKind::cancelled);
    return true;
}

namespace {

constexpr size_t kRoomForName = 260;

// The text is not copied, so the name must outlive the request. The ends are not set here:
// RFImportSettings takes an end that is not above 0 as no limit.
RFImportRequest wholeFile(char16_t* name) {
    return {.text = name, .flags = RF_IMPORT_BY_ENDING, .start_row = 1, .start_column = 1, .first_target = 1};
}

int importAsRequested(RFRowframe& report, RFImportRequest& request) {
    const RFDataWork work(report.instance, RFDataWork::Kind::leavesSource);
    const RFPatience patience(report.instance, u"Importing");
    const ShrReasonScope call;
    const RFImportChoice choice = rfChooseImportReader(request, &report.instance);
    const int result = choice.reader ? rfImportRun(report, *choice.reader) : choice.failure;
    // Comes before the result is judged: a loop that was cancelled ends with a plain count, which
    // would look like success.
    if (rfIsImportCancelled(report.instance))
        return RF_IMPORT_CANCELLED;
    if (result < 0)
        call.explain(rfImportProblem(result));
    return result;
}

} // namespace

int rfImportFile(RFRowframe& report, RFImportRequest* request) {
    RFInstance& instance = report.instance;
    if (instance.presentation == RFPresentation::crosstab)
        return ShrNoteReason(rfImportProblem(RF_IMPORT_CROSSTAB)), RF_IMPORT_CROSSTAB;
    if (request && request->flags >= 0)
        return importAsRequested(report, *request);

    std::optional<std::u16string> file = instance.extensions.files.askImportFile(instance);
    instance.stopIfEnded();
    if (!file)
        return 0;
    if (!request) {
        RFImportRequest chosen = wholeFile(file->data());
        return importAsRequested(report, chosen);
    }
    // A request with negative flags is only filled in, and 1 tells the host so; nothing is
    // imported yet. Its buffer must have room for 260 characters: a name of 259 leaves one for the
    // closing zero, and a longer one counts as no answer.
    if (!request->text || file->size() >= kRoomForName)
        return 0;
    rfCopyEndedToHost(*file, request->text, kRoomForName);
    *request = wholeFile(request->text);
    return 1;
}
