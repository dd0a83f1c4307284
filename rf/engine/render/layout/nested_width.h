// How wide nested reports are, and how many sheets across their parent needs for them.
#pragma once

#include "rf/engine/objects/nested/nested_report.h"

// Whether the report always fills its object, as charts and embedded objects do.
bool rfFillsItsObject(const RFInstance& child);
// The width inside the object for the nested report, in pixels.
int32_t rfNestedWidth(const RFReportGob&, const RFInstance& child, int32_t defined);
// On paper no column of a grid is cut by the edges of the sheets. Breaks the columns that the child has for a row of
// its parent, and says where it begins then.
RFNestedPlace::Across rfNestedStandOnSheets(RFInstance& parent, const RFReportGob&, int row, RFInstance& child);

// The right edge on paper of what the object shows for a row, in pixels.
int32_t rfRightOnPaper(RFInstance& parent, const RFGob&, int row);
// The same for a nested report and all rows, in report units; 0 where it shows nothing.
int32_t rfNestedRightmost(const RFInstance& parent, const RFReportGob&);
// Lays out the reports in a band that have a width of their own, also those that do not grow: the number of sheets
// depends on them.
void rfNestedMeasureWidths(RFInstance& parent, const RFBand&, int row);
// After the layout: the width of the parent's content is that of its nested reports, not that of their objects.
void rfInstanceFitNestedReportWidth(RFInstance& parent);
// Before the layout: estimates the width from the rows that the nested reports show now, on a sheet of unlimited width.
void rfInstanceGuessNestedReportWidth(RFInstance& parent);
