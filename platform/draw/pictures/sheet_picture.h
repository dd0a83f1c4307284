// Shows on a screen what is drawn for a sheet of paper, at any size. Painters see the sheet's own measures, so they
// draw just what they would print; lines too thin for the screen still take a pixel.
#pragma once

#include "platform/draw/painter_device.h"

class CVSheetPicture final : public CVPainterDevice {
public:
    // Only `part` of the paper is drawn, given in pixels of the screen from the paper's corner. The scale is the number
    // of these pixels for one of the sheet.
    CVSheetPicture(const CVDeviceMetrics& sheet, const CVRect& part, double scaleX, double scaleY);
    ~CVSheetPicture() override;

    CVPicture take(); // nothing can be drawn afterwards

    CVRect clipBounds() const override;
    void fillRect(const CVRect& rect, CVColor color, int transparency = 0) override;

private:
    void strokePath(const QPainterPath& path, const QPen& pen) override;

    std::unique_ptr<QImage> m_image;
    double m_screenPixel; // in pixels of the sheet
};
