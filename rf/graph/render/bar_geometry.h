// How bars share the length of the category axis, and series the depth of a 3-D chart. In pixels.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/graph/render/category_places.h"

class BGRGRAPH;

class BGRBarGeometry {
public:
    explicit BGRBarGeometry(const BGRGRAPH&);

    double zivBarWidth(int length) const; // -1 without points
    double zivBarStep(int length) const;  // from one series to the next
    double zivBarGroupWidth(int length) const;
    double zivCategoryGap(int length) const;
    double zivCategoryStep(int length) const { return zivBarGroupWidth(length) + zivCategoryGap(length); }
    int Get3DObjectDepth(const CVRect& frame) const; // how far solid bars reach to the right and up

    int ScaleBySpacing(double width) const;

    const BGRCategoryPlaces places;

private:
    const BGRGRAPH& m_graph;
    const double m_points; // that there is room for
    const int m_series;
    const double m_gap; // between categories: seen at a slant, they need more to be told apart
};

double zivSeriesBarWidth(const BGRGRAPH&, int depth); // how much of the depth a series has; -1 without series
// The radius that leaves room for the slices that are pulled out.
double zivComputePieRadius(const BGRGRAPH&, double radius);
