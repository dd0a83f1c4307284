// The `custom(` statement: in each row the control that the root element of its markup names. It loads the markup, as
// UTF-8, and gets its column's value as its content property, and the column's code table as its items property.
#pragma once

#include "rf/hosted/objects/hosted_gob.h"
#include "rf/storage/image/places.h"

class RFWpfGob : public RFHostedGob {
public:
    RFWpfGob() : RFHostedGob(RFObjectKind::custom) {}

    const RFAttributeTable& attributes() const override;
    RFOutcome Describe(RFDescribeContext&, std::u16string_view name) const override;
    void WriteSyntax(RFSyntaxWriter&) const override; // as an empty text in the same place
    void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) override;

    std::u16string contentProperty, itemsProperty, markup;
    std::u16string reservedTexts[2]; // only images bring them
    int16_t column = 0;
};

void rfImageWpf(RFImageRecord, RFWpfGob&);
inline constexpr RFImageKind kWpfImage =
    rfImageKind<RFWpfGob, rfImageWpf>(RFObjectKind::custom, kCommonObjectSize + 56);
