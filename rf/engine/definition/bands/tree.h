// The groups of a report as an expandable tree: every group is a node, the detail rows are its leaves.
#pragma once

#include "rf/engine/definition/object.h"

#include <memory>
#include <vector>

class RFRowframe;

// How the nodes of one group look, or the leaves behind the last group.
class RFTreeLevel : public RFObject {
public:
    const RFAttributeTable& attributes() const override;
    void WriteSyntax(RFSyntaxWriter&) const override;

    RFProperty expandedIcon, collapsedIcon; // names of pictures
    RFProperty expandedTransparentColor, collapsedTransparentColor;
};

enum class RFTreeType : int32_t {
    free = 0,
    byGroups = 1, // the level behind that of the last group is the leaves'
};

class RFTree : public RFObject {
public:
    explicit RFTree(RFRowframe& report) : report(report) {}

    const RFAttributeTable& attributes() const override;
    // Besides its own names: "level.2.treenodeiconname", "leaf.treenodeiconname", and what the header of the level's
    // group answers: "level.2.height".
    RFOutcome Describe(RFDescribeContext&, std::u16string_view path) const override;
    RFOutcome Modify(RFModifyContext&, std::u16string_view path) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;
    void WriteSyntax(RFSyntaxWriter&) const override;

    RFRowframe& report;

    RFTreeType type = RFTreeType::free;
    bool showsLines = false, showsLeafLines = false;
    bool showsIcons = false;
    int32_t indent = 0;          // for each level, in report units
    int32_t expandedLevels = 1;  // nodes of this level and below start collapsed; counted from 1
    int16_t buttonAlignment = 0; // of the expand button
    bool selectsNodeByMouse = false;
    bool isRightToLeft = false;
    bool hasOptions = false; // one of these two was given
    std::vector<std::unique_ptr<RFTreeLevel>> levels;
};

bool rfSyntaxParseTree(RFCompileContext&);

// As "attributes" names them, whether the report has a tree or not.
std::vector<std::u16string> rfTreeAttributeNames();
