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
    uint16_t pressure = kUsualPressure; // the usual one gives the pen's own width
};

struct RFInkPen {
    CVColor color = kBlack;
    uint16_t width = 53, height = 53; // the height counts for a rectangular tip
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

    // No bytes are no strokes. Nothing for damaged bytes, and those of any other form.
    static std::optional<RFInk> read(std::string_view bytes);
    std::string bytes() const;

    // Whole strokes that come near the point, or only what lies there. False when nothing does.
    bool erase(RFInkPoint at, int width, bool takesWholeStrokes);
    // As lines. Where ink is transparent, the ground's colour is mixed into it.
    void draw(CVDevice&, CVPoint corner, double pixelsPerInch, CVColor ground) const;
};
