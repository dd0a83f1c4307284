// Sorting with a click on a heading.
#pragma once

#include <vector>

class CVDevice;
class RFGob;
class RFRowframe;
class RFRowframeCtrl;
class RFTextGob;
struct RFInstance;

bool rfIsSortedBy(const RFRowframe&, const RFGob& heading); // whether a click on it sorts: there is a field below it

// Sorts the rows by the column of a clicked heading. The next click reverses the order. Rows of a group stay together.
bool rfSortByHeading(RFRowframeCtrl&, const RFGob& heading);

struct RFSortedHeading {
    const RFTextGob* heading;
    bool isDescending;
};
// The headings of the columns by which the rows are sorted.
std::vector<RFSortedHeading> rfSortedHeadings(const RFInstance&);
// Arrows below the text of the headings, which need no additional width.
void rfPaintSortArrows(RFInstance&, CVDevice&);
