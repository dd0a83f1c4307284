// A picture out of a file.
#pragma once

#include "rf/engine/objects/gob.h"

class RFBitmapGob : public RFBoxGob {
public:
    RFBitmapGob() : RFBoxGob(RFObjectKind::bitmap) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;

    RFProperty fileName;
    RFProperty stretch, invert, rotation;
    RFProperty page;             // of a picture with several pages
    RFProperty transparentColor; // none: nothing is transparent
    RFEffects effects;
    RFHtmlLink htmlLink;
    RFProperty appendedHtml;
    RFAccessibility accessibility;
    RFProperty enabled; // none: enabled
    int16_t tabSequence = 0;
    bool originalSize = false; // the object takes the size of its picture
};

// Reads the attributes of a "bitmap(" statement. Nothing when they are wrong.
std::unique_ptr<RFGob> rfSyntaxParseBitmap(RFCompileContext&);
