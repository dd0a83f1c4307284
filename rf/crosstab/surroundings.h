// What stands around a crosstab, above its headings and below its lines, and stays there when it is laid out anew.
#pragma once

struct RFInstance;

// From an earlier crosstab into the definition of the new one.
void rfCrosstabKeepSurroundings(const RFInstance& old, RFInstance& made);
