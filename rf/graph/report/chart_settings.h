// From the expressions of a graph object, for a row counted from 0, to the settings of its chart.
#pragma once

#include "platform/draw/color.h"
#include "rf/graph/model/graph_codes.h"

class BGRGRAPH;
class RFGraphGob;
struct RFChartData;
struct RFInstance;

BGRGraphType rfGraphTypeOf(RFInstance&, int row, const RFGraphGob&);
// The data tell what the axes hold.
void rfGraphGobApplySettings(RFInstance&, int row, const RFGraphGob&, const RFChartData&, BGRGRAPH&);
// The colours of a chart whose object names none: those of the system.
struct RFChartColors {
    CVColor letters = kBlack, ground = kWhite;
    bool operator==(const RFChartColors&) const = default;
    static RFChartColors ofSystem();
};
// What the host has given another colour keeps it.
void rfGraphGobExchangeColors(const RFChartColors& before, const RFChartColors& now, BGRGRAPH&);
// Sets the heights of the fonts for another zoom or device.
void rfGraphGobApplyFontHeights(RFInstance&, int row, const RFGraphGob&, BGRGRAPH&);
// Turns a 3-D chart that has its data, where the object does not say how.
void rfGraphGobGiveUsualView(const RFGraphGob&, BGRGRAPH&);
