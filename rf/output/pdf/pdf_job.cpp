/*
 * Writes a report as a PDF document, into a file or into memory. A request is first drawn from the
 * report's settings; from it follow the sheets, which must be known before the report is laid out.
 * A print job then paints each sheet into a recorder, and PdfTarget hands the recorded pages to
 * the PDF module. Requests that count as printed take a detour that puts a printer and a file name
 * into the report's print settings while the job runs, because the choice of paper depends on
 * them.
 */
#include "rf/output/pdf/pdf_job.h"

#include "platform/files.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/file_language.h"
#include "rf/output/bands/reading.h"
#include "rf/output/pdf/read_recorder.h"
#include "rf/output/print/printer_choice.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/settings.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <filesystem>
#include <utility>

namespace {
// The sheets of a document, decided before the report is laid out on them.
struct Sheets {
    CVSize trueSize = {}; // in pixels of kFineResolution
    double scale = 1;     // at which the report is painted
    bool isColor = true;

    CVSize size() const { return rfLayoutSize(trueSize); }
};

// Paper comes from the PDF settings or from the print settings, never from a mixture. In the first
// case a positive paperKind decides; otherwise the report's named size does, and if it has none,
// whatever size belongs to that paperKind. Scale and colour then keep their defaults.
Sheets sheetsFor(const RFInstance& instance, const RFNativePdfRequest& request) {
    if (!request.usesPrintSpecification) { // what the PDF settings leave open is as the report has it
        const RFReportPaper own(instance);
        const RFPaperOrientation asked = rfOrientationOf(request.orientation);
        const std::optional<CVSize> named = request.paperKind > 0 ? std::nullopt : own.namedSize();
        return {rfOrientedSize(named.value_or(rfTruePdfPaperSize(request.paperKind)),
                               asked == RFPaperOrientation::printer ? own.orientation : asked)};
    }
    const RFReportPaper paper = rfPaperInFiles(instance);
    // Scale and colour of the printer count only when the request is printed. One that merely uses
    // the print settings takes the size alone.
    return request.isPrinted ? Sheets{paper.trueSize(), paper.scale, paper.isColor} : Sheets{paper.trueSize()};
}

// Every finished sheet goes to the module as a recorded page.
class PdfTarget final : public CVSheetTarget {
public:
    // There are two sets of metrics: the report is laid out on the scaled sheet, while the
    // recorders have the sheet's true size. m_scale is declared before m_metrics because it is
    // needed to compute it.
    PdfTarget(CHalcyraPDFDllManageEx& module, const Sheets& sheets, bool isReadAloud, bool isForBothSides)
        : m_module(module), m_isForBothSides(isForBothSides), m_scale(sheets.scale),
          m_metrics(metricsOf(sheets, rfScaledSheet(sheets.size(), m_scale))),
          m_plain(metricsOf(sheets, sheets.size())) {
        if (isReadAloud)
            m_read.emplace(metricsOf(sheets, sheets.size()));
    }

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override {
        recorder().clear(); // of a sheet that was given up
        if (m_read)
            m_read->beginSheet();
        // Set for every sheet, after the clearing, so that what is laid out on the scaled sheet is
        // painted at the size of the page.
        if (m_scale != 1)
            recorder().scale(m_scale, m_scale);
        return &recorder();
    }
    bool endSheet() override {
        CVRecording page = recorder().take();
        // The elements describe the page just taken, so they leave the recorder together with it.
        if (m_read)
            page.elements = m_read->takeElements();
        ++m_pages;
        return m_module.SavePageEx(std::move(page));
    }
    // The back of the page before stays empty.
    bool beginPaper() override {
        // An odd number of finished pages means that the last one was a front. After 3 pages an
        // empty fourth is saved, and the new paper begins with page 5; after 4 nothing is added.
        const bool isOnBack = m_isForBothSides && m_pages % 2 != 0;
        return !isOnBack || (beginSheet() && endSheet());
    }
    bool finish() override { return m_module.Finish(); }

private:
    static CVDeviceMetrics metricsOf(const Sheets& sheets, CVSize size) {
        return {CVDeviceKind::recording, kPaperResolution, kPaperResolution, size, sheets.isColor};
    }

    // All painting goes through here, so that a document read aloud never leaves marks in the
    // plain recorder.
    CVRecorder& recorder() { return m_read ? *m_read : m_plain; }

