// Most databases refuse a text where a number or a date belongs. SQLite compares them, and MariaDB sometimes, and finds
// nothing.
#pragma once

#include "runtime/database/transaction.h"

#include <string_view>

struct RFInstance;

// The argument of the report, counted from 1, that is compared with a column that holds nothing of its kind. 0: there
// is none.
int rfFindMistypedArgument(const RFInstance& report, CVTransaction&, std::u16string_view select);
