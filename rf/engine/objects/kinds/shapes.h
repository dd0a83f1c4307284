// Filled shapes: rectangle, ellipse and rounded rectangle.
#pragma once

#include "rf/engine/objects/gob.h"

// Holds what the three shapes have in common. It declares no Accept, so each shape names the
// visitor method it belongs to.
class RFShapeGob : public RFBoxGob {
public:
    using RFBoxGob::RFBoxGob;

    const RFAttributeTable& attributes() const override;

    RFPen pen;
    RFBrush brush;
    RFBackground background;
};

class RFRectGob : public RFShapeGob {
public:
    RFRectGob() : RFShapeGob(RFObjectKind::rectangle) {}
    int Accept(IRFVisitor&) override;
};

class RFEllipseGob : public RFShapeGob {
public:
    RFEllipseGob() : RFShapeGob(RFObjectKind::ellipse) {}
    int Accept(IRFVisitor&) override;
};

// The one shape here with members of its own, and for that reason with its own attributes().
class RFRoundRectGob : public RFShapeGob {
public:
    RFRoundRectGob() : RFShapeGob(RFObjectKind::roundRectangle) {}
    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;

    RFProperty ellipseWidth, ellipseHeight; // of the ellipse that rounds the corners
};
