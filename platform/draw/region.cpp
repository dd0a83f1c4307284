/*
 * Keeps a set of pixels as a shared, unchanging QRegion, where a null pointer stands for the empty
 * set. Both constructors keep to that, and the queries here read through qt(), which lends one
 * static empty region instead of null.
 */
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

bool CVRegion::isRectangle() const {
    return qt().rectCount() == 1;
}
CVRect CVRegion::bounds() const {
    return fromQt(qt().boundingRect());
}
bool CVRegion::intersects(const CVRect& rect) const {
    return !rect.isEmpty() && qt().intersects(toQt(rect));
}
// An overlap of nothing becomes a null pointer in the constructor, so isEmpty holds for it.
CVRegion CVRegion::intersected(const CVRegion& other) const {
    return CVRegion(qt().intersected(other.qt()));
}
