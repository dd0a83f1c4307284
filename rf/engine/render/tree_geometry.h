// Where the nodes of a tree are, with their buttons and pictures.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/engine/report/measures/units.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <functional>

class RFBand;

// The level in the tree: for a header or trailer that of its group, for the detail band that of the leaves. -1 for
// other bands and reports.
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

// In pixels, for a band of this height. The picture of a node is at the place of the next level's button.
CVPoint rfInstanceTreeNodeButtonPos(const RFInstance&, int level, int32_t bandHeight);
CVRect rfTreeButtonRect(const RFInstance&, CVPoint centre);
CVRect rfTreePictureRect(const RFInstance&, CVPoint centre);

struct RFTreeHit {
    RFInstance& instance; // the report itself or one nested in it
    RFTreeNode node;
    bool isOnButton;
};
// Calls `act` with the node at a point of the surface and returns its result. False when there is no node.
bool rfActOnTreeNodeAt(RFInstance&, CVPoint, const std::function<bool(const RFTreeHit&)>& act);
