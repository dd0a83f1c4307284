// The print preview shows the printer's paper on the screen: how large it is there, and where its margins run.
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/geometry.h"
#include "rf/output/print/paper.h"
#include "rf/output/print/printer_choice.h"

#include <algorithm>

namespace {
// Without a printer the paper is a letter sheet on which all can be printed.
CVDeviceMetrics sheetOf(const RFInstance& instance) {
    if (const std::optional<CVPrinterSettings> settings = rfPrinterSettings(instance))
        return CVPrinter(*settings).metrics();
    const RFUnits& units = instance.units;
    const CVSize letter{int(units.screenX * 8.5), units.screenY * 11};
    return {CVDeviceKind::printer, units.screenX, units.screenY, letter, letter};
}

// The rulers beside the paper: 18 pixels at 96 pixels per inch.
int rulerThickness(const RFInstance& instance, int dpi) {
    return instance.rowframe->settings.print.previewHasRulers ? dpi / 4 * 12 / 16 : 0;
}

// The smaller of both directions; 0, which is no zoom, as soon as one of them fits.
int zoomToFit(const RFView& view, int neededWidth, int neededHeight) {
    const auto along = [](int room, int needed) { return room < needed ? room * 100 / needed : 0; };
    return std::min(along(view.width, neededWidth), along(view.height, neededHeight));
}
} // namespace

void RFRowframe::UpdatePrintMetrics() {
    RFView& view = instance.view;
    RFUnits& units = instance.units;
    if (!units.isPreview)
        return;
    view.splitX = 0;
    const CVDeviceMetrics sheet = sheetOf(instance);
    const RFMargins margins = rfDeviceMargins(instance, sheet, false);
    const auto onScreenX = [&](int pixels) { return pixels * units.screenX / sheet.dpiX; };
    const auto onScreenY = [&](int pixels) { return pixels * units.screenY / sheet.dpiY; };
    const int offsetX = onScreenX(sheet.offset.x), offsetY = onScreenY(sheet.offset.y);
    view.paperWidth = std::max(onScreenX(sheet.paper.width), offsetX + onScreenX(sheet.printable.width));
    view.paperHeight = std::max(onScreenY(sheet.paper.height), offsetY + onScreenY(sheet.printable.height));
    const int behindX = view.paperWidth - offsetX - onScreenX(sheet.printable.width);
    const int behindY = view.paperHeight - offsetY - onScreenY(sheet.printable.height);

    const int beside = rulerThickness(instance, units.screenX), above = rulerThickness(instance, units.screenY);
    if (view.fitsPaper) {
        const int zoom = zoomToFit(view, view.paperWidth + 2 * beside, view.paperHeight + 2 * above);
        units.previewZoom = zoom == 0 ? 100 : zoom;
        ++instance.metricsGeneration;
    }
    const auto zoomed = [&](int pixels) { return pixels * units.previewZoom / 100; };
    view.canvasWidth = 2 * beside + zoomed(view.paperWidth);
    view.canvasHeight = 2 * above + zoomed(view.paperHeight);
    view.marginLeft = beside + zoomed(offsetX + onScreenX(margins.left));
    view.marginTop = above + zoomed(offsetY + onScreenY(margins.top));
    view.marginRight = beside + zoomed(behindX + onScreenX(margins.right));
    view.marginBottom = above + zoomed(behindY + onScreenY(margins.bottom));

    instance.pages.pageHeight = view.canvasHeight - view.marginTop - view.marginBottom - rfTotalHeaderHeight(instance) -
                                rfBandHeightInPixels(instance, *footer);
}
