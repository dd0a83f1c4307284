// What a page says where rows are missing: it would look as if the database had no others.
#pragma once

class CVDevice;
class RFNestedView;
struct CVRect;
struct RFInstance;

void rfPaintFailure(const RFNestedView&, CVDevice&);
// When somebody has ended the retrieve. The note stands in a corner of the view, or of the sheet.
void rfPaintMissingRowsNote(RFInstance&, CVDevice&, const CVRect& view);
