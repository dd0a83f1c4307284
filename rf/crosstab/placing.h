// Unique names and headings over columns, for the generator and for copies of templates.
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

// The text of a heading for a key. "&" is doubled, because a single one underlines. An empty key becomes a blank,
// because a heading must have a text.
std::u16string rfCrosstabHeadingText(std::u16string_view key);

// The columns and computed fields of the detail band, from left to right.
std::vector<RFDataGob*> rfCrosstabHeads(const RFRowframe&);

// Makes the heading as wide as all visible columns of `heads`.
void rfCrosstabSpanHeaderText(RFInstance&, RFBoxGob& heading, std::span<RFDataGob* const> heads);

std::u16string rfStatementTextOf(const RFInstance&, const RFObject&);
// Lets the context read this statement next. One context is used for all copies because they share its constants. The
// text must stay valid meanwhile.
void rfReadNext(RFCompileContext&, std::u16string_view statement);
