/*
 * Converts lengths between the report's unit and pixels. Both axes share the same functions and
 * differ in their engine units per inch and their resolutions. In either direction the unit is
 * converted first, in 64 bits, then the zoom is applied, and the result is limited last. The
 * covering functions use both directions to find a length that is large enough.
 */
#include "rf/engine/report/measures/units.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// An inch has 3072/7 horizontal and 384 vertical engine units; both are written without fractions below.
struct EngineUnit {
    int64_t perInch, divisor;
};
// At 96 pixels per inch a pixel is 4 engine units high, but 3072 / (7 * 96), about 4.57, wide.
constexpr EngineUnit kHorizontal{3072, 7};
constexpr EngineUnit kVertical{384, 1};

constexpr int64_t kThousandths = 1000;
constexpr int64_t kThousandthsCentimetrePerInch = 2540;

// No length has more pixels, so that several of them can be added to any place on the strip of rows.
constexpr int32_t kMostPixels = 1 << 27;

int32_t narrowed(int64_t value) {
    return int32_t(
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

// Half away from zero, given a positive divisor.
int64_t dividedRounded(int64_t value, int64_t divisor) {
    // 7 by 2 gives 8 / 2 = 4, and -7 by 2 gives -8 / 2 = -4.
    return (value + (value < 0 ? -1 : 1) * (divisor / 2)) / divisor;
}

bool isZoomed(int zoom) {
    return zoom > 0 && zoom != 100;
}

int64_t enlarged(int64_t pixels, int zoom) {
    // Rounds up: at a zoom of 150, 3 pixels become 4.5 and so 5, while -3 becomes -4.
    return isZoomed(zoom) ? int64_t(std::ceil(float(zoom) * float(pixels) / 100)) : pixels;
}

int64_t reduced(int64_t units, int zoom) {
    return isZoomed(zoom) ? int64_t(float(units) * 100 / float(zoom)) : units;
}

struct Axis {
    EngineUnit engineUnit;
    int64_t screen, printer; // pixels per inch
};

Axis axisOf(EngineUnit engineUnit, int screen, int printer) {
    // At least 1, because both resolutions serve as divisors.
    return {engineUnit, std::max(screen, 1), std::max(printer, 1)};
}

int32_t toPixels(const RFUnits& units, const Axis& axis, int64_t value) {
    int64_t target = units.isOnPaper() ? axis.printer : axis.screen;
    // Lengths in pixels mean screen pixels: 100 of them at 96 per inch become 625 on a printer
    // with 600.
    auto onTarget = [&](int64_t pixels) { return units.isOnPaper() ? pixels * axis.printer / axis.screen : pixels; };
    switch (units.kind) {
    case RFUnitKind::pixels:
        value = onTarget(value);
        break;
    case RFUnitKind::thousandthsInch:
        // For positive lengths this rounds to the nearest pixel, an exact half going down: at 96
        // per inch, 5 units (0.48) give 0 and 6 units (0.576) give 1.
        value = (value * target + 499) / kThousandths;
        break;
    case RFUnitKind::thousandthsCentimetre:
        value = (value * target + 1269) / kThousandthsCentimetrePerInch;
        break;
    default:
        // Rounds to whole screen pixels before going to paper: 10 vertical units are 2.5 pixels at
        // 96 per inch, so 3, and then 18 at 600.
        value = onTarget(dividedRounded(value * axis.screen * axis.engineUnit.divisor, axis.engineUnit.perInch));
        break;
    }
    return int32_t(std::clamp<int64_t>(enlarged(value, units.zoom), -kMostPixels, kMostPixels));
}

int32_t fromPixels(const RFUnits& units, const Axis& axis, int64_t value) {
    int64_t target = units.isOnPaper() ? axis.printer : axis.screen;
    auto onScreen = [&](int64_t pixels) { return units.isOnPaper() ? pixels * axis.screen / axis.printer : pixels; };
    switch (units.kind) {
    case RFUnitKind::pixels:
        value = onScreen(value);
        break;
    case RFUnitKind::thousandthsInch:
        value = value * kThousandths / target;
        break;
    case RFUnitKind::thousandthsCentimetre:
        value = value * kThousandthsCentimetrePerInch / target;
        break;
    default:
        // Doubling both sides keeps half of the divisor exact even when the divisor and the
        // resolution are odd.
        value =
            onScreen(dividedRounded(value * 2 * axis.engineUnit.perInch, 2 * axis.engineUnit.divisor * axis.screen));
        break;
    }
    return narrowed(reduced(value, units.zoom));
}

int32_t covering(const RFUnits& units, const Axis& axis, int32_t pixels) {
    // toPixels never gives more than kMostPixels, so a larger wish would keep the loop below
    // running up to the largest int32_t.
    pixels = std::min(pixels, kMostPixels);
    int32_t length = fromPixels(units, axis, pixels);
    // The way back may cut off too much. With pixels as the unit and a zoom of 150 on screen, 4
    // pixels give 2, which shows only 3; the next length, 3, shows 5 and is taken.
    while (length < std::numeric_limits<int32_t>::max() && toPixels(units, axis, length) < pixels)
        ++length;
    return length;
}

} // namespace

int32_t RFUnits::toPixelsX(int32_t units) const {
    return toPixels(*this, axisOf(kHorizontal, screenX, printerX), units);
}

int32_t RFUnits::toPixelsY(int32_t units) const {
    return toPixels(*this, axisOf(kVertical, screenY, printerY), units);
}

int32_t RFUnits::fromPixelsX(int32_t pixels) const {
    return fromPixels(*this, axisOf(kHorizontal, screenX, printerX), pixels);
}

int32_t RFUnits::fromPixelsY(int32_t pixels) const {
    return fromPixels(*this, axisOf(kVertical, screenY, printerY), pixels);
}

int32_t RFUnits::coveringPixelsX(int32_t pixels) const {
    return covering(*this, axisOf(kHorizontal, screenX, printerX), pixels);
}

int32_t RFUnits::coveringPixelsY(int32_t pixels) const {
    return covering(*this, axisOf(kVertical, screenY, printerY), pixels);
}
