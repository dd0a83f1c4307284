// A horizontal strip of the report with the objects that stand in it.
#pragma once

#include "rf/engine/objects/gob.h"

#include <memory>
#include <vector>

// What a band is. Hosts and files number bands in ways of their own; those numbers are made at the edges.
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
    int Accept(IRFVisitor&) override;

    const RFBandKind kind;
    RFInstance& instance;
    int index = 0; // of a header band among the header bands, of a group band the group's level; both from 0

    int32_t height = 0; // in report units
    bool heightAutosize = false;
    RFBackground background;
    RFProperty pointer;
    std::u16string text; // of the rich-text style

    // In the order in which they are painted.
    std::vector<std::unique_ptr<RFGob>> objects;
};
