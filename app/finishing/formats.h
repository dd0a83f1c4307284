// Formats that take more to choose than a column's name and type.
#pragma once

#include "app/report.h"

// Yes and No for the columns that the database declares as boolean, which come as 1 and 0; and plain digits for keys.
void formatByCatalog(Report& report, const Login& login);
// What they show can be typed, too. Comes after the layout, which knows more of them by their names.
void giveAnswersTheirWords(Report& report);
// Of more than a few bytes their number: the digits would fill pages.
void countBytes(Report& report);
// A column shows the same decimals in all its rows: those that there are, and of an endless fraction the first ones.
void alignDecimals(Report& report);
