// A straight line between two points of a band.
#pragma once

#include "rf/engine/objects/gob.h"

// Derives from RFGob and not from RFBoxGob, and overrides the position and size methods to compute
// them from the end points.
class RFLineGob : public RFGob {
public:
    RFLineGob() : RFGob(RFObjectKind::line) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;

    RFBackground background;
    RFPen pen;
    RFProperty x1, y1, x2, y2; // in any order

    int32_t GetX(RFInstance&, int row) const override;
    int32_t GetY(RFInstance&, int row) const override;
    int32_t GetWidth(RFInstance&, int row) const override;
    int32_t GetHeight(RFInstance&, int row) const override;
    // These two take no row, so they work from the constant values of the end points.
    int32_t GetUnitX(const RFInstance&) const override;
    int32_t GetUnitWidth(const RFInstance&) const override;
    int32_t designedRight() const override;
};
