/*
 * Draws rulers along the four sides of the paper, with ticks, numbers and a marker at each margin.
 * The measure fixes the spacing and lengths of the ticks, while resolution and zoom turn them into
 * pixels. One class serves all four sides by working in distances along the ruler and outwards
 * from the paper, which a single method maps to the canvas.
 */
#include "rf/output/preview/rulers.h"

#include "platform/draw/text/text.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <span>
#include <vector>

namespace {

// Every so many ticks, one is so many sixteenths of the usual length; the longest ones come first.
struct TickKind {
    int every, sixteenths;
};
// Both tables must end with an entry for every tick, because tickLength() uses what it finds
// without checking.
constexpr TickKind kMetricTicks[] = {{5, 12}, {1, 6}};
constexpr TickKind kInchTicks[] = {{8, 15}, {4, 12}, {2, 9}, {1, 6}};

struct Measure {
    double ticksPerInch;
    int ticksPerNumber;
    std::span<const TickKind> ticks;
};
// A tick is a millimetre, with a number every 10, or a sixteenth of an inch, with a number every
// 16.
constexpr Measure kCentimetres{25.4, 10, kMetricTicks}, kInches{16, 16, kInchTicks};

const Measure& measureOf(RFUnitKind kind) {
    // Only these two units settle the measure themselves; with others the Windows regional setting
    // decides, where 1 stands for the U.S. system. If it is absent, inches are used.
    if (kind == RFUnitKind::thousandthsCentimetre || kind == RFUnitKind::thousandthsInch)
        return kind == RFUnitKind::thousandthsInch ? kInches : kCentimetres;
    return ShrProfileGetInt(u"intl", u"iMeasure", 1) == 1 ? kInches : kCentimetres;
}

int tickLength(const Measure& measure, int thickness, int tick) {
    if (tick % measure.ticksPerNumber == 0)
        return thickness * 7 / 8;
    const auto kind = std::ranges::find_if(measure.ticks, [&](const TickKind& each) { return tick % each.every == 0; });
    // With a thickness of 18 the usual length is 13, so the inch ticks are 13 * 15 / 16 = 12 at
    // the half, then 9, 7 and 4; a numbered tick gets 18 * 7 / 8 = 15.
    return thickness * 3 / 4 * kind->sixteenths / 16;
}

// One of the four. Its places are given along it, and outwards from the edge of the paper.
class Ruler {
public:
    Ruler(CVDevice& device, const RFPreviewCanvas& canvas, bool isHorizontal, bool isBefore)
        : m_device(device), m_canvas(canvas), m_isHorizontal(isHorizontal), m_isBefore(isBefore),
          m_thickness(isHorizontal ? canvas.rulers.height : canvas.rulers.width) {}

    void paintTicks(const Measure& measure, const CVFont& font, int dpi) const {
        constexpr int kCrowded = 50; // below this zoom every second tick is left out
        const int start = m_isHorizontal ? m_canvas.paper.left : m_canvas.paper.top;
        const int length = m_isHorizontal ? m_canvas.paper.width() : m_canvas.paper.height();
        // At 96 dots per inch and zoom 100, a sixteenth of an inch is 6 pixels and a millimetre
        // about 3.78, so the step has to stay fractional.
        const double step = dpi * m_canvas.zoom / 100. / measure.ticksPerInch;
        const bool hasRoomForNumbers = step * measure.ticksPerNumber > font.textExtent(u"00").width + 2;
        // Both numbering intervals are even, so leaving out odd ticks keeps every numbered one.
        // The extra half pixel keeps a tick that falls on the paper's far edge.
        for (int tick = 0; tick * step <= length + 0.5; tick += m_canvas.zoom < kCrowded ? 2 : 1) {
            // Each place is computed from the start, so rounding errors don't add up along the
            // ruler.
            const int along = start + int(tick * step + 0.5);
            m_device.drawLine(at(along, 0), at(along, tickLength(measure, m_thickness, tick)), CVPen::solid(kBlack));
            if (hasRoomForNumbers && tick > 0 && tick % measure.ticksPerNumber == 0)
                paintNumber(tick / measure.ticksPerNumber, along, font);
        }
    }

