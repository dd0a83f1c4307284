#include "rf/output/print/printer_choice.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/report/instance.h"
#include "rf/output/print/paper.h"

#include <algorithm>

namespace {
constexpr int kTenthsPerInch = 254; // of a millimetre: sizes "in pixels" of this resolution are in tenths

// Nothing for a code that no paper has.
std::optional<CVSize> paperOfCode(int code, RFPaperOrientation orientation, int dpiX, int dpiY) {
    if (rfIsKnownPaper(code))
        return rfPaperPixelSize(code, orientation, dpiX, dpiY);
    const std::optional<CVSize> paper = cvPaperSize(code, dpiX, dpiY);
    return paper ? std::optional(rfOrientedSize(*paper, orientation)) : std::nullopt;
}

// What the report gives its paper itself; 0 by 0 when it leaves that to others.
CVSize ownPaper(const RFInstance& instance, int dpiX, int dpiY) {
    const CVSize custom = rfCustomPaperSize(instance, dpiX, dpiY);
    if (!rfPrintsOnBand(instance))
        return custom;
    const RFPrintSettings& print = instance.rowframe->settings.print;
    const RFLabelSettings& label = instance.rowframe->settings.label;
    const int64_t units =
        int64_t(label.height + label.rowsSpacing) * label.rows + print.marginTop + std::max(print.marginBottom, 0);
    const int32_t length =
        rfPaperUnits(instance, dpiX, dpiY).toPixelsY(int32_t(std::clamp<int64_t>(units, 0, INT32_MAX)));
    if (length < 1)
        return custom;
    // The band is as wide as a sheet that lies as the report wants it, and as long as its labels.
    const RFPaperOrientation orientation = rfReportOrientation(instance);
    const CVSize sheet = custom.width > 0 ? rfOrientedSize(custom, orientation)
                                          : paperOfCode(print.paperSize, orientation, dpiX, dpiY)
                                                .value_or(rfPaperPixelSize(0, orientation, dpiX, dpiY));
    return {sheet.width, std::min(length, kLongestPaperInInches * dpiY)};
}

// Nothing when the report leaves the size to the printer, or names one that only that printer knows.
std::optional<CVSize> namedPaper(const RFInstance& instance, int dpiX, int dpiY) {
    const int code = instance.rowframe->settings.print.paperSize;
    const RFPaperOrientation orientation = rfReportOrientation(instance);
    // It may be wider than long without lying on its side.
    if (const CVSize own = ownPaper(instance, dpiX, dpiY); own != CVSize())
        return orientation == RFPaperOrientation::landscape && !rfPrintsOnBand(instance)
                   ? rfOrientedSize(own, orientation)
                   : own;
    return paperOfCode(code, orientation, dpiX, dpiY);
}

CVSize paperWithoutPrinter(const RFInstance& instance, int dpiX, int dpiY) {
    return namedPaper(instance, dpiX, dpiY).value_or(rfPaperPixelSize(0, rfReportOrientation(instance), dpiX, dpiY));
}

// Nothing when the report's printer is not installed and no other one may take its place.
std::optional<std::u16string> findPrinter(const RFPrintSettings& print) {
    if (!print.printerName.empty()) {
        if (print.printerName == kOwnPrinter && !print.fileName.empty())
            return print.printerName;
        const std::vector<std::u16string> names = cvPrinterNames();
        if (std::ranges::find(names, print.printerName) != names.end())
            return print.printerName;
        if (!print.mayUseDefaultPrinter)
            return {};
    }
    std::u16string name = cvDefaultPrinterName();
    if (name.empty() && print.fileName.empty()) // a file needs no printer
        return {};
    return name;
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
        const std::u16string name = findPrinter(rfattribute::ownerAs<RFRowframe>(owner)->settings.print).value_or(u"");
        context.answerText(name.empty() ? u"?" : name);
    },
    nullptr};

} // namespace

CVPrinterSettings rfPrinterWishes(const RFInstance& instance) {
    const RFPrintSettings& print = instance.rowframe->settings.print;
    CVPrinterSettings settings;
    settings.printer = print.printerName;
    settings.documentName = print.documentName.empty() ? u"Rowframe" : print.documentName;
    settings.fileName = print.fileName;
    settings.paperCode = print.paperSize < kPaperInReportUnits ? print.paperSize : 0;
    settings.customPaper = ownPaper(instance, kTenthsPerInch, kTenthsPerInch);
    settings.paperSource = print.paperSource;
    settings.isLandscape = rfReportOrientation(instance) == RFPaperOrientation::landscape && !rfPrintsOnBand(instance);
    // Printers repeat page by page, and files not at all.
    settings.copies = print.isCollated || !print.fileName.empty() ? 1 : std::max<int>(print.copies, 1);
    settings.duplex = print.duplex;
    settings.color = print.color;
    settings.quality = print.quality;
    settings.scale = print.scale;
    return settings;
}

std::optional<CVPrinterSettings> rfPrinterSettings(const RFInstance& instance) {
    const std::optional<std::u16string> printer = findPrinter(instance.rowframe->settings.print);
    if (!printer)
        return {};
    CVPrinterSettings settings = rfPrinterWishes(instance);
    settings.printer = *printer;
    constexpr int kLetter = 1; // what there is without a printer, in the preview too
    if (settings.paperCode == 0 && (printer->empty() || *printer == kOwnPrinter))
        settings.paperCode = kLetter;
    return settings;
}

std::span<const RFAttribute> rfPrinterAnswers() {
    static constexpr RFAttribute kAnswers[] = {
        custom(u"printer", kPrinter).unwritten(),
        custom(u"print.printername", kPrinter).unwritten(),
    };
    return kAnswers;
}

CVDeviceMetrics rfPreviewSheet(const RFInstance& instance) {
    if (const std::optional<CVPrinterSettings> settings = rfPrinterSettings(instance))
        return cvPrinterMetrics(*settings);
    const RFUnits& units = instance.units;
    const CVSize paper =
        rfScaledSheet(paperWithoutPrinter(instance, units.screenX, units.screenY), rfPrintScale(instance));
    return {CVDeviceKind::printer, units.screenX, units.screenY, paper, paper};
}

CVSize rfPaperOnSheet(const RFInstance& instance, const CVSize& sheet, int dpi) {
    return namedPaper(instance, dpi, dpi).value_or(rfOrientedSize(sheet, rfReportOrientation(instance)));
}

bool rfPrintsOnBand(const RFInstance& instance) {
    return instance.presentation == RFPresentation::label && !instance.rowframe->settings.label.isSheet;
}

CVSize rfPageSizeForPaper(const RFInstance& instance, int dpiX, int dpiY) {
    if (const std::optional<CVSize> named = namedPaper(instance, dpiX, dpiY))
        return *named;
    const std::vector<std::u16string> printers = cvPrinterNames();
    if (printers.empty())
        return paperWithoutPrinter(instance, dpiX, dpiY);
    const CVPrinterSettings wishes = rfPrinterWishes(instance);
    const bool isInstalled = std::ranges::find(printers, wishes.printer) != printers.end();
    const CVDeviceMetrics sheet = cvPrinterMetrics({.printer = isInstalled ? wishes.printer : printers.front(),
                                                    .paperCode = wishes.paperCode,
                                                    .isLandscape = wishes.isLandscape});
    return {int(double(sheet.paper.width) * dpiX / sheet.dpiX + 0.5),
            int(double(sheet.paper.height) * dpiY / sheet.dpiY + 0.5)};
}
