/*
 * Turns a border style into widths in device pixels and paints that border around an object's
 * rectangle. DrawBorder asks GetBorderMetrics for the widths, grows the rectangle by them and then
 * fills plain bands, a shadow or a bevel, all of which end as solid rectangles on the device.
 * InflateByBorder adds the same widths, so the space a caller reserves agrees with what is
 * painted. Nothing is kept between calls; scale, zoom and system colours are read afresh.
 */
#include "rf/engine/render/paint/borders.h"

#include "rf/engine/report/instance.h"

#include <algorithm>

namespace {

struct Scale {
    double x = 1, y = 1;
};

// In a window the scale is 1. On paper it is printer over screen resolution, so 600 over 96 gives
// 6.25.
Scale deviceScale(const RFUnits& units) {
    if (!units.isOnPaper())
        return {};
    // The lower limit of 1 keeps a screen resolution of 0 from becoming a divisor.
    return {double(units.printerX) / std::max(units.screenX, 1), double(units.printerY) / std::max(units.screenY, 1)};
}

Scale zoomedScale(const RFUnits& units) {
    // A zoom of 0 or less counts as 100%.
    const double zoom = units.zoom > 0 ? units.zoom / 100. : 1;
    const Scale scale = deviceScale(units);
    return {scale.x * zoom, scale.y * zoom};
}

// Fractions are cut off, not rounded: 2.9 becomes 2. Anything below 1 becomes 1, so that a line
// does not vanish at a small zoom.
int atLeastOne(double pixels) {
    return std::max(1, int(pixels));
}

// Fills what is left of the rectangle around the gap, as strips above, left, right and below. A
// band from 0 to 100 with a gap from 10 to 40 over its full height leaves 0 to 10 and 40 to 100.
void fillOutside(CVDevice& device, const CVRect& rect, const CVRect& gap, CVColor color) {
    const CVRect hole = rect.intersected(gap);
    if (hole.isEmpty()) {
        device.fillRect(rect, color);
        return;
    }
    device.fillRect({rect.left, rect.top, rect.right, hole.top}, color);
    device.fillRect({rect.left, hole.top, hole.left, hole.bottom}, color);
    device.fillRect({hole.right, hole.top, rect.right, hole.bottom}, color);
    device.fillRect({rect.left, hole.bottom, rect.right, rect.bottom}, color);
}

// In the corners, the first colour covers the second one.
void fillRing(CVDevice& device, const CVRect& outer, int width, CVColor topLeft, CVColor bottomRight,
              const CVRect& gap) {
    fillOutside(device, {outer.left, outer.bottom - width, outer.right, outer.bottom}, gap, bottomRight);
    fillOutside(device, {outer.right - width, outer.top, outer.right, outer.bottom}, gap, bottomRight);
    fillOutside(device, {outer.left, outer.top, outer.left + width, outer.bottom}, gap, topLeft);
    fillOutside(device, {outer.left, outer.top, outer.right, outer.top + width}, gap, topLeft);
}

template <typename Channel>
CVColor mixed(CVColor from, CVColor to, Channel channel) {
    return cvRgb(channel(cvRed(from), cvRed(to)), channel(cvGreen(from), cvGreen(to)),
                 channel(cvBlue(from), cvBlue(to)));
}

// Halfway in integers, cut off towards `from`: 0 to 255 gives 127, 255 to 0 gives 128.
CVColor between(CVColor from, CVColor to) {
    return mixed(from, to, [](int first, int last) { return first + (last - first) / 2; });
}

// The colour of ring `step` when it takes `steps` to come from one colour to the other.
CVColor ramped(CVColor from, CVColor to, int step, int steps) {
    // The remainder of the division is handed out one unit per step, so the last step lands
    // exactly on the target. From 0 to 10 in 4 steps gives 3, 6, 8, 10. Step 0 is the starting
    // colour; `steps` must not be 0 and `step` not negative.
    return mixed(from, to, [&](int first, int last) {
        const int whole = (last - first) / steps, rest = (last - first) % steps;
        return first + whole * step + std::clamp(rest, -step, step);
    });
}

void drawShadow(CVDevice& device, const CVRect& rect, const RFBorderWidths& widths) {
    const CVRect frame = rect.grown(1, 1);
    // The shadow is moved by the extra width at the right and bottom. With widths of 1 and 4 it is
    // 3 pixels, starts 3 pixels further in at the top and left, and the bottom strip takes the
    // corner.
    const int dx = widths.right - widths.left, dy = widths.bottom - widths.top;
    const CVColor shadow = GetSysColor(CVSystemColor::buttonShadow);
    device.fillRect({frame.left + dx, frame.bottom, frame.right + dx, frame.bottom + dy}, shadow);
    device.fillRect({frame.right, frame.top + dy, frame.right + dx, frame.bottom}, shadow);
}

// Splits the thickness, from outside to inside, into a bevel, a plain band and a light line.
void drawResizeFrame(CVDevice& device, const RFInstance& instance, CVRect outer, int thickness) {
    const int frame = GetSystemMetrics(CVSystemMetric::frameWidth) + GetSystemMetrics(CVSystemMetric::paddedBorder);
    const bool isThin = thickness < frame;
    // With a system frame of 8 pixels, a thickness of 16 gives a bevel of 4, a line of 2 and a
    // band of 10 between them. A thickness of 3 is thin and gives a bevel of 2, a line of 1 and no
    // band.
    const int bevel = isThin ? std::min(2, thickness) : 2 * thickness / frame;
    const int line = isThin ? int(thickness > 1) : thickness / frame;
    const CVColor light = GetSysColor(CVSystemColor::light);
    DrawBevelFrame(device, outer, bevel, rfBevelLineWidth(instance),
                   {light, GetSysColor(CVSystemColor::buttonHighlight), GetSysColor(CVSystemColor::buttonShadow),
                    GetSysColor(CVSystemColor::darkShadow)});
    outer = outer.grown(-bevel, -bevel);
    if (const int rest = thickness - line - bevel; rest > 0) {
        rfFillFrameBands(device, outer, rest, GetSysColor(CVSystemColor::inactiveBorder));
        outer = outer.grown(-rest, -rest);
    }
    // At a thickness of 2 the bevel has used up everything although `line` is 1, so the line must
    // be left out.
    if (thickness > bevel && line > 0)
        rfFillFrameBands(device, outer, line, light);
}

// The colours go from outer to inner at the top left, but from inner to outer at the bottom right.
// An engraved frame swaps dark and bright between its outer and inner rings.
RFBevel bevelOf(int border, bool isEngraved) {
    const CVColor highlight = GetSysColor(CVSystemColor::buttonHighlight), light = GetSysColor(CVSystemColor::light),
                  shadow = GetSysColor(CVSystemColor::buttonShadow), dark = GetSysColor(CVSystemColor::darkShadow);
    switch (border) {
    case RFBorderStyle::lowered:
        return isEngraved ? RFBevel{shadow, highlight, shadow, highlight} : RFBevel{shadow, dark, light, highlight};
    case RFBorderStyle::raised:
        return isEngraved ? RFBevel{highlight, shadow, highlight, shadow} : RFBevel{light, highlight, shadow, dark};
    case RFBorderStyle::buttonUp:
        return {highlight, light, shadow, dark};
    default:
        return {shadow, light, light, shadow};
    }
}

} // namespace

