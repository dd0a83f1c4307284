// How wide nested reports are, and how many sheets across their parent needs for them.
#pragma once

#include "rf/engine/objects/nested/nested_report.h"

// Charts and embedded objects fill whatever room they get.
bool rfFillsItsObject(const RFInstance& child);
// The room of a child whose object has this width, in pixels.
int32_t rfNestedWidth(const RFReportGob&, const RFInstance& child, int32_t defined);
// On paper no column of a grid is cut by the edges of the sheets. Breaks the columns that the child has for a row of
// its parent, and says where it begins then.
RFNestedPlace::Across rfNestedStandOnSheets(RFInstance& parent, const RFReportGob&, int row, RFInstance& child);

// Where what the object shows with a row ends on paper, in pixels.
int32_t rfRightOnPaper(RFInstance& parent, const RFGob&, int row);
// The same for a nested report and all rows, in report units; 0 where it shows nothing.
int32_t rfNestedRightmost(const RFInstance& parent, const RFReportGob&);
// Lays out the reports in a band that have a width of their own, also those that do not grow: the number of sheets
// depends on them.
void rfNestedMeasureWidths(RFInstance& parent, const RFBand&, int row);
// Once the parent is laid out: its content ends where that of its children does, be their objects wider or narrower.
void rfInstanceFitNestedReportWidth(RFInstance& parent);
// Before that: as if there was one endless sheet, and each child had the rows that it shows just now.
void rfInstanceGuessNestedReportWidth(RFInstance& parent);