    CHalcyraPDFDllManageEx& m_module;
    const bool m_isForBothSides;
    int m_pages = 0;
    const double m_scale;
    const CVDeviceMetrics m_metrics; // that the report is laid out on
    CVRecorder m_plain;
    std::optional<RFReadRecorder> m_read; // records the pages instead, for a document that is read aloud
};

// Users have a section of their own, which goes before what the product that uses the library has set.
std::u16string settingOf(std::u16string_view user, std::u16string_view product) {
    const std::u16string own = ShrProfileGetString(u"PDF Export", user);
    return own.empty() ? ShrProfileGetString(u"cv", product) : own;
}

// What the report's settings ask for. Nothing when a password or a restriction in them was refused.
std::optional<RFNativePdfRequest> requestOf(const RFInstance& instance) {
    const RFPDFExport& settings = *instance.report->output->pdfExport;
    if (!settings.isProtectionSound()) {
        const bool isRestriction = !settings.masterPassword.isRefused && !settings.userPassword.isRefused;
        ShrNoteReason(isRestriction ? u"A PDF file's restrictions were refused. Set them anew, or remove them."
                                    : u"A PDF file's password was refused. Set it anew, or remove it.");
        return {};
    }
    RFNativePdfRequest request;
    // The native method is never printed. Any other is, unless the setting is "1": the user's own
    // if there is one, else the product's.
    request.isPrinted =
        settings.method != RFPdfMethod::native && settingOf(u"Use NativePDF", u"NativePDFValid") != u"1";
    // A printed request always follows the print settings, whatever usesPrintSettings says.
    request.usesPrintSpecification = request.isPrinted || settings.usesPrintSettings == 1;
    request.paperKind = settings.paperSize;
    request.orientation = settings.orientation;
    request.standard = settings.standard;
    request.imageFormat = settings.imageFormat;
    request.author = settings.author.value_or(u"");
    request.subject = settings.subject.value_or(u"");
    request.keywords = settings.keywords.value_or(u"");
    request.masterPassword = settings.masterPassword.text;
    request.userPassword = settings.userPassword.text;
    // Without restrictions the request keeps its default permissions.
    if (settings.restrictions)
        request.permissions = int(rfPdfParseRestrictions(*settings.restrictions).value_or(RFPdfRestrictions()).word());
    // Only the warning comes of this bit here; it stays in the permissions that are passed on.
    if (constexpr int kNoReadingAloud = 1 << 7; request.permissions & kNoReadingAloud)
        ShrLog(ShrLogSeverity::warning, u"noaccessible! has no effect: today's PDF protection always lets screen "
                                        u"readers read. nocopy! forbids taking the text.");
    return request;
}

// ".pdf" stands behind a name whose last part has no ending.
std::u16string fileOf(const RFNativePdfRequest& request) {
    const std::u16string& name = request.fileName;
    if (name.empty())
        return u"temp.pdf";
    const bool hasEnding = name.find(u'.', name.find_last_of(u"/\\") + 1) != name.npos;
    return hasEnding ? name : name + u".pdf";
}

// Why the module refused; the text may have a caption in front.
void showError(RFInstance& instance, const CHalcyraPDFDllManageEx& module) {
    const std::u16string error = module.GetError();
    if (const std::size_t colon = error.find(u':'); colon != error.npos)
        rfShowMessage(instance, std::u16string_view(error).substr(colon + 1));
}

// What the report's settings say while it is printed into a file. The host may ask for them in its events, and
// rfPaperInFiles for the printer whose paper counts.
class FilePrinter {
public:
    // Puts the new values in and keeps the old ones in one step, and the destructor puts them back
    // however the job ends. settings() reads m_instance, which must therefore be declared first.
    // The arguments are taken by value, so the report's own printer name may be passed in.
    FilePrinter(RFInstance& instance, std::u16string printer, std::u16string file)
        : m_instance(instance), m_printer(std::exchange(settings().printerName, std::move(printer))),
          m_file(std::exchange(settings().fileName, std::move(file))) {}
    ~FilePrinter() {
        settings().printerName = m_printer;
        settings().fileName = m_file;
    }

private:
    RFPrintSettings& settings() const { return m_instance.report->settings.print; }

