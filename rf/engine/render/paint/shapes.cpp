// Rectangles, ellipses and lines.
#include "rf/engine/objects/kinds/shapes.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"

#include <algorithm>
#include <array>

namespace {

// What pens and brushes need to know of the background. The default has no colour and is not
// opaque, so gaps let through whatever was painted before.
struct Ground {
    CVColor color = kWhite;
    bool hasColor = false;
    bool isOpaque = false; // fills the gaps of dashes and hatches
};

Ground groundOf(RFInstance& instance, const RFBackground& background) {
    const int32_t color = rfInstanceEvalInteger(instance, background.color, int32_t(kNoColor));
    // The test is a mask, not a comparison: a value that shares a bit with kNoColor has no colour.
    // The same constant is the fallback for the evaluation, and mode 1 keeps even a real colour
    // from filling gaps.
    const bool hasColor = !(color & int32_t(kNoColor));
    return {rfResolveColor(uint32_t(color)), hasColor,
            hasColor && rfInstanceEvalInteger(instance, background.mode) != 1};
}

constexpr int kInsideFrame = 6; // the last style of pens: solid, and within the rectangle of its shape

// Only solid pens can be wide.
CVPen readPen(RFInstance& instance, const RFPen& settings, const Ground& ground) {
    // The index is the style number of the property, so the order must stay.
    constexpr std::array kStyles = {CVPenStyle::solid,   CVPenStyle::dash,       CVPenStyle::dot,
                                    CVPenStyle::dashDot, CVPenStyle::dashDotDot, CVPenStyle::none};
    const int32_t style = rfInstanceEvalInteger(instance, settings.style);
    CVPen pen;
    pen.style = style >= 0 && style < int32_t(kStyles.size()) ? kStyles[size_t(style)] : CVPenStyle::solid;
    // Style 6 is not in the table and becomes solid, but keeps its own width. Numbers above 6
    // become solid too, with the thinnest width.
    const bool isStyled = pen.style != CVPenStyle::solid || style > kInsideFrame;
    // On paper one dot would be too fine, so a thin line is as wide as a pixel of the screen: 600
    // dots against 96 give 6.
    const int thinnest = instance.units.isOnPaper() ? std::max(1, instance.units.printerX / instance.units.screenX) : 1;
    pen.width = isStyled ? thinnest : std::max(1, rfInstanceEvalCoordinate(instance, settings.width));
    pen.color = rfResolveColor(uint32_t(rfInstanceEvalInteger(instance, settings.color)));
    pen.gapColor = ground.color;
    pen.fillsGaps = ground.isOpaque;
    return pen;
}

// Both numbers lie just past the seven styles in readBrush, whose range check therefore turns 7
// into no brush.
constexpr int kHollow = 7, kGroundAsBrush = 8;

CVBrush readBrush(RFInstance& instance, const RFBrush& settings, const Ground& ground) {
    constexpr std::array kStyles = {
        CVBrushStyle::horizontal,      CVBrushStyle::backwardDiagonal, CVBrushStyle::vertical, CVBrushStyle::cross,
        CVBrushStyle::forwardDiagonal, CVBrushStyle::diagonalCross,    CVBrushStyle::solid};
    const int32_t hatch = rfInstanceEvalInteger(instance, settings.hatch, kHollow);
    // Without a ground colour, 8 goes on to the range check and ends as no brush.
    if (hatch == kGroundAsBrush && ground.hasColor)
        return CVBrush::solid(ground.color);
    if (hatch < 0 || hatch >= int32_t(kStyles.size()))
        return CVBrush::none();
    CVBrush brush;
    brush.style = kStyles[size_t(hatch)];
    brush.color = rfResolveColor(uint32_t(rfInstanceEvalInteger(instance, settings.color)));
    brush.gapColor = ground.color;
    brush.fillsGaps = ground.isOpaque;
    return brush;
}

} // namespace

