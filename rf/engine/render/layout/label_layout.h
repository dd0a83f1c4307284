// Sheets of labels. The detail band of the definition describes one label; a line of the report is a whole sheet, with
// a copy of every object for each of its labels.
#pragma once

#include "platform/draw/device.h"
#include "rf/engine/report/rowframe.h"

// One label on its sheet, in report units from the corner of the sheet.
struct RFLabelCell {
    int row = 0, column = 0;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
};
RFLabelCell rfLabelCell(const RFLabelSettings&, int label); // counted from 0
// The same in pixels.
CVRect rfLabelRect(const RFRowframe&, int label);
// The part of `area` that is on the object's own label, so that growing and sliding objects are not printed on the next
// one. `corner` is the sheet's corner.
CVRect rfCutAtLabel(const RFGob& copy, CVPoint corner, CVRect area);

// To be called when a label report starts to run. In old definitions `visible` had no effect on labels and may hide
// every object, so that it is ignored there.
void rfOpenLabels(RFRowframe&);
// To be called after the definition changed. Replaces the copies.
void rfPrepareLabelLayout(RFRowframe&);
void rfRemoveLabelCopies(RFRowframe&);

// The outlines of the labels, for previews. The sheet's corner is given in pixels of the device.
void rfPaintLabelGuides(CVDevice&, const RFRowframe&, CVPoint corner);
