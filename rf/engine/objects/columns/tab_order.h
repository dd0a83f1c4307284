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
// A column on the screen of a form: however little it holds, people want to see where they can write.
bool rfIsWrittenInto(RFInstance&, const RFGob&);

// In a row counted from 0
bool rfInstanceObjectDisabled(RFInstance&, const RFGob&, int row); // a picture or text says that it is not enabled
bool rfObjectRefusesFocus(RFInstance&, const RFGob&, int row);     // that, a protected column or a disabled button
bool rfObjectTakesFocus(RFInstance&, const RFGob&, int row);       // it does not, and can be seen
bool rfObjectIsSeen(RFInstance&, const RFGob&, int row);           // it is visible, and has a width

// A line of the report may show several rows side by side. Then an item of the data is an object of the line. Rows
// count from 0, column 0 is none.
struct RFLineCell {
    int row = 0;                   // the first of the line
    RFColumnGob* object = nullptr; // none when nothing shows the cell; of several rows, no tab stop
};
int rfRowInLine(const RFInstance&, int row); // of the rows side by side, from 0
RFLineCell rfInstanceRowColumnToObject(const RFInstance&, int row, int column);
