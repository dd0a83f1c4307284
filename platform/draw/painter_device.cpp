#include "platform/draw/painter_device.h"

#include "platform/application.h"
#include "platform/draw/glyphs.h"
#include "platform/draw/qt_shapes.h"

#include <QImage>
#include <QPaintEngine>
#include <QPainter>

#include <cmath>

namespace {
QPointF pixelCenter(CVPoint point) {
    return {point.x + 0.5, point.y + 0.5};
}

QPen strokeOf(const CVPen& pen, double scale) {
    static const QList<qreal> patterns[] = {{}, {18, 6}, {3, 3}, {9, 6, 3, 6}, {9, 3, 3, 3, 3, 3}};
    const int width = std::max(pen.width, 1);
    QPen stroke(cvToQt(pen.color), width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    if (pen.style == CVPenStyle::solid)
        return stroke;
    QList<qreal> pattern = patterns[int(pen.style)];
    for (qreal& length : pattern)
        length *= scale / width;
    stroke.setDashPattern(pattern);
    return stroke;
}
} // namespace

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

CVPainterDevice::CVPainterDevice(const CVDeviceMetrics& metrics)
    : m_metrics(metrics), m_painter(std::make_unique<QPainter>()) {}
CVPainterDevice::~CVPainterDevice() = default;

void CVPainterDevice::begin(QPaintDevice& surface) {
    m_painter->begin(&surface);
    m_painter->setRenderHints(QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    m_textColor.reset();
}

void CVPainterDevice::end() {
    if (m_painter->isActive())
        m_painter->end();
}

void CVPainterDevice::save() {
    m_painter->save();
}

void CVPainterDevice::restore() {
    m_painter->restore();
    m_textColor.reset();
}

void CVPainterDevice::translate(double dx, double dy) {
    m_painter->translate(dx, dy);
}
void CVPainterDevice::scale(double x, double y) {
    m_painter->scale(x, y);
}

void CVPainterDevice::rotate(double degrees, CVPoint about) {
    m_painter->translate(about.x, about.y);
    m_painter->rotate(degrees);
    m_painter->translate(-about.x, -about.y);
}

void CVPainterDevice::clip(const CVRegion& region) {
    if (region.qt().rectCount() <= 1)
        m_painter->setClipRect(region.qt().boundingRect(), Qt::IntersectClip);
    else
        m_painter->setClipRegion(region.qt(), Qt::IntersectClip);
}

void CVPainterDevice::clipShape(const CVShape& shape) {
    m_painter->setClipPath(cvShapePath(shape, QRectF(cvToQt(shape.rect))), Qt::IntersectClip);
}

CVRect CVPainterDevice::clipBounds() const {
    const QRectF whole(0, 0, m_metrics.printable.width, m_metrics.printable.height);
    const QRectF page = m_painter->worldTransform().inverted().mapRect(whole);
    const QRect bounds =
        (m_painter->hasClipping() ? page.intersected(m_painter->clipBoundingRect()) : page).toAlignedRect();
    return CVRect::at(bounds.x(), bounds.y(), bounds.width(), bounds.height());
}

void CVPainterDevice::smoothEdges(bool on) {
    if (m_painter->testRenderHint(QPainter::Antialiasing) != on)
        m_painter->setRenderHint(QPainter::Antialiasing, on);
}

void CVPainterDevice::fillRect(const CVRect& rect, CVColor color, int transparency) {
    if (rect.isEmpty() || transparency >= 100)
        return;
    smoothEdges(m_painter->worldTransform().type() > QTransform::TxScale);
    m_painter->fillRect(cvToQt(rect), cvToQt(color, transparency));
}

void CVPainterDevice::invertRect(const CVRect& rect) {
    if (rect.isEmpty() || !m_painter->paintEngine()->hasFeature(QPaintEngine::BlendModes))
        return;
    const QPainter::CompositionMode mode = m_painter->compositionMode();
    m_painter->setCompositionMode(QPainter::CompositionMode_Difference);
    fillRect(rect, kWhite);
    m_painter->setCompositionMode(mode);
}

void CVPainterDevice::fillPath(const QPainterPath& path, const CVBrush& brush) {
    if (brush.style == CVBrushStyle::none)
        return;
    smoothEdges(true);
    if (brush.style == CVBrushStyle::solid) {
        m_painter->fillPath(path, cvToQt(brush.color, brush.transparency));
        return;
    }
    if (brush.fillsGaps)
        m_painter->fillPath(path, cvToQt(brush.gapColor, brush.transparency));

    // Hatches are as far apart on paper as on the screen.
    const double scale = m_metrics.dpiX / 96.0;
    const double step = 8 * scale;
    const QRectF area = path.boundingRect();
    const double size = std::max(area.width(), area.height()) + step;
    const double left = std::floor(area.left() / step) * step, top = std::floor(area.top() / step) * step;
    QPainterPath lines;
    const auto addLines = [&](double startX, double startY, double stepX, double stepY, double dx, double dy) {
        for (int i = 0; i * step <= 2 * size; ++i) {
            lines.moveTo(startX + i * stepX, startY + i * stepY);
            lines.lineTo(startX + i * stepX + dx, startY + i * stepY + dy);
        }
    };
    const double half = 0.5 * scale;
    const bool isCross = brush.style == CVBrushStyle::cross,
               isDiagonalCross = brush.style == CVBrushStyle::diagonalCross;
    if (brush.style == CVBrushStyle::horizontal || isCross)
        addLines(left, top + half, 0, step, size + step, 0);
    if (brush.style == CVBrushStyle::vertical || isCross)
        addLines(left + half, top, step, 0, 0, size + step);
    if (brush.style == CVBrushStyle::forwardDiagonal || isDiagonalCross)
        addLines(left - std::ceil(size / step) * step, top, step, 0, size + step, size + step);
    if (brush.style == CVBrushStyle::backwardDiagonal || isDiagonalCross)
        addLines(left, top, step, 0, -size - step, size + step);
    m_painter->save();
    m_painter->setClipPath(path, Qt::IntersectClip);
    m_painter->strokePath(lines, QPen(cvToQt(brush.color, brush.transparency), scale));
    m_painter->restore();
    m_textColor.reset();
}

void CVPainterDevice::strokePath(const QPainterPath& path, const CVPen& pen) {
    smoothEdges(true);
    if (pen.fillsGaps && pen.style != CVPenStyle::solid)
        m_painter->strokePath(path, QPen(cvToQt(pen.gapColor), std::max(pen.width, 1), Qt::SolidLine, Qt::FlatCap));
    m_painter->strokePath(path, strokeOf(pen, m_metrics.dpiX / 96.0));
}

void CVPainterDevice::drawShape(const CVShape& shape, const CVPen& pen, const CVBrush& brush) {
    const CVRect& rect = shape.rect;
    if (rect.isEmpty())
        return;
    const bool isRectangle = shape.kind == CVShapeKind::rectangle;
    if (pen.style == CVPenStyle::none) {
        const CVRect area{rect.left, rect.top, rect.right - 1, rect.bottom - 1};
        if (isRectangle && brush.style == CVBrushStyle::solid)
            fillRect(area, brush.color, brush.transparency);
        else
            fillPath(cvShapePath(shape, QRectF(cvToQt(area))), brush);
        return;
    }

    const int width = std::clamp(pen.width, 1, std::max(1, std::min(rect.width(), rect.height()) / 2));
    if (isRectangle && pen.style == CVPenStyle::solid) {
        const CVRect inner = rect.grown(-width, -width);
        if (brush.style == CVBrushStyle::solid)
            fillRect(inner, brush.color, brush.transparency);
        else
            fillPath(cvShapePath(shape, QRectF(cvToQt(inner))), brush);
        fillRect({rect.left, rect.top, rect.right, rect.top + width}, pen.color);
        fillRect({rect.left, rect.bottom - width, rect.right, rect.bottom}, pen.color);
        fillRect({rect.left, rect.top + width, rect.left + width, rect.bottom - width}, pen.color);
        fillRect({rect.right - width, rect.top + width, rect.right, rect.bottom - width}, pen.color);
        return;
    }
    const double half = width / 2.0;
    const QPainterPath outline = cvShapePath(shape, QRectF(cvToQt(rect)).adjusted(half, half, -half, -half));
    fillPath(outline, brush);
    strokePath(outline, pen);
}

void CVPainterDevice::drawLine(CVPoint from, CVPoint to, const CVPen& pen) {
    if (pen.style == CVPenStyle::none || from == to)
        return;
    const int width = std::max(pen.width, 1);
    const bool isHorizontal = from.y == to.y;
    if (!isHorizontal && from.x != to.x) {
        QPainterPath path(pixelCenter(from));
        path.lineTo(pixelCenter(to));
        strokePath(path, pen);
        return;
    }

    // The pixel that a line ends on is left out, whichever way it runs.
    CVRect area{from.x, from.y, to.x, to.y};
    if (isHorizontal)
        area = {std::min(from.x, to.x + 1), from.y - width / 2, std::max(to.x, from.x + 1), from.y - width / 2 + width};
    else
        area = {from.x - width / 2, std::min(from.y, to.y + 1), from.x - width / 2 + width, std::max(to.y, from.y + 1)};
    if (pen.style == CVPenStyle::solid) {
        fillRect(area, pen.color);
        return;
    }
    const QRectF exact = QRectF(cvToQt(area));
    QPainterPath path(isHorizontal ? QPointF(exact.left(), exact.center().y())
                                   : QPointF(exact.center().x(), exact.top()));
    path.lineTo(isHorizontal ? QPointF(exact.right(), exact.center().y())
                             : QPointF(exact.center().x(), exact.bottom()));
    strokePath(path, pen);
}

void CVPainterDevice::drawPolyline(std::span<const CVPoint> points, const CVPen& pen) {
    for (std::size_t i = 1; i < points.size(); ++i)
        drawLine(points[i - 1], points[i], pen);
}

void CVPainterDevice::drawPolygon(std::span<const CVPoint> points, const CVPen& pen, const CVBrush& brush) {
    if (points.size() < 2)
        return;
    QPainterPath path(pixelCenter(points[0]));
    for (CVPoint point : points.subspan(1))
        path.lineTo(pixelCenter(point));
    path.closeSubpath();
    fillPath(path, brush);
    if (pen.style != CVPenStyle::none)
        strokePath(path, pen);
}

void CVPainterDevice::drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source,
                                  int transparency) {
    if (!picture || target.isEmpty() || source.isEmpty() || transparency >= 100)
        return;
    smoothEdges(false);
    const double opacity = m_painter->opacity();
    if (transparency > 0)
        m_painter->setOpacity(opacity * (100 - transparency) / 100);
    m_painter->drawImage(cvToQt(target), picture.qt(), cvToQt(source));
    if (transparency > 0)
        m_painter->setOpacity(opacity);
}

void CVPainterDevice::drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                                   const CVLineStyle& style) {
    if (text.empty() || style.transparency >= 100)
        return;
    const std::pair color(style.color, style.transparency);
    if (m_textColor != color) {
        m_painter->setPen(cvToQt(style.color, style.transparency));
        m_textColor = color;
    }
    CVGlyphs::of(font).draw(*m_painter, text, QPointF(x, baseline), style);
}

CVPictureDevice::CVPictureDevice(CVSize size, int dpi, CVColor ground)
    : CVPainterDevice({CVDeviceKind::picture, dpi, dpi, size, size}) {
    cvEnsureApplication();
    m_image = std::make_unique<QImage>(std::max(size.width, 1), std::max(size.height, 1), QImage::Format_RGB32);
    m_image->fill(cvToQt(ground));
    begin(*m_image);
}

CVPictureDevice::~CVPictureDevice() {
    end();
}
CVPicture CVPictureDevice::picture() const {
    return CVPicture(m_image->copy());
}
