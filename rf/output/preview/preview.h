// The print preview. While it is on, the report is laid out for the printer's sheet just as a print job would do it,
// and `instance.view` is that sheet; the window shows a zoomed picture of it on a canvas. For scrolling, the canvases
// of all sheets lie in one stack, those of a wide page one below the other.
#pragma once

#include "platform/printing/printers.h"
#include "platform/windows/scrolling.h"
#include "rf/engine/report/above/printing.h"
#include "rf/output/preview/canvas.h"
#include "rf/output/print/sheets.h"

#include <optional>

class RFPreview final : public RFPreviewMode {
public:
    explicit RFPreview(RFInstance& instance) : m_instance(instance), m_sheets(instance) {}

    void followSettings() override;
    void settle() override;
    void bringUpToDate() override;
    void setWindowSize(CVSize size) override;

    const RFPreviewCanvas& canvas() const { return m_canvas; }
    CVSize windowSize() const { return m_window; }

    // preview_page.cpp
    void PaintPreviewPage(CVDevice& device, const CVRegion& update);
    CVPoint toSheet(CVPoint inWindow) const;

    // Sheets by their place in the stack, from 0. Turning keeps the part of the canvas that is seen.
    int sheet() const { return m_down * m_sheets.countAcross() + m_across; }
    int sheetCount() const;
    void turnTo(int sheet);
    // Sheets are laid out when they are needed: these go on until the sheet, or that of the row, is whole, or the last
    // one. False when that takes long and the user gives it up.
    bool layOutSheet(int sheet);
    bool layOutRow(int row);

    // Pixels of the screen: x in the canvas, y in the stack. The window never shows two sheets at once.
    CVPoint position() const;
    CVPoint lastPosition() const;
    int32_t sheetTop() const;
    CVScrollRange range(CVBar bar) const;
    void scrollAcrossTo(int32_t x);
    void scrollDownTo(int32_t y);
    // Down or up. At the edge of the canvas it stops first; from there it goes on to the next sheet.
    void scrollBy(int32_t distance);
    bool isAtEdge(bool isDown) const { return m_offset.y == (isDown ? lastOffset().y : 0); }
    // While the user drags the thumb, a note tells the page.
    void showPageNumber(bool isShown) { m_showsPageNumber = isShown; }

    // Positions as hosts see them, in report units.
    CVPoint toUnits(CVPoint pixels) const;
    CVPoint fromUnits(CVPoint units) const;

private:
    void measure();
    void placeCanvas();
    void leave();
    void followView();
    template <typename IsThere>
    bool layOutUntil(IsThere isThere);
    CVPoint lastOffset() const;
    RFUnits screenUnits() const;
    void paintSheet(CVDevice& device, const CVRect& part);
    void paintPageNumber(CVDevice& device) const;

    RFInstance& m_instance;
    RFSheets m_sheets;
    bool m_isOn = false;
    std::optional<CVPrinterSettings> m_wishes; // the sheet was measured for these: asking the printer takes long
    CVDeviceMetrics m_sheet;
    RFPreviewCanvas m_canvas;
    CVSize m_window;
    CVPoint m_offset; // of the window in the canvas
    int m_down = 0, m_across = 0;
    int32_t m_top = 0; // of that sheet on the strip of rows
    bool m_showsPageNumber = false;
};

// A point of the window as one of the report's view. In print preview that is the sheet, narrowed to the newspaper
// column under the point while this lives.
class RFViewPoint {
public:
    RFViewPoint(RFInstance& instance, CVPoint inWindow);
    CVPoint point() const { return m_point; }
    // From a place of the view to the point, in pixels of the window.
    CVPoint distanceFrom(CVPoint inView) const;

private:
    const RFPreview* const m_preview;
    const CVPoint m_point;
    std::optional<RFSheets::Column> m_column;
};

// None unless the report is in print preview.
RFPreview* rfPreviewOf(const RFInstance& instance);
