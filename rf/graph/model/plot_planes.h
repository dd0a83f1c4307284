// Where the parts of a drawn chart lie: its texts, and the walls and the floor that carry its axes.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/graph/model/graph_codes.h"

#include <optional>
#include <vector>

class BGRGRAPH;

enum class BGRArea {
    title = 0,
    legend = 1,
    body = 2,
    horizontalTitle = 3,
    verticalTitle = 4,
    seriesTitle = 5,
    horizontalPlane = 6, // of the horizontal axis
    verticalPlane = 7,
    floor = 8,
    plot = 9,
};

// What the last drawing knows about that.
class BGRDrawnParts {
public:
    virtual ~BGRDrawnParts() = default;

    virtual CVRect area(BGRArea) const = 0;
    virtual std::optional<CVRect> boundsOfTitle(BGRObjectKind) const = 0; // of an axis; nothing when none was drawn
    virtual CVPoint project(CVPoint, int depth) const = 0;                // through the 3-D view
    virtual bool DepthRunsRight() const = 0;
    virtual bool DepthRunsUp() const = 0;
};

// Four corners; none when the chart has no such part.
std::vector<CVPoint> zivPainterOutline(const BGRGRAPH&, const BGRDrawnParts&, BGRObjectKind);
// The axis whose wall or floor lies under a point that hit nothing else; `graph` for none.
BGRObjectKind zivHitTestPlotArea(const BGRGRAPH&, const BGRDrawnParts&, CVPoint);

bool zivPolygonContains(const std::vector<CVPoint>& corners, CVPoint);
// Within two pixels, measured upright.
bool zivPointNearSegment(CVPoint, CVPoint from, CVPoint to);
