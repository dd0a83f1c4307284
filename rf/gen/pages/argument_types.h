// Most databases refuse a text where a number belongs. SQLite compares them, and MariaDB sometimes, and
// finds nothing.
#pragma once

#include "runtime/database/transaction.h"

#include <string_view>

struct RFInstance;

// The argument of the report, counted from 1, that is a text and compared with a column of numbers. 0: there is none.
int rfFindTextAmongNumbers(const RFInstance& report, CVTransaction&, std::u16string_view select);
