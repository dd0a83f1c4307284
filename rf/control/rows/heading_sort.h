// Sorting by users, with a click on a heading or the sort dialog: by the texts that they see, and within the groups.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class CVDevice;
class RFGob;
class RFRowframe;
class RFRowframeCtrl;
class RFTextGob;
struct RFInstance;

// The sort key for a column that a user names. A column with a code table is sorted by the texts that it shows, not by
// its codes.
std::u16string rfSortKeyOf(const RFInstance&, std::u16string_view column);

bool rfIsSortedBy(const RFRowframe&, const RFGob& heading); // whether a click on it sorts: there is a field below it

// Turns sort keys that a user has given into those for SetSort. Rows of a group stay together, with the groups in the
// given order or the one before, and columns with a code table are sorted by their texts.
std::u16string rfOrderForPeople(RFRowframe&, std::u16string_view keys);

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
