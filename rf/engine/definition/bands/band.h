// A horizontal strip of the report with the objects that stand in it.
#pragma once

#include "rf/engine/objects/gob.h"

#include <memory>
#include <vector>

// The kinds of bands. Hosts and files number them in other ways; rf/api/ and rf/storage/ convert those numbers.
enum class RFBandKind : int16_t {
    background = 0,
    detail = 1,
    footer = 2,
    foreground = 3,
    groupHeader = 4,
    groupTrailer = 5,
    header = 6,
    summary = 7,
};

class RFBand : public RFVisualObject {
public:
    RFBand(RFInstance& instance, RFBandKind kind) : kind(kind), instance(instance) {}

    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override;
    int Accept(IRFVisitor&) override; // group bands are reached through their group
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    void AppendGob(std::unique_ptr<RFGob>);
    void PrependGob(std::unique_ptr<RFGob>);
    std::unique_ptr<RFGob> UnlinkGob(RFGob&); // null when the object stands in another band
    int CountGobsOfKind(RFObjectKind) const;
    // The text of the band in the rich-text style, with what the user has typed there so far.
    const std::u16string& text() const;
    void setText(std::u16string text);
    // Another one for each text that any band was given. A letter may be too long to be compared for each page.
    int64_t textNumber() const;

    const RFBandKind kind;
    RFInstance& instance;
    int index = 0; // of a header band among the header bands, of a group band the group's level; both from 0

    int32_t height = 0; // in report units
    bool heightAutosize = false;
    int32_t laidOutHeight = 0; // as measured last, when the band sizes itself
    RFBackground background;
    RFProperty pointer;

    // In the order in which they are painted.
    std::vector<std::unique_ptr<RFGob>> objects;

private:
    std::u16string m_text;
    int64_t m_textNumber = 0;
};

// What a group's statement says about its bands.
std::span<const RFAttribute> rfGroupBandHeightAttributes();
std::span<const RFAttribute> rfBandPointerAttributes();

// The statements "header(", "detail(", "footer(" and "summary(".
bool rfSyntaxParseHeader(RFCompileContext&, int number); // from 1
bool rfSyntaxParseDetail(RFCompileContext&);
bool rfSyntaxParseFooter(RFCompileContext&);
bool rfSyntaxParseSummary(RFCompileContext&);

// The band that the value of an object's "band" attribute names; null when there is none.
RFBand* rfSyntaxParseBandRef(RFCompileContext&);
