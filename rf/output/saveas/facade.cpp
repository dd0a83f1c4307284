/*
 * Completes a request to save a report and hands it to the writer that the instance's save-as
 * types hold for its format. A host's record is first read into an RFSaveAsInfo; rfResolveSaveAs
 * then asks the user for what is missing, and rfSaveReportAs checks that the rows may be written
 * before it runs the writer within rfWriteFile. That function turns a failure or a cancelled run
 * into a negative result with a reason. The functions at the end write report files and PDF
 * documents.
 */
#include "rf/output/saveas/facade.h"

#include "platform/file_error.h"
#include "rf/data/database/retrieve/open_columns.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/engine/report/wait_cursor.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/gen/pages/select_page.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/storage/report_file.h"
#include "runtime/database/statement.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <climits>
#include <cstring>

static constexpr std::u16string_view kNoFile = u"No file was chosen.";

// A text that is refused waits in its item, and no file shall have another value than people see there, nor a code
// where a list has the word.
static bool finishTyping(RFInstance& instance) {
    const RFDataRows dataRows(instance);
    // The && has an order: a typed text that is refused ends the save before any drop-down is
    // looked at.
    return rfAcceptTypedTexts(instance) && rfDropDownsAreRead(instance);
}

bool rfResolveSaveAs(RFInstance& instance, RFSaveAsInfo& info) {
    // The clipboard needs no file, and a known format with a file leaves nothing to ask, so both
    // pass unchanged.
    if (info.format == RF_SAVE_CLIPBOARD || (info.format != RF_SAVE_ASK && !info.file.empty()))
        return true;
    // A quiet instance must not put a question to anyone, so a missing file or type counts as not
    // chosen.
    if (instance.isQuiet)
        return ShrNoteReason(kNoFile), false;
    if (info.format == RF_SAVE_ASK) {
        // The question goes out with text and headings already set, so askSaveAs does not see
        // RF_SAVE_ASK as a format.
        info.format = RF_SAVE_TEXT;
        info.hasHeadings = true;
    }
    const bool isChosen = instance.extensions.files.askSaveAs(instance, info);
    instance.stopIfEnded();
    if (!isChosen)
        ShrNoteReason(kNoFile);
    return isChosen;
}

RFSaveAsInfo RFSaveAsInfo::of(std::u16string_view file, int type, int encoding) {
    // A negative number has its high bits set, so the flag is looked for in positive numbers only.
    const bool hasFields = encoding > 0 && (encoding & RF_WITH_FIELDS);
    RFSaveAsInfo info{.file = std::u16string(file),
                      .hasHeadings = type < 0,
                      .hasFields = hasFields,
                      .encoding = ShrEncoding(hasFields ? encoding & ~RF_WITH_FIELDS : encoding)};
    // The two asking types set the choice and leave the format alone. Other numbers lose their
    // sign, which has already told of headings: -4 becomes format 4 with headings. The lower limit
    // is there because INT_MIN has no positive counterpart; it becomes INT_MAX.
    if (type == RF_SAVE_ASK_COMMON_TYPES || type == RF_SAVE_ASK_DATA_TYPES)
        info.choice = type == RF_SAVE_ASK_COMMON_TYPES ? RFSaveAsChoice::common : RFSaveAsChoice::data;
    else
        info.format = std::abs(std::max(type, -INT_MAX));
    return info;
}

// The pointer leads into the instance's own list of types and is no longer valid than that list.
const RFSaveAsType* rfSaveAsType(const RFInstance& instance, int format) {
    const std::span<const RFSaveAsType> types = instance.extensions.saveAsTypes;
    const auto type = std::ranges::find(types, format, &RFSaveAsType::format);
    return type == types.end() ? nullptr : &*type;
}

// The members are built in the order of their declaration and destroyed in reverse, so the
// consent, which settles the work, is gone before the work is.
RFFileWork::RFFileWork(RFInstance& instance)
    : m_work(instance, RFDataWork::Kind::leavesSource),
      m_consent([&instance] { return RFDataWork::settle(instance); }) {}

