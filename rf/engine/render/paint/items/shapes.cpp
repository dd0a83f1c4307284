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

// What pens and brushes need to know of a shape's background. The default values mean that there
// is none: gaps stay open and a brush cannot borrow its colour.
struct Ground {
    CVColor color = kWhite;
    bool hasColor = false;
    bool isOpaque = false; // fills the gaps of dashes and hatches
};

Ground groundOf(RFInstance& instance, int row, const RFBackground& background) {
    // An absent colour evaluates to kNoColor, and that bit alone decides whether there is a
    // ground. The mode is evaluated only if there is a colour, so a ground without colour never
    // counts as opaque.
    const int32_t color = rfInstanceEvalInteger(instance, row, background.color, int32_t(kNoColor));
    const bool hasColor = !(color & int32_t(kNoColor));
    return {rfResolveColor(uint32_t(color)), hasColor,
            hasColor && rfInstanceEvalInteger(instance, row, background.mode) != kSeeThrough};
}

constexpr int kInsideFrame = 6; // the last style of pens: solid, and within the rectangle of its shape

// Only solid pens can be wide.
CVPen readPen(RFInstance& instance, int row, const RFPen& settings, const Ground& ground) {
    // The place in this list is the style's number in the report, so the order must stay: 1 gives
    // a dash, 5 gives no pen.
    constexpr std::array kStyles = {CVPenStyle::solid,   CVPenStyle::dash,       CVPenStyle::dot,
                                    CVPenStyle::dashDot, CVPenStyle::dashDotDot, CVPenStyle::none};
    const int32_t style = rfInstanceEvalInteger(instance, row, settings.style);
    CVPen pen;
    // Numbers outside the list, among them kInsideFrame and negative ones, fall back to a solid
    // pen.
    pen.style = style >= 0 && style < int32_t(kStyles.size()) ? kStyles[size_t(style)] : CVPenStyle::solid;
    // Styles 1 to 5 and those above 6 get the thinnest pen; 0, 6 and negative numbers use the
    // width of the settings. So 7 is solid but thin, while 6 is solid and may be wide.
    const bool isStyled = pen.style != CVPenStyle::solid || style > kInsideFrame;
    // One pixel of the screen is scaled to dots of the printer. With 600 dots against 96 this
    // gives 600 / 96 = 6 after integer division; coarser printers still get 1.
    const int thinnest = instance.units.isOnPaper() ? std::max(1, instance.units.printerX / instance.units.screenX) : 1;
    pen.width = isStyled ? thinnest : std::max(1, rfInstanceEvalCoordinate(instance, row, settings.width));
    pen.color = rfResolveColor(uint32_t(rfInstanceEvalInteger(instance, row, settings.color, kWindowTextColor)));
    pen.gapColor = ground.color;
    pen.fillsGaps = ground.isOpaque;
    return pen;
}

// kHollow is also the value for a missing hatch. Both numbers lie beyond the styles listed in
// readBrush, so they end as an empty brush unless an earlier test takes them.
constexpr int kHollow = 7, kGroundAsBrush = 8;

CVBrush readBrush(RFInstance& instance, int row, const RFBrush& settings, const Ground& ground) {
    constexpr std::array kStyles = {
        CVBrushStyle::horizontal,      CVBrushStyle::backwardDiagonal, CVBrushStyle::vertical, CVBrushStyle::cross,
        CVBrushStyle::forwardDiagonal, CVBrushStyle::diagonalCross,    CVBrushStyle::solid};
    const int32_t hatch = rfInstanceEvalInteger(instance, row, settings.hatch, kHollow);
    // Without a colour of the ground, 8 goes on to the range test below and gives no brush.
    if (hatch == kGroundAsBrush && ground.hasColor)
        return CVBrush::solid(ground.color);
    if (hatch < 0 || hatch >= int32_t(kStyles.size()))
        return CVBrush::none();
    CVBrush brush;
    brush.style = kStyles[size_t(hatch)];
    brush.color = rfResolveColor(uint32_t(rfInstanceEvalInteger(instance, row, settings.color)));
    brush.gapColor = ground.color;
    brush.fillsGaps = ground.isOpaque;
    return brush;
}

} // namespace

int RFPaintService::VisitRect(RFRectGob& object) {
    paintShape(object, {});
    return 1;
}

