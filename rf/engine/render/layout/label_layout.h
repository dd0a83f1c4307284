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
// What grows or slides is not printed on the label below: the part of an area that the copy of an object may paint in.
// The sheet's corner is given.
CVRect rfCutAtLabel(const RFGob& copy, CVPoint corner, CVRect area);

// To be called when a label report starts to run. Definitions that were saved when labels knew no `visible` hide every
// object; there it means nothing.
void rfOpenLabels(RFRowframe&);
// To be called after the definition changed. Copies of before are replaced.
void rfPrepareLabelLayout(RFRowframe&);
void rfRemoveLabelCopies(RFRowframe&);

// The outlines of the labels, for previews. The sheet's corner is given in pixels of the device.
void rfPaintLabelGuides(CVDevice&, const RFRowframe&, CVPoint corner);
