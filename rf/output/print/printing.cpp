// Printing as hosts ask for it: which printer, how, and what the user sees meanwhile.
#include "platform/dialogs/user.h"
#include "platform/file_error.h"
#include "platform/files.h"
#include "platform/pdf/objects.h"
#include "platform/pdf/prints.h"
#include "platform/printing/print_dialogs.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/print_file.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/output/print/host_printer.h"
#include "rf/output/print/page_ranges.h"
#include "rf/output/print/paper_fit.h"
#include "rf/output/print/print_job.h"
#include "rf/output/print/print_request.h"
#include "rf/output/print/printer_choice.h"
#include "rf/output/print/printing_state.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace {
// The current row, or that in the middle of the window when somebody has scrolled on.
int rowBeforeTheUser(const RFInstance& instance) {
    // Rows 10 to 19 in the window and the current one at 40 give (10 + 19 + 1) / 2 = 15. Rich text
    // keeps the current row wherever the window stands.
    const RFView& view = instance.view;
    const int row = instance.columns->currentRow;
    const bool isSeen = row >= view.firstRow && row <= view.lastRow;
    return isSeen || instance.presentation == RFPresentation::richText ? row : (view.firstRow + view.lastRow + 1) / 2;
}

// The first and the last, from 1: those that are counted together, as of a letter or an invoice. When all are, it is
// those with the rows that are seen, or none of a letter.
std::pair<int, int> pagesBeforeTheUser(int row, std::pair<int, int> seen, const RFInstance& instance,
                                       const RFSheets& sheets, int all) {
    // Sheets count from 0, pages from 1. With 10 sheets where counting starts at 0, 4 and 7, a row
    // on sheet 5 walks back to 4 and on to 7, which gives pages 5 to 7. end is the sheet after the
    // last, so it needs no + 1.
    const int sheet = sheets.sheetOfRow(row);
    int first = sheet, end = sheet + 1;
    while (first > 0 && !sheets.startsCount(first))
        --first;
    while (end < all && !sheets.startsCount(end))
        ++end;
    if (end - first < all)
        return {first + 1, end};
    return instance.presentation == RFPresentation::richText
               ? std::pair(0, 0)
               : std::pair(sheets.sheetOfRow(seen.first) + 1, sheets.sheetOfRow(seen.second) + 1);
}

// None when the user ends the counting, or the host the report.
CVPageCount countPages(RFInstance& instance, const CVPrinterSettings& settings) {
    // The print dialog calls this while it is open, and the report can end in that time.
    if (instance.hasEnded())
        return {};
    try {
        // Both are read before RFPrintingState sets the report up for the printer, since they
        // describe what the window shows.
        const int row = rowBeforeTheUser(instance);
        const std::pair seen(instance.view.firstRow, instance.view.lastRow);
        RFPrintingState state(instance, cvPrinterMetrics(settings));
        const RFSheets sheets(instance);
        CVPageCount count{sheets.countDown()};
        if (count.all > 1)
            std::tie(count.from, count.to) = pagesBeforeTheUser(row, seen, instance, sheets, count.all);
        state.restore();
        return count;
    } catch (const RFGivenUp&) {
        return {};
    } catch (const RFInvalidObjectException&) {
        return {};
    }
}

// The answers go into the report's settings, but the definition does not count as changed by them.
bool askUser(RFInstance& instance) {
    RFPrintSettings& print = instance.report->settings.print;
    CVPrintChoice before;
    before.settings = rfPrinterSettings(instance).value_or(rfPrinterWishes(instance));
    // wishesFor gives 1 for collated copies, but the dialog has to show the number that the report
    // asks for.
    before.settings.copies = std::max<int>(print.copies, 1);
    before.isCollated = print.isCollated;
    before.pageSet = CVPageSet(print.pageRangeInclude);
    before.countPages = [&](const CVPrinterSettings& settings) { return countPages(instance, settings); };

    const std::optional<CVPrintChoice> choice = cvAskHowToPrint(before);
    // Before print is used again: it refers into the report, which can end while the dialog is
    // open.
    instance.stopIfEnded();
    if (!choice)
        return false;
    const CVPrinterSettings& chosen = choice->settings;
    print.printerName = chosen.printer;
    print.fileName = chosen.fileName;
    print.copies = int16_t(std::clamp(chosen.copies, 1, 9999));
    print.isCollated = choice->isCollated;
    // Paper and orientation are written only when the user changed them. The values in before were
    // worked out from the paper and may differ from what the settings say, so copying them back
    // would pin a size that the report left open.
    if (chosen.paperCode != before.settings.paperCode)
        print.paperSize = int16_t(chosen.paperCode);
    print.paperSource = int16_t(chosen.paperSource);
    if (chosen.isLandscape != before.settings.isLandscape)
        print.orientation = chosen.isLandscape ? 1 : 2;
    print.duplex = int16_t(chosen.duplex);
    print.color = int16_t(chosen.color);
    print.pageRange = choice->pages;
    print.pageRangeInclude = int16_t(choice->pageSet);
    return true;
}