RFBorderWidths GetBorderMetrics(const RFInstance& instance, int border) {
    const Scale scale = zoomedScale(instance.units);
    const auto even = [&](int pixels) {
        // The smaller of both directions is used for all four sides, so the frame stays even on
        // printers whose resolutions differ.
        const int width = std::min(atLeastOne(pixels * scale.x), atLeastOne(pixels * scale.y));
        return RFBorderWidths{width, width, width, width};
    };
    switch (border) {
    case RFBorderStyle::shadowBox:
        // The line of the box stays one pixel wide at any scale; the side with the shadow grows.
        return {1, 1, atLeastOne(4 * scale.x), atLeastOne(4 * scale.y)};
    case RFBorderStyle::box:
        return {1, 1, 1, 1};
    case RFBorderStyle::resize:
        return even(GetSystemMetrics(CVSystemMetric::paddedBorder) + GetSystemMetrics(CVSystemMetric::frameWidth));
    case RFBorderStyle::underline:
        return {0, 0, 0, 1};
    case RFBorderStyle::lowered:
    case RFBorderStyle::raised:
    case RFBorderStyle::buttonUp:
    case RFBorderStyle::buttonDown:
        return even(2);
    default:
        // No border, and any style without a case here, takes no space.
        return {};
    }
}

CVRect InflateByBorder(const RFInstance& instance, const CVRect& rect, int border) {
    if (border == RFBorderStyle::none)
        return rect;
    const RFBorderWidths widths = GetBorderMetrics(instance, border);
    return {rect.left - widths.left, rect.top - widths.top, rect.right + widths.right, rect.bottom + widths.bottom};
}

