// A label, or the text that an expression gives.
#pragma once

#include "rf/engine/objects/gob.h"

class RFTextGob : public RFTextualGob {
public:
    RFTextGob() : RFTextualGob(RFObjectKind::text) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;
    std::u16string_view GetText(RFInstance&, int row, RFShownText& buffer) const override;

    RFProperty text;
    RFProperty enabled; // none: enabled
};
