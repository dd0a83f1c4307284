// From the expressions of a graph object, for the evaluation row, to the settings of its chart.
#pragma once

#include "rf/graph/model/graph_codes.h"

class BGRGRAPH;
class RFGraphGob;
struct RFChartData;
struct RFInstance;

BGRGraphType rfGraphTypeOf(RFInstance&, const RFGraphGob&);
// The data tell what the axes hold.
void rfGraphGobApplySettings(RFInstance&, const RFGraphGob&, const RFChartData&, BGRGRAPH&);
// For another zoom or device.
void rfGraphGobApplyFontHeights(RFInstance&, const RFGraphGob&, BGRGRAPH&);
