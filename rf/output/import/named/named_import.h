// An import by name: each value goes into the column that its field is named for, or the import says why not.
//
// A file is rows of named values, whatever its format (named_rows.h). Names tell which field fills which column
// (name_mapping.h), and the select has the last word (select_answer.h). Each value is read as the whole file means it
// (field_values.h, unclear_values.h), amounts with their signs (amount_signs.h). What the file shows meanwhile is
// collected (row_facts.h). Behind the last row it changes no more, and whatever only the user can know is asked: each
// question is a row of one table, and is printed with the select that answers it (questions.cpp).
#pragma once

#include <string>

class RFRowframe;

// Gives the number of new rows, or a result of include/rowframe/files.h whose reason is noted. Rows before a failure
// stay. Without names the fields go to the columns in their order.
int rfImportByName(RFRowframe& report, const std::u16string& file, bool hasNames);
