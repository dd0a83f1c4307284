/*
 * Turns shapes, lines, polygons and slices into QPainterPaths or plain rectangles and passes them
 * to the derived device. The public methods settle which pixels are covered; fill and stroke then
 * add brush and pen, and the device paints behind clipPath, fillPath and strokePath. drawPolygon
 * and strokePolyline put their points in the middles of pixels, fillPolygon and clipPolygon on the
 * corners. m_edges is shared state: it is set before a path is handed on, because the device can
 * ask for it through edges() while it paints.
 */
#include "platform/draw/path_device.h"

#include "platform/draw/qt_shapes.h"

#include <QPen>

#include <cmath>

namespace {
constexpr double kHatchStep = 8; // pixels of the screen

QPointF pixelCenter(CVPoint point) {
    return {point.x + 0.5, point.y + 0.5};
}

// `inset` is 0 for the corners of the pixels, a half for their middles.
QPainterPath pathThrough(std::span<const CVPoint> points, double inset) {
    QPainterPath path;
    path.reserve(int(points.size()) + 1);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const QPointF at(points[i].x + inset, points[i].y + inset);
        i == 0 ? path.moveTo(at) : path.lineTo(at);
    }
    return path;
}

// Angles count counter-clockwise in degrees, as in Qt: with `from` to the right of the centre and
// `to` straight above it, the sweep is 90, the upper right quarter. Where both lie in the same
// direction the sweep is 0, which stands for the whole disc.
QPainterPath slicePath(const CVSlice& slice) {
    const QPointF centre = pixelCenter(slice.centre);
    const QRectF disc(centre.x() - slice.radius, centre.y() - slice.radius, 2. * slice.radius, 2. * slice.radius);
    const QLineF from(centre, pixelCenter(slice.from));
    const double sweep = from.angleTo({centre, pixelCenter(slice.to)});
    QPainterPath path;
    if (sweep == 0) {
        path.addEllipse(disc);
        return path;
    }
    path.moveTo(centre);
    // arcTo first draws a straight line from the centre to the start of the arc, and closing the
    // path adds the other side of the slice.
    path.arcTo(disc, from.angle(), sweep);
    path.closeSubpath();
    return path;
}

// Dashes and hatches are as long and as far apart on paper as on the screen.
double screenPixel(const CVDevice& device) {
    return device.metrics().dpiX / 96.0;
}

QPen strokeOf(const CVPen& pen, double scale) {
    static const QList<qreal> patterns[] = {{}, {18, 6}, {3, 3}, {9, 6, 3, 6}, {9, 3, 3, 3, 3, 3}};
    const int width = std::max(pen.width, 1);
    QPen stroke(cvToQt(pen.color), width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    if (pen.style == CVPenStyle::solid)
        return stroke;
    QList<qreal> pattern = patterns[int(pen.style)];
    // Qt measures dashes in pen widths, so pixels are divided by the width. A dash of 18 with a
    // pen of 3 becomes 6 at 96 dpi, and 12 at 192 dpi, which is 36 device pixels.
    for (qreal& length : pattern)
        length *= scale / width;
    stroke.setDashPattern(pattern);
    return stroke;
}
} // namespace

// The corner size is the full width and height of the corner's ellipse, so half of it is the
// radius. The radius stops at half the area: a corner 40 wide on an area 30 wide gets 15, not 20.
QPainterPath cvShapePath(const CVShape& shape, const QRectF& area) {
    QPainterPath path;
    if (shape.kind == CVShapeKind::ellipse)
        path.addEllipse(area);
    else if (shape.kind == CVShapeKind::roundRectangle)
        path.addRoundedRect(area, std::min(shape.corner.width / 2.0, area.width() / 2),
                            std::min(shape.corner.height / 2.0, area.height() / 2));
    else
        path.addRect(area);
    return path;
}

void CVPathDevice::clipShape(const CVShape& shape) {
    if (shape.kind == CVShapeKind::rectangle)
        clip(shape.rect);
    else
        clipPath(cvShapePath(shape, QRectF(cvToQt(shape.rect))));
}

// A hatched brush paints the gap colour first, if it has one, and the lines over it. With no
// brush, m_edges stays as it was.
void CVPathDevice::fill(const QPainterPath& path, const CVBrush& brush, CVEdges edges) {
    if (brush.style == CVBrushStyle::none)
        return;
    m_edges = edges;
    if (brush.style == CVBrushStyle::solid) {
        fillPath(path, brush.color, brush.transparency);
        return;
    }
    if (brush.fillsGaps)
        fillPath(path, brush.gapColor, brush.transparency);
    hatch(path, brush);
}

