// The way of the tab key through a report.
#pragma once

#include "rf/engine/objects/gob.h"

#include <vector>

class RFRowframe;

// Objects that the tab key stops at, by their tab sequence; of equal ones columns come first. Other objects than
// columns take part once the definition or a request gave one of them a place.
std::vector<RFGob*> rfTabStops(const RFRowframe&);
// 0 and kNotInTabOrder for an object that is no stop.
int rfTabSequence(const RFGob&);
