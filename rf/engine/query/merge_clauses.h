// Conditions and an order that were asked for while the report runs, put into its select. The select is SQL, or the
// form in which select painters store it: "CVSELECT(" with items such as "WHERE(" and "ORDER(".
#pragma once

#include <string>
#include <string_view>

bool rfIsPainterSelect(std::u16string_view select);
// The new conditions hold as well as the old ones.
std::u16string rfMergeWhereClause(std::u16string_view select, std::u16string_view conditions);
// The new order takes the place of the old one.
std::u16string rfMergeOrderBy(std::u16string_view select, std::u16string_view order);
