// The rulers on all four sides of the previewed paper, in the user's measure, with markers at the margins.
#pragma once

#include "rf/engine/report/measures/units.h"
#include "rf/output/preview/canvas.h"

// The device's origin is the corner of the canvas.
void rfPaintRulers(CVDevice& device, const RFPreviewCanvas& canvas, const RFUnits& units);
