// The way of the tab key through a report.
#pragma once

#include "rf/engine/objects/gob.h"

#include <vector>

class RFColumnGob;
class RFRowframe;

// Objects that the tab key stops at, by their tab sequence; of equal ones columns come first. Other objects than
// columns take part once the definition or a request gave one of them a place.
std::vector<RFGob*> rfTabStops(const RFRowframe&);
// 0 and kNotInTabOrder for an object that is no stop.
int rfTabSequence(const RFGob&);
void rfSetTabSequence(RFGob&, int16_t place);
bool rfIsTabStop(const RFGob&);
bool rfIsColumnStop(const RFInstance&, const RFGob&); // such a column, whose items can be edited
// A column into which people can write, in a window with the habits of forms. It keeps its height even when it is
// empty, so that they see where.
bool rfIsWrittenInto(RFInstance&, const RFGob&);

// In a row counted from 0
bool rfInstanceObjectDisabled(RFInstance&, const RFGob&, int row); // its `enabled` gives 0; not of buttons
bool rfObjectRefusesFocus(RFInstance&, const RFGob&, int row);     // it is disabled, or a protected column
bool rfObjectTakesFocus(RFInstance&, const RFGob&, int row);       // it does not refuse the focus, and is seen
bool rfObjectIsSeen(RFInstance&, const RFGob&, int row);           // it is visible, and has a width

// A line of the report may show several rows side by side. Then an item of the data is an object of the line. Rows
// count from 0, column 0 is none.
struct RFLineCell {
    int row = 0; // the first of the line
    // Null when no object shows the cell. With several rows in a line only tab stops count.
    RFColumnGob* object = nullptr;
};
int rfRowInLine(const RFInstance&, int row); // of the rows side by side, from 0
RFLineCell rfInstanceRowColumnToObject(const RFInstance&, int row, int column);
