// From the expressions of a graph object, for a row counted from 0, to the settings of its chart.
#pragma once

#include "rf/graph/model/graph_codes.h"

class BGRGRAPH;
class RFGraphGob;
struct RFChartData;
struct RFInstance;

BGRGraphType rfGraphTypeOf(RFInstance&, int row, const RFGraphGob&);
// The data tell what the axes hold.
void rfGraphGobApplySettings(RFInstance&, int row, const RFGraphGob&, const RFChartData&, BGRGRAPH&);
// For another zoom or device.
void rfGraphGobApplyFontHeights(RFInstance&, int row, const RFGraphGob&, BGRGRAPH&);
