// What the names of columns tell, where the database's catalogue says nothing: the last word of a name, in English and
// German. The manual says in a sentence which they are (docs/generating.md).
#pragma once

#include <string_view>

// A number that names something, such as "invoice_number" or "cost_center".
bool rfIsCalledKey(std::u16string_view name);
// A price or a ratio, such as "unit_cost" or "percentage": the sum of several says nothing.
bool rfIsCalledMeasure(std::u16string_view name);
// An amount, or a share of one: "discount" may hold 12.50 as well as 0.05.
bool rfMayBeShare(std::u16string_view name);