// The visits for shapes give only the kind and corners; paintShape sets the rectangle.
int RFPaintService::VisitRect(RFRectGob& object) {
    paintShape(object, {});
    return 1;
}

int RFPaintService::VisitEllipse(RFEllipseGob& object) {
    paintShape(object, {.kind = CVShapeKind::ellipse});
    return 1;
}

int RFPaintService::VisitRoundRect(RFRoundRectGob& object) {
    const CVSize corner{rfInstanceEvalCoordinate(m_instance, object.ellipseWidth),
                        rfInstanceEvalCoordinate(m_instance, object.ellipseHeight)};
    paintShape(object, {.kind = CVShapeKind::roundRectangle, .corner = corner});
    return 1;
}

// Works out the ground, pen and outline first, since the outline decides whether anything needs
// painting, and only then draws the background and the shape over it.
void RFPaintService::paintShape(const RFShapeGob& object, CVShape shape) {
    shape.rect = rfObjectRowRect(m_instance, object, m_place.row).moved(m_place.origin.x, m_place.origin.y);
    const CVBackground background = rfReadBackground(m_instance, object.background);
    // A hollow brush leaves the inside open, so such a background is not painted either.
    const bool hasPaintedGround = ShrBackgroundNeedsPaint(background) &&
                                  rfInstanceEvalInteger(m_instance, object.brush.hatch, kHollow) != kHollow;
    // With a painted background the pen and brush get the empty ground. Otherwise opaque hatches,
    // or a brush of 8, would cover it with a flat colour.
    const Ground ground = hasPaintedGround ? Ground() : groundOf(m_instance, object.background);
    const CVPen pen = readPen(m_instance, object.pen, ground);

    // Half of a wide outline lies outside.
    CVShape outlined = shape;
    // The property is read again because readPen turns kInsideFrame into a plain solid pen. A
    // solid width of 5 grows the rectangle by 2 at each side; styled pens leave it alone.
    if (pen.style == CVPenStyle::solid && rfInstanceEvalInteger(m_instance, object.pen.style) != kInsideFrame)
        outlined.rect = shape.rect.grown(pen.width / 2, pen.width / 2);
    // Emptiness is asked of the shape itself, as growing could give an empty one an extent.
    if (shape.rect.isEmpty() || !needsPaint(outlined.rect))
        return;
    // Must live until the last drawing call, because its destructor ends the clipping.
    const Cut cut(*this, outlined.rect);
    if (hasPaintedGround)
        rfPaintBackground(m_instance, m_device, background, shape);
    m_device.drawShape(outlined, pen, readBrush(m_instance, object.brush, ground));
}

// Sliding moves a line as a whole.
int RFPaintService::VisitLine(RFLineGob& line) {
    const auto at = [&](const RFProperty& property) { return rfInstanceEvalCoordinate(m_instance, property); };
    // The difference between the place in this row and the line's own place is the slide. With 80
    // against 100, both ends move by -20, besides the origin, so length and slope stay the same.
    const int32_t dx = m_place.origin.x + rfObjectRowX(m_instance, line, m_place.row) - line.GetX(m_instance);
    const int32_t dy = m_place.origin.y + rfObjectRowY(m_instance, line, m_place.row) - line.GetY(m_instance);
    const CVPoint from{at(line.x1) + dx, at(line.y1) + dy}, to{at(line.x2) + dx, at(line.y2) + dy};
    const CVPen pen = readPen(m_instance, line.pen, groundOf(m_instance, line.background));
    // The added 1 gives level and upright lines an extent, since right and bottom lie outside a
    // rectangle. The whole pen width on each side is more than the half that the line covers.
    const CVRect covered =
        CVRect{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x) + 1, std::max(from.y, to.y) + 1}
            .grown(pen.width, pen.width);
    if (!needsPaint(covered))
        return 1;
    const Cut cut(*this, covered);
    m_device.drawLine(from, to, pen);
    return 1;
}
