// Colours that run into each other over a shape.
#include "platform/draw/painter_device.h"
#include "platform/draw/qt_shapes.h"

#include <QPainter>

#include <cmath>

namespace {
constexpr int kRings = 64; // of a rectangular gradient: more cannot be told apart

double degreesOf(const CVGradient& gradient) {
    return gradient.angle + (gradient.kind == CVGradientKind::vertical ? 90 : 0);
}

// The colour at a point of one run, from 0 to 1.
QColor colorAt(const CVGradient& gradient, double way) {
    const double focus = gradient.focus > 0 && gradient.focus < 100 ? gradient.focus / 100.0 : 1;
    double share = way <= focus ? way / focus : (1 - way) / (1 - focus);
    const double spread = std::clamp(gradient.spread, 1, 100) / 100.0;
    share = std::max(0.0, (share - (1 - spread)) / spread) * std::clamp(gradient.scale, 0, 100) / 100.0;

    const QColor from = cvToQt(gradient.from, gradient.fromTransparency);
    const QColor to = cvToQt(gradient.to, gradient.toTransparency);
    const auto mix = [share](int a, int b) { return int(std::lround(a + (b - a) * share)); };
    return {mix(from.red(), to.red()), mix(from.green(), to.green()), mix(from.blue(), to.blue()),
            mix(from.alpha(), to.alpha())};
}

QGradientStops stopsOf(const CVGradient& gradient) {
    const int runs = std::clamp(gradient.repetitions, 1, 1000);
    const double focus = std::clamp(gradient.focus, 0, 100) / 100.0;
    const double spread = std::clamp(gradient.spread, 1, 100) / 100.0;
    std::vector<double> bends = {0, 1};
    if (focus > 0 && focus < 1)
        bends = {0, focus * (1 - spread), focus, 1 - (1 - focus) * (1 - spread), 1};
    else if (spread < 1)
        bends = {0, 1 - spread, 1};
    QGradientStops stops;
    for (int run = 0; run < runs; ++run) {
        // Of two stops in one place only the later would count: a run ends just before the next begins.
        for (double bend : bends)
            stops.append({(run + std::min(bend, 0.9999)) / runs, colorAt(gradient, bend)});
    }
    return stops;
}

// From the middle outwards, in rings that lie on top of each other: rings side by side would show their seams on paper.
void fillRings(QPainter& painter, const QRectF& area, const CVGradient& gradient) {
    const int runs = std::clamp(gradient.repetitions, 1, 1000);
    const int rings = std::clamp(int(std::min(area.width(), area.height()) / 2), 1, kRings);
    const bool isOpaque = gradient.fromTransparency <= 0 && gradient.toTransparency <= 0;
    const auto ring = [&](int i) {
        const double way = std::min(1.0, double(i) / rings) / 2;
        const double x = area.width() * way, y = area.height() * way;
        return area.adjusted(x, y, -x, -y);
    };
    for (int i = 0; i < rings; ++i) {
        QPainterPath path;
        path.addRect(ring(i));
        if (!isOpaque)
            path.addRect(ring(i + 1));
        const double way = (rings - i - 0.5) / rings * runs;
        painter.fillPath(path, colorAt(gradient, way - std::floor(way)));
    }
}
} // namespace

void CVPainterDevice::fillGradient(const CVShape& shape, const CVGradient& gradient) {
    if (shape.rect.isEmpty())
        return;
    const QRectF area(cvToQt(shape.rect));
    const QPainterPath path = cvShapePath(shape, area);
    const QPointF center = area.center();

    if (gradient.kind == CVGradientKind::rectangular) {
        smoothEdges(false);
        m_painter->save();
        m_painter->setClipPath(path, Qt::IntersectClip);
        fillRings(*m_painter, area, gradient);
        restore();
        return;
    }

    smoothEdges(shape.kind != CVShapeKind::rectangle);
    if (gradient.kind == CVGradientKind::elliptic) {
        // From the middle outwards, up to the corners.
        QRadialGradient colors(QPointF(0, 0), std::sqrt(0.5));
        colors.setStops(stopsOf(gradient));
        QBrush brush(colors);
        brush.setTransform(QTransform::fromTranslate(center.x(), center.y()).scale(area.width(), area.height()));
        m_painter->fillPath(path, brush);
        return;
    }

    // The colours run from corner to corner of the area as seen along the angle.
    const double angle = degreesOf(gradient) * M_PI / 180;
    const double x = std::cos(angle), y = std::sin(angle);
    const double reach = (std::abs(x) * area.width() + std::abs(y) * area.height()) / 2;
    QLinearGradient colors(center - QPointF(x, y) * reach, center + QPointF(x, y) * reach);
    colors.setStops(stopsOf(gradient));
    m_painter->fillPath(path, colors);
}
