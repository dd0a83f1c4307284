/*
 * Gives rectangles, ellipses and rounded rectangles their attributes and their visitor calls.
 * Rectangle and ellipse use the table of RFShapeGob, while the rounded rectangle overrides it with
 * one that adds kCorners. Both tables come from shapeAttributes, so an attribute added there
 * reaches all three shapes.
 */
#include "rf/engine/objects/kinds/shapes.h"

#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/visitor.h"

namespace {

// These name members of RFRoundRectGob, so they may only go into a table for that class.
constexpr RFAttribute kCorners[] = {
    property<&RFRoundRectGob::ellipseHeight>(u"ellipseheight", RFExprKind::longInteger, RFAxis::vertical),
    property<&RFRoundRectGob::ellipseWidth>(u"ellipsewidth", RFExprKind::longInteger, RFAxis::horizontal),
};

RFAttributeTable shapeAttributes(std::span<const RFAttribute> more) {
    return rfObjectAttributes({}, {group<&RFShapeGob::pen>(rfPenAttributes()).listedAt(4),
                                   group<&RFShapeGob::brush>(rfBrushAttributes()).listedAt(3),
                                   group<&RFShapeGob::tooltip>(rfTooltipAttributes()).listedAt(2),
                                   group<&RFShapeGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1),
                                   own(rfBoxAttributes()), own(more)});
}

} // namespace

const RFAttributeTable& RFShapeGob::attributes() const {
    // Rectangles and ellipses share this one table; the empty span adds nothing to it.
    static const RFAttributeTable table = shapeAttributes({});
    return table;
}

const RFAttributeTable& RFRoundRectGob::attributes() const {
    static const RFAttributeTable table = shapeAttributes(kCorners);
    return table;
}

int RFRectGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitRect(*this);
}

int RFEllipseGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitEllipse(*this);
}

int RFRoundRectGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitRoundRect(*this);
}
