#include "rf/output/print/printer_choice.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/output/print/paper.h"

#include <algorithm>

namespace {
constexpr int kPaperInReportUnits = 255, kPaperInMillimetres = 256;
constexpr int kTenthsPerInch = 254; // of a millimetre: sizes "in pixels" of this resolution are in tenths

int tenthsX(RFUnits units, int32_t length) {
    units = {.kind = units.kind, .screenX = units.screenX, .printerX = kTenthsPerInch, .isPrinting = true};
    return units.toPixelsX(length);
}

int tenthsY(RFUnits units, int32_t length) {
    units = {.kind = units.kind, .screenY = units.screenY, .printerY = kTenthsPerInch, .isPrinting = true};
    return units.toPixelsY(length);
}

// Labels on an endless band take a sheet as long as their rows.
CVSize customPaper(const RFInstance& instance) {
    const RFPrintSettings& print = instance.rowframe->settings.print;
    const RFLabelSettings& label = instance.rowframe->settings.label;
    if (instance.presentation == RFPresentation::label && !label.isSheet) {
        const int32_t length =
            (label.height + label.rowsSpacing) * label.rows + print.marginTop + std::max(print.marginBottom, 0);
        const CVSize sheet =
            rfPaperPixelSize(print.paperSize, RFPaperOrientation::portrait, kTenthsPerInch, kTenthsPerInch);
        return {sheet.width, tenthsY(instance.units, length)};
    }
    if (print.paperSize == kPaperInMillimetres)
        return {print.customPageWidth * 10, print.customPageLength * 10};
    if (print.paperSize == kPaperInReportUnits)
        return {tenthsX(instance.units, print.customPageWidth), tenthsY(instance.units, print.customPageLength)};
    return {};
}

// Nothing when the report's printer is not installed and no other one may take its place.
std::optional<std::u16string> findPrinter(const RFPrintSettings& print) {
    if (!print.printerName.empty()) {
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

} // namespace

std::optional<CVPrinterSettings> rfPrinterSettings(const RFInstance& instance) {
    const RFPrintSettings& print = instance.rowframe->settings.print;
    const std::optional<std::u16string> printer = findPrinter(print);
    if (!printer)
        return {};
    CVPrinterSettings settings;
    settings.printer = *printer;
    settings.documentName = print.documentName.empty() ? u"Rowframe" : print.documentName;
    settings.fileName = print.fileName;
    settings.paperCode = print.paperSize < kPaperInReportUnits ? print.paperSize : 0;
    settings.customPaper = customPaper(instance);
    settings.isLandscape = rfReportOrientation(instance) == RFPaperOrientation::landscape;
    settings.copies = print.isCollated ? 1 : std::max<int>(print.copies, 1);
    settings.duplex = print.duplex;
    settings.color = print.color;
    settings.quality = print.quality;
    settings.scale = print.scale;
    return settings;
}
