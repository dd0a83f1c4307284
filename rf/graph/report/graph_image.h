// A graph object in a compiled image.
#pragma once

#include "rf/graph/report/graph_object.h"
#include "rf/storage/image/places.h"

void rfImageGraph(RFImageRecord, RFGraphGob&);

inline constexpr RFImageKind kGraphImage = rfImageKind<RFGraphGob, rfImageGraph>(RFObjectKind::graph, 1254);
