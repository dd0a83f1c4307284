// The statement "crosstab(": three lists of expressions for the source rows. The object is never visible.
#pragma once

#include "rf/engine/render/paint/items/added_object.h"
#include "rf/storage/image/places.h"

// The lists refer to columns of the source, so that they stay texts until the source exists.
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
    std::u16string filter;      // a condition for the source rows
    std::u16string columnOrder; // an expression, by which columns stand before their own keys count
    bool isOnly = false;        // the report's own table holds the crosstab, not its source
    RFAccessibility accessibility;

protected:
    bool finishStatement(RFCompileContext&) override;
};

// The first crosstab object of the foreground band, or null.
RFCrosstabGob* rfFindCrosstabObject(const RFInstance&);
// The names of the source's columns. Empty when a name is invalid or occurs twice.
std::vector<std::u16string> rfInstanceGetCrosstabDef(const RFInstance&);

void rfImageCrosstab(RFImageRecord, RFCrosstabGob&);
inline constexpr size_t kCrosstabSize = 128;
inline constexpr RFImageKind kCrosstabImage =
    rfImageKind<RFCrosstabGob, rfImageCrosstab>(RFObjectKind::crosstab, kCrosstabSize);
