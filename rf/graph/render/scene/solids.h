// Bodies, as the faces that a scene knows. Each has its front at the depth z and reaches `depth` further back.
#pragma once

#include "rf/graph/render/scene/scene.h"

// On a flat chart: a front with a top and a right side that run back at 45 degrees. They take two more layers.
void zivAddSolidBar(BGRScene&, const BGRDRAWOBJECT&, const CVRect& front, int thickness, bool isLying);
// How far to the right and up these reach.
int zivSolidBarOffset(int thickness);

void zivAddBar3D(BGRScene&, const BGRDRAWOBJECT&, const CVRect& front, int z, int depth); // takes five more layers
void zivAddRibbon(BGRScene&, const BGRDRAWOBJECT&, CVPoint from, CVPoint to, int z, int depth);
void zivAddProfile(BGRScene&, const BGRDRAWOBJECT&, std::span<const CVPoint> front, int z, int depth); // and one more
void zivAddSlice3D(BGRScene&, BGRDRAWOBJECT, CVPoint centre, int radius, double start, double end, int z,
                   int depth); // and one more
