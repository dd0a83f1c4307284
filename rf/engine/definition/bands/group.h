// A group level: rows with equal values stand together, between a header and a trailer of their own.
#pragma once

#include "rf/engine/definition/bands/band.h"

#include <memory>
#include <string>
#include <vector>

class RFGroup : public RFVisualObject {
public:
    explicit RFGroup(RFInstance& instance)
        : header(instance, RFBandKind::groupHeader), trailer(instance, RFBandKind::groupTrailer) {}

    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override;
    int Accept(IRFVisitor&) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    // While the definition is read, the number in its statement; then its place in the report's groups, from 0.
    int level = 0;
    std::vector<RFProperty> breaks; // a new group begins when one of them changes
    std::u16string sort;            // order of the groups by other values than their own
    RFBand header, trailer;
    bool startsPage = false;
    bool restartsPageCount = false;
    bool suppressesHeader = false;
};

bool rfSyntaxParseGroup(RFCompileContext&);
