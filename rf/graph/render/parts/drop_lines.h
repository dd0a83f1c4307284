// The lines from a point to the axes that ask for them.
#pragma once

#include "rf/graph/render/parts/parts.h"

struct BGRDropLines {
    int series, position;
    CVPoint at;
    std::optional<int> foot; // where the line to the axis of the categories ends; none: there is no such line
};

void zivAddDropLines(const BGRDrawing&, const BGRDropLines&, int categoryLayer, int valueLayer);
void zivAddDropLines3D(const BGRDrawing&, const BGRDropLines&, int z, int layer);
