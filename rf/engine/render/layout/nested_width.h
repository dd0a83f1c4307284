// How wide nested reports are, and how many sheets across their parent needs for them.
#pragma once

#include "rf/engine/objects/nested/report_object.h"

// Charts and embedded objects fill whatever room they get.
bool rfFillsItsObject(const RFInstance& child);
// The room of a child whose object has this width, in pixels.
int32_t rfNestedWidth(const RFReportGob&, const RFInstance& child, int32_t defined);
// Where what the object shows ends on paper, in pixels.
int32_t rfRightOnPaper(RFInstance& parent, const RFGob& object);
// The content of the parent ends where that of its children does, be their objects wider or narrower. With a width of
// the sheets, in pixels, no column of a child is cut by their edges; the parent begins at `left` on the first one.
void rfInstanceFitNestedReportWidth(RFInstance& parent, int32_t sheetWidth, int32_t left = 0);
