// Guesses what a column holds from the last word of its name, in English, German and French, where the database's
// catalogue does not tell. The manual explains the rules (docs/generating.md).
#pragma once

#include <string_view>

// A number that names something, such as "invoice_number" or "cost_center".
bool rfIsCalledKey(std::u16string_view name);
// A price or a ratio, such as "unit_cost" or "percentage", which has no useful sum.
bool rfIsCalledMeasure(std::u16string_view name);
// An amount, whatever the column holds that somebody calls so.
bool rfIsCalledAmount(std::u16string_view name);
// An amount or a ratio: "discount" may hold 12.50 as well as 0.05.
bool rfMayBeShare(std::u16string_view name);