int rfWriteFile(std::u16string_view file, const std::function<int()>& write) {
    const ShrReasonScope call;
    const CVFileErrors errors;
    int result = RF_FAILED;
    try {
        result = write();
    } catch (const RFGivenUp&) {
        // Work that is given up deep inside a writer arrives here as an exception and goes on as
        // an ordinary failure.
        result = RF_FAILED;
    }
    // Only a negative result can be called cancelled. A writer that got through keeps its result,
    // even if the work was given up at the last moment.
    if (result < 0 && RFDataWork::isGivenUp())
        return call.explain(ShrDbOutcome::kGivenUpText, ShrFailureKind::cancelled), result;
    // A result of 0 is logged too if the platform noted an error, but only a negative one is
    // explained to the host.
    if (const std::string& why = errors.first(); result <= 0 && !why.empty())
        ShrLog(ShrLogSeverity::error, std::u16string(file) + u": " + ShrFromUtf8(why));
    if (result < 0)
        call.explain(u"The file cannot be written.");
    return result;
}

int rfSaveReportAs(RFRowframe& report, RFSaveAsInfo info) {
    // Comes before the question, so nobody chooses a file for a save that is refused anyway.
    if (report.instance.states.find<RFOpenColumns>()) {
        ShrNoteReason(kRFNoPageYet);
        return RF_FAILED;
    }
    if (!rfResolveSaveAs(report.instance, info))
        return RF_NOT_CHOSEN;
    const RFSaveAsType* type = rfSaveAsType(report.instance, info.format);
    // An unknown number is saved as text. The format in info changes along with the type, as the
    // writer reads it from there.
    if (!type)
        type = rfSaveAsType(report.instance, info.format = RF_SAVE_TEXT);
    const RFCursor cursor(report.instance);
    if (!rfMayWriteRows(report.instance) || !finishTyping(report.instance))
        return RF_FAILED;
    // Has to outlive the call of the writer below, as it covers the whole time in which the file
    // is made.
    const RFFileWork work(report.instance);
    return rfWriteFile(info.file, [&] { return type->save(report, info); });
}

int rfSaveAsRequested(RFRowframe& report, RFSaveAsRequest& request) {
    char16_t file[std::size(RFSaveAsRequest{}.file)]; // the record may lie at any address
    std::memcpy(file, request.file, sizeof(file));
    const size_t length = size_t(std::ranges::find(file, u'\0') - file);
    // No terminator was found within the field, so the end of the name is unknown.
    if (length == std::size(file))
        return RF_FAILED;
    const bool resolvesOnly = request.encoding > 0 && (request.encoding & RF_RESOLVE_ONLY);
    // The flag goes before the number is read as an encoding, and it is gone from the host's
    // record even if the user then chooses nothing.
    if (resolvesOnly)
        request.encoding &= ~RF_RESOLVE_ONLY;
    RFSaveAsInfo info = RFSaveAsInfo::of({file, length}, request.type, request.encoding);
    if (!resolvesOnly)
        return rfSaveReportAs(report, std::move(info));

    if (!rfResolveSaveAs(report.instance, info))
        return RF_NOT_CHOSEN;
    if (info.file.size() >= std::size(file))
        return RF_FAILED; // cut short, it would name another file
    // The terminator is copied as well; the check above has left room for it.
    std::memcpy(request.file, info.file.c_str(), (info.file.size() + 1) * sizeof(char16_t));
    request.type = info.type();
    request.encoding = int(info.encoding);
    return 1;
}

int rfSaveAsReportFile(RFRowframe& report, const RFSaveAsInfo& info) {
    if (!rfKVRSaveReportFile(info.file, report.instance))
        return RF_FAILED;
    const RFDataRows dataRows(report.instance);
    return report.RowCount();
}

int rfSaveAsPdf(RFRowframe& report, const RFSaveAsInfo& info) {
    return rfPdfSaveAs(report.instance, info.file) ? 1 : RF_FAILED;
}

int rfSaveAsPdfBlob(RFRowframe& report, RFSaveAsRequest& request) {
    if (request.type != RF_SAVE_PDF)
        return 0;
    // Cleared before anything can fail, so a failed call leaves no old block in the record.
    request.blob = nullptr;
    request.blob_length = 0;
    if (!finishTyping(report.instance))
        return RF_FAILED;
    const std::vector<std::byte> document = rfPdfSaveToBlob(report.instance);
    // The record holds the length in 32 bits, so a larger document fails instead of getting a
    // wrong length.
    if (document.empty() || document.size() > INT32_MAX)
        return RF_FAILED;
    request.blob = rfNewHostBlock(document);
    request.blob_length = int32_t(document.size());
    return 1;
}
