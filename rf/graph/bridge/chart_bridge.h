// Hands a laid-out 3-D chart to the outside module, which then draws its body, axes included, instead of us.
#pragma once

#include "rf/graph/model/graph.h"
#include "rf/graph/model/plot_planes.h"

// What the module must know of the layout. Lengths are those of an axis, in pixels.
class BGRPlotMeasures : public BGRDrawnParts {
public:
    virtual double GetPieRadius(int halfPlotSize) const = 0;
    virtual double zivBarWidth(int length) const = 0;
    virtual double zivCategoryStep(int length) const = 0;
    virtual double zivCategoryGap(int length) const = 0;
    virtual double zivSeriesBarWidth(int length) const = 0;

    // The value axis, from the pixel of its minimum to that of its maximum
    virtual int DataValueToPixel(const RFValue&, int start, int end) const = 0;
    virtual std::optional<int> OriginToPixel(int start, int end) const = 0;
    virtual int valueDivisions() const = 0;
    virtual std::vector<std::u16string> labelsOf(BGRAxisKind) = 0; // all of them, from the lowest on
};

// Before the layout. Without the module the chart stops asking for it. True when the module draws this chart.
bool zivEnsureDirectX(BGRGRAPH&);
// Instead of our planes, axes and data, with the anchor loaded for the graph. The device begins at the chart's corner.
void zivShowDirectXChart(BGRGRAPH&, BGRPlotMeasures&, CVDevice&);
// Leaves the answer alone when the module does not hold the chart.
void zivGetDirectXClickedObject(const BGRGRAPH&, CVPoint, BGRClickedObject&);