    // A stem with an arrowhead at each end.
    void paintMarker(int along, int size) const {
        constexpr CVColor kGray = cvRgb(128, 128, 128);
        const int near = 1, far = m_thickness - 1;
        // One half of the outline, as distances from the stem's axis and from the paper. With
        // thickness 18 and size 4 the tips are at 1 and 17, the arrowheads' bases at 5 and 13, and
        // the stem runs from 6 to 12.
        const std::array<CVPoint, 6> side = {{{size, near + size},
                                              {size, near + size + 1},
                                              {1, near + size + 1},
                                              {1, far - size - 1},
                                              {size, far - size - 1},
                                              {size, far - size}}};
        std::vector<CVPoint> outline{at(along, near)};
        for (const CVPoint point : side)
            outline.push_back(at(along - point.x, point.y));
        outline.push_back(at(along, far));
        // The same points, mirrored and in reverse order, lead back to the first tip, so the
        // polygon doesn't cross itself.
        for (const CVPoint point : std::views::reverse(side))
            outline.push_back(at(along + point.x, point.y));
        m_device.drawPolygon(outline, CVPen::solid(kWhite), CVBrush::solid(kGray));
    }

private:
    CVPoint at(int along, int outwards) const {
        const CVRect& paper = m_canvas.paper;
        // Before means above or left of the paper, where moving outwards lowers the coordinate.
        if (m_isHorizontal)
            return {along, m_isBefore ? paper.top - outwards : paper.bottom + outwards};
        return {m_isBefore ? paper.left - outwards : paper.right + outwards, along};
    }

    // Just before its tick, at the outer edge.
    void paintNumber(int number, int along, const CVFont& font) const {
        const std::u16string text = ShrIntegerText(number);
        const CVSize size = font.textExtent(text);
        const CVPoint end = at(along, m_thickness);
        // The text reaches inwards from the outer edge. On horizontal rulers it ends left of the
        // tick; on vertical ones it stands above the tick, next to the left or right outer edge.
        const int left = m_isHorizontal ? end.x - size.width - 1 : m_isBefore ? end.x + 1 : end.x - size.width - 1;
        const int top = m_isHorizontal && m_isBefore ? end.y : end.y - size.height;
        ShrDrawText(m_device, text, CVRect::at(left, top, size.width, size.height), font,
                    {CVTextBit::singleLine, CVTextBit::noClip}, kBlack);
    }

    CVDevice& m_device;
    const RFPreviewCanvas& m_canvas;
    const bool m_isHorizontal, m_isBefore;
    const int m_thickness;
};

} // namespace

void rfPaintRulers(CVDevice& device, const RFPreviewCanvas& canvas, const RFUnits& units) {
    if (canvas.rulers == CVSize())
        return;
    const Measure& measure = measureOf(units.kind);
    // Seven points at the screen's resolution, 7 * 96 / 72 = 9 pixels; a negative height asks
    // Windows for the height of the characters rather than of the line.
    const CVFont font({.face = u"Tahoma",
                       .height = -(7 * units.screenY / 72),
                       .family = CVFontFamily::swiss,
                       .pitch = CVFontPitch::variable});
    const int halfLetter = font.textExtent(u"w").width / 2;
    // Rounded up to an even number and at least 4: a half letter of 3 gives 4, one of 5 gives 6.
    const int markerSize = std::max(4, halfLetter + halfLetter % 2);
    for (const bool isHorizontal : {true, false})
        for (const bool isBefore : {true, false}) {
            const Ruler ruler(device, canvas, isHorizontal, isBefore);
            ruler.paintTicks(measure, font, isHorizontal ? units.screenX : units.screenY);
            ruler.paintMarker(isHorizontal ? canvas.margins.left : canvas.margins.top, markerSize);
            ruler.paintMarker(isHorizontal ? canvas.margins.right : canvas.margins.bottom, markerSize);
        }
}
