// The `custom(` statement. In each row it shows a control, whose class is named by the root element of the markup. The
// control loads the markup as UTF-8. Its content property is the column's value, and its items property the column's
// code table.
#pragma once

#include "rf/engine/objects/column_viewer.h"
#include "rf/hosted/objects/hosted_gob.h"
#include "rf/storage/image/places.h"

class RFWpfGob : public RFHostedGob, public RFColumnViewer {
public:
    RFWpfGob() : RFHostedGob(RFObjectKind::custom) {}

    const RFAttributeTable& attributes() const override;
    RFOutcome Describe(RFDescribeContext&, std::u16string_view name) const override;
    void WriteSyntax(RFSyntaxWriter&) const override; // as an empty text in the same place
    void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) override;

    std::u16string contentProperty, itemsProperty, markup;
    std::u16string reservedTexts[2]; // only set in images of definitions
    int16_t column = 0;

private:
    int viewedColumn() const override { return column; }
};

void rfImageWpf(RFImageRecord, RFWpfGob&);
inline constexpr RFImageKind kWpfImage =
    rfImageKind<RFWpfGob, rfImageWpf>(RFObjectKind::custom, kCommonObjectSize + 56);
