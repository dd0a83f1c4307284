/*
 * Turns the areas of a drawn chart into polygons and finds which axis lies under a point. An
 * object kind is mapped to an area, and the area to four corners: those of its flat rectangle, or
 * in a 3-D chart mostly an edge sent through the projection and then swept sideways, down or up.
 * The hit test asks for these outlines axis by axis. Nothing is stored here, so results are those
 * of the drawing that the caller passes in.
 */
#include "rf/graph/model/plot_planes.h"

#include "rf/graph/model/graph.h"

#include <cmath>

namespace {

using Polygon = std::vector<CVPoint>;

Polygon cornersOf(const CVRect& rect) {
    return {{rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}};
}

// What an edge passes over when it is moved.
Polygon swept(CVPoint a, CVPoint b, int dx, int dy) {
    return {a, b, {b.x + dx, b.y + dy}, {a.x + dx, a.y + dy}};
}

bool isBar(const BGRGRAPH& graph) {
    return graph.baseType() == BGRBaseType::bar;
}

std::optional<BGRArea> areaOf(const BGRGRAPH& graph, BGRObjectKind kind) {
    switch (kind) {
    case BGRObjectKind::title:
        return BGRArea::title;
    case BGRObjectKind::legend:
        return BGRArea::legend;
    case BGRObjectKind::seriesTitle:
        return BGRArea::seriesTitle;
    case BGRObjectKind::seriesAxis:
        return BGRArea::floor;
    case BGRObjectKind::categoryTitle:
    case BGRObjectKind::valueTitle:
        // Comparing the two truths swaps the directions for bars: a value title is horizontal in a
        // bar graph and vertical elsewhere, a category title the reverse.
        return (kind == BGRObjectKind::valueTitle) == isBar(graph) ? BGRArea::horizontalTitle : BGRArea::verticalTitle;
    case BGRObjectKind::categoryAxis:
    case BGRObjectKind::valueAxis:
        return (kind == BGRObjectKind::valueAxis) == isBar(graph) ? BGRArea::horizontalPlane : BGRArea::verticalPlane;
    default:
        return std::nullopt;
    }
}

Polygon zivGraphAreaPolygon(const BGRGRAPH& graph, const BGRDrawnParts& parts, BGRArea area) {
    const CVRect rect = parts.area(area);
    if (!graph.is3D || area == BGRArea::title || area == BGRArea::legend)
        return cornersOf(rect);
    // In 3-D an axis title is taken where it was drawn. If it was not, no later branch knows its
    // area, and the outline comes out empty.
    for (const BGRObjectKind title :
         {BGRObjectKind::seriesTitle, BGRObjectKind::categoryTitle, BGRObjectKind::valueTitle})
        if (const auto bounds = areaOf(graph, title) == area ? parts.boundsOfTitle(title) : std::nullopt)
            return cornersOf(*bounds);

    const bool isFromAbove = parts.DepthRunsUp() || graph.elevation >= 0;
    const bool isFromRight = parts.DepthRunsRight() || graph.rotation <= 0;
    if (area == BGRArea::horizontalPlane) {
        // The edge nearer to the viewer is projected at depth 0, then moved by the plain height of
        // the area, downwards from the top or upwards from the bottom.
        const int y = isFromAbove ? rect.top : rect.bottom;
        return swept(parts.project({rect.left, y}, 0), parts.project({rect.right, y}, 0), 0,
                     isFromAbove ? rect.height() : -rect.height());
    }
    if (area == BGRArea::verticalPlane) {
        const int x = isFromRight ? rect.right : rect.left;
        return swept(parts.project({x, rect.top}, 0), parts.project({x, rect.bottom}, 0),
                     isFromRight ? -rect.width() : rect.width(), 0);
    }
    if (area != BGRArea::floor)
        return {};
    // Rounded to whole pixels, less two: a product of 100 gives a depth of 98.
    const int depth = int(parts.area(BGRArea::horizontalPlane).width() * graph.depth + 0.5) - 2;
    const CVPoint corner = {isFromRight ? rect.left : rect.right, isFromAbove ? rect.bottom : rect.top};
    return swept(parts.project(corner, depth), parts.project(corner, 0), isFromRight ? rect.width() : -rect.width(), 0);
}

} // namespace

Polygon zivPainterOutline(const BGRGRAPH& graph, const BGRDrawnParts& parts, BGRObjectKind kind) {
    const std::optional<BGRArea> area = areaOf(graph, kind);
    return area ? zivGraphAreaPolygon(graph, parts, *area) : Polygon();
}

BGRObjectKind zivHitTestPlotArea(const BGRGRAPH& graph, const BGRDrawnParts& parts, CVPoint point) {
    using Kind = BGRObjectKind;
    const bool hasPlanes = graph.baseType() != BGRBaseType::pie && !graph.directXSession;
    // The first match wins where outlines overlap, so the horizontal axis goes before the vertical
    // one. The floor counts in 3-D only, though it would have a rectangle in a flat chart too.
    for (const BGRObjectKind axis : {isBar(graph) ? Kind::valueAxis : Kind::categoryAxis,
                                     isBar(graph) ? Kind::categoryAxis : Kind::valueAxis, Kind::seriesAxis})
        if (hasPlanes && (axis != Kind::seriesAxis || graph.is3D) &&
            zivPolygonContains(zivPainterOutline(graph, parts, axis), point))
            return axis;
    return BGRObjectKind::graph;
}

// A pixel is inside if its centre is, by the number of times that the edges wind around it.
bool zivPolygonContains(const Polygon& corners, CVPoint point) {
    int winding = 0;
    // An edge counts when just one of its ends is at or above the row. That skips level edges,
    // which would divide by zero, and counts a shared corner once. In a square from 0 to 10,
    // pixels 0 to 9 are inside and 10 is not. Without corners nothing is inside.
    for (size_t i = 0; i < corners.size(); i++) {
        const CVPoint a = corners[i], b = corners[(i + 1) % corners.size()];
        if ((a.y <= point.y) != (b.y <= point.y) &&
            point.x + 0.5 < a.x + (point.y + 0.5 - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y))
            winding += a.y < b.y ? 1 : -1;
    }
    return winding != 0;
}

bool zivPointNearSegment(CVPoint point, CVPoint from, CVPoint to) {
    constexpr double kReach = 2;
    auto isBetween = [](int at, int a, int b) {
        return at >= std::min(a, b) - kReach && at <= std::max(a, b) + kReach;
    };
    if (!isBetween(point.x, from.x, to.x) || !isBetween(point.y, from.y, to.y))
        return false;
    // The box test has settled an upright line, whose slope would divide by zero.
    if (from.x == to.x)
        return true;
    // From (0, 0) to (10, 20) the slope is 2, so at x = 5 the line is at y = 10: a point at y = 12
    // is near, one at 13 is not.
    const double slope = (double(to.y) - from.y) / (double(to.x) - from.x);
    return std::abs(to.y + slope * (double(point.x) - to.x) - point.y) <= kReach;
}