    RFInstance& m_instance;
    const std::u16string m_printer, m_file;
};

// Level a of PDF/A, as in PDF/A-1a, asks for a document with tagged structure. The comparison is
// with the small letter.
bool isReadAloud(int standard) {
    return rfPdfStandardName(standard).ends_with(u'a');
}

// Checks printer and file before it changes any setting, so a refusal leaves the report as it was.
bool printIntoDocument(RFInstance& instance, RFNativePdfRequest& request) {
    const bool usesItsPrinter =
        rfInstanceEvalInteger(instance, kFirstRow, instance.report->output->pdfExport->customPostScript) != 0;
    const RFPrintSettings& print = instance.report->settings.print;
    if (usesItsPrinter && !rfPrinterSettings(instance)) {
        ShrLog(ShrLogSeverity::error, u"distill.customPostScript prints on the report's printer, and there is none.");
        return false;
    }
    const std::u16string file = fileOf(request);
    if (!cvMayWrite(file))
        return false;
    // Has to be a named object that lives until the job has returned: sheetsFor asks for the paper
    // of this printer at the start of the job, and events may ask for the file name throughout.
    const FilePrinter printer(instance, usesItsPrinter ? print.printerName : std::u16string(kOwnPrinter), file);
    return rfRunNativePdfJob(instance, request);
}
} // namespace

// The order is fixed: the sheets are worked out first because Begin needs their size, and the
// target comes after the module, to which it holds a reference, so it is destroyed before it.
bool rfRunNativePdfJob(RFInstance& instance, RFNativePdfRequest& request, RFPrintJob::Painter painter) {
    const Sheets sheets = sheetsFor(instance, request);

    CHalcyraPDFDllManageEx module;
    // Exactly "1" includes the fonts; any other value, or none, leaves them out.
    const bool includesFonts = settingOf(u"Package Custom Fonts", u"NativePDFIncludeCustomFont") == u"1";
    if (!module.Begin(request, fileOf(request), sheets.size(), includesFonts)) {
        showError(instance, module);
        return false;
    }
    module.setPaper(sheets.trueSize);
    module.setDocInfo(request, rfTitleOfFile(instance, request.fileName),
                      settingOf(u"Application property", u"NativePDFAppName"), ShrFromUtf8(rfFileLanguage(instance)));

    constexpr int kOneSide = 1;
    // duplex is 1 for one side, and every greater value counts as both sides.
    PdfTarget target(module, sheets, isReadAloud(request.standard), instance.report->settings.print.duplex > kOneSide);
    RFPrintJob job(instance, target, {}, std::move(painter));
    if (!job.run()) {
        // A report that was ended during the job gets no message, as the module need not have
        // failed.
        if (!instance.hasEnded())
            showError(instance, module);
        return false;
    }
    if (request.keepsInMemory)
        request.bytes = module.takeBuffer();
    // A document in memory without any bytes counts as a failure, so a caller that gets true can
    // rely on the bytes.
    return !request.keepsInMemory || !request.bytes.empty();
}

bool rfPdfSaveAs(RFInstance& instance, std::u16string_view file) {
    std::optional<RFNativePdfRequest> request = requestOf(instance);
    if (!request)
        return false;
    request->fileName = file;
    return request->isPrinted ? printIntoDocument(instance, *request) : rfRunNativePdfJob(instance, *request);
}

bool rfPdfIsReadAloud(const RFInstance& instance) {
    return isReadAloud(instance.report->output->pdfExport->standard);
}

// Prints whatever method the settings name, yet passwords and restrictions are still checked in
// requestOf.
bool rfPdfPrint(RFInstance& instance, std::u16string_view file, std::u16string_view printOf) {
    std::optional<RFNativePdfRequest> request = requestOf(instance);
    if (!request)
        return false;
    request->fileName = file;
    // Both have to be set. requestOf derived the second from the first, and with the first alone
    // sheetsFor could still take the paper of the PDF settings.
    request->isPrinted = request->usesPrintSpecification = true;
    request->printOf = printOf;
    return printIntoDocument(instance, *request);
}

// An empty result stands for every kind of failure.
std::vector<std::byte> rfPdfSaveToBlob(RFInstance& instance) {
    std::optional<RFNativePdfRequest> request = requestOf(instance);
    if (!request)
        return {};
    request->keepsInMemory = true;
    // usesPrintSpecification stays as requestOf found it. A report that would otherwise be printed
    // thus keeps the paper of its print settings, but at scale 1 and in colour.
    request->isPrinted = false; // printers write files
    return rfRunNativePdfJob(instance, *request) ? std::move(request->bytes) : std::vector<std::byte>();
}
