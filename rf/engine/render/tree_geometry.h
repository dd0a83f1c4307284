// Where the nodes of a tree are, with their buttons and pictures.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/engine/report/measures/units.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <functional>

class RFBand;

// Of a header or trailer its group's level, of the detail band that of the leaves. -1 for other bands and reports.
int rfTreeLevelOf(const RFBand&);
// The room that buttons and pictures take before the objects of a level, in report units.
int32_t rfInstanceTreeIndentUnits(const RFInstance&, const RFUnits&, int level);

// A tree that runs from right to left is the mirror image of its definition.
bool rfIsMirrored(const RFInstance&);
// Whether an item begins at the right: its text or check box stands there, and the drop-down button at the left.
bool rfStartsAtRight(const RFInstance&, const RFColumnGob&);
// The left edge of an object after mirroring, given its defined left edge and width. In pixels of the band; unchanged
// in a report that is not mirrored.
int32_t rfMirroredX(const RFInstance&, int32_t x, int32_t width);

// In pixels of a band of that height. The picture of a node stands where the button of the next level would.
CVPoint rfInstanceTreeNodeButtonPos(const RFInstance&, int level, int32_t bandHeight);
CVRect rfTreeButtonRect(const RFInstance&, CVPoint centre);
CVRect rfTreePictureRect(const RFInstance&, CVPoint centre);

struct RFTreeHit {
    RFInstance& instance; // the one that was asked, or one that is nested in it
    RFTreeNode node;
    bool isOnButton;
};
// Acts on the node at a point of the surface and gives the answer; false when there is none.
bool rfActOnTreeNodeAt(RFInstance&, CVPoint, const std::function<bool(const RFTreeHit&)>& act);
