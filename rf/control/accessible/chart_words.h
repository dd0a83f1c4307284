// The values of a chart for those who do not see it.
#pragma once

#include <string>

class RFGraphGob;
struct RFInstance;

// "North: 120; South: 95", of the rows that the chart shows when it stands at this one, counted from 0.
std::u16string rfChartWords(RFInstance&, RFGraphGob&, int row);
