// Strokes of a pen, and the form in which a blob holds them (docs/hosted.md). Lengths are hundredths of a millimetre
// from the corner of the picture.
#pragma once

#include "platform/draw/device.h"

#include <optional>
#include <string>
#include <vector>

inline constexpr int kInkUnitsPerInch = 2540;

struct RFInkPoint {
    static constexpr uint16_t kUsualPressure = 512, kFullPressure = 1024;
    int32_t x = 0, y = 0;
    uint16_t pressure = kUsualPressure; // with the usual pressure, a line is as wide as the pen
};

struct RFInkPen {
    CVColor color = kBlack;
    uint16_t width = 53, height = 53; // the height is used only for a rectangular tip
    uint8_t isRectangular = 0;
    uint8_t transparency = 0; // up to 255
    uint8_t isSmooth = 0;
};

struct RFInkStroke {
    RFInkPen pen;
    std::vector<RFInkPoint> points;
};

struct RFInk {
    std::vector<RFInkStroke> strokes;

    // Nothing for damaged bytes or another format. An empty blob has no strokes.
    static std::optional<RFInk> read(std::string_view bytes);
    std::string bytes() const;

    // Erases the whole strokes that touch the eraser, or only the touched parts. False when nothing was erased.
    bool erase(RFInkPoint at, int width, bool takesWholeStrokes);
    // Transparent ink is mixed with the background colour.
    void draw(CVDevice&, CVPoint corner, double pixelsPerInch, CVColor ground) const;
};