// Builds the lines larger than the shape and lets the clip trim them. At 96 dpi, an area 40 wide
// and 30 high gives a size of 56 and 15 lines, 8 pixels apart.
void CVPathDevice::hatch(const QPainterPath& path, const CVBrush& brush) {
    const double width = screenPixel(*this), step = kHatchStep * width;
    const QRectF area = path.boundingRect().intersected(cvToQt(clipBounds())); // a shape may be of any size
    const double size = std::max(area.width(), area.height()) + 2 * step;
    // Rounding down to a multiple of the step ties the lines to the origin of the device and not
    // to the shape, so hatches of neighbouring shapes meet. At 96 dpi a left edge of 21 starts at
    // 16.
    const double left = std::floor(area.left() / step) * step, top = std::floor(area.top() / step) * step;
    QPainterPath lines;
    const auto addLines = [&](double startX, double startY, double stepX, double stepY, double dx, double dy) {
        // Twice the size is needed because diagonals start up to one size beside the area and lean
        // across it.
        for (int i = 0; i * step <= 2 * size; ++i) {
            lines.moveTo(startX + i * stepX, startY + i * stepY);
            lines.lineTo(startX + i * stepX + dx, startY + i * stepY + dy);
        }
    };
    const bool isCross = brush.style == CVBrushStyle::cross;
    const bool isDiagonalCross = brush.style == CVBrushStyle::diagonalCross;
    // Half a line width is added so that the stroke fills whole pixels instead of straddling two
    // rows.
    if (brush.style == CVBrushStyle::horizontal || isCross)
        addLines(left, top + width / 2, 0, step, size + step, 0);
    if (brush.style == CVBrushStyle::vertical || isCross)
        addLines(left + width / 2, top, step, 0, 0, size + step);
    // The start moves left by whole steps, which keeps the diagonals on the same grid.
    if (brush.style == CVBrushStyle::forwardDiagonal || isDiagonalCross)
        addLines(left - std::ceil(size / step) * step, top, step, 0, size + step, size + step);
    if (brush.style == CVBrushStyle::backwardDiagonal || isDiagonalCross)
        addLines(left, top, step, 0, -size - step, size + step);

    // The state is saved because this clip is meant for the hatch lines alone.
    CVSavedState saved(*this);
    clipPath(path);
    strokePath(lines, QPen(cvToQt(brush.color, brush.transparency), width, Qt::SolidLine, Qt::FlatCap));
}

void CVPathDevice::stroke(const QPainterPath& path, const CVPen& pen, CVEdges edges) {
    m_edges = edges;
    // The gaps are coloured by a solid line of the same width underneath, so it has to come before
    // the dashes.
    if (pen.fillsGaps && pen.style != CVPenStyle::solid)
        strokePath(path, QPen(cvToQt(pen.gapColor), std::max(pen.width, 1), Qt::SolidLine, Qt::FlatCap));
    strokePath(path, strokeOf(pen, screenPixel(*this)));
}

void CVPathDevice::drawShape(const CVShape& shape, const CVPen& pen, const CVBrush& brush) {
    const CVRect& rect = shape.rect;
    if (rect.isEmpty())
        return;
    const bool isRectangle = shape.kind == CVShapeKind::rectangle;
    const auto fillArea = [&](const CVRect& area) {
        if (isRectangle && brush.style == CVBrushStyle::solid)
            fillRect(area, brush.color, brush.transparency);
        else if (!area.isEmpty())
            fill(cvShapePath(shape, QRectF(cvToQt(area))), brush);
    };
    // Without a pen the last row and column stay free: a rectangle from 0 to 10 is filled from 0
    // to 9. Callers that want the full area must pass one pixel more.
    if (pen.style == CVPenStyle::none) {
        fillArea({rect.left, rect.top, rect.right - 1, rect.bottom - 1});
        return;
    }

    // The border lies inside the rectangle and takes at most half of its shorter side, so a pen of
    // 8 on a rectangle of 10 by 5 is drawn 2 wide here.
    const int width = std::clamp(pen.width, 1, std::max(1, std::min(rect.width(), rect.height()) / 2));
    if (isRectangle && pen.style == CVPenStyle::solid) {
        fillArea(rect.grown(-width, -width));
        // The top and bottom bands take the corners; the side bands cover just the rows between
        // them.
        fillRect({rect.left, rect.top, rect.right, rect.top + width}, pen.color);
        fillRect({rect.left, rect.bottom - width, rect.right, rect.bottom}, pen.color);
        fillRect({rect.left, rect.top + width, rect.left + width, rect.bottom - width}, pen.color);
        fillRect({rect.right - width, rect.top + width, rect.right, rect.bottom - width}, pen.color);
        return;
    }
    const double half = width / 2.0;
    const QPainterPath outline = cvShapePath(shape, QRectF(cvToQt(rect)).adjusted(half, half, -half, -half));
    fill(outline, brush);
    stroke(outline, pen);
}

