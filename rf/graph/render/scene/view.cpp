/*
 * Projects points of a 3-D chart: centred and scaled, tilted by the elevation, turned by the
 * rotation, then drawn together by distance.
 */
#include "rf/graph/render/scene/view.h"

#include <cmath>

QMCPPVIEW::Turn::Turn(int degrees) : cos(std::cos(degrees * 6.283184 / 360)), sin(std::sin(degrees * 6.283184 / 360)) {}

QMCPPVIEW::QMCPPVIEW(const Box& box)
    : m_isFlat(false), m_box(box), m_elevation(-box.elevation), m_rotation(box.rotation) {}

QMCPPPOINT QMCPPVIEW::ProjectPoint(QMCPPPOINT point, int grain) const {
    if (m_isFlat)
        return point;
    const double depth = m_box.depth * grain, halfDepth = depth / 2;
    const CVPoint centre = {m_box.centre.x * grain, m_box.centre.y * grain};
    const double x = (point.x - centre.x) * m_box.scale * m_box.stretch, y = (centre.y - point.y) * m_box.scale;
    const double z = (point.z - halfDepth) * m_box.scale;
    const double up = y * m_elevation.cos - z * m_elevation.sin, tilted = y * m_elevation.sin + z * m_elevation.cos;
    // Leaving out the height keeps upright edges vertical on the screen.
    const double sideways = m_box.isUpright ? z * m_elevation.cos : tilted;
    const double right = x * m_rotation.cos - sideways * m_rotation.sin;
    const double away = x * m_rotation.sin + tilted * m_rotation.cos;
    const double strength = m_box.perspective == 0 ? 1 : m_box.perspective / 25.;
    const bool isParallel = depth == 0 || (m_box.isUpright && m_box.perspective <= 1); // from as far off as can be
    // The nearest plane of an unturned box has distance 1 and its far one 1 + strength: a
    // perspective of 50 shows the back at a third. What comes nearer is not enlarged, and a depth
    // of 0 must not reach the division.
    const double distance = isParallel ? 1 : std::max(1., (away + halfDepth) / depth * strength + 1);
    const CVPoint seen = {centre.x + m_box.shift.x * grain, centre.y + m_box.shift.y * grain};
    return {int(right / distance + seen.x + 0.5), int(seen.y - up / distance + 0.5), int(away + 0.5)};
}
