// Rows in the order of what stands in one place: a column, as people see it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class CVDevice;
class RFGob;
class RFRowframeCtrl;
class RFTextGob;
struct RFInstance;

// By which key a column is sorted when somebody names it. People who see words mean these, not the codes behind them.
std::u16string rfSortKeyOf(const RFInstance&, std::u16string_view column);

bool rfIsSortedBy(const RFRowframe&, const RFGob& heading); // by a click: a field stands below it
// What a click on the heading of a column does: the rows are sorted by it, by the next click the other way round.
// Groups stay whole.
bool rfSortByHeading(RFRowframeCtrl&, const RFGob& heading);

struct RFSortedHeading {
    const RFTextGob* heading;
    bool isDescending;
};
// Those that say by what the rows are sorted, where a click on them would sort.
std::vector<RFSortedHeading> rfSortedHeadings(const RFInstance&);
// Arrows under their words, so that a heading needs no more room.
void rfPaintSortArrows(RFInstance&, CVDevice&);