int RFPaintService::VisitEllipse(RFEllipseGob& object) {
    paintShape(object, {.kind = CVShapeKind::ellipse});
    return 1;
}

int RFPaintService::VisitRoundRect(RFRoundRectGob& object) {
    // The size of the corners is evaluated for each row, like other coordinates, so it can differ
    // between rows.
    const CVSize corner{rfInstanceEvalCoordinate(m_instance, m_place.row, object.ellipseWidth),
                        rfInstanceEvalCoordinate(m_instance, m_place.row, object.ellipseHeight)};
    paintShape(object, {.kind = CVShapeKind::roundRectangle, .corner = corner});
    return 1;
}

void RFPaintService::paintShape(const RFShapeGob& object, CVShape shape) {
    const int row = m_place.row;
    shape.rect = rfObjectRowRect(m_instance, object, row).moved(m_place.origin.x, m_place.origin.y);
    const CVBackground background = rfReadBackground(m_instance, row, object.background);
    // A background that needs its own painting goes beneath the shape, but not for a hollow brush.
    // Pen and brush then get an empty Ground, because a filled gap or a brush in the ground's
    // colour would cover what was painted.
    const bool hasPaintedGround = ShrBackgroundNeedsPaint(background) &&
                                  rfInstanceEvalInteger(m_instance, row, object.brush.hatch, kHollow) != kHollow;
    const Ground ground = hasPaintedGround ? Ground() : groundOf(m_instance, row, object.background);
    const CVPen pen = readPen(m_instance, row, object.pen, ground);

    // Half the width of an outline is outside of the rectangle.
    CVShape outlined = shape;
    // The style is read again because readPen turns both 0 and 6 into a solid pen, and only 6 must
    // keep to the rectangle. Otherwise a pen of width 5 grows it by 5 / 2 = 2 on each side.
    if (pen.style == CVPenStyle::solid && rfInstanceEvalInteger(m_instance, row, object.pen.style) != kInsideFrame)
        outlined.rect = shape.rect.grown(pen.width / 2, pen.width / 2);
    // Emptiness is tested before growing, since a wide pen would give an empty shape some extent.
    // The need to paint is tested after growing, so that an outline reaching into the damaged area
    // is not missed.
    if (shape.rect.isEmpty() || !needsPaint(outlined.rect))
        return;
    const Cut cut(*this, outlined.rect);
    // Fills the shape itself, not the grown one, and must come before the outline, which would
    // otherwise be covered on its inner half.
    if (hasPaintedGround)
        rfPaintBackground(m_instance, m_device, background, shape);
    m_device.drawShape(outlined, pen, readBrush(m_instance, row, object.brush, ground));
}

// A sliding line keeps its length and direction.
int RFPaintService::VisitLine(RFLineGob& line) {
    const int row = m_place.row;
    const auto at = [&](const RFProperty& property) { return rfInstanceEvalCoordinate(m_instance, row, property); };
    // The shift is where the row puts the line less where its own coordinates put it. If GetX
    // gives 100, the row gives 140 and the origin is 10, both ends move by 50.
    const int32_t dx = m_place.origin.x + rfObjectRowX(m_instance, line, row) - line.GetX(m_instance, row);
    const int32_t dy = m_place.origin.y + rfObjectRowY(m_instance, line, row) - line.GetY(m_instance, row);
    const CVPoint from{at(line.x1) + dx, at(line.y1) + dy}, to{at(line.x2) + dx, at(line.y2) + dy};
    const CVPen pen = readPen(m_instance, row, line.pen, groundOf(m_instance, row, line.background));
    const bool isSlanting = from.x != to.x && from.y != to.y;
    // With a pen of width 4, a slanting line reaches 4 beyond its ends and a straight one 2.
    const int reach = isSlanting ? pen.width : pen.width / 2; // includes the corners at both ends
    // The added 1 keeps level and vertical lines from having an empty rectangle: with both ends at
    // y 20 it runs from 20 to 21.
    const CVRect covered =
        CVRect{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x) + 1, std::max(from.y, to.y) + 1}
            .grown(reach, reach);
    if (!needsPaint(covered))
        return 1;
    const Cut cut(*this, covered);
    m_device.drawLine(from, to, pen);
    return 1;
}
