// Printing as hosts ask for it: which printer, how, and what the user sees meanwhile.
#include "platform/dialogs/user.h"
#include "platform/files.h"
#include "platform/print_dialogs.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/messages.h"
#include "rf/output/print/host_printer.h"
#include "rf/output/print/print_job.h"
#include "rf/output/print/print_request.h"
#include "rf/output/print/printer_choice.h"
#include "rf/output/print/printing_state.h"
#include "runtime/log.h"

#include <algorithm>

namespace {
int countPages(RFInstance& instance, const CVPrinterSettings& settings) {
    RFPrintingState state(instance, cvPrinterMetrics(settings), false);
    const int count = RFSheets(instance).countDown();
    state.restore();
    return count;
}

// The answers go into the report's settings, but the definition does not count as changed by them.
bool askUser(RFInstance& instance) {
    RFPrintSettings& print = instance.rowframe->settings.print;
    CVPrintChoice before;
    before.settings = rfPrinterSettings(instance).value_or(rfPrinterWishes(instance));
    before.settings.copies = std::max<int>(print.copies, 1);
    before.isCollated = print.isCollated;
    before.pageSet = CVPageSet(print.pageRangeInclude);
    const RFInstanceGuard guard(instance);
    before.pageCount = countPages(instance, before.settings);
    guard.requireAlive();

    const std::optional<CVPrintChoice> choice = cvAskHowToPrint(before);
    guard.requireAlive();
    if (!choice)
        return false;
    const CVPrinterSettings& chosen = choice->settings;
    print.printerName = chosen.printer;
    print.fileName = chosen.fileName;
    print.copies = int16_t(std::clamp(chosen.copies, 1, 9999));
    print.isCollated = choice->isCollated;
    print.paperSize = int16_t(chosen.customPaper.width > 0 ? print.paperSize : chosen.paperCode);
    if (chosen.isLandscape != before.settings.isLandscape)
        print.orientation = chosen.isLandscape ? 1 : 2;
    print.duplex = int16_t(chosen.duplex);
    print.color = int16_t(chosen.color);
    print.pageRange = choice->pages;
    print.pageRangeInclude = int16_t(choice->pageSet);
    return true;
}

// "Preparing page 2 of 5." with a button to stop.
class Progress {
public:
    Progress(RFInstance& instance, const CVPrinterSettings& settings, int copies)
        : m_hasCopies(copies > 1),
          m_dialog(
              rfLoadMessage(149, settings.printer, settings.fileName.empty() ? settings.printer : settings.fileName),
              [report = &instance] {
                  if (rfInstanceIsAlive(report) && report->printJob)
                      report->printJob->Cancel();
              }) {}

    void show(int page, int pages, int copy) {
        m_dialog.show(m_hasCopies ? rfLoadMessage(164, page, pages, copy) : rfLoadMessage(148, page, pages));
    }

private:
    bool m_hasCopies;
    CVProgressDialog m_dialog;
};

bool refuse(RFInstance& instance, const std::u16string& reason) {
    if (rfMayAskUser(instance))
        rfShowMessage(instance, reason);
    else
        ShrLog(ShrLogSeverity::error, reason);
    return false;
}
} // namespace

bool rfPrintReport(RFRowframe& report, const RFPrintRequest& request) {
    RFInstance& instance = report.instance;
    RFReportSettings& settings = report.settings;
    if (instance.isNestedChild || instance.printJob)
        return false;
    if (request.hostPrinter) {
        if (!RFHostSheets::isUsable(*request.hostPrinter))
            return false;
        const auto& [sheet, dpi, endSheet, context] = *request.hostPrinter;
        RFHostPage page;
        if (settings.print.overridesPrintJob) {
            const CVSize whole{sheet.width, sheet.height};
            const RFReportPaper paper(instance, CVDeviceMetrics{CVDeviceKind::picture, dpi, dpi, whole, whole});
            page = {paper.size(dpi, dpi), paper.scale, paper.isColor};
        }
        RFHostSheets sheets(*request.hostPrinter, page);
        return RFPrintJob(instance, sheets, {.copies = settings.print.copies}).run();
    }

    if (request.asksUser && !cvIsUserPresent()) {
        ShrLog(ShrLogSeverity::error, u"The report is not printed: nobody is there to answer the dialog.");
        return false;
    }
    constexpr int kAskForOrientation = 3;
    const bool mayAsk = rfRendererOf(instance).view() && !instance.isQuiet;
    const bool asksFirst = mayAsk && (settings.print.asksFirst || settings.print.orientation == kAskForOrientation);
    const bool asks = (request.asksUser || asksFirst) && cvIsUserPresent();
    if (asks && !askUser(instance))
        return false;
    const std::optional<CVPrinterSettings> chosen = rfPrinterSettings(instance);
    if (!chosen) {
        const std::u16string& name = settings.print.printerName;
        return refuse(instance, u"There is no printer" + (name.empty() ? u"" : u" \"" + name + u'"') + u'.');
    }
    if (const std::u16string& file = chosen->fileName; !asks && !cvIsNewOrBeginsWith(file, "%PDF-")) {
        return refuse(instance, u"The report is not printed into " + file + u", which is no PDF file.");
    }
    settings.print.fileName.clear(); // good for one job

    CVPrinter printer(*chosen);
    RFPrintJob::Options options{.copies = settings.print.copies, .targetMakesCopies = chosen->copies > 1};
    std::optional<Progress> progress;
    if (request.showsProgress && mayAsk) {
        progress.emplace(instance, *chosen, options.targetMakesCopies ? 1 : options.copies);
        options.showProgress = [&](int page, int pages, int copy) { progress->show(page, pages, copy); };
    }
    return RFPrintJob(instance, printer, std::move(options)).run();
}
