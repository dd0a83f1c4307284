/*
 * Describes the attributes of a text object and sends visitors to VisitText. The shared groups and
 * the lists kLook, kText and kEnd are joined into one table, which is built on first use and
 * serves every text object.
 */
#include "rf/engine/objects/kinds/text.h"

#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/visitor.h"

namespace {

// border and accent lead to the same member, so setting one replaces the other. accent is neither
// listed nor written.
constexpr RFAttribute kLook[] = {
    property<&RFTextGob::color>(u"color"),
    property<&RFTextGob::alignment>(u"alignment"),
    property<&RFTextGob::border>(u"border").refreshes(RFModifyEffect::horizontalExtent),
    property<&RFTextGob::border>(u"accent").refreshes(RFModifyEffect::horizontalExtent).unlisted().unwritten(),
};

// The text is required, and a new one refreshes the content height, since it may need more or less
// room.
constexpr RFAttribute kText[] = {
    property<&RFTextGob::text>(u"text", RFExprKind::text).isRequired().refreshes(RFModifyEffect::contentHeight),
};

constexpr RFAttribute kEnd[] = {
    yesNoFlag<&RFTextGob::flags>(u"focusrectangle", RFObjectFlag::focusRectangle),
    tabSequence<&RFTextGob::tabSequence>(),
    enabled<&RFTextGob::enabled>(),
};

} // namespace

const RFAttributeTable& RFTextGob::attributes() const {
    static const RFAttributeTable table = rfObjectAttributes(
        RFObjectFlag::heightAutosize,
        {group<&RFTextGob::font>(rfFontAttributes()).listedAt(3),
         group<&RFTextGob::tooltip>(rfTooltipAttributes()).listedAt(2),
         group<&RFTextGob::effects>(rfEffectsAttributes()).notListed(),
         group<&RFTextGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1), own(kLook),
         own(rfBoxAttributes()), own(kText), rfHtmlLinkSection(), own(rfHtmlTextAttributes()),
         group<&RFTextGob::accessibility>(rfAccessibilityAttributes()).listedAt(0), own(kEnd)});
    return table;
}

int RFTextGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitText(*this);
}
