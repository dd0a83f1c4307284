#include "rf/graph/render/scene/view.h"

#include <cmath>

QMCPPVIEW::Turn::Turn(int degrees) : cos(std::cos(degrees * 6.283184 / 360)), sin(std::sin(degrees * 6.283184 / 360)) {}

double QMCPPVIEW::Turn::scaleToFit(double length, double depth) const {
    const double turned = std::abs(length * cos) + std::abs(2 * depth * sin);
    return turned <= length ? 1 : 1.3 * length / turned;
}

QMCPPVIEW::QMCPPVIEW(const Box& box)
    : m_isFlat(false), m_box(box), m_elevation(-box.elevation), m_rotation(box.rotation), m_scale(0.8) {
    if (box.isFitted && box.size.width > 0 && box.size.height > 0)
        m_scale = std::min({m_scale, m_elevation.scaleToFit(box.size.height, box.depth),
                            m_rotation.scaleToFit(box.size.width, box.depth)});
}

QMCPPPOINT QMCPPVIEW::ProjectPoint(QMCPPPOINT point) const {
    if (m_isFlat)
        return point;
    const double halfDepth = 0.5 * m_box.depth;
    const double x = (point.x - m_box.centre.x) * m_scale, y = (m_box.centre.y - point.y) * m_scale;
    const double z = (point.z - halfDepth) * m_scale;
    const double up = y * m_elevation.cos - z * m_elevation.sin, tilted = y * m_elevation.sin + z * m_elevation.cos;
    const double right = x * m_rotation.cos - tilted * m_rotation.sin;
    const double away = x * m_rotation.sin + tilted * m_rotation.cos;
    const double strength = m_box.perspective == 0 ? 1 : m_box.perspective / 25.;
    const double distance = m_box.depth > 0 ? std::max(1., (away + halfDepth) / m_box.depth * strength + 1) : 1;
    return {int(right / distance + m_box.centre.x + 0.5), int(m_box.centre.y - up / distance + 0.5), int(away + 0.5)};
}
