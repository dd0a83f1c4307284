/*
 * Works out from a report's print settings which printer takes it, on what paper and with which
 * options, and passes that on as one CVPrinterSettings. findPrinter settles the name first,
 * because the paper of labels depends on the printer; wishesFor then fills in the rest from the
 * settings and the paper. rfPrinterWishes leaves out the search and keeps the name as it was
 * given. The preview and the paper for files fall back on the report's own paper when there is no
 * printer to ask.
 */
#include "rf/output/print/printer_choice.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/region.h"

#include <algorithm>

namespace {
constexpr int kTenthsPerInch = 254; // of a millimetre: sizes "in pixels" of this resolution are in tenths

// Nothing when the report's printer is not installed and no other one may take its place.
std::optional<std::u16string> findPrinter(const RFPrintSettings& print) {
    if (!print.printerName.empty()) {
        // The own printer is taken unchecked only with a file name; without one it has to be among
        // the installed printers like any other.
        if (print.printerName == kOwnPrinter && !print.fileName.empty())
            return print.printerName;
        const std::vector<std::u16string> names = cvPrinterNames();
        if (std::ranges::find(names, print.printerName) != names.end())
            return print.printerName;
        if (!print.mayUseDefaultPrinter)
            return {};
    }
    std::u16string name = cvDefaultPrinterName();
    // With a file name the result may be an empty string, which is not the same as no value:
    // callers go on with it.
    if (name.empty() && print.fileName.empty()) // a file needs no printer
        return {};
    return name;
}

// A roll says itself how wide the labels on it can be.
RFReportPaper paperOn(const std::u16string& printer, const RFInstance& instance) {
    const RFReportPaper paper(instance);
    // Only labels on a named printer need its metrics. The first paper is still wanted for them,
    // as its driver code says which sheet to ask about.
    if (instance.presentation != RFPresentation::label || printer.empty() || printer == kOwnPrinter)
        return paper;
    return RFReportPaper(instance, cvPrinterMetrics({.printer = printer, .paperCode = paper.driverCode}));
}

CVPrinterSettings wishesFor(const RFReportPaper& paper, const RFInstance& instance) {
    const RFPrintSettings& print = instance.report->settings.print;
    CVPrinterSettings settings;
    settings.printer = print.printerName;
    settings.documentName = print.documentName.empty() ? u"Rowframe" : print.documentName;
    settings.fileName = print.fileName;
    settings.paperCode = paper.driverCode;
    settings.customPaper = paper.ownSize(kTenthsPerInch, kTenthsPerInch);
    settings.paperSource = print.paperSource;
    // Three copies that are not collated give 3 here, and printOn then has each page painted once;
    // three collated ones give 1, and the job repeats the pages itself.
    settings.isLandscape = paper.liesOnItsSide();
    // A printer repeats each page, so collated copies are printed one after the other. A file has one copy.
    settings.copies = print.isCollated || !print.fileName.empty() ? 1 : std::max<int>(print.copies, 1);
    settings.duplex = print.duplex;
    settings.color = print.color;
    settings.quality = print.quality;
    settings.scale = print.scale;
    return settings;
}

// The name itself is one of the report's settings.
constexpr RFAttributeCodec kPrinter = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* owner) {
        RFRowframe& report = *rfattribute::ownerAs<RFRowframe>(owner);
        const auto [setting, member] = report.attributes().memberOf(report, attribute.name);
        const bool isSet = setting->codec->parse(context, *setting, member);
        report.UpdatePrintMetrics();
        return isSet;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        // No printer and one without a name are both answered with a question mark.
        const std::u16string name = findPrinter(rfattribute::ownerAs<RFRowframe>(owner)->settings.print).value_or(u"");
        context.answerText(name.empty() ? u"?" : name);
    },
    nullptr};

} // namespace

CVPrinterSettings rfPrinterWishes(const RFInstance& instance) {
    return wishesFor(RFReportPaper(instance), instance);
}

std::optional<CVPrinterSettings> rfPrinterSettings(const RFInstance& instance) {
    const std::optional<std::u16string> printer = findPrinter(instance.report->settings.print);
    if (!printer)
        return {};
    CVPrinterSettings settings = wishesFor(paperOn(*printer, instance), instance);
    // wishesFor has put in the name from the settings, which may be that of a missing printer
    // whose place the default one takes.
    settings.printer = *printer;
    if (settings.paperCode == 0 && (printer->empty() || *printer == kOwnPrinter)) // no printer tells its paper
        settings.paperCode = ShrUserPaper();
    return settings;
}

std::span<const RFAttribute> rfPrinterAnswers() {
    // Static, because the span that is returned points into it.
    static constexpr RFAttribute kAnswers[] = {
        custom(u"printer", kPrinter).unwritten(),
        custom(u"print.printername", kPrinter).unwritten(),
    };
    return kAnswers;
}

CVDeviceMetrics rfPreviewSheet(const RFInstance& instance) {
    if (const std::optional<CVPrinterSettings> settings = rfPrinterSettings(instance))
        return cvPrinterMetrics(*settings);
    const RFReportPaper paper(instance);
    const CVSize sheet = rfScaledSheet(paper.layoutSize(), paper.scale);
    return {CVDeviceKind::printer, kPaperResolution, kPaperResolution, sheet};
}

RFReportPaper rfPaperInFiles(const RFInstance& instance) {
    const RFReportPaper paper(instance);
    // Installed printers are listed only when the report leaves the size open, so an empty list
    // stands for both cases in which its own paper is the answer.
    const std::vector<std::u16string> printers =
        paper.leavesSizeOpen() ? cvPrinterNames() : std::vector<std::u16string>();
    if (printers.empty())
        return paper;
    const std::u16string& own = instance.report->settings.print.printerName;
    const bool isInstalled = std::ranges::find(printers, own) != printers.end();
    return RFReportPaper(instance, cvPrinterMetrics({.printer = isInstalled ? own : printers.front(),
                                                     .paperCode = paper.driverCode,
                                                     .isLandscape = paper.liesOnItsSide()}));
}
