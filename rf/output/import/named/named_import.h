// An import by name: each value goes into the column that its field is named for, or the import says why not.
#pragma once

#include <string>

class RFRowframe;

// Gives the number of new rows, or a result of include/rowframe/files.h whose reason is noted. Rows before a failure
// stay. Without names the fields go to the columns in their order.
int rfImportByName(RFRowframe& report, const std::u16string& file, bool hasNames);
