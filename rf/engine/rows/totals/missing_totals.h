// Fields below all rows that have the value of a single one.
#pragma once

struct RFInstance;

// To be called after a retrieve. Who forgets "sum(... for all)" in the summary gets the product of the last row, and it
// looks like a total. That is told when the first row has another one.
void rfTellMissingTotals(RFInstance&);
