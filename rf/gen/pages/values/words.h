// What the name of a column says about its numbers, where the database's catalogue does not tell. The manual has the
// rule (docs/generating.md).
#pragma once

#include <string_view>

// A number that names something, such as "order_no".
bool rfIsCalledKey(std::u16string_view name);
// An amount or a quantity, whatever else the name says: "sales_last_year", "antalKampe".
bool rfIsCalledAmount(std::u16string_view name);
