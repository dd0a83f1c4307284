// An import by name: each value goes into the column that its field is named for, or the import says why not.
//
// The file is accounted for. Each field, line, sign and word is taken, means nothing for certain, or is a question
// before the rows are saved: a doubt is what is left over.
//
// 1. A file is rows of named values, whatever its format (named_rows.h).
// 2. Names tell which field fills which column (name_mapping.h), and the select has the last word (select_answer.h).
// 3. The file is read once for what the values of each field show together (field_facts.h): the order of days, the sign
//    before fractions, whether some amounts lack the word or the currency that others have, how far back days go. Each
//    value is read by that (field_values.h), and amounts get their signs (amount_signs.h).
// 4. Each row leaves what its line shows (row_facts.h): which fields it fills, its numbers, and what stands in fields
//    that no column takes, such as days, times, balances, sides and numbers by which others know the row. Behind the
//    last one that changes no more.
// 5. Lines that are no rows for certain are left out, and told (other_lines.h). Where no row is left, the import fails.
// 6. What only the user can know is asked: each question is a row of one table, sees these facts alone, and is printed
//    with the select that answers it (questions.cpp).
// 7. Rows that come twice, here or in the table, count once (saved_before.h). The save looks again (earlier_import.h).
#pragma once

#include <string>

class RFRowframe;

// Gives the number of new rows, or a result of include/rowframe/files.h whose reason is noted. Rows before a failure
// stay. Without names the fields go to the columns in their order.
int rfImportByName(RFRowframe& report, const std::u16string& file, bool hasNames);
