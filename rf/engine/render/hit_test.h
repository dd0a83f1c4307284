// What lies under a point of the surface.
#pragma once

#include "platform/draw/geometry.h"

#include <optional>
#include <string>

class RFBand;
class RFColumnGob;
class RFDataGob;
class RFGob;
struct RFInstance;

struct RFHit {
    RFGob* object = nullptr;
    RFBand* band = nullptr;
    int row = -1;            // counted from 0
    CVRect rect;             // of the object
    bool isAtRowEnd = false; // where the mouse can take the lower edge of a row
};
bool rfIsInSecondPane(const RFInstance&, CVPoint); // of a window that is split
RFHit rfInstanceHitTest(RFInstance&, CVPoint);
// Always a row as long as there are any, except between labels.
int rfInstanceRowAtPoint(RFInstance&, CVPoint);

// The row under a point and its column there, whatever else is drawn over or under it.
struct RFItemHit {
    int row = -1;
    RFColumnGob* column = nullptr;
};
RFItemHit rfInstanceFindObjectAtPoint(RFInstance&, CVPoint);
// The cells of a grid are as high as their rows. A click beside the object of a cell counts for computed fields, in
// forms and drop-down lists, and after the mouse was pressed on an object that the tab key can reach.
RFDataGob* rfGridObjectAtPoint(RFInstance&, int row, CVPoint, const RFGob* pressed = nullptr);
// The item that would be edited after a click.
std::optional<RFItemHit> rfInstanceFindEditableColumnAtPoint(RFInstance&, CVPoint, const RFGob* pressed = nullptr);

// Which edges of a resizable object the mouse could take at a point: one, or two at a corner.
struct RFEdges {
    bool left = false, top = false, right = false, bottom = false;
    bool operator==(const RFEdges&) const = default;
};
RFEdges rfEdgesAtPoint(const RFHit&, CVPoint);
// The pointer that the object names, else its band, else the report. Empty when none does.
std::u16string rfInstancePointerForHit(RFInstance&, const RFHit&);
