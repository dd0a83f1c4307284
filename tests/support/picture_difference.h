#pragma once

#include "platform/draw/pictures/picture.h"

// How far two pictures of the same size differ: the share of pixels, from 0 to 1, of which some channel is off by more
// than the tolerance. 1 when the sizes differ.
double cvPictureDifference(const CVPicture& a, const CVPicture& b, int tolerance = 32);
