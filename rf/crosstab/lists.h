// The three lists of a crosstab, compiled for its source, and the names and headings that follow from their texts.
#pragma once

#include "rf/crosstab/crosstab_object.h"

struct RFCrosstabLists {
    // Nothing when one of them is empty or does not compile.
    static std::optional<RFCrosstabLists> compile(RFInstance& source, const RFCrosstabTexts&);

    RFCrosstabTexts texts;
    std::vector<RFProperty> columns, rows, values; // levels stand outermost first
};

// The expressions of a list, without compiling them.
std::vector<std::u16string> rfCrosstabSplitList(std::u16string_view list);

RFValueType rfCrosstabTypeOf(const RFInstance& source, const RFPropertyExpr&); // of the column that holds its values
// The first column of the source that the expression returns unchanged or adds up. 0: none.
int rfCrosstabMatchSourceColumn(const RFInstance& source, const RFPropertyExpr&);
bool rfCrosstabIsPlainName(std::u16string_view expression);
// "sum" of "sum(amount for crosstab)". Empty for a value that gets no totals.
std::u16string_view rfCrosstabFunctionOf(std::u16string_view value);
std::u16string rfCrosstabValueName(std::u16string_view value);  // "amount"
std::u16string rfCrosstabValueLabel(std::u16string_view value); // "Sum Of Amount"
// The text between "(" and " for crosstab)". Nothing when the value has another form.
std::optional<std::u16string_view> rfCrosstabArgumentOf(std::u16string_view value);

// The columns of a source as expressions name them.
std::vector<std::u16string> rfCrosstabSourceEntries(const RFInstance& source);
