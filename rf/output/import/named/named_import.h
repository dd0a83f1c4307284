// An import by name: each value goes into the column that its field is named for, or the import says why not.
//
// 1. A file is rows of named values, whatever its format (named_rows.h).
// 2. Names tell which field fills which column (name_mapping.h), and the select has the last word (select_answer.h).
// 3. The file is read once for what the values of each field show together (field_facts.h). Each value is read by that
//    (field_values.h), and amounts get their signs (amount_signs.h).
// 4. Each row leaves what its line shows (row_facts.h). Behind the last one that changes no more.
// 5. What only the user can know is asked: each question is a row of one table, sees these facts alone, and is printed
//    with the select that answers it (questions.cpp).
#pragma once

#include <string>

class RFRowframe;

// Gives the number of new rows, or a result of include/rowframe/files.h whose reason is noted. Rows before a failure
// stay. Without names the fields go to the columns in their order.
int rfImportByName(RFRowframe& report, const std::u16string& file, bool hasNames);