// "Preparing page 2 of 5." with a button to stop, as soon as somebody has waited for a moment.
class Progress {
public:
    Progress(RFInstance& instance, const CVPrinterSettings& settings, int copies, bool isShownAtOnce)
        : m_instance(instance), m_isStillMeant(instance.extensions.ask.whatIsSeen(instance)), m_hasCopies(copies > 1),
          m_caption(rfLoadMessage(RFMessage::printingTitle, settings.printer,
                                  settings.fileName.empty() ? settings.printer : settings.fileName)),
          m_from(std::chrono::steady_clock::now() + (isShownAtOnce ? kNoTime : kMoment)) {}

    void show(int page, int pages, int copy) {
        // The dialog comes with the first page that starts after m_from, so a job that is done
        // within a second opens none, unless it was to be shown at once.
        if (std::chrono::steady_clock::now() < m_from)
            return;
        if (!m_dialog)
            m_dialog.emplace(
                m_caption,
                [instance = &m_instance] {
                    // The button can be pressed when the report or its job is gone, so the
                    // instance is looked up before it is touched.
                    if (rfInstanceIsAlive(instance) && instance->printJob)
                        instance->printJob->cancel();
                },
                m_isStillMeant);
        m_dialog->show(m_hasCopies ? rfLoadMessage(RFMessage::preparingPageOfCopy, page, pages, copy)
                                   : rfLoadMessage(RFMessage::preparingPage, page, pages));
    }

private:
    static constexpr std::chrono::milliseconds kNoTime{0}, kMoment{1000};

    RFInstance& m_instance;
    const CVStillMeant m_isStillMeant;
    const bool m_hasCopies;
    const std::u16string m_caption;
    const std::chrono::steady_clock::time_point m_from;
    std::optional<CVProgressDialog> m_dialog;
};

// The result is always false, so that callers can return it straight away. The reason goes to the
// user in a message, or to the log when nobody may be asked.
bool refuse(RFInstance& instance, const std::u16string& reason) {
    if (rfMayAskUser(instance))
        rfShowMessage(instance, reason);
    else
        ShrLog(ShrLogSeverity::error, reason);
    return false;
}

std::u16string missingPrinter(const std::u16string& name) {
    // Trouble with the spooler is told first, then a name that was not found. What remains is a
    // report that names no printer while there is no default one; only then are the installed ones
    // listed.
    if (const std::u16string trouble = cvSpoolerTrouble(); !trouble.empty())
        return u"No printer can be reached: " + trouble;
    if (!name.empty())
        return u"There is no printer \"" + name + u"\".";
    std::u16string names;
    for (const std::u16string& installed : cvPrinterNames())
        names += (names.empty() ? u"" : u", ") + installed;
    return names.empty()
               ? u"There is no printer."
               : u"None of the printers is the usual one, and print.printername names none. There are " + names + u'.';
}

std::u16string titleOf(const CVPrinterSettings& settings) {
    return rfLoadMessage(RFMessage::printingTitle, settings.documentName,
                         settings.fileName.empty() ? settings.printer : settings.fileName);
}

// A user decides whether the job goes nevertheless.
bool mayGoOn(RFInstance& instance, const CVPrinterSettings& settings, const std::u16string& problem) {
    ShrNoteReason(problem);
    const bool isWanted = cvAskYesOrNo(titleOf(settings), problem + u" Print nevertheless?");
    instance.stopIfEnded();
    return isWanted;
}

