// Asks the database what a statement would give. Nothing that could change data is run.
#pragma once

#include "runtime/database/transaction.h"

// Fills the columns of the transaction's description. Where the database keeps whatever comes, the first rows of a
// statement that only reads tell the types. Columns get a look that suits them: heading, format and room.
bool ShrDbDescribe(CVTransaction&, ShrDbStatement& statement, std::u16string_view sql);

// What the catalog tables say goes over that look. A catalog that the database lacks says nothing.
bool ShrDbLoadSelectAttributes(CVTransaction&);
const CVEditStyle* ShrDbGetEditStyle(const CVTransaction&, const std::u16string& name); // null: there is none

// The primary key of a table, named as in a statement. Empty when it has none; the driver module takes its unique
// indexes then.
std::vector<std::u16string> ShrDbGetKeyColumns(CVTransaction&, std::u16string_view table);

// A text of the catalog as it is shown: "~r", "~n" and "~~" are undone, "~t" is a blank, and every line ends in CR LF.
std::u16string ShrDbExpandText(std::u16string_view text);
// "unit_price" and "UnitPrice" as headings: "Unit Price". A heading has no tabs: they begin an expression.
std::u16string ShrNameNormalize(std::u16string_view name);
