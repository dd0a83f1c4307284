#include "platform/draw/region.h"

#include <QRegion>

namespace {
QRect toQt(const CVRect& rect) {
    return {rect.left, rect.top, rect.width(), rect.height()};
}
CVRect fromQt(const QRect& rect) {
    return CVRect::at(rect.x(), rect.y(), rect.width(), rect.height());
}
} // namespace

CVRegion::CVRegion(const CVRect& rect) {
    if (!rect.isEmpty())
        m_region = std::make_shared<const QRegion>(toQt(rect));
}

CVRegion::CVRegion(const QRegion& region) {
    if (!region.isEmpty())
        m_region = std::make_shared<const QRegion>(region);
}

const QRegion& CVRegion::qt() const {
    static const QRegion empty;
    return m_region ? *m_region : empty;
}

CVRect CVRegion::bounds() const {
    return fromQt(qt().boundingRect());
}
bool CVRegion::intersects(const CVRect& rect) const {
    return !rect.isEmpty() && qt().intersects(toQt(rect));
}
bool CVRegion::contains(CVPoint point) const {
    return qt().contains(QPoint(point.x, point.y));
}
CVRegion CVRegion::united(const CVRegion& other) const {
    return CVRegion(qt().united(other.qt()));
}
CVRegion CVRegion::intersected(const CVRegion& other) const {
    return CVRegion(qt().intersected(other.qt()));
}
CVRegion CVRegion::without(const CVRegion& other) const {
    return CVRegion(qt().subtracted(other.qt()));
}
CVRegion CVRegion::moved(int dx, int dy) const {
    return CVRegion(qt().translated(dx, dy));
}
bool CVRegion::operator==(const CVRegion& other) const {
    return qt() == other.qt();
}
