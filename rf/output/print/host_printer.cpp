/*
 * Lets a report print into pixels lent by the host, one sheet after another. Each beginSheet()
 * whitens the sheet and hands out a device, and the matching endSheet() completes the pixels and
 * calls the host. A turned page is painted into a buffer of its own and copied over at the end,
 * and without colour the finished sheet is grayed in place.
 */
#include "rf/output/print/host_printer.h"

#include "rf/output/print/paper.h"
#include "runtime/host_function.h"

#include <algorithm>
#include <span>

namespace {

constexpr int kBytesPerPixel = sizeof(uint32_t);
constexpr uint32_t kWhitePixel = 0xFFFFFFFF;

CVSize sizeOf(const RFHostPrinter& printer) {
    return {printer.sheet.width, printer.sheet.height};
}

CVSize turned(CVSize size) {
    return {size.height, size.width};
}

CVSize smaller(CVSize one, CVSize other) {
    return {std::min(one.width, other.width), std::min(one.height, other.height)};
}

bool fits(CVSize page, CVSize sheet) {
    return smaller(page, sheet) == page;
}

CVDeviceMetrics metricsOf(const RFHostPrinter& printer, CVSize size, const RFHostPage& page) {
    size = rfScaledSheet(size, page.scale);
    CVDeviceMetrics metrics{CVDeviceKind::picture, printer.dots_per_inch, printer.dots_per_inch, size};
    metrics.isColor = page.isColor;
    return metrics;
}

uint32_t grayOf(uint32_t pixel) {
    // Opacity is set to full, whatever the pixel had before.
    return 0xFF000000 | cvGrayed(cvRgb(pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF));
}

} // namespace

bool RFHostSheets::isUsable(const RFHostPrinter& printer) {
    constexpr int kHighestResolution = 9600;
    const RFCanvas& sheet = printer.sheet;
    // Lines may be longer than the width, never shorter, since the width is used to walk through
    // each line.
    return sheet.pixels && sheet.width > 0 && sheet.height > 0 &&
           sheet.bytes_per_line / int(sizeof(*sheet.pixels)) >= sheet.width && printer.end_sheet &&
           printer.dots_per_inch > 0 && printer.dots_per_inch <= kHighestResolution;
}

// The members depend on each other in their declared order. On a sheet of 600 by 800, paper of 800
// by 600 fits only turned and keeps its size; paper that fits neither way is cut to the sheet.
RFHostSheets::RFHostSheets(const RFHostPrinter& printer, const RFHostPage& page)
    : m_printer(printer),
      m_isTurned(page.paper && !fits(*page.paper, sizeOf(printer)) && fits(*page.paper, turned(sizeOf(printer)))),
      m_page(m_isTurned ? *page.paper : smaller(page.paper.value_or(sizeOf(printer)), sizeOf(printer))),
      m_scale(page.scale), m_metrics(metricsOf(printer, m_page, page)) {}

CVDevice* RFHostSheets::beginSheet() {
    const RFCanvas& sheet = m_printer.sheet;
    // The whole sheet is whitened, as the page may cover only a part of it.
    CVPictureDevice whole(sheet.pixels, sizeOf(m_printer), sheet.bytes_per_line, m_metrics.dpiX);
    whole.fillRect(whole.clipBounds(), kWhite);
    if (m_isTurned)
        m_turnedPage.assign(size_t(m_page.width) * size_t(m_page.height), kWhitePixel);
    m_device.emplace(m_isTurned ? m_turnedPage.data() : sheet.pixels, m_page,
                     m_isTurned ? m_page.width * kBytesPerPixel : sheet.bytes_per_line, m_metrics.dpiX,
                     m_metrics.isColor);
    m_device->scale(m_scale, m_scale);
    return &*m_device;
}

bool RFHostSheets::endSheet() {
    // The device goes first, so nothing paints any more while the pixels are copied and grayed.
    m_device.reset();
    const size_t lineLength = size_t(m_printer.sheet.bytes_per_line / kBytesPerPixel);
    for (int y = 0; m_isTurned && y < m_page.height; ++y)
        for (int x = 0; x < m_page.width; ++x)
            m_printer.sheet.pixels[size_t(m_page.width - 1 - x) * lineLength + size_t(y)] =
                m_turnedPage[size_t(y) * size_t(m_page.width) + size_t(x)];
    // Graying covers the sheet's width in each line and leaves the bytes beyond it alone.
    for (int y = 0; !m_metrics.isColor && y < m_printer.sheet.height; ++y)
        for (uint32_t& pixel :
             std::span(m_printer.sheet.pixels + size_t(y) * lineLength, size_t(m_printer.sheet.width)))
            pixel = grayOf(pixel);
    // A negative answer from the host makes the sheet count as failed.
    return ShrHostFunction(m_printer.end_sheet)(m_printer.context) >= 0;
}
