// How the numbers along an axis are written that has no display format of its own.
#pragma once

#include "rf/graph/render/scale/axis_scale.h"

#include <string>

std::u16string zivFormatOfTick(const BGRAxisScale&, const BGRTickValue&, BGRAxisKind);
