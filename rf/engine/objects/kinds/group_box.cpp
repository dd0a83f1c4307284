/*
 * Tells the engine which attributes a group box has, and sends visitors to VisitGroupBox. The
 * table joins the shared attribute groups with two lists of its own, kFrame for the look of the
 * frame and kCaption for its text.
 */
#include "rf/engine/objects/kinds/group_box.h"

#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/visitor.h"

namespace {

constexpr RFAttribute kFrame[] = {
    property<&RFGroupBoxGob::color>(u"color"),
    property<&RFGroupBoxGob::border>(u"border").refreshes(RFModifyEffect::horizontalExtent),
};
constexpr RFAttribute kCaption[] = {property<&RFGroupBoxGob::text>(u"text", RFExprKind::text)};

} // namespace

// The table is built on the first call and then shared by every group box, so it must not depend
// on a single object.
const RFAttributeTable& RFGroupBoxGob::attributes() const {
    static const RFAttributeTable table =
        rfObjectAttributes(RFObjectFlag::rightToLeft,
                           {group<&RFGroupBoxGob::font>(rfFontAttributes()).listedAt(3),
                            group<&RFGroupBoxGob::tooltip>(rfTooltipAttributes()).listedAt(2),
                            group<&RFGroupBoxGob::effects>(rfEffectsAttributes()).notListed(),
                            group<&RFGroupBoxGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1),
                            own(kFrame), own(rfBoxAttributes()), own(kCaption),
                            group<&RFGroupBoxGob::accessibility>(rfAccessibilityAttributes()).listedAt(0)});
    return table;
}

int RFGroupBoxGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitGroupBox(*this);
}