// Explains a paper size that comes from the labels, as nobody has asked for it.
std::u16string adviceOnLabels(const RFInstance& instance, CVPrinterSettings settings) {
    // Tries the same job without a paper size, on a copy of the settings. If the printer still
    // objects, the strip is not the cause and the advice would mislead.
    settings.paperCode = 0;
    settings.customPaper = {};
    if (!RFReportPaper(instance).isBand || !cvPrinterObjection(settings).empty())
        return {};
    return u" The labels make a strip of that size. With label.sheet=yes they come on whole sheets, with "
           u"print.paper.size=0 they are as wide as the roll in the printer.";
}

// True for the button that does what would help.
std::optional<bool> askWhatHelps(RFInstance& instance, const CVPrinterSettings& settings, const std::u16string& problem,
                                 const std::u16string& help, std::u16string_view otherwise) {
    ShrNoteReason(problem);
    // The button texts go over as one string, split by a newline. Answer 0 becomes no value, 1 is
    // the button that helps, and anything else means the other button.
    const int answer = cvAskBefore(help + u'\n' + std::u16string(otherwise), titleOf(settings), problem);
    instance.stopIfEnded();
    return answer == 0 ? std::nullopt : std::optional(answer == 1);
}

// What the printer cannot do as asked is not printed, unless a user agrees.
bool mayPrintWith(RFInstance& instance, CVPrinterSettings& settings, RFPaperFit& fit) {
    std::u16string objection = cvPrinterObjection(settings);
    const bool mayAsk = rfMayAskUser(instance);
    // Looked at only when somebody can answer: without a user, labels that reach beyond the paper
    // do not stop the job.
    if (mayAsk && objection.empty() && !RFPaperFit::hasRoomForLabels(instance, settings))
        objection = u"The labels reach beyond the paper, so some are cut or missing.";
    if (objection.empty())
        return true;
    // fitLabels tries its change on a copy of the settings. Only a yes takes the copy over; after
    // the other two answers fit puts the report back.
    CVPrinterSettings fitted = settings;
    if (const std::u16string help = mayAsk ? fit.fitLabels(fitted) : std::u16string(); !help.empty()) {
        const std::optional<bool> helps = askWhatHelps(instance, settings, objection, help, u"&Print Nevertheless");
        if (helps == true)
            settings = fitted;
        else
            fit.restore();
        // Printing nevertheless is a value that holds false, so the job goes on; only a cancelled
        // question has no value and stops it.
        return helps.has_value();
    }
    objection += adviceOnLabels(instance, settings);
    if (mayAsk)
        return mayGoOn(instance, settings, objection);
    ShrLog(ShrLogSeverity::error, objection);
    return false;
}

// Asks, or warns in the log, when the printer leaves the edges white: letters that stand there are lost.
bool mayLoseText(RFInstance& instance, const CVPrinterSettings& settings) {
    const std::u16string loss =
        u"The printer \"" + settings.printer +
        u"\" leaves the edges of the paper white. The margins are narrower, so letters there are lost.";
    if (rfMayAskUser(instance))
        return mayGoOn(instance, settings, loss);
    // Unlike an objection in mayPrintWith, this does not stop a job that nobody watches.
    ShrLog(ShrLogSeverity::warning, loss);
    return true;
}

// Tells whether it is the same report, even if it was changed: another one lies elsewhere, or has other objects.
std::u16string identityOf(const RFInstance& instance) {
    // One line for the first library and one for each object with its kind and name. Moving or
    // restyling an object leaves the text alike; adding, removing or renaming one makes it another
    // report.
    std::u16string identity = instance.libraries.empty() ? u"" : instance.libraries.front();
    instance.report->forEachObject(
        [&](const RFGob& object) { identity += u'\n' + ShrIntegerText(int(object.kind)) + object.name; });
    return identity + u'\n';
}