// Slanted lines become paths from pixel middle to pixel middle. Horizontal and vertical ones are
// worked out as rectangles of whole pixels, so they stay sharp. A line of no length draws nothing.
void CVPathDevice::drawLine(CVPoint from, CVPoint to, const CVPen& pen) {
    if (pen.style == CVPenStyle::none || from == to)
        return;
    const int width = std::max(pen.width, 1);
    const bool isHorizontal = from.y == to.y;
    if (!isHorizontal && from.x != to.x) {
        QPainterPath path(pixelCenter(from));
        path.lineTo(pixelCenter(to));
        stroke(path, pen);
        return;
    }

    // The pixel that a line ends on is left out, whichever way it runs.
    const auto along = [](int a, int b) { return a < b ? std::pair(a, b) : std::pair(b + 1, a + 1); };
    // From 2 to 5 this covers the pixels 2, 3 and 4; from 5 to 2 it covers 5, 4 and 3.
    CVRect area;
    if (isHorizontal) {
        std::tie(area.left, area.right) = along(from.x, to.x);
        // Integer division puts the odd row of an even width above the line: at y 10 a width of 3
        // covers rows 9 to 11, a width of 2 rows 9 and 10.
        area.top = from.y - width / 2;
        area.bottom = area.top + width;
    } else {
        std::tie(area.top, area.bottom) = along(from.y, to.y);
        area.left = from.x - width / 2;
        area.right = area.left + width;
    }
    if (pen.style == CVPenStyle::solid) {
        fillRect(area, pen.color);
        return;
    }
    // Dashes run along the middle of the same rectangle, so they cover the rows or columns a solid
    // line would. They count from the left or top end, whichever way the line was given.
    const QRectF exact(cvToQt(area));
    const QPointF middle = exact.center();
    QPainterPath path(isHorizontal ? QPointF(exact.left(), middle.y()) : QPointF(middle.x(), exact.top()));
    path.lineTo(isHorizontal ? QPointF(exact.right(), middle.y()) : QPointF(middle.x(), exact.bottom()));
    stroke(path, pen);
}

// Each segment is a line of its own, so dashes begin anew at every point.
void CVPathDevice::drawPolyline(std::span<const CVPoint> points, const CVPen& pen) {
    for (std::size_t i = 1; i < points.size(); ++i)
        drawLine(points[i - 1], points[i], pen);
}

void CVPathDevice::drawPolygon(std::span<const CVPoint> points, const CVPen& pen, const CVBrush& brush) {
    if (points.size() < 2)
        return;
    QPainterPath path = pathThrough(points, 0.5);
    path.closeSubpath();
    fill(path, brush);
    if (pen.style != CVPenStyle::none)
        stroke(path, pen);
}

void CVPathDevice::clipPolygon(std::span<const CVPoint> corners) {
    // Too few corners enclose nothing, so the clip is narrowed to an empty rectangle; returning
    // without a clip would let everything through.
    if (corners.size() < 3)
        return clip(CVRect());
    QPainterPath path = pathThrough(corners, 0);
    path.closeSubpath();
    clipPath(path);
}

// Corners lie on pixel corners, so a square from 0 to 4 covers exactly 4 by 4 pixels.
void CVPathDevice::fillPolygon(std::span<const CVPoint> corners, const CVBrush& brush, CVEdges edges) {
    if (corners.size() < 3)
        return;
    QPainterPath path = pathThrough(corners, 0);
    path.closeSubpath();
    fill(path, brush, edges);
}

void CVPathDevice::strokePolyline(std::span<const CVPoint> points, const CVPen& pen, CVEdges edges) {
    // The time that a wide stroke takes grows with the square of how often it crosses itself.
    constexpr std::size_t kStretch = 128;
    if (pen.style == CVPenStyle::none)
        return;
    QPen line = strokeOf(pen, screenPixel(*this));
    line.setJoinStyle(Qt::BevelJoin); // pointed corners would reach beyond the points
    m_edges = edges;
    // Each stretch takes one point more than it advances, so neighbours share a point and the line
    // has no gap. 300 points give the stretches 0 to 128, 128 to 256 and 256 to 299. Dashes start
    // again with each stretch.
    for (std::size_t first = 0; first + 1 < points.size(); first += kStretch) {
        const QPainterPath path =
            pathThrough(points.subspan(first, std::min(kStretch + 1, points.size() - first)), 0.5);
        if (pen.fillsGaps)
            strokePath(path, QPen(cvToQt(pen.gapColor), line.width(), Qt::SolidLine, Qt::FlatCap));
        strokePath(path, line);
    }
}

void CVPathDevice::drawSlice(const CVSlice& slice, const CVPen& pen, const CVBrush& brush, CVEdges edges) {
    if (slice.radius <= 0)
        return;
    const QPainterPath path = slicePath(slice);
    fill(path, brush, edges);
    if (pen.style != CVPenStyle::none)
        stroke(path, pen, edges);
}
