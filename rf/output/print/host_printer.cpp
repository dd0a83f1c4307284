#include "rf/output/print/host_printer.h"

bool RFHostSheets::isUsable(const RFHostPrinter& printer) {
    constexpr int kHighestResolution = 9600;
    const RFCanvas& sheet = printer.sheet;
    return sheet.pixels && sheet.width > 0 && sheet.height > 0 &&
           sheet.bytes_per_line / int(sizeof(*sheet.pixels)) >= sheet.width && printer.end_sheet &&
           printer.dots_per_inch > 0 && printer.dots_per_inch <= kHighestResolution;
}

RFHostSheets::RFHostSheets(const RFHostPrinter& printer)
    : m_printer(printer), m_metrics{CVDeviceKind::picture,
                                    printer.dots_per_inch,
                                    printer.dots_per_inch,
                                    {printer.sheet.width, printer.sheet.height},
                                    {printer.sheet.width, printer.sheet.height}} {}

CVDevice* RFHostSheets::beginSheet() {
    m_device.emplace(m_printer.sheet.pixels, m_metrics.paper, m_printer.sheet.bytes_per_line, m_metrics.dpiX);
    m_device->fillRect(m_device->clipBounds(), kWhite);
    return &*m_device;
}

bool RFHostSheets::endSheet() {
    m_device.reset();
    return m_printer.end_sheet(m_printer.context) >= 0;
}