// A host may print over any document that was made here. What a definition names could be somebody's: it replaces
// prints alone, and asks the user before those of another report.
bool mayReplace(RFInstance& instance, const CVPrinterSettings& settings, bool mayAsk) {
    using enum cvpdf::Document;
    const std::u16string& file = settings.fileName;
    // An empty file name counts as missing, so jobs for a printer pass at once. In the test below,
    // print is a value of cvpdf::Document, not the report's settings.
    const cvpdf::Document found = file.empty() ? missing : cvpdf::documentAt(file, settings.printOf);
    if (found == missing || found == print)
        return true;
    // Decides whose file name it is. One from the definition is refused when the document there is
    // of the other kind; any other name passes when the file is new or begins as
    // cvpdf::startOfDocument says.
    const bool isOfDefinition = file == instance.states.of<RFPrintFileOfDefinition>().name;
    if (isOfDefinition ? found == other : !cvIsNewOrBeginsWith(file, cvpdf::startOfDocument()))
        return refuse(instance, u"The report is not printed into " + file + u", which is no earlier print.");
    if (!isOfDefinition || !mayAsk || !cvIsUserPresent())
        return true;
    const std::u16string problem = file + u" is there already, and is no earlier print of this report.";
    ShrNoteReason(problem);
    const bool isWanted = cvAskBefore(u"&Replace It", titleOf(settings), problem) == 1;
    instance.stopIfEnded();
    return isWanted;
}

bool printForHost(RFInstance& instance, const RFHostPrinter& printer) {
    if (!RFHostSheets::isUsable(printer))
        return false;
    const auto& [sheet, dpi, endSheet, context] = printer;
    const RFPrintSettings& print = instance.report->settings.print;
    RFHostPage page;
    // The report's own paper, scale and colour are worked out at the host's resolution only when
    // the settings override the host's; otherwise the page stays as RFHostPage begins.
    if (print.overridesPrintJob) {
        const CVSize whole{sheet.width, sheet.height};
        const RFReportPaper paper(instance, CVDeviceMetrics{CVDeviceKind::picture, dpi, dpi, whole});
        page = {paper.size(dpi, dpi), paper.scale, paper.isColor};
    }
    RFHostSheets sheets(printer, page);
    // targetMakesCopies stays false, so the job paints every copy itself; without mayPrint and
    // showProgress it neither asks nor tells anything.
    return RFPrintJob(instance, sheets, {.copies = print.copies, .isCollated = print.isCollated}).run();
}

bool printOn(RFInstance& instance, CVPrinterSettings settings, bool showsProgressAtOnce, RFPaperFit& fit) {
    // The first round can find the report too wide. When the user chooses to fit it, that round
    // prints nothing, and the function calls itself with scaled settings. What the callbacks refer
    // to lives here until run has returned.
    const RFPrintSettings& print = instance.report->settings.print;
    const CVFileErrors errors;
    std::optional<Progress> progress;
    // Turns false when the user declines in one of the callbacks, so that the end can tell this
    // from a failure and stay silent.
    bool isWanted = true;
    CVPrinter printer(settings, [&] {
        progress.reset();
        return isWanted = mayLoseText(instance, settings);
    });
    RFPrintJob::Options options{
        .copies = print.copies, .isCollated = print.isCollated, .targetMakesCopies = settings.copies > 1};
    if (rfRendererOf(instance).view() && rfMayAskUser(instance)) {
        progress.emplace(instance, settings, options.targetMakesCopies ? 1 : options.copies, showsProgressAtOnce);
        options.showProgress = [&](int page, int pages, int copy) { progress->show(page, pages, copy); };
    }
    int percent = 100;
    options.mayPrint = [&] {
        fit.choosePagesAnew();
        // The second round stops here without a question, which keeps printOn from calling itself
        // over and over.
        if (fit.isScaled() || !rfMayAskUser(instance) || !rfIsWiderThanMeant(instance))
            return true;
        const std::u16string sheets = ShrIntegerText(RFSheets(instance).countAcross());
        const std::optional<bool> fits = askWhatHelps(
            instance, settings, u"The report is wider than the paper: each page takes " + sheets + u" sheets.",
            u"&Fit the Width", u"Print &All Sheets");
        if (fits == true) {
            percent = RFSheets(instance).percentThatFitsAcross();
            // The chosen pages are remembered by their rows while this layout stands, because
            // scaled rows fall on other pages.
            fit.keepChosenRows(RFPaperFit::pagesOfRows(instance));
        }
        // Only the button for all sheets holds false and lets the job go on. Fitting and
        // cancelling both stop it; a percentage below 100 then tells them apart.
        return isWanted = fits == false;
    };
    RFPrintJob job(instance, printer, std::move(options));
    const bool isDone = job.run();
    progress.reset();
    // Comes before the check of isWanted, which is false here although the user does want the
    // report.
    if (percent < 100 && !instance.hasEnded()) {
        fit.scale(percent, settings);
        return printOn(instance, settings, showsProgressAtOnce, fit);
    }
    if (isDone && job.isEmpty() && !instance.hasEnded() && rfMayAskUser(instance)) // others find it in the log
        rfShowMessage(instance, u"Nothing is printed: the report has none of the pages that were asked for.");
    // An empty report counts as printed when nobody asked for certain pages. With pageRange "7"
    // and three pages the result is false.
    if (isDone)
        return !job.isEmpty() || (print.pageRange.empty() && print.pageRangeInclude == 0);
    if (instance.hasEnded() || !isWanted)
        return false;
    // From here on the job has failed: the printer's own reason goes first, then a file error, and
    // with neither it counts as cancelled.
    if (const std::u16string& refusal = printer.refusal(); !refusal.empty())
        return refuse(instance, u"The printer \"" + settings.printer + u"\" did not take the report: " + refusal);
    if (const std::string& error = errors.first(); !error.empty())
        return refuse(instance, u"The report is not printed: " + ShrFromUtf8(error));
    ShrNoteReason(u"The report is not printed: the job was cancelled.");
    return false;
}
} // namespace

