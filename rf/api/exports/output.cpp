// Exported functions: reports on paper, as PDF and as pictures.
#include "platform/desktop/application.h"
#include "rf/api/entry.h"
#include "rf/engine/definition/faulty_expressions.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/report/messages.h"
#include "rf/output/print/picture_pages.h"
#include "rf/output/print/print_job.h"
#include "rf/output/print/print_request.h"
#include "rf/output/saveas/facade.h"

// Saves the report of a window as PDF or pictures, prints a report, and tells where bands or
// columns do not fit its pages. Most calls reach their report through rfWithWindow or
// rfWithReport, which also supply the result when there is none. The two abort functions need no
// report: they find the current job through RFPrintJob::running() and cancel it there. A PDF
// without a file name is saved as temp.pdf.
int32_t rfSavePdf(RFWindow window, const char16_t* file) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        return rfSaveReportAs(report, {file && *file ? file : u"temp.pdf", RF_SAVE_PDF});
    });
}

// Returns the number that rfSaveAsPictures reports, or RF_FAILED when it gives none. Unlike
// rfSavePdf, it has no default name, since the ending of the file matters.
int32_t rfSavePictures(RFWindow window, const char16_t* file, int32_t dotsPerInch) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (!file || !*file)
            return rfRefuse(RF_UNKNOWN, u"No file is named.");
        const ShrReasonScope call;
        const std::optional<int> pages = rfSaveAsPictures(report, file, dotsPerInch);
        if (!pages)
            call.explain(
                u"No picture can be written: the file needs an ending such as .png, and the pages a fitting size.");
        return pages.value_or(RF_FAILED);
    });
}

// Returns 0 after printing. The host's printer is passed on as given, and may be null.
int64_t rfPrintObject(RFInstance* instance, int32_t showsProgress, const RFHostPrinter* printer) {
    return rfWithReport<int64_t>(instance, RF_FAILED, [&](RFRowframe& report) -> int {
        const ShrReasonScope call;
        if (report.Print({.showsProgress = showsProgress != 0, .hostPrinter = printer}))
            return 0;
        call.explain(u"Nothing was printed.");
        return RF_FAILED;
    });
}

char16_t* rfGetExceedPageMessage(RFWindow window, void*, void*) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& report) {
        // bandsExceedPage belongs to the layout, so a stale layout would give a stale answer.
        rfWindowGetRowframeCtrl(window)->bringUpToDate();
        return rfLayoutOf(report.instance).bandsExceedPage ? rfNewHostText(rfLoadMessage(RFMessage::bandsExceedPage))
                                                           : nullptr;
    });
}

char16_t* rfGetGapsOnPages(RFWindow window) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& report) {
        const std::u16string gaps = rfGapsOnPages(report.instance);
        // Null stands for no gaps as well as for a window without a report.
        return gaps.empty() ? nullptr : rfNewHostText(gaps);
    });
}

// Returns 0 to stop printing and 1 to go on.
int32_t rfPrtAbortProc(void*, int32_t) {
    const RFExportedCall call;
    const bool goesOn = cvProcessMessages();
    // Looked up after the messages are processed, because one of them may cancel the job, for
    // example through rfPrtAbortDlg.
    RFPrintJob* job = RFPrintJob::running();
    if (job && !goesOn)
        job->cancel();
    // Without a running job, the messages alone decide.
    return goesOn && !(job && job->isCancelled());
}

int64_t rfPrtAbortDlg(RFWindow, uint32_t message, int64_t, int64_t) {
    const RFExportedCall call;
    constexpr uint32_t kDialogOpens = 272, kButtonPressed = 273;
    // The button is not looked at: any press cancels the running job.
    if (RFPrintJob* job = RFPrintJob::running(); job && message == kButtonPressed)
        job->cancel();
    return message == kDialogOpens || message == kButtonPressed;
}
