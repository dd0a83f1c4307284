// What lies under a point of the surface.
#pragma once

#include "platform/draw/geometry.h"

#include <optional>
#include <string>

class RFBand;
class RFColumnGob;
class RFGob;
struct RFInstance;

struct RFHit {
    RFGob* object = nullptr;
    RFBand* band = nullptr;
    int row = -1;            // counted from 0
    CVRect rect;             // of the object
    bool isAtRowEnd = false; // where the mouse can take the lower edge of a row
};
RFHit rfInstanceHitTest(RFInstance&, CVPoint);
// Always a row as long as there are any, except between labels.
int rfInstanceRowAtPoint(RFInstance&, CVPoint);

// The item that would be edited after a click.
struct RFItemHit {
    int row;
    RFColumnGob* column;
};
std::optional<RFItemHit> rfInstanceFindEditableColumnAtPoint(RFInstance&, CVPoint);

// The object of a band whose corner stands at `origin`. Lines are hit beside them, too, and group boxes only where
// nothing else is.
RFGob* rfInstanceObjectAtPoint(RFInstance&, const RFBand&, CVPoint point, CVPoint origin, int row,
                               CVRect* rect = nullptr);
// The object says that it is not enabled for the evaluation row.
bool rfInstanceObjectDisabled(RFInstance&, const RFGob&);

// How the mouse pointer shows what it could do.
enum class RFPointerShape { usual, named, resizeVertical, resizeHorizontal, resizeFalling, resizeRising, resizeRow };
struct RFPointer {
    RFPointerShape shape = RFPointerShape::usual;
    std::u16string name; // of a pointer that the definition names
};
RFPointer rfInstancePointerForPoint(RFInstance&, CVPoint);
