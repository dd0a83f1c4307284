#include "rf/graph/render/scene/view.h"

#include <cmath>

QMCPPVIEW::Turn::Turn(int degrees) : cos(std::cos(degrees * 6.283184 / 360)), sin(std::sin(degrees * 6.283184 / 360)) {}

double QMCPPVIEW::Turn::scaleToFit(double length, double depth) const {
    const double turned = std::abs(length * cos) + std::abs(2 * depth * sin);
    return turned <= length ? 1 : 1.3 * length / turned;
}

QMCPPVIEW::QMCPPVIEW(const Box& box)
    : m_isFlat(false), m_box(box), m_elevation(-box.elevation), m_rotation(box.rotation), m_scale(box.largestScale) {
    if (box.isFitted && box.size.width > 0 && box.size.height > 0)
        m_scale = std::min({m_scale, m_elevation.scaleToFit(box.size.height, box.depth),
                            m_rotation.scaleToFit(box.size.width, box.depth)});
}

QMCPPPOINT QMCPPVIEW::ProjectPoint(QMCPPPOINT point, int grain) const {
    if (m_isFlat)
        return point;
    const double depth = m_box.depth * grain, halfDepth = depth / 2;
    const CVPoint centre = {m_box.centre.x * grain, m_box.centre.y * grain};
    const double x = (point.x - centre.x) * m_scale, y = (centre.y - point.y) * m_scale;
    const double z = (point.z - halfDepth) * m_scale;
    const double up = y * m_elevation.cos - z * m_elevation.sin, tilted = y * m_elevation.sin + z * m_elevation.cos;
    const double right = x * m_rotation.cos - tilted * m_rotation.sin;
    const double away = x * m_rotation.sin + tilted * m_rotation.cos;
    const double strength = m_box.perspective == 0 ? 1 : m_box.perspective / 25.;
    const double distance = depth > 0 ? std::max(1., (away + halfDepth) / depth * strength + 1) : 1;
    return {int(right / distance + centre.x + 0.5), int(centre.y - up / distance + 0.5), int(away + 0.5)};
}
