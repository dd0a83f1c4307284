// A frame with a caption around other objects.
#pragma once

#include "rf/engine/objects/gob.h"

class RFGroupBoxGob : public RFLetteredGob {
public:
    RFGroupBoxGob() : RFLetteredGob(RFObjectKind::groupBox) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;
    // The border is painted as the frame itself and takes no room around the object.
    int32_t GetBorderStyle(RFInstance&, int /*row*/) const override { return 0; }

    RFProperty text; // the caption
};
