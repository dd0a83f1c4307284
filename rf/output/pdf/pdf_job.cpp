#include "rf/output/pdf/pdf_job.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/common/messages.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/output/print/paper.h"
#include "rf/output/print/printer_choice.h"
#include "runtime/log.h"
#include "runtime/settings.h"

namespace {
CVSize pageSize(const RFInstance& instance, const RFNativePdfRequest& request, int dpiX, int dpiY) {
    if (request.usesPrintSpecification)
        return rfPageSizeForPaper(instance, dpiX, dpiY);
    RFPaperOrientation orientation = rfReportOrientation(instance);
    if (request.orientation == 1)
        orientation = RFPaperOrientation::landscape;
    else if (request.orientation == 2)
        orientation = RFPaperOrientation::portrait;
    return rfOrientedSize(rfPdfPaperPixelSize(request.paperKind, dpiX, dpiY), orientation);
}

// The sheet that these pixels stand for, in hundredths of a point.
CVSize trueSize(const RFInstance& instance, const RFNativePdfRequest& request, CVSize page) {
    const int code = instance.rowframe->settings.print.paperSize;
    const CVSize sheet = !request.usesPrintSpecification ? rfTruePdfPaperSize(request.paperKind)
                         : rfIsKnownPaper(code)          ? rfTruePaperSize(code)
                                                : rfPageSizeForPaper(instance, kFineResolution, kFineResolution);
    return rfOrientedSize(sheet,
                          page.width > page.height ? RFPaperOrientation::landscape : RFPaperOrientation::portrait);
}

// Users have a section of their own, which goes before what the product that uses the library has set.
std::u16string settingOf(std::u16string_view user, std::u16string_view product) {
    const std::u16string own = ShrProfileGetString(u"PDF Export", user);
    return own.empty() ? ShrProfileGetString(u"cv", product) : own;
}

bool fillNativeRequest(const RFInstance& instance, RFNativePdfRequest& request) {
    const RFPDFExport& settings = *instance.rowframe->output->pdfExport;
    if (!settings.isProtectionSound())
        return false;
    // What is distilled has been printed, on the report's paper.
    const bool isDistilled =
        settings.method != RFPdfMethod::native && settingOf(u"Use NativePDF", u"NativePDFValid") != u"1";
    request.usesPrintSpecification = isDistilled || settings.usesPrintSettings == 1;
    request.paperKind = settings.paperSize;
    request.orientation = settings.orientation;
    request.standard = settings.standard;
    request.imageFormat = settings.imageFormat;
    request.author = settings.author.value_or(u"");
    request.subject = settings.subject.value_or(u"");
    request.keywords = settings.keywords.value_or(u"");
    request.masterPassword = settings.masterPassword.text;
    request.userPassword = settings.userPassword.text;
    if (settings.restrictions)
        request.permissions = int(rfPdfParseRestrictions(*settings.restrictions).value_or(RFPdfRestrictions()).word());
    if (constexpr int kNoReadingAloud = 1 << 7; request.permissions & kNoReadingAloud)
        ShrLog(ShrLogSeverity::warning, u"noaccessible! has no effect: today's PDF protection always lets screen "
                                        u"readers read. nocopy! forbids taking the text.");
    return true;
}
} // namespace

RFPdfTarget::RFPdfTarget(CHalcyraPDFDllManageEx& module, CVSize page, int dpi)
    : m_module(module), m_recorder({CVDeviceKind::recording, dpi, dpi, page, page}) {}

CVDevice* RFPdfTarget::beginSheet() {
    m_recorder.take();
    return &m_recorder;
}

std::u16string rfEnsurePdfExtension(std::u16string_view name) {
    std::u16string file(name);
    const std::size_t folder = name.find_last_of(u"/\\");
    const std::u16string_view last = folder == name.npos ? name : name.substr(folder + 1);
    if (!name.empty() && last.find(u'.') == last.npos)
        file += u".pdf";
    return file;
}

namespace {
// Why the module refused; the text may have a caption in front.
void showError(RFInstance& instance, const CHalcyraPDFDllManageEx& module) {
    const std::u16string error = module.GetError();
    if (const std::size_t colon = error.find(u':'); colon != error.npos)
        rfShowMessage(instance, std::u16string_view(error).substr(colon + 1));
}
} // namespace

bool rfRunNativePdfJob(RFInstance& instance, RFNativePdfRequest& request, RFPrintJob::Painter painter) {
    // Measured on the screen: lines break where the window shows it.
    const int dpi = instance.units.screenX;
    const CVSize page = pageSize(instance, request, dpi, instance.units.screenY);
    const std::u16string file = rfEnsurePdfExtension(request.fileName.empty() ? u"temp.pdf" : request.fileName);

    CHalcyraPDFDllManageEx module;
    const bool includesFonts = settingOf(u"Package Custom Fonts", u"NativePDFIncludeCustomFont") == u"1";
    if (!module.Begin(request, file, page, includesFonts)) {
        showError(instance, module);
        return false;
    }
    module.SetPaper(trueSize(instance, request, page));
    module.SetDocInfo(request, instance.rowframe->settings.print.documentName,
                      settingOf(u"Application property", u"NativePDFAppName"));

    RFPdfTarget target(module, page, dpi);
    RFPrintJob job(instance, target, {.keepsBorder = true}, std::move(painter));
    const RFInstanceGuard guard(instance);
    if (!job.run()) {
        if (guard.isAlive())
            showError(instance, module);
        return false;
    }
    if (request.keepsInMemory)
        request.bytes = module.TakeBuffer();
    return !request.keepsInMemory || !request.bytes.empty();
}

bool rfPdfSaveAs(RFInstance& instance, std::u16string_view file) {
    RFNativePdfRequest request;
    request.fileName = file;
    return fillNativeRequest(instance, request) && rfRunNativePdfJob(instance, request);
}

std::vector<std::byte> rfPdfSaveToBlob(RFInstance& instance) {
    RFNativePdfRequest request;
    request.keepsInMemory = true;
    if (!fillNativeRequest(instance, request) || !rfRunNativePdfJob(instance, request))
        return {};
    return std::move(request.bytes);
}
