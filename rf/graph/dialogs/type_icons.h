// The small pictures by which people choose the type of a chart.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "rf/graph/model/graph_codes.h"

CVPicture zivGraphTypeIcon(BGRGraphType);
