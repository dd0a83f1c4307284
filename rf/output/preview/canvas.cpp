/*
 * Computes where the zoomed paper, its rulers and its margins lie on the canvas, and which zoom
 * fits a window. Lengths on the sheet become screen pixels by the ratio of the two resolutions,
 * then by the zoom; the rulers keep their thickness at any zoom.
 */
#include "rf/output/preview/canvas.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>
#include <cmath>

namespace {
// 18 pixels at 96 pixels per inch.
CVSize rulerThickness(const RFInstance& instance) {
    if (!instance.report->settings.print.previewHasRulers || instance.hasNoMargins)
        return {};
    return {instance.units.screenX / 4 * 12 / 16, instance.units.screenY / 4 * 12 / 16};
}

CVSize paperOnScreen(const RFUnits& units, const CVDeviceMetrics& sheet) {
    // Multiplying in 64 bits keeps large sheets from overflowing: 5100 dots at 600 per inch become
    // 5100 * 96 / 600 = 816 pixels.
    return {std::max(1, int(int64_t(sheet.size.width) * units.screenX / sheet.dpiX)),
            std::max(1, int(int64_t(sheet.size.height) * units.screenY / sheet.dpiY))};
}
} // namespace

RFPreviewCanvas::RFPreviewCanvas(const RFInstance& instance, const CVDeviceMetrics& sheet)
    : rulers(rulerThickness(instance)), fullPaper(paperOnScreen(instance.units, sheet)),
      zoom(std::max(1, instance.report->settings.print.previewZoom)),
      scaleX(zoom / 100. * instance.units.screenX / sheet.dpiX),
      scaleY(zoom / 100. * instance.units.screenY / sheet.dpiY) {
    const auto zoomed = [&](int pixels) { return std::max(1, int(int64_t(pixels) * zoom / 100)); };
    paper = CVRect::at(rulers.width, rulers.height, zoomed(fullPaper.width), zoomed(fullPaper.height));
    size = {paper.right + rulers.width, paper.bottom + rulers.height};

    const RFView& view = instance.view;
    const auto x = [&](int onSheet) { return paper.left + int(std::lround(onSheet * scaleX)); };
    const auto y = [&](int onSheet) { return paper.top + int(std::lround(onSheet * scaleY)); };
    // The view's width serves as the right edge, counted from the sheet's left, while its height
    // counts from the top margin.
    margins = CVRect{x(view.marginLeft), y(view.marginTop), x(view.width), y(view.marginTop + view.height)}.intersected(
        paper);
}

int rfZoomToFit(const RFInstance& instance, const CVDeviceMetrics& sheet, CVSize window) {
    const CVSize paper = paperOnScreen(instance.units, sheet), rulers = rulerThickness(instance);
    // A direction that fits gives 0, which wins the minimum and leads to 100. Without rulers,
    // paper of 816 by 1056 in a window of 408 by 792 gives min(50, 75) = 50.
    const auto along = [](int room, int needed) { return room < needed ? room * 100 / needed : 0; };
    const int zoom = std::min(along(window.width, paper.width + 2 * rulers.width),
                              along(window.height, paper.height + 2 * rulers.height));
    return zoom > 0 ? zoom : 100;
}
