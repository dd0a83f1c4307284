/*
 * Paints a part of a paper onto an image, scaled for the screen. The constructor sets up the
 * image, the transform and the clip, on which the later fills rely. Fills and strokes are widened
 * where they would be thinner than a screen pixel, and take ends the painting before it hands out
 * the image.
 */
#include "platform/draw/pictures/sheet_picture.h"

#include "platform/desktop/application.h"
#include "platform/draw/qt_shapes.h"

#include <QImage>
#include <QPainter>

#include <algorithm>
#include <cmath>

// Exactly one pixel of the screen has its middle in a stretch as long as itself. Of a line along the edge of what is
// seen, such as a row's own, it must not lie beyond.
static void coverPixel(double& from, double& to, double pixel, double first, double last) {
    if (to - from >= pixel)
        return;
    // With a pixel of 4, 10 to 11 becomes 8.5 to 12.5, or 8 to 12 if nothing is seen beyond 12.
    // The inner max keeps the limits in order when less than a pixel is seen.
    from = std::clamp((from + to - pixel) / 2, first, std::max(first, last - pixel));
    to = from + pixel;
}

CVSheetPicture::CVSheetPicture(const CVDeviceMetrics& sheet, const CVRect& part, double scaleX, double scaleY)
    : CVPainterDevice(sheet), m_screenPixel(1 / std::min(scaleX, scaleY)) {
    cvEnsureApplication();
    m_image = std::make_unique<QImage>(std::max(part.width(), 1), std::max(part.height(), 1), QImage::Format_RGB32);
    m_image->fill(Qt::white);
    begin(*m_image);
    // The part counts in screen pixels, so the shift comes before the scale.
    translate(-part.left, -part.top);
    scale(scaleX, scaleY);
    // Without a clip clipBoundingRect is empty, and fillRect would draw nothing.
    painter().setClipRect(painter().worldTransform().inverted().mapRect(QRectF(m_image->rect())).toAlignedRect());
}

CVSheetPicture::~CVSheetPicture() {
    // The image is destroyed before the base class, so painting on it must be over by then.
    end();
}

CVPicture CVSheetPicture::take() {
    end();
    return CVPicture(*m_image);
}

CVRect CVSheetPicture::clipBounds() const {
    const QRect bounds = painter().clipBoundingRect().toAlignedRect();
    const CVSize size = metrics().size;
    return CVRect::at(bounds.x(), bounds.y(), bounds.width(), bounds.height())
        .intersected({0, 0, size.width, size.height});
}

void CVSheetPicture::fillRect(const CVRect& rect, CVColor color, int transparency) {
    if (rect.isEmpty())
        return;
    const QRectF seen = painter().clipBoundingRect();
    double left = rect.left, top = rect.top, right = rect.right, bottom = rect.bottom;
    // Must precede the widening, which would pull a rectangle from outside into what is seen.
    if (!seen.intersects(QRectF(cvToQt(rect))))
        return;
    coverPixel(left, right, m_screenPixel, seen.left(), seen.right());
    coverPixel(top, bottom, m_screenPixel, seen.top(), seen.bottom());
    smoothEdges(painter().worldTransform().type() > QTransform::TxScale);
    painter().fillRect(QRectF(QPointF(left, top), QPointF(right, bottom)), cvToQt(color, transparency));
}

void CVSheetPicture::strokePath(const QPainterPath& path, const QPen& pen) {
    QPen seen = pen;
    seen.setWidthF(std::max(pen.widthF(), m_screenPixel));
    if (pen.style() != Qt::SolidLine) { // dashes are measured in widths of the pen
        // A pen of 1 widened to 4 turns a dash of 8 widths into one of 2, which is as long as
        // before.
        QList<qreal> dashes = pen.dashPattern();
        for (qreal& length : dashes)
            length *= pen.widthF() / seen.widthF();
        seen.setDashPattern(dashes);
    }
    CVPainterDevice::strokePath(path, seen);
}