CVSize rfZoomedMetric(const RFInstance& instance, CVSize size) {
    const Scale scale = zoomedScale(instance.units);
    return {atLeastOne(size.width * scale.x), atLeastOne(size.height * scale.y)};
}

int rfBevelLineWidth(const RFInstance& instance) {
    const Scale device = deviceScale(instance.units);
    const double scale = std::min(device.x, device.y);
    // Zoom plays no part here. A scale of 6.25 gives lines of 3 pixels, 3.125 gives 2, and
    // anything below 3 gives 1.
    return scale >= 3 ? (int(scale) + 1) / 2 : 1;
}

void rfFillFrameBands(CVDevice& device, const CVRect& outer, int width, CVColor color, const CVRect& gap) {
    fillRing(device, outer, width, color, color, gap);
}

void DrawBevelFrame(CVDevice& device, const CVRect& outer, int thickness, int lineWidth, const RFBevel& bevel,
                    const CVRect& gap) {
    // One pixel has no room for two colours, so each side gets the middle of its outer and inner
    // colour.
    if (thickness == 1) {
        fillRing(device, outer, 1, between(bevel.outerTopLeft, bevel.innerTopLeft),
                 between(bevel.outerBottomRight, bevel.innerBottomRight), gap);
        return;
    }
    const int rings = thickness / lineWidth;
    // The last ring should reach the inner colour. A thickness of 7 with lines of 2 makes rings of
    // 2, 2, 2 and 1 and needs 3 steps. With a thickness of 5 there is 1 step, and the narrow third
    // ring repeats the inner colour. The minimum of 1 avoids a division by zero.
    const int steps = std::max(1, rings > 2 && thickness % lineWidth != 0 ? rings : rings - 1);
    for (int ring = 0, done = 0; done < thickness; ++ring, done += lineWidth) {
        const int step = std::min(ring, steps);
        fillRing(device, outer.grown(-done, -done), std::min(lineWidth, thickness - done),
                 ramped(bevel.outerTopLeft, bevel.innerTopLeft, step, steps),
                 ramped(bevel.outerBottomRight, bevel.innerBottomRight, step, steps), gap);
    }
}

void DrawBorder(CVDevice& device, const RFInstance& instance, const CVRect& rect, const RFBorderLook& look) {
    if (look.border <= 0 || look.border > RFBorderStyle::buttonDown || rect.isEmpty())
        return;
    const RFBorderWidths widths = GetBorderMetrics(instance, look.border);
    // Left and top widths are enough here: the wider sides of a shadow box belong to its shadow,
    // and the underline does not use `outer`.
    const CVRect outer = rect.grown(widths.left, widths.top);
    switch (look.border) {
    case RFBorderStyle::shadowBox:
        rfFillFrameBands(device, outer, 1, GetSysColor(CVSystemColor::windowText));
        drawShadow(device, rect, widths);
        break;
    case RFBorderStyle::box:
        rfFillFrameBands(device, outer, 1, look.color, look.gap);
        break;
    case RFBorderStyle::resize:
        drawResizeFrame(device, instance, outer, widths.left);
        break;
    case RFBorderStyle::underline:
        device.fillRect({rect.left, rect.bottom, rect.right, rect.bottom + widths.bottom},
                        GetSysColor(CVSystemColor::windowText));
        break;
    default:
        DrawBevelFrame(device, outer, widths.left, rfBevelLineWidth(instance), bevelOf(look.border, look.isEngraved),
                       look.gap);
    }
}
