// How far a grid is scrolled sideways, so that a column begins at the left edge.
#pragma once

#include <cstdint>

struct RFInstance;

enum class RFSidewaysScroll { lineLeft, lineRight, pageLeft, pageRight, leftEnd, rightEnd };

// In pixels, to the right when positive. `usual` is how far a report without a grid would be scrolled; it is used
// inside columns that are wider than the view. 0 for a report without grid columns.
int32_t rfGridScrollAmount(RFInstance&, RFSidewaysScroll, bool isSecondPane, int32_t usual);
