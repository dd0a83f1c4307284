// What making a crosstab and copying its templates have in common: unique names, and headings over columns.
#pragma once

#include "rf/engine/objects/gob.h"
#include "rf/engine/report/rowframe.h"

#include <unordered_set>

class RFCrosstabNames {
public:
    void reserve(const std::u16string& name) { m_taken.insert(name); }
    // The base if it is free and short enough; otherwise it gets the first free number from the ordinal on.
    std::u16string CopyName(const std::u16string& base, int ordinal);

private:
    std::unordered_set<std::u16string> m_taken;
};

// A key as the text of a heading, where "&" would underline and nothing at all is no text.
std::u16string rfCrosstabHeadingText(std::u16string_view key);

// The columns and computed fields of the detail band, from left to right.
std::vector<RFDataGob*> rfCrosstabHeads(const RFRowframe&);

// Makes the heading as wide as those of these neighbours that are shown.
void rfCrosstabSpanHeaderText(RFInstance&, RFBoxGob& heading, std::span<RFDataGob* const> heads);

std::u16string rfStatementTextOf(const RFInstance&, const RFObject&);
// The text that the context reads next: its constants serve many copies. It must last meanwhile.
void rfReadNext(RFCompileContext&, std::u16string_view statement);
