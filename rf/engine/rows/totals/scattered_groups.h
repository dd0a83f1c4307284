// Groups whose rows do not stand together.
#pragma once

struct RFInstance;

// A group begins where a value changes, so that a value that comes back later has several totals, each of a part of its
// rows. That is told once for each group level, when rows that were retrieved are laid out first: until then they may
// be sorted.
void rfScatteredGroupsMayCome(RFInstance&); // to be called after a retrieve
void rfTellScatteredGroups(RFInstance&);    // to be called when the groups of a layout are known
