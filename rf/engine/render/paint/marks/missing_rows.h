// Notes on a page where rows are missing. Without them it would look as if the database had no more rows.
#pragma once

class CVDevice;
class RFNestedView;
struct CVRect;
struct RFInstance;

void rfPaintFailure(const RFNestedView&, CVDevice&);
// For a retrieve that the user has cancelled. The note stands in a corner of the window or sheet.
void rfPaintMissingRowsNote(RFInstance&, CVDevice&, const CVRect& view);
