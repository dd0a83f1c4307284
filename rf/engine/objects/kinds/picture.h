// A picture out of a file.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/engine/objects/gob.h"

class RFBitmapGob : public RFBoxGob {
public:
    RFBitmapGob() : RFBoxGob(RFObjectKind::bitmap) {}

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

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

// Gives the object the size of the picture in the file, and a margin at the right and below. A file that cannot be read
// changes nothing.
inline constexpr int kPictureMargin = 5;
void rfTakePictureSize(RFCompileContext&, RFBoxGob&, const RFProperty& fileName);
void rfTakePictureSize(RFCompileContext&, RFBoxGob&, CVSize pixels);
