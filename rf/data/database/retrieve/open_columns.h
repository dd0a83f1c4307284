// A report whose columns nobody has declared: its select tells them while it runs, by its first rows if need be.
#pragma once

#include "runtime/database/transaction.h"

#include <functional>

class RFColumnTable;

struct RFOpenColumns {
    // Before it runs. False, and the transaction has the reason, when an argument does not suit it.
    std::function<bool(CVTransaction&)> readArguments;
    // Gives the table that takes the rows. Null, and the transaction has the reason, when there can be none.
    std::function<RFColumnTable*(CVTransaction&, ShrDbStatement& running)> learn;
};
