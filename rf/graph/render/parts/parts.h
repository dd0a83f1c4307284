// The parts of a chart. Each puts its shapes into the scene; nothing is painted here.
#pragma once

#include "rf/graph/model/graph.h"
#include "rf/graph/render/bar_geometry.h"
#include "rf/graph/render/layout.h"
#include "rf/graph/render/scale/axis_scale.h"
#include "rf/graph/render/scene/scene.h"
#include "rf/graph/render/texts.h"

#include <algorithm>

// What the parts are made from, and go into.
struct BGRDrawing {
    const BGRGRAPH& graph;
    const BGRAxisScale &categories, &values;
    const BGRTexts& texts;
    const BGRLayout& layout;
    const BGRPaintRules& rules;
    const BGRBarGeometry bars;
    BGRScene& scene;

    bool is(BGRBaseType type) const { return graph.baseType() == type; }
    const BGRAxisScale& scaleOf(BGRAxisKind axis) const { return axis == BGRAxisKind::value ? values : categories; }
    // A text that is moved when it would leave the chart or reach under the legend. Clicks hit the block that it
    // covers.
    void addLabel(BGRDRAWOBJECT, BGRPlacedText, bool isInSpace) const;
    CVRect moveInside(BGRPlacedText&) const; // gives that block

    template <typename Fits>
    const BGRLettering& letteringThat(QMCPPDISPLAYDEF look, Fits fits) const {
        const BGRLettering* lettering = nullptr;
        zivShrinkUntil(
            look, [&] { return fits(*(lettering = &scene.lettering(look))); },
            int(kSmallestReadable * graph.dotsPerPixel));
        return *lettering;
    }
};

// The frame, by way of the direction of one of its axes, so that bars and columns and both axes are written once.
struct BGRDirection {
    CVRect frame;
    bool isHorizontal;

    // The direction in which the categories follow each other.
    static BGRDirection ofCategories(const BGRDrawing& drawing) {
        return {drawing.layout.frame(), !drawing.is(BGRBaseType::bar)};
    }

    // From the left or from the bottom.
    BGRAxisEnds along() const {
        return isHorizontal ? BGRAxisEnds{frame.left, frame.right} : BGRAxisEnds{frame.bottom, frame.top};
    }
    BGRAxisEnds across() const { return BGRDirection{frame, !isHorizontal}.along(); }
    int length() const { return isHorizontal ? frame.width() : frame.height(); }
    int sign() const { return isHorizontal ? 1 : -1; }
    int fromStart(int distance) const { return along().start + sign() * distance; }
    CVPoint point(int along, int across) const {
        return isHorizontal ? CVPoint{along, across} : CVPoint{across, along};
    }
    QMCPPPOINT point(int along, int across, int z) const { return {point(along, across).x, point(along, across).y, z}; }
};

inline constexpr int kThinnestOutlined = 4; // pixels. The outlines of narrower shapes would hide their colours.

// How many series are no overlays.
inline int zivBodyCount(const BGRGRAPH& graph) {
    return int(std::ranges::count(graph.allSeries(), false, &BGRSERIES::isOverlay));
}

// The depth of a 3-D chart, shared among its series. The first stands at the front, or its bars would seem to be level
// with the names of others; the last stands at the back.
struct BGRDepthSlots {
    BGRDepthSlots(const BGRDrawing&, int width);
    int thickness, step, last;
    bool isThin() const { return thickness < 3 * kThinnestOutlined; } // seen from the side
};

inline constexpr int kDataLayer = 75'000;

// Null for a gap and for a point without a value.
inline const BGRITEM* zivShownPoint(const BGRSERIES& series, int position) {
    const BGRITEM* point = series.GetItem(position);
    return point && !point->isNull() ? point : nullptr;
}

// A point before the frame cuts off what lies outside.
struct BGRSpot {
    int along;     // pixels
    double across; // the place on the axis of the values

    bool isSeen() const { return zivIsSeen(across); }
};

// Nothing for a gap, and for a value that has no place on its axis.
inline std::optional<double> zivPlaceOfPoint(const BGRDrawing& drawing, const BGRSERIES& series, int position) {
    const BGRITEM* point = zivShownPoint(series, position);
    return point ? drawing.values.placeOf(point->y) : std::nullopt;
}

// Whether a line leads there from the point before.
inline bool zivIsReached(const BGRDrawing& drawing, const BGRSERIES& series, int position) {
    return zivPlaceOfPoint(drawing, series, position - 1) && zivPlaceOfPoint(drawing, series, position) &&
           drawing.bars.places.isNearLast(position);
}

inline BGRMeaning zivPointMeaning(int series, int position) {
    return {BGRObjectKind::point, BGRObjectKind::point, series, position};
}

inline BGRMeaning zivSeriesMeaning(int series, int position) {
    return {BGRObjectKind::series, BGRObjectKind::series, series, position};
}

// The numbers of all series, as they stand from the front: overlays, then the others. Small ones stand before large
// ones, which would hide them, unless the axis of a 3-D chart shows sorted series.
std::vector<int> zivSeriesFromFront(const BGRGRAPH&);

// The pen of a line between points: as wide as the line type or the user's settings want it.
int zivPenOfLine(const BGRDrawing&, int lineType);
bool zivWouldMarkersHideLines(const BGRDrawing&); // so close are the points

void zivAddTitle(const BGRDrawing&);
void zivAddAxisTitles(const BGRDrawing&);
void zivAddLegend(const BGRDrawing&);
void zivAddAxisPlanes(const BGRDrawing&); // the walls and the floor of a 3-D chart
void zivAddAxes(const BGRDrawing&);

void zivAddAreas(const BGRDrawing&);
void zivAddBars(const BGRDrawing&);  // or columns
void zivAddLines(const BGRDrawing&); // of a line graph; else the overlay series
void zivAddScatter(const BGRDrawing&);
void zivAddPie(const BGRDrawing&);
