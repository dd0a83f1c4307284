// Helpers for tests that look at pixels.
#pragma once

#include "platform/draw/painter_device.h"
#include "platform/draw/text/text.h"

#include <array>
#include <string>

// The picture as text: "#" for black, "." for white, "o" for anything else, a line end behind every row.
inline std::string pixelsOf(const CVPicture& picture) {
    std::string rows;
    for (int y = 0; y < picture.size().height; ++y) {
        for (int x = 0; x < picture.size().width; ++x) {
            const CVColor color = picture.pixel({x, y});
            // Compares exactly, so a pixel that smoothing has made almost black or almost white
            // shows up as "o".
            rows += color == kWhite ? '.' : color == kBlack ? '#' : 'o';
        }
        rows += '\n';
    }
    return rows;
}

// The smallest rectangle around everything that is not white.
inline CVRect inkOf(const CVPicture& picture) {
    CVRect ink;
    for (int y = 0; y < picture.size().height; ++y) {
        for (int x = 0; x < picture.size().width; ++x) {
            if (picture.pixel({x, y}) == kWhite)
                continue;
            const CVRect pixel = CVRect::at(x, y, 1, 1);
            // The first pixel replaces the empty rectangle instead of being united with it, which
            // keeps the corner at 0, 0 out of the result. Pixels at (3, 4) and (5, 4) give {3, 4,
            // 6, 5}, and a white picture gives an empty rectangle.
            ink = ink.isEmpty() ? pixel : ink.united(pixel);
        }
    }
    return ink;
}

// Every operation of a device, on 200 by 100 pixels.
inline void drawOneOfEach(CVDevice& device) {
    const CVFont font;
    // Gives the caller its clip and its coordinates back at the end, after the rotation below.
    CVSavedState saved(device);
    device.clip(CVRect{0, 0, 190, 95});
    device.fillRect({0, 0, 60, 20}, cvRgb(255, 255, 200), 30);
    device.fillRect({60, 90, 0, 20}, kBlack); // nothing, as its edges have changed places
    device.fillGradient(CVShape::ellipse({60, 0, 100, 20}), {CVGradientKind::vertical});
    device.drawShape(CVShape::roundRectangle({100, 0, 140, 20}, {10, 10}), CVPen::solid(kBlack),
                     {CVBrushStyle::diagonalCross, kBlack});
    device.drawLine({0, 25}, {200, 40}, {CVPenStyle::dashDot, 1, cvRgb(200, 0, 0)});
    const CVPoint points[] = {{150, 0}, {180, 0}, {165, 30}};
    device.drawPolygon(points, CVPen::solid(kBlack), CVBrush::solid(cvRgb(128, 128, 128)));
    device.drawPolyline(points, CVPen::solid(cvRgb(0, 0, 255), 3));
    device.fillPolygon(std::array<CVPoint, 3>{{{150, 40}, {170, 40}, {150, 60}}}, CVBrush::solid(kBlack),
                       CVEdges::sharp);
    device.strokePolyline(std::array<CVPoint, 3>{{{140, 62}, {160, 70}, {185, 62}}}, {CVPenStyle::dot},
                          CVEdges::smooth);
    {
        // The triangle must be gone before the stamp and the text are drawn, as both lie outside
        // it.
        CVSavedState clipped(device);
        device.clipPolygon(std::array<CVPoint, 3>{{{170, 40}, {188, 40}, {188, 60}}});
        device.drawSlice({{180, 50}, 9, {189, 50}, {171, 50}}, CVPen::none(), CVBrush::solid(kBlack), CVEdges::smooth);
    }
    // Lives only as long as this call, like the points above. A recorder that is replayed later
    // has to keep what it needs of them.
    CVPictureDevice stamp({10, 10}, 96, cvRgb(0, 128, 0));
    device.drawPicture(stamp.picture(), {5, 50, 25, 70}, {0, 0, 5, 5}, 50);
    // The Hebrew letters run from right to left, so one paragraph tries both directions along with
    // wrapping and justifying.
    ShrDrawText(device, u"Wrapped and justified text, \u05D0\u05D1\u05D2", {30, 45, 130, 90}, font,
                {CVTextBit::wordBreak, CVTextBit::justify}, cvRgb(0, 0, 128));
    // Comes last, so that it turns the focus rectangle alone.
    device.rotate(-30, {140, 90});
    device.drawFocusRect({140, 80, 180, 90});
}
