/*
 * Breaks bars, ribbons, profiles and pie slices into flat polygons and hands them to a scene. A
 * solid is its front plus what the edges of that front sweep on their way back, and a 3-D bar also
 * has a back. Faces list their corners clockwise as seen from outside, so the order of the corners
 * tells which way a face looks. The layers from under() rank the parts of one body.
 */
#include "rf/graph/render/scene/solids.h"

#include <algorithm>
#include <cmath>

namespace {

using enum BGRColorChoice;

// What an edge sweeps on its way back. It faces outwards when the edge runs clockwise around a front.
std::array<QMCPPPOINT, 4> side(CVPoint from, CVPoint to, int z, int depth) {
    return {{{from.x, from.y, z}, {from.x, from.y, z + depth}, {to.x, to.y, z + depth}, {to.x, to.y, z}}};
}

std::vector<QMCPPPOINT> atDepth(std::span<const CVPoint> corners, int z) {
    std::vector<QMCPPPOINT> points;
    points.reserve(corners.size());
    for (const CVPoint corner : corners)
        points.push_back({corner.x, corner.y, z});
    return points;
}

int signOf(int number) {
    return (number > 0) - (number < 0);
}

} // namespace

// One leg of a 45-degree line of this length, cut to whole pixels and then halved: a thickness of
// 10 gives 7.07, then 7, then 3.
int zivSolidBarOffset(int thickness) {
    return int(std::sqrt(0.5 * thickness * thickness)) / 2;
}

void zivAddSolidBar(BGRScene& scene, const BGRDRAWOBJECT& bar, const CVRect& front, int thickness, bool isLying) {
    const int offset = zivSolidBarOffset(thickness);
    // With an offset of 3 the edge from (0, 10) to (20, 10) becomes (0, 10), (3, 7), (23, 7), (20,
    // 10).
    auto swept = [&](CVPoint a, CVPoint b) {
        return std::array<CVPoint, 4>{{a, {a.x + offset, a.y - offset}, {b.x + offset, b.y - offset}, b}};
    };
    scene.addRectangle(bar, front);
    scene.addPolygon(bar.under(isLying ? 1 : 2), swept({front.left, front.top}, {front.right, front.top}), light);
    scene.addPolygon(bar.under(isLying ? 2 : 1), swept({front.right, front.top}, {front.right, front.bottom}), shade);
}

void zivAddBar3D(BGRScene& scene, const BGRDRAWOBJECT& bar, const CVRect& front, int z, int depth) {
    // Clockwise from the top left, so that side() turns outwards; the back takes them in reverse
    // to look the other way.
    const CVPoint a = {front.left, front.top}, b = {front.right, front.top};
    const CVPoint c = {front.right, front.bottom}, d = {front.left, front.bottom};
    scene.addFace(bar, atDepth(std::array{a, b, c, d}, z), color);
    scene.addFace(bar.under(1), side(a, b, z, depth), light);
    scene.addFace(bar.under(2), side(b, c, z, depth), shade);
    scene.addFace(bar.under(3), side(d, a, z, depth), color);
    scene.addFace(bar.under(4), side(c, d, z, depth), background);
    scene.addFace(bar.under(5), atDepth(std::array{d, c, b, a}, z + depth), shade);
}

void zivAddRibbon(BGRScene& scene, const BGRDRAWOBJECT& ribbon, CVPoint from, CVPoint to, int z, int depth) {
    scene.addPolygon3D(ribbon, side(from, to, z, depth), color);
}

// Needs at least two corners, and the last one is joined to the first.
void zivAddProfile(BGRScene& scene, const BGRDRAWOBJECT& body, std::span<const CVPoint> front, int z, int depth) {
    const bool isClockwise = zivSignedArea(front) <= 0;
    // Edges that go up or down against the first one are shaded: if the first rises, those that
    // fall are dark.
    const int firstWay = signOf(front[1].y - front[0].y);
    for (size_t i = 0; i < front.size(); i++) {
        const CVPoint from = front[i], to = front[(i + 1) % front.size()];
        const bool isBelow = isClockwise ? to.x < from.x : from.x < to.x;
        const BGRColorChoice choice = isBelow || signOf(to.y - from.y) * firstWay < 0 ? shade : light;
        // Equal neighbours would sweep a face without area.
        if (from != to)
            scene.addFace(body.under(1), isClockwise ? side(from, to, z, depth) : side(to, from, z, depth), choice);
    }
    std::vector<QMCPPPOINT> face = atDepth(front, z);
    if (!isClockwise)
        std::ranges::reverse(face);
    scene.addFace(body, face, color);
}

// No side of a ring can hide its top, so the tops come last.
void zivAddSlice3D(BGRScene& scene, BGRDRAWOBJECT slice, CVPoint centre, int radius, double start, double end, int z,
                   int depth) {
    // Set before under() is called, so that the rim inherits it; from here on all lengths are in
    // eighths of a pixel.
    const int grain = slice.grain = 8;
    std::vector<CVPoint> outline = zivArcPoints(centre, radius, start, end, grain);
    centre = {centre.x * grain, centre.y * grain};
    z *= grain;
    depth *= grain;
    BGRDRAWOBJECT rim = slice.under(1);
    rim.isSeamless = true;
    for (const size_t length :
         {size_t(2), size_t(1)}) // under each seam lies a longer piece, or paper would shine through
        for (size_t i = length; i < outline.size(); i++)
            scene.addFace(rim, side(outline[i - length], outline[i], z, depth), shade);
    scene.addFace(slice.under(1), side(centre, outline.front(), z, depth), shade);
    scene.addFace(slice.under(1), side(outline.back(), centre, z, depth), shade);
    // Added after the rim is done, or the rim would run on to the centre.
    outline.push_back(centre);
    scene.addFace(slice, atDepth(outline, z), color);
}