bool rfPrintReport(RFRowframe& report, const RFPrintRequest& request) {
    RFInstance& instance = report.instance;
    RFReportSettings& settings = report.settings;
    if (instance.isNestedChild || instance.printJob) {
        ShrNoteReason(instance.printJob ? u"The report is being printed already."
                                        : u"The report is printed with the one that it stands in.");
        return false;
    }
    if (!rfDropDownsAreRead(instance))
        return false;
    if (request.hostPrinter)
        return printForHost(instance, *request.hostPrinter);
    if (request.asksUser && (!cvIsUserPresent() || instance.isDataStore)) {
        ShrLog(ShrLogSeverity::error, u"The report is not printed: nobody is there to answer the dialog.");
        return false;
    }
    cvForgetPrinters();
    constexpr int kAskForOrientation = 3;
    const bool mayAsk = rfRendererOf(instance).view() && !instance.isQuiet;
    // The dialog also comes unasked when the report wants it, has orientation 3, or names no
    // printer while none is found.
    const bool asksFirst = mayAsk && (settings.print.asksFirst || settings.print.orientation == kAskForOrientation ||
                                      (settings.print.printerName.empty() && !rfPrinterSettings(instance)));
    // With nobody there, a question that only the settings want is dropped and the job goes on;
    // one that the request wants was refused above.
    const bool asks = (request.asksUser || asksFirst) && cvIsUserPresent();
    if (asks && !askUser(instance)) {
        ShrNoteReason(u"The dialog was cancelled.");
        return false;
    }
    if (const std::u16string fault = RFPageRanges::faultOf(settings.print.pageRange); !fault.empty())
        return refuse(instance, fault);
    // Looked up again, since the dialog has written its answers into the settings.
    std::optional<CVPrinterSettings> chosen = rfPrinterSettings(instance);
    if (!chosen)
        return refuse(instance, missingPrinter(settings.print.printerName));
    if (!chosen->fileName.empty())
        chosen->printOf = identityOf(instance);
    if (!asks && !mayReplace(instance, *chosen, mayAsk))
        return false;
    // chosen holds its own copy of the name by now; cleared any earlier, the job would go to a
    // printer instead.
    settings.print.fileName.clear(); // good for one job
    const std::u16string doubts = rfMayAskUser(instance) ? rfTakeLetterDoubts(instance) : std::u16string();
    if (!doubts.empty() && !mayGoOn(instance, *chosen, doubts))
        return false;
    if (!chosen->fileName.empty() && rfPdfIsReadAloud(instance))
        return rfPdfPrint(instance, chosen->fileName, chosen->printOf);
    RFPaperFit fit(instance);
    const bool isAccepted = !chosen->fileName.empty() || mayPrintWith(instance, *chosen, fit);
    instance.stopIfEnded();
    const bool isPrinted = isAccepted && printOn(instance, *chosen, request.showsProgress, fit);
    // Only after printOn, whose second round still needs the scaled report.
    fit.restore();
    return isPrinted;
}
