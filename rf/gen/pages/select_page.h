// The pages that `--select` of the program shows, with titles, totals and widths that fit the rows. The select is
// executed only once: it describes its columns while it runs, which decides what each column means (columns.h). When
// the rows are read, one of the layouts writes the definition. With a style string instead of a layout's name, the
// generator writes it as for hosts.
#pragma once

#include "rf/engine/definition/table/table.h"

struct RFExtensions;

struct RFPageWishes {
    std::u16string style; // tabular, grid, group, tree, gridtree, form, label, graph, crosstab, richtext, or a string
    std::u16string groupBy, title;
    std::u16string totals;  // names of columns to be added up, or "none"; empty: all amounts
    bool takesRows = false; // people or an import will add some
};

// A report without rows, to be connected and retrieved like any other. Without declared arguments, it has one for each
// ":name" of the select.
std::unique_ptr<RFInstance> rfOpenSelect(const RFExtensions&, std::u16string_view sql,
                                         std::span<const RFRetrieveArgument>, const RFPageWishes&);
// The definition of the page for the retrieved rows. Empty before the retrieve. Columns have room for the formats that
// the page will get by these changes.
std::u16string rfSelectPage(const RFInstance& select, std::u16string_view changes = {});
inline constexpr std::u16string_view kRFNoPageYet =
    u"A select has no page yet: rfTakeSelectedRows gives its rows to one.";
// The rows that the select has and no page took yet. Null before the retrieve.
RFInstance* rfRowsOfSelect(const RFInstance& select);
// For rows that are written to a workbook in portions: call it for each portion. After the last one,
// `rfLookOfPassedRows` gives the formats and headings that the page would have.
void rfSeePassingRows(RFInstance& select);
struct RFPassedLook {
    std::vector<std::u16string> formats, headings; // by the columns' numbers
    std::vector<bool> mayHoldDays;                 // in texts: the database does not tell
    bool isFromRight = false;
};
RFPassedLook rfLookOfPassedRows(const RFInstance& select);
// Moves the rows of the select to the page. False when the select has none.
bool rfGiveSelectedRows(RFInstance& select, RFInstance& page);
