// What `--select` of the program shows: pages for people, with titles, totals and widths that fit the rows, where the
// rest of this room writes definitions for hosts. Such a report begins as one whose select tells its columns while it
// runs, and once. What each column means is decided then (columns.h), and when the rows are there, one of the layouts
// writes the definition. A style string in the place of a word leaves that to the generator.
#pragma once

#include "rf/engine/definition/table/table.h"

struct RFExtensions;

struct RFPageWishes {
    std::u16string style; // tabular, grid, group, tree, gridtree, form, label, graph, crosstab, richtext, or a string
    std::u16string groupBy, title;
    std::u16string totals; // columns that are added up, or "none"; empty: those that look like it
};

// Without rows yet. To be connected and retrieved like any other. Where no arguments are declared, the select tells
// them.
std::unique_ptr<RFInstance> rfOpenSelect(const RFExtensions&, std::u16string_view sql,
                                         std::span<const RFRetrieveArgument>, const RFPageWishes&);
// The definition of the page for its rows. Empty before they were retrieved.
std::u16string rfSelectPage(const RFInstance& select);
// Rows that pass on into a workbook, which shows numbers as the page would: each portion is looked at, and behind the
// last one it is clear how.
void rfSeePassingRows(RFInstance& select);
struct RFPassedLook {
    std::vector<std::u16string> formats; // by the columns' numbers
    bool isFromRight = false;
};
RFPassedLook rfLookOfPassedRows(const RFInstance& select);
// The page gets the rows; the select has none afterwards. False when it had none.
bool rfGiveSelectedRows(RFInstance& select, RFInstance& page);
