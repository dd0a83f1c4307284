// When clocks are put back, an hour comes twice. Drivers give the time alone, so the database is asked which moment it
// was.
#pragma once

#include "runtime/database/transaction.h"

class RFColumnTable;

// For the rows from this one on, just retrieved. The log tells where there is no key to ask by.
void rfLearnRepeatedTimes(RFColumnTable& table, CVTransaction& transaction, int firstRow);
