// The thirteen marks of points.
#pragma once

#include "platform/draw/device.h"

// 0 is none; any unknown number is a hollow circle. The solid ones are filled with the colour of the pen.
void zivDrawSymbol(CVDevice&, int symbol, const CVRect& box, const CVPen&, const CVBrush& hollow);
