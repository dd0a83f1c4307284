// The values of a chart for those who do not see it.
#pragma once

#include <string>

class RFGraphGob;
struct RFInstance;

// "North: 120; South: 95". Empty for a chart that was not drawn yet, and for one of several that an object shows.
std::u16string rfChartWords(RFInstance&, RFGraphGob&);
