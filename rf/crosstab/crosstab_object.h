// The statement "crosstab(": three lists of expressions over the source rows. The object takes no room and is never
// seen.
#pragma once

#include "rf/engine/render/paint/items/added_object.h"
#include "rf/storage/image/places.h"

// The lists name columns of the source, so they stay texts until there is one.
struct RFCrosstabTexts {
    std::u16string columns, rows, values;
    bool operator==(const RFCrosstabTexts&) const = default;
};

class RFCrosstabGob final : public RFAddedGob {
public:
    RFCrosstabGob() : RFAddedGob(RFObjectKind::crosstab) {}

    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override;
    void join(RFCompileContext&) override {}
    void Paint(RFInstance&, int, CVDevice&, const CVRect&) override {}

    RFCrosstabTexts lists;
    std::u16string sourceNames; // separated by commas
    bool isOnly = false;        // the report's own table holds the crosstab, not its source
    RFAccessibility accessibility;

protected:
    bool finishStatement(RFCompileContext&) override { return true; }
};

// The first one of the foreground band; null when there is none.
RFCrosstabGob* rfFindCrosstabObject(const RFInstance&);
// The names of the source's columns. None when one of them is no name, or comes twice.
std::vector<std::u16string> rfInstanceGetCrosstabDef(const RFInstance&);

void rfImageCrosstab(RFImageRecord, RFCrosstabGob&);
inline constexpr RFImageKind kCrosstabImage = rfImageKind<RFCrosstabGob, rfImageCrosstab>(RFObjectKind::crosstab, 128);
